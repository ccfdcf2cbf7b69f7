/*
 * Reads poses and clips from short texts and checks the motion that comes out of them. A text goes
 * into the library with Read, which needs the bones first; Build then finds a clip by name and
 * turns it into an animation, and CLIP_getMoments gives the stance in each frame. The tests look
 * at feet that must stay on their spot, at motions that no body can make, and at lines that cannot
 * be read.
 */
#include "tools/builder/clips.h"

#include <gmock/gmock.h>

#include "tests/support/platform_test.h"
#include "tools/builder/piecemotion.h"

namespace {

class ClipsTest : public PlatformTest
{
protected:
    /// On a man who stands, with the sample game's bones.
    bool Read(const std::string& text)
    {
        // Each text begins with an empty pose "stand", from which the tests derive their own.
        return library.ReadBones("../../data/chars/global/person.bones") &&
               library.ReadClips(writeFile("own.clips", "pose stand\n" + text));
    }
    bool Build(const char* name)
    {
        const BUILD_CLIP* const clip = library.Find(name);
        // An unknown name gives false, just as a clip that cannot be built does.
        return clip && CLIP_build(library.bones, *clip, animation);
    }

    CLIP_LIBRARY library;
    BUILD_ANIMATION animation;
};

TEST_F(ClipsTest, StepsTravelAndStandingFeetStay)
{
    // Half of the clip travels 0.4, towards lower y. Meanwhile the left foot goes from -0.2 to the
    // right one's 0.2 in the mirrored pose, also 0.4 but backwards, so the two cancel and the foot
    // stays where it is.
    ASSERT_TRUE(Read("pose step from stand\nleft_foot 0.09 -0.2 0\nright_foot -0.09 0.2 0\nhips 0 0 0.87\n"
                     "clip walk 30 frames loops travels 0.8\n0 step\n15 mirrored\nstands left_foot 0 15\n"
                     "stands right_foot 15 30\n"));
    ASSERT_TRUE(Build("walk"));
    EXPECT_FLOAT_EQ(animation.reference.y, -0.8f);
    // The text has no "event" line; both events come from the build itself.
    ASSERT_EQ(animation.events.size(), 2u);
    const std::vector<CLIP_MOMENT> moments = CLIP_getMoments(library.bones, *library.Find("walk"));
    const VEC3 start = moments[0].stance.joints[ANIM_BONE_SKEL_LEFT_FOOT];
    for (int frame = 1; frame <= 15; ++frame) {
        const VEC3 way = moments[frame].stance.joints[ANIM_BONE_SKEL_LEFT_FOOT] - start;
        EXPECT_LT(VEC3_length(&way), 0.001f) << frame;
    }
}

TEST_F(ClipsTest, WhoStandsSetsAFootAnew)
{
    ASSERT_TRUE(Read("pose low from stand\nleft_foot 0.09 0 0\nright_foot -0.09 0 0\nhips 0 0 0.87\n"
                     "clip shifts 40 frames\n0 low\n10 low\n20 low\n39 low\nstands both\n"
                     "steps left_foot 10 20  0.2 -0.1 20\n"));
    ASSERT_TRUE(Build("shifts"));
    const std::vector<CLIP_MOMENT> moments = CLIP_getMoments(library.bones, *library.Find("shifts"));
    // The pose keeps its vectors side by side, so the heel of the left leg is found by adding its
    // place in a leg to where the left leg begins.
    const auto getHeel = [&](int frame) { return moments[frame].pose.GetVector(size_t{POSE_LEFT} + POSE_HEEL); };
    // The step lasts from frame 10 to 20; until then the foot may not move.
    EXPECT_FLOAT_EQ(getHeel(0).x, getHeel(10).x);
    EXPECT_GT(getHeel(15).z, 0.04f) << "it slides";
    // Frame 20 is where the foot lands and 39 is the last of the 40 frames, so it must also stay
    // at its new place.
    for (const int frame : {20, 39}) {
        EXPECT_NEAR(getHeel(frame).x, 0.2f, 0.001f) << frame;
        EXPECT_NEAR(getHeel(frame).y, -0.1f, 0.001f) << frame;
        EXPECT_NEAR(getHeel(frame).z, 0, 0.001f) << frame;
    }
}

TEST_F(ClipsTest, WhatNoBodyCanDoIsRefused)
{
    const struct {
        const char *pose, *frames, *sentence;
    } cases[] = {
        {"left_foot 0.09 -1.5 0", "10 frames\n0 own", "frame 0: The left foot misses its place by "},
        {"left_hand 0.2 0 1.38", "10 frames\n0 own", "The left hand misses its place"},  // on his shoulder
        {"right_foot -0.09 0 0 20", "10 frames\n0 own", "frame 0: The right sole lies under the floor by 6 cm"},
        {"chest 0 0 170", "60 frames\n0 own", "frame 0: spine is bent by 85 degrees"},
        {"left_hand 0.3 -0.2 1.8", "10 frames\n0 stand\n1.5 own", "turns at once by"},
    };
    for (const auto& [pose, frames, sentence] : cases) {
        // Drops the poses and clips of the case before, which bear the same names.
        library = {};
        ASSERT_TRUE(Read("pose own from stand\n" + std::string(pose) + "\nclip own " + frames + "\n"));
        // Starts only after Read, so the sentence must come from the build.
        testing::internal::CaptureStderr();
        EXPECT_FALSE(Build("own")) << sentence;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(sentence));
    }
    // A blow may be as fast, and a part of a clip may begin with another pose than the last one's.
    for (const char* frames : {"10 frames\nblow\n0 stand\n1.5 own", "10 frames\n0 stand\n4 stand\n5 own"}) {
        library = {};
        ASSERT_TRUE(Read("pose own from stand\nleft_hand 0.3 -0.2 1.8\nclip own " + std::string(frames) + "\n"));
        EXPECT_TRUE(Build("own")) << frames;
    }
}

TEST_F(ClipsTest, LeftAndRightAreExchanged)
{
    ASSERT_TRUE(Read("pose wave from stand\nleft_hand 0.5 -0.1 1.6\nclip left 10 frames\n0 wave\n"
                     "clip right from left exchanged\n"));
    const auto getHand = [&](const char* name, int32_t hand) {
        return CLIP_getMoments(library.bones, *library.Find(name))[0].stance.joints[hand];
    };
    const VEC3 left = getHand("left", ANIM_BONE_SKEL_LEFT_HAND), right = getHand("right", ANIM_BONE_SKEL_RIGHT_HAND);
    // Exchanging mirrors across x: the left hand at about 0.5 becomes a right hand at about -0.5,
    // at the same height.
    EXPECT_NEAR(left.x, -right.x, 0.001f);
    EXPECT_NEAR(left.z, right.z, 0.001f);
}

TEST_F(ClipsTest, FaultyLinesAreNamed)
{
    EXPECT_FALSE(Read("clip lost 10 frames\n0 nobody\n"));
    EXPECT_FALSE(Read("clip again 10 frames\n5 stand\n3 stand\n"));
    EXPECT_FALSE(Read("clip late 10 frames\n0 stand\nstands left_foot 0 99\n"));
    // Ten frames are numbered 0 to 9, so an event at 10 comes too late.
    EXPECT_FALSE(Read("clip later 10 frames\n0 stand\nevent 10 hits\n"));
    std::string image;
    // A piece needs at least one line with a place; the next text differs only in having one.
    EXPECT_FALSE(BUILD_pieceMotion(writeFile("a.motion", "clip 10 frames\npiece 0\n"), image));
    EXPECT_TRUE(BUILD_pieceMotion(writeFile("b.motion", "clip 10 frames\npiece 0\n0 1 2 3\n"), image));
}

}  // namespace
