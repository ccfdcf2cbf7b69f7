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
    {"AudioOptions", "music musicknob musicbar effects effectsknob effectsbar pc_button1"},
    {"ControlOptions", "inverty invertytext redefine sensitivity sensitivityknob sensitivitybar pc_button1"},
    {"ControlRedefine", "row_forward key_forward row_backward key_backward row_left key_left row_right "
                        "key_right row_walk key_walk row_crouch key_crouch row_cover key_cover row_zoom "
                        "key_zoom row_action key_action row_pickup key_pickup row_throw_item key_throw_item "
                        "row_attack key_attack row_reload key_reload row_next_weapon key_next_weapon "
                        "row_previous_weapon key_previous_weapon row_weapon_1 key_weapon_1 row_weapon_2 "
                        "key_weapon_2 row_weapon_3 key_weapon_3 row_dual_weapon key_dual_weapon "
                        "row_holster_weapon key_holster_weapon row_bullet_time key_bullet_time row_melee "
                        "key_melee row_retort_kill key_retort_kill restore pc_button1"},
    {"Profile", "title slot0 slot1 slot2 slotname0 slotname1 slotname2 picture0 picture1 picture2 pc_button1 "
                "playedname playedtime playednumber savedname savedtime savednumber"},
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
