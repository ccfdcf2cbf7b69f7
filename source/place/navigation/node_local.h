/// What nodes and covers share.
#pragma once
#include <vector>

#include "navigation/node.h"

/// Nodes of one name. The first stays the first; those that follow stand newest first.
struct NAVSET {
    HASHNAME name;
    std::vector<NAVNODE*> nodes;
    std::vector<NAVNODE*> covers;  ///< The oldest first.
};
NAVSET* NAVSET_find(HASHNAME name);  ///< Null: no node has it.
