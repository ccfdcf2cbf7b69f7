/// Stands in for sounds that have a place in the level: there are none.
#pragma once

class SOUND_ENTITY
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
    static void UpdateAll(float /*seconds*/) {}  ///< Once a step.
};
