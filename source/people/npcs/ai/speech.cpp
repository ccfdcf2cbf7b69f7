#include "npcs/ai/speech.h"

#include <algorithm>
#include <vector>

#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/maths/random.h"
#include "developer/dbg.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "sounds/gameaudio.h"

namespace {

constexpr size_t LOGICS = static_cast<size_t>(SPEECH_LOGIC::COUNT);

/// A section of the speech file has the two words; the name is for the log.
constexpr struct {
    HASHNAME category, situation;
    const char* name;
} LOGIC[] = {
    {"logic"_name,    "whimper"_name,      "LOGIC_WHIMPER"},
    {"logic"_name,    "covershoot"_name,   "LOGIC_COVERSHOOT"},
    {"logic"_name,    "shot"_name,         "LOGIC_SHOT"},
    {"logic"_name,    "doubletap"_name,    "LOGIC_DOUBLETAP"},
    {"player"_name,   "doubletap"_name,    "PLAYER_DOUBLETAP"},
    {"event"_name,    "seeenemy"_name,     "EVENT_SEEENEMY"},
    {"event"_name,    "seegrenade"_name,   "EVENT_SEEGRENADE"},
    {"event"_name,    "seecorpse"_name,    "EVENT_SEECORPSE"},
    {"event"_name,    "hearnoise"_name,    "EVENT_HEARNOISE"},
    {"event"_name,    "hearexplosion"_name, "EVENT_HEAREXPLOSION"},
    {"group"_name,    "shot"_name,         "GROUP_SHOT"},
    {"group"_name,    "death"_name,        "GROUP_DEATH"},
    {"group"_name,    "lostenemy"_name,    "GROUP_LOSTENEMY"},
    {"group"_name,    "changecover"_name,  "GROUP_CHANGECOVER"},
    {"attached"_name, "lostenemy"_name,    "ATTACHED_LOSTENEMY"},
    {"attached"_name, "playernothit"_name, "ATTACHED_PLAYERNOTHIT"},
};
static_assert(std::size(LOGIC) == LOGICS);

struct LINES {
    int32_t first, count, next;  ///< Entries; the next is counted from the first.
};
struct GROUP {
    HASHNAME name;
    LINES lines[LOGICS];
};

struct SPEECH {
    static constexpr size_t GROUPS = 8;
    static constexpr float PAUSE = 3;

    std::vector<GROUP> groups;
    std::vector<AUDIO_PARAMS> entries;  ///< One for each line of the file.
    float pause = 0;                    ///< Seconds until anybody may speak,
    float repeatPause = 0;              ///< and then until the last group may.
    float repeatExtra = 0;
    HASHNAME lastGroup;
};
constinit SPEECH* s_speech = nullptr;

LINES* findLines(HASHNAME group, SPEECH_LOGIC logic)
{
    if (!s_speech)
        return nullptr;
    const auto known = std::ranges::find(s_speech->groups, group, &GROUP::name);
    return known == s_speech->groups.end() ? nullptr : &known->lines[static_cast<size_t>(logic)];
}

// ---- The speech file ------------------------------------------------------------------------------------------------

struct SPEECH_READER : INIFILE_READER {
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        const HASHNAME category(line->GetKeyword()), situation(line->GetArg(0));
        const auto row = std::ranges::find_if(
            LOGIC, [=](const auto& its) { return its.category == category && its.situation == situation; });
        logic = row == std::end(LOGIC) ? SPEECH_LOGIC::NONE : static_cast<SPEECH_LOGIC>(row - LOGIC);
        if (logic == SPEECH_LOGIC::NONE)
            line->Report("nobody speaks then");
        group = {};
    }

    /// Every line takes an entry, whatever is wrong with it.
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        const HASHNAME name(line->GetKeyword());
        const auto entry = static_cast<int32_t>(s_speech->entries.size());
        BindSound(line, s_speech->entries.emplace_back());
        if (logic == SPEECH_LOGIC::NONE)
            return;
        LINES* const lines = AddGroup(line);
        if (lines && name != group && lines->count > 0)
            line->Report("what this group says then stands in two places, and the first is lost");
        if (lines && name != group)
            *lines = {.first = entry, .count = 0, .next = 0};
        if (lines)
            ++lines->count;
        group = name;
    }

    static void BindSound(const INIFILE_LINE_DATA* line, AUDIO_PARAMS& sound)
    {
        const char* const name = line->GetKeyword();
        if (line->GetCount() != 2)
            line->Log("ERROR: Malformed SPEECH.INI line (name=%s)", name);
        else if (!sound.SetUpper(line->GetArg(0), line->GetArg(1)))
            line->Log("[SPEECH_MANAGER] Warning entry is not valid -> %s = %s, %s", name, line->GetArg(0),
                      line->GetArg(1));
    }

    /// Null, with a log line, when there is no room for the group.
    LINES* AddGroup(const INIFILE_LINE_DATA* line) const
    {
        const HASHNAME name(line->GetKeyword());
        LINES* const known = findLines(name, logic);
        if (known || name == group)
            return known;
        if (s_speech->groups.size() == SPEECH::GROUPS) {
            line->Log("ERROR: Too many groups in SPEECH.INI (current limit=%d)", static_cast<int32_t>(SPEECH::GROUPS));
            return nullptr;
        }
        s_speech->groups.push_back({.name = name, .lines = {}});
        return findLines(name, logic);
    }

    SPEECH_LOGIC logic = SPEECH_LOGIC::NONE;
    HASHNAME group;  ///< Of the last line of this section.
};

}  // namespace

void SPEECH_MANAGER::LevelOpen()
{
    if (const char* file = LEVEL::GetIni()->Lookup("speech", 0, LEVELINI_FILES))
        Load(LEVEL_FILE("%s", file).path);
}

void SPEECH_MANAGER::LevelClose()
{
    delete s_speech;
    s_speech = nullptr;
}

void SPEECH_MANAGER::Load(const char* fileName)
{
    LevelClose();
    if (!FILE_exists(fileName))
        return DEBUG_printf("[SPEECH_MANAGER] there is no %s: nobody speaks\n", fileName);
    s_speech = new SPEECH;
    SPEECH_READER reader;
    INIFILE(fileName).Process(reader);
    for (GROUP& group : s_speech->groups)
        for (LINES& lines : group.lines)
            if (lines.count > 1)
                lines.next = static_cast<int32_t>(RAND_getInt() % static_cast<uint32_t>(lines.count));
}

void SPEECH_MANAGER::Update(float seconds)
{
    if (!s_speech)
        return;
    if (s_speech->pause > 0)
        s_speech->pause -= seconds;
    else if (s_speech->repeatPause > 0)
        s_speech->repeatPause -= seconds;
}

const AUDIO_PARAMS* SPEECH_MANAGER::GetLine(HASHNAME group, SPEECH_LOGIC logic, bool force)
{
    LINES* const lines = findLines(group, logic);
    if (!lines || lines->count == 0)
        return nullptr;
    const bool isRepeated = group == s_speech->lastGroup;
    if (!force && (s_speech->pause > 0 || (s_speech->repeatPause > 0 && isRepeated)))
        return nullptr;
    const AUDIO_PARAMS& entry = s_speech->entries[lines->first + lines->next];
    lines->next = (lines->next + 1) % lines->count;
    if (!entry.IsBound())
        return nullptr;
    // A group that goes on and on has to wait longer each time.
    s_speech->repeatExtra = isRepeated ? SPEECH::PAUSE + s_speech->repeatExtra : 0;
    s_speech->lastGroup = group;
    s_speech->pause = SPEECH::PAUSE;
    s_speech->repeatPause = s_speech->repeatExtra;
    return &entry;
}

bool SPEECH_MANAGER::CopyCursor(HASHNAME group, SPEECH_LOGIC from, SPEECH_LOGIC to)
{
    const LINES* const source = findLines(group, from);
    LINES* const lines = findLines(group, to);
    if (!source || source->next >= lines->count)
        return false;
    lines->next = source->next;
    return true;
}

const char* SPEECH_MANAGER::GetLogicName(SPEECH_LOGIC logic)
{
    return logic > SPEECH_LOGIC::NONE && logic < SPEECH_LOGIC::COUNT ? LOGIC[static_cast<size_t>(logic)].name
                                                                     : "UNKNOWN";
}
