// What eyes miss in how somebody moves: joints that jump from one frame to the next, and how long he stands like a statue.
//
//     PLAN=motion WHO=dace SECONDS=130 build/game/pilot windowed yes width 64 height 64
//
// JUMP is the change of a joint's way in one frame that counts, in centimetres; CLIPS=1 tells when which clip begins.
#include <cstdio>
#include <cstdlib>

#include "animation/anim.h"
#include "npcs/npc.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

constexpr const char* BONES[ANIM_BONE_SKEL_TOTAL] = {
    "root", "head", "hips", "left arm", "left foot", "left forearm", "left hand", "left shin", "left shoulder",
    "left thigh", "neck", "right arm", "right foot", "right forearm", "right hand", "right shin", "right shoulder",
    "right thigh", "spine", "upper spine"};

/// A bone turns about its own place: a point beside it tells.
VEC3 findPoint(const ANIM& anim, int bone)
{
    constexpr VEC3 BESIDE = {0.08f, -0.08f, 0.08f};
    const MTX matrix = anim.GetBoneWorldMatrix(bone);
    VEC3 point = MTX_getRow(matrix, 3);
    point += MTX_getRow(matrix, 0) * BESIDE.x + MTX_getRow(matrix, 1) * BESIDE.y + MTX_getRow(matrix, 2) * BESIDE.z;
    return point;
}

class WATCHER
{
public:
    void Look(const ANIM& anim, float time)
    {
        constexpr float STILL = 0.02f, LONGEST = 1.5f;
        float jump = 0, moved = 0;
        int jumps = 0;
        for (int bone = ANIM_BONE_SKEL_HEAD; bone < ANIM_BONE_SKEL_TOTAL; ++bone) {
            const VEC3 point = findPoint(anim, bone), way = point - m_points[bone], change = way - m_ways[bone];
            const VEC3 sinceStill = point - m_still[bone];
            if (VEC3_length(&change) > jump) {
                jump = VEC3_length(&change);
                jumps = bone;
            }
            moved = std::max(moved, VEC3_length(&sinceStill));
            m_points[bone] = point;
            m_ways[bone] = way;
        }
        if (++m_frames > 2 && jump > GetNumber("JUMP", 2) / 100)
            std::printf("%7.2f  %-13s jumps by %.1f cm, in %s at %.1f\n", time, BONES[jumps], jump * 100,
                        GetClip(anim), anim.GetFrame());
        if (moved < STILL)
            return;
        if (time - m_stillSince > LONGEST && m_frames > 2)
            std::printf("%7.2f  stood still for %.1f s, until now, in %s\n", time, time - m_stillSince, GetClip(anim));
        m_stillSince = time;
        std::ranges::copy(m_points, m_still);
    }

    void TellClip(const ANIM& anim, float time)
    {
        if (m_clip == anim.base.GetCurrent())
            return;
        m_clip = anim.base.GetCurrent();
        const VEC3 place = anim.GetPosition();
        std::printf("%7.2f  %s, at %.2f %.2f, heading %.0f\n", time, GetClip(anim), place.x, place.y, anim.angles.z);
    }

private:
    static const char* GetClip(const ANIM& anim)
    {
        static char text[16];
        std::snprintf(text, sizeof(text), "clip %d", anim.base.GetCurrent());
        return text;
    }

    VEC3 m_points[ANIM_BONE_SKEL_TOTAL] = {}, m_ways[ANIM_BONE_SKEL_TOTAL] = {}, m_still[ANIM_BONE_SKEL_TOTAL] = {};
    float m_stillSince = 0;
    int m_frames = 0, m_clip = -1;
};

void watch()
{
    const char* const who = std::getenv("WHO");
    const auto find = [=] { return NPC::Find(HASHNAME(who ? who : "dace")); };
    Expect([=] { return find() && find()->GetAnim() && find()->GetAnim()->GetSkeleton(); }, 60, "he is there");
    WATCHER watcher;
    const int frames = static_cast<int>(GetNumber("SECONDS", 130) * 60);
    for (int frame = 0; frame < frames && find() && find()->GetAnim(); ++frame) {
        const float time = static_cast<float>(frame) * FRAME;
        if (std::getenv("CLIPS"))
            watcher.TellClip(*find()->GetAnim(), time);
        watcher.Look(*find()->GetAnim(), time);
        Wait(FRAME);
    }
}

const PLAN motion("motion", watch);

}  // namespace
