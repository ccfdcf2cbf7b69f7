/// Stands in for the player: an entity at the feet of the flying camera, with health and a mode. He has no arsenal and
/// no animation yet.
///
/// The one character whom the user controls, "player1" of the manager "Players". MAIN_getPlayer finds him; a level may
/// have none. His position is that of his hips, 1 above the floor.
#pragma once
#include "player/health.h"
#include "player/slowmotion.h"
#include "world/entity.h"
#include "world/heading.h"

class ANIM;
class ANIM_LAYERED;
class ANIM_SPINE;
class Arsenal;
class CELL_SECTION;
class CharacterCollider;
class INIFILE_LINE_DATA;
class NPC;
struct NPC_LOOK;

enum class PLAYER_MODE : int32_t {
    STANDARD = 0,
    ATTACHED = 1,  ///< In a vehicle.
    DOWN = 2,      ///< Dead or knocked down.
    COVER = 4,
    SCRIPTED = 6,
    MOUNTED = 8  ///< Behind a mounted gun.
};

/// Damage that is no shot. Without an attacker it has no direction.
struct PLAYER_BLOW {
    const ANIM* attacker = nullptr;
    float push = 0;  ///< Where the blood is seen: so far before the attacker.
    float amount;
};

/// What the HUD tells him, and which of it the HUD clears when it has.
struct PLAYER_PROMPTS {
    bool isDoorLocked, isDoorOpenable, canHeadbutt, canMount;
    bool isCheckpointReached;                ///< The HUD clears it.
    HASHNAME weaponInReach;                  ///< 0: none lies there.
    bool areSlotsFull;                       ///< So he can only exchange it.
    bool tookRounds, tookWeapon, isGunFull;  ///< The HUD clears the first two.
    int32_t pickupKind;                      ///< 0 none, 4 health, 5 armour, 6 ammunition, 7 slow motion.
    bool hasPickedUp;
    bool isAmmunitionLow;              ///< In the gun that he holds.
    float ammunitionTime, thrownTime;  ///< From 1 down to 0 after he took some.
};

class PLAYER : public CELLENTITY
{
public:
    PLAYER(ENTITY_MANAGER& manager, const char* name, int32_t controlIndex);
    ~PLAYER() override;

    // ---- Levels ----
    static void LevelOpen();  ///< The sections "player" and "player_var" of the level's ini file make him.
    static void LevelClose();
    static PLAYER* Find(const char* name);  ///< For MAIN_getPlayer, which remembers him.
    static void LevelStart();               ///< Everything is loaded and he stands at his place.
    void PlaceAtStart(const CELL_SECTION& section);
    void ResetArsenal();  ///< As it was at the last checkpoint.
    struct TINT {
        float seconds, strength;
        uint8_t red, green, blue;
    };
    void StartTint(const TINT& tint);  ///< He glows in a colour and fades again, strength / 2 times.

    // ---- Where he is ----
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }
    float GetHeading() const { return m_heading; }
    const VEC3& GetVelocity() const { return m_velocity; }
    void SetPosition(const VEC3& position, float heading = ANGLE_NO_HEADING);  ///< Without a heading it stays.
    void MoveToEntity(const NPC& npc);  ///< Into the place of the double that stood in for him.
    void Freeze();                      ///< Until MoveToEntity. He is not seen, and no key moves him.
    bool IsFrozen() const;
    void SetCollisionEnabled(bool on);

    // ---- Modes ----
    PLAYER_MODE GetMode() const { return m_mode; }
    void SetMode(PLAYER_MODE mode);
    static bool IsControllable();  ///< Alive, not frozen, and no script moves him.
    void StopMoving();
    void ClearActionState();  ///< After a menu or a mounted gun.
    void EnterCover();        ///< If there is a wall before him.
    void LeaveCover();

    // ---- Scripts and cut scenes. Whoever moves him claims him first and releases him when it is done ----
    void ClaimScript();
    void ReleaseScript();  ///< The last one gives him the mode back that he had.
    void ClearScript();    ///< Ends what he is doing for a script.
    void ScriptWalkTo(const VEC3& target);
    void ScriptRunTo(const VEC3& target);
    void ScriptTurnTo(const VEC3& target, bool atOnce);
    void ScriptPlayAnim(int32_t animation);
    bool IsScriptDone() const;
    void DisableCombat();  ///< The user may walk, and nothing else.
    void SnapToIdle();
    void SetLookTarget(const NPC_LOOK& /*look*/) {}  ///< His head turns there.
    void SetSpeech(uint32_t /*voice*/) {}            ///< Of a sound that plays; his mouth moves with it.

    // ---- Damage ----
    bool HitTest(const VEC3& start, const VEC3& end, bool isBullet, HIT_RESULT* result) override;
    void ApplyHit(const HIT& hit, ENTITY* source) override;
    void TakeDamage(const PLAYER_BLOW& blow);
    void TakeDamage(float amount) override { TakeDamage({.amount = amount}); }
    void BulletNearMiss(const VEC3& point);
    bool IsNearPoint(const VEC3& point, float squaredRadius) const;  ///< On the ground, and lower than his hips.
    bool IsDead() const { return health.GetHealth() <= 0; }
    void Die(bool fatal);  ///< With no health left. Not fatal: a script's quick way back to the last checkpoint.
    void KnockDown();
    void SetFade(float amount);  ///< 1: he is wholly there.

    // ---- What he has ----
    PLAYER_HEALTH health;
    SLOW_MOTION slowMotion;
    PLAYER_PROMPTS prompts{};
    float waterLevel = 0;          ///< Height of the water in this level.
    float killRackMultiplier = 1;  ///< How fast those he kills fill the meter of slow motion.
    int32_t hitsLanded = 0;        ///< On people; they count them.
    Arsenal* GetArsenal() { return nullptr; }
    ANIM_LAYERED* GetAnimation() { return nullptr; }
    ANIM_SPINE* GetSpine() { return nullptr; }
    void SetImmortal(bool on) { health.SetImmortal(on); }
    void SetInfiniteAmmo(bool on);
    bool IsWeaponStowed() const { return true; }
    bool IsCrouched() const { return false; }
    bool IsBehindCover() const { return m_mode == PLAYER_MODE::COVER; }
    bool IsAiming() const { return false; }
    bool IsScopeShown() const { return false; }
    float GetSecondsSinceHit() const { return m_secondsSinceHit; }

private:
    VEC3 m_position = {}, m_velocity = {};
    float m_heading = 0;
    PLAYER_MODE m_mode = PLAYER_MODE::STANDARD, m_modeBeforeScript = PLAYER_MODE::STANDARD;
    int32_t m_scriptClaims = 0;
    float m_secondsSinceHit = 1000;
};
