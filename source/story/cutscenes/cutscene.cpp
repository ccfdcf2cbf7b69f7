#include "cutscenes/cutscene.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/files/files.h"
#include "cutscenes/events.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "levels/level.h"
#include "player/player.h"
#include "session/state.h"

namespace {

constexpr float FRAME = 0.033333335f;

}  // namespace

// ---- The file -------------------------------------------------------------------------------------------------------

class CUT_SCENE_READER : public INIFILE_READER
{
public:
    CUT_SCENE_READER(CutScene& scene, const char* folder) : m_scene(scene), m_folder(folder) {}
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    CutScene& m_scene;
    const char* m_folder;
    float m_time = 0;
    CutSceneTime* m_current = nullptr;  ///< Null before the first one.
};

void CUT_SCENE_READER::OnSection(INIFILE_LINE_DATA* line)
{
    constexpr HASHNAME NON_INTERRUPTABLE[] = {"non_interruptable"_name, "non_interuptable"_name,
                                              "non interruptable"_name, "non interuptable"_name};
    const HASHNAME word(line->GetKeyword());
    if (word.FindIn(NON_INTERRUPTABLE, std::size(NON_INTERRUPTABLE)) >= 0) {
        m_scene.m_isInterruptable = false;
        return;
    }
    const bool isFrame = word == "frame"_name;
    if (isFrame && !line->HasValues(1))
        return;
    m_time = isFrame ? line->GetFloat(0) * FRAME : static_cast<float>(INIFILE_readNumber(line->GetKeyword()));
    if (!isFrame && line->GetKeyword()[std::strspn(line->GetKeyword(), "+-.0123456789eE")])
        line->Log("%s is no time, and counts as %g", line->GetKeyword(), m_time);
    else
        line->ReportBeyond(isFrame ? 1 : 0);
    m_current = &m_scene.m_times[m_time];
    m_scene.m_length = std::max(m_scene.m_length, m_time);
}

void CUT_SCENE_READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (!m_current)
        return line->Report("an event before the first time");
    if (CutSceneEvent::AddEvent(*m_current, *line, m_folder))
        m_scene.m_length = std::max(m_scene.m_length, m_time + m_current->events.back()->duration);
}

CutScene::CutScene(HASHNAME itsName) : name(itsName) {}
CutScene::~CutScene() = default;

void CutScene::Read(const char* file)
{
    char folder[FILE_MAX_FILENAME];
    FILE_stripFilename(file, folder);
    m_file = file;
    m_times.clear();
    m_length = m_elapsed = -1;
    m_isInterruptable = true;
    CUT_SCENE_READER reader(*this, folder);
    INIFILE(file).Process(reader);
    m_length += FRAME;
}

// ---- Its run --------------------------------------------------------------------------------------------------------

template<class CALL>
void CutScene::ForEachEvent(CALL call)
{
    for (auto& [time, moment] : m_times)
        std::ranges::for_each(moment.events, [&](const auto& event) { call(*event); });
}

bool CutScene::Start()
{
    if (GetRemaining() > 0)
        return false;
    m_elapsed = m_length < 0 ? -1 : 0;
    m_hasLateEvents = false;
    if (PLAYER* const player = MAIN_getPlayer())
        player->SetCollisionEnabled(true);
    ForEachEvent([](CutSceneEventCommand& event) { event.Reset(); });
    return Update(0) > 0;
}

float CutScene::Update(float seconds, bool skip)
{
    if (m_elapsed < 0) {
        if (m_hasLateEvents)
            UpdateLateEvents(seconds);
        return GetRemaining();
    }
    if (skip && m_isInterruptable)
        seconds += m_length;
    const float start = m_elapsed, end = m_elapsed + seconds;
    for (auto& [time, moment] : m_times) {
        if (time > end)
            break;
        for (const auto& event : moment.events)
            event->Update(*this, time >= start, seconds);
    }
    m_elapsed = end;
    if (GetRemaining() < 0)
        End();
    return GetRemaining();
}

void CutScene::End()
{
    m_elapsed = -1;
    ForEachEvent([this](CutSceneEventCommand& event) {
        event.EndWithScene();
        m_hasLateEvents |= event.IsLate();
    });
}

void CutScene::UpdateLateEvents(float seconds)
{
    m_hasLateEvents = false;
    ForEachEvent([&](CutSceneEventCommand& event) {
        if (event.IsLate())
            event.Update(*this, false, seconds);
        m_hasLateEvents |= event.IsLate();
    });
}

void CutScene::Finish(HASHNAME event)
{
    ForEachEvent([=](CutSceneEventCommand& other) {
        if (HASHNAME(other.name) == event)
            other.Finish();
    });
}

// ---- All of them ----------------------------------------------------------------------------------------------------

namespace {

struct CUT_SCENES {
    std::vector<std::unique_ptr<CutScene>> scenes;
};
constinit CUT_SCENES* s_manager = nullptr;

HASHNAME getName(const char* file)
{
    char bareName[FILE_MAX_FILENAME];
    FILE_stripPath(file, bareName);
    FILE_stripExtension(bareName);
    return bareName;
}

/// CutSceneManager start NAME
void runConsoleLine(INIFILE_LINE_DATA* line)
{
    char path[FILE_MAX_FILENAME];
    if (GAMECONSOLE_isUsageWanted(line))
        return;
    if (HASHNAME(line->GetKeyword()) != "start"_name)
        return line->ReportUnknown();
    if (!line->HasValues(1))
        return;
    if (!LEVEL::FindFile("cutscene", line->GetString(0), ".ini", path))
        return line->Log("the level has no cut scene '%s'", line->GetString(0));
    CutScene* scene = CutSceneManager::Find(getName(path));
    if (scene)
        scene->Read(path);  // it may have changed
    else
        scene = CutSceneManager::Load(path);
    if (scene)
        scene->Start();
}

}  // namespace

void CutSceneManager::Open()
{
    if (s_manager)
        return;
    s_manager = new CUT_SCENES;
    GAMECONSOLE_addCommand("CutSceneManager", runConsoleLine);
}

void CutSceneManager::Close()
{
    delete s_manager;
    s_manager = nullptr;
    MAIN_setScenePlaying(false);
}

void CutSceneManager::LevelClose()
{
    s_manager->scenes.clear();
    MAIN_setScenePlaying(false);
}

CutScene* CutSceneManager::Load(const char* file)
{
    CutScene* scene = Find(getName(file));
    const bool isNew = !scene && s_manager && FILE_exists(file);
    if (isNew)
        scene = s_manager->scenes.emplace_back(std::make_unique<CutScene>(getName(file))).get();
    if (scene)
        ++scene->users;
    if (isNew)
        scene->Read(file);  // its pictures in picture may have commands that load it, too, and are freed at once
    return scene;
}

CutScene* CutSceneManager::Find(HASHNAME name)
{
    if (!s_manager)
        return nullptr;
    const auto found = std::ranges::find(s_manager->scenes, name, [](const auto& scene) { return scene->name; });
    return found == s_manager->scenes.end() ? nullptr : found->get();
}

bool CutSceneManager::Free(CutScene* scene)
{
    if (!DEBUG_require(scene, "pScene", "CutSceneManager::Free (Null Scene Passed)") || !s_manager)
        return false;
    const auto found = std::ranges::find(s_manager->scenes, scene, [](const auto& other) { return other.get(); });
    if (found == s_manager->scenes.end())
        return false;
    if (--scene->users == 0) {
        const std::unique_ptr<CutScene> last = std::move(*found);  // its screens may play others, and free them now
        s_manager->scenes.erase(found);
    }
    return true;
}

bool CutSceneManager::IsPlaying()
{
    return MAIN_isScenePlaying();
}

void CutSceneManager::Update(float seconds)
{
    if (!s_manager || GAMECONSOLE_isDefinedHash("CUTSCENEDISABLED"_name))
        return;
    MAIN_setScenePlaying(false);
    for (size_t i = 0; i < s_manager->scenes.size(); ++i)  // screens that come back load the scenes that they play
        if (s_manager->scenes[i]->Update(seconds) >= 0)
            MAIN_setScenePlaying(true);
}
