/// What the sections of "entities.ini" say, for those who make entities of them. Each begins with the entity's name.
#pragma once
#include "base/containers/hashname.h"
#include "base/debug/reading.h"
#include "base/maths/maths.h"

constexpr uint32_t ENTITY_TEXT_SIZE = 128;
using ENTITY_TEXT = char[ENTITY_TEXT_SIZE];

struct ENTITY_NAMES {
    static constexpr uint32_t MAXIMUM = 8;
    HASHNAME list[MAXIMUM];
    uint32_t count;
};

/// Also of pickups and cars.
struct FURNITURE_LINES {
    ENTITY_TEXT name;
    ENTITY_TEXT model, cell;
    VEC3 position, rotation;  ///< Degrees.
    VEC3 scale = {1, 1, 1};
    VEC3 velocity;
    int32_t isVisible = 1;
    int32_t isGlobal;       ///< Of cars: updated wherever it is, as the next one.
    float openSections[14];  ///< From the bonnet on: degrees, 0 for closed ones.
    int32_t quantity = -1;  ///< Of ammunition.
    ENTITY_TEXT box;
    float respawnTime, respawnLimit;
};

struct TRIGGER_LINES {
    static constexpr uint32_t OUTCOMES = 10, OUTCOME_SIZE = 127;
    ENTITY_TEXT name;
    VEC3 position;
    int32_t isBox;
    VEC3 size;
    float radius;
    int32_t isEnabled;
    char outcomes[OUTCOMES][OUTCOME_SIZE];  ///< "O,command,value"
    DEBUG_PLACE places[OUTCOMES];           ///< Where they stand.
};

struct WAYPOINT_LINES {
    static constexpr int32_t ANIM_SLOTS = 5, SLOT_ANIMS = 8;
    ENTITY_TEXT name;
    ENTITY_TEXT group;
    VEC3 position;
    HASHNAME npcGroup;
    float order, delay;
    float velocity = 99999;
    ENTITY_NAMES waitTriggers, tripTriggers;
    int32_t isLooped;
    int32_t animations[ANIM_SLOTS][SLOT_ANIMS];  ///< 0: none.
};

/// How people use a place behind a wall.
struct NAVCOVER_LINES {
    int32_t standing, over;  ///< They stand openly there; they rise to shoot over the top.
    int32_t kneelLeft, kneelRight, standLeft, standRight;  ///< They lean out, to their own left or right.
    int32_t hasFixedGun;
    float angle;                   ///< The heading of a man who looks at the wall.
    float rangeMinus, rangePlus;   ///< From this angle: where threats may be.
    float width;
    ENTITY_TEXT gun;
    int32_t gunFrames;
};

struct NAVNODE_LINES {
    static constexpr uint32_t LINKS = 4;
    ENTITY_TEXT name;
    ENTITY_TEXT set;
    VEC3 position;
    HASHNAME links[LINKS];
    int32_t linkLines[LINKS];  ///< Where they stand in the file.
    uint32_t linkCount;
    NAVCOVER_LINES cover;
};

struct MONSTERGEN_LINES {
    ENTITY_TEXT name;
    VEC3 position;
    int32_t isActive, isOnScreen, isRandom;
    int32_t waves, countPerWave;
    float delay;
    ENTITY_NAMES templates;
};

struct SOUND_LINES {
    static constexpr uint32_t GROUPS = 4, PORTALS = 4, NAME_SIZE = 32;
    enum TYPE : int32_t { CELL, CELL_PLUS, CELL_MINUS, WORLD };
    struct GROUP {
        HASHNAME cell;
        HASHNAME portals[PORTALS];
    };
    ENTITY_TEXT name;
    char bank[NAME_SIZE], sound[NAME_SIZE];
    VEC3 position;
    int32_t type, isActive;
    float distance;
    GROUP groups[GROUPS];
};
