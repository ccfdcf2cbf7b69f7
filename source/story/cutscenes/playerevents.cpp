// Events that move the player.
#include "animation/database.h"
#include "cutscenes/events.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "player/claim.h"
#include "player/player.h"

namespace {

bool isPlayer(HASHNAME name)
{
    const PLAYER* const player = MAIN_getPlayer();
    return player && player->GetNameHash() == name;
}

bool findPosition(const ENTITY* entity, VEC3* position)
{
    if (entity)
        *position = entity->GetPosition();
    return entity;
}

/// PlayerHealthReplenish AMOUNT
class CutSceneEventPlayerHealthReplenish : public CutSceneEventTimed
{
public:
    explicit CutSceneEventPlayerHealthReplenish(const CUT_SCENE_LINE& line)
        : m_amount(static_cast<float>(line.GetInt(0)))
    {
    }

private:
    bool Begin(CutScene&) override
    {
        PLAYER* const player = MAIN_getPlayer();
        if (player)
            player->health.AddHealth(m_amount);
        return player;
    }

    float m_amount;
};

/// The player does something by himself. The event waits until that is done, even when the scene ends before.
class PLAYER_SCRIPT_EVENT : public CutSceneEventTimed
{
private:
    virtual bool FindTarget() { return true; }
    virtual void Start(PLAYER& player, CutScene& scene) = 0;
    virtual void Arrive(PLAYER& /*player*/) {}

    bool Begin(CutScene& scene) final
    {
        PLAYER* const player = FindTarget() ? m_player.Claim() : nullptr;
        if (!player)
            return false;
        const uint32_t before = player->GetScriptNumber();
        Start(*player, scene);
        m_action = player->GetScriptNumber() == before ? 0 : player->GetScriptNumber();
        if (m_action == 0 && !player->IsScriptDone())
            DEBUG_printf("%s (%d): %s does nothing: the player is busy with what another line began\n",
                         scene.GetFile(), line, name);
        return true;
    }
    /// The user may have the player back already.
    bool IsOver() const final
    {
        const PLAYER* const player = m_player.Get();
        return !player || player->GetMode() != PLAYER_MODE::SCRIPTED || player->IsScriptDone();
    }
    bool EndsWithScene() const final { return false; }
    void End() final
    {
        PLAYER* const player = m_player.Get();
        if (player && player->GetMode() == PLAYER_MODE::SCRIPTED && m_action && player->GetScriptNumber() == m_action)
            Arrive(*player);
        m_player.Release();
    }

    uint32_t m_action = 0;  ///< Its number. 0: the player is busy with another one, and this one ends with that.

protected:
    PLAYER_CLAIM m_player;
};

/// PlayerMoveTo X Y Z Run: from a metre away he is put there, which a cut can hide.
class CutSceneEventPlayerMoveTo : public PLAYER_SCRIPT_EVENT
{
public:
    explicit CutSceneEventPlayerMoveTo(const CUT_SCENE_LINE& line)
        : m_target(line.GetVector(0)), m_runs(line.GetName(3) == "run"_name)
    {
    }
    void Finish() override
    {
        m_player.Release();  // so the player stays where he is
        CutSceneEventTimed::Finish();
    }

protected:
    explicit CutSceneEventPlayerMoveTo(bool runs) : m_runs(runs) {}

    VEC3 m_target = {};

private:
    void Start(PLAYER& player, CutScene& scene) override
    {
        if (!CELL::FindAtFloor(m_target))
            DEBUG_printf("%s (%d): %s: that place is outside all rooms, so he is not put there\n", scene.GetFile(), line,
                         name);
        m_runs ? player.ScriptRunTo(m_target) : player.ScriptWalkTo(m_target);
    }
    void Arrive(PLAYER& player) override { player.SetPosition(m_target); }

    bool m_runs;
};

/// PlayerFacePoint X Y Z Snap/-
class CutSceneEventPlayerFacePoint : public PLAYER_SCRIPT_EVENT
{
public:
    explicit CutSceneEventPlayerFacePoint(const CUT_SCENE_LINE& line)
        : m_point(line.GetVector(0)), m_isAtOnce(line.GetName(3) == "snap"_name)
    {
    }

protected:
    explicit CutSceneEventPlayerFacePoint(bool isAtOnce) : m_isAtOnce(isAtOnce) {}

    VEC3 m_point = {};

private:
    void Start(PLAYER& player, CutScene&) override { player.ScriptTurnTo(m_point, m_isAtOnce); }

    bool m_isAtOnce;
};

/// PlayerFaceCharacter NPC Snap/-
class CutSceneEventPlayerFaceCharacter : public CutSceneEventPlayerFacePoint
{
public:
    explicit CutSceneEventPlayerFaceCharacter(const CUT_SCENE_LINE& line)
        : CutSceneEventPlayerFacePoint(line.GetName(1) == "snap"_name), m_npc(line.GetName(0))
    {
    }

private:
    bool FindTarget() override { return findPosition(NPC::Find(m_npc), &m_point); }

    HASHNAME m_npc;
};

// ---- To waypoints: these name any character, but only the player moves ----

/// MoveToWayPoint CHARACTER WAYPOINT Run/-
class CutSceneEventMoveToWayPoint : public CutSceneEventPlayerMoveTo
{
public:
    explicit CutSceneEventMoveToWayPoint(const CUT_SCENE_LINE& line)
        : CutSceneEventPlayerMoveTo(line.GetName(2) == "run"_name),
          m_character(line.GetName(0)),
          m_waypoint(line.GetName(1))
    {
    }

private:
    bool FindTarget() override { return isPlayer(m_character) && findPosition(WAYPOINT::Find(m_waypoint), &m_target); }
    /// He stands where his walk ends, unless something has kept him away.
    void Arrive(PLAYER& player) override
    {
        constexpr float NEAR = 1;
        const VEC3 target = m_target + VEC3{0, 0, player.GetHipHeight()}, position = player.GetPosition();
        if (VEC3_distanceSq(&position, &target) > NEAR * NEAR)
            player.SetPosition(target);
    }

    HASHNAME m_character, m_waypoint;
};

/// TurnToWayPoint CHARACTER WAYPOINT Snap/-
class CutSceneEventTurnToWayPoint : public CutSceneEventPlayerFacePoint
{
public:
    explicit CutSceneEventTurnToWayPoint(const CUT_SCENE_LINE& line)
        : CutSceneEventPlayerFacePoint(line.GetName(2) == "snap"_name),
          m_character(line.GetName(0)),
          m_waypoint(line.GetName(1))
    {
    }

private:
    bool FindTarget() override { return isPlayer(m_character) && findPosition(WAYPOINT::Find(m_waypoint), &m_point); }

    HASHNAME m_character, m_waypoint;
};

/// PlayerAnim LABEL NUMBER
class CutSceneEventPlayerAnim : public PLAYER_SCRIPT_EVENT
{
public:
    explicit CutSceneEventPlayerAnim(CUT_SCENE_LINE& line) : m_animation(ANIM_DB_findLabel(line.GetText(0)))
    {
        if (m_animation < 0)
            line.Refuse(SCRIPT_LINE::UNKNOWN_NAME, "there is no such animation");
    }

private:
    void Start(PLAYER& player, CutScene&) override { player.ScriptPlayAnim(m_animation); }

    int32_t m_animation;
};

/// PlayerDive A B C D slide/- left/-: the player cannot dive, but his walks end.
class CutSceneEventPlayerDive : public PLAYER_SCRIPT_EVENT
{
public:
    explicit CutSceneEventPlayerDive(const CUT_SCENE_LINE& line)
        : m_place(line.GetVector(0)), m_number(line.GetFloat(3)), m_slides(line.GetName(4) == "slide"_name),
          m_isLeft(line.GetName(5) == "left"_name)
    {
    }

private:
    void Start(PLAYER& player, CutScene& scene) override
    {
        scene.Finish("PlayerMoveTo"_name);
        player.ScriptStub(m_place.x, m_place.y, m_place.z, m_number, m_slides, m_isLeft);
    }

    VEC3 m_place;
    float m_number;
    bool m_slides, m_isLeft;
};

constexpr CUT_SCENE_EVENT_KIND KINDS[] = {
    {"PlayerMoveTo",          3, CutSceneEvent_make<CutSceneEventPlayerMoveTo>},
    {"PlayerFacePoint",       4, CutSceneEvent_make<CutSceneEventPlayerFacePoint>},
    {"PlayerFaceCharacter",   2, CutSceneEvent_make<CutSceneEventPlayerFaceCharacter>},
    {"PlayerHealthReplenish", 1, CutSceneEvent_make<CutSceneEventPlayerHealthReplenish>},
    {"PlayerAnim",            2, CutSceneEvent_make<CutSceneEventPlayerAnim>},
    {"PlayerDive",            6, CutSceneEvent_make<CutSceneEventPlayerDive>},
    {"MoveToWayPoint",        3, CutSceneEvent_make<CutSceneEventMoveToWayPoint>},
    {"TurnToWayPoint",        3, CutSceneEvent_make<CutSceneEventTurnToWayPoint>},
};

}  // namespace

std::span<const CUT_SCENE_EVENT_KIND> CutSceneEvent_getPlayerEvents()
{
    return KINDS;
}
