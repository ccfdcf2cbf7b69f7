/// Stands in for the curves through routes of waypoints: there are none. Cars, cameras and people on their rounds
/// follow them.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

/// Sampled 20 times between two waypoints. Queries answer false, or 0, when a route has lost its waypoints.
class WAYPOINT_SPLINE
{
public:
    static constexpr int32_t SAMPLES_PER_SEGMENT = 20;

    static void LevelOpen() {}  ///< Once there are waypoints.
    static void LevelClose() {}
    static void RebuildAll() {}  ///< After the editor moved waypoints or took some away.
    static void Update() {}      ///< Draws them for the editor.
    static const WAYPOINT_SPLINE* Find(HASHNAME /*group*/) { return nullptr; }  ///< By the name of its waypoints' group.

    int32_t GetSampleCount() const { return 0; }
    bool GetPosition(float /*t*/, VEC3* /*position*/) const { return false; }  ///< From 0 to 1 over the whole curve.
    bool GetPositionOnSegment(int32_t /*segment*/, float /*t*/, VEC3* /*position*/) const { return false; }
    bool GetSegmentStart(int32_t /*segment*/, VEC3* /*position*/) const { return false; }
    bool GetPoint(int32_t /*sample*/, VEC3* /*position*/) const { return false; }
    float GetSpeedAtPoint(int32_t /*sample*/) const { return 0; }  ///< Miles per hour.
};
