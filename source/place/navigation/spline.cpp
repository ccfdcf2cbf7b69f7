#include "navigation/spline.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "developer/editor.h"
#include "developer/gameconsole.h"
#include "navigation/curve.h"
#include "navigation/waypoint.h"

constexpr int32_t WAYPOINT_SPLINE_LEVEL_MAX = 96, WAYPOINT_SPLINE_WAYPOINT_MAX = 64;

/// All splines of the level. They stay until it closes, also those that have lost their waypoints.
struct WAYPOINT_ROUTES {
    WAYPOINT_SPLINE* Find(HASHNAME group) const
    {
        const auto place = std::ranges::find(list, group, [](const auto& spline) { return spline->m_group; });
        return place == list.end() ? nullptr : place->get();
    }

    /// Null when there is no room for another one.
    WAYPOINT_SPLINE* FindOrMake(HASHNAME group)
    {
        if (WAYPOINT_SPLINE* const known = Find(group))
            return known;
        if (list.size() == WAYPOINT_SPLINE_LEVEL_MAX)
            return nullptr;
        list.emplace_back(new WAYPOINT_SPLINE(group));
        if (list.size() == WAYPOINT_SPLINE_LEVEL_MAX)
            DEBUG_printf("Too many Waypoint Splines in this Level! The Limit is %d!\n", WAYPOINT_SPLINE_LEVEL_MAX);
        return list.back().get();
    }

    std::vector<std::unique_ptr<WAYPOINT_SPLINE>> list;
};
static constinit WAYPOINT_ROUTES* s_routes = nullptr;

void WAYPOINT_SPLINE::LevelOpen()
{
    s_routes = new WAYPOINT_ROUTES;
    RebuildAll();
}

void WAYPOINT_SPLINE::LevelClose()
{
    delete s_routes;
    s_routes = nullptr;
}

void WAYPOINT_SPLINE::RebuildAll()
{
    for (const auto& spline : s_routes->list)
        spline->m_waypoints.clear();
    ENTITY_MANAGER* const waypoints = ENTITY_MANAGER::FindManager("Waypoints"_name);
    for (LINKEDLIST<ENTITY>::PASS pass(waypoints->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& waypoint = static_cast<const WAYPOINT&>(*entity);
        if (!waypoint.group || waypoint.IsDying())
            continue;
        if (WAYPOINT_SPLINE* const spline = s_routes->FindOrMake(waypoint.group))
            spline->Add(waypoint);
        else
            DEBUG_printf("WAYPOINT_SPLINE -> no room for route %s, '%s' is left out\n", waypoint.groupName,
                         waypoint.GetName());
    }
    for (const auto& spline : s_routes->list)
        spline->Build();
}

void WAYPOINT_SPLINE::Forget(const WAYPOINT& waypoint)
{
    WAYPOINT_SPLINE* const spline = s_routes ? s_routes->Find(waypoint.group) : nullptr;
    if (!spline)
        return;
    if (spline->m_isLooped)
        spline->m_waypoints.pop_back();
    std::erase(spline->m_waypoints, &waypoint);
    spline->Build();
}

const WAYPOINT_SPLINE* WAYPOINT_SPLINE::Find(HASHNAME group)
{
    const WAYPOINT_SPLINE* const spline = s_routes ? s_routes->Find(group) : nullptr;
    return spline && !spline->m_samples.empty() ? spline : nullptr;
}

// ---- Building -------------------------------------------------------------------------------------------------------

/// Among those of the same order the newest comes first.
void WAYPOINT_SPLINE::Add(const WAYPOINT& waypoint)
{
    if (m_waypoints.size() == WAYPOINT_SPLINE_WAYPOINT_MAX) {
        DEBUG_printf("WAYPOINT_SPLINE -> route %s is full, '%s' is left out\n", waypoint.groupName, waypoint.GetName());
        return;
    }
    const auto isBefore = [](const WAYPOINT* a, const WAYPOINT* b) { return a->order < b->order; };
    m_waypoints.insert(std::ranges::lower_bound(m_waypoints, &waypoint, isBefore), &waypoint);
}

void WAYPOINT_SPLINE::Build()
{
    m_samples.clear();
    m_isLooped = m_waypoints.size() > 1 && m_waypoints.front()->isLooped;
    if (m_waypoints.size() < 2)
        return;
    if (m_isLooped) {
        if (m_waypoints.size() == WAYPOINT_SPLINE_WAYPOINT_MAX) {
            DEBUG_printf("WAYPOINT_SPLINE -> route %s is full, '%s' is left out\n", m_waypoints.back()->groupName,
                         m_waypoints.back()->GetName());
            m_waypoints.pop_back();
        }
        m_waypoints.push_back(m_waypoints.front());
    }
    // Beyond the ends a looped route goes on; another one stands still.
    const int32_t last = GetWaypointCount() - 1;
    const auto point = [&](int32_t i) {
        if (i < 0)
            i = m_isLooped ? last - 1 : 0;
        if (i > last)
            i = m_isLooped ? 1 : last;
        return m_waypoints[i]->position;
    };
    m_samples.reserve(last * SAMPLES_PER_SEGMENT + 1);
    for (int32_t i = 0; i < last; ++i)
        for (int32_t step = 0; step < SAMPLES_PER_SEGMENT; ++step) {
            const float t = static_cast<float>(step) / SAMPLES_PER_SEGMENT;
            m_samples.push_back(last == 1 ? point(0) + (point(1) - point(0)) * t
                                          : SPLINE_getPoint(point(i - 1), point(i), point(i + 1), point(i + 2), t));
        }
    m_samples.push_back(point(last));
}

// ---- Queries --------------------------------------------------------------------------------------------------------

/// Between two samples, as far as there are any.
bool WAYPOINT_SPLINE::Blend(float sample, VEC3* posOut) const
{
    if (!DEBUG_require(posOut, "posOut") || m_samples.empty())
        return false;
    const auto last = static_cast<float>(m_samples.size() - 1);
    const float place = sample > 0 ? std::min(sample, last) : 0;  // not a number counts as 0
    const auto before = static_cast<size_t>(place);
    const VEC3& from = m_samples[before];
    const VEC3& to = m_samples[std::min(before + 1, m_samples.size() - 1)];
    *posOut = from + (to - from) * (place - static_cast<float>(before));
    return true;
}

bool WAYPOINT_SPLINE::GetPosition(float t, VEC3* posOut) const
{
    return Blend(static_cast<float>(GetSampleCount() - 1) * t, posOut);
}

bool WAYPOINT_SPLINE::GetPositionOnSegment(int32_t segment, float t, VEC3* posOut) const
{
    return Blend(SAMPLES_PER_SEGMENT * (static_cast<float>(segment) + std::clamp(t, 0.0f, 1.0f)), posOut);
}

bool WAYPOINT_SPLINE::GetSegmentStart(int32_t segment, VEC3* posOut) const
{
    return Blend(static_cast<float>(SAMPLES_PER_SEGMENT * segment), posOut);
}

bool WAYPOINT_SPLINE::GetPoint(int32_t sample, VEC3* posOut) const
{
    if (sample < 0 || sample >= GetSampleCount())
        return false;
    *posOut = m_samples[sample];
    return true;
}

float WAYPOINT_SPLINE::GetSpeedAtPoint(int32_t sample) const
{
    if (m_samples.empty())
        return 0;
    const int32_t place = std::clamp(sample, 0, GetSampleCount() - 1), last = GetWaypointCount() - 1;
    const int32_t segment = place / SAMPLES_PER_SEGMENT;
    const float from = m_waypoints[segment]->velocity, to = m_waypoints[std::min(segment + 1, last)]->velocity;
    return from + (to - from) * static_cast<float>(place % SAMPLES_PER_SEGMENT) / SAMPLES_PER_SEGMENT;
}

float WAYPOINT_SPLINE::GetSpeedMps(float sample) const
{
    const float before = std::floor(sample), share = sample - before;
    const auto first = static_cast<int32_t>(before);
    return (GetSpeedAtPoint(first) * (1 - share) + GetSpeedAtPoint(first + 1) * share) * MPH;
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void WAYPOINT_SPLINE::Update(float)
{
    if (!s_routes || !(QVN_EDITOR::Shows(QVN_EDITOR::SHOW_WAYPOINTS) ||
                       GAMECONSOLE_isDefinedHash("WAYPOINT_SPLINE_DISPLAY"_name)))
        return;
    for (const auto& spline : s_routes->list)
        spline->Draw();
}

void WAYPOINT_SPLINE::Draw() const
{
    constexpr size_t STEP = 4;
    const DBG_COLOUR colour = WAYPOINT::GetDebugColour(m_group);
    for (size_t i = 1; i < m_waypoints.size(); ++i)
        DBG_drawLine(colour, m_waypoints[i - 1]->position, m_waypoints[i]->position);
    for (size_t i = STEP; i < m_samples.size(); i += STEP)
        DBG_drawLine(colour, m_samples[i - STEP], m_samples[i]);
}
