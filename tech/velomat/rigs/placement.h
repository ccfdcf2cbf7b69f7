/// Places a rig's elements in the world, one from another, and puts out of action what cannot be built.
#pragma once
#include "velomat/rigs/rig.h"

void RIG_placeElements(CRig* rig, const char* fileName);
