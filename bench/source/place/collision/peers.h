/// The same scenes in other libraries.
#pragma once
#include <memory>

#include "base/maths/maths.h"

#if __has_include(<btBulletDynamicsCommon.h>)
constexpr bool HAS_BULLET = true;
#else
constexpr bool HAS_BULLET = false;
#endif
#if __has_include(<ode/ode.h>)
constexpr bool HAS_ODE = true;
#else
constexpr bool HAS_ODE = false;
#endif

class BULLET_WALK
{
public:
    BULLET_WALK(int squares, int crates, int walkers);
    ~BULLET_WALK();
    void Step(int frame, float length);

private:
    struct WORLD;
    std::unique_ptr<WORLD> m_world;
};

class BULLET_CRATES
{
public:
    explicit BULLET_CRATES(int count);
    ~BULLET_CRATES();
    void Step(float seconds);

private:
    struct WORLD;
    std::unique_ptr<WORLD> m_world;
};

class BULLET_SHOTS
{
public:
    BULLET_SHOTS(int squares, int things, int people);
    ~BULLET_SHOTS();
    bool IsHit(const VEC3& start, const VEC3& end) const;

private:
    struct WORLD;
    std::unique_ptr<WORLD> m_world;
};

class ODE_ROOM
{
public:
    explicit ODE_ROOM(int crates);
    ~ODE_ROOM();
    float FindNearest(const VEC3& start, const VEC3& end);

private:
    struct WORLD;
    std::unique_ptr<WORLD> m_world;
};
