#include "navigation/waypoint.h"

#include <algorithm>
#include <cstddef>

#include "base/strings/strings.h"
#include "developer/editor.h"
#include "navigation/spline.h"
#include "world/cell.h"

namespace {

/// The lists of all waypoints lie in one store of fixed size. Nothing comes back before the level closes.
struct WAYPOINTS {
    static constexpr uint32_t WORDS = 4096 / sizeof(uint32_t);

    /// Null, and a report, when the store is full: the waypoint goes without that list.
    uint32_t* Allocate(size_t words, const char* message)
    {
        if (!DEBUG_expect(used + words <= WORDS, "data", "%s", message))
            return nullptr;
        return store + std::exchange(used, used + static_cast<uint32_t>(words));
    }

    ENTITY_MANAGER manager{"Waypoints", sizeof(WAYPOINT), 50, 50};
    uint32_t used = 0;
    uint32_t store[WORDS];
};
constinit WAYPOINTS* s_waypoints = nullptr;

/// A list takes a word more than it has entries, for their number.
std::span<const uint32_t> storeNames(const ENTITY_NAMES& names, const char* message)
{
    uint32_t* const words = names.count > 0 ? s_waypoints->Allocate(names.count + 1, message) : nullptr;
    if (!words)
        return {};
    words[0] = names.count;
    std::copy_n(names.list, names.count, words + 1);
    return {words + 1, names.count};
}

void readTriggers(void* field, INIFILE_LINE_DATA* line)
{
    const bool isRoom = static_cast<ENTITY_NAMES*>(field)->Add(*line);
    DEBUG_expect(isRoom, "count<WAYPOINT_MAX_TRIGGERS", "Too many wait triggers\n");
}

}  // namespace

constexpr INIFILE_KEYWORD WAYPOINT_LINES::KEYS[] = {
    {"group",       INI_TYPE::Text,     ENTITY_TEXT_SIZE, offsetof(WAYPOINT_LINES, group)},
    {"pos",         INI_TYPE::Float,    3,                offsetof(WAYPOINT_LINES, position)},
    {"npc_group",   INI_TYPE::Function, ENTITY_readName,  offsetof(WAYPOINT_LINES, npcGroup)},
    {"order",       INI_TYPE::Float,    1,                offsetof(WAYPOINT_LINES, order)},
    {"velocity",    INI_TYPE::Float,    1,                offsetof(WAYPOINT_LINES, velocity)},
    {"delay",       INI_TYPE::Float,    1,                offsetof(WAYPOINT_LINES, delay)},
    {"waittrigger", INI_TYPE::Function, readTriggers,     offsetof(WAYPOINT_LINES, waitTriggers)},
    {"triptrigger", INI_TYPE::Function, readTriggers,     offsetof(WAYPOINT_LINES, tripTriggers)},
    {"looped",      INI_TYPE::Bool,     1,                offsetof(WAYPOINT_LINES, isLooped)},
    {},
};

void WAYPOINT::LevelOpen()
{
    DBG_channelPrintf(DBG_CHANNEL::WAYPOINT_DEBUG, "[WAYPOINT] LevelOpen()\n");
    s_waypoints = new WAYPOINTS;
}

void WAYPOINT::LevelClose()
{
    DBG_channelPrintf(DBG_CHANNEL::WAYPOINT_DEBUG, "[WAYPOINT] LevelClose()\n");
    delete s_waypoints;
    s_waypoints = nullptr;
}

WAYPOINT* WAYPOINT::Create(const WAYPOINT_LINES& lines)
{
    return s_waypoints->manager.CreateEntity<WAYPOINT>(lines);
}

WAYPOINT* WAYPOINT::Find(HASHNAME name)
{
    auto* const waypoint = s_waypoints ? static_cast<WAYPOINT*>(s_waypoints->manager.FindEntityByHash(name)) : nullptr;
    return waypoint && !waypoint->IsDying() ? waypoint : nullptr;
}

WAYPOINT::WAYPOINT(ENTITY_MANAGER& manager, const WAYPOINT_LINES& lines)
    : CELLENTITY(manager, lines.name),
      group(*lines.group ? HASHNAME(lines.group) : HASHNAME()),
      npcGroup(lines.npcGroup),
      position(lines.position),
      order(lines.order),
      velocity(lines.velocity),
      delay(lines.delay),
      isLooped(lines.isLooped),
      m_waitTriggers(storeNames(lines.waitTriggers, "WAYPOINT: Cannot allocate memory for wait triggers (fixed "
                                                    "buffer overflow)")),
      m_tripTriggers(storeNames(lines.tripTriggers, "WAYPOINT: Cannot allocate memory for trip triggers (fixed "
                                                    "buffer overflow)"))
{
    STRING_copyBounded(groupName, lines.group, sizeof groupName);
    constexpr float FLOOR_TOLERANCE = 0.5f;
    CELL* floorCell = nullptr;
    CELL::GetFloorHeight(position, FLOOR_TOLERANCE, nullptr, &floorCell);
    flags |= ENTITY_FLAG_MARK;
    SetCell(floorCell);
    StoreAnimations(lines);
    DBG_channelPrintf(DBG_CHANNEL::WAYPOINT_DEBUG, "[WAYPOINT] Added %s : Trigger/data used = %d bytes\n", GetName(),
                      static_cast<int32_t>(s_waypoints->used * sizeof(uint32_t)));
}

/// The numbers of all slots, then their animations.
void WAYPOINT::StoreAnimations(const WAYPOINT_LINES& lines)
{
    size_t counts[ANIM_SLOTS], total = 0;
    for (int32_t slot = 0; slot < ANIM_SLOTS; ++slot)
        total += counts[slot] = std::ranges::count_if(lines.animations[slot], [](int32_t index) { return index > 0; });
    uint32_t* words = total == 0 ? nullptr
                                 : s_waypoints->Allocate(total + ANIM_SLOTS, "WAYPOINT: Cannot allocate memory for "
                                                                             "animations (fixed buffer overflow)");
    if (!words)
        return;
    words = std::ranges::copy(counts, words).out;
    for (int32_t slot = 0; slot < ANIM_SLOTS; ++slot) {
        m_animations[slot] = {words, counts[slot]};
        words = std::ranges::copy_if(lines.animations[slot], words, [](int32_t index) { return index > 0; }).out;
    }
}

WAYPOINT::~WAYPOINT()
{
    WAYPOINT_SPLINE::Forget(*this);
}

DBG_COLOUR WAYPOINT::GetDebugColour(HASHNAME group)
{
    constexpr DBG_COLOUR RED = {255, 0, 0}, GREEN = {0, 255, 0}, YELLOW = {255, 255, 0}, MAGENTA = {255, 0, 255},
                         CYAN = {0, 255, 255};
    constexpr DBG_COLOUR COLOURS[8] = {RED, GREEN, YELLOW, MAGENTA, CYAN, RED, GREEN, YELLOW};
    return COLOURS[group & 7];
}

void WAYPOINT::Update(float)
{
    constexpr float RADIUS = 0.1f;
    if (QVN_EDITOR::Shows(QVN_EDITOR::SHOW_WAYPOINTS) && cell && cell->IsUpdated())
        DBG_drawSphere(GetDebugColour(group), position, RADIUS);
}
