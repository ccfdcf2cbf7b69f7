/// Stands in until the real thing is there: there are none.
/// Boxes that the player takes: ammunition, health, armour, and weapon crates, which open when he comes near.
#pragma once
#include "furniture/furniture.h"

class PICKUP : public FURNITURE
{
public:
    using FURNITURE::FURNITURE;
    bool Collect() { return false; }  ///< True: it is taken, and the player gets what is in it.
};
