/// When somebody fires, and how well. His first shots go wide, and each comes nearer, until he loses his enemy.
#pragma once
#include "npcs/ai/senses.h"

class CELLENTITY;
class FURNITURE;
class GunWeapon;
class NPC;

class AI_SHOOTING
{
public:
    enum DECISION { FIRE, NO_GUN, RELOAD, WAIT, PAUSE, PLAYER_DEAD, NOT_HIS_TURN };

    AI_SHOOTING();
    void SetReactionTime(float seconds) { m_reaction = seconds; }
    void SetLimitPercent(float percent, bool force);  ///< 100: he hits from the first shot on.
    void Update(const NPC& npc, float seconds);
    DECISION Decide(NPC& npc);  ///< Uses up his turn: ask once a frame.
    /// Through what is ignored: the car that he sits in. False: the gun refused.
    bool Fire(NPC& npc, const VEC3& target, const FURNITURE* fixedGun, const CELLENTITY* ignored = nullptr);
    bool IsReacting() const { return m_reaction > 0; }

private:
    DECISION KeepPace(const NPC& npc, const GunWeapon& gun);
    VEC3 Miss(const NPC& npc, const VEC3& target, bool isMounted) const;

    float m_lastShot = 0;
    int32_t m_accuracy = 0;  ///< Shots at this enemy, up to the level's accuracy ramp.
    int32_t m_burst = 0, m_longBurst = 0;
    float m_reaction;  ///< Seconds until he may fire.
    float m_bias;      ///< From -1 to 1: to which side he misses.
    uint32_t m_ticket = 0;
};
