// Grenades, bottles and whatever else flies out of his hand.
#include <algorithm>
#include <utility>

#include "controls/control.h"
#include "furniture/furniture.h"
#include "player/player.h"
#include "weapons/arsenal.h"
#include "weapons/projectile.h"

namespace {

/// In the arms' clip: all of it, where the thing lies in his hand, where his arm is heard, and where it lets go.
struct THROW_FRAMES {
    // Frame numbers of the animation itself, not counted from the clip's start: in 211 to 240 the
    // thing is taken at 214, heard at 221 and let go at 225. They are compared with m_action.frame
    // as they are.
    FRAMES clip;
    float take, swing, release;
};
/// Out of the aim, and at ease.
struct THROW_CLIPS { THROW_FRAMES aiming, resting; };
constexpr THROW_CLIPS WITH_PISTOL = {{{211, 240}, 214, 221, 225}, {{241, 269}, 244, 252, 256}},
                      WITH_SHOTGUN = {{{207, 235}, 210, 223, 227}, {{236, 264}, 239, 247, 251}},
                      WITH_LONG_GUN = {{{199, 229}, 202, 212, 216}, {{230, 259}, 233, 242, 246}};

const THROW_CLIPS& chooseClips(const Arsenal& arsenal)
{
    // Whatever is not held with both hands uses the pistol's clips.
    if (arsenal.GetCurrentHold(Arsenal::RIGHT) != HOLD_BOTH_HANDED)
        return WITH_PISTOL;
    return arsenal.GetCurrentGunType(Arsenal::RIGHT) == GUN_SHOTGUN ? WITH_SHOTGUN : WITH_LONG_GUN;
}

}  // namespace

/// The longer the key is held, the farther it flies. One throw a pull.
void PLAYER::UpdateThrow()
{
    constexpr float PULLED = 0.33f, FREE = 0.2f, MOST_POWER = 0.75f;
    const float trigger = m_buttons.GetPull(CONTROL_ACTION::THROW_ITEM);
    // Below 0.2 counts as let go, above 0.33 as pulled; in between nothing changes, so a trembling
    // finger makes no second throw.
    if (trigger < FREE) {
        m_throw.isHeld = false;
        m_throw.isTriggerFree = true;
    }
    // Once let go, isHeld stays false until the next StartThrow, so pulling again during the same
    // throw adds no power.
    if (m_throw.state == PLAYER_THROW::WINDING_UP && m_throw.isHeld)
        m_throw.power = std::min(m_throw.power + m_frameTime, MOST_POWER);
    if (trigger > PULLED && m_throw.isTriggerFree && m_throw.state == PLAYER_THROW::IDLE &&
        !m_melee.IsActive() && m_arsenal->GetWeapon(Arsenal::THROWN_SLOT))
        StartThrow();
}

/// His arms must be free, or up with a gun. From two guns he goes back to one.
void PLAYER::StartThrow()
{
    constexpr float RATE = 24;
    const bool isAiming = m_action.kind == ACTION_RECOVER || m_action.kind == ACTION_LOWER ||
                          (m_action.kind == ACTION_NONE && IsHeldUp());
    // Nothing has been marked yet, so with the key still held UpdateThrow tries again on the next
    // step, until his arms are free.
    if (!isAiming && m_action.kind != ACTION_NONE)
        return;
    // Before the clips are chosen, since that choice depends on what he holds now.
    if (GetGun() && GetGun()->isPaired)
        ToggleSecondGun();
    const THROW_CLIPS& clips = chooseClips(*m_arsenal);
    const THROW_FRAMES& frames = isAiming ? clips.aiming : clips.resting;
    const float seconds = frames.clip.GetLength() / RATE;
    // The whole state is written anew, so the power and isHeard of the last throw go back to their
    // defaults. isTriggerFree is false until the key comes back.
    m_throw = {.state = PLAYER_THROW::WINDING_UP,
               .isHeld = true,
               .held = GetKeptWeapon(),
               .take = frames.take,
               .swing = frames.swing,
               .release = frames.release,
               .isTriggerFree = false};
    StartPhase(ACTION_THROW, seconds, frames.clip);
    StartMorphMap(1, MORPH_THROW, seconds / 2);
}

void PLAYER::UpdateThrownWeapon()
{
    const float frame = m_action.frame;
    const Weapon* const weapon = m_arsenal->GetWeapon(Arsenal::THROWN_SLOT);
    // Frames may be skipped, so this asks for at or past the frame; comparing with the weapon in
    // hand makes it happen once.
    if (weapon && frame >= m_throw.take && m_arsenal->GetCurrentWeapon(Arsenal::RIGHT) != weapon &&
        m_throw.state == PLAYER_THROW::WINDING_UP) {
        m_arsenal->SelectWeapon(weapon->GetSpec().nameHash, Arsenal::RIGHT);
        TakeInHand(Arsenal::RIGHT);
    }
    if (frame >= m_throw.swing && !std::exchange(m_throw.isHeard, true))
        AUDIO_playEntitySound(this, "GLOBAL_EFFECTS", "THROW_SLOW");
    if (frame >= m_throw.release && m_throw.state == PLAYER_THROW::WINDING_UP) {
        // Set first, so the release happens once even if ReleaseThrown finds nothing to throw.
        m_throw.state = PLAYER_THROW::RELEASED;
        ReleaseThrown();
    }
}

void PLAYER::ReleaseThrown()
{
    constexpr float SPEED = 25, LEAST_SPEED = 3, RISE = 2.2f, LEAST_RISE = 0.5f;
    constexpr VEC3 SPIN = {2, 10, 0}, FURNITURE_SPIN = {1.1f, 2, 0.25f};
    constexpr int32_t THROWN = 8;
    MissileWeapon* const weapon = m_arsenal->GetMissileWeapon(Arsenal::THROWN_SLOT);
    // The model leaves the arsenal only if there is a missile weapon to throw; from here on the
    // piece flies by itself.
    FURNITURE* const piece = weapon ? m_arsenal->TakeHandModel(Arsenal::RIGHT) : nullptr;
    if (!piece)
        return;
    VEC3 direction = m_aim.point - m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_HAND);
    VEC3_normalise(&direction, &direction);
    // Held for half a second it flies at 0.5 * 25 + 3 = 15.5, and rises by 0.5 * 2.2 + 0.5 = 1.6
    // more. The least speed lets even a short tap carry it off.
    VEC3 velocity = direction * (m_throw.power * SPEED + LEAST_SPEED);
    velocity.z += m_throw.power * RISE + LEAST_RISE;
    const bool isFurniture = weapon->GetSpec().type == MISSILE_THROWABLE;
    piece->AttachToMount(0, ANIM_BONE_SKEL_RIGHT_HAND);
    piece->Drop(velocity, isFurniture ? FURNITURE_SPIN : SPIN);
    if (!isFurniture) {
        piece->secondType = THROWN;
        Projectile::Attach(*piece);
    }
    // A thrown piece of furniture is gone at once, without counting. Of the others one is taken
    // off, and the weapon goes with the last.
    if (isFurniture || --weapon->count < 1)
        m_arsenal->Remove(weapon->GetSpec().nameHash);
}

/// Something else needs his arms: he keeps what he would have thrown.
void PLAYER::CancelThrow()
{
    if (m_throw.state == PLAYER_THROW::IDLE)
        return;
    // Before the take frame he still holds his former weapon, and that must not be put away.
    if (m_arsenal->GetCurrentWeapon(Arsenal::RIGHT) == m_arsenal->GetWeapon(Arsenal::THROWN_SLOT))
        m_arsenal->Holster(Arsenal::RIGHT);
    EndThrow();
}

void PLAYER::EndThrow()
{
    // Stowed weapons stay stowed; otherwise he gets back what he held before the throw.
    if (!m_action.isStowed)
        m_arsenal->RestorePrevious(Arsenal::RIGHT);
    EquipWeapon();
}
