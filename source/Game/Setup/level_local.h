#pragma once
#include "Game/Setup/level.h"

void LEVEL_updateGlobalEntities(float seconds);
