/// Where somebody's head turns, as scripts say it.
#pragma once
#include "base/containers/hashname.h"
#include "base/maths/maths.h"

struct NPC_LOOK {
    enum KIND { CLEAR, AT_PLAYER, AT_NPC, AT_FURNITURE, AT_POINT, TARGET_ON, TARGET_OFF } kind;
    HASHNAME entity = {};
    VEC3 point = {};
};
