// Which animations fit what he holds, how he stands and where.
#include <algorithm>

#include "animation/anim.h"
#include "animation/database.h"
#include "animation/morphs.h"
#include "base/debug/debug.h"
#include "player/clips.h"
#include "player/player.h"
#include "weapons/arsenal.h"

namespace {

using namespace CLIP;

/// In the order of PLAYER_ANIM.
struct LOCOMOTION { uint16_t slots[PLAYER_ANIMS]; };
enum LOCOMOTION_KIND : int32_t { STANDING, CROUCHED, WADING };
constexpr LOCOMOTION LOCOMOTIONS[][2] = {  // unarmed, armed
    {{{STAND, WALK, WALK_ALERT, RUN, RUN_ALERT, RUN_OTHER, RUN_BACK, RUN_FAST, STEP_LEFT, STEP_RIGHT, STEP_BACK, ALERT_LEFT,
       ALERT_RIGHT, ALERT_BACK, FALL, LAND}},
     {{STAND_ARMED, WALK_ARMED, WALK_ALERT_ARMED, RUN_ARMED, RUN_ALERT_ARMED, RUN_OTHER_ARMED, RUN_BACK_ARMED,
       RUN_FAST_ARMED, STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, ALERT_LEFT_ARMED, ALERT_RIGHT_ARMED,
       ALERT_BACK_ARMED, FALL_ARMED, LAND_ARMED}}},
    {{{CROUCH, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_WALK, CROUCH_BACK, 0, CROUCH_LEFT, CROUCH_RIGHT,
       CROUCH_BACK, CROUCH_LEFT, CROUCH_RIGHT, CROUCH_BACK, FALL, LAND}},
     {{CROUCH_ARMED, CROUCH_WALK_ARMED, CROUCH_WALK_ARMED, RUN, CROUCH_WALK_ARMED, CROUCH_WALK_ARMED, CROUCH_BACK, 0,
       CROUCH_LEFT_ARMED, CROUCH_RIGHT_ARMED, CROUCH_BACK_ARMED, CROUCH_LEFT_ARMED, CROUCH_RIGHT_ARMED, CROUCH_BACK_ARMED,
       FALL_ARMED, LAND_ARMED}}},
    {{{STAND_WATER, WADE, WADE, WADE, WADE, WADE, STEP_BACK, WADE, STEP_LEFT, STEP_RIGHT, STEP_BACK, STEP_LEFT, STEP_RIGHT,
       STEP_BACK, FALL, LAND}},
     {{STAND_WATER_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, WADE_ARMED, STEP_BACK_ARMED, WADE_ARMED,
       STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, STEP_LEFT_ARMED, STEP_RIGHT_ARMED, STEP_BACK_ARMED, FALL_ARMED,
       LAND_ARMED}}},
};

/// The gait while his body faces another way than he goes: 90, 180 or 270 degrees further clockwise. Standing, crouched.
constexpr uint16_t SIDEWAYS[][3] = {{STEP_LEFT, WALK_BACKWARDS, STEP_RIGHT}, {CROUCH_LEFT, CROUCH_BACK, CROUCH_RIGHT}};

// ---- Weapons --------------------------------------------------------------------------------------------------------

enum CLIP_KIND : int32_t {
    CLIP_TWO_PISTOLS, CLIP_PISTOL, CLIP_LONG_GUN, CLIP_TWO_LONG_GUNS, CLIP_TWO_LONG_GUNS_CROUCHED, CLIP_SHOTGUN,
    CLIP_TWO_SHOTGUNS, CLIP_BLADE, CLIP_NOTHING
};
constexpr WEAPON_FRAMES PISTOL_FRAMES = {
    .raise = {0, 9}, .coverRaise = {120, 135}, .aim = {10, 18}, .coverAim = {136, 145},
    .shots = {{19, 26}, {27, 34}, {35, 39}, {40, 44}, {45, 49}},
    .lower = {50, 61}, .coverLower = {146, 161}, .reloadStart = {62, 72}, .reload = {73, 100}, .reloadEnd = {101, 119},
    .coverReloadStart = {162, 170}, .coverReload = {171, 189}, .coverReloadEnd = {190, 198}, .reloadSound = {85, 96}, .load = 82};
constexpr WEAPON_FRAMES TWO_PISTOLS_FRAMES = {
    .raise = {0, 9}, .coverRaise = {120, 135}, .aim = {10, 18}, .coverAim = {136, 145},
    .shots = {{19, 26}, {27, 34}, {35, 39}, {40, 44}, {45, 49}}, .secondShot = 3,
    .lower = {50, 61}, .coverLower = {146, 161}, .reloadStart = {62, 72}, .reload = {73, 106}, .reloadEnd = {107, 119},
    .coverReloadStart = {162, 176}, .coverReload = {177, 198}, .coverReloadEnd = {199, 205}, .reloadSound = {94, 104}, .load = 98};
constexpr WEAPON_FRAMES LONG_GUN_FRAMES = {
    .raise = {0, 9}, .coverRaise = {99, 116}, .aim = {10, 18}, .coverAim = {117, 127},
    .shots = {{19, 22}, {24, 28}, {29, 33}, {19, 22}, {24, 28}},
    .lower = {34, 43}, .coverLower = {128, 144}, .reloadStart = {44, 52}, .reload = {53, 85}, .reloadEnd = {86, 98},
    .coverReloadStart = {145, 157}, .coverReload = {158, 172}, .coverReloadEnd = {173, 184}, .reloadSound = {67, 75}, .load = 68};
constexpr WEAPON_FRAMES TWO_LONG_GUNS_FRAMES = {
    .raise = {0, 9}, .coverRaise = {104, 119}, .aim = {10, 18}, .coverAim = {120, 129},
    .shots = {{19, 23}, {24, 28}, {29, 33}, {19, 23}, {24, 28}},
    .lower = {34, 45}, .coverLower = {130, 145}, .reloadStart = {46, 56}, .reload = {57, 90}, .reloadEnd = {91, 103},
    .coverReloadStart = {146, 160}, .coverReload = {161, 182}, .coverReloadEnd = {183, 189}, .reloadSound = {79, 88}, .load = 68};
constexpr WEAPON_FRAMES TWO_LONG_GUNS_CROUCHED_FRAMES = {
    .raise = {3, 9}, .coverRaise = {104, 111}, .aim = {10, 18}, .coverAim = {123, 129},
    .shots = {{19, 23}, {24, 28}, {29, 33}, {19, 23}, {24, 28}},
    .lower = {34, 45}, .coverLower = {130, 135}, .reloadStart = {46, 56}, .reload = {79, 88}, .reloadEnd = {91, 103},
    .coverReloadStart = {146, 160}, .coverReload = {161, 182}, .coverReloadEnd = {183, 189}, .reloadSound = {79, 88}, .load = 68};
constexpr WEAPON_FRAMES SHOTGUN_FRAMES = {
    .raise = {0, 9}, .coverRaise = {110, 128}, .aim = {10, 18}, .coverAim = {129, 142},
    .shots = {{19, 41}, {19, 41}, {19, 41}, {19, 41}, {19, 41}}, .shell = 33,
    .lower = {42, 51}, .coverLower = {143, 158}, .reloadStart = {52, 57}, .reload = {58, 95}, .reloadEnd = {96, 109},
    .coverReloadStart = {159, 168}, .coverReload = {169, 184}, .coverReloadEnd = {185, 192}, .reloadSound = {80, 89}, .load = 68};
constexpr WEAPON_FRAMES TWO_SHOTGUNS_FRAMES = {
    .raise = {0, 9}, .coverRaise = {117, 132}, .aim = {10, 18}, .coverAim = {133, 145},
    .shots = {{19, 54}, {19, 54}, {19, 54}, {19, 54}, {19, 54}}, .secondShot = 3, .shell = 33,
    .lower = {55, 66}, .coverLower = {146, 161}, .reloadStart = {67, 72}, .reload = {73, 103}, .reloadEnd = {104, 116},
    .coverReloadStart = {162, 176}, .coverReload = {177, 198}, .coverReloadEnd = {199, 205}, .reloadSound = {92, 101}, .load = 68};

struct CLIP_ROW {
    float turnRates[2];
    int32_t morphMaps[5];
    uint16_t firstGesture;
    const WEAPON_FRAMES* frames;
};
constexpr CLIP_ROW CLIPS[] = {
    {{1800, 1000}, {7, 24, 8, 9, 25},    226, &TWO_PISTOLS_FRAMES},
    {{1800, 1000}, {0, 24, 1, 2, 26},    223, &PISTOL_FRAMES},
    {{900, 1000},  {15, 24, 16, 35, 25}, RIFLE, &LONG_GUN_FRAMES},
    {{900, 1000},  {15, 24, 20, 18, 25}, RIFLES, &TWO_LONG_GUNS_FRAMES},
    {{900, 1000},  {15, 24, 20, 18, 25}, RIFLES, &TWO_LONG_GUNS_CROUCHED_FRAMES},
    {{1400, 1000}, {11, 31, 12, 35, 25}, SHOTGUN, &SHOTGUN_FRAMES},
    {{1400, 1000}, {11, 31, 23, 21, 25}, SHOTGUNS, &TWO_SHOTGUNS_FRAMES},
    {{1800, 1000}, {0, 24, 1, 2, 26},    BLADE, nullptr},
    {{1600, 520},  {35, 35, 35, 35, 25}, PISTOL, nullptr},
};

/// Which kind of clip shows a gun, and how he leans on a wall with it.
struct GUN_CHOICE { CLIP_KIND clip; int32_t coverSet; };

GUN_CHOICE chooseClip(const Arsenal& arsenal, bool isCrouched)
{
    const Weapon* weapon = arsenal.GetCurrentWeapon(Arsenal::RIGHT);
    const bool isPaired = weapon && weapon->isPaired;
    const WEAPON_HOLD hold = arsenal.GetCurrentHold(Arsenal::RIGHT);
    const GUN_CHOICE handgun = {isPaired ? CLIP_TWO_PISTOLS : CLIP_PISTOL, 1};
    switch (arsenal.GetCurrentGunType(Arsenal::RIGHT)) {
    case GUN_PISTOL: return handgun;
    case GUN_MACHINE_GUN:
    case GUN_RIFLE:
    case GUN_M60:
        if (hold == HOLD_SINGLE_HANDED)
            return handgun;
        if (!isPaired || hold == HOLD_FIXED)
            return {CLIP_LONG_GUN, 2};
        return {isCrouched ? CLIP_TWO_LONG_GUNS_CROUCHED : CLIP_TWO_LONG_GUNS, 2};
    case GUN_SHOTGUN:
        if (hold == HOLD_SINGLE_HANDED)
            return handgun;
        return {isPaired ? CLIP_TWO_SHOTGUNS : CLIP_SHOTGUN, 2};
    case GUN_GRENADE_LAUNCHER: return {CLIP_LONG_GUN, 2};
    default: return {CLIP_PISTOL, 1};
    }
}

}  // namespace

/// He holds it up. With the gun at his side he walks as without one.
bool PLAYER::IsArmed() const
{
    return m_action.isReady && m_arsenal->GetCurrentWeapon(Arsenal::RIGHT);
}

// ---- Legs -----------------------------------------------------------------------------------------------------------

void PLAYER::SetAnimation(PLAYER_ANIM slot, uint16_t animation)
{
    uint16_t& current = m_anims.slots[slot];
    if (current == animation)
        return;
    current = animation;
    if (slot == PLAYER_ANIM_WALK)
        m_anims.walkLength = std::max(ANIM_DB_getLength(animation) - 1, 1.0f);
    if (slot == PLAYER_ANIM_RUN)
        m_anims.runLength = std::max(ANIM_DB_getLength(animation) - 1, 1.0f);
}

void PLAYER::TakeLocomotion(int32_t kind)
{
    const LOCOMOTION& locomotion = LOCOMOTIONS[kind][IsArmed()];
    for (int32_t slot = 0; slot < PLAYER_ANIMS; ++slot)
        SetAnimation(static_cast<PLAYER_ANIM>(slot), locomotion.slots[slot]);
}

void PLAYER::SelectLocomotion()
{
    TakeLocomotion(m_water.isWading ? WADING : STANDING);
}

void PLAYER::SelectCrouchLocomotion()
{
    TakeLocomotion(CROUCHED);
}

/// How he stands, and what he does between times. Now and then it is another way of standing.
void PLAYER::SelectStandingAnims()
{
    constexpr uint32_t WAYS = 5;
    struct STAND { uint16_t idle, fidgets[3]; };
    constexpr STAND STANDS[][3] = {{{REST, {REST, FIDGET_A, FIDGET_B}}, {FIDGET_C, {FIDGET_C, FIDGET_C, FIDGET_C}}, {FIDGET_D, {FIDGET_D, FIDGET_D, FIDGET_D}}},
                                   {{REST_ARMED, {REST_ARMED, FIDGET_ARMED_A, FIDGET_ARMED_B}}, {FIDGET_ARMED_C, {FIDGET_ARMED_C, FIDGET_ARMED_C, FIDGET_ARMED_C}}, {FIDGET_ARMED_D, {FIDGET_ARMED_D, FIDGET_ARMED_D, FIDGET_ARMED_D}}}};
    constexpr STAND CROUCHED_STANDS[] = {{CROUCH, {CROUCH, CROUCH, CROUCH}}, {CROUCH_ARMED, {CROUCH_ARMED, CROUCH_ARMED, CROUCH_ARMED}}};
    const bool isArmed = IsArmed();
    if (!m_movement.isCrouched)
        m_idle.way = (m_idle.way + 1) % WAYS;
    const STAND& stand = m_movement.isCrouched ? CROUCHED_STANDS[isArmed]
                                               : STANDS[isArmed][m_idle.way < std::size(STANDS[0]) ? m_idle.way : 0];
    SetAnimation(PLAYER_ANIM_IDLE, stand.idle);
    std::ranges::copy(stand.fidgets, m_anims.fidgets);
}

/// After he stood up or crouched, went into water, turned or took another weapon.
void PLAYER::SelectAnimations()
{
    if (m_movement.isCrouched)
        SelectCrouchLocomotion();
    else
        SelectLocomotion();
    if (m_anims.quadrant) {
        for (const PLAYER_ANIM gait : {PLAYER_ANIM_WALK, PLAYER_ANIM_ALERT_WALK, PLAYER_ANIM_RUN, PLAYER_ANIM_ALERT_RUN})
            SetAnimation(gait, SIDEWAYS[m_movement.isCrouched][m_anims.quadrant / 90 - 1]);
        SetAnimation(PLAYER_ANIM_ARMED_RUN, 0);
    }
    if (!m_water.isWading)
        SelectStandingAnims();
    SelectWeaponAnims();
}

/// He goes on in the same direction, but his body faces another one.
void PLAYER::SetQuadrant(int32_t degrees)
{
    m_anims.quadrant = (degrees + 360) % 360;
    SelectAnimations();
}

// ---- Arms -----------------------------------------------------------------------------------------------------------

void PLAYER::SelectWeaponAnims()
{
    constexpr int32_t NOTHING_MORPH = 35;
    const WeaponSpec::KIND kind = m_arsenal->GetCurrentWeaponType(Arsenal::RIGHT);
    if (kind == WeaponSpec::Missile)
        return;
    GUN_CHOICE choice = {CLIP_NOTHING, 1};
    if (kind == WeaponSpec::Melee)
        choice = {m_throw.state != 0 ? CLIP_PISTOL : CLIP_BLADE, 1};
    else if (kind == WeaponSpec::Gun)
        choice = chooseClip(*m_arsenal, m_movement.isCrouched);
    SetCoverAnimSet(choice.coverSet);

    const CLIP_ROW& row = CLIPS[choice.clip];
    std::ranges::copy(row.turnRates, m_clips.turnRates);
    std::ranges::copy(row.morphMaps, m_clips.morphMaps);
    for (uint16_t i = 0; i < std::size(m_clips.gestures); ++i)
        m_clips.gestures[i] = row.firstGesture + i;
    m_clips.frames = row.frames ? *row.frames : WEAPON_FRAMES{};

    // At rest some things look different behind a wall, and in water.
    int32_t& rest = m_clips.morphMaps[MORPH_REST - 1];
    const bool isInCover = m_mode == PLAYER_MODE::COVER;
    if (choice.clip == CLIP_TWO_PISTOLS)
        rest = isInCover ? 10 : 9;
    else if (choice.clip == CLIP_PISTOL)
        rest = m_water.isWading ? 3 : isInCover ? 4 : 2;
    else if (choice.clip == CLIP_TWO_SHOTGUNS)
        rest = m_water.isWading ? 22 : 21;
    else if (choice.clip == CLIP_LONG_GUN && isInCover)
        m_clips.morphMaps[MORPH_LOWERED - 1] = NOTHING_MORPH;
}

void PLAYER::StartMorphMap(int32_t state, int32_t type, float blend_time)
{
    constexpr int32_t FIXED_MAPS[] = {27, 28, 29};
    DEBUG_require(blend_time > 0, "blend_time>0.0f", "PLAYER::StartMorphMap() blend is 0.0!\n");
    m_morph = {.state = state, .type = type, .map = 35};
    if (type >= MORPH_RAISED && type <= MORPH_THROW)
        m_morph.map = m_clips.morphMaps[type - 1];
    else if (type > MORPH_THROW && type < MORPH_TYPES)
        m_morph.map = FIXED_MAPS[type - MORPH_THROW - 1];
    else if (type != MORPH_NOTHING)
        return;
    m_anim.morphs[state].Start(MORPH_MAP_TABLE::Get(m_morph.map), blend_time);
}

/// What he holds may have changed the map that he is in.
void PLAYER::RefreshMorphMap()
{
    constexpr float BLEND = 0.1f;
    const int32_t type = m_morph.type;
    if (type >= MORPH_RAISED && type <= MORPH_THROW && m_clips.morphMaps[type - 1] != m_morph.map)
        StartMorphMap(m_morph.state, type, BLEND);
}
