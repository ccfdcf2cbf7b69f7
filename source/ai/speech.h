/// Stands in for what people say: nothing is said. A level's speech file lists lines for each situation and group.
#pragma once
#include "base/containers/hashname.h"

struct AUDIO_PARAMS;

enum class SPEECH_LOGIC : int32_t {
    WHIMPER, COVERSHOOT, SHOT, DOUBLETAP, PLAYER_DOUBLETAP, SEEENEMY, SEEGRENADE, SEECORPSE, HEARNOISE, HEAREXPLOSION,
    GROUP_SHOT, GROUP_DEATH, GROUP_LOSTENEMY, GROUP_CHANGECOVER, ATTACHED_LOSTENEMY, ATTACHED_PLAYERNOTHIT, COUNT
};

class SPEECH_MANAGER
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static void Update(float /*seconds*/) {}
    /// The next line, or null: somebody has just spoken, or there is none. With `force` the pauses do not count.
    static const AUDIO_PARAMS* GetLine(HASHNAME /*group*/, SPEECH_LOGIC /*logic*/, bool /*force*/) { return nullptr; }
    /// The next line of `to` becomes that with the number of the next line of `from`.
    static bool CopyCursor(HASHNAME /*group*/, SPEECH_LOGIC /*from*/, SPEECH_LOGIC /*to*/) { return false; }
};
