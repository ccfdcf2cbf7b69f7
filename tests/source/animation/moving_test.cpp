#include <cmath>

#include "tests/source/animation/anim_test.h"
#include "world/heading.h"

class MovingTest : public AnimTest
{
protected:
    /// How far a foot slides in a frame while it stands.
    void Walk(int frames, float speed = 1)
    {
        slide = 0;
        lowest = 1;
        for (int i = 0; i < frames; ++i) {
            VEC3 before[2][2], after[2][2];
            GetSoles(before);
            Step(FRAME / speed);
            GetSoles(after);
            for (int foot = 0; foot < 2; ++foot)
                for (int end = 0; end < 2; ++end) {
                    const VEC3 &a = before[foot][end], &b = after[foot][end];
                    lowest = std::min(lowest, b.z);
                    if (a.z < 0.003f && b.z < 0.003f)
                        slide = std::max(slide, std::hypot(b.x - a.x, b.y - a.y));
                }
        }
    }

    float slide = 0, lowest = 0;

private:
    void GetSoles(VEC3 (&points)[2][2]) const
    {
        GetSole(ANIM_BONE_SKEL_LEFT_FOOT, points[0]);
        GetSole(ANIM_BONE_SKEL_RIGHT_FOOT, points[1]);
    }
};

TEST_F(MovingTest, GaitsComeAsFarAsTheyShould)
{
    const struct {
        const char* label;
        float heading, metres;
    } cases[] = {
        {"STAND", 0, 0},
        {"WALK", 0, 1.5f},
        {"WALK", 90, 1.5f},
        {"RUN", 200, 4.5f},
    };
    for (const auto& [label, heading, metres] : cases) {
        hero->angles.z = heading;
        hero->PlayLooped(ANIM_DB_findLabel(label));
        for (int i = 0; i < 60; ++i)
            Step();
        const VEC3 start = hero->GetPosition();
        Walk(120);
        const VEC3 way = hero->GetPosition() - start, facing = ANGLE_getFacing(heading);
        EXPECT_NEAR(dot(way, facing), 2 * metres, 0.02f) << label;
    }
}

TEST_F(MovingTest, WhatStandsOnTheFloorStaysThere)
{
    constexpr int FIRST = 158, LAST = 424;
    for (int animation = FIRST; animation <= LAST; ++animation) {
        const ANIM_DB_ENTRY* const entry = ANIM_DB_getEntry(animation);
        if (!(entry->flags & ANIM_DB_LOOP))
            continue;
        hero->base.Play(animation, {.flags = ANIM_PLAY_RESTART});
        Step();
        Walk(90, entry->speed);
        EXPECT_LT(slide, 0.006f) << animation;
        EXPECT_GT(lowest, -0.02f) << animation;
    }
}
