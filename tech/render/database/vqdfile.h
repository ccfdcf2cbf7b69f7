/// A model file while it is read. Its blocks are read in the order in which they lie in the file: VQ_loadVQD calls the
/// reader of each material and each object, and that calls the reader of each batch. Whoever finds a fault reports it
/// and returns false, or null; everything that was read until then is freed.
#pragma once
#include <cstdint>

#include "base/files/bytereader.h"

struct VQ_Texture;
struct VQ_VQD_INFO;

/// Four characters as files hold them: backwards.
consteval uint32_t VQD_ID(const char (&text)[5])
{
    uint32_t id = 0;
    for (int i = 0; i < 4; ++i)
        id = id << 8 | static_cast<uint8_t>(text[i]);
    return id;
}
constexpr uint32_t VQ_VQD_FILEID = VQD_ID("VQD_"), VQ_VQD_FILEVERSION = 37, VQDINFO_VQD_PLATFORM = VQD_ID("PC__");
constexpr uint32_t VQ_VQD_BLOCK_MARKER = VQD_ID("BLK!");
constexpr uint32_t VQ_VQD_BLOCK_ID_MATERIAL_INFO = VQD_ID("MATI"), VQ_VQD_BLOCK_ID_MATERIAL = VQD_ID("MAT_"),
                   VQ_VQD_BLOCK_ID_BONE_INFO = VQD_ID("BONI"), VQ_VQD_BLOCK_ID_OBJECT_INFO = VQD_ID("OBJI"),
                   VQ_VQD_BLOCK_ID_OBJECT = VQD_ID("OBJ_"), VQ_VQD_BLOCK_ID_PBATCH = VQD_ID("PB__"),
                   VQ_VQD_BLOCK_ID_LIGHT_INFO = VQD_ID("LITI");

struct VQD_FILE {
    static constexpr uint32_t MAX_TEXTURES = 255;

    const char* path;  ///< For reports.
    VQ_VQD_INFO* info;
    ByteReader in;
    uint32_t objectFlags;  ///< VQD_OBJECTS
    uint32_t textureCount;
    VQ_Texture* textures[MAX_TEXTURES];

    bool Refuse(const char* fault) const;  ///< Reports the fault; returns false.
    bool IsWhole() const;                  ///< False, with a report, when the file ended within the last reads.
    bool ReadHead(uint32_t id);            ///< The head of a block.
};
