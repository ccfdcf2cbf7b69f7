// Events that place somebody for a while, let people speak, and wake them.
#include "cameras/camera.h"
#include "cutscenes/events.h"
#include "navigation/waypoint.h"
#include "npcs/npc.h"
#include "player/claim.h"
#include "player/player.h"
#include "world/cell.h"
#include "world/heading.h"

namespace {

/// Somebody stands at a place. With "locked" he is held there, with "restore" he goes back at the end.
class PLACE_EVENT : public CutSceneEventTimed
{
protected:
    struct PLACE {
        VEC3 position = {};
        float heading = ANGLE_NO_HEADING;  ///< It stays.
    };

    PLACE_EVENT(const CUT_SCENE_LINE& line, HASHNAME character, uint32_t options)
        : m_character(character),
          m_isLocked(HasOption(line, "locked"_name, options)),
          m_isRestored(HasOption(line, "restore"_name, options))
    {
    }

    /// On the ground that is there. False: there is nobody of the name.
    bool StandAt(const VEC3& ground)
    {
        const PLAYER* const player = MAIN_getPlayer();
        const CELLENTITY* const character =
            player && player->GetNameHash() == m_character ? static_cast<const CELLENTITY*>(player) : NPC::Find(m_character);
        if (character)
            m_place.position = ground + VEC3{0, 0, character->GetHipHeight()};
        return character;
    }

    PLACE m_place;

private:
    static bool HasOption(const CUT_SCENE_LINE& line, HASHNAME option, uint32_t from)
    {
        return line.GetName(from) == option || line.GetName(from + 1) == option;
    }
    virtual bool FindPlace() { return true; }

    void Put(const PLACE& place) const
    {
        if (const NPC* const npc = NPC::Find(m_character))
            CAMERAS::NoteMove(npc->GetPosition(), place.position);
        Hold(place);
    }
    /// No jump: his route may take him away in each frame, and a picture waits behind each jump.
    void Hold(const PLACE& place) const
    {
        if (PLAYER* const player = m_player.Get()) {
            player->SetPosition(place.position, place.heading);
        } else if (NPC* const npc = NPC::Find(m_character)) {
            npc->MoveTo(place.position);
            if (place.heading != ANGLE_NO_HEADING)
                npc->SetHeading(place.heading);
        }
    }
    bool Begin(CutScene&) override
    {
        if (!FindPlace() || !CELL::FindByPosition(m_place.position))
            return false;
        PLAYER* player = MAIN_getPlayer();
        const NPC* const npc = NPC::Find(m_character);
        if (player && player->GetNameHash() == m_character) {
            player = m_player.Claim();
            if (!player)
                return false;
            m_before = {player->GetPosition(), player->GetHeading()};
            player->SnapToIdle();
        } else if (npc) {
            m_before = {npc->GetPosition(), npc->GetHeading()};
        } else {
            return false;
        }
        Put(m_place);
        return true;
    }
    void Run(float) override
    {
        if (m_isLocked)
            Hold(m_place);
    }
    void End() override
    {
        if (m_isRestored)
            Put(m_before);
        m_player.Release();
    }

    HASHNAME m_character;
    bool m_isLocked, m_isRestored;
    PLACE m_before;
    PLAYER_CLAIM m_player;
};

/// PlayerPosition SECONDS X Y Z HEADING locked/- restore/-
class CutSceneEventPlayerPosition : public PLACE_EVENT
{
public:
    explicit CutSceneEventPlayerPosition(const CUT_SCENE_LINE& line) : PLACE_EVENT(line, "player1"_name, 5)
    {
        duration = line.GetFloat(0);
        m_place = {line.GetVector(1), line.GetFloat(4)};
    }
};

/// NPCPosition NPC SECONDS X Y Z HEADING locked/- restore/-
class CutSceneEventNPCPosition : public PLACE_EVENT
{
public:
    explicit CutSceneEventNPCPosition(const CUT_SCENE_LINE& line) : PLACE_EVENT(line, line.GetName(0), 6)
    {
        duration = line.GetFloat(1);
        m_place = {line.GetVector(2), ANGLE_wrap(line.GetFloat(5))};
    }
};

/// PositionAtWayPoint SECONDS CHARACTER WAYPOINT locked/- restore/-
class CutSceneEventPositionAtWayPoint : public PLACE_EVENT
{
public:
    explicit CutSceneEventPositionAtWayPoint(const CUT_SCENE_LINE& line)
        : PLACE_EVENT(line, line.GetName(1), 3), m_waypoint(line.GetName(2))
    {
        duration = line.GetFloat(0);
    }

private:
    bool FindPlace() override
    {
        const WAYPOINT* const waypoint = WAYPOINT::Find(m_waypoint);
        return waypoint && StandAt(waypoint->GetPosition());
    }

    HASHNAME m_waypoint;
};

/// PlayNPCSpeech NPC BANK SOUND
class CutSceneEventPlayNPCSpeech : public CutSceneEventTimed
{
public:
    explicit CutSceneEventPlayNPCSpeech(const CUT_SCENE_LINE& line) : m_npc(line.GetName(0)), m_sound(line.GetSound(1))
    {
    }

private:
    bool Begin(CutScene&) override
    {
        const NPC* const npc = NPC::Find(m_npc);
        if (npc)
            m_sound.PlayAtEntity(npc);
        return npc;
    }

    HASHNAME m_npc;
    AUDIO_PARAMS m_sound;
};

/// ActivateNPCGroup GROUP
class CutSceneEventActivateNPCGroup : public CutSceneEventTimed
{
public:
    explicit CutSceneEventActivateNPCGroup(const CUT_SCENE_LINE& line) : m_group(line.GetName(0)) {}

private:
    bool Begin(CutScene&) override
    {
        ENTITY_GROUP* const group = ENTITY_GROUP::FindByHash(m_group, false);
        if (!group)
            return false;
        LINKEDLIST<ENTITY>::PASS members(group->GetMembers());
        while (NPC* const npc = static_cast<NPC*>(members.Next()))
            if (!npc->IsDead())
                npc->SetActive(true);
        return true;
    }

    HASHNAME m_group;
};

constexpr CUT_SCENE_EVENT_KIND KINDS[] = {
    {"PlayerPosition",     7, CutSceneEvent_make<CutSceneEventPlayerPosition>},
    {"NPCPosition",        8, CutSceneEvent_make<CutSceneEventNPCPosition>},
    {"PositionAtWayPoint", 5, CutSceneEvent_make<CutSceneEventPositionAtWayPoint>},
    {"PlayNPCSpeech",      3, CutSceneEvent_make<CutSceneEventPlayNPCSpeech>},
    {"ActivateNPCGroup",   1, CutSceneEvent_make<CutSceneEventActivateNPCGroup>},
    // People follow their own minds: scenes may hold these, too.
    {"NPCMoveTo",          5},
    {"NPCFacePoint",       5},
    {"NPCFaceCharacter",   3},
};

}  // namespace

std::span<const CUT_SCENE_EVENT_KIND> CutSceneEvent_getPeopleEvents()
{
    return KINDS;
}
