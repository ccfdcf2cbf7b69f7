#pragma once
#include "levels/level.h"

void LEVEL_updateGlobalEntities(float seconds);
