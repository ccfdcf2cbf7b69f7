/// What a vehicle can do is written in a text beside its model, "van.ini" for "van":
///
///     [buildinfo]
///     description        = helicopter  ; without it: a car
///     max_forward_speed  = 20          ; miles an hour
///     accel_speed_factor = 10          ; a car does twice as many miles an hour at 60 frames a second
///     front_wheel_radius = 0.34        ; metres; also back_wheel_radius
///     engine_loop        = VAN         ; a sound of the bank "VEHICLE", heard while it moves
///     engine_watch       = VANWATCHED  ; in its place while a picture in the picture shows whom it hunts
///
/// How far its wheels are apart is measured at the model, unless `spanzf` (across) and `spanx` (along) say it.
#pragma once
#include <cstddef>

#include "base/containers/hashname.h"

struct VQ_MODEL;
struct VQ_OBJECT;

/// All that such a text can say. Most of it is for a simulation that vehicles no longer have.
struct VEHICLE_BUILD {
    static constexpr size_t NAME_SIZE = 64;

    char description[NAME_SIZE];
    std::byte unused1[204];
    float topSpeed;
    std::byte unused2[52];
    float speedFactor;
    std::byte unused3[36];
    float frontRadius, backRadius;
    std::byte unused4[16];
    float frontTrack, backTrack, wheelbase;
    std::byte unused5[164];
    char sounds[5][NAME_SIZE];  ///< Start, idle, moving, moving while its target is watched, stop.
};
static_assert(sizeof(VEHICLE_BUILD) == 884);

struct CVehicle {
    static constexpr size_t SECTIONS = 19;

    /// Measured at the model; 0 without wheels.
    struct MEASURES { float track, wheelbase; };
    void Build(const char* fileName, const MEASURES& measures);  ///< A missing file gives a car that stands still.
    void FindNodes(const VQ_MODEL* model, const HASHNAME (&names)[SECTIONS]);  ///< Null: all are missing.
    void EmptyHook() const {}  ///< For who gets in: there is nothing to do.

    VQ_OBJECT* nodes[SECTIONS] = {};  ///< The model's parts; null for those that it lacks.

    bool isHelicopter = false;
    float topSpeed = 0, speedFactor = 0;
    float track = 0, wheelbase = 0;
    float frontRadius = 0, backRadius = 0;
    char sounds[5][VEHICLE_BUILD::NAME_SIZE] = {};
};
