/// Gets into a vehicle, rides in it, and gets out at the end of its spline: as its driver, or beside him.
///
///     state_driver van to_quay enter exit wharf    ; vehicle, spline or "nospline", nodes for the way to it
///     state_passenger van enter exit wharf
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"
#include "npcs/ai/state.h"

class CCar;
enum class SEAT_ACTION;

class AI_STATE_RIDE : public AI_STATE
{
public:
    void Enter(const AI_STATE_CONFIG& config) override;
    void Update(float seconds, const AI_STATE_CONFIG& config) override;
    void Exit() override;

protected:
    enum WORD : uint32_t { ENTERS = 1, EXITS = 2 };
    struct WORDS {
        HASHNAME vehicle;
        uint32_t flags;
        HASHNAME nodes;
    };
    static AI_STATE_CONFIG ReadWords(INIFILE_LINE_DATA* line, bool isDriver);

    struct PLACE;  ///< What differs between the two.
    AI_STATE_RIDE(NPC& npc, const PLACE& place) : AI_STATE(npc), m_place(place) {}
    static const PLACE DRIVER, PASSENGER;

private:
    enum STEP { NOWHERE, RIDING, WALKING, GETTING_IN, GETTING_OUT, OUTSIDE };
    static WORDS GetWords(const AI_STATE_CONFIG& config, bool isDriver);
    void WalkToDoor(CCar& car, float seconds);
    void SitDown(CCar& car, const AI_STATE_CONFIG& config);
    void Ride(CCar& car, bool exits);
    void StayInside(const CCar* car);
    void SetInside(bool on);
    void Play(SEAT_ACTION action);

    const PLACE& m_place;
    HASHNAME m_vehicle, m_nodes;
    VEC3 m_start = {};  ///< Where the vehicle stood when the man set out.
    STEP m_step = NOWHERE;
    bool m_hasArrived = false, m_isOnLastWay = false;  ///< The vehicle is deleted at its end.
};

class AI_STATE_DRIVER : public AI_STATE_RIDE
{
public:
    explicit AI_STATE_DRIVER(NPC& npc) : AI_STATE_RIDE(npc, DRIVER) {}
    AI_STATE_ID GetId() const override { return AI_STATE_ID::DRIVER; }
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line) { return ReadWords(line, true); }
};

class AI_STATE_PASSENGER : public AI_STATE_RIDE
{
public:
    explicit AI_STATE_PASSENGER(NPC& npc) : AI_STATE_RIDE(npc, PASSENGER) {}
    AI_STATE_ID GetId() const override { return AI_STATE_ID::PASSENGER; }
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line) { return ReadWords(line, false); }
};
