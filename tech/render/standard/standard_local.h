/// What the files of the standard context share.
#pragma once
#include "render/buckets/buckets.h"
#include "render/standard/standard.h"

constexpr uint32_t VQ_CONTEXT_STD_SCENES = 100;

struct VQ_CONTEXT_STD_USER_DATA {
    // A slot with a null model is free, so the braces, which null all pointers, make an empty
    // table.
    VQ_CONTEXT_STD_SCENE scenes[VQ_CONTEXT_STD_SCENES]{};
    VQ_MODEL* skyModel = nullptr;
    VEC3 skyFollow, skyOffset, skyScale;
    VQ_BUCKETS buckets{
        {100'000, "gContextStdMemPointer < VQ_CONTEXT_STD_MAX_MEM_SIZE", "Out of standard context memory!"}};
};

// The cast checks nothing: userData must hold this type already, and a null one comes back as
// null.
inline VQ_CONTEXT_STD_USER_DATA* VQ_CONTEXT_STD_getData(const VQ_CONTEXT* context)
{
    return static_cast<VQ_CONTEXT_STD_USER_DATA*>(context->userData);
}
