/// Stands in for the level's timers: there are none.
#pragma once

class ENTITYTIMER
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static void UpdateAll(float /*seconds*/) {}  ///< Once a step.
};
