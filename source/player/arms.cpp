// What his arms do with a weapon: they raise and fire it, load it, throw things, and let it sink again. Each phase shows a
// part of the arms' clip, over whatever his legs do.
#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"
#include "player/player.h"
#include "weapons/arsenal.h"

namespace {

constexpr int32_t OVERLAY = 1;
// SHORTEST keeps a phase's length above zero, because RunPhase divides by it. CLIP_RATE turns a
// shot's frames into seconds, so 12 frames last 0.4.
constexpr float SHORTEST = 0.001f, CLIP_RATE = 30;

}  // namespace

/// A frame of the arms' clip, turned to where he aims.
void PLAYER::ShowArms(float frame)
{
    constexpr float BLEND_FRAMES = 4;
    // The frame is kept because later steps read it: UpdateShot and UpdateLoading compare it with
    // their marks, and RecoverFromShot and StartNextShot begin their range there.
    m_action.frame = frame;
    const uint16_t side = m_clips.gestures[m_aim.torso < 0 ? 2 : 1];
    // The straight clip's share falls from 1 at no turn to 0 at 90 degrees or more. A torso at -45
    // gives half of gestures[0] and half of gestures[2].
    m_anim.overlays[OVERLAY].firstShare = 1 - std::min(std::abs(m_aim.torso) / 90, 1.0f);
    m_anim.StartOverlayBlendPair(OVERLAY, m_clips.gestures[0], side, BLEND_FRAMES);
    m_anim.SetOverlayFrame(OVERLAY, frame);
}

// Replaces the kind, the time and the frame range; requests such as hasShot or isLoadDue survive
// the change. Zero seconds become SHORTEST, so even an empty phase passes through EndPhase.
void PLAYER::StartPhase(int32_t kind, float seconds, const FRAMES& frames)
{
    m_action.kind = kind;
    m_action.secondsLeft = m_action.length = std::max(seconds, SHORTEST);
    m_action.frames = frames;
}

// Hands back one of its two arguments by reference, so both must outlive the result; the callers
// here pass members of m_clips.frames.
const FRAMES& PLAYER::ChooseFrames(const FRAMES& standing, const FRAMES& inCover) const
{
    return m_mode == PLAYER_MODE::COVER ? inCover : standing;
}

// ---- A shot ---------------------------------------------------------------------------------------------------------

void PLAYER::RaiseWeapon()
{
    constexpr float BLEND = 0.15f;
    const bool isUp = IsHeldUp() || m_action.kind == ACTION_RECOVER;
    const FRAMES& raise = ChooseFrames(m_clips.frames.raise, m_clips.frames.coverRaise);
    // A weapon in the left hand doubles the time: 20 frames at a lift rate of 40 take 0.125
    // seconds with one gun and 0.25 with two.
    const float hands = m_arsenal->GetCurrentWeapon(Arsenal::LEFT) ? 2 : 1;
    StartMorphMap(1, MORPH_RAISED, BLEND);
    // A gun that is already up skips the raising and goes straight to the short settling before
    // the shot.
    if (isUp)
        Settle();
    else
        StartPhase(ACTION_RAISE, raise.GetLength() / GetLiftRate() * 0.25f * hands, raise);
}

// The value divides a number of frames, so it works as frames per second. The lower bound of 1
// keeps a zero from the arsenal out of the division.
float PLAYER::GetLiftRate() const
{
    return std::max(m_arsenal->GetCurrentLiftTime(Arsenal::RIGHT), 1.0f);
}

void PLAYER::Settle()
{
    constexpr float SECONDS = 0.066f, WITH_RIFLE = 0.055f;
    StartPhase(ACTION_SETTLE, HoldsSniperRifle() ? WITH_RIFLE : SECONDS, GetAimFrames());
}

/// The gun is up: the bullet leaves, if there is one.
void PLAYER::ReleaseShot()
{
    // Consecutive shots use clips 1, 2, 0, 1 and then start over, so clip 1 comes twice running
    // where the cycle wraps.
    constexpr int32_t CYCLE[] = {1, 2, 0, 1};
    // The request is spent before the attempt. If firing fails, the weapon sinks, and
    // StartNextShot does not find the same request again.
    m_action.hasShot = false;
    const GunWeapon* const gun = GetGun();
    if (!gun || !FireWeapon(Arsenal::RIGHT))
        return LowerWeapon();
    // The left gun fires later, when UpdateShot sees the kick reach its mark.
    m_action.isSecondShotDue = gun->isPaired;
    m_action.isShellDue = gun->GetSpec().type == GUN_SHOTGUN && HoldsLongGun() && !gun->isPaired;

    // The kick has its own pace; an automatic gun is faster.
    const FRAMES& frames = m_clips.frames.shots[CYCLE[m_action.shots++ % std::size(CYCLE)]];
    // With manual fire the shorter time wins: a 12 frame kick takes 0.4 seconds even if a round
    // takes 0.8. Other modes last exactly one round's time, which sets their rate of fire.
    const float seconds = gun->GetSpec().fireMode == FIRE_MANUAL
                              ? std::min(frames.GetLength() / CLIP_RATE, gun->GetSpec().secondsPerRound)
                              : gun->GetSpec().secondsPerRound;
    StartPhase(ACTION_FIRE, gun->isPaired && gun->GetSpec().fireMode != FIRE_AUTO ? seconds * 0.85f : seconds, frames);
}

// Runs after ShowArms has set the frame for this step. Each flag is cleared as its mark is
// reached, so a second shot or a shell sound comes once per shot.
void PLAYER::UpdateShot()
{
    const WEAPON_FRAMES& clip = m_clips.frames;
    // This mark counts from the start of the current kick's range, while the shell's mark below is
    // compared directly with the clip's frame number.
    if (m_action.isSecondShotDue && m_action.frame >= m_action.frames.from + clip.secondShot) {
        m_action.isSecondShotDue = false;
        FireWeapon(Arsenal::LEFT);
    }
    if (m_action.isShellDue && m_action.frame >= clip.shell) {
        m_action.isShellDue = false;
        AUDIO_play3DSound("GLOBAL_EFFECTS", "MOSSBERG_RELOAD", m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_LEFT_HAND));
    }
}

void PLAYER::RecoverFromShot()
{
    constexpr float SECONDS = 0.35f, IN_COVER = 0.0875f, WITH_RIFLE = 0.85f, WITH_LONG_GUN = SHORTEST;
    if (m_zoom.IsOn())
        return LowerWeapon();
    // The sniper rifle is tested before long guns in general. For other long guns the phase is as
    // good as nothing, and the lowering follows at once.
    const float seconds = HoldsSniperRifle()             ? WITH_RIFLE
                          : HoldsLongGun()               ? WITH_LONG_GUN
                          : m_mode == PLAYER_MODE::COVER ? IN_COVER
                                                         : SECONDS;
    // Starts at the frame where the kick ended, so the arms do not jump.
    StartPhase(ACTION_RECOVER, seconds, {m_action.frame, GetAimFrames().to});
}

// RunPhase counts secondsUntilShot down in whatever phase he is, at rest too, and it may fall
// below zero.
bool PLAYER::CanFireAgain() const
{
    const GunWeapon* const gun = GetGun();
    return gun && gun->RoundsRemaining > 0 && !gun->IsReloading() && m_action.secondsUntilShot <= 0;
}

/// The gun is still up, or hardly down.
bool PLAYER::StartNextShot()
{
    constexpr float AGAIN = 0.15f;
    if (!m_action.hasShot || !CanFireAgain())
        return false;
    // From the lowering he comes back up out of the present frame in 0.075 seconds. During
    // recovery the gun is still up, so manual fire settles first and other guns are ready almost
    // at once. hasShot stays set until ReleaseShot.
    if (m_action.kind != ACTION_RECOVER) {
        StartMorphMap(1, MORPH_RAISED, AGAIN / 2);
        StartPhase(ACTION_AIM_AGAIN, AGAIN / 2, {m_action.frame, GetAimFrames().from});
    } else if (m_arsenal->IsCurrentManualFire(Arsenal::RIGHT)) {
        Settle();
    } else {
        StartPhase(ACTION_READY, 0, GetAimFrames());
    }
    return true;
}

void PLAYER::LowerWeapon()
{
    constexpr float SECONDS = 0.45f, LONG_GUN = 1.5f;
    const auto& [x, y, deflection, heading] = m_movement.stick;
    // Stick headings between 90 and 270, pushed nearly to the rim, count as stepping back and
    // halve the time from 0.45 to 0.225 seconds.
    const bool stepsBack = heading > 90 && heading < 270 && deflection > 0.9f, isInCover = m_mode == PLAYER_MODE::COVER;
    const float seconds = stepsBack ? SECONDS / 2 : SECONDS;
    StartPhase(ACTION_LOWER, seconds, ChooseFrames(m_clips.frames.lower, m_clips.frames.coverLower));
    // In cover the body rests after half the phase. Outside it a long gun takes 1.5 seconds,
    // longer than the phase itself, and while he zooms the morph is left alone.
    if (isInCover)
        StartMorphMap(1, MORPH_REST, seconds / 2);
    else if (!m_zoom.IsOn())
        StartMorphMap(1, HoldsLongGun() ? MORPH_REST : MORPH_LOWERED, HoldsLongGun() ? LONG_GUN : seconds * 0.9f);
}

// ---- Loading --------------------------------------------------------------------------------------------------------

/// How many more rounds the gun can take, and he has.
int32_t PLAYER::CountMissingRounds() const
{
    const GunWeapon* const gun = GetGun();
    // Paired guns share one count, so the capacity doubles: two clips of 15 with 22 rounds left
    // lack 8, and if he carries 5 the answer is 5. No gun gives 0.
    const int32_t capacity = gun ? gun->GetSpec().clipCapacity * (gun->isPaired ? 2 : 1) : 0;
    return gun ? std::min(capacity - gun->RoundsRemaining, gun->ClipsRemaining) : 0;
}

void PLAYER::StartReload()
{
    // Cleared even if nothing can be loaded; otherwise RunPhase would choose the reload again and
    // again, and a waiting shot would not get its turn.
    m_action.wantsReload = false;
    if (CountMissingRounds() <= 0 || m_melee.IsActive())
        return;
    m_action.holdSeconds = 0;
    const FRAMES& frames = ChooseFrames(m_clips.frames.reloadStart, m_clips.frames.coverReloadStart);
    const float seconds = frames.GetLength() / GetLiftRate();
    m_action.ForgetShots();
    StartMorphMap(1, MORPH_RELOAD, std::max(seconds / 2, SHORTEST));
    StartPhase(ACTION_RELOAD_START, seconds, frames);
}

void PLAYER::LoadGun()
{
    const GunWeapon* const gun = GetGun();
    if (!gun)
        return EndLoading();
    const FRAMES& frames = ChooseFrames(m_clips.frames.reload, m_clips.frames.coverReload);
    // reloadTime divides the frames and so acts as a rate: 60 frames at 30 take 2 seconds.
    const float seconds = frames.GetLength() / std::max(gun->GetSpec().reloadTime, 1.0f);
    // Arms the mark that UpdateLoading looks for, once per pass of the clip.
    m_action.isLoadDue = true;
    StartPhase(ACTION_RELOAD, seconds, frames);
    // A whole clip loads over the length of the phase. Single cartridges wait for UpdateLoading,
    // which starts each one at its mark.
    if (!gun->GetSpec().isSingleLoad)
        m_arsenal->StartReload(Arsenal::RIGHT, seconds);
}

/// Single cartridges go in one by one: after each his hand goes back for the next, until the gun is full, or he wants to fire.
void PLAYER::UpdateLoading()
{
    constexpr float CARTRIDGE = 0.1f;
    const GunWeapon* const gun = GetGun();
    const FRAMES& frames = ChooseFrames(m_clips.frames.reload, m_clips.frames.coverReload);
    if (!gun)
        return;
    const WEAPON_FRAMES& clip = m_clips.frames;
    // The mark belongs to the standing clip and is carried over to the range in use by its
    // fraction. With standing frames 100 to 140, a mark at 120 and cover frames 200 to 260, it
    // falls on 230.
    const float mark = gun->GetSpec().isSingleLoad ? clip.load : clip.reloadSound.from,
                load = std::lerp(frames.from, frames.to, (mark - clip.reload.from) / clip.reload.GetLength());
    if (!m_action.isLoadDue || m_action.frame < load)
        return;
    m_action.isLoadDue = false;
    if (!gun->GetSpec().isSingleLoad) {
        gun->GetSpec().reloadSound.Play3D(m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_HAND));
        return;
    }
    // He takes no further cartridge. The movement runs to its end, and UpdatePhase can then cut
    // the closing phase short for the shot.
    if (m_action.wantsShot && gun->RoundsRemaining > 0)
        return;
    m_arsenal->StartReload(Arsenal::RIGHT, CARTRIDGE);
    // The hand goes back over a reversed range, from the mark to the start. isLoadDue is already
    // false, so nothing is loaded on the way.
    if (CountMissingRounds() > 1)
        StartPhase(ACTION_RELOAD, (load - frames.from) / std::max(gun->GetSpec().reloadTime, 1.0f), {load, frames.from});
}

void PLAYER::EndLoading()
{
    // A reversed range means the hand has just gone back for another cartridge, so the loading
    // starts again instead of closing.
    const bool wentBack = m_action.frames.to < m_action.frames.from;
    if (wentBack)
        return LoadGun();
    const FRAMES& frames = ChooseFrames(m_clips.frames.reloadEnd, m_clips.frames.coverReloadEnd);
    if (m_mode == PLAYER_MODE::COVER)
        StartMorphMap(1, MORPH_REST, 0.5f);
    StartPhase(ACTION_RELOAD_END, frames.GetLength() / GetLiftRate(), frames);
}

// ---- The step -------------------------------------------------------------------------------------------------------

/// A frame may hold several short phases: so the rate of fire does not depend on that of the pictures.
void PLAYER::UpdateWeaponAction(float seconds)
{
    // Bounds the loop when phases are very short; time left after the 32nd is dropped.
    constexpr int32_t MOST_PHASES = 32;
    for (int32_t i = 0; i < MOST_PHASES && seconds > 0; ++i)
        if (!RunPhase(seconds))
            break;
    ShowWeaponAtRest();
}

/// False: it goes on in the next frame.
bool PLAYER::RunPhase(float& seconds)
{
    PLAYER_ACTION& action = m_action;
    // New requests are taken up at rest, in recovery and while lowering. Other phases run on
    // first, and a reload goes before a shot.
    const bool isBetweenShots = action.kind == ACTION_RECOVER || action.kind == ACTION_LOWER;
    if (action.kind == ACTION_NONE || isBetweenShots) {
        if (action.wantsReload)
            StartReload();
        else if (action.kind == ACTION_NONE && action.hasShot)
            RaiseWeapon();
        else if (isBetweenShots)
            StartNextShot();
    }
    // action refers to m_action, so a phase started just above already counts here and gets this
    // frame's time. At rest the whole time goes to the countdown.
    const float used = action.kind == ACTION_NONE ? seconds : std::min(seconds, action.secondsLeft);
    action.secondsUntilShot -= used;
    if (action.kind == ACTION_NONE)
        return false;
    action.secondsLeft -= used;
    seconds -= used;
    DEBUG_require(action.secondsLeft >= 0, "m_shooting_state_timer>=0.0f");
    // The weight is the time left, hence the reversed order. In a range from 10 to 20 lasting 0.5
    // seconds, 0.2 left shows frame 16.
    ShowArms(std::lerp(action.frames.to, action.frames.from, action.secondsLeft / action.length));
    UpdatePhase();
    // Tested after UpdatePhase, which may have set the time to zero or started a new loading
    // phase; that one then waits for the next frame.
    if (action.secondsLeft > 0)
        return false;
    EndPhase();
    return true;
}

void PLAYER::UpdatePhase()
{
    switch (m_action.kind) {
    case ACTION_FIRE: return UpdateShot();
    case ACTION_RELOAD: return UpdateLoading();
    case ACTION_RELOAD_END:
        // A waiting shot ends the closing movement early: with no time left, RunPhase goes on to
        // EndPhase in the same step.
        if (m_action.wantsShot && CanFireAgain())
            m_action.secondsLeft = 0;
        return;
    case ACTION_THROW: return UpdateThrownWeapon();
    default: return;
    }
}

void PLAYER::EndPhase()
{
    // Cases that return have started a following phase; those that break end the chain and leave
    // him at rest.
    switch (m_action.kind) {
    case ACTION_RAISE: return Settle();
    case ACTION_SETTLE:
    case ACTION_AIM_AGAIN: return StartPhase(ACTION_READY, 0, GetAimFrames());
    // The shot leaves here, after settling or aiming again. Without a request the gun sinks.
    case ACTION_READY: return m_action.hasShot ? ReleaseShot() : LowerWeapon();
    case ACTION_FIRE: return RecoverFromShot();
    case ACTION_RECOVER: return LowerWeapon();
    case ACTION_RELOAD_START: return LoadGun();
    case ACTION_RELOAD: return EndLoading();
    case ACTION_THROW: EndThrow(); break;
    default: break;
    }
    m_action.kind = ACTION_NONE;
}

/// Between actions he holds it up to look along it, or lets it hang.
void PLAYER::ShowWeaponAtRest()
{
    constexpr float BLEND = 0.15f;
    // While lowering, this runs after RunPhase has shown its frame; if he takes aim, the aiming
    // frame replaces it.
    if (m_action.kind != ACTION_NONE && m_action.kind != ACTION_LOWER)
        return;
    if (!m_arsenal->GetCurrentWeapon(Arsenal::RIGHT)) {
        m_anim.StopOverlay(OVERLAY);
    } else if (IsHeldUp()) {
        // Asked first, so that the blend does not start anew in each frame.
        if (m_morph.type != MORPH_RAISED)
            StartMorphMap(1, MORPH_RAISED, BLEND);
        ShowArms(GetAimFrames().from);
    } else if (m_action.kind == ACTION_NONE) {
        ShowArms(ChooseFrames(m_clips.frames.raise, m_clips.frames.coverRaise).from);
    }
}

/// How long he keeps it in both hands. It is up as long as he takes aim.
void PLAYER::UpdateReadyPose()
{
    constexpr float SINKING = 1;
    if (m_action.IsReloading() || m_action.kind == ACTION_THROW || m_melee.IsActive())
        return;
    const bool isHeld = m_arsenal->GetCurrentWeapon(Arsenal::RIGHT) && (IsHeldUp() || m_action.holdSeconds > 0 ||
                                                                        m_action.kind != ACTION_NONE);
    // Counted down after isHeld is found, so the frame in which the time runs out still counts as
    // held.
    if (m_mode != PLAYER_MODE::COVER || !m_action.wantsShot)  // he comes out first, however short the click was
        m_action.holdSeconds = std::max(m_action.holdSeconds - m_frameTime, 0.0f);
    // Must come before the exchange below, since it needs the old isReady to notice the moment he
    // lets go.
    if (m_action.isReady && !isHeld)
        StartMorphMap(1, MORPH_REST, SINKING);
    if (std::exchange(m_action.isReady, isHeld) != isHeld)
        SelectAnimations();
}
