// The menu of a paused game.
#include "controls/control.h"
#include "frontend/controllers.h"
#include "frontend/leveltable.h"
#include "frontend/savegames.h"
#include "interface/layout.h"
#include "interface/objectnames.h"
#include "interface/overlay.h"
#include "interface/screens.h"
#include "player/player.h"
#include "program/game.h"
#include "program/state.h"
#include "sounds/gameaudio.h"
#include "text/language.h"

namespace {

constexpr int32_t GO_ON_FROM_LAMP = 703;

// The rows carry these as their values and Update switches on them, so the order on the screen is
// free: LAST_LAMP, 4, stands above RESTART, 3.
enum PAUSE_ROW : int32_t { RESUME = 1, PROFILES = 2, RESTART = 3, LAST_LAMP = 4, OPTIONS = 5, LEAVE = 6 };

constinit UI_MENU::DESC s_rows[] = {
    {.object = UI_findName("PAUSE", "resumegame"), .value = RESUME, .isHighlighted = true},
    {.object = UI_findName("PAUSE", "SaveGame"), .value = PROFILES},
    {.object = UI_findName("PAUSE", "lastlamp"), .value = LAST_LAMP},
    {.object = UI_findName("PAUSE", "restartgame"), .value = RESTART},
    {.object = UI_findName("PAUSE", "Options"), .value = OPTIONS},
    {.object = UI_findName("PAUSE", "quit"), .value = LEAVE},
};

// ---- Questions ------------------------------------------------------------------------------------------------------

bool isOpen(OVERLAY::ANSWER answer)
{
    // What the callbacks return: true keeps the question on the screen. The first and second
    // answers close it; anything else, such as the third, does not.
    return answer != OVERLAY::First && answer != OVERLAY::Second;
}

/// As after his death.
bool answerLastLamp(OVERLAY& overlay)
{
    const OVERLAY::ANSWER answer = overlay.GetAnswer();
    if (answer == OVERLAY::First) {
        MAIN_setPaused(false);
        MAIN_getGame()->ReturnToCheckpoint();
    }
    return isOpen(answer);
}

// Only the first answer acts: the game goes on, the player's save is reset and the level is
// requested again. The second just closes the question, and the game stays paused.
bool answerRestart(OVERLAY& overlay)
{
    const OVERLAY::ANSWER answer = overlay.GetAnswer();
    if (answer == OVERLAY::First) {
        MAIN_setPaused(false);
        MAIN_getGame()->ResetPlayerSave();
        LEVEL::RequestChange(1, LEVEL_NORMAL);
    }
    return isOpen(answer);
}

/// Nothing is lost by leaving.
void tellSaved(OVERLAY& overlay)
{
    constexpr int32_t SAVED = 704;
    overlay.SetLine(0, LANGUAGE_getString(SAVED));
    overlay.SetLine(1, LANGUAGE_getString(GO_ON_FROM_LAMP));
    // Moves the suggestion away from saving, which askLeave had suggested and which is done now.
    overlay.Suggest(OVERLAY::First);
}

/// Saving leaves the question open. Who has no slot yet chooses one.
bool answerLeave(OVERLAY& overlay)
{
    constexpr int32_t NOT_SAVED = 701;
    const OVERLAY::ANSWER answer = overlay.GetAnswer();
    if (answer == OVERLAY::Third && !FE_Profile::HasSlot()) {
        // Returning false closes the question, so it does not stay over the screen on which a slot
        // is chosen. The player must ask to leave again afterwards.
        UIManager::FindUI("gameui"_name)->PushScreen(UI_SCREEN_PROFILE);
        return false;
    }
    // Either outcome shows in the question itself, which stays open. A failure replaces only the
    // first line and leaves the suggestion as it was.
    if (answer == OVERLAY::Third)
        FE_Profile::AutoSave() ? tellSaved(overlay) : overlay.SetLine(0, LANGUAGE_getString(NOT_SAVED));
    if (answer == OVERLAY::First) {
        // Set while the game is still paused, so that it already knows where to go when it runs
        // on.
        MAIN_setExitState(MAIN_TO_FRONT_END);
        MAIN_setPaused(false);
    }
    return isOpen(answer);
}

/// "Accept" shall do no harm, so that another answer is suggested than the first one.
OVERLAY& ask(OVERLAY::CALLBACK answer, int32_t options, OVERLAY::ANSWER suggestion)
{
    constexpr int32_t QUESTION[] = {20, 144};
    // Not kept or deleted here. The caller gets a reference only to change lines or the suggestion
    // right after it is made.
    auto* overlay = new OVERLAY(answer);
    for (const int32_t line : {0, 1})
        overlay->SetLine(line, LANGUAGE_getString(QUESTION[line]));
    overlay->SetOptions(LANGUAGE_getString(options));
    overlay->Suggest(suggestion);
    return *overlay;
}

void askLastLamp()
{
    constexpr int32_t RETURN_CANCEL = 502;
    // Replaces the second line of the common question, so it has to follow ask.
    ask(answerLastLamp, RETURN_CANCEL, OVERLAY::First).SetLine(1, LANGUAGE_getString(GO_ON_FROM_LAMP));
}

void askLeave()
{
    constexpr int32_t LEAVE_STAY_SAVE = 500;
    OVERLAY& overlay = ask(answerLeave, LEAVE_STAY_SAVE, OVERLAY::Third);
    // After ask, since it overwrites both lines and the suggestion. With everything saved, leaving
    // is suggested instead of saving.
    if (FE_Profile::IsSaved())
        tellSaved(overlay);
}

// ---- The screen -----------------------------------------------------------------------------------------------------

class PAUSE_SCREEN : public FE_MENU_SCREEN
{
public:
    PAUSE_SCREEN(UI& ui, UI_LAYFILE& layout) : FE_MENU_SCREEN(ui, layout, s_rows) {}
    void HandleEvent(UI_EVENT event) override;
    void Update(float seconds) override;

private:
    static void Resume();
};

// Only Enter starts the menu afresh; after another event the current row stays. The level's name,
// time and number are filled in at every event.
void PAUSE_SCREEN::HandleEvent(UI_EVENT event)
{
    AUDIO_stopAllEffects();
    if (event == UI_EVENT::Enter)
        EnterMenu();
    const FE::LevelDetails* level = FE::GetCurrentLevel();
    // Without a known level the texts stay as they are.
    if (!level)
        return;
    if (auto* name = m_layout.Find<UI_TEXT>(UI_findName("PAUSE", "levelname")))
        name->SetTextId(level->nameText);
    if (auto* time = m_layout.Find<UI_TEXT>(UI_findName("PAUSE", "leveldate")))
        time->SetTextId(level->timeText);
    if (auto* number = m_layout.Find<UI_TEXT>(UI_findName("PAUSE", "levelnum")))
        number->arguments[0] = level->mission;
}

void PAUSE_SCREEN::Update(float seconds)
{
    constexpr int32_t RESTART_CANCEL = 501;
    m_menu.Update(seconds);
    if (seconds <= 0)
        return;
    // Repeated on each update with time, so that an effect started during the pause is silenced
    // too.
    AUDIO_stopAllEffects();
    // The pause button closes the menu as well as opening it. This is asked before the rows, so
    // going back wins over accepting in the same frame.
    if (IsBackPressed() || CONTROL_readActionAny(CONTROL_ACTION::PAUSE, CONTROL_PRESSED))
        return Resume();
    if (!m_menu.IsAccepted() || !m_menu.GetCurrent())
        return;
    switch (m_menu.GetCurrent()->value) {
    case RESUME:
        return Resume();
    case PROFILES:
        return m_ui.PushScreen(UI_SCREEN_PROFILE);
    case LAST_LAMP:
        return askLastLamp();
    case RESTART:
        // Suggests the second answer, so that a hasty press does not restart the level.
        ask(answerRestart, RESTART_CANCEL, OVERLAY::Second);
        return;
    case OPTIONS:
        return m_ui.PushScreen(UI_SCREEN_OPTIONS);
    case LEAVE:
        return askLeave();
    }
}

void PAUSE_SCREEN::Resume()
{
    // Presses and the player's actions are cleared before the game goes on, so that the press
    // which closed the menu does not also act in the game. There may be no player.
    CONTROL_forgetPresses();
    if (PLAYER* player = MAIN_getPlayer())
        player->ClearActionState();
    MAIN_setPaused(false);
}

}  // namespace

std::unique_ptr<UI_SCREEN_CONTROLLER> FE_makePause(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<PAUSE_SCREEN>(ui, layout);
}
