/// Stands in for the war that goes on round the player: there is peace.
#pragma once

class WarBubble
{
public:
    static void LevelOpen() {}
    static void LevelClose() {}
};
