/// Stands in for what people know and decide: they see, hear and do nothing.
#pragma once
#include "ai/soundevents.h"
#include "ai/state.h"
#include "base/containers/hashname.h"

class AI_STATE_PATROL;

class AI
{
public:
    // ---- All ----
    static void UpdateFrame(float /*seconds*/) {}  ///< Once a frame, before the people.
    static void PostSoundEvent(const AI_SOUND_EVENT&) {}
    static void AllowShooting(bool /*on*/) {}  ///< Off, nobody fires. Each level begins with it on.
    static int32_t AffiliationFromHash(HASHNAME word) { return word == "player"_name ? 1 : 2; }

    // ---- One ----
    void ForceState(AI_STATE_ID id, const AI_STATE_CONFIG* config)  ///< At once. The config is copied.
    {
        m_state = id;
        static_cast<void>(config);
    }
    AI_STATE_ID GetStateId() const { return m_state; }
    AI_STATE_PATROL* GetPatrol() { return nullptr; }  ///< Null while he is not on his round.
    void RaiseEvent(AI_EVENT_ID /*event*/) {}         ///< He acts on it at his next update.

    void StartSpeech(int32_t /*voice*/) {}  ///< Of a sound that plays; his mouth moves with it.
    void StopSpeech() {}
    bool UpdateSpeech() { return false; }  ///< Whether he speaks.

private:
    AI_STATE_ID m_state = AI_STATE_ID::NONE;
};
