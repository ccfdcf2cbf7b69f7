/*
 * Hands out list nodes from one fixed block by moving a pointer, so links are never freed singly.
 * Emptying resets the pointer but touches no list, so lists built before it must be dropped by
 * their owners.
 */
#include "base/debug/debug.h"
#include "base/memory/memory.h"
#include "render/contexts/contexts_local.h"
#include "render/memory/memory.h"

namespace {

constexpr size_t LINK_COUNT = 8192;

/// One block of links for each frame; taking one moves a pointer.
constinit VQ_CONTEXT_ELEMENT_LINK *gpStartElement = nullptr, *gpCurrentElement = nullptr, *gpEndElement = nullptr;

}  // namespace

void VQ_CONTEXT_openLinks()
{
    if (!DEBUG_require(!gpStartElement, "gpElementStore==NULL", "Trying to initialize existing element store"))
        return;
    gpCurrentElement = gpStartElement = VQ_MEM_new<VQ_CONTEXT_ELEMENT_LINK>(LINK_COUNT);
    // The last link serves as the end mark, so 8191 of the 8192 can be taken. If the allocation
    // failed, all three pointers are null and VQ_CONTEXT_pushLink returns null.
    gpEndElement = gpStartElement ? gpStartElement + LINK_COUNT - 1 : nullptr;
}

void VQ_CONTEXT_closeLinks()
{
    if (DEBUG_require(gpStartElement, "gpElementStore", "Trying to deallocate an uninitialized element store"))
        MEM_free(gpStartElement);
    gpStartElement = gpCurrentElement = gpEndElement = nullptr;
}

// Pushing a, b and c gives the order c, b, a. The new link's own list starts out null.
VQ_CONTEXT_ELEMENT_LINK* VQ_CONTEXT_pushLink(VQ_CONTEXT_ELEMENT_LINK** list, void* item)
{
    if (gpCurrentElement == gpEndElement)
        return nullptr;  // reported when the last one was taken
    VQ_CONTEXT_ELEMENT_LINK* link = gpCurrentElement++;
    *link = {.item = item, .next = *list};
    *list = link;
    DEBUG_expect(gpCurrentElement != gpEndElement, "gpCurrentElement != gpEndElement", "Out of free context list elements!");
    return link;
}

void VQ_CONTEXT_takeBackLinks(VQ_CONTEXT_ELEMENT_LINK* first)
{
    gpCurrentElement = first;
}

void VQ_CONTEXT_emptyLinks()
{
    gpCurrentElement = gpStartElement;
}

bool _VQ_CONTEXT_ELEMENT_LINK_isEmpty()
{
    return gpCurrentElement == gpStartElement;
}
