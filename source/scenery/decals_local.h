/// What both kinds of marks share.
#pragma once
#include <algorithm>
#include <cstddef>
#include <memory>

#include "scenery/decals.h"

/// Records for marks, most of which hang in the list of an owner. When all are used, the oldest one makes room.
template<class MARK>
class MARK_POOL
{
public:
    explicit MARK_POOL(size_t count) : m_marks(new MARK[count])
    {
        for (size_t i = 0; i < count; ++i)
            m_waiting.Append(m_marks[i].poolLink, &m_marks[i]);
    }

    MARK* Take()
    {
        if (!m_waiting.GetFirst())
            Free(*m_used.GetFirst());
        MARK* const mark = m_waiting.GetFirst();
        m_waiting.Remove(mark->poolLink);
        *mark = {};
        m_used.Append(mark->poolLink, mark);
        return mark;
    }
    void Free(MARK& mark)
    {
        if (mark.ownerLink.list)
            mark.ownerLink.list->Remove(mark.ownerLink);
        if (m_used.Remove(mark.poolLink))
            m_waiting.Prepend(mark.poolLink, &mark);
    }
    void FreeAll()
    {
        while (MARK* const mark = m_used.GetFirst())
            Free(*mark);
    }

private:
    std::unique_ptr<MARK[]> m_marks;
    LINKEDLIST<MARK> m_waiting, m_used;  ///< The oldest first.
};

/// Two directions on a surface that stand on each other. On a wall the second one points up or down.
struct MARK_AXES {
    explicit MARK_AXES(const VEC3& normal);  ///< Of any length.
    VEC3 normal, across, along;
};

void DECAL_startDrawing();

void DECAL_MESH_open();
void DECAL_MESH_close();
void DECAL_MESH_freeAll();
