/// The step over everything that joins or separates bodies. It changes the velocities of the bodies, and their poses
/// where they overlap or have come apart; the caller then integrates the bodies:
///
///     write the contacts from the present poses;
///     ConstraintHandler::Solve(contacts, joints, hinges, universals, options);
///     for each body: body.Integrate(options.timestep);
///
/// Each iteration resolves the worst violation of all, measured as a length. No memory is allocated; the working space
/// is the solver's own, so only one thread at a time may call it.
#pragma once
#include <cstdint>
#include <span>

struct CContact;
class CJoint;
class CHinge;
class CUniversal;

/// The solver's options, as the parameter files name them. The game has one record for furniture and one for rigs.
struct SimInfo {
    float timestep = 0.1f;                                  ///< Seconds.
    float projection_timestep_multiplier = 1.5f;            ///< Joints go on for this many steps as they close a gap.
    float contacts_relaxation_timestep_multiplier = 10.0f;  ///< Steps to end overlaps in, as an approach; 0: none.
    float penetration_tolerance = 0.01f;                    ///< A length that is as bad as ...
    float angular_tolerance = 0.1f;                         ///< ... this angle.
    float contact_buffer_width = 0.01f;                     ///< Resting shapes overlap by this much.
    float max_linear_error_to_compensate = -1.0f;           ///< In a step; negative: no limit, and for joints also 0.
    float max_angular_error_to_compensate = 0.3f;           ///< In a step; negative: no limit.
    int32_t implicit_force_to_constraint_error = 0;         ///< Hinges and universals foresee continuous forces.
    int32_t implicit_force_to_constraint_velocity = 0;
    float iterations_coefficient = 6.0f;                    ///< Iterations for each constraint.
    float do_shock_propogation = 1.0f;                      ///< Read from files, without effect.
    float pair_diagonal_scale = 1.1f;                       ///< Above 1, so that the contacts of a pair agree.
    int32_t do_collision_resolution_for_contacts = 1;       ///< Collision resolution stops speeds, error resolution
    int32_t do_error_resolution_for_contacts = 1;           ///< ends overlaps and gaps.
    int32_t do_collision_resolution_for_joints = 1;
    int32_t do_error_resolution_for_joints = 1;
    int32_t do_collision_resolution_for_hinges = 1;
    int32_t do_error_resolution_for_hinges = 1;
    int32_t do_collision_resolution_for_universals = 1;
    int32_t do_error_resolution_for_universals = 1;
    int32_t pair_contacts = 1;                              ///< Resolve contacts of the same two bodies two at a time.
    int32_t fast_limits = 0;                                ///< Read from files, without effect.
};

namespace ConstraintHandler {

constexpr int MAX_CONTACTS = 4096;
constexpr int MAX_JOINTS = 256;  ///< Joints, hinges and universals together.

/// True when constraints were still five times the compensated error apart late in the step.
bool Solve(std::span<const CContact> contacts, std::span<CJoint> joints, std::span<CHinge> hinges,
           std::span<CUniversal> universals, const SimInfo& options);

}
