/*
 * Turns the text of a script into a list of steps sorted by frame. A line holds a frame, an
 * event's word and its arguments; the word picks a reader from a table, and the reader adds one or
 * more steps through a LINE. A reader that refuses its arguments spoils the whole script, so
 * readers may leave steps behind when they fail. Several readers take arguments from the end of
 * the line, which keeps names with blanks in them whole.
 */
#include "platform/drive/script.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <iterator>
#include <sstream>
#include <string_view>

namespace {

using Kind = DRIVE_STEP::Kind;

/// Makes the steps of one line.
struct LINE {
    uint32_t frame;
    // Shared by the copies of a LINE, whereas the frame is each copy's own: readType can move it
    // on without touching its caller's.
    std::vector<DRIVE_STEP>& steps;

    void add(Kind kind, int code, int value, std::string text = {})
    {
        steps.push_back({frame, kind, code, value, std::move(text)});
    }

    // A tap is both steps in the same frame, the press first. An unknown action adds nothing.
    bool press(Kind kind, int code, std::string_view action)
    {
        if (action != "down" && action != "up" && action != "tap")
            return false;
        if (action != "up")
            add(kind, code, 1);
        if (action != "down")
            add(kind, code, 0);
        return true;
    }
};

template<class Value>
bool readAll(const std::string& text, Value& value)
{
    std::istringstream in(text);
    // The value must use up the text: "12" is read, "12px" is refused.
    return in >> value && in.peek() == EOF;
}

/// Cuts the last word off.
std::string takeLastWord(std::string& text)
{
    // "Left Shift down" gives "down" and leaves "Left Shift". Without a blank, npos + 1 is 0, so
    // the whole text is the word and nothing is left.
    const size_t blank = text.find_last_of(' ');
    const std::string word = text.substr(blank + 1);
    text.resize(blank == text.npos ? 0 : blank);
    return word;
}

bool readKey(LINE line, std::string words)
{
    const std::string action = takeLastWord(words);
    const SDL_Scancode key = SDL_GetScancodeFromName(words.c_str());
    return key != SDL_SCANCODE_UNKNOWN && line.press(Kind::Key, key, action);
}

bool readMouse(LINE line, std::string words)
{
    constexpr struct {
        std::string_view name;
        int code;
    } BUTTONS[] = {{"left", SDL_BUTTON_LEFT}, {"middle", SDL_BUTTON_MIDDLE}, {"right", SDL_BUTTON_RIGHT}};
    const std::string last = takeLastWord(words);
    // After a button's name the last word is an action, so "left tap" must be caught before
    // numbers are tried.
    for (const auto& [name, code] : BUTTONS)
        if (words == name)
            return line.press(Kind::MouseButton, code, last);
    int first = 0, second;
    const bool isWheel = words == "wheel";
    // The wheel has one number, which becomes the value while the code stays 0. For a movement,
    // "320 200" gives x as the code and y as the value.
    if (!readAll(last, second) || (!isWheel && !readAll(words, first)))
        return false;
    line.add(isWheel ? Kind::MouseWheel : Kind::MouseMove, first, second);
    return true;
}

bool readPad(LINE line, std::string words)
{
    const std::string last = takeLastWord(words);
    if (const int button = SDL_GameControllerGetButtonFromString(words.c_str()); button >= 0)
        return line.press(Kind::PadButton, button, last);
    const int axis = SDL_GameControllerGetAxisFromString(words.c_str());
    // A trigger's place goes from 0, let go, to 1, fully pressed, over the whole axis: 0 gives
    // -32767 and 0.5 gives 0. For a stick 0.5 gives 16383.
    const bool isTrigger = axis == SDL_CONTROLLER_AXIS_TRIGGERLEFT || axis == SDL_CONTROLLER_AXIS_TRIGGERRIGHT;
    float place;
    // Written with a negation so that a place that is not a number is refused too.
    if (axis < 0 || !readAll(last, place) || !(std::abs(place) <= 1))
        return false;
    // A trigger rests at the low end of its axis.
    line.add(Kind::PadAxis, axis, static_cast<int>(SDL_JOYSTICK_AXIS_MAX * (isTrigger ? 2 * place - 1 : place)));
    return true;
}

/// How a character is typed on the keyboard that the program's key tables describe.
struct TYPED {
    // Stays unknown for a character that cannot be typed.
    SDL_Scancode key = SDL_SCANCODE_UNKNOWN;
    bool withShift = false;
};

TYPED typedAs(char character)
{
    // The same index in PLAIN, SHIFTED and KEYS is the same key: '@' is at 7, so it is the
    // apostrophe key with shift. In DIGITS the index is the digit itself. A line break fills the
    // places that have no character here; it never matches, because the script is split at line
    // breaks.
    constexpr std::string_view PLAIN = " -=[]#;'`,./\\", SHIFTED = "\n_+{}~:@\n<>?|", DIGITS = ")!\"\n$%^&*(";
    constexpr SDL_Scancode KEYS[] = {SDL_SCANCODE_SPACE,         SDL_SCANCODE_MINUS,        SDL_SCANCODE_EQUALS,
                                     SDL_SCANCODE_LEFTBRACKET,   SDL_SCANCODE_RIGHTBRACKET, SDL_SCANCODE_BACKSLASH,
                                     SDL_SCANCODE_SEMICOLON,     SDL_SCANCODE_APOSTROPHE,   SDL_SCANCODE_GRAVE,
                                     SDL_SCANCODE_COMMA,         SDL_SCANCODE_PERIOD,       SDL_SCANCODE_SLASH,
                                     SDL_SCANCODE_NONUSBACKSLASH};
    static_assert(std::size(KEYS) == PLAIN.size() && PLAIN.size() == SHIFTED.size());
    // SDL numbers these keys from 1 to 9 and then 0, so digit 1 gives offset 0 and digit 0 gives
    // offset 9.
    const auto digitKey = [](size_t digit) {
        return static_cast<SDL_Scancode>(SDL_SCANCODE_1 + (digit + 9) % 10);  // 0 comes after 9.
    };
    const bool isUpper = character >= 'A' && character <= 'Z';
    // Setting bit 0x20 makes a capital small, so 'G' and 'g' both give the offset 6, and only
    // shift tells them apart.
    if (isUpper || (character >= 'a' && character <= 'z'))
        return {static_cast<SDL_Scancode>(SDL_SCANCODE_A + (character | 0x20) - 'a'), isUpper};
    if (character >= '0' && character <= '9')
        return {digitKey(character - '0')};
    if (const size_t index = PLAIN.find(character); index != PLAIN.npos)
        return {KEYS[index]};
    if (const size_t index = SHIFTED.find(character); index != SHIFTED.npos)
        return {KEYS[index], true};
    if (const size_t digit = DIGITS.find(character); digit != DIGITS.npos)
        return {digitKey(digit), true};
    return {};
}

bool readType(LINE line, std::string text)
{
    SDL_Scancode last = SDL_SCANCODE_UNKNOWN;
    // Each character takes a frame. "too" from frame 10 types t in 10 and o in 11, and the second
    // o, being the same key, waits until 13. Keys are compared and not characters, so "aA" waits
    // as well.
    for (const char character : text) {
        const auto [key, withShift] = typedAs(character);
        if (key == SDL_SCANCODE_UNKNOWN)
            return false;
        // A key that is pressed again must have been up for a frame, or it counts as held.
        line.frame += key == last;
        last = key;
        if (withShift)
            line.add(Kind::Key, SDL_SCANCODE_LSHIFT, 1);
        // The text comes between press and release, as from a real keyboard, and shift encloses
        // them all.
        line.add(Kind::Key, key, 1);
        line.add(Kind::Text, 0, 0, {character});
        line.add(Kind::Key, key, 0);
        if (withShift)
            line.add(Kind::Key, SDL_SCANCODE_LSHIFT, 0);
        ++line.frame;
    }
    return !text.empty();
}

bool readShot(LINE line, std::string name)
{
    if (name.empty())
        return false;
    // The program soon works in another folder than the one in which the script was named.
    line.add(Kind::Shot, 0, 0, std::filesystem::absolute(name));
    return true;
}

bool readWindow(LINE line, std::string words)
{
    int width, height;
    const std::string last = takeLastWord(words);
    // Only one word may be left for the width, so a third number is refused.
    if (!readAll(words, width) || !readAll(last, height) || width < 1 || height < 1)
        return false;
    line.add(Kind::Window, width, height);
    return true;
}

template<Kind KIND>
bool readPlain(LINE line, std::string words)
{
    line.add(KIND, 0, 0);
    // These events take no arguments, so anything after the word is an error.
    return words.empty();
}

constexpr struct {
    std::string_view word;
    bool (*read)(LINE line, std::string words);
} EVENTS[] = {
    {"key", readKey},   {"mouse", readMouse}, {"pad", readPad},
    {"type", readType}, {"shot", readShot},   {"close", readPlain<Kind::Close>},
    {"measure", readPlain<Kind::Measure>}, {"blind", readPlain<Kind::Blind>},
    {"window", readWindow}, {"paced", readPlain<Kind::Paced>},
};

bool readLine(const std::string& text, std::vector<DRIVE_STEP>& steps)
{
    std::istringstream in(text);
    int64_t frame;
    std::string word, rest;
    // Read in 64 bits so that the range can be checked before the cast: 4294967296 would otherwise
    // become 0. Frames start at 1, as DRIVE_frameSync counts them.
    if (!(in >> frame >> word) || frame < 1 || frame > UINT32_MAX)
        return false;
    std::getline(in >> std::ws, rest);
    // Also removes the carriage return of a file with Windows line ends. If nothing but blanks is
    // there, npos + 1 is 0 and the text becomes empty.
    rest.resize(rest.find_last_not_of(" \t\r") + 1);
    const auto event = std::ranges::find(EVENTS, word, [](const auto& row) { return row.word; });
    return event != std::end(EVENTS) && event->read({static_cast<uint32_t>(frame), steps}, rest);
}

}  // namespace

// Stops at the first wrong line and returns no steps at all. The error is written only then, so
// callers must pass it in empty or with a message of their own.
std::vector<DRIVE_STEP> DRIVE_readScript(std::istream& script, const std::string& file, std::string& error)
{
    std::vector<DRIVE_STEP> steps;
    std::string line;
    for (int number = 1; std::getline(script, line); ++number) {
        const size_t first = line.find_first_not_of(" \t\r");
        // Empty lines and those that start with # are skipped but still counted, so the number in
        // the error fits the file.
        if (first == line.npos || line[first] == '#' || readLine(line, steps))
            continue;
        error = file + ":" + std::to_string(number) + ": not an event: " + line;
        return {};
    }
    // Lines may stand in any order, and typed text runs on past the frame of its line, but
    // DRIVE_frameSync needs rising frames. The sort is stable because steps of one frame must keep
    // their order, or a release could come before its press.
    std::ranges::stable_sort(steps, {}, &DRIVE_STEP::frame);
    return steps;
}
