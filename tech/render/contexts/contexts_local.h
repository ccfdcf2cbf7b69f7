/// What the files of this module share.
#pragma once
#include "render/contexts/contexts.h"

/// All contexts, in the order in which they were made.
struct VQ_CONTEXT_CHAIN {
    VQ_CONTEXT *first, *current;
    uint32_t nextId;
};
extern VQ_CONTEXT_CHAIN g_contexts;

void VQ_CONTEXT_openLinks();
void VQ_CONTEXT_closeLinks();
