/// Plays a list of clips, and raises "event_force" when it is over. A list of one or none is over at once.
///
///     state_anim loop random SMOKE WARM_HANDS
#pragma once
#include "npcs/ai/state.h"

class AI_STATE_ANIM : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::ANIM; }
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;

private:
    static constexpr int32_t MAXIMUM = 8, NOT_STARTED = -1;
    struct WORDS {
        int32_t count;
        uint32_t flags;
        int32_t clips[MAXIMUM];
    };
    static_assert(sizeof(WORDS) == 40);

    int32_t m_next = NOT_STARTED;
    int32_t m_clips[MAXIMUM] = {};
};
