/// How a sound in the room reaches the listener's ears.
#pragma once

struct VECTOR {
    float x, y, z;
};

struct EARS {
    VECTOR position = {0, 0, 0};
    VECTOR right = {1, 0, 0};
    float rolloff = 1;

    void Turn(const VECTOR& front, const VECTOR& top);
};

struct SOURCE {
    VECTOR position = {0, 0, 0};
    float minimum = 1, maximum = 1e9f;  ///< Between these distances the volume falls.
    unsigned mode = 0;                  ///< DS3DMODE_
};

struct GAIN {
    float left, right;
};

GAIN ROOM_hear(const EARS& ears, const SOURCE& source);
