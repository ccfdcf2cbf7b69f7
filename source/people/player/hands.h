/// What the player's hands do with a weapon, phase by phase: they raise and fire it, load it, throw something, and let it
/// sink again. Each phase shows a part of the arms' clip, over whatever his legs do.
///
/// He says what he wants of them; they say when it is due, and he does it:
///
///     hands.SetPose(pose);         // each frame
///     hands.PullTrigger(pull, 3);  // they remember it until the gun is up
///     hands.Update(seconds);
///     while (const PLAYER_HANDS::DUE due = hands.TakeDue()) ...
#pragma once
#include "animation/anim.h"
#include "player/weaponclips.h"
#include "weapons/arsenal.h"

class PLAYER_HANDS
{
public:
    /// What the rest of him does.
    struct POSE {
        bool isInCover = false;
        bool isOnHisWay = false;  ///< To a wall.
        bool isHeldUp = false;    ///< He looks along what he holds.
        bool isZoomed = false, stepsBack = false;
        bool windsUp = false;  ///< For a throw: his arm waits where it would let go.
        float torso = 0;  ///< How far it is turned to his right, in degrees.
    };
    enum DUE { NOTHING, SHOT, SECOND_SHOT, TAKES_THROWN, SWINGS, LETS_GO, HAS_THROWN };

    PLAYER_HANDS(ANIM_LAYERED& figure, Arsenal& arsenal) : m_figure(figure), m_arsenal(arsenal) {}

    // ---- What they hold ----
    GunWeapon* GetGun() const { return m_arsenal.GetCurrentGun(Arsenal::RIGHT); }  ///< In the right one; null: none.
    bool HoldsLongGun() const { return GetGun() && m_arsenal.GetCurrentHold(Arsenal::RIGHT) == HOLD_BOTH_HANDED; }
    bool HoldsSniperRifle() const { return GetGun() && GetGun()->GetSpec().nameHash == "sniper"_name; }
    void TakeUp();  ///< They hold something else now, or nothing.
    void Stow() { m_isStowed = true; }
    bool IsStowed() const { return m_isStowed; }  ///< His weapon is put away.

    // ---- What he wants ----
    void PullTrigger(float pull, float holdSeconds);  ///< They hold the gun up for so long. 0: he can't fire now.
    bool TakePull();                                  ///< True: it was pulled, and they are ready for it.
    void Fire() { m_isFiring = true; }                ///< As soon as the gun is up.
    void FireOnce() { m_isFiring = true, m_holdSeconds = 1; }  ///< Whatever the trigger does.
    void Load() { m_wantsLoad = true; }
    void Throw(bool isFromAim);
    void ForgetShots();
    void ForgetPull();  ///< It counts when the trigger was let go.
    void Stop();        ///< They are free, and nothing is wanted of them.

    // ---- Each frame ----
    void SetPose(const POSE& pose) { m_pose = pose; }
    bool UpdateReady(float seconds);  ///< True: IsReady has changed.
    void Update(float seconds);
    DUE TakeDue();                  ///< Until there is nothing more in this frame.
    void Kick(Arsenal::HAND hand);  ///< A bullet has left the gun.

    // ---- What they do ----
    bool IsReady() const { return m_isReady; }  ///< They hold it up, and the crosshair shows where he would shoot.
    bool IsIdle() const { return m_phase == REST; }
    bool IsFree() const { return m_phase == REST || m_phase == LOWER; }
    bool IsUp() const { return m_phase >= SETTLE && m_phase <= RECOVER; }
    bool CanThrowFromAim() const { return m_phase == RECOVER || m_phase == LOWER || (m_phase == REST && m_pose.isHeldUp); }
    bool IsLoading() const { return m_phase >= BEGIN_LOADING && m_phase <= END_LOADING; }
    bool IsThrowing() const { return m_phase == THROW; }
    bool WantsToAim() const;
    bool HasFired() const { return m_hasFired; }  ///< The gun that they hold.
    int32_t CountMissingRounds() const;            ///< How many more it can take, and he has.
    float GetRecoil() const { return m_recoil; }   ///< From sustained fire.
    float GetKick() const;                         ///< What that does to him behind a heavy gun,
    float GetViewKick() const;                     ///< and how far it turns the view up, and as far to the right. Degrees.
    int32_t GetShots() const { return m_shots; }

    // ---- Clips: weaponclips.cpp ----
    struct STANCE { bool isCrouched, isWading, isInCover; };
    int32_t SelectClips(const STANCE& stance);  ///< The set that he uses behind a wall.
    void StartMorphMap(PLAYER_MORPH type, float blend_time);
    void RefreshMorphMap();
    float GetTurnRate() const { return m_clips.turnRate; }

private:
    static constexpr int32_t OVERLAY = 1;
    static constexpr float SHORTEST = 0.001f;  ///< A phase, in seconds.
    static constexpr float RISING = 0.15f;     ///< From rest to the aim.
    enum PHASE {
        REST, RAISE, SETTLE, READY, SHOOT, AIM_AGAIN, RECOVER, LOWER, BEGIN_LOADING, LOAD, END_LOADING, THROW
    };

    void SetUpperPoseAt(float frame);
    void StartPhase(PHASE phase, float seconds, const FRAMES& frames);
    const FRAMES& Choose(const FRAMES& standing, const FRAMES& inCover) const { return m_pose.isInCover ? inCover : standing; }
    const FRAMES& GetAimFrames() const { return Choose(m_clips.frames.aim, m_clips.frames.coverAim); }
    float GetLiftRate() const;
    void StartNextPhase();
    void Advance();
    DUE UpdatePhase();
    DUE EndPhase();
    float GetFrameAtRest(bool isUp) const;
    float GetSinkingFrame() const;
    void ShowWeaponAtRest();

    /// Of his cover, for a shot: the gun is still upright.
    bool HasJustComeOut() const { return m_phase == REST && m_pose.isInCover && !m_pose.isZoomed; }
    void Raise();
    void Settle();
    DUE UpdateShot();
    void Recover();
    float GetFrameAfterShot() const;
    bool CanFireAgain() const;
    void StartWeaponAction();
    void Lower();

    void StartLoading();
    void LoadGun();
    void UpdateLoading();
    void EndLoading();
    bool IsWindingUp() const;  // throwing.cpp
    DUE UpdateThrow();

    ANIM_LAYERED& m_figure;
    Arsenal& m_arsenal;
    WEAPON_CLIPS m_clips;
    int32_t m_coverSet = 1;
    PLAYER_MORPH m_morph = MORPH_NOTHING;
    int32_t m_morphMap = 0;

    POSE m_pose;
    float m_seconds = 0;  ///< Left of this frame.
    PHASE m_phase = REST;
    float m_secondsLeft = 0, m_length = 1;  ///< Of the phase.
    FRAMES m_frames = {};                   ///< The part of the clip that it shows,
    float m_frame = 0;                      ///< and the one that is shown now.
    float m_lift = 0;                       ///< Between phases. 1: he looks along it, 0: it hangs.

    bool m_isStowed = true, m_isReady = false;
    float m_holdSeconds = 0;     ///< How much longer they hold it up.
    bool m_isTriggerFree = true; ///< It was let go since the last shot.
    bool m_isPulled = false;     ///< And nobody has taken that yet.
    bool m_isFiring = false;     ///< The gun is on its way up, or about to fire again.
    bool m_wantsLoad = false;

    bool m_isSecondShotDue = false, m_isShellDue = false;  ///< Of two guns; to be heard as it leaves a pump gun.
    bool m_isLoadDue = false;                              ///< Clip or cartridge.
    float m_throwMarks[3] = {};                            ///< Frames of TAKES_THROWN, SWINGS and LETS_GO.
    int32_t m_nextMark = 0;

    int32_t m_shots = 0;          ///< They differ in how they kick.
    float m_secondsUntilShot = 0; ///< As fast as the gun can.
    float m_recoil = 0;
    bool m_hasFired = false;
};
