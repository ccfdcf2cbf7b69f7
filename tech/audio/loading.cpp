// The table of loaded banks.
#include <algorithm>
#include <cstdio>

#include "audio/sound_local.h"
#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/memory/pools.h"
#include "base/strings/strings.h"

namespace {

constexpr uint32_t OPTIONAL_FILE = FILEFLAG_IGNOREASSERTS;

/// Loads one of a bank's files whole.
MEM_PTR<uint8_t> SOUND_LoadFile(const char* name, uint32_t* size)
{
    return MEM_PTR<uint8_t>(static_cast<uint8_t*>(FILE_loadEx2(name, OPTIONAL_FILE, SOUND_POOL, size, 0)));
}

// A streamed bank keeps its file open and adds nothing to bank->memory; one in memory is read
// whole and counted. This has to run before loadSounds, because it assigns the size while
// loadSounds adds to it: 900000 bytes of waves and 20000 of sounds make 920000.
bool loadWaves(SOUND_BANK* bank, const char* name, bool isStreamed)
{
    if (isStreamed) {
        FILE_PTR file(FILE_open(name, OPTIONAL_FILE));
        bank->waves = file ? WaveBank_createStreamed(std::move(file)) : nullptr;
        return bank->waves != nullptr;
    }
    uint32_t size;
    MEM_PTR<uint8_t> image = SOUND_LoadFile(name, &size);
    bank->waves = image ? WaveBank_createInMemory(std::move(image), size) : nullptr;
    bank->memory = size;
    return bank->waves != nullptr;
}

bool loadSounds(SOUND_BANK* bank, const char* name)
{
    uint32_t size;
    MEM_PTR<uint8_t> image = SOUND_LoadFile(name, &size);
    bank->memory += size;
    return image && SoundBankData_create(std::move(image), size, &bank->sounds);
}

/// Enters a complete bank into the table, where other threads find it.
SOUND_BANK* SOUND_NewLoadedBank(std::unique_ptr<SOUND_BANK> bank)
{
    const MUTEX_LOCK lock(sound_state.lock);
    const auto slot = std::ranges::find(sound_state.banks, nullptr);
    if (slot == std::end(sound_state.banks)) {
        DEBUG_printf("SOUND_NewLoadedBank: WARNING : Cant make new bank handle '%s'\n", bank->name);
        return nullptr;
    }
    WaveBank_register(bank->waves.get());
    sound_state.usage += bank->memory;
    return *slot = bank.release();
}

void SOUND_FreeBankResources(SOUND_BANK* bank)
{
    // Goes first because it ends the cues that play these waves, and such cues also point to a
    // SOUND of this bank.
    WaveBank_release(bank->waves.get());
    SoundBankData_free(&bank->sounds);
    delete bank;
}

SOUND_BANK* loadBank(const char* path, bool isStreamed)
{
    if (!sound_state.isEnabled)
        return nullptr;
    char name[FILE_MAX_FILENAME], waves[FILE_MAX_FILENAME], sounds[FILE_MAX_FILENAME];
    // A path that does not fit is refused, not cut. Both extensions have the same length, so this
    // test covers the second name as well.
    if (snprintf(waves, sizeof waves, "%s.wwb", path) >= static_cast<int>(sizeof waves))
        return nullptr;
    snprintf(sounds, sizeof sounds, "%s.wsb", path);
    FILE_stripPath(path, name);
    // Banks are told apart by the hash of the stripped name alone. Two paths that strip to the
    // same name share whichever bank was loaded first, even if one call asked for streaming and
    // the other did not.
    if (SOUND_BANK* loaded = SOUND_FindBank(name))
        return loaded;

    const MEM_POOL_SCOPE pool(SOUND_POOL);
    std::unique_ptr<SOUND_BANK> bank(new SOUND_BANK{.nameHash = HASH_hashString(name)});
    // Stops at the first failure and keeps the name of that file for the message; the sounds are
    // not read when the waves are unusable.
    const char* const bad = !bank || !loadWaves(bank.get(), waves, isStreamed) ? waves
                            : !loadSounds(bank.get(), sounds)                  ? sounds
                                                                               : nullptr;
    if (bad) {
        DEBUG_printPlace();
        DEBUG_printf("SOUND_LoadBank: WARNING : Cant load bank '%s': '%s' cannot be used\n", path, bad);
        return nullptr;
    }
    // Filled in before the bank enters the table, where other threads can see it. The hash was
    // taken from the whole name, so lookups do not depend on this bounded copy.
    STRING_copyBounded(bank->name, name, sizeof bank->name);
    SOUND_BANK* loaded = SOUND_NewLoadedBank(std::move(bank));
    if (loaded)
        DEBUG_printf("%sSound memory usage : %d\n", isStreamed ? "" : "LOAD: ", static_cast<int>(sound_state.usage));
    return loaded;
}

}  // namespace

SOUND_BANK* SOUND_LoadBank(const char* path)
{
    return loadBank(path, false);
}

SOUND_BANK* SOUND_LoadStreamedBank(const char* path)
{
    return loadBank(path, true);
}

// The bank must be in the table; the search compares pointers only, so an unknown one is reported
// without being read. The lock is held to the end, which keeps DoTick out while the bank is taken
// apart.
void SOUND_UnloadBank(SOUND_BANK* bank)
{
    if (!bank)
        return;
    const MUTEX_LOCK lock(sound_state.lock);
    const auto slot = std::ranges::find(sound_state.banks, bank);
    if (slot == std::end(sound_state.banks)) {
        DEBUG_printf("SOUND_FreeBankResources: WARNING : This bank is not in the loaded bank list '%p'\n", bank);
        return;
    }
    SOUND_StopBankChannels(bank);
    // An extra tick, so that cues left in the Stopping state with a silent buffer are freed now,
    // before the data they point to.
    XACTEngineDoWork();
    sound_state.usage -= bank->memory;
    DEBUG_printf("UNLOAD: Sound memory usage : %d\n", static_cast<int>(sound_state.usage));
    *slot = nullptr;
    SOUND_FreeBankResources(bank);
}

// Compares hashes, not text, and skips empty slots. The lock ends with the call, so the result is
// good only until the bank is unloaded.
SOUND_BANK* SOUND_FindBank(const char* name)
{
    const MUTEX_LOCK lock(sound_state.lock);
    const uint32_t hash = HASH_hashString(name);
    for (SOUND_BANK* bank : sound_state.banks)
        if (bank && bank->nameHash == hash)
            return bank;
    return nullptr;
}

SOUND_BANK* SOUND_FindBankByName(const char* name)
{
    SOUND_BANK* bank = SOUND_FindBank(name);
    if (!bank && sound_state.isEnabled) {
        DEBUG_printPlace();
        DEBUG_printf("SOUND_FindBankByName: WARNING : Cant find bank '%s'\n", name);
    }
    return bank;
}

// The index is the place of the cue in the bank's array, so the third cue gives 2. A bank without
// cues gives -1 like any unknown name.
int32_t SOUND_GetIndexFromName(const SOUND_BANK* bank, const char* cueName)
{
    if (!sound_state.isEnabled || !bank)
        return -1;
    const CUE* const cues = bank->sounds.cues.get();
    const CUE* const end = cues + bank->sounds.cueCount;
    const CUE* const cue = std::ranges::find(cues, end, HASH_hashString(cueName), &CUE::name);
    if (cue != end)
        return static_cast<int32_t>(cue - cues);
    DEBUG_printPlace();
    DEBUG_printf("SOUND_GetIndexFromName: WARNING: Can't find sound:\"%s\" in bank \"%s\"\n", cueName, bank->name);
    return -1;
}
