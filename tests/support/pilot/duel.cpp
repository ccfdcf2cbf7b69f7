// Somebody who holds a pad for the first time against one man who shoots: how soon does he hit?
//
//     HANDS=pad PLAN=duel build/game/pilot windowed yes level places/test
//
// He looks, pushes the stick a little, half or wholly for as long as he thinks it needs, sees a moment later where that has
// led him, and fires when he thinks he is on him.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include <drive.h>

#include "base/maths/angles.h"
#include "base/maths/random.h"
#include "cameras/camera.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "player/player.h"
#include "program/state.h"
#include "tests/support/pilot/pilot.h"
#include "weapons/arsenal.h"

using namespace PILOT;

namespace {

constexpr float FRAME = 1 / 60.0f, REACTION = 0.3f;

/// One axis of the right stick. He knows from his last push how fast each third of it turns.
class CLUMSY_THUMB
{
public:
    explicit CLUMSY_THUMB(const char* axis) : m_axis(axis) {}
    bool IsPushing() const { return m_left > 0; }
    void Begin(float degrees)
    {
        m_step = std::abs(degrees) > 30 ? 2 : std::abs(degrees) > 8 ? 1 : 0;
        m_sign = degrees > 0 ? 1.0f : -1.0f;
        m_from = degrees;
        m_seconds = m_left = std::clamp(std::abs(degrees) / m_pace[m_step] * RAND_getFloat(0.75f, 1.25f), 0.05f, 1.0f);
    }
    void Push()
    {
        if (m_left <= 0)
            return;
        DRIVE_send(("pad " + std::string(m_axis) + " " + std::to_string(m_sign * PUSHES[m_step])).c_str());
        m_left -= FRAME;
    }
    void Learn(float degreesLeft)
    {
        if (m_seconds > 0)
            m_pace[m_step] = std::clamp((m_pace[m_step] + (m_from - degreesLeft) * m_sign / m_seconds) / 2, 5.0f, 250.0f);
        m_seconds = 0;
    }

private:
    static constexpr float PUSHES[] = {0.35f, 0.6f, 1};

    const char* m_axis;
    float m_pace[3] = {20, 60, 130};
    float m_left = 0, m_seconds = 0, m_sign = 1, m_from = 0;
    int m_step = 0;
};

struct SCORE { float firstHit = 0, down = 0, harm = 0; int shots = 0, hits = 0, fights = 0; };

void fight(float distance, float side, SCORE& score)
{
    constexpr float LONGEST = 8, CHEST = 0.35f, WIDTH = 0.25f, HEIGHT = 0.4f, SHOT_EVERY = 0.35f, PROTECTED = 5.2f;
    constexpr VEC3 PLACE = {-3, -20, 1};
    PLAYER& player = *MAIN_getPlayer();
    player.SetPosition(PLACE, 180 + side);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180 + side);
    player.health.SetHealth(100);
    Wait(PROTECTED);
    char lines[300];
    std::snprintf(lines, sizeof lines, "[npc duel]\nmodel = guard\npos = %g %g 0\nrot = 0\nvisible = on\nalways_on = on\ntake_damage = on\n"
                  "weapon = Beretta\nsettings = c_idle.ini\nlogic = d_docks.ini\nstate = state_attack\n", PLACE.x, PLACE.y + distance);
    NPC_INIT::CreateFromIni(lines);
    static CLUMSY_THUMB x("rightx"), y("righty");
    float seconds = 0, sinceShot = 0, sinceLook = 0, first = 0;
    int hits = 0;
    float health = NPC::Find("duel"_name)->health;
    for (; seconds < LONGEST && IsSomebody("duel"); seconds += FRAME) {
        const NPC& man = *NPC::Find("duel"_name);
        const VEC3 chest = man.GetPosition() + VEC3{0, 0, CHEST};
        const TURN left = FindTurn(chest);
        const float width = std::atan2(WIDTH, distance) * TO_DEGREES, height = std::atan2(HEIGHT, distance) * TO_DEGREES;
        sinceShot += FRAME;
        sinceLook = x.IsPushing() || y.IsPushing() ? 0 : sinceLook + FRAME;
        if (sinceLook > REACTION) {
            x.Learn(left.heading);
            y.Learn(-left.pitch);
            if (std::abs(left.heading) > width)
                x.Begin(left.heading);
            if (std::abs(left.pitch) > height)
                y.Begin(-left.pitch);
            sinceLook = 0;
            if (!x.IsPushing() && !y.IsPushing() && sinceShot > SHOT_EVERY) {
                Tap("mouse left", 3 * FRAME);
                seconds += 5 * FRAME;
                ++score.shots;
                sinceShot = 0;
            }
        }
        if (!IsSomebody("duel"))
            break;
        x.Push();
        y.Push();
        if (man.health < health) {
            ++hits;
            health = man.health;
            first = first > 0 ? first : seconds;
        }
        Wait(FRAME);
    }
    hits += !IsSomebody("duel");
    first = first > 0 || IsSomebody("duel") ? first : seconds;
    if (GetNumber("TALK", 0) > 0)
        std::fprintf(stderr, "side %.0f: first %.1f, over %.1f, hits %d, health %.0f\n", side, first, seconds, hits, player.health.GetHealth());
    score.hits += hits;
    score.firstHit += first > 0 ? first : seconds;
    score.down += seconds;
    score.harm += 100 - player.health.GetHealth();
    ++score.fights;
    if (IsSomebody("duel"))
        NPC::Find("duel"_name)->Delete();
    Wait(1);
}

const PLAN duel("duel", [] {
    WaitForControl();
    const int fights = static_cast<int>(GetNumber("FIGHTS", 10));
    for (const float distance : {3.0f, 6.0f, 12.0f}) {
        if (const float only = GetNumber("AWAY", 0); only > 0 && only != distance)
            continue;
        SCORE score;
        for (int i = 0; i < fights; ++i)
            fight(distance, i % 2 ? 35.0f : -35.0f, score);
        const auto n = static_cast<float>(score.fights);
        std::fprintf(stderr, "DUEL at %.0f m: %d of %d shots hit; first after %.1f s, down after %.1f s, harm %.0f\n",
                     distance, score.hits, score.shots, score.firstHit / n, score.down / n, score.harm / n);
    }
});

}  // namespace
