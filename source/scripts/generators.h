/// Stands in for the places from which more and more people come: there are none.
#pragma once

class MONSTERGEN
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
};
