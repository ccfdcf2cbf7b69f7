#include <regex>

#include "base/debug/debug.h"
#include "collision/siminfo_file.h"
#include "tests/support/platform_test.h"
#include "velomat/handler.h"

namespace {

using SimInfoTest = PlatformTest;

constexpr char FILE_TEXT[] =
    "  ; a test's own\n\n\t\n"
    "timestep 0.02\nlinear_damping_in_timesteps 1\nangular_damping_in_timesteps 1\n"
    "projection_timestep_multiplier 1.25\n  ; tolerances\npenetration_tolerance 0.001\nangular_tolerance 0.002\n"
    "max_linear_error_to_compensate -1\nmax_angular_error_to_compensate 0.5\n"
    "implicit_force_to_constraint_error 1\nimplicit_force_to_constraint_velocity 1\n"
    "max_NO_iterations_coeffecient 3\ncontacts_relaxation_timestep_multiplier 4\ncontact_buffer_width 0.03\n"
    "do_collision_resolution_for_hinges 0\ndo_error_resolution_for_hinges 1\n"
    "do_collision_resolution_for_joints 0\ndo_error_resolution_for_joints 1\n"
    "do_collision_resolution_for_contacts 0\ndo_error_resolution_for_contacts 1\n"
    "do_shock_propogation 0\n  fast_limits 1\nuse_capsules 1";

TEST_F(SimInfoTest, FillsTheOptions)
{
    SimInfo options{.do_error_resolution_for_universals = 0, .pair_contacts = 0};
    const std::string tail(300, '-');
    const std::string text = std::regex_replace(FILE_TEXT, std::regex("timestep 0.02"), "timestep 0.02 " + tail);
    SIMINFO_load(writeFile("sim.txt", ";" + tail + "\n" + text), &options);
    EXPECT_EQ(options.timestep, 0.02f);
    EXPECT_EQ(options.max_linear_error_to_compensate, -1);
    EXPECT_EQ(options.contact_buffer_width, 0.03f);
    EXPECT_EQ(options.do_collision_resolution_for_joints, 0);
    EXPECT_EQ(options.do_error_resolution_for_joints, 1);
    EXPECT_EQ(options.do_error_resolution_for_universals, 0) << "no key";
    EXPECT_EQ(options.iterations_coefficient, 8) << "whatever the file says";
    EXPECT_EQ(options.pair_contacts, 1);
    EXPECT_EQ(options.fast_limits, 1);
}

TEST_F(SimInfoTest, ReportsAFileThatIsOutOfOrder)
{
    static constexpr struct {
        const char *what, *line, *with, *missing;
    } CASES[] = {
        {"two keys changed places", "timestep 0.02\n", "use_capsules 1\ntimestep 0.02\n", "timestep"},
        {"no number", "fast_limits 1", "fast_limits", "fast_limits"},
        {"ends too early", "use_capsules 1", "", "use_capsules"},
        {"ends in a comment", "use_capsules 1", "; the end", "use_capsules"},
    };
    for (const auto& [what, line, with, missing] : CASES) {
        SCOPED_TRACE(what);
        clearLog();
        expectAssert("res");
        SimInfo options;
        SIMINFO_load(writeFile("sim.txt", std::regex_replace(FILE_TEXT, std::regex(line), with)), &options);
        EXPECT_THAT(log(), testing::HasSubstr(std::string("expected ") + missing));
    }
    SimInfo options;
    EXPECT_EXIT(SIMINFO_load("nowhere.txt", &options), testing::ExitedWithCode(DEBUG_EXIT_CODE), "File does not exist");
}

}  // namespace
