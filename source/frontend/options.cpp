// The options with sliders, and the screen on which keys are chosen.
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "base/input/pads.h"
#include "base/strings/strings.h"
#include "frontend/controllers.h"
#include "frontend/keys.h"
#include "frontend/keys_local.h"
#include "frontend/savegames.h"
#include "interface/layout.h"
#include "interface/objectnames.h"
#include "interface/screens.h"
#include "program/settings.h"
#include "program/state.h"
#include "sounds/gameaudio.h"

// ---- Sound ----------------------------------------------------------------------------------------------------------

namespace {

// Indices into s_audioRows, so both must keep the same order.
enum AUDIO_ROW { MUSIC, EFFECTS, AUDIO_BACK };
// The menu works on these rows in place, and they outlive the screen. Their numbers go from 0 to
// 1, so a step of 0.01 is one percent.
constinit UI_MENU::DESC s_audioRows[] = {
    {.object = UI_findName("AudioOptions", "music"),
     .kind = UI_MENU::Range,
     .number = 1,
     .step = 0.01f,
     .isHighlighted = true},
    {.object = UI_findName("AudioOptions", "effects"), .kind = UI_MENU::Range, .number = 1, .step = 0.01f},
    {.object = UI_findName("AudioOptions", "pc_button1")},
};

constexpr UI_MENU::SLIDER MUSIC_SLIDER = {UI_findName("AudioOptions", "musicknob"),
                                          UI_findName("AudioOptions", "musicbar"),
                                          UI_findName("AudioOptions", "musicpercent")};
constexpr UI_MENU::SLIDER EFFECTS_SLIDER = {UI_findName("AudioOptions", "effectsknob"),
                                            UI_findName("AudioOptions", "effectsbar"),
                                            UI_findName("AudioOptions", "effectspercent")};

// The settings hold percents, the rows fractions. On entering, the settings go into the rows; with
// each Update they come back and are applied, so that a change is heard while the slider moves.
// Leaving saves them.
class AUDIO_SCREEN : public FE_MENU_SCREEN
{
public:
    AUDIO_SCREEN(UI& ui, UI_LAYFILE& layout) : FE_MENU_SCREEN(ui, layout, s_audioRows) {}

    void HandleEvent(UI_EVENT event) override
    {
        if (event == UI_EVENT::Leave)
            return SaveChoices();
        // Before EnterMenu, so that the menu starts with the present volumes: 70 becomes 0.7.
        s_audioRows[MUSIC].number = static_cast<float>(g_settings.musicVolume) * 0.01f;
        s_audioRows[EFFECTS].number = static_cast<float>(g_settings.effectsVolume) * 0.01f;
        EnterMenu();
    }

    void Update(float seconds) override
    {
        m_menu.PlaceSliderKnob(seconds, s_audioRows[MUSIC], MUSIC_SLIDER);
        m_menu.PlaceSliderKnob(seconds, s_audioRows[EFFECTS], EFFECTS_SLIDER);
        m_menu.Update(seconds);
        // Without time the screen is only laid out: no setting changes and no input is acted on.
        if (seconds <= 0)
            return;
        g_settings.Choose(&MAIN_SETTINGS::musicVolume, s_audioRows[MUSIC].GetPercent());
        g_settings.Choose(&MAIN_SETTINGS::effectsVolume, s_audioRows[EFFECTS].GetPercent());
        // Effects come first here, unlike in the rows.
        AUDIO_setVolumes(g_settings.effectsVolume, g_settings.musicVolume);
        // The menu hands out pointers into s_audioRows, so comparing addresses tells which row it
        // is.
        if (IsBackPressed() || (m_menu.GetCurrent() == &s_audioRows[AUDIO_BACK] && m_menu.IsAccepted()))
            GoBack();
    }
};

// ---- Controls -------------------------------------------------------------------------------------------------------

enum CONTROL_ROW { INVERT_Y, REDEFINE, SENSITIVITY, CONTROL_BACK };
// The first row's value and the third one's number are filled in when the screen is entered. The
// kind of the third depends on whether keyboard or pad is used.
constinit UI_MENU::DESC s_controlRows[] = {
    {.object = UI_findName("ControlOptions", "inverty"), .kind = UI_MENU::Whole, .isHighlighted = true},
    {.object = UI_findName("ControlOptions", "redefine")},
    {.object = UI_findName("ControlOptions", "sensitivity"), .kind = UI_MENU::Range, .step = 0.01f},
    {.object = UI_findName("ControlOptions", "pc_button1")},
};

constexpr UI_MENU::SLIDER SENSITIVITY_SLIDER = {UI_findName("ControlOptions", "sensitivityknob"),
                                                UI_findName("ControlOptions", "sensitivitybar"),
                                                UI_findName("ControlOptions", "sensitivitypercent")};

constexpr int32_t CHOOSE_KEYS = 215, SEE_BUTTONS = 217;  ///< A pad's can only be looked up.

// Names a row by the way the game is played. A layout without that text is left alone.
void nameRow(const UI_LAYFILE& layout, HASHNAME row, int32_t forKeys, int32_t forButtons)
{
    if (auto* text = layout.Find<UI_TEXT>(row))
        text->SetTextId(CONTROL_isKeyboardPlay() ? forKeys : forButtons);
}

/// With a pad there is no mouse whose speed matters.
std::span<UI_MENU::DESC> getControlRows(const UI_LAYFILE& layout)
{
    const bool hasMouse = CONTROL_isKeyboardPlay();
    // Set both ways, since the rows are static and still hold what the former screen left in them.
    s_controlRows[SENSITIVITY].kind = hasMouse ? UI_MENU::Range : UI_MENU::Hidden;
    // Knob, bar and percent are objects of their own, so they are shown or hidden along with the
    // row. A part that the layout lacks is skipped.
    for (const HASHNAME part : {SENSITIVITY_SLIDER.knob, SENSITIVITY_SLIDER.bar, SENSITIVITY_SLIDER.percent})
        if (UI_OBJECT* object = layout.FindObject(part))
            object->Show(hasMouse);
    nameRow(layout, UI_findName("ControlOptions", "redefine"), CHOOSE_KEYS, SEE_BUTTONS);
    return s_controlRows;
}

class CONTROL_SCREEN : public FE_MENU_SCREEN
{
public:
    // getControlRows runs before the base class is built, so the menu gets rows whose kinds are
    // settled already. It takes the layout as an argument because m_layout does not exist yet. A
    // change between keyboard and pad is noticed only when the screen is made again.
    CONTROL_SCREEN(UI& ui, UI_LAYFILE& layout) : FE_MENU_SCREEN(ui, layout, getControlRows(layout)) {}

    void HandleEvent(UI_EVENT event) override
    {
        if (event == UI_EVENT::Leave)
            return SaveChoices();
        // The rows are filled first: ShowInvertY reads its value from them, not from the controls.
        s_controlRows[INVERT_Y].value = CONTROL_getInvertY();
        s_controlRows[SENSITIVITY].number = CONTROL_getMouseSensitivity();
        EnterMenu();
        ShowInvertY();
        INPUT_padRumble(0, 0, 0);
    }

    void Update(float seconds) override
    {
        m_menu.PlaceSliderKnob(seconds, s_controlRows[SENSITIVITY], SENSITIVITY_SLIDER);
        m_menu.Update(seconds);
        if (seconds <= 0)
            return;
        // Null unless a row was accepted in this frame, so that the comparisons below then all
        // fail.
        const UI_MENU::DESC* accepted = m_menu.IsAccepted() ? m_menu.GetCurrent() : nullptr;
        if (accepted == &s_controlRows[REDEFINE])
            return m_ui.PushScreen(UI_SCREEN_CONTROL_REDEFINE);
        // With a mouse there is no left and right.
        if (accepted == &s_controlRows[INVERT_Y])
            s_controlRows[INVERT_Y].value = !s_controlRows[INVERT_Y].value;
        // Written on each update with time, whether the value came from the menu or from the line
        // above; the text then follows the row.
        CONTROL_setInvertY(s_controlRows[INVERT_Y].value);
        CONTROL_setMouseSensitivity(s_controlRows[SENSITIVITY].number);
        ShowInvertY();
        if (IsBackPressed() || accepted == &s_controlRows[CONTROL_BACK])
            GoBack();
    }

private:
    void ShowInvertY()
    {
        constexpr int32_t ON = 4, OFF = 5;
        if (auto* text = m_layout.Find<UI_TEXT>(UI_findName("ControlOptions", "invertytext")))
            text->SetTextId(s_controlRows[INVERT_Y].value ? ON : OFF);
    }
};

// ---- Keys -----------------------------------------------------------------------------------------------------------

constexpr int32_t RESTORE = KEY_ROWS, KEYS_BACK = KEY_ROWS + 1;

/// The rows of the keys, then two more.
constinit auto s_keyRows = [] {
    std::array<UI_MENU::DESC, KEY_ROWS + 2> rows;
    // Row i of the menu is entry i of KEYS_ROWS. Accept and Wait turn one into the other by index,
    // so the keys must stay in front and in this order.
    for (int32_t i = 0; i < KEY_ROWS; ++i)
        rows[i].object = KEYS_ROWS[i].object;
    rows[0].isHighlighted = true;
    rows[RESTORE].object = UI_findName("ControlRedefine", "restore");
    rows[KEYS_BACK].object = UI_findName("ControlRedefine", "pc_button1");
    return rows;
}();

std::span<UI_MENU::DESC> getKeyRows(const UI_LAYFILE& layout)
{
    constexpr int32_t BACK = 106, SAVE_AND_BACK = 218;
    // Restoring makes sense only where keys can be chosen. The kind is set both ways, as the rows
    // outlive the screen.
    s_keyRows[RESTORE].kind = CONTROL_isKeyboardPlay() ? UI_MENU::Value : UI_MENU::Hidden;
    nameRow(layout, UI_findName("ControlRedefine", "title"), CHOOSE_KEYS, SEE_BUTTONS);
    nameRow(layout, s_keyRows[KEYS_BACK].object, SAVE_AND_BACK, BACK);
    return s_keyRows;
}

// Has two states. While m_waiting is null the menu works as usual, and accepting a key's row calls
// StartWaiting. While it is set, Update hands over to Wait until a key is pressed or another row
// becomes current. Bindings change at once, but are saved only through the last row.
class KEYS_SCREEN : public FE_MENU_SCREEN
{
public:
    KEYS_SCREEN(UI& ui, UI_LAYFILE& layout) : FE_MENU_SCREEN(ui, layout, getKeyRows(layout)) {}
    void HandleEvent(UI_EVENT event) override;
    void Update(float seconds) override;

private:
    void ShowKey(const KEY_ROW& row);
    void ShowButton(const KEY_ROW& row, UI_TEXT& text);
    void StartWaiting(const KEY_ROW& row);
    void Wait();
    void Redefine(int32_t code);
    void Accept();

    static constexpr int32_t BUTTON_SIZE = 64;

    const KEY_ROW* m_waiting = nullptr;  ///< For its new key.
    int32_t m_found[KEY_ROWS];           ///< The inputs, when the screen appeared: until he saves some, they are the last.
    // One buffer for each row, which lives as long as the screen and not just as long as
    // ShowButton runs.
    char16_t m_buttons[KEY_ROWS][BUTTON_SIZE];
};

// The kind of event is not looked at: each one starts the menu afresh, ends the waiting and reads
// the bindings anew. Accept calls it as well, after restoring.
void KEYS_SCREEN::HandleEvent(UI_EVENT)
{
    EnterMenu();
    m_waiting = nullptr;
    for (const KEY_ROW& row : KEYS_ROWS) {
        // The distance from the start of the array is the row's index: 2 for the third row. Only a
        // binding's first code is kept and can be restored.
        m_found[&row - KEYS_ROWS] = KEYS_getBinding(row).codes[0];
        ShowKey(row);
    }
}

void KEYS_SCREEN::ShowKey(const KEY_ROW& row)
{
    constexpr int32_t NO_KEY = 590;
    constexpr UI_COLOUR RED = {1, 0, 0, 1};
    auto* text = m_layout.Find<UI_TEXT>(row.keyText);
    if (!text)
        return;
    if (!CONTROL_isKeyboardPlay())
        return ShowButton(row, *text);
    // A name of 0 means that there is no text for the code; the row then says so in red.
    const int32_t name = KEYS_getNameText(KEYS_getBinding(row).codes[0]);
    text->SetTextId(name ? name : NO_KEY);
    text->colour = name ? UI_WHITE : RED;
}

/// A pad's buttons can be looked up here, not chosen.
void KEYS_SCREEN::ShowButton(const KEY_ROW& row, UI_TEXT& text)
{
    // A reference to the whole array, so that std::size below gives 64 and not the size of a
    // pointer.
    char16_t(&button)[BUTTON_SIZE] = m_buttons[&row - KEYS_ROWS];
    const CONTROL_BINDING& binding = KEYS_getBinding(row);
    // A binding with neither inputs nor a name is not asked for one. It shows a dash, as does one
    // whose name comes back null.
    const char16_t* name = binding.count || *binding.name ? KEYS_getName(row) : nullptr;
    UNICODE_snprintf(button, std::size(button), u"%s", name ? name : u"-");
    text.SetText(button);
    text.colour = UI_WHITE;
}

void KEYS_SCREEN::Update(float seconds)
{
    // The waiting comes before the menu's usual handling: otherwise the key for going back or
    // accepting would do that instead of being taken as the new key.
    if (m_waiting && seconds > 0)
        return Wait();
    m_menu.Update(seconds);
    if (seconds <= 0)
        return;
    if (IsBackPressed())
        GoBack();
    else if (m_menu.IsAccepted())
        Accept();
}

void KEYS_SCREEN::Accept()
{
    // From a pointer to an index: 0 for the first key, KEY_ROWS for restoring, KEY_ROWS + 1 for
    // the way back.
    const auto row = static_cast<int32_t>(m_menu.GetCurrent() - s_keyRows.data());
    if (row < KEY_ROWS) {
        // With a pad, accepting a key's row does nothing.
        if (CONTROL_isKeyboardPlay())
            StartWaiting(KEYS_ROWS[row]);
    } else if (row == KEYS_BACK) {
        // The result is kept, because the player is told of a failure only after this screen has
        // been asked to go back.
        const bool isSaved = FE_ControlRedefine::Save();
        FE_ControlRedefine::RefreshKeyGlyphs();
        GoBack();
        if (!isSaved)
            FE_SaveGame::TellNotSaved();
    } else {
        // If there are no saved keys to load, those found when the screen appeared are bound
        // again, which undoes what was chosen since.
        if (!FE_ControlRedefine::Load())
            for (const KEY_ROW& key : KEYS_ROWS)
                KEYS_bind(key, m_found[&key - KEYS_ROWS]);
        // Shows the restored keys, and takes them as the ones to go back to next time.
        HandleEvent(UI_EVENT::Enter);
    }
}

// Only the text changes here. The old binding stays until Redefine, so moving to another row loses
// nothing.
void KEYS_SCREEN::StartWaiting(const KEY_ROW& row)
{
    constexpr int32_t PRESS_A_KEY = 219;
    m_waiting = &row;
    if (auto* text = m_layout.Find<UI_TEXT>(row.keyText))
        text->SetTextId(PRESS_A_KEY);
}

/// Until something is pressed, or the mouse goes to another row.
void KEYS_SCREEN::Wait()
{
    // A press wins over a move of the mouse in the same frame. The return is needed: Redefine sets
    // m_waiting to null, and the code below follows it.
    if (const int32_t code = KEYS_findPressed())
        return Redefine(code);
    // Keeps the current row up to date, so that leaving it can be noticed. Whether it was accepted
    // is not asked here.
    m_menu.Update(1);
    auto* text = m_layout.Find<UI_TEXT>(m_waiting->keyText);
    // Green and blue swing together, so the text pulses between white and red: white at frame 0,
    // nearly pure red at frame 16 (sine of 1.6), and white again after about 31 frames.
    const float brightness = 1 - std::abs(std::sin(0.1f * static_cast<float>(MAIN_getFrameCount())));
    if (text)
        text->colour = {1, brightness, brightness, 1};
    // The waiting ends before ShowKey puts back the key's name and colour in place of the prompt.
    if (m_menu.GetCurrent() != &s_keyRows[m_waiting - KEYS_ROWS])
        ShowKey(*std::exchange(m_waiting, nullptr));
}

/// A key serves one action: it leaves the one that had it. One without a name changes nothing.
void KEYS_SCREEN::Redefine(int32_t code)
{
    // Ends the waiting whatever the key turns out to be, and keeps the row for the rest of the
    // method.
    const KEY_ROW& row = *std::exchange(m_waiting, nullptr);
    if (const int32_t name = KEYS_getNameText(code)) {
        // Compares names, not codes: two codes with the same name count as the same key.
        const auto former = std::ranges::find(
            KEYS_ROWS, name, [](const KEY_ROW& other) { return KEYS_getNameText(KEYS_getBinding(other).codes[0]); });
        if (former != std::end(KEYS_ROWS)) {
            // Must come before the new binding. If the player presses the key that the row has
            // already, the former row is this one: it is emptied here and bound again below. The
            // other way round it would end up empty.
            KEYS_bind(*former, 0);
            ShowKey(*former);
        }
        KEYS_bind(row, code);
    }
    // Also needed when nothing was bound, as the row still shows the prompt.
    ShowKey(row);
}

}  // namespace

// The rows are static, so two of these screens at once would share their values.
std::unique_ptr<UI_SCREEN_CONTROLLER> FE_makeAudioOptions(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<AUDIO_SCREEN>(ui, layout);
}

std::unique_ptr<UI_SCREEN_CONTROLLER> FE_makeControlOptions(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<CONTROL_SCREEN>(ui, layout);
}

// Each new screen fits its rows to keyboard or pad again.
std::unique_ptr<UI_SCREEN_CONTROLLER> FE_makeKeys(UI& ui, UI_LAYFILE& layout)
{
    return std::make_unique<KEYS_SCREEN>(ui, layout);
}
