/// The smallest sphere around a few points.
#pragma once
#include <span>

#include "velomat/collision/primitives.h"

/// There must be a point. Points within 3 cm of one on the surface may stick out.
void ComputeEnclosingSphere(std::span<const CVector3> points, CSphere* sphere);
