#pragma once
#include "render/database/database.h"
#include "render/database/vqdfile.h"

class HASHNAME_TABLE;
struct MFS_VOLUME;
struct MUTEX;

constexpr uint32_t _VQ_DB_MAX_MFS_FILES_ = 8;

struct VQ_DATABASE {
    MUTEX* mutex;  ///< Guards the files, the lights and the models' reference counts. Held for moments only.
    HASHNAME_TABLE* names;
    VQ_VQD_INFO* files;  ///< The newest first, as the lights.
    uint32_t fileCount;
    VQ_LIGHT* lights;
    MFS_VOLUME* archives[_VQ_DB_MAX_MFS_FILES_];
    bool isRecordModeNormal = true;
};
extern VQ_DATABASE g_database;

/// Reads a model file into its record. False, with a report and nothing left behind, when it is missing or damaged.
bool VQ_loadVQD(VQ_VQD_INFO* info, const char* path);
bool VQ_DB_readLights(VQD_FILE& file);
