/// Small scenes that any rigid-body library can run: ours, to see that it moves things as it should, and others beside
/// it to compare the cost of a step. All bodies start with their axes along the world's.
#pragma once
#include "velomat/vectors.h"
#include <memory>
#include <string>
#include <vector>

constexpr float SCENE_STEP = 0.01f;
constexpr CVector3 SCENE_GRAVITY = {0, 0, -9.81f};
constexpr int FIXED = -1;  ///< In place of a body: the world.

struct SCENE_BODY {
    float mass;
    CVector3 inertia, position, size;
    CVector3 spin = {};
};

enum class JOINT_KIND { Ball, Flap, Shoulder };

struct SCENE_JOINT {
    JOINT_KIND kind;
    int a, b;
    CVector3 anchor;
};

/// Boxes may stand in stacks, each with its lower corners on the one before it. On a slope the only body touches the
/// ground with its centre.
struct SCENE {
    std::string name;
    std::vector<SCENE_BODY> bodies;
    std::vector<SCENE_JOINT> joints = {};
    int stackHeight = 0;
    float slope = 0;  ///< In degrees.
};

SCENE MakeStacks(int count);
SCENE MakeChain();
SCENE MakeFlap();
SCENE MakeSlope(float degrees);
SCENE MakeRagdoll();

struct POSE {
    CVector3 position;
    CMatrix33 axes;
    CVector3 velocity, spin;
};

class WORLD
{
public:
    virtual ~WORLD() = default;
    virtual void Step() = 0;
    virtual POSE GetPose(int body) const = 0;
};

/// Null when the library was not there to build with.
std::unique_ptr<WORLD> MakeVelomatWorld(const SCENE& scene);
std::unique_ptr<WORLD> MakeBulletWorld(const SCENE& scene);
std::unique_ptr<WORLD> MakeOdeWorld(const SCENE& scene);

struct SCENE_CONTACT {
    int a, b;
    CVector3 point, normal;
    float depth;
};
constexpr float FRICTION_OF_STACKS = 1.0f, FRICTION_OF_SLOPES = 0.6f;

/// For libraries that are told where bodies touch.
void FindContacts(const SCENE& scene, const WORLD& world, std::vector<SCENE_CONTACT>& contacts);

/// Where a joint's anchor is as its body A, or its body B, has it.
CVector3 AnchorOf(const SCENE& scene, const WORLD& world, const SCENE_JOINT& joint, bool ofB);

void DrawScenes(const char* folder);
