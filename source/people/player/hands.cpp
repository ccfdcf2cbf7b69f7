#include "player/hands.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/debug/debug.h"

// ---- What he wants of them ------------------------------------------------------------------------------------------

void PLAYER_HANDS::TakeUp()
{
    m_isStowed = !m_arsenal.GetCurrentWeapon(Arsenal::RIGHT);
    m_isReady &= !m_isStowed;
    m_phase = REST;
    m_isPulled = m_isFiring = m_wantsLoad = m_hasFired = false;
    m_recoil = 0;
}

/// Guns that fire once a pull need the trigger to come back.
void PLAYER_HANDS::PullTrigger(float pull, float holdSeconds)
{
    constexpr float FREE = 0.45f, PULLED = 0.5f;
    const bool isAutomatic = !m_arsenal.IsCurrentManualFire(Arsenal::RIGHT);
    m_isTriggerFree |= pull <= FREE;
    if (pull < PULLED && isAutomatic && (m_phase == SHOOT || m_phase == RECOVER))
        m_isFiring = false;
    if (pull < PULLED || !m_isTriggerFree || !GetGun() || IsThrowing() || holdSeconds == 0)
        return;
    m_isTriggerFree = isAutomatic;
    m_holdSeconds = holdSeconds;
    m_isPulled = true;
}

bool PLAYER_HANDS::TakePull()
{
    return m_isReady && !IsLoading() && std::exchange(m_isPulled, false);
}

void PLAYER_HANDS::ForgetShots()
{
    m_holdSeconds = 0;
    m_isPulled = m_isFiring = false;
}

void PLAYER_HANDS::ForgetPull()
{
    m_isPulled = m_isFiring = m_isTriggerFree = false;
}

void PLAYER_HANDS::Stop()
{
    m_phase = REST;
    m_wantsLoad = false;
    ForgetShots();
}

bool PLAYER_HANDS::WantsToAim() const
{
    return IsThrowing() || (!IsLoading() && (m_holdSeconds > 0 || m_isPulled || m_isFiring));
}

// ---- Each frame -----------------------------------------------------------------------------------------------------

bool PLAYER_HANDS::UpdateReady(float seconds)
{
    constexpr float SINKING = 1;
    if (IsLoading() || IsThrowing())
        return false;
    const bool isReady = m_arsenal.GetCurrentWeapon(Arsenal::RIGHT) && (m_pose.isHeldUp || m_holdSeconds > 0 || m_phase != REST);
    if (!m_pose.isInCover || !m_isPulled)  // he comes out first, however short the click was
        m_holdSeconds = std::max(m_holdSeconds - seconds, 0.0f);
    if (m_isReady && !isReady)
        StartMorphMap(MORPH_REST, SINKING);
    return std::exchange(m_isReady, isReady) != isReady;
}

void PLAYER_HANDS::Update(float seconds)
{
    constexpr float SINKING = 0.8f;
    const GunWeapon* const gun = GetGun();
    m_seconds = seconds;
    if (IsUp())
        m_lift = 1;
    else if (m_pose.isHeldUp)
        m_lift = std::min(m_lift + seconds / RISING, 1.0f);
    else if (IsFree())
        m_lift = std::max(m_lift - seconds / (m_phase == LOWER ? m_length : m_pose.isInCover ? RISING : SINKING), 0.0f);
    else
        m_lift = 0;
    m_recoil = std::max(m_recoil - (gun ? gun->GetSpec().jolt.fall : 1) * seconds, 0.0f);
}

/// A frame may hold several short phases: so the rate of fire does not depend on that of the pictures.
PLAYER_HANDS::DUE PLAYER_HANDS::TakeDue()
{
    while (true) {
        if (const DUE due = UpdatePhase())
            return due;
        if (m_phase != REST && m_secondsLeft <= 0) {
            if (const DUE due = EndPhase())
                return due;
        } else if (m_seconds > 0) {
            StartNextPhase();
            Advance();
        } else {
            ShowWeaponAtRest();
            return NOTHING;
        }
    }
}

/// At rest and between shots they turn to what he wants.
void PLAYER_HANDS::StartNextPhase()
{
    if (m_phase != REST && m_phase != RECOVER && m_phase != LOWER)
        return;
    if (m_wantsLoad)
        StartLoading();
    else if (m_phase == REST && m_isFiring)
        Raise();
    else if (m_phase != REST && m_isFiring && CanFireAgain())
        StartWeaponAction();
    else if (m_phase == RECOVER && m_pose.stepsBack)
        Lower();
}

void PLAYER_HANDS::Advance()
{
    const float used = m_phase == REST ? m_seconds : std::min(m_seconds, m_secondsLeft);
    if (IsWindingUp()) {
        m_seconds = 0;
        return;
    }
    m_seconds -= used;
    m_secondsUntilShot -= used;
    if (m_phase == REST)
        return;
    m_secondsLeft -= used;
    DEBUG_require(m_secondsLeft >= 0, "m_shooting_state_timer>=0.0f");
    SetUpperPoseAt(std::lerp(m_frames.to, m_frames.from, m_secondsLeft / m_length));
}

PLAYER_HANDS::DUE PLAYER_HANDS::UpdatePhase()
{
    switch (m_phase) {
    case SHOOT: return UpdateShot();
    case THROW: return UpdateThrow();
    case LOAD: UpdateLoading(); break;
    case END_LOADING:
        if (m_isPulled && CanFireAgain())
            m_secondsLeft = 0;
        break;
    default: break;
    }
    return NOTHING;
}

PLAYER_HANDS::DUE PLAYER_HANDS::EndPhase()
{
    if (m_phase == READY && std::exchange(m_isFiring, false))
        return SHOT;  // without a bullet this phase ends once more, and the gun sinks
    switch (std::exchange(m_phase, REST)) {
    case RAISE: Settle(); break;
    case SETTLE:
    case AIM_AGAIN: StartPhase(READY, 0, GetAimFrames()); break;
    case SHOOT: Recover(); break;
    case READY:
    case RECOVER: Lower(); break;
    case BEGIN_LOADING: LoadGun(); break;
    case LOAD: EndLoading(); break;
    case THROW: return HAS_THROWN;
    default: break;
    }
    return NOTHING;
}

// ---- The arms' clip -------------------------------------------------------------------------------------------------

/// Turned to where he aims.
void PLAYER_HANDS::SetUpperPoseAt(float frame)
{
    constexpr float BLEND_FRAMES = 4;
    m_frame = frame;
    m_figure.overlays[OVERLAY].firstShare = 1 - std::min(std::abs(m_pose.torso) / 90, 1.0f);
    m_figure.StartOverlayBlendPair(OVERLAY, m_clips.gesture, m_clips.gesture + (m_pose.torso < 0 ? 2 : 1), BLEND_FRAMES);
    m_figure.SetOverlayFrame(OVERLAY, frame);
}

void PLAYER_HANDS::StartPhase(PHASE phase, float seconds, const FRAMES& frames)
{
    m_phase = phase;
    m_secondsLeft = m_length = std::max(seconds, SHORTEST);
    m_frames = frames;
}

/// Out of the aim it sinks, and may turn back on the way. Behind a wall it does so before it is in the wall.
float PLAYER_HANDS::GetFrameAtRest(bool isUp) const
{
    if (m_lift == (isUp ? 1 : 0))
        return (isUp ? GetAimFrames() : Choose(m_clips.frames.raise, m_clips.frames.coverRaise)).from;
    return GetSinkingFrame();
}

float PLAYER_HANDS::GetSinkingFrame() const
{
    const FRAMES& lower = Choose(m_clips.frames.lower, m_clips.frames.coverLower);
    return std::lerp(lower.to, lower.from, m_lift);
}

/// Between phases they hold the weapon up to look along it, or let it hang.
void PLAYER_HANDS::ShowWeaponAtRest()
{
    constexpr float BLEND = 0.15f;
    if (!IsFree())
        return;
    if (!m_arsenal.GetCurrentWeapon(Arsenal::RIGHT)) {
        m_figure.StopOverlay(OVERLAY);
    } else if (m_pose.isHeldUp && !HasJustComeOut()) {
        if (m_morph != MORPH_RAISED)
            StartMorphMap(MORPH_RAISED, BLEND);
        SetUpperPoseAt(GetFrameAtRest(true));
    } else if ((m_phase == REST || m_lift > 0) && !m_pose.isOnHisWay) {
        if (m_morph == MORPH_NOTHING && m_pose.isInCover)
            StartMorphMap(MORPH_REST, BLEND * 2);  // he has come to the wall
        SetUpperPoseAt(GetFrameAtRest(false));
    }
}

float PLAYER_HANDS::GetLiftRate() const
{
    return std::max(m_arsenal.GetCurrentLiftTime(Arsenal::RIGHT), 1.0f);
}

// ---- A shot ---------------------------------------------------------------------------------------------------------

void PLAYER_HANDS::Raise()
{
    constexpr float BLEND = 0.15f;
    const FRAMES& raise = Choose(m_clips.frames.raise, m_clips.frames.coverRaise);
    const float guns = m_arsenal.GetCurrentWeapon(Arsenal::LEFT) ? 2 : 1;
    StartMorphMap(MORPH_RAISED, BLEND);
    if (m_pose.isHeldUp && !HasJustComeOut())
        Settle();
    else if (m_lift > 0 && !m_pose.isInCover)
        StartPhase(RAISE, RISING * (1 - m_lift), {GetSinkingFrame(), m_clips.frames.lower.from});
    else
        StartPhase(RAISE, raise.GetLength() / GetLiftRate() * 0.25f * guns, raise);
}

void PLAYER_HANDS::Settle()
{
    constexpr float SECONDS = 0.066f, WITH_RIFLE = 0.055f;
    StartPhase(SETTLE, HoldsSniperRifle() ? WITH_RIFLE : SECONDS, GetAimFrames());
}

void PLAYER_HANDS::Kick(Arsenal::HAND hand)
{
    constexpr float MOST_RECOIL = 1.3f, CLIP_RATE = 30, PAIR = 0.85f;
    constexpr int32_t CYCLE[] = {1, 2, 0, 1}, SHORT_GUN = 2;
    const GunWeapon* const gun = GetGun();
    if (!gun)
        return;
    const GunSpec& spec = gun->GetSpec();
    m_recoil = std::min({m_recoil + spec.jolt.step, MOST_RECOIL, spec.jolt.most});
    m_hasFired = true;
    if (hand == Arsenal::LEFT)
        return;
    m_secondsUntilShot = spec.secondsPerRound;  // the second gun's shot delays neither
    m_isSecondShotDue = gun->isPaired;
    m_isShellDue = spec.type == GUN_SHOTGUN && HoldsLongGun() && !gun->isPaired;

    // The kick has its own pace; an automatic gun is faster.
    const int32_t turn = CYCLE[m_shots++ % std::size(CYCLE)];
    const bool isManual = spec.fireMode == FIRE_MANUAL;
    const FRAMES& frames = m_clips.frames.shots[isManual ? 0 : HoldsLongGun() ? turn : turn + SHORT_GUN];
    const float seconds = isManual ? std::min(frames.GetLength() / CLIP_RATE, spec.secondsPerRound) : spec.secondsPerRound;
    StartPhase(SHOOT, gun->isPaired && spec.fireMode != FIRE_AUTO ? seconds * PAIR : seconds, frames);
}

PLAYER_HANDS::DUE PLAYER_HANDS::UpdateShot()
{
    if (m_isShellDue && m_frame >= m_clips.frames.shell) {
        m_isShellDue = false;
        AUDIO_play3DSound("GLOBAL_EFFECTS", "MOSSBERG_RELOAD", m_figure.GetBoneWorldPosition(ANIM_BONE_SKEL_LEFT_HAND));
    }
    const bool isDue = m_isSecondShotDue && m_frame >= m_frames.from + m_clips.frames.secondShot;
    m_isSecondShotDue &= !isDue;
    return isDue ? SECOND_SHOT : NOTHING;
}

void PLAYER_HANDS::Recover()
{
    constexpr float SECONDS = 0.35f, IN_COVER = 0.0875f, WITH_RIFLE = 0.85f, WITH_LONG_GUN = SHORTEST;
    if (m_pose.isZoomed)
        return Lower();
    const float seconds = m_pose.isInCover     ? IN_COVER
                          : HoldsSniperRifle() ? WITH_RIFLE
                          : HoldsLongGun()     ? WITH_LONG_GUN
                                               : SECONDS;
    StartPhase(RECOVER, seconds, {m_frame, GetFrameAfterShot()});
}

/// The clip's frames between a shot in cover and the aim there are a reload's: the arms stay.
float PLAYER_HANDS::GetFrameAfterShot() const
{
    const float aim = GetAimFrames().to;
    return m_pose.isInCover && m_frame < aim ? m_frame : aim;
}

bool PLAYER_HANDS::CanFireAgain() const
{
    const GunWeapon* const gun = GetGun();
    return gun && gun->RoundsRemaining > 0 && !gun->IsReloading() && m_secondsUntilShot <= 0;
}

/// The gun is still up, or hardly down.
void PLAYER_HANDS::StartWeaponAction()
{
    constexpr float AGAIN = 0.075f;
    if (m_phase != RECOVER) {
        StartMorphMap(MORPH_RAISED, AGAIN);
        StartPhase(AIM_AGAIN, AGAIN, {GetSinkingFrame(), Choose(m_clips.frames.lower, m_clips.frames.coverLower).from});
    } else if (m_arsenal.IsCurrentManualFire(Arsenal::RIGHT)) {
        Settle();
    } else {
        StartPhase(READY, 0, GetAimFrames());
    }
}

void PLAYER_HANDS::Lower()
{
    constexpr float SECONDS = 0.45f, LONG_GUN = 1.5f;
    const float seconds = m_pose.stepsBack ? SECONDS / 2 : SECONDS;
    const bool isLongGun = HoldsLongGun() && !GetGun()->isPaired;
    StartPhase(LOWER, seconds, Choose(m_clips.frames.lower, m_clips.frames.coverLower));
    if (m_pose.isInCover)
        StartMorphMap(MORPH_REST, seconds / 2);
    else if (!m_pose.isZoomed)
        StartMorphMap(isLongGun ? MORPH_REST : MORPH_LOWERED, isLongGun ? LONG_GUN : seconds * 0.9f);
}

float PLAYER_HANDS::GetKick() const
{
    const GunWeapon* const gun = GetGun();
    return gun ? gun->GetSpec().recoil * m_recoil * (gun->isPaired ? 2 : 1) : 0;
}

float PLAYER_HANDS::GetViewKick() const
{
    constexpr float FELT = 0.3f, DEGREES = 0.1f;
    return m_recoil > FELT ? GetKick() * DEGREES : 0;
}

// ---- Loading --------------------------------------------------------------------------------------------------------

int32_t PLAYER_HANDS::CountMissingRounds() const
{
    const GunWeapon* const gun = GetGun();
    const int32_t capacity = gun ? gun->GetSpec().clipCapacity * (gun->isPaired ? 2 : 1) : 0;
    return gun ? std::min(capacity - gun->RoundsRemaining, gun->ClipsRemaining) : 0;
}

/// A gun that is up sinks first: in the clip that comes before.
void PLAYER_HANDS::StartLoading()
{
    m_wantsLoad = false;
    if (CountMissingRounds() <= 0)
        return;
    FRAMES frames = Choose(m_clips.frames.reloadStart, m_clips.frames.coverReloadStart);
    const float seconds = frames.GetLength() / GetLiftRate();
    if (m_lift > 0)
        frames.from = GetSinkingFrame();
    ForgetShots();
    StartMorphMap(MORPH_RELOAD, std::max(seconds / 2, SHORTEST));
    StartPhase(BEGIN_LOADING, seconds, frames);
}

void PLAYER_HANDS::LoadGun()
{
    const GunWeapon* const gun = GetGun();
    if (!gun)
        return;
    const FRAMES& frames = Choose(m_clips.frames.reload, m_clips.frames.coverReload);
    const float seconds = frames.GetLength() / std::max(gun->GetSpec().reloadTime, 1.0f);
    m_isLoadDue = true;
    StartPhase(LOAD, seconds, frames);
    if (!gun->GetSpec().isSingleLoad)
        m_arsenal.StartReload(Arsenal::RIGHT, seconds);
}

/// Single cartridges go in one by one: after each the hand goes back for the next, until the gun is full, or he wants to fire.
void PLAYER_HANDS::UpdateLoading()
{
    constexpr float CARTRIDGE = 0.1f;
    const GunWeapon* const gun = GetGun();
    if (!gun)
        return;
    const WEAPON_FRAMES& clip = m_clips.frames;
    const FRAMES& frames = Choose(clip.reload, clip.coverReload);
    const float mark = gun->GetSpec().isSingleLoad ? clip.load : clip.reloadSound.from,
                load = std::lerp(frames.from, frames.to, (mark - clip.reload.from) / clip.reload.GetLength());
    if (!m_isLoadDue || m_frame < load)
        return;
    m_isLoadDue = false;
    if (!gun->GetSpec().isSingleLoad) {
        gun->GetSpec().reloadSound.Play3D(m_figure.GetBoneWorldPosition(ANIM_BONE_SKEL_RIGHT_HAND));
        return;
    }
    if (m_isPulled && gun->RoundsRemaining > 0)
        return;
    m_arsenal.StartReload(Arsenal::RIGHT, CARTRIDGE);
    if (CountMissingRounds() > 1)
        StartPhase(LOAD, (load - frames.from) / std::max(gun->GetSpec().reloadTime, 1.0f), {load, frames.from});
}

void PLAYER_HANDS::EndLoading()
{
    const bool wentBack = m_frames.to < m_frames.from;
    if (wentBack)
        return LoadGun();
    const FRAMES& frames = Choose(m_clips.frames.reloadEnd, m_clips.frames.coverReloadEnd);
    if (m_pose.isInCover)
        StartMorphMap(MORPH_REST, 0.5f);
    StartPhase(END_LOADING, frames.GetLength() / GetLiftRate(), frames);
}
