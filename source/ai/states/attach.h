/// Rides on a vehicle and shoots at the player from there. Whoever fires back makes him duck.
///
///     state_attach helicopter
#pragma once
#include "ai/state.h"
#include "base/containers/hashname.h"

class CCar;
class PLAYER;

class AI_STATE_ATTACH : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;

private:
    void GetOff();
    bool Ducks(const CCar& car, float seconds);
    void Shoot(const PLAYER& player);

    HASHNAME m_vehicle;  ///< It may be deleted under him.
    bool m_isReloading = false;
    float m_health = 0, m_damage = 0;  ///< And what his vehicle had taken, before they were hit.
    float m_lastTime = -1;             ///< When he last sat there.
    float m_duckSeconds = 0;           ///< Until he looks out again.
};
