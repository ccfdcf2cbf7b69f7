// Reads "control.ini".
#include <algorithm>
#include <cctype>
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/input/pads.h"
#include "base/strings/strings.h"
#include "controls/control_local.h"

namespace {

enum class SECTION { NONE, SETTINGS, MENU, GAME, SYSTEM, COMMON };

/// Keyboard and pad have sections of their own, and one of the two counts.
struct SECTION_NAMES { SECTION section; HASHNAME pad, keyboard; };
constexpr SECTION_NAMES SECTIONS[] = {
    {SECTION::SETTINGS, "pcjoy_settings",     "pckey_settings"},
    {SECTION::MENU,     "pcjoy_navigation",   "pckey_navigation"},
    {SECTION::GAME,     "pcjoy_play",         "pckey_play"},
    {SECTION::GAME,     HASHNAME(0xB4EF4638), HASHNAME(0xA150A552)},  // the names in older files
    {SECTION::SYSTEM,   "pcjoy_general",      "pckey_general"},
    {SECTION::COMMON,   "development",        "development"},
};

struct ACTION_NAME { SECTION section; HASHNAME name; CONTROL_ACTION action; };
constexpr ACTION_NAME ACTIONS[] = {
    {SECTION::SYSTEM, "free_look_cam",      CONTROL_ACTION::FREE_LOOK_CAM},
    {SECTION::SYSTEM, "pause",              CONTROL_ACTION::PAUSE},
    {SECTION::COMMON, "SCREENSHOT",         CONTROL_ACTION::SCREENSHOT},
    {SECTION::MENU,   "CURSOR_UP",          CONTROL_ACTION::CURSOR_UP},
    {SECTION::MENU,   "CURSOR_DOWN",        CONTROL_ACTION::CURSOR_DOWN},
    {SECTION::MENU,   "CURSOR_LEFT",        CONTROL_ACTION::CURSOR_LEFT},
    {SECTION::MENU,   "CURSOR_RIGHT",       CONTROL_ACTION::CURSOR_RIGHT},
    {SECTION::MENU,   "REMOVE",             CONTROL_ACTION::REMOVE},
    {SECTION::MENU,   "ACCEPT",             CONTROL_ACTION::ACCEPT},
    {SECTION::MENU,   "CANCEL",             CONTROL_ACTION::CANCEL},
    {SECTION::GAME,   "forward",            CONTROL_ACTION::FORWARD},
    {SECTION::GAME,   "backward",           CONTROL_ACTION::BACKWARD},
    {SECTION::GAME,   "left",               CONTROL_ACTION::LEFT},
    {SECTION::GAME,   "right",              CONTROL_ACTION::RIGHT},
    {SECTION::GAME,   "look_up",            CONTROL_ACTION::LOOK_UP},
    {SECTION::GAME,   "look_down",          CONTROL_ACTION::LOOK_DOWN},
    {SECTION::GAME,   "look_left",          CONTROL_ACTION::LOOK_LEFT},
    {SECTION::GAME,   "look_right",         CONTROL_ACTION::LOOK_RIGHT},
    {SECTION::GAME,   "next_weapon",        CONTROL_ACTION::NEXT_WEAPON},
    {SECTION::GAME,   "previous_weapon",    CONTROL_ACTION::PREVIOUS_WEAPON},
    {SECTION::GAME,   "dual_weapon",        CONTROL_ACTION::DUAL_WEAPON},
    {SECTION::GAME,   "holster_weapon",     CONTROL_ACTION::HOLSTER_WEAPON},
    {SECTION::GAME,   "weapon_1",           CONTROL_ACTION::WEAPON_1},
    {SECTION::GAME,   "weapon_2",           CONTROL_ACTION::WEAPON_2},
    {SECTION::GAME,   "weapon_3",           CONTROL_ACTION::WEAPON_3},
    {SECTION::GAME,   "invincible",         CONTROL_ACTION::INVINCIBLE},
    {SECTION::GAME,   "RELOAD",             CONTROL_ACTION::RELOAD},
    {SECTION::GAME,   "retort_kill",        CONTROL_ACTION::RETORT_KILL},
    {SECTION::GAME,   "melee",              CONTROL_ACTION::MELEE},
    {SECTION::GAME,   HASHNAME(0x245B626B), CONTROL_ACTION::MELEE},
    {SECTION::GAME,   "walk",               CONTROL_ACTION::WALK},
    {SECTION::GAME,   HASHNAME(0xF0F99756), CONTROL_ACTION::WALK},
    {SECTION::GAME,   "action",             CONTROL_ACTION::ACTION},
    {SECTION::GAME,   "zoom",               CONTROL_ACTION::ZOOM},
    {SECTION::GAME,   "cover",              CONTROL_ACTION::COVER},
    {SECTION::GAME,   "bullet_time",        CONTROL_ACTION::BULLET_TIME},
    {SECTION::GAME,   "ATTACK",             CONTROL_ACTION::ATTACK},
    {SECTION::GAME,   "throw_item",         CONTROL_ACTION::THROW_ITEM},
    {SECTION::GAME,   "throw_cam_left",     CONTROL_ACTION::THROW_CAM_LEFT},
    {SECTION::GAME,   "throw_cam_right",    CONTROL_ACTION::THROW_CAM_RIGHT},
    {SECTION::GAME,   "pickup",             CONTROL_ACTION::PICKUP},
    {SECTION::GAME,   "crouch",             CONTROL_ACTION::CROUCH},
};

/// Actions that files name and nothing asks for.
constexpr HASHNAME UNREAD[] = {
    "switch_cam",         "rotate_cam_left",    "rotate_cam_right",   "rotate_cam_up",      "rotate_cam_down",
    HASHNAME(0xA5F0D4BF), HASHNAME(0x64B16BA2), HASHNAME(0x6E049537), HASHNAME(0x1390E6EE), HASHNAME(0x793F1246),
    HASHNAME(0x531A89C1), HASHNAME(0xFD3AFF64), HASHNAME(0x0CB217E4), HASHNAME(0x47A353E7), HASHNAME(0x1842B594),
    HASHNAME(0xEAF8FB57), HASHNAME(0x5B676026), HASHNAME(0x24CADD89), HASHNAME(0x9F0F9FBE), HASHNAME(0xB868D7D7),
    HASHNAME(0x4558F72C),
};

struct INPUT { CONTROL_KIND kind; int32_t code; };  ///< A code below 0: no input is called so.

int32_t findWord(const CONTROL_INPUT_NAME* names, int32_t count, const char* word)
{
    const auto isWord = [&](const CONTROL_INPUT_NAME& name) { return STRING_isSame(name.word, word); };
    const CONTROL_INPUT_NAME* found = std::find_if(names, names + count, isWord);
    return found == names + count ? -1 : static_cast<int32_t>(found - names);
}

/// "KEY_" and one character: a letter counts in the case in which it is written.
int32_t findCharacter(const char* word)
{
    constexpr char PREFIX[] = "KEY_";
    constexpr size_t LENGTH = sizeof PREFIX - 1;
    if (std::strlen(word) != LENGTH + 1 || STRING_compareNoCase(word, PREFIX, LENGTH) != 0)
        return -1;
    const char character = word[LENGTH];
    return (character >= ' ' && character <= '?') || std::isalpha(static_cast<unsigned char>(character)) ? character : -1;
}

INPUT findInput(const char* word)
{
    if (const int32_t code = findWord(CONTROL_PAD_NAMES, CONTROL_PAD_INPUTS, word); code >= 0)
        return {CONTROL_KIND::PAD, code};
    if (const int32_t code = findWord(CONTROL_KEY_NAMES, CONTROL_NAMED_KEYS, word); code >= 0)
        return {CONTROL_KIND::KEY, CONTROL_FIRST_NAMED_KEY + code};
    if (STRING_isSame(word, "KEY_SPACE"))
        return {CONTROL_KIND::KEY, ' '};
    if (const int32_t code = findCharacter(word); code >= 0)
        return {CONTROL_KIND::KEY, code};
    return {CONTROL_KIND::MOUSE, findWord(CONTROL_MOUSE_NAMES, CONTROL_MOUSE_INPUTS, word)};
}

CONTROL_BINDING readBinding(const INIFILE_LINE_DATA& line)
{
    CONTROL_BINDING binding = {};
    for (uint32_t item = 0; item < line.GetCount(); ++item) {
        const char* word = line.GetArg(item);
        if (STRING_isSame(word, "PLUS")) {
            binding.rule = CONTROL_RULE::ALL;
        } else if (STRING_isSame(word, "NOT")) {
            binding.rule = CONTROL_RULE::WITHOUT;
        } else if (STRING_isSame(word, "NAME")) {
            const char* name = line.GetArg(++item);
            STRING_copyBounded(binding.name, name ? name : "", sizeof binding.name);
        } else if (const INPUT input = findInput(word); input.code < 0) {
            line.Log("there is no key or button '%s'", word);
        } else if (binding.count < CONTROL_BINDING::INPUTS) {
            if (input.kind == CONTROL_KIND::KEY && input.code >= 'A' && input.code <= 'Z')
                line.Log("no key gives '%s': letters are written in lower case", word);
            binding.kinds[binding.count] = input.kind;
            binding.codes[binding.count++] = input.code;
        }
    }
    return binding;
}

constexpr INIFILE_KEYWORD SETTINGS[] = {
    {"analogue_stick_deadzones", INI_TYPE::Float, 2, offsetof(CONTROL_RECORD, deadZone)},
    {"stick_x",                  INI_TYPE::Float, 4, offsetof(CONTROL_RECORD, response.breakpoints)},
    {"stick_c",                  INI_TYPE::Float, 5, offsetof(CONTROL_RECORD, response.slopes)},
    {"stick_s",                  INI_TYPE::Float, 4, offsetof(CONTROL_RECORD, response.speed)},
    {"invert_y",                 INI_TYPE::Int,   2, offsetof(CONTROL_RECORD, invertsLeftStick)},
    {},
};

class CONTROL_READER : public INIFILE_READER
{
public:
    explicit CONTROL_READER(CONTROL_RECORD& record) : m_record(record) {}

    void OnSection(INIFILE_LINE_DATA* line) override
    {
        const HASHNAME name = line->GetKeyword();
        const auto names = CONTROL_isKeyboardPlay() ? &SECTION_NAMES::keyboard : &SECTION_NAMES::pad;
        const auto* found = std::ranges::find(SECTIONS, name, names);
        m_section = found == std::end(SECTIONS) ? SECTION::NONE : found->section;
        const auto isNamed = [=](const SECTION_NAMES& row) { return row.pad == name || row.keyboard == name; };
        if (std::ranges::none_of(SECTIONS, isNamed))
            line->ReportUnknown();
    }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_section == SECTION::SETTINGS)
            return ReadSetting(line);
        const HASHNAME name = line->GetKeyword();
        const auto action = std::ranges::find_if(
            ACTIONS, [&](const ACTION_NAME& row) { return row.section == m_section && row.name == name; });
        if (action != std::end(ACTIONS))
            m_record.bindings[static_cast<int32_t>(action->action)] = readBinding(*line);
        else if (m_section != SECTION::NONE && name.FindIn(UNREAD, std::size(UNREAD)) < 0)
            line->ReportUnknown();
    }

private:
    void ReadSetting(INIFILE_LINE_DATA* line)
    {
        constexpr int32_t BUTTONS = 16;
        line->TryProcess(&m_record, SETTINGS);
        m_record.buttonCount = BUTTONS;
    }

    CONTROL_RECORD& m_record;
    SECTION m_section = SECTION::NONE;
};

}  // namespace

void CONTROL_readFile(const char* file, CONTROL_RECORD& record)
{
    if (!FILE_exists(file)) {
        DEBUG_printf("CONTROL_mainOpen: Cannot load .INI file\n");
        return;
    }
    CONTROL_READER reader(record);
    INIFILE(file).Process(reader);
    if (record.saturation > 0)
        INPUT_padSetDeadZone(INPUT_PAD_ALL, INPUT_PAD_ALL, record.deadZone, record.saturation);
}
