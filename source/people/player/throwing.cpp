// Grenades, bottles and whatever else flies out of the player's hand.
#include <algorithm>
#include <iterator>

#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "scenery/effects.h"
#include "weapons/arsenal.h"

namespace {

/// In the arms' clip: all of it, where the thing lies in his hand, where his arm is heard, and where it lets go.
struct THROW_FRAMES {
    FRAMES clip;
    // In rising order and in the clip's own frame numbers, as UpdateThrow goes through them one
    // after the other.
    float marks[3];
};
/// Out of the aim, and at ease.
struct THROW_CLIPS { THROW_FRAMES aiming, resting; };
// From the aim with a pistol, frames 211 to 240 are 29 frames, at 24 a second about 1.2 seconds.
constexpr THROW_CLIPS WITH_PISTOL = {{{211, 240}, {214, 221, 225}}, {{241, 269}, {244, 252, 256}}},
                      WITH_SHOTGUN = {{{207, 235}, {210, 223, 227}}, {{236, 264}, {239, 247, 251}}},
                      WITH_LONG_GUN = {{{199, 229}, {202, 212, 216}}, {{230, 259}, {233, 242, 246}}};

const THROW_CLIPS& chooseClips(const Arsenal& arsenal)
{
    // Empty hands and a long gun held in one hand use the pistol's clips too.
    if (!arsenal.GetCurrentGun(Arsenal::RIGHT) || arsenal.GetCurrentHold(Arsenal::RIGHT) == HOLD_SINGLE_HANDED)
        return WITH_PISTOL;
    return arsenal.GetCurrentGunType(Arsenal::RIGHT) == GUN_SHOTGUN ? WITH_SHOTGUN : WITH_LONG_GUN;
}

}  // namespace

// ---- The key --------------------------------------------------------------------------------------------------------

bool PLAYER_THROW::Update(float pull, float seconds)
{
    // Between the two limits nothing changes: a pull of 0.25 neither begins a throw nor frees the
    // key, so a trembling finger does not throw twice.
    constexpr float PULLED = 0.33f, FREE = 0.2f;
    if (pull < FREE) {
        m_isHeld = false;
        m_isTriggerFree = true;
    }
    // Letting go stops the count but does not clear it, so ReleaseThrown still finds the power
    // afterwards. Begin sets it back to zero.
    if (m_isHeld)
        m_power = std::min(m_power + seconds, MOST_POWER);
    // Stays true from frame to frame until Begin or ForgetPull takes the pull, so one made while
    // his hands are busy can still count when they are free.
    return pull > PULLED && m_isTriggerFree;
}

void PLAYER_THROW::Begin(HASHNAME weapon)
{
    m_isTriggerFree = false;
    m_isHeld = true;
    m_power = 0;
    m_weapon = weapon;
}

// ---- His hands ------------------------------------------------------------------------------------------------------

void PLAYER_HANDS::Throw(bool isFromAim)
{
    constexpr float RATE = 24;
    const THROW_CLIPS& clips = chooseClips(m_arsenal);
    const auto& [clip, marks] = isFromAim ? clips.aiming : clips.resting;
    const float seconds = clip.GetLength() / RATE;
    // The marks are kept with the phase, because the gun that chose them may leave his hand before
    // the throw is over.
    std::ranges::copy(marks, m_throwMarks);
    m_nextMark = 0;
    StartPhase(THROW, seconds, clip);
    StartMorphMap(MORPH_THROW, seconds / 2);
}

bool PLAYER_HANDS::IsWindingUp() const
{
    // The difference of the two DUE values is the index of the mark where he lets go. There the
    // throw waits as long as the pose says that he winds up, which ends when the key is let go or
    // the power is at its most.
    return m_phase == THROW && m_pose.windsUp && m_nextMark == LETS_GO - TAKES_THROWN && m_frame >= m_throwMarks[m_nextMark];
}

PLAYER_HANDS::DUE PLAYER_HANDS::UpdateThrow()
{
    constexpr float SINKING = 0.15f;  // of the phase
    if (IsWindingUp())
        return NOTHING;
    // One mark is reported a call: if a long frame passes two of them, the second follows at the
    // next call. The DUE values from TAKES_THROWN on must therefore stand in the order of the
    // marks.
    if (m_nextMark < std::ssize(m_throwMarks) && m_frame >= m_throwMarks[m_nextMark])
        return static_cast<DUE>(TAKES_THROWN + m_nextMark++);
    // In a phase of 1.2 seconds his arms begin to sink in the last 0.18, with a blend of 0.12. The
    // test of m_morph lets this start only once.
    if (m_morph == MORPH_THROW && m_secondsLeft < SINKING * m_length)
        StartMorphMap(MORPH_REST, m_length / 10);
    return NOTHING;
}

// ---- The player -----------------------------------------------------------------------------------------------------

void PLAYER::UpdateThrow()
{
    // Asked in every call, even when he cannot throw, because it also counts how long the key is
    // held and notes when it is let go.
    const bool isPulled = m_throw.Update(m_buttons.GetPull(CONTROL_ACTION::THROW_ITEM), m_frameTime);
    const bool isFree = m_hands.IsIdle() || m_hands.CanThrowFromAim();
    if (isPulled && isFree && !m_melee.IsActive() && m_arsenal->GetWeapon(Arsenal::THROWN_SLOT))
        StartThrow();
}

/// From two guns he goes back to one.
void PLAYER::StartThrow()
{
    // Read before the second gun goes, since ToggleSecondGun runs through EquipWeapon, which has
    // his hands take up the weapon anew.
    const bool isFromAim = m_hands.CanThrowFromAim();
    if (GetGun() && GetGun()->isPaired)
        ToggleSecondGun();
    // Must come before m_hands.Throw: once the hands are throwing, GetKeptWeapon answers with the
    // weapon noted here, which would still be that of the throw before.
    m_throw.Begin(GetKeptWeapon());
    m_hands.Throw(isFromAim);
}

void PLAYER::TakeThrown()
{
    const Weapon* const weapon = m_arsenal->GetWeapon(Arsenal::THROWN_SLOT);
    if (!weapon)
        return;
    m_arsenal->SelectWeapon(weapon->GetSpec().nameHash, Arsenal::RIGHT);
    TakeInHand(Arsenal::RIGHT);
    if (FURNITURE* item = m_arsenal->GetHandModel(Arsenal::RIGHT))
        AttachThrownEffect(*item);
}

/// A burning fuse, say.
void PLAYER::AttachThrownEffect(FURNITURE& item)
{
    const MissileWeapon* const weapon = m_arsenal->GetMissileWeapon(Arsenal::THROWN_SLOT);
    // It starts 0.3 below the item's position. A slot without a missile weapon, or one without an
    // effect, adds nothing.
    if (PARTICLE_EFFECT* effect = weapon ? weapon->GetSpec().attach.effect : nullptr)
        item.AttachEffect(PARTICLESYS::Create(effect, {.position = item.GetPosition() - VEC3{0, 0, 0.3f}}));
}

void PLAYER::ReleaseThrown()
{
    constexpr float SPEED = 25, LEAST_SPEED = 3, RISE = 2.2f, LEAST_RISE = 0.5f;
    constexpr VEC3 SPIN = {2, 10, 0}, FURNITURE_SPIN = {1.1f, 2, 0.25f};
    const MissileWeapon* const weapon = m_arsenal->GetMissileWeapon(Arsenal::THROWN_SLOT);
    // From his hand, not from the camera, so that the thing flies towards the point he aims at.
    VEC3 direction = m_aim.point - m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_HAND);
    VEC3_normalise(&direction, &direction);
    // A short tap gives a speed of 3 and a rise of 0.5; the full 0.75 seconds give 21.75 and 2.15,
    // each on top of the direction to the target.
    VEC3 velocity = direction * (m_throw.GetPower() * SPEED + LEAST_SPEED);
    velocity.z += m_throw.GetPower() * RISE + LEAST_RISE;
    const bool isFurniture = weapon && weapon->GetSpec().type == MISSILE_THROWABLE;
    m_arsenal->Throw(Arsenal::RIGHT, velocity, isFurniture ? FURNITURE_SPIN : SPIN);
}

/// Something else needs his arms: he keeps what he would have thrown.
void PLAYER::CancelThrow()
{
    if (!m_hands.IsThrowing())
        return;
    // Until TakeThrown has run, the right hand still has its former weapon, and there is nothing
    // to put back.
    if (m_arsenal->GetCurrentWeapon(Arsenal::RIGHT) == m_arsenal->GetWeapon(Arsenal::THROWN_SLOT))
        m_arsenal->Holster(Arsenal::RIGHT);
    EndThrow();
}

void PLAYER::EndThrow()
{
    // If his hands were stowed before, nothing is fetched back. EquipWeapon runs in both cases, to
    // fit models, clips and crosshair to what the right hand has now.
    if (!m_hands.IsStowed())
        m_arsenal->RestorePrevious(Arsenal::RIGHT);
    EquipWeapon();
}
