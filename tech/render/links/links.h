/// A matrix link places something in the world, relative to a parent: a weapon in a hand, an effect on a bone. Links are
/// members of what they place and point at each other; nothing is allocated. Set `local`, update from the root, then
/// read `world`. One hierarchy is used on one thread at a time.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct VQ_MTXLINK {
    uint32_t flags;  ///< For the link's owner; 4 at first.
    VQ_MTXLINK* parent;
    VQ_MTXLINK* children;  ///< The one that was attached last.
    VQ_MTXLINK *prevSibling, *nextSibling;
    MTX local;
    MTX world;  ///< As recent as the last update.
};

void VQ_MTXLINK_init(VQ_MTXLINK* link);
void VQ_MTXLINK_setParent(VQ_MTXLINK* link, VQ_MTXLINK* parent);  ///< Its children come along. Null: a root.
void VQ_MTXLINK_unlink(VQ_MTXLINK* link);                         ///< For links without children.
void VQ_MTXLINK_relink(VQ_MTXLINK* link, VQ_MTXLINK* parent);
void VQ_MTXLINK_updateHierarchy(VQ_MTXLINK* root);
void VQ_MTXLINK_updateBranch(VQ_MTXLINK* link);
void VQ_MTXLINK_cleanup(VQ_MTXLINK* link);  ///< Before its owner frees it: the children become roots, where they are.
