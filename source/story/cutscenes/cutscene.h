/// Cut scenes: small ini files of timed events, which run while the game goes on. Those of a level lie in its
/// "cutscene" folders; the outcome "cutscene NAME" plays one, as "CutSceneManager start NAME" on the console does.
///
///     [0]                              ; seconds from the start, or [FRAME 45]: 30 a second
///     PlayerPause
///     CameraCutTo 3 gate
///     [3]
///     PlayerResume
///
/// Life cycle: CutSceneManager::Open, Load while a level opens, each frame Update, each level LevelClose, Close. The
/// events are in events.h.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/containers/hashname.h"

class CutSceneEventCommand;

/// A moment of a scene.
struct CutSceneTime {
    std::vector<std::unique_ptr<CutSceneEventCommand>> events;
};

class CutScene
{
public:
    explicit CutScene(HASHNAME name);
    ~CutScene();
    void Read(const char* file);  ///< In place of what it had.
    const char* GetFile() const { return m_file.c_str(); }

    bool Start();                                    ///< From its beginning. False: it runs already, or is empty.
    float Update(float seconds, bool skip = false);  ///< Returns the seconds that are left; below 0: it does not run.
    void Finish(HASHNAME event);                     ///< All its events of that name, for this time.

    const HASHNAME name;  ///< The file's, without folder and extension.
    int32_t users = 0;    ///< Those who loaded it.

private:
    friend class CUT_SCENE_READER;
    template<class CALL>
    void ForEachEvent(CALL call);
    float GetRemaining() const { return m_elapsed < 0 ? -1 : m_length - m_elapsed; }
    void End();
    void UpdateLateEvents(float seconds);

    std::string m_file;
    std::map<float, CutSceneTime> m_times;  ///< By their seconds from the start.
    float m_length = -1;
    float m_elapsed = -1;  ///< Below 0: it does not run. What is left of a long scene is too large to be counted down.
    bool m_isInterruptable = true;
    bool m_hasLateEvents = false;  ///< They wait for the player, although the scene has ended.
};

namespace CutSceneManager {
void Open();
void Close();
CutScene* Load(const char* file);  ///< An ini file, with its path. Null: there is none.
CutScene* Find(HASHNAME name);     ///< Null: it is not loaded.
bool Free(CutScene* scene);        ///< Once for each Load. False: it is not loaded.
bool IsPlaying();                  ///< One of them runs.
void Update(float seconds);
void LevelClose();  ///< Frees all that are left.
}  // namespace CutSceneManager
