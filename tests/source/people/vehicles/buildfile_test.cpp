#include "tests/support/platform_test.h"
#include "vehicles/buildfile.h"

using BuildFileTest = PlatformTest;

TEST_F(BuildFileTest, ReadsWhatTheVehicleUses)
{
    constexpr CVehicle::MEASURES MEASURED = {.track = 1.5f, .wheelbase = 2.5f};
    const struct {
        const char* text;
        bool isHelicopter;
        float topSpeed, wheelbase, radius;
    } cases[] = {
        {"[buildinfo]\nMAX_FORWARD_SPEED = 30\nspanx = 3\nfront_wheel_radius = 0.4\n", false, 30, 3, 0.4f},
        {"[BuildInfo]\ndescription = Helicopter\nspanx = 0\n", true, 0, 2.5f, 0.25f},
        {"max_forward_speed = 30\n[other]\nmax_forward_speed = 30\n", false, 0, 2.5f, 0.25f},
        {"[buildinfo]\nmax_forward_speed = 30 40\nno_such_word = 1\n", false, 0, 2.5f, 0.25f},
    };
    for (const auto& [text, isHelicopter, topSpeed, wheelbase, radius] : cases) {
        CVehicle vehicle;
        vehicle.Build(writeFile("vehicle.ini", text), MEASURED);
        EXPECT_EQ(vehicle.isHelicopter, isHelicopter) << text;
        EXPECT_EQ(vehicle.topSpeed, topSpeed) << text;
        EXPECT_EQ(vehicle.wheelbase, wheelbase) << text;
        EXPECT_EQ(vehicle.frontRadius, radius) << text;
        EXPECT_EQ(vehicle.track, 1.5f) << text;
    }
}

TEST_F(BuildFileTest, AMissingFileGivesACarThatStands)
{
    CVehicle vehicle;
    vehicle.Build("no/such.ini", {.track = 1, .wheelbase = 2});
    EXPECT_EQ(vehicle.speedFactor, 0);
    EXPECT_GT(vehicle.frontRadius, 0) << "wheels divide by it";
    EXPECT_THAT(log(), testing::HasSubstr("there is no 'no/such.ini'"));
}

TEST_F(BuildFileTest, CutsLongNames)
{
    CVehicle vehicle;
    vehicle.Build(writeFile("vehicle.ini", "[buildinfo]\nengine_loop = " + std::string(100, 'x') + "\n"), {});
    EXPECT_EQ(std::string(vehicle.sounds[2]), std::string(VEHICLE_BUILD::NAME_SIZE - 1, 'x'));
    EXPECT_STREQ(vehicle.sounds[3], "");
}
