/// Crouches in fear, an enemy with raised hands, and whimpers when the player is near.
///
///     state_cower COWER       ; a clip of his own, if he has one
#pragma once
#include "npcs/ai/state.h"

class AI_STATE_COWER : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::COWER; }
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;

private:
    float m_seconds = 0;  ///< Since he whimpered.
};
