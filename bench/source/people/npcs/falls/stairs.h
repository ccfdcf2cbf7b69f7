/// Stairs of 15,000 triangles, down which two people fall: as ragdolls of ours, and as others'.
#pragma once
#include <memory>
#include <vector>

#include "meshtrees/meshinterface.h"
#include "velomat/rigs/rig.h"

constexpr int DOLLS = 2, FALL_FRAMES = 200;
constexpr float FRAME = 1.0f / 60, RUNNING = 4;  ///< Metres a second.
constexpr VEC3 DOWN_THE_STAIRS = {-1, 0, 0};

struct STAIRS {
    std::vector<VEC3> vertices;
    std::vector<IndexedTriangle> triangles;
};
STAIRS STAIRS_make();
VEC3 STAIRS_getStart(int doll);  ///< On the landing.

#if __has_include(<btBulletDynamicsCommon.h>)
constexpr bool HAS_BULLET = true;
#else
constexpr bool HAS_BULLET = false;
#endif

/// The bodies and joints of the rig, with the same weights and limits.
class BULLET_FALL
{
public:
    explicit BULLET_FALL(const CRig& rig);
    ~BULLET_FALL();
    void Step(float seconds);
    float GetHeight(int doll) const;  ///< Of the hips.

private:
    struct WORLD;
    std::unique_ptr<WORLD> m_world;
};
