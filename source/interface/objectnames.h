/// The objects that code looks for in layouts: a table for each screen. The builder says when a layout lacks one, and
/// code that names one that is not listed does not compile.
#pragma once
#include <string_view>

#include "base/containers/hashname.h"

struct UI_LAYOUT_NAMES {
    const char* layout;
    std::string_view objects;  ///< Separated by blanks.
};

constexpr UI_LAYOUT_NAMES UI_LAYOUTS[] = {
    {"Main", "resumegame SaveGame LevelSelect Options quit"},
};
