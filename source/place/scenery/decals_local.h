/// What both kinds of marks share.
#pragma once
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

/// Cut to a box, a triangle gets at most a corner for each of its six sides.
struct MARK_POLYGON {
    VEC3 corners[9];
    uint32_t count = 0;

    void Add(const VEC3& corner) { corners[count++] = corner; }
};

/// What a large mark is cut from lies in it, and it lies round 0.
struct MARK_BOX {
    float half, depth;  ///< To the sides; up and down.

    uint32_t FindSides(const VEC3& point) const;  ///< Beyond which the point lies: a bit for each.
    bool Cut(MARK_POLYGON& polygon) const;        ///< False: nothing is left.
};

void DECAL_startDrawing();

void DECAL_MESH_freeAll();
