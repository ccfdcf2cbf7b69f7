#include <cstring>
#include <iterator>

#include "base/debug/profiler.h"
#include "console/console.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"

namespace {

struct SECTION { HASHNAME name; const char* shownName; };
constexpr SECTION SECTIONS[] = {
    {"MAIN",      "Main Loop"},       {"RENDER",      "Context Render"},      {"ALL",        "Game>All"},
    {"level",     "Game>Level"},      {"camera",      "Game>Camera"},         {"target",     "Game>Target"},
    {"model",     "Game>Model"},      {"fog",         "Game>Fog"},            {"projector",  "Game>Projectors"},
    {"anim_furn", "Game>AnimFurn"},   {"watcher",     "Game>NpcWatcher"},     {"speech",     "Game>SpeechManager"},
    {"cell",      "Game>Cell"},       {"bullet",      "Game>Bullet"},         {"objective",  "Game>Objectives"},
    {"timer",     "Game>EntityTimer"}, {"particles",  "Game>Particles"},      {"spline",     "Game>WaypointSpline"},
    {"cribs",     "Game>Cribs"},      {"constraints", "Game>Constraints"},    {"target",     "Game>Target"},
    {"audio",     "Game>Audio"},      {"furn",        "Furn>Update"},         {"furn_model", "Furn>UpdateModel"},
};
static_assert(std::size(SECTIONS) == static_cast<uint32_t>(DBG_SECTION::COUNT));

constinit PROFILER s_sections[std::size(SECTIONS)];
constinit const PROFILER* s_child = nullptr;  ///< Drawn within the others' bars.

/// Those that have a bar, and the one within the others' bars.
void timeWhatIsDrawn()
{
    uint32_t drawn = 0;
    for (size_t i = 0; i < std::size(SECTIONS); ++i)
        if (s_sections[i].flags & PROFILER_DRAW || &s_sections[i] == s_child)
            drawn |= 1u << i;
    DBG_TIMED::SetDrawn(drawn);
}

/// profiler child [NAME]: the time of that section is drawn within the others' bars.
void setChild(PROFILER* child)
{
    s_child = child;
    timeWhatIsDrawn();
    for (PROFILER& section : s_sections)
        section.parent = &section == child ? nullptr : child;
}

/// profiler NAME on|off
void showSection(INIFILE_LINE_DATA* line)
{
    PROFILER* section = DBG_findProfilerSection(line->GetKeyword());
    if (!section)
        CONSOLE_printf("Unknown profiler\n");
    else if (line->GetBool(0))
        section->flags |= PROFILER_DRAW;
    else
        section->flags &= ~PROFILER_DRAW;
    timeWhatIsDrawn();
}

void profilerCommand(INIFILE_LINE_DATA* line)
{
    if (std::strcmp(line->GetKeyword(), "?") == 0) {
        CONSOLE_printf("  profiler child <name>\n");
        CONSOLE_printf("  profiler <name> <on|off>\n");
        CONSOLE_printf("Usage:\n");
    } else if (HASHNAME(line->GetKeyword()) == "child"_name) {
        setChild(line->GetCount() ? DBG_findProfilerSection(line->GetString(0)) : nullptr);
    } else if (line->GetCount() == 1) {
        showSection(line);
    } else {
        CONSOLE_printf("ERROR\n");
    }
}

}  // namespace

void DBG_openProfiler()
{
    constexpr uint32_t TIMED_BUT_NOT_SHOWN =
        PROFILER_ENABLED | PROFILER_TIME_BAR | PROFILER_TARGET_BAR | PROFILER_LONG_TERM_BAR;
    GAMECONSOLE_addCommand("profiler", profilerCommand);
    for (size_t i = 0; i < std::size(SECTIONS); ++i) {
        s_sections[i].Init(-1, -1, 320, 3, 1.0f / 120);
        s_sections[i].flags = TIMED_BUT_NOT_SHOWN;
        s_sections[i].name = SECTIONS[i].shownName;
    }
}

PROFILER& DBG_getProfilerSection(DBG_SECTION section)
{
    return s_sections[static_cast<uint32_t>(section)];
}

PROFILER* DBG_findProfilerSection(HASHNAME name)
{
    for (size_t i = 0; i < std::size(SECTIONS); ++i)
        if (SECTIONS[i].name == name)
            return &s_sections[i];
    return nullptr;
}

PROFILER* DBG_TIMED::Start(DBG_SECTION section)
{
    PROFILER& profiler = DBG_getProfilerSection(section);
    profiler.Start();
    return &profiler;
}

void DBG_TIMED::Stop()
{
    m_profiler->Stop();
}
