/// Rides on a vehicle and shoots at the player from there.
///
///     state_attach helicopter
#pragma once
#include "base/containers/hashname.h"
#include "npcs/ai/state.h"

class CCar;
class PLAYER;

class AI_STATE_ATTACH : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::ATTACH; }
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;
    void Exit() override;  ///< He stands beside it.

private:
    void GetOff();
    void Shoot(const PLAYER& player);

    HASHNAME m_vehicle;  ///< It may be deleted under him.
    bool m_isReloading = false;
    bool m_isOnLastWay = false;  ///< The vehicle is deleted at its end.
};
