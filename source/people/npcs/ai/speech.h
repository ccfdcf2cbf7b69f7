/// What people say. A level's speech file lists lines for each situation and group; they are said in turn, with pauses,
/// so that not everybody shouts at once.
///
///     [event seeenemy]
///     watch GLOBAL_EFFECTS HALT1        ; the group, a sound's bank and its name
///     watch GLOBAL_EFFECTS HALT2
///
/// Opened with the level; main thread afterwards.
#pragma once
#include "base/containers/hashname.h"

struct AUDIO_PARAMS;

enum class SPEECH_LOGIC : int32_t {
    NONE = -1, WHIMPER, COVERSHOOT, SHOT, DOUBLETAP, PLAYER_DOUBLETAP, SEEENEMY, SEEGRENADE, SEECORPSE, HEARNOISE,
    HEAREXPLOSION, GROUP_SHOT, GROUP_DEATH, GROUP_LOSTENEMY, GROUP_CHANGECOVER, ATTACHED_LOSTENEMY,
    ATTACHED_PLAYERNOTHIT, COUNT
};

class SPEECH_MANAGER
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void Load(const char* fileName);
    static void Update(float seconds);
    /// The next line, or null: somebody has just spoken, or there is none. With `force` the pauses do not count.
    static const AUDIO_PARAMS* GetLine(HASHNAME group, SPEECH_LOGIC logic, bool force);
    /// The next line of `to` becomes that with the number of the next line of `from`.
    static bool CopyCursor(HASHNAME group, SPEECH_LOGIC from, SPEECH_LOGIC to);
    static const char* GetLogicName(SPEECH_LOGIC logic);
};
