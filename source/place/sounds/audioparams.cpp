// Sounds by their names.
#include <cstring>

#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/strings/strings.h"
#include "sounds/gameaudio.h"
#include "world/entity.h"

bool AUDIO_PARAMS::Set(const char* bankName, const char* soundName)
{
    constexpr char CALLER[] = "AUDIO_PARAMS::Set";
    index = -1;
    bank = SOUND_FindBankByName(bankName);
    if (!bank) {
        DEBUG_printf("%s: Cant find bank '%s'\n", CALLER, bankName);
        return false;
    }
    index = SOUND_GetIndexFromName(bank, soundName);
    if (index < 0) {
        DEBUG_printf("%s: Cant find sound '%s'\n", CALLER, soundName);
        bank = nullptr;
    }
    return bank;
}

bool AUDIO_PARAMS::SetUpper(const char* bankName, const char* soundName)
{
    char names[2][128];
    STRING_copyBounded(names[0], bankName, sizeof names[0]);
    STRING_copyBounded(names[1], soundName, sizeof names[1]);
    for (char* name : names)
        STRING_toUpper(name);
    return Set(names[0], names[1]);
}

bool AUDIO_PARAMS::SetFromString(const char* text)
{
    char bankName[128];
    const char* colons = std::strstr(text, "::");
    if (!colons || colons - text >= static_cast<ptrdiff_t>(sizeof bankName)) {
        DEBUG_printPlace();
        DEBUG_printf("AUDIO_PARAMS::SetFromString: A sound is written BANK::SOUND, not '%s'\n", text);
        *this = {};
        return false;
    }
    STRING_copyBounded(bankName, text, colons - text + 1);
    return SetUpper(bankName, colons + 2);
}

uint32_t AUDIO_PARAMS::PlayStereo() const
{
    return bank ? SOUND_PlayStereoSound(bank, index) : SOUND_NONE;
}

uint32_t AUDIO_PARAMS::Play3D(const VEC3& position) const
{
    return bank ? SOUND_Play3DSound(bank, index, &position, false) : SOUND_NONE;
}

uint32_t AUDIO_PARAMS::PlayAtEntity(const ENTITY* entity) const
{
    return entity && !entity->IsDying() ? Play3D(entity->GetPosition()) : SOUND_NONE;
}

void AUDIO_VOICED_PARAMS::Play3DKeep(const VEC3& position)
{
    if (bank)
        voice = Play3D(position);
}

void AUDIO_VOICED_PARAMS::PlayAtEntityKeep(const ENTITY* entity)
{
    if (entity && !entity->IsDying())
        Play3DKeep(entity->GetPosition());
}

void AUDIO_VOICED_PARAMS::Stop()
{
    if (IsPlaying())
        SOUND_StopSound(voice);
    voice = SOUND_NONE;
}

uint32_t AUDIO_playStereoSound(const char* bankName, const char* soundName)
{
    AUDIO_PARAMS sound;
    sound.Set(bankName, soundName);
    return sound.PlayStereo();
}

uint32_t AUDIO_play3DSound(const char* bankName, const char* soundName, const VEC3& position)
{
    AUDIO_PARAMS sound;
    sound.Set(bankName, soundName);
    return sound.Play3D(position);
}

uint32_t AUDIO_playEntitySound(const ENTITY* entity, const char* bankName, const char* soundName)
{
    if (!entity || entity->IsDying())
        return SOUND_NONE;
    return AUDIO_play3DSound(bankName, soundName, entity->GetPosition());
}
