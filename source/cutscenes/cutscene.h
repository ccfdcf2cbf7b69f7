/// Stands in until the real thing is there: none is found.
/// Cut scenes: small ini files of timed events, which run while the game goes on.
/// Life cycle: CutSceneManager::Open, Load while a level opens, each frame Update, each level LevelClose, Close.
#pragma once

class CutScene
{
public:
    bool Start() { return false; }  ///< From its beginning. False: it runs already, or is empty.
};

namespace CutSceneManager {
inline void Open() {}
inline void Close() {}
inline CutScene* Load(const char*) { return nullptr; }  ///< Of an ini file, with its path. Null: there is none.
inline CutScene* Find(const char*) { return nullptr; }  ///< By the file's bare name.
inline void Free(CutScene*) {}                          ///< Once for each Load.
inline bool IsPlaying() { return false; }
inline void Update(float) {}
inline void LevelClose() {}  ///< Frees all that are left.
}  // namespace CutSceneManager
