/// Unordered sets of pointers; their nodes come from one block list that all sets share.
#pragma once
#include <cstdint>

struct SET_NODE {
    void* pointer;
    SET_NODE *next, *previous;
};
struct SET {
    SET_NODE* head;
    uint32_t count;
};

void SET_init(SET* set);
SET_NODE* SET_add(SET* set, void* pointer);
void SET_remove(void* pointer, SET* set);
SET_NODE* SET_find(const SET* set, const void* pointer);
bool SET_contains(const SET* set, const void* pointer);
bool SET_isEmpty(const SET* set);
void SET_destroy(SET* set);

/// The first node for null.
inline SET_NODE* LIST_getNext(const SET* set, const SET_NODE* node)
{
    return node ? node->next : set->head;
}
inline void* SET_getPointer(const SET_NODE* node)
{
    return node->pointer;
}

/// Singly linked chains of records whose first member is the link.
void LIST_append(void** head, void* node);
void LIST_remove(void** head, void* node);
