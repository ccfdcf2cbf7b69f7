/// Stands in for skies: only what levels need of them is there. Each is a model; the world has one at a time.
#pragma once
#include <cstdint>

#include "base/files/files.h"

struct VQ_MODEL;

struct SKYBOX {
    uint32_t id;  ///< Of its path; 0: the record is free.
    VQ_MODEL* model;
    char path[FILE_MAX_FILENAME];

    static void LevelOpen();
    static void LevelClose();
    void Load();  ///< Becomes the world's sky when there is none.
    void Unload();
};

uint32_t SKYBOX_register(const char* path);   ///< Returns the sky's id. Without a path, that of the level's own sky.
SKYBOX* SKYBOX_find(uint32_t id);             ///< Null: it is the world's sky already, or there is none of that id.
SKYBOX* SKYBOX_getEnabledOther(uint32_t id);  ///< The world's sky, if it has another id.
