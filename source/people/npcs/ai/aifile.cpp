#include "npcs/ai/aifile.h"

#include <algorithm>
#include <cstdio>

#include "base/containers/hashname.h"
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "npcs/ai/brain.h"
#include "npcs/ai/names.h"

namespace {

constexpr size_t ROWS = 100;

struct NAMES {
    HASHNAME settings, logic, logicOverride;
    bool operator==(const NAMES&) const = default;
};

struct REGISTRY {
    struct ENTRY {
        NAMES names;
        std::unique_ptr<AI_FILE> file;
    };
    std::vector<ENTRY> files;
    std::vector<std::byte> bytes;   ///< Of all configs, one behind the other.
    std::vector<uint32_t> configs;  ///< Where each begins.
};
constinit REGISTRY* s_registry = nullptr;

// ---- Reading --------------------------------------------------------------------------------------------------------

void readAffiliation(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        *static_cast<int32_t*>(field) = AI::ReadAffiliation(*line);
}

constexpr INIFILE_KEYWORD INIT_KEYS[] = {
    {"health",              INI_TYPE::Float,    1,               offsetof(AI_FILE_INIT, health)},
    {"affiliation",         INI_TYPE::Function, readAffiliation, offsetof(AI_FILE_INIT, affiliation)},
    {"sight",               INI_TYPE::Float,    2,               offsetof(AI_FILE_INIT, sightDistance)},
    {"hearing",             INI_TYPE::Float,    1,               offsetof(AI_FILE_INIT, hearing)},
    {"secs_per_bullet",     INI_TYPE::Float,    1,               offsetof(AI_FILE_INIT, secsPerBullet)},
    {"bullets_per_burst",   INI_TYPE::Float,    1,               offsetof(AI_FILE_INIT, bulletsPerBurst)},
    {"secs_between_bursts", INI_TYPE::Float,    1,               offsetof(AI_FILE_INIT, secsBetweenBursts)},
    {},
};

struct INIT_READER : INIFILE_READER {
    explicit INIT_READER(AI_FILE_INIT& itsInit) : init(itsInit) {}
    void OnSection(INIFILE_LINE_DATA* line) override { isInit = STRING_isSame(line->GetKeyword(), "init"); }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (isInit)
            line->TryProcess(&init, INIT_KEYS);
    }

    AI_FILE_INIT& init;
    bool isInit = false;
};

struct STATE_READER : INIFILE_READER {
    explicit STATE_READER(std::vector<AI_TRANSITION>& itsRows) : rows(itsRows) {}
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        state = AI_STATE::GetStateId(line->GetKeyword());
        if (state == AI_STATE_ID::NONE && !STRING_isSame(line->GetKeyword(), "init"))
            line->Report("there is no such state");
    }

    /// state EVENT STATE [words], or "none" as the state.
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (state == AI_STATE_ID::NONE)
            return;
        if (!STRING_isSame(line->GetKeyword(), "state"))
            return line->ReportUnknown();
        if (!line->HasValues(2))
            return;
        const char *eventName = line->GetArg(0), *target = line->GetArg(1);
        const AI_EVENT_ID event = AI::GetEventId(eventName);
        const AI_STATE_ID newState = AI_STATE::GetStateId(target);
        const auto row = std::ranges::find_if(
            rows, [=, this](const AI_TRANSITION& its) { return its.state == state && its.event == event; });
        if (event == AI_EVENT_ID::UNKNOWN) {
            DEBUG_printf("AI:WARNING: Unknown event '%s' ignored in AI file\n", eventName);
            line->Report("it is about no event");
        } else if (STRING_isSame(target, "none")) {
            if (row != rows.end())
                rows.erase(row);
        } else if (newState == AI_STATE_ID::NONE) {
            DEBUG_printf("AI:WARNING: Unknown state '%s' ignored in AI file\n", target);
            line->Report("it leads to no state");
        } else if (row != rows.end() || DEBUG_expect(rows.size() < ROWS, "s_ascii.m_num_entries<AI_FILE_ASCII_TEMP_ENTRIES",
                                                      "ERROR: Temporary entry coversion memory overflow")) {
            line->Shift(3);
            const int32_t config = AI_FILE::PoolConfig(AI_STATE::CreateConfig(newState, line));
            *(row != rows.end() ? row : rows.emplace(row)) = {state, event, newState, config};
        }
    }

    std::vector<AI_TRANSITION>& rows;
    AI_STATE_ID state = AI_STATE_ID::NONE;
};

/// The first letter of a name picks its folder.
struct AI_PATH {
    explicit AI_PATH(const char* name)
    {
        const char* const folder = name ? AI_getFolder(*name) : nullptr;
        std::snprintf(path, sizeof path, folder ? "ai\\%s\\%s" : "%s%s", folder ? folder : "", name ? name : "");
    }
    bool Exists() const { return *path && FILE_exists(path); }

    char path[FILE_MAX_FILENAME];
};

void readSettings(const char* name, AI_FILE& file)
{
    const AI_PATH its(name);
    INIT_READER reader(file.init);
    if (its.Exists())
        INIFILE(its.path).Process(reader);
}

void readLogic(const char* name, AI_FILE& file)
{
    const AI_PATH its(name);
    STATE_READER reader(file.transitions);
    if (its.Exists())
        INIFILE(its.path).Process(reader);
}

}  // namespace

// ---- The level's files ----------------------------------------------------------------------------------------------

void AI_FILE::LevelOpen()
{
    s_registry = new REGISTRY;
}

void AI_FILE::LevelClose()
{
    delete s_registry;
    s_registry = nullptr;
}

const AI_FILE* AI_FILE::FindOrLoad(const char* settings, const char* logic, const char* logicOverride)
{
    const NAMES names = {settings, logic, logicOverride};
    const auto known = std::ranges::find(s_registry->files, names, &REGISTRY::ENTRY::names);
    if (known != s_registry->files.end())
        return known->file.get();
    for (const char* const name : {settings, logic, logicOverride})
        if (name && !AI_PATH(name).Exists())
            DEBUG_printf("AI:WARNING: There is no file '%s'\n", AI_PATH(name).path);
    auto file = std::make_unique<AI_FILE>();
    readSettings(settings, *file);
    readLogic(logic, *file);
    readSettings(logicOverride, *file);
    readLogic(logicOverride, *file);
    return s_registry->files.emplace_back(REGISTRY::ENTRY{names, std::move(file)}).file.get();
}

/// The bytes are looked for at the beginning of each config that is there, and may go on into the next ones.
int32_t AI_FILE::PoolConfig(const AI_STATE_CONFIG& config)
{
    auto& [files, bytes, configs] = *s_registry;
    if (config.size == 0)
        return NO_CONFIG;
    for (size_t i = 0; i < configs.size(); ++i)
        if (bytes.size() - configs[i] >= config.size && std::memcmp(&bytes[configs[i]], config.data, config.size) == 0)
            return static_cast<int32_t>(i);
    configs.push_back(static_cast<uint32_t>(bytes.size()));
    bytes.insert(bytes.end(), config.data, config.data + config.size);
    return static_cast<int32_t>(configs.size() - 1);
}

AI_STATE_CONFIG AI_FILE::GetConfig(int32_t index)
{
    AI_STATE_CONFIG config;
    if (index < 0 || !s_registry)
        return config;
    const auto& [files, bytes, configs] = *s_registry;
    const size_t begin = configs[index];
    config.size = static_cast<uint32_t>(std::min<size_t>(AI_STATE_CONFIG::MAXIMUM, bytes.size() - begin));
    std::memcpy(config.data, &bytes[begin], config.size);
    return config;
}
