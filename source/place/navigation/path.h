/// A way from node to node, and the search for it. Each man has one.
#pragma once
#include <vector>

#include "base/maths/maths.h"

class NAVNODE;

class NAVPATH
{
public:
    /// Nodes that others claim are never entered, or at least none whose cover they take. It ends at the first way that
    /// reaches the goal, which need not be the shortest. Empty: there is none.
    void FindPath(NAVNODE* start, NAVNODE* goal, bool followsOthers = false);
    void Clear();

    int32_t GetCount() const { return static_cast<int32_t>(m_nodes.size()); }
    NAVNODE* GetNode(int32_t i) const { return i >= 0 && i < GetCount() ? m_nodes[i] : nullptr; }
    void Draw(const VEC3& from) const;

    int32_t progress = 0;     ///< The node to which the man walks.
    NAVNODE* goal = nullptr;  ///< What the way was made for.
    NAVNODE* target = nullptr;  ///< The node of `progress`, which he claims.

private:
    std::vector<NAVNODE*> m_nodes;
};
