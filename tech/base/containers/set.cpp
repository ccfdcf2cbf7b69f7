/*
 * Keeps a set as a doubly linked list that is searched from its head, so adding, finding and
 * removing slow down as the set grows. The first SET_init creates the block list that supplies the
 * nodes, and the SET_destroy that brings the count of sets to zero frees it, so calls to the two
 * must pair up. The LIST functions stand apart: they chain the caller's own records and allocate
 * nothing.
 */
#include "base/containers/set.h"

#include "base/containers/blocklist.h"
#include "base/debug/debug.h"
#include "base/memory/memory.h"

namespace {

constexpr int32_t FIRST_NODES = 660, MORE_NODES = 64;

constinit BLOCKLIST* s_nodes = nullptr;  // of all sets
constinit uint32_t s_sets = 0;

}  // namespace

void SET_init(SET* set)
{
    if (!s_nodes)
        s_nodes = BLOCKLIST_init(nullptr, FIRST_NODES, sizeof(SET_NODE), 0, MORE_NODES,
                                 BLOCKLIST_KEEP_FIRST | BLOCKLIST_THREADSAFE, "SET");
    s_sets++;
    *set = {};
}

// A pointer that is already in the set gets its existing node back, so count is the number of
// distinct pointers. Null means that no node could be allocated.
SET_NODE* SET_add(SET* set, void* pointer)
{
    if (SET_NODE* node = SET_find(set, pointer))
        return node;
    auto* node = static_cast<SET_NODE*>(BLOCKLIST_alloc(s_nodes));
    if (!node)
        return nullptr;
    *node = {.pointer = pointer, .next = set->head};
    if (set->head)
        set->head->previous = node;
    set->head = node;
    set->count++;
    return node;
}

void SET_remove(void* pointer, SET* set)
{
    SET_NODE* node = SET_find(set, pointer);
    if (!DEBUG_require(node, "node"))
        return;
    (node->previous ? node->previous->next : set->head) = node->next;
    if (node->next)
        node->next->previous = node->previous;
    set->count--;
    BLOCKLIST_free(s_nodes, node);
}

SET_NODE* SET_find(const SET* set, const void* pointer)
{
    SET_NODE* node = set->head;
    while (node && node->pointer != pointer)
        node = node->next;
    return node;
}

bool SET_contains(const SET* set, const void* pointer)
{
    return SET_find(set, pointer);
}

bool SET_isEmpty(const SET* set)
{
    return set->count == 0;
}

void SET_destroy(SET* set)
{
    if (!MEM_isOpen())
        return;  // a static object that ends after the platform: its nodes are gone
    // Taking the head each time lets SET_find stop at its first node.
    while (set->head)
        SET_remove(set->head->pointer, set);
    DEBUG_require(SET_isEmpty(set), "SET_isEmpty(s)");
    if (--s_sets == 0) {
        BLOCKLIST_destroy(s_nodes);
        s_nodes = nullptr;
    }
}

// A record and its link share one address, so head can step from link to link. In an empty chain
// it still points at the caller's variable, which then receives the node.
void LIST_append(void** head, void* node)
{
    while (*head)
        head = static_cast<void**>(*head);
    *static_cast<void**>(node) = nullptr;
    *head = node;
}

// A node that is not in the chain changes nothing. A removed one keeps its old link.
void LIST_remove(void** head, void* node)
{
    while (*head && *head != node)
        head = static_cast<void**>(*head);
    if (*head)
        *head = *static_cast<void**>(node);
}
