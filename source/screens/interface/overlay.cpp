#include "interface/overlay.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "base/startup/startup.h"
#include "base/strings/strings.h"
#include "controls/control.h"
#include "display/drawing.h"
#include "interface/objects.h"
#include "interface/screens.h"
#include "text/fonts.h"
#include "text/language.h"
#include "text/text.h"

namespace {

constinit OVERLAY* s_latest = nullptr;

constexpr char FONT_NAME[] = "UI\\FONTS\\impact";
constexpr VQ_RECTANGLE PANEL = {30, 170, 610, 310};
constexpr int32_t PANEL_PRIORITY = 0x7FFFFFFC, FRAME_PRIORITY = 0x7FFFFFFD, TEXT_PRIORITY = 0x7FFFFFFE;

bool isButton(char16_t character)
{
    return character >= 0xE000 && character <= 0xE7FF;
}

bool isPressed(CONTROL_ACTION action)
{
    return CONTROL_readActionAny(action, CONTROL_PRESSED) != 0;
}

float measure(char16_t character)
{
    const char16_t text[] = {character, 0};
    return TEXT_getWidth(text);
}

void drawFrame(const VQ_RECTANGLE& place, float brightness)
{
    const float corners[][2] = {{place.left, place.top},
                                {place.right, place.top},
                                {place.right, place.bottom},
                                {place.left, place.bottom},
                                {place.left, place.top}};
    VQ_RS_reset();
    VQ_RS_zTestOff();
    VQ_RS_zWriteOff();
    VQ_RS_setCullMode(VQ_CULL_NONE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_LINE_STRIP, false, std::size(corners), 0, nullptr, FRAME_PRIORITY, 0,
                                     nullptr, false))
        return;
    for (const auto& [x, y] : corners) {
        VQ_IMMEDIATE_positionXY(x, y);
        VQ_IMMEDIATE_colour(brightness, brightness, brightness, brightness);
    }
    VQ_IMMEDIATE_end();
}

}  // namespace

OVERLAY::OVERLAY(CALLBACK callback) : m_next(std::exchange(s_latest, this)), m_callback(callback)
{
    UIManager::SetOverlay(this);
}

OVERLAY::~OVERLAY()
{
    if (UIManager::GetOverlay() == this)
        UIManager::SetOverlay(m_next);
    OVERLAY** link = &s_latest;
    while (*link && *link != this)
        link = &(*link)->m_next;
    if (DEBUG_require(*link, "overlay"))
        *link = m_next;
}

void OVERLAY::DestroyAll()
{
    while (s_latest)
        delete s_latest;
}

void OVERLAY::Format(int32_t line, int32_t text, const int32_t (&arguments)[2])
{
    char16_t formatted[2 * TEXT_LENGTH];
    UI_formatText(formatted, std::size(formatted), LANGUAGE_getString(text), arguments);
    SetLine(line, formatted);
}

void OVERLAY::SetLine(int32_t line, const char16_t* text)
{
    const size_t length = UNICODE_strlen(text);
    DEBUG_expect(length < TEXT_LENGTH, "count<TXT_LENGTH", "[OVERLAY] Text string1 overflows\n");
    const size_t kept = std::min<size_t>(length, TEXT_LENGTH - 1);
    std::copy_n(text, kept, m_lines[line]);
    m_lines[line][kept] = u'\0';
}

/// Signs in front of the options become blanks.
void OVERLAY::SetOptions(int32_t text, int32_t first, int32_t second)
{
    constexpr float RIGHT = 593, TOP = 280, HEIGHT = 20;
    constexpr char16_t BLANK = u' ';
    Format(LINES - 1, text, {first, second});
    m_optionCount = 0;
    const FONT* font = FONT_find(FONT_NAME);
    if (!font)
        return;
    TEXT_setFont(font);
    TEXT_setScale(1);
    float width = 0;
    char16_t* character = m_lines[LINES - 1];
    const auto pass = [&] { width += measure(*character++); };
    while (m_optionCount < OPTIONS) {
        while (*character && !isButton(*character))
            pass();
        if (!*character)
            break;
        *character = BLANK;
        while (*character == BLANK)
            pass();
        VQ_RECTANGLE& box = m_options[m_optionCount++];
        box = {width, TOP, width, TOP + HEIGHT};
        while (*character && !isButton(*character))
            pass();
        box.right = *character ? width : width + measure(BLANK);
    }
    for (VQ_RECTANGLE& box : std::span(m_options, m_optionCount)) {
        box.left += RIGHT - width;
        box.right += RIGHT - width;
    }
}

int32_t OVERLAY::FindPointed() const
{
    const UI_POINT pointer = UI_getPointer();
    for (int32_t i = 0; CONTROL_isKeyboardPlay() && i < m_optionCount; ++i) {
        const VQ_RECTANGLE& box = m_options[i];
        if (pointer.x > box.left && pointer.x < box.right && pointer.y > box.top && pointer.y < box.bottom)
            return i;
    }
    return -1;
}

OVERLAY::ANSWER OVERLAY::GetClickedOption() const
{
    return CONTROL_getRecord(0).mousePressed & 1 ? static_cast<ANSWER>(FindPointed()) : None;
}

/// A click beside the boxes answers nothing, whatever else it stands for.
OVERLAY::ANSWER OVERLAY::GetAnswer() const
{
    if (CONTROL_isKeyboardPlay() && (m_optionCount || CONTROL_getRecord(0).mousePressed))
        return GetClickedOption();
    constexpr CONTROL_ACTION ACTIONS[] = {CONTROL_ACTION::ACCEPT, CONTROL_ACTION::CANCEL, CONTROL_ACTION::REMOVE};
    const auto action = std::ranges::find_if(ACTIONS, isPressed);
    return action == std::end(ACTIONS) ? None : static_cast<ANSWER>(action - ACTIONS);
}

void OVERLAY::Update(float seconds)
{
    if (seconds == 0 && m_callback && !m_callback(*this)) {
        delete this;
        return;
    }
    m_clock += SYS_FRAMETIME.seconds;
    CONTROL_enableCursor(CONTROL_isKeyboardPlay());
    Draw();
}

void OVERLAY::Draw()
{
    constexpr D3DCOLOR PANEL_COLOUR = VQ_packColour(0, 0, 0.1f, 0.8f), POINTED_COLOUR = VQ_packColour(0.5f, 0.1f, 0.1f, 1);
    constexpr struct { float top; uint32_t alignment; } LINE_PLACES[LINES] = {
        {180, TEXT_CENTRE}, {230, TEXT_CENTRE}, {280, TEXT_RIGHT}};
    // Of one priority, what is drawn first lies above.
    if (const int32_t pointed = FindPointed(); pointed >= 0)
        UI_drawRectangle(m_options[pointed], POINTED_COLOUR, PANEL_PRIORITY);
    UI_drawRectangle(PANEL, PANEL_COLOUR, PANEL_PRIORITY);
    for (const VQ_RECTANGLE& box : std::span(m_options, m_optionCount))
        drawFrame(box, 1);
    const float phase = std::fmod(m_clock, 2.0f);
    drawFrame(PANEL, 0.5f + 0.5f * (phase <= 1 ? phase : 2 - phase));

    TEXT_STATE state = {.font = FONT_find(FONT_NAME),
                        .colour = {1, 1, 1, 1},
                        .wrap = true,
                        .boxMode = true,
                        .x = 45,
                        .width = 550,
                        .height = 30,
                        .scale = 1,
                        .layer = TEXT_PRIORITY};
    for (int32_t i = 0; i < LINES; ++i) {
        state.y = LINE_PLACES[i].top;
        state.flags = LINE_PLACES[i].alignment;
        TEXT_setState(state);
        TEXT_printPlain(state.x, state.y, m_lines[i]);
    }
    TEXT_setLayer(UI_PRIORITY);
}
