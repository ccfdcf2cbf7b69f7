/*
 * Keeps links in a tree of sibling lists and derives world matrices from local ones. Attaching and
 * detaching go through joinChildren and leaveParent, which keep the parent's first child and the
 * sibling pointers in step. A change of parent leaves the matrices alone: an update must follow,
 * parents before children, because a child's product uses its parent's finished world matrix.
 */
#include "render/links/links.h"

#include "base/debug/debug.h"

namespace {

// The link must be detached already: prevSibling is not written here, so it has to be null from
// init or leaveParent.
void joinChildren(VQ_MTXLINK* link, VQ_MTXLINK* parent)
{
    link->parent = parent;
    link->nextSibling = parent->children;
    if (parent->children)
        parent->children->prevSibling = link;
    parent->children = link;
}

void leaveParent(VQ_MTXLINK* link)
{
    // Without a previous sibling the link is the first child, and the parent's head pointer moves
    // on instead.
    if (!link->parent)
        return;
    (link->prevSibling ? link->prevSibling->nextSibling : link->parent->children) = link->nextSibling;
    if (link->nextSibling)
        link->nextSibling->prevSibling = link->prevSibling;
    link->parent = link->prevSibling = link->nextSibling = nullptr;
}

}  // namespace

void VQ_MTXLINK_init(VQ_MTXLINK* link)
{
    *link = {.flags = 4};
    MTX_identity(&link->local);
    MTX_identity(&link->world);
}

void VQ_MTXLINK_setParent(VQ_MTXLINK* link, VQ_MTXLINK* parent)
{
    if (!DEBUG_require(link, "mtxLink != NULL", "VQ_MTXLINK_setParent passed NULL mtxLink"))
        return;
    if (link->parent == parent)
        return;
    leaveParent(link);
    if (parent)
        joinChildren(link, parent);
}

void VQ_MTXLINK_unlink(VQ_MTXLINK* link)
{
    if (!link->parent) {
        DEBUG_require(!link->children && !link->nextSibling && !link->prevSibling,
                      "(mtxLink->children == NULL) && (mtxLink->nextSibling == NULL) && (mtxLink->prevSibling == NULL)",
                      "Can't unlink head of non-empty hierarchy\n");
        return;
    }
    DEBUG_require(!link->children, "(mtxLink->children == NULL)", "Can't unlink from hierarchy\n");
    leaveParent(link);
}

// Unlike in VQ_MTXLINK_setParent, the parent must not be null.
void VQ_MTXLINK_relink(VQ_MTXLINK* link, VQ_MTXLINK* parent)
{
    VQ_MTXLINK_unlink(link);
    joinChildren(link, parent);
}

void VQ_MTXLINK_updateHierarchy(VQ_MTXLINK* root)
{
    DEBUG_require(!root->parent, "mtxLink->parent == NULL");
    VQ_MTXLINK_updateBranch(root);
}

void VQ_MTXLINK_updateBranch(VQ_MTXLINK* link)
{
    // For a link with a parent, the parent's world matrix must be up to date before the call.
    if (link->parent)
        MTX_mul(&link->local, &link->parent->world, &link->world);
    else
        link->world = link->local;
    for (VQ_MTXLINK* child = link->children; child; child = child->nextSibling)
        VQ_MTXLINK_updateBranch(child);
}

void VQ_MTXLINK_cleanup(VQ_MTXLINK* link)
{
    if (!DEBUG_require(link, "mtxLink != NULL"))
        return;
    leaveParent(link);
    // leaveParent moves link->children on to the next sibling, which ends the loop.
    while (VQ_MTXLINK* const child = link->children) {
        child->local = child->world;  // it stays where it is
        leaveParent(child);
    }
    DEBUG_require(!link->nextSibling && !link->prevSibling,
                  "(mtxLink->nextSibling == NULL) && (mtxLink->prevSibling == NULL)", "VQ_MTXLINK_cleanup failed");
}
