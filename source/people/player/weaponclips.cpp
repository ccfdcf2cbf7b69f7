// Which clips show what the player's hands hold.
#include <algorithm>

#include "animation/clips.h"
#include "animation/morphs.h"
#include "base/debug/debug.h"
#include "player/hands.h"
#include "weapons/arsenal.h"

namespace {

using namespace CLIP;

// The same number as the 35s in CLIPS and in the defaults of WEAPON_CLIPS.
constexpr int32_t NO_MORPH_MAP = 35;

// Each value is the index of its row in CLIPS, so both must keep the same order and a new kind
// needs a row at the same place.
enum CLIP_KIND : int32_t {
    CLIP_TWO_PISTOLS, CLIP_PISTOL, CLIP_LONG_GUN, CLIP_TWO_LONG_GUNS, CLIP_TWO_LONG_GUNS_CROUCHED, CLIP_SHOTGUN,
    CLIP_TWO_SHOTGUNS, CLIP_BLADE, CLIP_NOTHING
};
// All frames count from the start of one clip, so the single marks lie inside the stretches: load
// at 82 falls into the reload from 73 to 100.
constexpr WEAPON_FRAMES PISTOL_FRAMES = {
    .raise = {0, 9}, .coverRaise = {120, 135}, .aim = {10, 18}, .coverAim = {136, 145},
    .shots = {{19, 26}, {27, 34}, {35, 39}, {40, 44}, {45, 49}},
    .lower = {50, 61}, .coverLower = {146, 161}, .reloadStart = {62, 72}, .reload = {73, 100}, .reloadEnd = {101, 119},
    .coverReloadStart = {162, 170}, .coverReload = {171, 189}, .coverReloadEnd = {190, 198}, .reloadSound = {85, 96}, .load = 82};
// The second pistol fires 3 frames after the first. Reloading two takes 33 frames in place of 27.
constexpr WEAPON_FRAMES TWO_PISTOLS_FRAMES = {
    .raise = {0, 9}, .coverRaise = {120, 135}, .aim = {10, 18}, .coverAim = {136, 145},
    .shots = {{19, 26}, {27, 34}, {35, 39}, {40, 44}, {45, 49}}, .secondShot = 3,
    .lower = {50, 61}, .coverLower = {146, 161}, .reloadStart = {62, 72}, .reload = {73, 106}, .reloadEnd = {107, 119},
    .coverReloadStart = {162, 176}, .coverReload = {177, 198}, .coverReloadEnd = {199, 205}, .reloadSound = {94, 104}, .load = 98};
// There are three different kicks; the fourth and fifth entries repeat the first two, so that all
// five can be played.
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
// Cut from the same frames as the standing set, but mostly shorter: he raises them from frame 3,
// and the reload runs from 79 to 88 instead of 57 to 90.
constexpr WEAPON_FRAMES TWO_LONG_GUNS_CROUCHED_FRAMES = {
    .raise = {3, 9}, .coverRaise = {104, 111}, .aim = {10, 18}, .coverAim = {123, 129},
    .shots = {{19, 23}, {24, 28}, {29, 33}, {19, 23}, {24, 28}},
    .lower = {34, 45}, .coverLower = {130, 135}, .reloadStart = {46, 56}, .reload = {79, 88}, .reloadEnd = {91, 103},
    .coverReloadStart = {146, 160}, .coverReload = {161, 182}, .coverReloadEnd = {183, 189}, .reloadSound = {79, 88}, .load = 68};
// One long stretch serves for all five shots, as it holds the pumping too: the shell flies out at
// 33, between 19 and 41.
constexpr WEAPON_FRAMES SHOTGUN_FRAMES = {
    .raise = {0, 9}, .coverRaise = {110, 128}, .aim = {10, 18}, .coverAim = {129, 142},
    .shots = {{19, 41}, {19, 41}, {19, 41}, {19, 41}, {19, 41}}, .shell = 33,
    .lower = {42, 51}, .coverLower = {143, 158}, .reloadStart = {52, 57}, .reload = {58, 95}, .reloadEnd = {96, 109},
    .coverReloadStart = {159, 168}, .coverReload = {169, 184}, .coverReloadEnd = {185, 192}, .reloadSound = {80, 89}, .load = 68};
// With two guns a shot lasts 35 frames, not 22.
constexpr WEAPON_FRAMES TWO_SHOTGUNS_FRAMES = {
    .raise = {0, 9}, .coverRaise = {117, 132}, .aim = {10, 18}, .coverAim = {133, 145},
    .shots = {{19, 54}, {19, 54}, {19, 54}, {19, 54}, {19, 54}}, .secondShot = 3, .shell = 33,
    .lower = {55, 66}, .coverLower = {146, 161}, .reloadStart = {67, 72}, .reload = {73, 103}, .reloadEnd = {104, 116},
    .coverReloadStart = {162, 176}, .coverReload = {177, 198}, .coverReloadEnd = {199, 205}, .reloadSound = {92, 101}, .load = 68};

struct CLIP_ROW {
    float turnRate;
    // By PLAYER_MORPH less one: raised, reload, lowered, rest, throw.
    int32_t morphMaps[5];
    uint16_t gesture;
    // Null for a blade and for empty hands; SelectClips then puts in empty frames.
    const WEAPON_FRAMES* frames;
};
constexpr CLIP_ROW CLIPS[] = {
    {1000, {7, 24, 8, 9, 25},    PISTOLS, &TWO_PISTOLS_FRAMES},
    {1000, {0, 24, 1, 2, 26},    PISTOL, &PISTOL_FRAMES},
    {1000, {15, 24, 16, 35, 25}, RIFLE, &LONG_GUN_FRAMES},
    {1000, {15, 24, 20, 18, 25}, RIFLES, &TWO_LONG_GUNS_FRAMES},
    {1000, {15, 24, 20, 18, 25}, RIFLES, &TWO_LONG_GUNS_CROUCHED_FRAMES},
    {1000, {11, 31, 12, 35, 25}, SHOTGUN, &SHOTGUN_FRAMES},
    {1000, {11, 31, 23, 21, 25}, SHOTGUNS, &TWO_SHOTGUNS_FRAMES},
    {1000, {0, 24, 1, 2, 26},    BLADE, nullptr},
    {520,  {35, 35, 35, 35, 25}, PISTOL, nullptr},
};

/// Which kind of clip shows a gun, and how he leans on a wall with it.
struct GUN_CHOICE { CLIP_KIND clip; int32_t coverSet; };

// Goes by the right hand alone. A rifle held in one hand gives the pistol's clip and cover set 1;
// the same rifle in both hands gives the long gun's and set 2.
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
        // A fixed hold shows one gun even if the weapon is paired.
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

// Fills m_clips for the weapon in the right hand and returns the cover set. The morph that is
// running does not change by this; RefreshMorphMap brings it up to date.
int32_t PLAYER_HANDS::SelectClips(const STANCE& stance)
{
    const WeaponSpec::KIND kind = m_arsenal.GetCurrentWeaponType(Arsenal::RIGHT);
    // With a grenade in hand, the clips and the cover set of the weapon before it stay in force.
    if (kind == WeaponSpec::Missile)
        return m_coverSet;
    GUN_CHOICE choice = {CLIP_NOTHING, 1};
    // While he throws, a blade borrows the pistol's clips.
    if (kind == WeaponSpec::Melee)
        choice = {IsThrowing() ? CLIP_PISTOL : CLIP_BLADE, 1};
    else if (kind == WeaponSpec::Gun)
        choice = chooseClip(m_arsenal, stance.isCrouched);
    const CLIP_ROW& row = CLIPS[choice.clip];
    m_clips = {.turnRate = row.turnRate, .gesture = row.gesture, .frames = row.frames ? *row.frames : WEAPON_FRAMES{}};
    std::ranges::copy(row.morphMaps, m_clips.morphMaps);

    // At rest some things look different behind a wall, and in water.
    int32_t& rest = m_clips.morphMaps[MORPH_REST - 1];
    // Water goes before cover: with one pistol he gets map 3 when wading, even behind a wall, 4
    // behind a wall on dry ground, and 2 otherwise.
    if (choice.clip == CLIP_TWO_PISTOLS)
        rest = stance.isInCover ? 10 : 9;
    else if (choice.clip == CLIP_PISTOL)
        rest = stance.isWading ? 3 : stance.isInCover ? 4 : 2;
    else if (choice.clip == CLIP_TWO_SHOTGUNS)
        rest = stance.isWading ? 22 : 21;
    else if (choice.clip == CLIP_LONG_GUN && stance.isInCover)
        m_clips.morphMaps[MORPH_LOWERED - 1] = NO_MORPH_MAP;
    return m_coverSet = choice.coverSet;
}

// Looks the map up at the time of the call and remembers both type and number, so that
// RefreshMorphMap can tell later whether the number has changed.
void PLAYER_HANDS::StartMorphMap(PLAYER_MORPH type, float blend_time)
{
    constexpr int32_t FIXED_MAP = 27;
    // Callers that work out the time from a clip, as Throw does, need a clip with some length.
    DEBUG_require(blend_time > 0, "blend_time>0.0f", "PLAYER::StartMorphMap() blend is 0.0!\n");
    m_morph = type;
    // MORPH_REST is 4 and reads morphMaps[3]. MORPH_FIXED is 6 and gives map 27, the value after
    // it 28.
    m_morphMap = type == MORPH_NOTHING ? NO_MORPH_MAP
                 : type < MORPH_FIXED  ? m_clips.morphMaps[type - 1]
                                       : FIXED_MAP + type - MORPH_FIXED;
    m_figure.morphs[OVERLAY].Start(MORPH_MAP_TABLE::Get(m_morphMap), blend_time);
}

/// What they hold may have changed the map that they are in.
void PLAYER_HANDS::RefreshMorphMap()
{
    constexpr float BLEND = 0.1f;
    // Only the five that depend on the weapon are looked at, which also keeps the index within the
    // array. An equal number is left alone, or its blend would start over. A pistol at rest goes
    // from map 2 to 3 as he steps into water.
    if (m_morph >= MORPH_RAISED && m_morph <= MORPH_THROW && m_clips.morphMaps[m_morph - 1] != m_morphMap)
        StartMorphMap(m_morph, BLEND);
}
