/// Timers of the level: after a while they run the outcome list that bears their name. They may wait first, for a person
/// or for the end of a sound. The file that the level's ini file names as "timers" has a section for each:
///
///     [timer passage]
///     period   = 4                      ; seconds
///     activate = audio_end              ; when it begins to count
///     outcome  = portal passage open
#pragma once
#include <string>

#include "audio/sound.h"
#include "base/containers/hashname.h"
#include "npcs/ai/state.h"

class NPC;

class ENTITYTIMER
{
public:
    /// What has to happen before it counts.
    enum class WAIT : int32_t { NONE, NPC_ACTIVE, NPC_STATE, NPC_SPEECH, SOUND_END };

    static void LevelOpen();
    static void LevelClose();
    static void UpdateAll(float seconds);
    static HASHNAME MakeName(const char* name);  ///< Its outcome list has the same.
    static ENTITYTIMER* Find(HASHNAME madeName);  ///< Null: there is none.
    static ENTITYTIMER* FindByName(const char* name) { return Find(MakeName(name)); }

    explicit ENTITYTIMER(const char* name) : m_title(name), m_name(MakeName(name)) {}
    void Start(bool on);  ///< The timer counts at once, or never.
    void SetEnabled(bool on);
    void WaitForSound(uint32_t voice);

private:
    class READER;
    void Update(float seconds);
    bool IsWaitOver(NPC* npc) const;
    void ReportLoss();

    std::string m_title;
    HASHNAME m_name, m_npc;
    bool m_isEnabled = false, m_isCounting = false, m_isFinished = false, m_isLossTold = false;
    float m_period = -1;
    WAIT m_wait = WAIT::NONE;
    AI_STATE_ID m_state = AI_STATE_ID::ANIM;
    uint32_t m_sound = SOUND_NONE;
};
