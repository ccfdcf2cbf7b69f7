/// How far the core of a capsule is from what it meets, and where they are closest. The debug labels DEBUG_SEGVEC,
/// DEBUG_SEGSEG and DEBUG_SEGBOX draw what is measured.
#pragma once
#include "velomat/collision/geometry.h"
#include "velomat/collision/primitives.h"

struct CLOSEST_POINTS {
    VEC3 onSegment, onOther;

    VEC3 GetWay() const { return onSegment - onOther; }  ///< Towards the segment.
};

CLOSEST_POINTS DISTANCE_toPoint(const LINE_PART& segment, const VEC3& point);
CLOSEST_POINTS DISTANCE_toSegment(const LINE_PART& segment, const LINE_PART& other);
CLOSEST_POINTS DISTANCE_toBox(const LINE_PART& segment, const CBox& box);

struct FLAT_TRIANGLE {
    VEC3 corners[3];
    VEC3 normal;  ///< Of length 1.
};
float DISTANCE_toTriangleSquared(const LINE_PART& segment, const FLAT_TRIANGLE& triangle);
