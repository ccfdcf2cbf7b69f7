// Somebody who holds a pad for the first time against one man who shoots: how soon does he hit?
//
//     HANDS=pad PLAN=duel build/game/pilot windowed yes keyboard no level places/test
//
// He looks, pushes the stick a little, half or wholly for as long as he thinks it needs, sees a moment later where that has
// led him, and fires when he thinks he is on him.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <utility>

#include <drive.h>

#include "base/maths/angles.h"
#include "base/maths/random.h"
#include "cameras/camera.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "player/player.h"
#include "tools/pilot/pilot.h"

using namespace PILOT;

namespace {

constexpr float REACTION = 0.3f;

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

/// The man comes when the player can be hurt, who looks so many degrees past him.
void placeBoth(float distance, float side)
{
    constexpr float PROTECTED = 5.2f;
    constexpr VEC3 PLACE = {-3, -20, 1};
    PLAYER& player = *MAIN_getPlayer();
    player.SetPosition(PLACE, 180 + side);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(180 + side);
    player.health.SetHealth(100);
    Wait(PROTECTED);
    NPC_INIT::CreateFromIni("[npc duel]\nmodel = guard\npos = " + std::to_string(PLACE.x) + " " +
                            std::to_string(PLACE.y + distance) +
                            " 0\nrot = 0\nvisible = on\nalways_on = on\ntake_damage = on\nweapon = Beretta\n"
                            "settings = c_idle.ini\nlogic = d_docks.ini\nstate = state_attack\n");
}

class DUEL
{
public:
    explicit DUEL(float distance)
        : m_width(std::atan2(WIDTH, distance) * TO_DEGREES), m_height(std::atan2(HEIGHT, distance) * TO_DEGREES) {}
    void Fight(SCORE& score);

private:
    static constexpr float WIDTH = 0.25f, HEIGHT = 0.4f;

    void Aim(const TURN& left);
    void Fire();

    const float m_width, m_height;  ///< Of the man, in degrees.
    float m_seconds = 0, m_sinceShot = 0, m_sinceLook = 0;
    int m_shots = 0;
    static inline CLUMSY_THUMB s_x{"rightx"}, s_y{"righty"};  ///< They learn from fight to fight.
};

/// Once his thumb rests he looks where that has led him.
void DUEL::Aim(const TURN& left)
{
    constexpr float SHOT_EVERY = 0.35f;
    m_sinceShot += FRAME;
    m_sinceLook = s_x.IsPushing() || s_y.IsPushing() ? 0 : m_sinceLook + FRAME;
    if (m_sinceLook <= REACTION)
        return;
    m_sinceLook = 0;
    s_x.Learn(left.heading);
    s_y.Learn(-left.pitch);
    if (std::abs(left.heading) > m_width)
        s_x.Begin(left.heading);
    if (std::abs(left.pitch) > m_height)
        s_y.Begin(-left.pitch);
    if (!s_x.IsPushing() && !s_y.IsPushing() && m_sinceShot > SHOT_EVERY)
        Fire();
}

void DUEL::Fire()
{
    constexpr int FRAMES = 3, WHOLE = 5;  // down; with what the game needs to see it
    Tap("mouse left", FRAMES * FRAME);
    m_seconds += WHOLE * FRAME;
    m_sinceShot = 0;
    ++m_shots;
}

void DUEL::Fight(SCORE& score)
{
    constexpr float LONGEST = 8, CHEST = 0.35f;
    const auto getHealth = [] { return IsSomebody("duel") ? NPC::Find("duel"_name)->health : 0; };
    float firstHit = 0;
    int hits = 0;
    for (float health = getHealth(); m_seconds < LONGEST && health > 0 && !HasDied(); m_seconds += FRAME) {
        Aim(FindTurn(NPC::Find("duel"_name)->GetPosition() + VEC3{0, 0, CHEST}));
        s_x.Push();
        s_y.Push();
        Wait(FRAME);
        if (getHealth() < std::exchange(health, getHealth()) && ++hits == 1)
            firstHit = m_seconds;
    }
    score.shots += m_shots;
    score.hits += hits;
    score.firstHit += hits ? firstHit : m_seconds;
    score.down += m_seconds;
    score.harm += HasDied() ? 100 : 100 - MAIN_getPlayer()->health.GetHealth();
    ++score.fights;
}

void fight(float distance, float side, SCORE& score)
{
    placeBoth(distance, side);
    DUEL(distance).Fight(score);
    if (IsSomebody("duel"))
        NPC::Find("duel"_name)->Delete();
    Wait(1);
    if (HasDied())
        WaitForControl();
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
