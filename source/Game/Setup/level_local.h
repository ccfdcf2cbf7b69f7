#pragma once
#include "Game/Setup/level.h"

void LEVEL_updateGlobalEntities(float seconds);

/// One frame while the game stands still: shows what was drawn for the interface in the last one.
void LEVEL_runWaitFrame();
