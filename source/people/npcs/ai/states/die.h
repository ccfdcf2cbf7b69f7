/// Dies at once, for scripts.
///
///     state_die onfire delete       ; burning; without a corpse
#pragma once
#include "npcs/ai/state.h"

class AI_STATE_DIE : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::DIE; }
    void Update(float seconds, const AI_STATE_CONFIG& config) override;
};
