/// Stands in for people: they stand where the level's entity file puts them, and can be hurt.
///
/// All are in the manager "NPCS". Main thread; while a level opens, the thread that loads it.
#pragma once
#include "ai/brain.h"
#include "world/entity.h"

class ANIM;
class Arsenal;
class MODEL_CHAR;
class NAVNODE;
class PARTICLESYS;
class PLAYER;
struct NPC_INIT_RECORD;

/// A blow of a fist, a foot or a club.
struct MELEE_HIT {
    float damage;
    float heading;  ///< Of the attacker.
    float strength = 60;
    VEC3 point, attacker;
    bool isArmed, isStealthy;
};

struct NPC_LOOK {
    enum KIND { CLEAR, AT_PLAYER, AT_NPC, AT_FURNITURE, AT_POINT, TARGET_ON, TARGET_OFF } kind;
    HASHNAME entity;
    VEC3 point;
};

class NPC : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static NPC* Find(HASHNAME name);
    static void ForgetNode(const NAVNODE& /*node*/) {}  ///< It is being deleted.
    /// A copy of somebody who stands in the level, for generators. With a group of 0 it joins none.
    static NPC* CreateFromGenerator(const char* name, HASHNAME group, const NPC& pattern);
    static NPC* CreatePlayerDouble(PLAYER& player);  ///< "PLAYER", who acts in his place.

    NPC(ENTITY_MANAGER& manager, const NPC_INIT_RECORD& record);
    NPC(ENTITY_MANAGER& manager, const char* name, HASHNAME group, const NPC& pattern);
    ~NPC() override;

    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }
    bool HitTest(const VEC3& start, const VEC3& end, bool isBullet, HIT_RESULT* result) override;
    void ApplyHit(const HIT& hit, ENTITY* source) override;
    void TakeDamage(float amount) override { ApplyDamage(amount); }

    // ---- For scripts, generators and cut scenes ----
    bool SetActive(bool on);  ///< Off, he is neither seen nor does he do anything.
    void Delete();
    void MoveTo(const VEC3& position);  ///< The height is that of his model's root.
    void SetHeading(float degrees) { m_heading = degrees; }
    float GetHeading() const { return m_heading; }
    void SetSight(float /*distance*/, float /*degrees*/) {}
    void SetHearing(float /*distance*/) {}
    void SetAccuracy(float /*percent*/) {}
    void GiveWeapon(int32_t /*kind*/, int32_t /*count*/) {}  ///< 0 grenade, 1 fire bottle, 2 pipe bomb.
    void SetLookTarget(const NPC_LOOK&) {}
    void SetHudDisplay(bool /*show*/, bool /*killsPlayer*/, const char16_t* /*label*/) {}
    void SetOnFire() {}
    void PlayVoice(const struct AUDIO_PARAMS&) {}  ///< In place of the one that he last began.

    bool ApplyDamage(float amount);  ///< False: he has died of it, or takes none.
    void ApplyMeleeHit(const MELEE_HIT& hit) { ApplyDamage(hit.damage); }

    bool IsActive() const { return m_isActive; }
    bool IsDead() const { return m_isDead; }
    bool IsHostile() const { return affiliation >= 2; }  ///< To the player.
    ANIM* GetAnim() const { return nullptr; }            ///< Null: he has no body, or has left it to his corpse.
    MODEL_CHAR* GetModel() const { return nullptr; }
    Arsenal* GetArsenal() { return nullptr; }

    AI brain;
    int32_t affiliation = 0;
    float health = 0, maximumHealth = 0;
    HASHNAME navNodes;  ///< The set of nodes that he uses.
    bool takesDamage = true, isMuted = false, isHeld = false, ignoresFlinches = false;  ///< Scripts change these.

private:
    void JoinGroup(HASHNAME group);

    ENTITY_GROUP::LINK m_groupLink;
    VEC3 m_position;
    float m_heading;
    bool m_isActive, m_isDead = false;
};
