/// velomat_scenes prints how bodies move in five small scenes, and what a step costs beside other libraries.
/// With a folder as its argument it also draws the scenes there.
#include "base/maths/angles.h"
#include "scenes.h"
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>

namespace {

// Measures how far the solver has let the joints come apart: the distance between the anchor as
// seen from either side, at the worst joint. It is 0 for a scene without joints.
float LargestGap(const SCENE& scene, const WORLD& world)
{
    float largest = 0;
    for (const SCENE_JOINT& joint : scene.joints) {
        const CVector3 gap = AnchorOf(scene, world, joint, false) - AnchorOf(scene, world, joint, true);
        largest = std::max(largest, VEC3_length(&gap));
    }
    return largest;
}

void PrintStack(const SCENE& scene, const WORLD& world)
{
    std::printf("z");
    for (size_t i = 0; i < scene.bodies.size(); i++)
        std::printf(" %.4f", world.GetPose(int(i)).position.z);
}

void PrintChain(const SCENE& scene, const WORLD& world)
{
    // Needs at least one body. The end is taken 0.125 m from the last body's centre along its
    // first axis.
    const POSE last = world.GetPose(int(scene.bodies.size()) - 1);
    const CVector3 end = last.position + last.axes.row[0] * 0.125f;
    std::printf("free end x %.4f z %.4f, largest gap %.5f m", end.x, end.z, LargestGap(scene, world));
}

void PrintFlap(const SCENE&, const WORLD& world)
{
    // A level first axis (1, 0, 0) gives 0 degrees, and one pointing straight down (0, 0, -1)
    // gives 90.
    const CVector3 along = world.GetPose(0).axes.row[0];
    std::printf("fallen %.3f degrees", std::atan2(-along.z, along.x) * TO_DEGREES);
}

void PrintSlope(const SCENE& scene, const WORLD& world)
{
    const float angle = scene.slope * TO_RADIANS;
    // A unit vector, so the dot products are metres and metres per second along the slope. The
    // distance counts from the origin. At 30 degrees it is (0.866, 0, -0.5).
    const CVector3 downhill = {std::cos(angle), 0, -std::sin(angle)};
    const POSE pose = world.GetPose(0);
    std::printf("%g degrees: downhill %.4f m at %.4f m/s", scene.slope, dot(pose.position, downhill),
                dot(pose.velocity, downhill));
}

void PrintRagdoll(const SCENE& scene, const WORLD& world)
{
    float mass = 0;
    CVector3 way = {};
    for (size_t i = 0; i < scene.bodies.size(); i++) {
        mass += scene.bodies[i].mass;
        // Each displacement is weighted by its mass and the sum divided by the total below. A fall
        // of 2 m with 1 kg and of 1 m with 3 kg gives 5 / 4 = 1.25 m.
        way += (world.GetPose(int(i)).position - scene.bodies[i].position) * scene.bodies[i].mass;
    }
    std::printf("centre of mass fallen %.4f m, drifted %.5f m, torso's spin %.4f rad/s, largest gap %.5f m",
                -way.z / mass, std::hypot(way.x, way.y) / mass, world.GetPose(0).spin.z, LargestGap(scene, world));
}

const struct {
    SCENE scene;
    // Must be in ascending order and not empty, because ShowValues stops at the last entry.
    std::vector<int> steps;
    void (*print)(const SCENE& scene, const WORLD& world);
} s_shows[] = {
    {MakeStacks(1), {200, 500}, PrintStack}, {MakeChain(), {25, 50, 100}, PrintChain},
    {MakeFlap(), {25, 45, 100}, PrintFlap},  {MakeSlope(30), {100}, PrintSlope},
    {MakeSlope(35), {100}, PrintSlope},      {MakeRagdoll(), {50, 100}, PrintRagdoll},
};

// The first entry is the one the others are compared with, and its output opens each line or
// block, so its maker has to return a world. The others may return null and are then left out.
const struct {
    const char* name;
    std::unique_ptr<WORLD> (*make)(const SCENE& scene);
} s_libraries[] = {{"velomat", MakeVelomatWorld}, {"Bullet", MakeBulletWorld}, {"ODE", MakeOdeWorld}};

/// The median of 1000 steps after 100 to warm up, in microseconds.
double MeasureStep(WORLD& world)
{
    using CLOCK = std::chrono::steady_clock;
    std::vector<double> times;
    for (int i = 0; i < 1100; i++) {
        const CLOCK::time_point start = CLOCK::now();
        world.Step();
        times.push_back(std::chrono::duration<double, std::micro>(CLOCK::now() - start).count());
    }
    // The world keeps moving throughout, so the steps that count are the 101st to the 1100th.
    times.erase(times.begin(), times.begin() + 100);
    // Puts the 501st smallest time at index 500 without sorting the rest. A few steps delayed by
    // the system hardly move this value, as they would a mean.
    std::ranges::nth_element(times, times.begin() + 500);
    return times[500];
}

void ShowValues()
{
    for (const auto& [scene, steps, print] : s_shows) {
        // Null worlds stay in the list, so that index i still matches s_libraries.
        std::vector<std::unique_ptr<WORLD>> worlds;
        for (const auto& library : s_libraries)
            worlds.push_back(library.make(scene));
        for (int step = 1; step <= steps.back(); step++) {
            // The worlds advance together and are printed only at the listed steps, so results
            // that stand under one heading belong to the same moment.
            const bool isShown = std::ranges::find(steps, step) != steps.end();
            for (size_t i = 0; i < worlds.size(); i++) {
                if (!worlds[i])
                    continue;
                worlds[i]->Step();
                if (!isShown)
                    continue;
                if (i == 0)
                    std::printf("scene %s step %d: ", scene.name.c_str(), step);
                else
                    std::printf("    %s: ", s_libraries[i].name);
                print(scene, *worlds[i]);
                std::printf("\n");
            }
        }
    }
}

void ShowCosts()
{
    for (const SCENE& scene :
         {MakeStacks(1), MakeChain(), MakeFlap(), MakeSlope(30), MakeRagdoll(), MakeStacks(5), MakeStacks(20)})
    {
        // Zero means that nothing has been measured yet for this scene. The first time is stored
        // inside the printf arguments, and later ones are shown as a ratio to it: 10 us against 20
        // us prints 0.50, so below 1 means the first library is faster.
        double ours = 0;
        for (const auto& [name, make] : s_libraries) {
            // Each library starts from a fresh world, which is freed before the next one is made.
            const std::unique_ptr<WORLD> world = make(scene);
            if (!world)
                continue;
            const double time = MeasureStep(*world);
            if (ours == 0)
                std::printf("%s: %s %.1f us a step", scene.name.c_str(), name, ours = time);
            else
                std::printf(" = %.2f x %s (%.1f us)", ours / time, name, time);
        }
        std::printf("\n");
    }
}

}  // namespace

int main(int argumentCount, char** arguments)
{
    ShowValues();
    ShowCosts();
    if (argumentCount > 1)
        DrawScenes(arguments[1]);
}
