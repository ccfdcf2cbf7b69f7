/// What both kinds of scene manager share.
#pragma once
#include "base/memory/memory.h"
#include "render/contexts/contexts.h"
#include "render/models/models.h"
#include "render/scenes/occluders.h"
#include "render/scenes/scenes.h"

/// Notes in visibility words what one camera sees; or nothing, when the manager does not keep it.
class VISIBILITY_MARKER
{
public:
    VISIBILITY_MARKER(const VQ_SM* manager, const VQ_Camera* camera);
    void Set(uint64_t& word, uint32_t seen) const
    {
        word = (word & m_othersBits) | (uint64_t{seen} << m_shift & ~m_othersBits);
    }
    void Add(uint64_t& word, uint32_t seen) const { word |= uint64_t{seen} << m_shift & ~m_othersBits; }
    bool IsOn() const { return ~m_othersBits; }

private:
    uint64_t m_othersBits = ~uint64_t{0};
    int32_t m_shift = 0;
};

struct VQ_OCTREE_NODE {
    VEC3 corners[8];
    VQ_OBJECT* object;  ///< May be null.
    uint32_t end;       ///< The nodes from the next one up to this are below it.
};

/// The nodes lie depth first, so that those below a node follow it.
struct VQ_OCTREE {
    VQ_MODEL* model;
    uint32_t nodeCount;
    MEM_PTR<VQ_OCTREE_NODE[]> nodes;  ///< Read-only once it is loaded.
    MEM_PTR<uint16_t[]> markedFor;    ///< For each node, a bit for each camera that its object has marks of.
    std::vector<VQ_OCCLUDER> occluders;
};
