/// Curves through the waypoints of a group, one for each group of the level. People on their rounds, cars and cameras
/// follow them; whoever does may keep the spline until the level closes.
///
///     const WAYPOINT_SPLINE* route = WAYPOINT_SPLINE::Find("round_a"_name);
///     VEC3 halfway;
///     if (route && route->GetPosition(0.5f, &halfway)) ...
#pragma once
#include <vector>

#include "base/containers/hashname.h"
#include "base/maths/maths.h"

class WAYPOINT;

/// A route that has fewer than two waypoints left has no curve: its queries answer false, and 0.
class WAYPOINT_SPLINE
{
public:
    static constexpr int32_t SAMPLES_PER_SEGMENT = 20;  ///< From one waypoint to the next.
    static constexpr float MPH = 0.4470278f;            ///< A mile an hour, in metres a second.

    static void LevelOpen();  ///< Once there are waypoints.
    static void LevelClose();
    static void RebuildAll();                       ///< After the editor made, moved or renamed waypoints.
    static void Forget(const WAYPOINT& waypoint);   ///< It is being deleted.
    static void Update(float seconds);              ///< Draws them for the editor.
    static const WAYPOINT_SPLINE* Find(HASHNAME group);

    bool GetPosition(float t, VEC3* posOut) const;  ///< From 0 to 1 over the whole curve.
    bool GetPositionOnSegment(int32_t segment, float t, VEC3* posOut) const;
    bool GetSegmentStart(int32_t segment, VEC3* posOut) const;
    bool GetPoint(int32_t sample, VEC3* posOut) const;  ///< False outside the curve.
    float GetSpeedAtPoint(int32_t sample) const;        ///< Between those of the waypoints.
    float GetSpeedMps(float sample) const;  ///< Also between two samples. Waypoints say miles an hour, this metres a second.
    int32_t GetSampleCount() const { return static_cast<int32_t>(m_samples.size()); }

    /// In their order; of a looped route the first one comes again at the end.
    int32_t GetWaypointCount() const { return static_cast<int32_t>(m_waypoints.size()); }
    const WAYPOINT& GetWaypoint(int32_t i) const { return *m_waypoints[i]; }
    bool IsLooped() const { return m_isLooped; }

private:
    explicit WAYPOINT_SPLINE(HASHNAME group) : m_group(group) {}
    void Add(const WAYPOINT& waypoint);
    void Build();
    void Draw() const;
    bool Blend(float sample, VEC3* posOut) const;

    HASHNAME m_group;
    std::vector<const WAYPOINT*> m_waypoints;
    std::vector<VEC3> m_samples;
    bool m_isLooped = false;
    friend struct WAYPOINT_ROUTES;
};
