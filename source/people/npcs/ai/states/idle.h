/// States in which a man does nothing by himself.
///
///     state_flee anybody       ; who shall run gets a route; nobody reads the name
///     state_cutscene           ; the cut scene moves him
#pragma once
#include "npcs/ai/state.h"

class AI_STATE_FLEE : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA* line);

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::FLEE; }
};

class AI_STATE_CUTSCENE : public AI_STATE
{
public:
    static AI_STATE_CONFIG ReadConfig(INIFILE_LINE_DATA*) { return {}; }

    using AI_STATE::AI_STATE;
    AI_STATE_ID GetId() const override { return AI_STATE_ID::CUTSCENE; }
};
