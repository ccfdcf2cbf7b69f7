/// A figure of three bones, each a metre above the other, and animations that turn or move them.
#pragma once
#include "base/maths/angles.h"
#include "skeletons/players.h"
#include "tests/support/platform_test.h"
#include "tools/builder/animation.h"

constexpr int32_t ROOT = 2, MIDDLE = 5, TOP = 7;

class SkeletonTest : public PlatformTest
{
protected:
    // This body runs before m_images is destroyed, so the images outlast the call.
    ~SkeletonTest() override { anm_System::Close(); }

    static QUAT Turn(float degrees)
    {
        MTX matrix;
        MTX_fromEuler(&matrix, 0, 0, degrees * TO_RADIANS);
        QUAT turn;
        QUAT_fromMatrix(&turn, &matrix);
        return turn;
    }
    /// Turns the root steadily, so far in a frame, while it moves along y.
    static BUILD_ANIMATION MakeWalk(float frames, float degrees, float stride, bool closes = true)
    {
        // The second value of a bone is its parent's index in this list, not its bone number:
        // MIDDLE hangs on entry 0, ROOT. The reference is the way of a whole cycle: 30 frames of
        // 0.05 make 1.5.
        BUILD_ANIMATION walk = {
            .length = frames, .bones = {{ROOT, -1}, {MIDDLE, 0}, {TOP, 1}}, .reference = {0, stride * frames, 0}};
        for (float frame = 0; frame < frames; ++frame) {
            for (ANIMATION_BONE& bone : walk.bones)
                bone.turns.push_back({frame, Turn(&bone == &walk.bones[0] ? degrees * frame : 0)});
            walk.bones[0].moves.push_back({frame, {0, stride * frame, 1}});
        }
        // The keys so far end one frame before the length. This one takes the root to the full way
        // of the cycle.
        if (closes)
            walk.bones[0].moves.push_back({frames, {0, stride * frames, 1}});
        for (int i : {1, 2})
            walk.bones[i].moves = {{0, {0, 0, 1}}};
        return walk;
    }
    const anm_FileController* Load(const BUILD_ANIMATION& animation, bool isPacked = false)
    {
        m_images.push_back(isPacked ? BUILD_packedAnimation(animation) : BUILD_chunkedAnimation(animation));
        return anm_System::Instance()->CreateFileController(m_images.back().data(),
                                                            static_cast<uint32_t>(m_images.back().size()), "test.ani");
    }
    // Advancing comes first, so that the matrices show the new time.
    static void Step(anm_Skeleton* skeleton, float seconds)
    {
        const ANM_TIME_SCOPE time(seconds);
        skeleton->AdvanceRoot();
        skeleton->Update();
    }
    // Reads the turn about z from the first row, between -180 and 180 degrees. The turns of the
    // parents are in it, too.
    static float GetAngle(anm_Skeleton* skeleton, int32_t bone)
    {
        const auto& m = skeleton->GetBoneMatrixPtr(bone)->m;
        return std::atan2(m[0][1], m[0][0]) * TO_DEGREES;
    }

    anm_Skeleton* skeleton = anm_System::Instance()->CreateSkeleton(8, 0);

private:
    // A list, since adding an image must not move the earlier ones, whose data the system was
    // given.
    std::list<std::string> m_images;
};
