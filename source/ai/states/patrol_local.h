/// What the files of AI_STATE_PATROL share.
#pragma once
#include "ai/states/patrol.h"
#include "animation/anim.h"

constexpr ANIM_PLAY CALMLY = {.flags = ANIM_PLAY_RESTART | ANIM_PLAY_UNLESS_PLAYING, .blendSeconds = 0.35f};

// One bit for each word, as ReadConfig ors them into one number: `run` and `delay` together are 1
// + 8 = 9.
enum PATROL_WORD : uint32_t {
    RUNS = 1,
    TRIGGERS = 2,
    WAITS_FOR_GROUP = 4,
    DELAYS = 8,
    PLAYS_CLIPS = 0x10,
    HAS_MOVE_CLIP = 0x20,
    PLAYS_ANY = 0x40,
    CANNOT_FALL = 0x80,
    NAVIGATES = 0x100,
    PICKS_UP_HEALTH = 0x100000,  ///< Nothing does it.
    STARTS_AT = 0x200000
};
