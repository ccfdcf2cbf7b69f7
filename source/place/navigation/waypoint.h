/// Named points of the level. Those of one group make a route (spline.h), which people walk, and cars and cameras
/// follow. At each one people may wait, fire triggers and play animations.
///
///     [waypoint a1]
///     group = round_a
///     order = 1
///     pos   = 4 2 0
///
/// Made with the level, on the loading thread; main thread afterwards.
#pragma once
#include <span>

#include "developer/dbg.h"
#include "levels/entitylines.h"
#include "world/entity.h"

struct WAYPOINT_LINES {
    static constexpr int32_t ANIM_SLOTS = 5, SLOT_ANIMS = 8;
    static const INIFILE_KEYWORD KEYS[];  ///< Animations are read by who knows their words.

    ENTITY_TEXT name;
    ENTITY_TEXT group;
    VEC3 position;
    HASHNAME npcGroup;
    float order, delay;
    float velocity = 99999;
    ENTITY_NAMES waitTriggers, tripTriggers;
    int32_t isLooped;
    int32_t animations[ANIM_SLOTS][SLOT_ANIMS];  ///< 0: none.
};

class WAYPOINT : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static WAYPOINT* Create(const WAYPOINT_LINES& lines);
    static WAYPOINT* Find(HASHNAME name);  ///< Null: there is none, or it is being deleted.
    static DBG_COLOUR GetDebugColour(HASHNAME group);

    WAYPOINT(ENTITY_MANAGER& manager, const WAYPOINT_LINES& lines);
    ~WAYPOINT() override;  ///< Its route goes on without it.
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return position; }
    void PlaceByEditor(const VEC3& itsPosition) override { position = itsPosition; }

    // ---- Names of triggers: people wait for the first kind, and fire the second ----
    int32_t GetWaitTriggerCount() const { return static_cast<int32_t>(m_waitTriggers.size()); }
    int32_t GetTripTriggerCount() const { return static_cast<int32_t>(m_tripTriggers.size()); }
    HASHNAME GetWaitTrigger(int32_t i) const { return HASHNAME(m_waitTriggers[i]); }
    HASHNAME GetTripTrigger(int32_t i) const { return HASHNAME(m_tripTriggers[i]); }

    // ---- Animations, in slots that the words of a patrol choose from ----
    static constexpr int32_t ANIM_SLOTS = WAYPOINT_LINES::ANIM_SLOTS;
    int32_t GetAnimCount(int32_t slot) const { return static_cast<int32_t>(m_animations[slot].size()); }
    int32_t GetAnim(int32_t slot, int32_t i) const { return static_cast<int32_t>(m_animations[slot][i]); }

    ENTITY_TEXT groupName;
    HASHNAME group, npcGroup;  ///< Its route; and the people for whom somebody waits here. 0: none.
    VEC3 position;
    float order;  ///< Its place in the route: ascending.
    float velocity, delay;
    bool isLooped;  ///< Of a route's first one: it comes back to it.

private:
    void StoreAnimations(const WAYPOINT_LINES& lines);

    using WORDS = std::span<const uint32_t>;
    WORDS m_waitTriggers, m_tripTriggers, m_animations[ANIM_SLOTS];
};
