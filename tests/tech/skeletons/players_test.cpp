/*
 * Checks how players, blends and overlays turn time and key frames into bone matrices. Most tests
 * build animations with MakeWalk, load them, hang a player or a mixer of two on skeleton->root and
 * then call Step or Update, after which angles and places are read from the matrices. The time
 * that passes comes from the ANM_TIME_SCOPE in force, while SetTime puts a player on a frame
 * directly.
 */
#include "tests/tech/skeletons/skeleton_test.h"

using testing::ElementsAre;
using testing::FloatNear;

// At RATE a player moves by one frame in this time.
constexpr float FRAME = 1 / 30.0f;

TEST_F(SkeletonTest, PlayersKeepTheirTime)
{
    const anm_FileController* file = Load(MakeWalk(30, 0, 0));
    const struct {
        uint32_t flags;
        // In frames. The clip has 30, so a loop takes 29 + 2 to 1 and 1 - 2 to 29, while a player
        // that does not loop stops at 29, the last frame.
        float start, step, end;
        uint32_t wrapped;
        bool isEnding;
    } cases[] = {
        {ANM_LOOPS, 29, 2, 1, ANM_WENT_ROUND, false},
        {ANM_LOOPS, 1, -2, 29, ANM_WENT_BACK, false},
        {ANM_LOOPS, 3, 2, 5, 0, false},
        {0, 28, 5, 29, 0, true},
        {0, 26, 1, 27, 0, false},
        {ANM_LOOPS | ANM_PAUSED, 7, 2, 7, 0, false},
    };
    for (const auto& [flags, start, step, end, wrapped, isEnding] : cases) {
        anm_Player player(file, skeleton);
        player.SetFlags(flags);
        player.SetTime(start);
        player.rate = step < 0 ? -anm_Player::RATE : anm_Player::RATE;
        const ANM_TIME_SCOPE time(std::abs(step) * FRAME);
        player.Advance();
        EXPECT_NEAR(player.GetTime(), end, 1e-4f);
        EXPECT_EQ(player.flags & (ANM_WENT_BACK | ANM_WENT_ROUND), wrapped);
        const ANM_TIME_SCOPE one(FRAME);
        EXPECT_EQ(player.IsEnding(), isEnding) << start;
    }
    BUILD_ANIMATION still = MakeWalk(1, 0, 0);
    for (const float length : {1.0f, 0.0f}) {
        still.length = length;
        anm_Player player(Load(still), skeleton);
        player.SetTime(5);
        EXPECT_EQ(player.GetTime(), 0);
    }
}

/// The small form has bones whose places the bind pose gives.
TEST_F(SkeletonTest, BothFormsMoveTheBones)
{
    // The same 1 along z that MakeWalk's moves give, so both forms must reach the same places.
    MTX bindPose[ANIM_MAX_BONES];
    for (MTX& matrix : bindPose)
        MTX_translation(&matrix, 0, 0, 1);
    skeleton->bindPose = bindPose;
    for (const bool isPacked : {false, true}) {
        anm_Player player(Load(MakeWalk(30, 10, 0.1f), isPacked), skeleton);
        skeleton->root = &player;
        // Between two keys: 3.5 frames of 10 degrees make 35, and 3.5 strides of 0.1 make 0.35.
        // TOP ends at z 3, one for each bone of the chain.
        player.SetTime(3.5f);
        skeleton->Update();
        EXPECT_NEAR(GetAngle(skeleton, ROOT), 35, 0.1f);
        EXPECT_NEAR(GetAngle(skeleton, TOP), 35, 0.1f) << "what hangs on it turns, too";
        const VEC3 top = MTX_getRow(*skeleton->GetBoneMatrixPtr(TOP), 3);
        EXPECT_NEAR(top.y, 0.35f, 1e-4f);
        EXPECT_NEAR(top.z, 3, 1e-4f);
        MTX local;
        EXPECT_TRUE(skeleton->GetBoneLocalMatrix(TOP, &local));
        EXPECT_NEAR(local.m[3][2], 1, 1e-4f);
        EXPECT_FALSE(skeleton->GetBoneLocalMatrix(ROOT, &local));
    }
}

TEST_F(SkeletonTest, ALoopGoesOnAcrossItsSeam)
{
    for (const bool closes : {true, false}) {
        for (const bool isPacked : {false, true}) {
            const anm_FileController* file = Load(MakeWalk(30, 0, 0.05f, closes), isPacked);
            anm_Player player(file, skeleton);
            player.SetFlags(ANM_LOOPS);
            skeleton->root = &player;
            skeleton->SetRootMotion(*file, ANM_ROOT_SCALE | ANM_ROOT_TRANSLATION | ANM_ROOT_CHANGES);
            // 100 steps of 0.7 frames are 70 frames, so the seam at 30 is crossed twice. Each step
            // must still yield 0.7 of a stride, 0.035, whether or not a key closes the cycle.
            for (int i = 0; i < 100; ++i) {
                Step(skeleton, 0.7f * FRAME);
                ASSERT_NEAR(skeleton->rootMotion.translation.y, 0.7f * 0.05f, 1e-4f)
                    << "step " << i << closes << isPacked;
                ASSERT_NEAR(skeleton->rootMotion.translation.z, 0, 1e-5f);
                // The movement goes into rootMotion and is taken out of the bone.
                ASSERT_EQ(skeleton->GetBoneMatrixPtr(ROOT)->m[3][1], 0);
            }
        }
    }
    EXPECT_EQ(skeleton->SetRootMotionBone(-1, 0), &skeleton->rootMotion);
    EXPECT_FALSE(skeleton->GetRootMotion(ROOT));
}

TEST_F(SkeletonTest, EachEventIsSeenOnceInACycle)
{
    for (const std::vector<ANIMATION_EVENT>& events :
         {std::vector<ANIMATION_EVENT>{{0, 1}}, {{1, 1}, {29, 2}}, {{0, 1}, {15, 2}, {15, 4}}})
    {
        BUILD_ANIMATION walk = MakeWalk(30, 0, 0);
        walk.events = events;
        anm_Player player(Load(walk, true), skeleton);
        player.SetFlags(ANM_LOOPS);
        skeleton->root = &player;
        int counts[3] = {};
        // 300 frames are 10 rounds of the clip. Events on frames 0 and 29 lie at the seam, where
        // one could be missed or seen twice.
        for (int i = 0; i < 300; ++i) {
            Step(skeleton, FRAME);
            for (int bit = 0; bit < 3; ++bit)
                counts[bit] += skeleton->events >> bit & 1;
        }
        uint32_t all = 0;
        for (const auto& event : events)
            all |= event.flags;
        for (int bit = 0; bit < 3; ++bit)
            EXPECT_EQ(counts[bit], all >> bit & 1 ? 10 : 0);
    }
}

TEST_F(SkeletonTest, BlendsGoOver)
{
    anm_Player from(Load(MakeWalk(2, 0, 0)), skeleton), to(Load(MakeWalk(2, 0, 0)), skeleton);
    BUILD_ANIMATION turned = MakeWalk(2, 0, 0);
    turned.bones[0].turns = {{0, Turn(40)}};
    to.file = Load(turned);
    anm_Blend blend;
    // The weight is the share of the first player and falls from 1 to 0 in 4 frames. After one
    // step it is 0.75, which leaves the second a quarter of its 40 degrees, 10.
    blend.Init(from, to, {1, 0, 4});
    from.rate = 0;  // the blend goes on all the same
    skeleton->root = &blend;
    std::vector<float> angles;
    for (int i = 0; i < 5; ++i) {
        Step(skeleton, FRAME);
        angles.push_back(GetAngle(skeleton, ROOT));
    }
    const auto near = [](float angle) { return FloatNear(angle, 1); };
    EXPECT_THAT(angles, ElementsAre(near(10), near(20), near(30), near(40), near(40)));
    EXPECT_TRUE(blend.control.isFinished);
    blend.control = {0, 1, 4};
    blend.control.SetTime(9);
    EXPECT_TRUE(blend.control.isFinished);
    EXPECT_EQ(blend.control.weight, 1);
}

/// The overlay takes what the map gives it. Bones that only one of the two moves follow that one.
TEST_F(SkeletonTest, OverlaysTakeTheirBones)
{
    BUILD_ANIMATION legs = MakeWalk(2, 0, 0), arms = MakeWalk(2, 0, 0);
    for (ANIMATION_BONE& bone : arms.bones)
        bone.turns = {{0, Turn(40)}};
    // TOP is now moved by legs alone, although the map gives it to the overlay.
    arms.bones.pop_back();
    legs.bones[2].turns = {{0, Turn(-20)}};
    anm_Player below(Load(legs), skeleton), above(Load(arms), skeleton);
    float map[ANIM_MAX_BONES] = {};
    map[ROOT] = 0.5f;
    map[MIDDLE] = map[TOP] = 1;
    anm_MappedOverlay overlay;
    skeleton->root = &overlay;
    const struct {
        float weight, root, middle, top;
    } cases[] = {{0, 20, 60, 40}, {1, 0, 0, -20}, {0.5f, 10, 30, 10}};
    // The weight is the share of the lower player, and angles add up along the chain. At 0 the map
    // counts in full: ROOT 0.5 * 40 = 20, MIDDLE 20 + 40 = 60, TOP 60 - 20 = 40. At 0.5 the turns
    // of arms are halved: 10, 30, 10.
    for (const auto& [weight, root, middle, top] : cases) {
        overlay.Init(below, above, {weight, weight, 0}, map);
        skeleton->Update();
        EXPECT_NEAR(GetAngle(skeleton, ROOT), root, 1);
        EXPECT_NEAR(GetAngle(skeleton, MIDDLE), middle, 1);
        EXPECT_NEAR(GetAngle(skeleton, TOP), top, 1);
    }
    // The player that remains counts in full, so ROOT goes to 40 in spite of its 0.5 in the map.
    overlay.Detach(&below);
    skeleton->Update();
    EXPECT_NEAR(GetAngle(skeleton, ROOT), 40, 0.5f) << "what is left goes on";
}

TEST_F(SkeletonTest, CallbacksBendTheBonesAndAllThatHangsOnThem)
{
    anm_Player player(Load(MakeWalk(2, 0, 0)), skeleton);
    skeleton->root = &player;
    // Gives the callback an earlier update to read, in which MIDDLE lies at z 2.
    skeleton->Update();
    // GetBoneMatrix copies the result of the last update, and GetBoneMatrixPtr gives the matrix
    // being built, so the quarter turn passes on to TOP but not back to ROOT.
    const auto bend = [](anm_Skeleton& bent, int32_t bone, void* before) {
        bent.GetBoneMatrix(bone, static_cast<MTX*>(before));
        MTX_rotateZ(bent.GetBoneMatrixPtr(bone), bent.GetBoneMatrixPtr(bone), MATH_PI / 2);
    };
    MTX before = {};
    skeleton->SetBoneCallback(MIDDLE, bend, &before);
    skeleton->Update();
    EXPECT_NEAR(GetAngle(skeleton, ROOT), 0, 0.01f);
    EXPECT_NEAR(GetAngle(skeleton, TOP), 90, 0.01f);
    EXPECT_EQ(before.m[3][2], 2) << "meanwhile one reads the last update";
}
