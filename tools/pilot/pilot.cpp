#include "tools/pilot/pilot.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <ucontext.h>
#include <vector>
#include <windows.h>

#include <drive.h>

#include "base/maths/random.h"
#include "cameras/camera.h"
#include "cutscenes/cutscene.h"
#include "fullscreen/movieplayer.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "levels/level.h"
#include "npcs/ai/state.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "sections/section.h"
#include "world/cell.h"

using PILOT::FRAME;

namespace {

struct NAMED_PLAN { const char* name; void (*steps)(); };

std::vector<NAMED_PLAN>& getPlans()
{
    static std::vector<NAMED_PLAN> plans;
    return plans;
}

/// The plan runs on a stack of its own, so that it can wait in the middle of a line while the game goes on.
struct FLOW {
    static constexpr size_t STACK = 1 << 20;
    ucontext_t game, plan;
    bool hasStarted, hasEnded;
    alignas(16) char stack[STACK];
};
FLOW s_flow;

/// With DIARY set: once a second, what everybody does.
void writeDiary()
{
    static int frame = 0;
    const PLAYER* const player = MAIN_getPlayer();
    ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
    if (!player || !people || !std::getenv("DIARY") || ++frame % 60 != 0)
        return;
    const VEC3 place = player->GetPosition();
    const GunWeapon* const gun = MAIN_getPlayer()->GetArsenal()->GetCurrentGun(Arsenal::RIGHT);
    std::fprintf(stderr, "DIARY %d: he at %.1f %.1f, section %d, health %.0f, mode %d, rounds %d + %d;", frame / 60,
                 place.x, place.y, PILOT::GetSection(), player->health.GetHealth(), static_cast<int>(player->GetMode()),
                 gun ? gun->RoundsRemaining : 0, gun ? gun->ClipsRemaining : 0);
    LINKEDLIST<ENTITY>::PASS pass(people->GetEntities());
    while (ENTITY* const entity = pass.Next()) {
        const NPC& npc = static_cast<NPC&>(*entity);
        const VEC3 his = npc.GetPosition();
        if (npc.IsActive() && !npc.IsDead())
            std::fprintf(stderr, " %s %.1f %.1f %s %.0f;", npc.GetName(), his.x, his.y,
                         AI_STATE::GetStateName(npc.brain.GetStateId()), npc.health);
    }
    std::fprintf(stderr, "\n");
}

bool s_hasDied;  ///< Since he last stood at a lamp.

void send(const std::string& event)
{
    DRIVE_send(event.c_str());
}

void waitFrame()
{
    writeDiary();
    PILOT::FindMissing();
    s_hasDied |= MAIN_getPlayer() && MAIN_getPlayer()->IsDead();
    swapcontext(&s_flow.plan, &s_flow.game);
    if (PILOT::HasPad())  // a mouse stops by itself
        for (const char* axis : {"pad rightx 0", "pad righty 0"})
            send(axis);
}

void runPlan()
{
    const char* const name = std::getenv("PLAN");
    const auto& plans = getPlans();
    const auto isMeant = [=](const NAMED_PLAN& row) { return name && !std::strcmp(row.name, name); };
    const auto plan = std::ranges::find_if(plans, isMeant);
    if (plan == plans.end())
        PILOT::Fail("PLAN names no plan");
    const bool sees = std::getenv("SEEING");
    send(sees ? "measure" : "blind");
    plan->steps();
    std::fprintf(stderr, "PILOT: done\n");
    PILOT::Tap("f12");
    s_flow.hasEnded = true;
    waitFrame();
}

void playFrame()
{
    if (!s_flow.hasStarted) {
        s_flow.hasStarted = true;
        getcontext(&s_flow.plan);
        s_flow.plan.uc_stack.ss_sp = s_flow.stack;
        s_flow.plan.uc_stack.ss_size = FLOW::STACK;
        makecontext(&s_flow.plan, runPlan, 0);
    }
    if (!s_flow.hasEnded && !LEVEL::IsLoading())  // another thread is busy with all that he would look at
        swapcontext(&s_flow.game, &s_flow.plan);
}

}  // namespace

PLAN::PLAN(const char* name, void (*steps)())
{
    getPlans().push_back({name, steps});
    DRIVE_setPlayer(playFrame);
}

// ---- Time -----------------------------------------------------------------------------------------------------------

void PILOT::Wait(float seconds)
{
    for (; seconds > 0; seconds -= FRAME)
        waitFrame();
}

bool PILOT::WaitUntil(const std::function<bool()>& condition, float seconds)
{
    for (; seconds > 0 && !condition(); seconds -= FRAME)
        waitFrame();
    return condition();
}

void PILOT::Expect(const std::function<bool()>& condition, float seconds, const char* what)
{
    if (!WaitUntil(condition, seconds))
        Fail(what);
}

void PILOT::Fail(const std::string& what)
{
    const VEC3 place = GetPlace();
    std::fprintf(stderr, "PILOT: not so: %s (he is at %.1f %.1f %.1f)\n", what.c_str(), place.x, place.y, place.z);
    Picture("failed");
    Wait(3 * FRAME);
    std::_Exit(3);
}

// ---- Hands ----------------------------------------------------------------------------------------------------------

namespace {

/// What a pad has in place of a key: a button, or a stick and how far it is pushed.
constexpr struct { const char* key; const char* input; const char* push; } PAD[] = {
    {"w", "lefty", "-1"},           {"a", "leftx", "-1"},          {"d", "leftx", "1"},      {"left shift", "lefty", "-0.6"},
    {"mouse left", "rightshoulder"}, {"mouse right", "leftshoulder"}, {"left ctrl", "leftstick"}, {"space", "b"},
    {"e", "a"},                     {"f", "y"},                    {"v", "y"},               {"r", "x"},
    {"g", "lefttrigger", "1"},      {"q", "righttrigger", "1"},    {"escape", "start"},      {"return", "a"},
    {"down", "dpdown"},
};

std::string getEvent(const std::string& key, bool isDown)
{
    const auto* const row = std::ranges::find_if(PAD, [&](const auto& pair) { return key == pair.key; });
    if (PILOT::HasPad() && row != std::end(PAD))
        return std::string("pad ") + row->input + " " + (row->push ? isDown ? row->push : "0" : isDown ? "down" : "up");
    return (key.starts_with("mouse ") ? key : "key " + key) + (isDown ? " down" : " up");
}

}  // namespace

bool PILOT::HasPad()
{
    static const bool HAS = std::getenv("HANDS") && !std::strcmp(std::getenv("HANDS"), "pad");
    return HAS;
}

void PILOT::MoveMouse(int x, int y)
{
    constexpr int MIDDLE = 60;  // of the smallest window
    SetCursorPos(MIDDLE, MIDDLE);
    send("mouse " + std::to_string(MIDDLE + x) + " " + std::to_string(MIDDLE + y));
}

void PILOT::Hold(const std::string& key)
{
    send(getEvent(key, true));
}

void PILOT::Release(const std::string& key)
{
    send(getEvent(key, false));
}

void PILOT::Tap(const std::string& key, float seconds)
{
    Hold(key);
    Wait(seconds);
    Release(key);
    Wait(2 * FRAME);
}

void PILOT::Type(const std::string& command)
{
    const auto press = [](const std::string& event) {  // whatever he plays with
        send(event);
        Wait(4 * FRAME);
    };
    press("key ` tap");
    for (const char letter : command)
        press(letter == ' ' ? "key space tap" : std::string("type ") + letter);
    press("key return tap");
    press("key ` tap");
}

void PILOT::Picture(const std::string& name, int frames)
{
    static std::map<std::string, int> taken;
    const char* const folder = std::getenv("PICTURES");
    const int number = ++taken[name];
    if (!folder || std::getenv("SEEING"))
        return;
    send("blind");  // he opens his eyes
    for (int i = 1; i < frames; ++i)
        waitFrame();
    send("shot " + (folder + ("/" + name)) + (number > 1 ? "_" + std::to_string(number) : "") + ".png");
    waitFrame();
    send("blind");
}

// ---- Eyes -----------------------------------------------------------------------------------------------------------

VEC3 PILOT::GetPlace()
{
    const PLAYER* const player = MAIN_getPlayer();
    return player ? player->GetPosition() : VEC3{};
}

void PILOT::WaitForControl()
{
    const auto mayWalk = [] {
        return LEVEL::IsOpen() && FMVPLAYER_isFinished() && !CutSceneManager::IsPlaying() && MAIN_getPlayer() &&
               PLAYER::IsControllable() && MAIN_getPlayer()->GetMode() != PLAYER_MODE::SCRIPTED;
    };
    s_hasDied = false;
    // An opening scene begins a moment after its level.
    for (float walking = 0; walking < 1.5f; walking = mayWalk() ? walking + FRAME : 0) {
        Expect(mayWalk, 90, "the player may walk");
        waitFrame();
    }
    static uint32_t begun = 0;  // each try has dice of its own
    if (const char* const seed = std::getenv("SEED"))
        RAND_seed(static_cast<uint32_t>(std::atoi(seed)) + begun++);
}

PILOT::TURN PILOT::FindTurn(const VEC3& point)
{
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const VEC3 way = point - camera.GetPosition(), forward = MTX_getRow(camera.GetMatrix(), 2);
    const auto degrees = [](float radians) { return radians * 180 / MATH_PI; };
    const auto pitch = [=](const VEC3& v) { return degrees(std::atan2(v.z, std::hypot(v.x, v.y))); };
    const float turn = degrees(std::atan2(forward.y, forward.x) - std::atan2(way.y, way.x));
    return {std::remainder(turn, 360.0f), pitch(way) - pitch(forward)};
}

namespace {

/// How far he pushes the stick: harder and harder while a little is left, since small pushes hardly turn the view.
class THUMB
{
public:
    std::string Push(float degrees)
    {
        constexpr float NEAR = 0.4f, LEAST = 0.15f, FULL = 30, PATIENCE = 0.006f;
        const bool isThere = std::abs(degrees) < NEAR || (degrees > 0) != m_wasRight;
        m_effort = isThere ? 0 : m_effort + PATIENCE;
        m_wasRight = degrees > 0;
        const float push = isThere ? 0 : std::min(LEAST + m_effort + std::abs(degrees) / FULL, 1.0f);
        return std::to_string(std::copysign(push, degrees));
    }

private:
    float m_effort = 0;
    bool m_wasRight = false;
};

}  // namespace

void PILOT::TurnBy(const TURN& turn)
{
    if (HasPad()) {
        static THUMB x, y;
        send("pad rightx " + x.Push(turn.heading));
        send("pad righty " + y.Push(-turn.pitch));
        return;
    }
    const auto toPixels = [](float degrees) {
        constexpr float PIXELS = 1.2f, MOST = 50;  // for a degree
        const float pixels = std::clamp(degrees * PIXELS, -MOST, MOST);
        return static_cast<int>(pixels + std::copysign(std::abs(degrees) > 0.3f ? 0.7f : 0, degrees));
    };
    const int x = toPixels(turn.heading), y = toPixels(turn.pitch);
    if (x != 0 || y != 0)
        MoveMouse(x, -y);
}

bool PILOT::HasDied()
{
    return s_hasDied;
}

int PILOT::GetSection()
{
    const CELL_SECTION* const section = LEVEL::IsOpen() ? CELL_SECTION::GetCurrent() : nullptr;
    return section ? section->GetNumber() : 0;
}

bool PILOT::LookAt(const VEC3& point, float seconds)
{
    constexpr float NEAR = 1.5f;
    for (seconds *= HasPad() ? 3 : 1; seconds > 0; seconds -= FRAME) {
        const TURN left = FindTurn(point);
        if (std::abs(left.heading) < NEAR && std::abs(left.pitch) < NEAR)
            return true;
        TurnBy(left);
        waitFrame();
    }
    return false;
}

// ---- Legs -----------------------------------------------------------------------------------------------------------

bool PILOT::TryToGo(float x, float y, float seconds, float distance)
{
    constexpr float STUCK_SECONDS = 0.7f, EYES = 0.2f, SLOWLY = 1.5f;
    VEC3 last = GetPlace();
    float still = 0;
    int tries = 0;
    bool isWalking = false;
    const auto getDistance = [=] { return std::hypot(x - GetPlace().x, y - GetPlace().y); };
    const auto isThere = [=] { return getDistance() < distance; };
    for (; seconds > 0 && MAIN_getPlayer() && !isThere() && !s_hasDied; seconds -= FRAME) {
        const TURN left = FindTurn({x, y, GetPlace().z + EYES});
        TurnBy({left.heading, left.pitch / 4});
        const bool mayWalk = std::abs(left.heading) < 25;
        if (mayWalk != isWalking)
            mayWalk ? Hold("w") : Release("w");
        isWalking = mayWalk;
        if (isWalking && getDistance() < SLOWLY)
            Hold("left shift");
        const VEC3 place = GetPlace();
        still = isWalking && VEC3_distanceSq(&last, &place) < 0.0001f ? still + FRAME : 0;
        last = place;
        if (still > STUCK_SECONDS) {  // a door, or something that he can pass
            Tap("e");
            Wait(0.5f);
            Tap(tries++ % 2 ? "a" : "d", 0.5f);
            still = 0;
        }
        waitFrame();
    }
    if (isWalking)
        Release("w");
    Release("left shift");
    return isThere();
}

void PILOT::GoTo(float x, float y)
{
    if (!TryToGo(x, y) && !s_hasDied && MAIN_getPlayer())  // he may have left the level
        Fail("he arrives at " + std::to_string(x) + " " + std::to_string(y));
}

void PILOT::TakeFromTable(const std::string& thing)
{
    constexpr float WALL = -9, WAY[][2] = {{-8, 5}, {-10, 5}, {-13, 7}};  // through the gate, and round the table
    constexpr int32_t HELD_SLOTS = 3;
    if (GetPlace().x > WALL)
        for (const auto& point : WAY)
            GoTo(point[0], point[1]);
    const HASHNAME name(("range_" + thing).c_str());
    const FURNITURE* const piece = FURNITURE::Find(name);
    if (!piece)
        return;  // there was room for it, and he took it as he passed
    const VEC3 place = piece->GetPosition();
    const HASHNAME weapon = piece->GetFurnitureModel()->nameHash;
    TryToGo(place.x, 10, 20, 0.15f);
    TryToGo(place.x, 8.35f, 8, 0.1f);
    LookAt(place);
    if (FURNITURE::Find(name))
        Tap("f");
    Wait(0.5f);
    const int32_t slot = MAIN_getPlayer()->GetArsenal()->FindSlot(weapon);
    if (slot >= 0 && slot < HELD_SLOTS)
        Tap(std::to_string(slot + 1));
    GoTo(place.x, 10);
}
