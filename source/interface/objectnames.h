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
    {"HUD", "health healthframe armour armourframe slowmotion slowmotionoff slowmotionon "
            "damage0 damage1 damage2 damage3 "
            "scope0 scope1 scope2 scope3 scope4 scope5 scope6 scope7 scope8 scope9 scope10 scope11 "
            "icon0 icon1 icon2 count0 count1 count2 clip0 clip1 clip2 secondgun pairhint weaponframe rounds weaponname "
            "thrownicon thrownname throwncount "
            "prompt0 prompt1 promptmain promptline0 promptline1 promptwide prompthigh "
            "hint hintground largehint largehintground largehintframe tracker trackerframe trackerlabel"},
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
