// Which clip shows an action, and the steps by which clips carry somebody to a point.
#include <array>

#include "animation/anim.h"
#include "animation/clips.h"
#include "animation/database.h"
#include "navigation/cover.h"
#include "npcs/npc.h"
#include "sections/section.h"
#include "world/heading.h"

namespace {

using namespace CLIP;

// Both are seconds of blending. The short one serves PlayAnimation without settings, the long one
// PlaySmoothly and so the moves.
constexpr float BLEND = 0.1333f, SMOOTH_BLEND = 0.4f;

/// Clips of one action, by what he holds.
struct CLIPS {
    // longGun covers machine guns and rifles. other takes whatever pick has no case for, such as
    // knives, clubs and empty hands.
    int32_t pistol, shotgun, longGun, other;
};
constexpr int32_t pick(const CLIPS& clips, WEAPON_CLASS weapon)
{
    switch (weapon) {
    case WEAPON_CLASS::PISTOL: return clips.pistol;
    case WEAPON_CLASS::SHOTGUN: return clips.shotgun;
    case WEAPON_CLASS::MACHINE_GUN:
    case WEAPON_CLASS::RIFLE: return clips.longGun;
    default: return clips.other;
    }
}
/// Of shotguns and long guns alike.
constexpr CLIPS byHands(int32_t pistol, int32_t longGun, int32_t other)
{
    // The long gun clip fills two fields, so a shotgun and a rifle give the same result.
    return {pistol, longGun, longGun, other};
}
/// In covers a shotgun is held like a pistol that is not there.
constexpr CLIPS inCover(int32_t pistol, int32_t longGun, int32_t other)
{
    // The shotgun field gets the clip for other weapons, so only machine guns and rifles reach the
    // long gun clip.
    return {pistol, other, longGun, other};
}

constexpr CLIPS AIM_UPRIGHT = {AIM_PISTOL, AIM_SHOTGUN, AIM_RIFLE, HIGH_STAND},
                AIM_CROUCHED = {CROUCH_AIM, CROUCH_AIM_SHOTGUN, CROUCH_AIM_RIFLE, LOW_STAND};

/// Rows: kneeling and standing, each to his left and his right, and over the top.
using COVER_CLIPS = std::array<CLIPS, 5>;
// The order of rows must match the indices in pickCover. LOOK_BACK plays the clip numbered one
// higher than the one chosen here, so whoever changes an entry has to keep its way back right
// behind it.
constexpr COVER_CLIPS LOOK_OUT = {{
    inCover(LOW_LOOK_LEFT_PISTOL, LOW_LOOK_LEFT_RIFLE, LOW_LOOK_LEFT),
    inCover(LOW_LOOK_RIGHT_PISTOL, LOW_LOOK_RIGHT_RIFLE, LOW_LOOK_RIGHT),
    inCover(HIGH_LOOK_LEFT_PISTOL, HIGH_LOOK_LEFT, HIGH_LOOK_LEFT),
    inCover(HIGH_LOOK_RIGHT_PISTOL, HIGH_LOOK_RIGHT, HIGH_LOOK_RIGHT),
    inCover(OVER_LOOK_PISTOL, OVER_LOOK_RIFLE, OVER_LOOK),
}};
// Same rows as LOOK_OUT, and the same rule: LEAN_BACK adds one to the clip found here.
constexpr COVER_CLIPS LEAN_OUT = {{
    inCover(LOW_LEAN_LEFT_PISTOL, LOW_LEAN_LEFT_RIFLE, LOW_LEAN_LEFT),
    inCover(LOW_LEAN_RIGHT_PISTOL, LOW_LEAN_RIGHT_RIFLE, LOW_LEAN_RIGHT),
    inCover(HIGH_LEAN_LEFT_PISTOL, HIGH_LEAN_LEFT_RIFLE, HIGH_LEAN_LEFT),
    inCover(HIGH_LEAN_RIGHT_PISTOL, HIGH_LEAN_RIGHT_RIFLE, HIGH_LEAN_RIGHT),
    inCover(OVER_AIM_PISTOL, OVER_AIM_RIFLE, OVER_AIM),
}};

// Left comes before right in each pair: kneeling and leaning right gives row 1, standing and
// leaning left row 2. Any other stance, even without cover, ends in the last row, so there is
// always a valid row.
const CLIPS& pickCover(const COVER_CLIPS& rows, const NPC::STANCE& stance)
{
    switch (stance.cover) {
    case NPC::STANCE::KNEELING: return rows[stance.leansLeft ? 0 : 1];
    case NPC::STANCE::STANDING: return rows[stance.leansLeft ? 2 : 3];
    default: return rows[4];
    }
}

/// Eight ways, clockwise from ahead. Who runs with a long gun looks where he goes in the first two.
int32_t getMoveClip(NPC_ACTION action, WEAPON_CLASS weapon, bool isRunning)
{
    // The way is added to the first clip of a set, so the clips of a set must follow each other in
    // clockwise order. The sets for running with shotguns and rifles begin at 90 degrees, which is
    // way 2; taking 2 off makes way 2 land on that first clip.
    constexpr CLIPS WALKS = {AIM_WALK_0, SHOTGUN_WALK_0, RIFLE_WALK_0, AIM_WALK_0},
                    RUNS = {AIM_RUN_0, SHOTGUN_RUN_90 - 2, RIFLE_RUN_90 - 2, AIM_RUN_0};
    const int32_t way = static_cast<int32_t>(action) - static_cast<int32_t>(NPC_ACTION::MOVE_AHEAD);
    // Ways 0 and 1 would fall before the first running clip of a long gun, so these walk instead.
    // Pistols and the rest share a full set, which the comparison with RUNS.other detects.
    const bool hasClip = way > 1 || pick(RUNS, weapon) == RUNS.other;
    return pick(isRunning && hasClip ? RUNS : WALKS, weapon) + way;
}

}  // namespace

// Clips of an animal lie in one block, and the enum holds offsets into it. Actions meant for
// people are mapped to the nearest thing an animal has; what is left, such as reloading, gives -1.
int32_t NPC::GetCritterAnimation(NPC_ACTION action) const
{
    enum : int32_t { STANDS, WALKS, RUNS, BITES, DIES = 6 };
    const int32_t first = critter == CRITTER::DOG ? DOG : ALLIGATOR;
    switch (action) {
    case NPC_ACTION::STAND:
    case NPC_ACTION::CRITTER_STAND: return first + STANDS;
    case NPC_ACTION::WALK:
    case NPC_ACTION::RUN:
    case NPC_ACTION::CRITTER_WALK: return first + WALKS;
    case NPC_ACTION::READY:
    case NPC_ACTION::CRITTER_RUN: return first + RUNS;
    case NPC_ACTION::CRITTER_DEATH: return first + DIES;
    default: break;
    }
    // Needs the eight moves to stand directly before READY in NPC_ACTION. An animal has no
    // sideways clips, so all of them become its walk.
    if (action >= NPC_ACTION::MOVE_AHEAD && action < NPC_ACTION::READY)
        return first + WALKS;
    // Bites are numbered alike in both enums: the action one after CRITTER_BITE gives offset 4.
    if (action >= NPC_ACTION::CRITTER_BITE && action < NPC_ACTION::CRITTER_DEATH)
        return first + BITES + static_cast<int32_t>(action) - static_cast<int32_t>(NPC_ACTION::CRITTER_BITE);
    return -1;
}

// The tests run from the most specific to the least: cover beats crouching, and crouching beats
// fighting. Without cover or crouching, only the player's double looks at the alert of the
// section.
int32_t NPC::GetStandClip() const
{
    const WEAPON_CLASS weapon = weaponry.kind;
    if (stance.cover == STANCE::STANDING)
        return pick({HIGH_STAND_PISTOL, HIGH_STAND, HIGH_STAND, HIGH_STAND}, weapon);
    if (stance.cover != STANCE::NO_COVER)
        return pick(inCover(LOW_STAND_PISTOL, LOW_STAND_RIFLE, LOW_STAND), weapon);
    if (stance.isCrouched)
        return pick({CROUCH_AIM, CROUCH_AIM_SHOTGUN, CROUCH_AIM_RIFLE, CROUCH_AIM}, weapon);
    if (!m_isPlayerDouble)
        return stance.isFighting ? pick(AIM_UPRIGHT, weapon) : GUARD;
    // There may be no current section; he then stands as if there were no alert.
    const CELL_SECTION* const section = CELL_SECTION::GetCurrent();
    if (section && section->GetAlert() > 0)
        return pick(byHands(CROUCH, CROUCH_ARMED, CROUCH), weapon);
    return stance.isFighting ? pick(byHands(READY, READY_LONG, READY), weapon) : GUARD;
}

int32_t NPC::GetWalkClip() const
{
    // Sex matters for empty hands only. Pistols and long guns have one walk for everybody.
    const int32_t unarmed = isFemale ? WALK_WOMAN : WALK_MAN;
    if (weaponry.IsForBlows())
        return unarmed;
    if (stance.isFighting)
        return pick(byHands(WALK_READY, WALK_READY_LONG, WALK_READY), weaponry.kind);
    return m_isPlayerDouble ? unarmed : pick(byHands(WALK_PISTOL, WALK_LONG, unarmed), weaponry.kind);
}

int32_t NPC::GetReloadClip() const
{
    constexpr CLIPS STANDING_COVER = {HIGH_RELOAD, HIGH_RELOAD_SHOTGUN, HIGH_RELOAD_RIFLE, HIGH_RELOAD},
                    KNEELING = {LOW_RELOAD, LOW_RELOAD_SHOTGUN, LOW_RELOAD_RIFLE, LOW_RELOAD},
                    CROUCHED = {CROUCH_RELOAD, CROUCH_RELOAD_SHOTGUN, CROUCH_RELOAD_RIFLE, CROUCH_RELOAD},
                    UPRIGHT = {RELOAD, RELOAD_SHOTGUN, RELOAD_RIFLE, RELOAD};
    // Cover over the top has no clips of its own here and falls through to the choice by
    // isCrouched.
    const CLIPS& clips = stance.cover == STANCE::STANDING   ? STANDING_COVER
                         : stance.cover == STANCE::KNEELING ? KNEELING
                         : stance.isCrouched                ? CROUCHED
                                                            : UPRIGHT;
    return pick(clips, weaponry.kind);
}

int32_t NPC::GetBlowClip() const
{
    // Guns strike too: a pistol jabs, a shotgun or long gun hits with the butt. What is neither
    // gun, knife nor club punches.
    return weaponry.kind == WEAPON_CLASS::KNIFE  ? STRIKE_KNIFE
           : weaponry.kind == WEAPON_CLASS::CLUB ? STRIKE_CLUB
                                                 : pick(byHands(JAB_PISTOL, BUTT_GUN, PUNCH), weaponry.kind);
}

// Depends on stance, weapon and burning at the time of the call, so the same action may give
// another clip later. The result is -1 where there is none, which PlayAnimation ignores.
int32_t NPC::GetAnimation(NPC_ACTION action) const
{
    constexpr CLIPS FIRE_UPRIGHT = {FIRE, FIRE_SHOTGUN, FIRE_RIFLE, FIRE},
                    FIRE_CROUCHED = {CROUCH_FIRE, CROUCH_FIRE_SHOTGUN, CROUCH_FIRE_RIFLE, CROUCH_FIRE};
    if (critter != CRITTER::NONE) {
        const int32_t clip = GetCritterAnimation(action);
        const ANIM_DB_ENTRY* const entry = ANIM_DB_getEntry(clip);
        return entry && entry->file ? clip : -1;  // only some levels load them
    }
    const WEAPON_CLASS weapon = weaponry.kind;
    switch (action) {
    case NPC_ACTION::STAND: return m_isBurning ? BURN : GetStandClip();
    case NPC_ACTION::WALK: return m_isBurning ? RUN_BURNING : GetWalkClip();
    case NPC_ACTION::RUN: return m_isBurning ? RUN_BURNING : pick(byHands(RUN_PISTOL, RUN_LONG, RUN_MAN), weapon);
    case NPC_ACTION::RUN_TO_COVER: return pick({RUN_TO_COVER_PISTOL, RUN_TO_COVER, RUN_TO_COVER, RUN_TO_COVER}, weapon);
    case NPC_ACTION::LOOK_OUT: return pick(pickCover(LOOK_OUT, stance), weapon);
    case NPC_ACTION::LOOK_BACK: return pick(pickCover(LOOK_OUT, stance), weapon) + 1;
    case NPC_ACTION::SIDLE_LEFT: return pick(inCover(LOW_STEP_LEFT_PISTOL, LOW_STEP_LEFT_RIFLE, LOW_STEP_LEFT), weapon);
    case NPC_ACTION::SIDLE_RIGHT: return pick(inCover(LOW_STEP_RIGHT_PISTOL, LOW_STEP_RIGHT_RIFLE, LOW_STEP_RIGHT), weapon);
    case NPC_ACTION::READY:
        return m_isBurning ? BURN : pick(stance.isCrouched ? AIM_CROUCHED : AIM_UPRIGHT, weapon);
    case NPC_ACTION::SHOOT: return pick(stance.isCrouched ? FIRE_CROUCHED : FIRE_UPRIGHT, weapon);
    case NPC_ACTION::LEAN_OUT: return pick(pickCover(LEAN_OUT, stance), weapon);
    case NPC_ACTION::LEAN_BACK: return pick(pickCover(LEAN_OUT, stance), weapon) + 1;
    case NPC_ACTION::RELOAD: return GetReloadClip();
    case NPC_ACTION::THROW: return stance.isCrouched ? THROW_CROUCHED : THROW;
    case NPC_ACTION::BLOW: return GetBlowClip();
    default: break;
    }
    const bool isMove = action >= NPC_ACTION::MOVE_AHEAD && action < NPC_ACTION::READY;
    // Burning is not looked at for these moves; MoveTowards sends burning people through RUN or
    // WALK instead.
    return isMove ? getMoveClip(action, weapon, movement.isRunning) : -1;
}

// ---- Playing --------------------------------------------------------------------------------------------------------

/// What no figure has, such as a reloading dog, is not played.
void NPC::PlayAnimation(int32_t animation, const ANIM_PLAY& how)
{
    if (animation >= 0 && m_anim)
        m_anim->Play(animation, how);
}

void NPC::PlayAnimation(int32_t animation)
{
    PlayAnimation(animation, {.flags = ANIM_PLAY_RESTART | ANIM_PLAY_UNLESS_PLAYING, .blendSeconds = BLEND});
}

void NPC::PlaySmoothly(NPC_ACTION action)
{
    PlayAnimation(GetAnimation(action), {.blendSeconds = SMOOTH_BLEND});
}

// Looks at the ground the clip covers rather than at the action, so a clip that stays on the spot
// plays on.
void NPC::StopWalking()
{
    const VEC3& step = m_anim->GetRootStep();
    if (std::hypot(step.x, step.y) > 0)
        Play(NPC_ACTION::STAND);
}

// Compares with the clip the action would have now. After a change of weapon or stance the answer
// may be false though the action's earlier clip still runs.
bool NPC::IsPlaying(NPC_ACTION action) const
{
    return m_anim->IsPlayingAnim(GetAnimation(action));
}

/// Through water everybody is slower.
void NPC::PlayMove(NPC_ACTION action)
{
    constexpr float IN_WATER = 0.75f;
    PlaySmoothly(action);
    const ANIM_DB_ENTRY* const entry = ANIM_DB_getEntry(GetAnimation(action));
    // Set anew on each call, so entering or leaving water takes effect with the next one. A clip
    // with speed 1.2 runs at 0.9 in water; one without an entry counts as 1.
    m_anim->SetSpeed((entry ? entry->speed : 1) * (movement.isInWater ? IN_WATER : 1));
}

// ---- Moving ---------------------------------------------------------------------------------------------------------

/// Of somebody who faces the point.
float NPC::GetHeadingTo(const VEC3& point) const
{
    const VEC3 way = GetPosition() - point;
    return ANGLE_wrap(ANGLE_headingFromVector(way.x, way.y));
}

void NPC::Face(const VEC3& point)
{
    SetHeading(GetHeadingTo(point));
}

/// Also when the next step would carry the man past the point.
bool NPC::HasReached(const VEC3& point, float radius) const
{
    const VEC3 way = GetPosition() - point, &step = m_anim->GetRootStep();
    // Height is ignored. With a step of 0.3 the half is 0.15, so a man 0.1 away has arrived even
    // if the radius is 0.08; another step would leave him farther off than he is.
    const float half = std::hypot(step.x, step.y) / 2;
    return std::hypot(way.x, way.y) < std::max(radius, half);
}

// True means arrived, and then he neither turns nor plays anything. Call it again until then; with
// NONE he just turns.
bool NPC::FaceAndPlay(const VEC3& point, NPC_ACTION action)
{
    if (HasReached(point, 0.08f))
        return true;
    Face(point);
    if (action != NPC_ACTION::NONE)
        PlayMove(action);
    return false;
}

/// The angle is clockwise from ahead.
static NPC_ACTION findMove(float angle, bool knowsEightWays)
{
    constexpr float SECTOR = 45, AHEAD = 60, SIDE = 120;
    constexpr int32_t WAYS = 8;
    // Half a sector is added so that each way is centred on its angle: 100 gives 122.5 / 45, way
    // 2. The remainder brings the last half sector back to ahead: 340 gives 362.5 / 45 = 8, way 0.
    int32_t way = static_cast<int32_t>((angle + SECTOR / 2) / SECTOR) % WAYS;
    // Keeps to the even ways, with wide sectors ahead and behind: 50 is still ahead, 90 is way 2,
    // 130 is way 4 and 270 is way 6.
    if (!knowsEightWays)
        way = angle <= AHEAD || angle >= 360 - AHEAD ? 0 : angle <= SIDE ? 2 : angle <= 360 - SIDE ? 4 : 6;
    return static_cast<NPC_ACTION>(static_cast<int32_t>(NPC_ACTION::MOVE_AHEAD) + way);
}

// Called repeatedly until it returns true. With NONE he looks at lookAt and the move is chosen to
// fit; a given action leaves his heading alone. Those with weapons for blows and those on fire
// face the point and ignore lookAt, mayTurn and action.
bool NPC::MoveTowards(const VEC3& point, const VEC3& lookAt, bool mayTurn, bool knowsEightWays, NPC_ACTION action)
{
    constexpr float LEAST_TURN = 135, MOST_TURN = 225;
    if (weaponry.IsForBlows() || m_isBurning)
        return FaceAndPlay(point, movement.isRunning ? NPC_ACTION::RUN : NPC_ACTION::WALK);
    const float heading = GetHeadingTo(point), turn = std::fabs(heading - m_moveHeading);
    // A point that suddenly lies behind the last move has been passed: 190 after 10 is a turn of
    // 180, so he has arrived. The upper bound keeps 350 after 10, a difference of 340 but a turn
    // of 20, from counting. mayTurn allows a way that starts against the last one.
    if (HasReached(point, 0.04f) || (!mayTurn && turn > LEAST_TURN && turn < MOST_TURN))
        return true;
    if (action == NPC_ACTION::NONE) {
        // Must come before findMove, which measures from the new heading: a point at 100 while he
        // looks to 10 gives 90, a step to his right.
        Face(lookAt);
        action = findMove(ANGLE_wrap(heading - GetHeading()), knowsEightWays);
    }
    PlayMove(action);
    m_moveHeading = heading;
    m_anim->SetMoveDirection(heading);
    return false;
}

// Over the top is preferred to kneeling, and kneeling to standing. prefersLeft decides only where
// both sides are open; with one side open, that side is taken. A cover that offers nothing leaves
// the stance as it was.
void NPC::SetCoverStance(const NAVCOVER& cover, bool prefersLeft)
{
    const auto leansLeft = [prefersLeft](bool left, bool right) { return left && (!right || prefersLeft); };
    if (cover.over)
        stance.cover = STANCE::OVER, stance.leansLeft = false;
    else if (cover.kneelLeft || cover.kneelRight)
        stance.cover = STANCE::KNEELING, stance.leansLeft = leansLeft(cover.kneelLeft, cover.kneelRight);
    else if (cover.standLeft || cover.standRight)
        stance.cover = STANCE::STANDING, stance.leansLeft = leansLeft(cover.standLeft, cover.standRight);
}
