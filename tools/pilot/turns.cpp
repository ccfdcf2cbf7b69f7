// The game by turns: it stands still until somebody says what he does next, and shows him what came of it. tools/turns
// starts it. Each line is a turn, with commas between its orders:
//
//     key w down, 30, turn 200 0, 12, key w up, film 4 10
//
// A number is frames to wait. "turn" moves the mouse as a hand does, here to the right; "film" takes as many pictures, with
// that many frames between them. "type" is a line for the console; "section" begins at the level's checkpoint of that
// number; "look" turns the view to a heading. All else is an event of platform/include/drive.h.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include <drive.h>

#include "cameras/camera.h"
#include "levels/level.h"
#include "player/game.h"
#include "session/state.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

void turnView(int x, int y)
{
    constexpr int FASTEST = 50;
    const int frames = std::max(std::abs(x), std::abs(y)) / FASTEST + 1;
    for (int i = 0; i < frames; ++i) {
        MoveMouse(x * (i + 1) / frames - x * i / frames, y * (i + 1) / frames - y * i / frames);
        Wait(FRAME);
    }
}

void film(int pictures, int frames)
{
    const int drawn = std::clamp(frames, 4, SHADOWS_COME);
    for (int i = 0; i < pictures; ++i) {
        Wait(static_cast<float>(frames - drawn) * FRAME);
        Picture("turn", drawn);
    }
}

void beginAt(int section)
{
    WaitForControl();
    MAIN_getGame()->ResetPlayerSave();  // else he comes back at his last checkpoint
    LEVEL::RequestChange(section, LEVEL_RESTART);
    Wait(1);  // the old one is still open
    WaitForControl();
}

void follow(const std::string& order)
{
    int x = 0, y = 0;
    char rest;
    if (std::sscanf(order.c_str(), " turn %d %d", &x, &y) == 2)
        turnView(x, y);
    else if (std::sscanf(order.c_str(), " film %d %d", &x, &y) == 2)
        film(x, y);
    else if (std::sscanf(order.c_str(), " look %d", &x) == 1)
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(static_cast<float>(x));
    else if (std::sscanf(order.c_str(), " section %d", &x) == 1)
        beginAt(x);
    else if (const size_t command = order.find("type "); command != std::string::npos)
        Type(order.substr(command + 5));
    else if (std::sscanf(order.c_str(), " %d %c", &x, &rest) == 1)
        Wait(static_cast<float>(x) * FRAME);
    else
        DRIVE_send(order.c_str());
}

const PLAN turns("turns", [] {
    char line[40960];
    std::FILE* const orders = std::fopen(std::getenv("ORDERS"), "r+");  // a pipe that nobody closes
    while (orders && std::fgets(line, sizeof line, orders)) {
        std::istringstream turn(line);
        for (std::string order; std::getline(turn, order, ',');)
            follow(order);
        std::fprintf(stderr, "PILOT: your turn\n");
    }
});

}  // namespace
