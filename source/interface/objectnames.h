/// The objects that code looks for in layouts: a table for each screen. The builder says when a layout lacks one, and
/// code that names one that is not listed here does not compile.
#pragma once
#include <string_view>

#include "base/containers/hashname.h"

struct UI_LAYOUT_NAMES {
    const char* layout;
    std::string_view objects;  ///< Separated by blanks.
};

constexpr UI_LAYOUT_NAMES UI_LAYOUTS[] = {
    {"Language", "english french german italian spanish"},
    {"Main", "resumegame SaveGame LevelSelect Options quit"},
    {"Options", "AudioOptions ControlOptions DifficultyOptions PerformanceOptions pc_button1"},
    {"DifficultyOptions", "easy medium hard easycheckbox mediumcheckbox hardcheckbox check pc_button1"},
    {"PerformanceOptions", "low medium high lowcheckbox mediumcheckbox highcheckbox check pc_button1"},
    {"PAUSE", "resumegame SaveGame restartgame Options quit levelname leveldate levelnum"},
};

/// The hash of an object's name: UI_findName("PAUSE", "quit").
consteval HASHNAME UI_findName(std::string_view layout, std::string_view object)
{
    for (const UI_LAYOUT_NAMES& names : UI_LAYOUTS)
        for (size_t place = layout == names.layout ? 0 : std::string_view::npos; place != std::string_view::npos;) {
            const size_t end = names.objects.find(' ', place);
            if (names.objects.substr(place, end - place) == object)
                return HASHNAME(object.data());
            place = end == std::string_view::npos ? end : end + 1;
        }
    throw "This object is not listed for the layout.";
}
