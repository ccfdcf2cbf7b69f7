#include <cmath>

#include "tests/source/animation/anim_test.h"
#include "world/heading.h"

/// What stands on the floor stays there, and what moves comes as far as it should.
TEST_F(AnimTest, GaitsKeepTheirPaceAndTheirFeet)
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
        float slide = 0, lowest = 1;
        for (int i = 0; i < 120; ++i) {
            VEC3 before[2][2], after[2][2];
            GetSole(ANIM_BONE_SKEL_LEFT_FOOT, before[0]);
            GetSole(ANIM_BONE_SKEL_RIGHT_FOOT, before[1]);
            Step();
            GetSole(ANIM_BONE_SKEL_LEFT_FOOT, after[0]);
            GetSole(ANIM_BONE_SKEL_RIGHT_FOOT, after[1]);
            for (int foot = 0; foot < 2; ++foot)
                for (int end = 0; end < 2; ++end) {
                    const VEC3 &a = before[foot][end], &b = after[foot][end];
                    lowest = std::min(lowest, b.z);
                    if (a.z < 0.003f && b.z < 0.003f)
                        slide = std::max(slide, std::hypot(b.x - a.x, b.y - a.y));
                }
        }
        const VEC3 way = hero->GetPosition() - start, facing = ANGLE_getFacing(heading);
        EXPECT_NEAR(dot(way, facing), 2 * metres, 0.02f) << label;
        EXPECT_LT(slide, 0.005f) << label << ": a foot slides while it stands";
        EXPECT_GT(lowest, -0.02f) << label;
    }
}
