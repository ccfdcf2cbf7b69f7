/// The records of sound bank files, little-endian. Offsets count from the start of the file.
///
/// A ".wsb" file says what sounds are: its cues name sounds, of which one is picked at random, and a sound names waves.
/// A ".wwb" file holds the waves.
#pragma once
#include <cstdint>

// ---- .wsb: the header, the offsets of all sounds, the offsets of all cues -------------------------------------------

struct SOUND_BANK_HEADER {
    uint32_t soundCount, cueCount, unused[10];
};

/// Followed by the numbers of its sounds.
struct CUE_RECORD {
    uint32_t name;  ///< Hash, in exact case.
    uint32_t soundCount;
};

/// Followed by the offsets of its tracks. Only the first is played.
struct SOUND_RECORD {
    uint32_t unused0;
    uint32_t category;
    uint32_t unused1;
    uint32_t isPlaced;      ///< Has a place in the room.
    uint32_t isFullVolume;  ///< Others are 6 decibels softer.
    int32_t volume;         ///< Hundredths of a decibel, 0 or less.
    uint32_t frequency;
    uint32_t trackCount;
    uint32_t mode;  ///< DS3DMODE_
    float minimumDistance, maximumDistance, distanceScale;
    uint32_t unused2[2];
};

/// Followed by its waves.
struct TRACK_RECORD {
    uint32_t waveCount;
    uint32_t unused0;
    int32_t pitchDown, pitchUp;  ///< The range of a random pitch, in 1200ths of the frequency.
    uint32_t unused1[3];
    uint32_t fadeInTime;  ///< Milliseconds.
    uint32_t unused2[2];
    uint32_t fadeOutTime;
    uint32_t unused3[2];
    uint32_t isLooping;
};
struct WAVE_REFERENCE {
    uint32_t bankName, wave;
};

// ---- .wwb: the header, the waves, their samples ---------------------------------------------------------------------

struct WAVE_BANK_HEADER {
    char name[32];
    uint32_t waveCount;
    uint32_t mustBeZero;  ///< When the bank is loaded into memory.
};
struct WAVE_RECORD {
    uint32_t offset;
    uint32_t rate;
    uint16_t bits, channels;
    uint32_t length;                 ///< Bytes.
    uint32_t loopStart, loopLength;  ///< With a length, the first second already wraps to the start of the wave.
};

static_assert(sizeof(SOUND_BANK_HEADER) == 48 && sizeof(SOUND_RECORD) == 56 && sizeof(TRACK_RECORD) == 56);
static_assert(sizeof(WAVE_BANK_HEADER) == 40 && sizeof(WAVE_RECORD) == 24);
