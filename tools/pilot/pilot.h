/// Somebody who plays the game: the program "pilot" is the game itself, and follows a plan with real keys and mouse.
/// It looks where it goes, so a plan survives it when a wall is moved or a man stands elsewhere.
///
///     const PLAN yard("yard", [] {
///         GoTo(3, 8);
///         Tap("f");
///         Fight(30);
///         Picture("yard");
///     });
///
///     PLAN=yard build/game/pilot windowed yes width 640 height 480 level places/test
///
/// Pictures go to the folder that PICTURES names. DIARY=1 writes down what everybody does. He plays blindly, which is
/// quick; with SEEING=1 all is drawn, and each minute shows memory and frame times. HANDS=pad with "keyboard no" gives
/// him a pad in place of keys and mouse, SEED=7 another play of dice; MISSING=1 names whoever should be in the picture
/// and is not. What does not come true ends the program with a sentence.
#pragma once
#include <functional>
#include <string>

#include "base/maths/maths.h"
#include "tests/support/wishes.h"

class NPC;

class PLAN
{
public:
    PLAN(const char* name, void (*steps)());
};

namespace PILOT {

// ---- Time ----
constexpr float FRAME = 1 / 60.0f;  ///< Seconds.
void Wait(float seconds);
bool WaitUntil(const std::function<bool()>& condition, float seconds);             ///< Whether it came true.
void Expect(const std::function<bool()>& condition, float seconds, const char* what);  ///< It must.

// ---- Hands ----
bool HasPad();                      ///< The same plans run with keys and with a pad.
void Hold(const std::string& key);  ///< By its name in a script: platform/include/drive.h. Or "mouse left".
void Release(const std::string& key);
void Tap(const std::string& key, float seconds = 0.1f);
void MoveMouse(int x, int y);       ///< From wherever it is: turns the view.
void Type(const std::string& command);  ///< On the console.
/// The second one of a name is NAME_2. The last frames before it are drawn: shadows need SHADOWS_COME of them.
void Picture(const std::string& name, int frames = 4);
constexpr int SHADOWS_COME = 16;

// ---- The player ----
void WaitForControl();  ///< Until a level is open, and he may walk.
/// Who dies comes back at the last lamp. Until WaitForControl he then tries nothing more; a plan goes on by the section.
bool HasDied();
int GetSection();
struct TURN { float heading, pitch; };  ///< Degrees to the right, and up.
TURN FindTurn(const VEC3& point);       ///< From where he looks.
void TurnBy(const TURN& turn);          ///< One step of it, in one frame.
bool LookAt(const VEC3& point, float seconds = 1);
/// Walks there, round what is in the way. The height does not matter.
bool TryToGo(float x, float y, float seconds = 20, float distance = 0.8f);
void GoTo(float x, float y);       ///< He must arrive.
/// In places/test: "pistol1" is range_pistol1 of its entities.ini. He has it in his hand then.
void TakeFromTable(const std::string& thing);
void RemovePeople();               ///< All that are in the level.
NPC* FindEnemy(float distance);    ///< The nearest one alive whom he sees.
void Fight(float seconds, float distance = 40);  ///< Until nobody is left, or he has none in sight for a while.
VEC3 GetPlace();
bool IsSomebody(const char* name);               ///< A person of the level who is alive and there.
bool StrikeFromBehind(const char* name, float seconds = 30);  ///< Creeps up to him. Whether he is down.
void TakeGun();                                  ///< The nearest that lies within some metres, if he has none.
void Fail(const std::string& what);
void FindMissing();  ///< Each frame: missing.cpp.
}  // namespace PILOT
