// Events that are done at once: switches of the game and of the player.
#include <type_traits>

#include "cutscenes/events.h"
#include "frontend/leveltable.h"
#include "interface/screens.h"
#include "player/game.h"
#include "player/player.h"
#include "session/state.h"
#include "sounds/gameaudio.h"
#include "weapons/arsenal.h"

namespace {

/// RUN takes the player or nothing. Scenes often have commands at time 0, where they are due twice.
template<auto RUN>
class COMMAND : public CutSceneEventCommand
{
public:
    explicit COMMAND(const CUT_SCENE_LINE&) {}
    void Update(CutScene&, bool isDue, float) override
    {
        if (!isDue || m_isDone)
            return;
        PLAYER* const player = MAIN_getPlayer();
        DEBUG_printf(" %s%s\n", name, player ? ": Player exists" : "");
        if constexpr (std::is_invocable_v<decltype(RUN)>)
            RUN();
        else if (player)
            RUN(*player);
    }
};

template<auto RUN>
constexpr auto command = CutSceneEvent_make<COMMAND<RUN>>;

void kill(PLAYER& player, bool fatal)
{
    if (player.IsDead())
        return;
    player.health.SetHealth(0);
    player.Die(fatal);
}

void holster(PLAYER& player)
{
    player.StowWeapons();
}

void resume(PLAYER& player)
{
    if (!FE::IsLevelInBackground())
        player.ResumeControl();
}

void endGame()
{
    MAIN_getGame()->RequestLeave();
    MAIN_requestLevelExit();
}

/// Waits for keys. No scene may play it any more.
template<const char* MESSAGE>
class CONTROL_WAIT : public CutSceneEventCommand
{
public:
    explicit CONTROL_WAIT(CUT_SCENE_LINE& line)
    {
        duration = 1;
        const uint32_t perControl = line.GetName(0) == "combo"_name ? 1 : 2;
        const int32_t count = line.GetInt(1);
        if (count > 0 && !line.Has(1 + static_cast<uint32_t>(count) * perControl))
            line.Refuse(SCRIPT_LINE::WRONG_FORM, "fewer controls than it says");
    }
    void Update(CutScene&, bool isDue, float) override
    {
        if (isDue && !std::exchange(m_isTold, true))
            DEBUG_printf("CUTSCENE: %s: %s", name, MESSAGE);
    }

private:
    bool m_isTold = false;
};
constexpr char NOT_SUPPORTED[] = "NO LONGER SUPPORTED!\n", BINNED[] = "THIS IS BEING BINNED!\n";

constexpr CUT_SCENE_EVENT_KIND COMMANDS[] = {
    {"GamePause",           0, command<[] { MAIN_setPaused(true); }>},
    {"GameResume",          0, command<[] { MAIN_setPaused(false); }>},
    {"GameResumeByButtons", 2, CutSceneEvent_make<CONTROL_WAIT<NOT_SUPPORTED>>},
    {"WaitForButtons",      2, CutSceneEvent_make<CONTROL_WAIT<BINNED>>},
    {"StopAllSounds",       0, command<[] { AUDIO_silence(); }>},
    {"GameOver",            0, command<endGame>},
    {"HolsterWeapons",      0, command<holster>},
    {"PlayerPause",         0, command<[](PLAYER& player) { player.HoldForScript(); }>},
    {"PlayerResume",        0, command<resume>},
    {"PlayerDisableCombat", 0, command<[](PLAYER& player) { player.DisableCombat(); }>},
    {"PlayerAllowCombat",   0, command<[](PLAYER& player) { player.ResumeControl(); }>},
    {"PlayerMortal",        0, command<[](PLAYER& player) { player.SetImmortal(false); }>},
    {"PlayerImmortal",      0, command<[](PLAYER& player) { player.SetImmortal(true); }>},
    {"PlayerInfiniteAmmo",  0, command<[](PLAYER& player) { player.SetInfiniteAmmo(true); }>},
    {"PlayerFiniteAmmo",    0, command<[](PLAYER& player) { player.SetInfiniteAmmo(false); }>},
    {"PlayerCover",         0, command<[](PLAYER& player) { player.EnterCover(); }>},
    {"PlayerCollisionOn",   0, command<[](PLAYER& player) { player.SetCollisionEnabled(true); }>},
    {"PlayerCollisionOff",  0, command<[](PLAYER& player) { player.SetCollisionEnabled(false); }>},
    {"KillPlayer",          0, command<[](PLAYER& player) { kill(player, true); }>},
    {"SectionReset",        0, command<[](PLAYER& player) { kill(player, false); }>},
    {"playergunsreadyon",   0, command<[] {}>},
    {"playergunsreadyoff",  0, command<[] {}>},
};

}  // namespace

std::span<const CUT_SCENE_EVENT_KIND> CutSceneEvent_getCommands()
{
    return COMMANDS;
}
