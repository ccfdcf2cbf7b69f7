/// Goes berserk: he runs for his enemy and fires. Who burns does.
///
///     state_mental wharf preanim WAVE
#pragma once
#include "base/containers/hashname.h"
#include "npcs/ai/state.h"

class AI_STATE_MENTAL : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::MENTAL; }
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;

private:
    struct WORDS {
        HASHNAME nodes;
        int32_t clip;
    };
    static_assert(sizeof(WORDS) == 8);

    void Chase(float seconds);
    bool HasTarget();
    void Shoot(float seconds);

    HASHNAME m_nodes;
    float m_standOff = 0;  ///< Squared distance at which he stands and fires; 0: he runs.
    float m_standSeconds = 0;
    float m_barredSeconds = 0;  ///< Since something came before his muzzle.
};
