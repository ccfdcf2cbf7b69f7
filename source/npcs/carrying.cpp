// What one arm does while the rest of him goes on; a load on his shoulder; and his gun: who is at ease has it in his belt or
// on his back, and his hands are free. It comes out as soon as something is up.
#include <algorithm>

#include "animation/anim.h"
#include "animation/database.h"
#include "animation/morphs.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "world/heading.h"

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

/// That plays, or comes.
int32_t getClip(const ANIM& anim)
{
    return anim.base.GetNext() >= 0 ? anim.base.GetNext() : anim.base.GetCurrent();
}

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
    if (arm == Arsenal::LEFT && m_isLoadUp && seconds < m_armSeconds[arm])
        return;
    constexpr float BLEND = 0.25f;
    constexpr const char* MAPS[] = {"left_arm_36", "rest_2"};
    m_anim->morphs[arm].Start(MORPH_MAP_TABLE::Find("nothing_35"), BLEND);
    m_anim->morphs[arm].Start(MORPH_MAP_TABLE::Find(MAPS[arm]), BLEND);
    m_anim->overlays[arm].Play(animation, {.flags = ANIM_PLAY_RESTART, .holdSeconds = seconds, .blendSeconds = BLEND});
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

// ---- A load ---------------------------------------------------------------------------------------------------------

/// On his left shoulder, which holds it; he lifts it up there, and puts it down.
void NPC::CarryLoad()
{
    constexpr int32_t LIFTS = 513, LOWERS = 514, HOLDS = 515;
    constexpr float LONG = 1e6f, LETS_GO = 0.4f;
    constexpr VEC3 LOW = {0, -0.44f, 0.2f}, HIGH = {0.29f, 0.22f, 0.42f};
    const Weapon* const load = m_arsenal.GetCurrentWeapon(Arsenal::LEFT);
    const FURNITURE* const model = m_arsenal.GetHandModel(Arsenal::LEFT);
    const bool carries = load && load->GetSpec().hold == HOLD_BOTH_HANDED && model && !(model->flags & FURNITURE_HIDDEN);
    const int32_t clip = getClip(*m_anim);
    const bool isMoved = clip == LIFTS || clip == LOWERS;
    if (std::exchange(m_carriesLoad, carries) != carries)
        m_arsenal.HangWeapon(Arsenal::LEFT, carries ? &m_loadRest : nullptr);
    if (const bool isUp = carries && !isMoved; isUp != m_isLoadUp) {
        m_isLoadUp = isUp;
        isUp ? MoveArm(Arsenal::LEFT, HOLDS, LONG) : void(m_armSeconds[Arsenal::LEFT] = LETS_GO);
    }
    if (!carries)
        return;
    const float length = std::max(ANIM_DB_getLength(LIFTS) - 1, 1.0f);
    const float share = !isMoved ? 1 : std::clamp(m_anim->GetFrame() / length, 0.0f, 1.0f);
    const float up = clip == LOWERS ? 1 - share : share;
    m_loadRest = {ANIM_BONE_SKEL_UPPER_SPINE, {MATH_PI / 2, 0, 0}, LOW + (HIGH - LOW) * (up * up * (3 - 2 * up))};
}

/// One like it stands beside him then; his own is for the next time.
void NPC::DropLoad()
{
    constexpr float BESIDE = 0.5f;
    FURNITURE* const dropped = m_arsenal.GetCurrentWeapon(Arsenal::LEFT)->GetSpec().CreateModelInstance();
    if (!dropped)
        return;
    const VEC3 ahead = ANGLE_getFacing(GetHeading()), place = GetPosition() + VEC3{-ahead.y, ahead.x, 0} * BESIDE;
    dropped->MoveTo(cell, {place.x, place.y, floor.height});
    dropped->Discard({}, {});
}

// ---- His gun --------------------------------------------------------------------------------------------------------

/// Not while he walks as one who looks for somebody.
bool NPC::MayPutGunAway() const
{
    constexpr int32_t FIRST_READY = 255, LAST_READY = 331;
    const int32_t clip = getClip(*m_anim);
    return isGun(weaponry.kind) && brain.IsAtEase() && (clip < FIRST_READY || clip > LAST_READY);
}

void NPC::SetGunAway(bool isAway)
{
    m_isGunAway = isAway;
    m_arsenal.HangWeapon(Arsenal::RIGHT, isAway ? &getCarried(weaponry.kind).rest : nullptr);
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
