// Effects that go on as long as someone extends them.
#include <algorithm>

#include "base/debug/debug.h"
#include "sounds/gameaudio_local.h"

namespace {

constexpr uint32_t SLOTS = 16, SLOT_SHIFT = 16, SERIALS = 0xFFFF;

struct AUDIO_EFFECT_REPEAT {
    uint32_t handle;  ///< 0: the slot is free.
    float secondsLeft;
    uint32_t voice;
};

struct EFFECTS {
    AUDIO_EFFECT_REPEAT slots[SLOTS];
    uint32_t lastSerial;
};
constinit EFFECTS s_effects{};

void stop(AUDIO_EFFECT_REPEAT& effect, bool immediate)
{
    if (SOUND_GetCurrentSample(effect.voice))
        (immediate ? SOUND_StopSoundImmediate : SOUND_StopSound)(effect.voice);
    effect.handle = 0;
}

/// Null, after an assertion, for one that is over.
AUDIO_EFFECT_REPEAT* findEffect(uint32_t handle)
{
    const bool isValid = AUDIO_isEffectHandleValid(handle);
    if (!DEBUG_require(isValid, "fx->m_id==handle", "Updating effect which does not match handle.\n"))
        return nullptr;
    return &s_effects.slots[handle >> SLOT_SHIFT];
}

}  // namespace

uint32_t AUDIO_startRepeatEffect(const AUDIO_PARAMS& sound, const VEC3& position)
{
    AUDIO_EFFECT_REPEAT* const effect = std::ranges::find(s_effects.slots, 0u, &AUDIO_EFFECT_REPEAT::handle);
    if (!DEBUG_expect(effect != std::end(s_effects.slots), "fx", "Out of AUDIO_EFFECT_REPEATs\n"))
        return 0;
    s_effects.lastSerial = s_effects.lastSerial % SERIALS + 1;
    const uint32_t voice = sound.Play3D(position);
    if (voice == SOUND_NONE)
        return 0;
    const auto slot = static_cast<uint32_t>(effect - s_effects.slots);
    *effect = {.handle = slot << SLOT_SHIFT | s_effects.lastSerial, .secondsLeft = 0, .voice = voice};
    return effect->handle;
}

void AUDIO_extendRepeatEffect(uint32_t handle, bool varyPitch, float seconds)
{
    AUDIO_EFFECT_REPEAT* const effect = findEffect(handle);
    if (!effect)
        return;
    effect->secondsLeft = seconds;
    if (varyPitch)
        SOUND_RandomizePitch(effect->voice);
}

void AUDIO_setRepeatEffectPosition(uint32_t handle, const VEC3& position)
{
    AUDIO_EFFECT_REPEAT* const effect = findEffect(handle);
    if (effect && SOUND_SetPosition(effect->voice, &position) == SOUND_NONE)
        stop(*effect, false);
}

void AUDIO_stopRepeatEffect(uint32_t handle, bool immediate)
{
    if (AUDIO_isEffectHandleValid(handle))
        stop(s_effects.slots[handle >> SLOT_SHIFT], immediate);
}

bool AUDIO_isEffectHandleValid(uint32_t handle)
{
    const uint32_t slot = handle >> SLOT_SHIFT;
    return handle != 0 && slot < SLOTS && s_effects.slots[slot].handle == handle;
}

void AUDIO_stopAllEffects()
{
    for (AUDIO_EFFECT_REPEAT& effect : s_effects.slots)
        if (effect.handle)
            stop(effect, false);
}

void AUDIO_expireEffects(float seconds)
{
    for (AUDIO_EFFECT_REPEAT& effect : s_effects.slots)
        if (effect.handle && (effect.secondsLeft -= seconds) < 0)
            stop(effect, false);
}
