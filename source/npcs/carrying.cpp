/// What one arm does while the rest of him goes on. And his gun: who is at ease has it in his belt or on his back, and his
/// hands are free. It comes out as soon as something is up.
#include "animation/anim.h"
#include "animation/morphs.h"
#include "npcs/npc.h"

namespace {

/// One way of the gun: the hand's clip, from which frame on and how long; and when the gun changes its place.
struct HANDLING {
    int32_t animation;
    float startFrame, seconds, changes;
};
struct CARRIED {
    WEAPON_REST rest;
    HANDLING draw, putAway;
};
constexpr float RIGHT_ANGLE = MATH_PI / 2;
constexpr CARRIED IN_BELT = {{ANIM_BONE_SKEL_HIPS, {RIGHT_ANGLE, 0, 0}, {-0.185f, 0.0f, 0.04f}},
                             {445, 5, 0.6f, 0.25f},
                             {446, 8, 1.3f, 0.7f}};
constexpr CARRIED ON_BACK = {{ANIM_BONE_SKEL_UPPER_SPINE, {-RIGHT_ANGLE, 0.6f, 0}, {0.08f, 0.145f, -0.17f}},
                             {456, 0, 0.7f, 0.3f},
                             {457, 0, 1.4f, 0.8f}};

bool isGun(WEAPON_CLASS kind)
{
    return kind >= WEAPON_CLASS::PISTOL && kind <= WEAPON_CLASS::RIFLE;
}

const CARRIED& getCarried(WEAPON_CLASS kind)
{
    return kind == WEAPON_CLASS::PISTOL ? IN_BELT : ON_BACK;
}

}  // namespace

// ---- Arms -----------------------------------------------------------------------------------------------------------

void NPC::MoveArm(Arsenal::HAND arm, int32_t animation, float seconds)
{
    constexpr float BLEND = 0.25f;
    constexpr const char* MAPS[] = {"left_arm_36", "rest_2"};
    m_anim->morphs[arm].Start(MORPH_MAP_TABLE::Find("nothing_35"), BLEND);
    m_anim->morphs[arm].Start(MORPH_MAP_TABLE::Find(MAPS[arm]), BLEND);
    m_anim->overlays[arm].Play(animation, {.flags = ANIM_PLAY_RESTART, .blendSeconds = BLEND});
    m_armSeconds[arm] = seconds;
}

void NPC::LowerArms(float seconds)
{
    constexpr float BLEND = 0.35f;
    for (const Arsenal::HAND arm : {Arsenal::LEFT, Arsenal::RIGHT}) {
        if (m_armSeconds[arm] <= 0)
            continue;
        const float before = std::exchange(m_armSeconds[arm], m_armSeconds[arm] - seconds);
        if (before > BLEND && m_armSeconds[arm] <= BLEND)
            m_anim->morphs[arm].Start(MORPH_MAP_TABLE::Find("nothing_35"), BLEND);
        if (m_armSeconds[arm] <= 0)
            m_anim->StopOverlay(arm);
    }
}

// ---- His gun --------------------------------------------------------------------------------------------------------

/// Not while he walks as one who looks for somebody.
bool NPC::MayPutGunAway() const
{
    constexpr int32_t FIRST_READY = 255, LAST_READY = 331;
    const int32_t next = m_anim->base.GetNext(), clip = next >= 0 ? next : m_anim->base.GetCurrent();
    return isGun(weaponry.kind) && brain.IsAtEase() && (clip < FIRST_READY || clip > LAST_READY);
}

void NPC::SetGunAway(bool isAway)
{
    m_isGunAway = isAway;
    m_arsenal.HangWeapon(isAway ? &getCarried(weaponry.kind).rest : nullptr);
}

/// His hand needs a moment for it, and may turn back.
void NPC::CarryGun(float seconds)
{
    constexpr float TURNS_BACK = 0.4f;
    const bool isAway = MayPutGunAway();
    if (isAway == m_isGunAway) {
        if (std::exchange(m_gunSeconds, 0.0f) > 0)
            m_armSeconds[Arsenal::RIGHT] = TURNS_BACK;
        return;
    }
    if (m_gunSeconds <= 0) {
        const CARRIED& carried = getCarried(weaponry.kind);
        const HANDLING& way = isAway ? carried.putAway : carried.draw;
        MoveArm(Arsenal::RIGHT, way.animation, way.seconds);
        m_anim->overlays[Arsenal::RIGHT].SetFrame(way.startFrame);
        m_gunSeconds = way.changes;
    } else if ((m_gunSeconds -= seconds) <= 0) {
        SetGunAway(isAway);
    }
}
