// Start and end of the sound system, its thread, and what all sounds share.
#include "audio/sound.h"

#include <algorithm>
#include <drive.h>
#include <utility>

#include "audio/sound_local.h"
#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/memory/pools.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"
#include "base/strings/strings.h"

constinit SOUND_STATE sound_state{};

namespace {

constexpr float ROLLOFF = 0.5f;
// Up is towards negative z.
constexpr VEC3 TOP = {0, 0, -1};
// A sleep of 16 ms gives roughly the 60 ticks a second by which the engine counts its fades.
constexpr uint32_t ABOVE_NORMAL = 3, TICK_TIME = 16;

constexpr const char* SOUND_REVERB_NAMES[] = {
    "NoReverb",    "Generic", "PaddedCell", "Room",   "BathRoom",        "LivingRoom", "StoneRoom",     "Auditorium",
    "ConcertHall", "Cave",    "Arena",      "Hangar", "CarpetedHallway", "Hallway",    "StoneCorridor", "Alley",
    "Forest",      "City",    "Mountains",  "Quarry", "Plain",           "ParkingLot", "SewerPipe",     "Underwater",
};

uint32_t SOUND_ThreadMain(void*)
{
    do {
        THREAD_sleep(TICK_TIME);
        DoTick();
    } while (!THREAD_isDestroyRequested(nullptr));
    return 0;
}

uint32_t tickWithFrame(const MSG_HANDLE*)
{
    DoTick();
    return 0;
}

/// Sounds go on while the program loads, so they have a thread. A driven program's clock moves by frames, and so do its
/// sounds: the same run then writes the same samples.
void startTicking()
{
    if (DRIVE_isOn()) {
        MSG_addHandler(tickWithFrame, "SYSMSG_FRAMESYNC");
        return;
    }
    sound_state.thread = THREAD_createDefault(SOUND_ThreadMain, "xSoundThread");
    // Half a ring lasts about a second, and a tick delayed beyond that comes too late to refill it
    // in time.
    THREAD_setPriority(sound_state.thread, ABOVE_NORMAL);
}

// Asks again until the thread agrees to end; without a thread the loop is skipped. The caller must
// not hold the sound lock, because the thread may be waiting for it in DoTick and would never
// reach its check for the request.
void stopTicking()
{
    if (DRIVE_isOn())
        MSG_removeHandlerFn(tickWithFrame, "SYSMSG_FRAMESYNC");
    while (sound_state.thread && !THREAD_setDestroy(sound_state.thread))
        THREAD_sleep(1);
    sound_state.thread = nullptr;
}

// If only the second step fails, the block stays in poolMemory, and SOUND_DestroyPool frees it
// when SOUND_Initialise gives up.
bool SOUND_CreatePool(uint32_t size)
{
    sound_state.poolMemory = MEM_doAlloc(size, 0);
    if (!sound_state.poolMemory)
        DEBUG_printf("Failed to allocate %i bytes for sound system memory pool.\n", size);
    else if (!MEM_poolCreate(sound_state.poolMemory, size, 0, SOUND_POOL))
        DEBUG_printf("Failed to create memory pool for sound system.\n");
    else
        return true;
    return DEBUG_require(false, "audio.Pool");
}

void SOUND_DestroyPool()
{
    if (!sound_state.poolMemory)
        return;
    MEM_poolDestroy(SOUND_POOL);
    SOUND_Free(std::exchange(sound_state.poolMemory, nullptr));
}

int32_t SOUND_Start()
{
    const HRESULT result = XACTEngineCreate(PLATFORM_getWindow());
    if (FAILED(result))
        return result;
    // The lock must exist before SOUND_SetListener and the first tick, which both take it. Ticking
    // starts last, when all that it uses is in place.
    sound_state.lock = MUTEX_alloc();
    xact_engine.listener->SetRolloffFactor(ROLLOFF, DS3D_IMMEDIATE);
    constexpr VEC3 ORIGIN = {0, 0, 0}, FRONT = {0, 1, 0};
    SOUND_SetListener(&ORIGIN, &TOP, &FRONT);
    startTicking();
    return result;
}

}  // namespace

void SOUND_Lock()
{
    if (sound_state.lock)
        MUTEX_lock(sound_state.lock);
}

void SOUND_Unlock()
{
    if (sound_state.lock)
        MUTEX_unlock(sound_state.lock);
}

void SOUND_Free(void* block)
{
    MEM_free(block);
}

// The commit comes last, so that position changes made since the previous tick, by callers or by
// the steps above, are heard at the same moment.
void DoTick()
{
    const MUTEX_LOCK lock(sound_state.lock);
    if (!sound_state.isEnabled)
        return;
    XACTEngineDoWork();
    SOUND_tickChannels();
    Listener_commit();
}

void SOUND_SetEnabled(bool on)
{
    sound_state.isEnabled = on;
}

// Returns DS_OK without doing anything when sound is off or already running, so success does not
// prove that there is sound. After a failure SOUND_SetEnabled must be called again before another
// try.
int32_t SOUND_Initialise(uint32_t poolSize)
{
    if (!sound_state.isEnabled || sound_state.isInitialised)
        return DS_OK;
    const int32_t result = SOUND_CreatePool(poolSize) ? SOUND_Start() : E_OUTOFMEMORY;
    sound_state.isInitialised = SUCCEEDED(result);
    if (FAILED(result)) {
        // The game plays on as if sound were switched off.
        sound_state.isEnabled = false;
        SOUND_DestroyPool();
    }
    return result;
}

void SOUND_ShutDown()
{
    if (!sound_state.isInitialised)
        return;
    DEBUG_printf("Shutting down sound system\n");
    // The order matters: no tick may run once the engine is closed, the banks go while their pool
    // and the lock still exist, and the lock is freed last.
    stopTicking();
    for (SOUND_BANK* bank : sound_state.banks)
        SOUND_UnloadBank(bank);
    XACTEngineClose();
    SOUND_DestroyPool();
    MUTEX_free(sound_state.lock);
    // All but the switch is reset, so SOUND_Initialise can run again.
    sound_state = {.isEnabled = sound_state.isEnabled};
}

// Maps each ten percent to a level, with 64 as full volume: 55 picks LEVELS[5], also 55, and sets
// (55 - 64) * 100 = -900, or 9 decibels softer. 0 gives -6400. The result is the clamped percent,
// not rounded to tens. Needs no lock, since the volumes are atomic and the next tick applies them.
int32_t SOUND_SetCategoryVolume(uint32_t category, int32_t percent)
{
    constexpr int32_t LEVELS[] = {0, 38, 43, 47, 52, 55, 58, 60, 62, 63, 64};
    percent = std::clamp(percent, 0, 100);
    if (sound_state.isEnabled)
        Category_setVolume((LEVELS[percent / 10] - 64) * 100, category);
    return percent;
}

void SOUND_SetListener(const VEC3* position, const VEC3* top, const VEC3* front)
{
    const MUTEX_LOCK lock(sound_state.lock);
    if (!sound_state.isEnabled || !xact_engine.listener)
        return;
    // With no velocity, the listener's own movement causes no Doppler shift.
    Listener_setVelocity({0, 0, 0});
    Listener_setPosition(*position);
    Listener_setOrientation(*front, *top);
}

void SOUND_SetListenerFromCamera(const MTX* camera)
{
    const auto row = [camera](int number) {
        const float* values = camera->m[number];
        return VEC3{values[0], values[1], values[2]};
    };
    // Row 3 is the place and row 2 the view direction. The top is the fixed TOP, so a camera that
    // rolls does not tilt the listener.
    const VEC3 position = row(3), front = row(2);
    SOUND_SetListener(&position, &TOP, &front);
}

// The index is the place in the list, so "cave" gives 9 in any case of letters, and reordering the
// names changes the numbers. The -1 for an unknown name can go straight to SOUND_SetReverb, which
// then keeps the old value.
int32_t SOUND_GetReverbIndexFromName(const char* name)
{
    const auto found = std::ranges::find_if(
        SOUND_REVERB_NAMES, [name](const char* reverb) { return STRING_compareNoCase(reverb, name) == 0; });
    if (found != std::end(SOUND_REVERB_NAMES))
        return static_cast<int32_t>(found - SOUND_REVERB_NAMES);
    DEBUG_printPlace();
    DEBUG_printf("SOUND_GetReverbIndexFromName: Cant find environment named '%s'\n", name);
    return -1;
}

void SOUND_SetReverb(int32_t index)
{
    if (index != -1)
        sound_state.reverb = index;
}
