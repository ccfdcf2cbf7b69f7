/// Doubly linked lists whose links lie in the objects, or beside them. Nothing is allocated, and an object leaves its
/// list in one step.
///
///     for (LINKEDLIST<ENTITY>::PASS pass(list); ENTITY* entity = pass.Next();)
///         entity->Update(seconds);
///
/// During a pass any object may leave the list or be deleted, also the one that would come next. Passes may nest.
#pragma once
#include <cstdint>

#include "base/debug/debug.h"

template<class OBJECT>
class LINKEDLIST
{
public:
    struct LINK {
        OBJECT* object = nullptr;
        LINK *next = nullptr, *previous = nullptr;
        LINKEDLIST* list = nullptr;  ///< Null while it is in none.
    };

    LINKEDLIST() = default;
    LINKEDLIST(const LINKEDLIST&) = delete;
    LINKEDLIST& operator=(const LINKEDLIST&) = delete;

    OBJECT* GetFirst() const { return m_first ? m_first->object : nullptr; }
    int32_t GetCount() const { return m_count; }

    void Append(LINK& link, OBJECT* object) { Insert(link, object, m_last, nullptr); }
    void Prepend(LINK& link, OBJECT* object) { Insert(link, object, nullptr, m_first); }
    bool Remove(LINK& link);

    class PASS
    {
    public:
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdangling-pointer"  // the destructor takes the pass off the list again
        explicit PASS(LINKEDLIST& list) : m_list(list), m_next(list.m_first), m_outer(list.m_passes)
        {
            list.m_passes = this;
        }
#pragma GCC diagnostic pop
        ~PASS() { m_list.m_passes = m_outer; }
        PASS(const PASS&) = delete;
        PASS& operator=(const PASS&) = delete;

        OBJECT* Next()
        {
            LINK* link = m_next;
            m_next = link ? link->next : nullptr;
            return link ? link->object : nullptr;
        }

    private:
        friend class LINKEDLIST;
        LINKEDLIST& m_list;
        LINK* m_next;
        PASS* m_outer;
    };

private:
    void Insert(LINK& link, OBJECT* object, LINK* previous, LINK* next);

    LINK *m_first = nullptr, *m_last = nullptr;
    int32_t m_count = 0;
    PASS* m_passes = nullptr;  ///< The innermost one.
};

template<class OBJECT>
void LINKEDLIST<OBJECT>::Insert(LINK& link, OBJECT* object, LINK* previous, LINK* next)
{
    if (!DEBUG_require(!link.list, "NULL == newNode->m_object", "Trying to insert same node twice."))
        return;
    link = {object, next, previous, this};
    (previous ? previous->next : m_first) = &link;
    (next ? next->previous : m_last) = &link;
    ++m_count;
}

template<class OBJECT>
bool LINKEDLIST<OBJECT>::Remove(LINK& link)
{
    if (!DEBUG_require(link.list == this, "NULL != newNode->m_object", "Trying to remove node not in list."))
        return false;
    for (PASS* pass = m_passes; pass; pass = pass->m_outer)
        if (pass->m_next == &link)
            pass->m_next = link.next;
    (link.previous ? link.previous->next : m_first) = link.next;
    (link.next ? link.next->previous : m_last) = link.previous;
    --m_count;
    link = {};
    return true;
}
