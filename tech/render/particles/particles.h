/// The particle engine plays effects that files describe. An effect is a group of systems; a system is a fixed number
/// of slots for particles, and a list of operators that emit, move, age and draw what lives in them (operators.h).
///
///     VQPE_GROUP* dust = VQPE_loadFile("effects/dust.pea");  // a template: it is not played itself
///     VQPE_groupDeactivate(dust);
///     VQPE_GROUP* effect = VQPE_groupCreate(dust);
///
///     VQPE_groupActivate(effect);
///     for (VQPE_SYSTEM* system = effect->systems; system; system = system->next) {
///         VQPE_systemPurge(system);
///         VQPE_systemSetMatrix(system, &place);
///         VQPE_systemStart(system);
///     }
///
///     VQPE_setCamera(camera);  // each frame, for each camera
///     VQPE_update(seconds * 30);  // 0 for all cameras but the first
///
/// Life cycle: VQPE_init behind VQLIB_open; VQPE_shutdown. One thread at a time: the loading thread may load effects,
/// because the main thread plays none before the level is open.
#pragma once
#include <cstdint>

#include "render/links/links.h"

struct MEM_POOL_BLIST;
struct VQ_Camera;
struct VQPE_GROUP;
struct VQPE_OPERATOR;
struct VQPE_SYSTEM;

struct VQPE_ENGINE {
    VQPE_GROUP* groups;  ///< The newest first.
    float noise[4][4];
    float timeStep;  ///< In thirtieths of a second, as every time in effect files.
    VQ_Camera* camera;
};
extern VQPE_ENGINE* peEngine;  ///< Null: closed.

struct VQPE_GROUP {
    uint32_t fileHash, nameHash;
    VQPE_GROUP* next;
    VQPE_SYSTEM* systems;
    bool isActive;  ///< Others stand still and are not drawn. Ends when no system of the group runs any more.
    bool isInstance;
};

enum VQPE_SYSTEM_FLAG : uint32_t {
    VQPE_RUNNING = 1,
    VQPE_WARMUP_PENDING = 2,
    VQPE_STOP_REQUESTED = 4,  ///< Emits nothing; ends with its last particle.
    VQPE_SELF_DESTRUCT = 8,   ///< Stops by itself when its time is over,
    VQPE_SINGLE_SHOT = 0x10,  ///< or when the first particles live.
    VQPE_MATRIX_GIVEN = 0x20,
    VQPE_MATRIX_MISSING = 0x40,
    VQPE_DUPLICATE = 0x80,
    VQPE_SCREEN_UVS = 0x200,  ///< Shows what is behind it.
    VQPE_CULLED = 0x400,
    VQPE_ALIGN_X = 0x800,  ///< By its name: the caller turns this axis into the effect's direction.
    VQPE_ALIGN_Y = 0x1000,
    VQPE_ALIGN_Z = 0x2000,
};

/// Values of the particles.
enum VQPE_STREAM : uint32_t {
    VQPE_STREAM_LIFESPAN,  ///< 0: the slot is free.
    VQPE_STREAM_AGE,       ///< 0 in the pass that emits the particle.
    VQPE_STREAM_POSITION,  ///< In the world, as the velocity.
    VQPE_STREAM_VELOCITY,
    VQPE_STREAM_COLOUR,  ///< Red, green, blue and alpha from 0 to 255.
    VQPE_STREAM_SCALE,
    VQPE_STREAM_UV,
    VQPE_STREAMS
};

struct VQPE_SYSTEM {
    VQPE_SYSTEM* next;
    VQPE_GROUP* group;
    uint32_t nameHash;
    uint32_t flags;
    float warmUp;  ///< Passes that a start runs in advance.
    float startTime, timeLeft;
    VQ_MTXLINK link;  ///< The system's place.
    VEC3 previousPosition;
    VEC3 movement;  ///< Since the last update: drags particles along where an effect asks for it. The game sets it.
    uint32_t particleCount;
    float* streams[VQPE_STREAMS];  ///< One array for each component of a value; null until they are needed.
    uint32_t requiredStreams;      ///< Bits.
    VQPE_OPERATOR* operators;
    uint32_t liveCount;
    uint32_t youngestParticle;
    bool (*isVisible)(const VQPE_SYSTEM* system);  ///< The caller's test. Null: always.
    float boundingRadius;                          ///< For that test.
    int32_t renderPriority;
};

/// The pool has room for what fits into `poolSize` bytes on a 32-bit machine; the caller keeps the block lists' table.
void VQPE_init(uint32_t poolSize, MEM_POOL_BLIST* blockLists, uint32_t blockListCount);
void VQPE_shutdown();

VQPE_GROUP* VQPE_loadFile(const char* fileName);        ///< The last group in the file; null when there is none.
VQPE_GROUP* VQPE_groupCreate(const VQPE_GROUP* group);  ///< An instance of a template, or null.
void VQPE_groupActivate(VQPE_GROUP* group);
void VQPE_groupDeactivate(VQPE_GROUP* group);
void VQPE_groupDelete(VQPE_GROUP* group);

void VQPE_systemStart(VQPE_SYSTEM* system);
void VQPE_systemStop(VQPE_SYSTEM* system);   ///< The particles that live end their lives.
void VQPE_systemPurgeStreams(VQPE_SYSTEM* system);  ///< Ends all at once, and frees the particles' memory.
inline void VQPE_systemPurge(VQPE_SYSTEM* system)
{
    VQPE_systemPurgeStreams(system);
}
void VQPE_systemSetMatrix(VQPE_SYSTEM* system, const MTX* matrix);
void VQPE_systemSetParentLink(VQPE_SYSTEM* system, VQ_MTXLINK* parent);

void VQPE_setCamera(VQ_Camera* camera);
void VQPE_update(float timeStep);
