/// What the player's arms do with a weapon is one long clip for each kind of weapon. These are its frames.
#pragma once
#include <cstdint>

#include "animation/clips.h"

struct FRAMES {
    float from, to;
    float GetLength() const { return from < to ? to - from : from - to; }
};

struct WEAPON_FRAMES {
    FRAMES raise, coverRaise, aim, coverAim;
    FRAMES shots[5];       ///< Each with its kick. Automatic guns go through three of them: long ones the first, others the last.
    float secondShot = 0;  ///< Of two guns: so many frames after the first one.
    float shell = 0;       ///< Where a pump gun throws it out.
    FRAMES lower, coverLower, reloadStart, reload, reloadEnd;
    FRAMES coverReloadStart, coverReload, coverReloadEnd;
    FRAMES reloadSound;
    float load;  ///< Where a single cartridge goes in.
};

/// How much of the arms comes from that clip: the first five by what he holds.
enum PLAYER_MORPH : int32_t {
    MORPH_NOTHING,
    MORPH_RAISED,
    MORPH_RELOAD,
    MORPH_LOWERED,
    MORPH_REST,
    MORPH_THROW,
    MORPH_FIXED,  ///< And two more, whatever he holds: maps 27 to 29.
};

struct WEAPON_CLIPS {
    float turnRate = 520;  ///< Of his legs on the spot, in degrees a second.
    int32_t morphMaps[5] = {35, 35, 35, 35, 25};
    uint16_t gesture = CLIP::PISTOL;  ///< Aimed ahead; behind it lie those to his right and to his left.
    WEAPON_FRAMES frames = {};
};
