// How an event runs, and which class a line makes.
#include "cutscenes/events.h"

#include <algorithm>
#include <utility>

#include "base/strings/strings.h"
#include "cutscenes/eventnames.h"

// ---- Events that take their time ------------------------------------------------------------------------------------

void CutSceneEventTimed::Update(CutScene& scene, bool isDue, float seconds)
{
    if (!m_isRunning) {
        const bool isWanted = isDue && !m_isDone;
        m_isRunning = isWanted && Begin(scene);
        m_remaining = duration;
        if (isWanted && !m_isRunning && !std::exchange(m_isFailureTold, true))
            DEBUG_printf("%s (%d): %s does nothing: who or what it names is not there, dead, or outside all rooms\n",
                         scene.GetFile(), line, name);
        return;
    }
    Run(seconds);
    m_remaining -= seconds;
    if (IsOver())
        Stop();
}

void CutSceneEventTimed::Stop()
{
    if (std::exchange(m_isRunning, false))
        End();
}

// ---- Lines ----------------------------------------------------------------------------------------------------------

namespace {

const CUT_SCENE_EVENT_KIND* findKind(HASHNAME name)
{
    const std::span<const CUT_SCENE_EVENT_KIND> tables[] = {
        CutSceneEvent_getCommands(), CutSceneEvent_getScreenEvents(), CutSceneEvent_getPlayerEvents(),
        CutSceneEvent_getPeopleEvents()};
    for (const auto kinds : tables) {
        const auto kind = std::ranges::find_if(kinds, [=](const auto& row) { return HASHNAME(row.name) == name; });
        if (kind != kinds.end())
            return &*kind;
    }
    return nullptr;
}

}  // namespace

bool CutSceneEvent::AddEvent(CutSceneTime& time, INIFILE_LINE_DATA& data, const char* folder)
{
    const CUT_SCENE_EVENT_KIND* const kind = findKind(data.GetKeyword());
    const auto isMeant = [&](const char* name) { return STRING_isSame(name, data.GetKeyword()); };
    if (!kind && std::ranges::none_of(CUT_SCENE_EVENT_NAMES, isMeant))
        data.ReportUnknown();
    else if (!kind || !kind->make)
        data.Report("films may name this event, but it does nothing");
    if (!kind || !data.HasValues(kind->values) || !kind->make)
        return false;
    CUT_SCENE_LINE line(data, folder);
    std::unique_ptr<CutSceneEventCommand> event(kind->make(line));
    event->name = kind->name;
    event->line = data.GetPlace().line;
    if (line.GetFault() != SCRIPT_LINE::NONE)
        return false;
    if (kind->values && line.HasUnread())  // commands take anything
        data.ReportBeyond(kind->values);
    time.events.push_back(std::move(event));
    return true;
}
