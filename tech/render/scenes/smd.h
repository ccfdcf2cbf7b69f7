/// The octree file beside a scene's model. Little-endian: the header; then the nodes, depth first. A node is its record
/// and eight words, one a child: 0 for none, else the node's number, and the node itself follows at once.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

constexpr char SMD_ID[5] = "SCMD";
constexpr uint32_t SMD_OCTREE_TAG = 0x4F435452;  // 'OCTR'
constexpr uint32_t SMD_NO_OBJECT = 0xFFFFFFFF;
constexpr uint32_t SMD_CHILDREN = 8;

struct SMD_HEADER {
    char id[4];
    uint32_t tag;
    uint32_t unused;
    uint32_t nodeCount;
};
struct SMD_NODE {
    uint32_t unused[4];
    VEC3 corners[8];  ///< Of a box along the axes.
    uint32_t object;  ///< Its name hash.
};
constexpr uint32_t SMD_NODE_SIZE = sizeof(SMD_NODE) + SMD_CHILDREN * sizeof(uint32_t);
