/// A model file while it is read. Its blocks are read in the order in which they lie in the file: VQ_loadVQD calls the
/// reader of each material and each object, and that calls the reader of each batch. Whoever finds a fault reports it
/// and returns false, or null; everything that was read until then is freed.
#pragma once
#include <cstdint>

#include "base/files/bytereader.h"
#include "render/database/vqdformat.h"

struct VQ_Texture;
struct VQ_VQD_INFO;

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
    bool ReadHead(VQ_VQD_BLOCK_ID block);
    template<size_t SIZE>
    bool IsName(const char (&name)[SIZE]) const
    {
        return std::memchr(name, 0, SIZE) || Refuse("A name has no end.");
    }
};
