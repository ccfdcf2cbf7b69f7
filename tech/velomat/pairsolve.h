/// The impulses that stop two contacts of the same two bodies together: no contact pulls, and friction stays within its
/// cone. Rows are, for contact 1 and then contact 2: normal, first tangent, second tangent.
#pragma once
#include <optional>

/// False, and no impulse, when neither contact approaches. `matrix` is the change of each row's speed for an impulse on
/// each row; `speeds` comes back as what is left.
bool ContactPairSolve(float impulses[6], const float matrix[6][6], float speeds[6], const float friction[2]);

/// How much of a change of impulse, from 0 to 1, keeps friction within its coefficient times the normal impulse. The
/// three numbers are along the normal and across it.
float ConeStepLength(const float impulse[3], const float change[3], float friction);

/// The step at which a*s*s + b*s + c rises above 0.
std::optional<float> StepRoot(float a, float b, float c);
