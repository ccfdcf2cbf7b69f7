// Sound bank files, as they come from outside: every count and offset is checked before it is used.
#include <algorithm>
#include <cstring>

#include "audio/engine.h"
#include "base/containers/hashname.h"
#include "base/files/bytereader.h"

namespace {

// Head of a list linked through next, in the order of registration. Of two banks with the same
// name hash, the earlier one is found.
constinit WaveBank* s_waveBanks = nullptr;

/// The header has been read; the waves follow. Their data is checked when they are played.
std::unique_ptr<WaveBank> createBank(FILE_PTR file, const WAVE_BANK_HEADER& header)
{
    const uint32_t size = FILE_realSizeHandle(file.get());
    // In 64 bits, because a large count from the file would overflow 32 and then pass the test
    // below.
    const uint64_t tableSize = uint64_t{header.waveCount} * sizeof(WAVE_RECORD);
    // The name must end within its field, since the hash reads it up to the zero.
    if (sizeof header + tableSize > size || !memchr(header.name, 0, sizeof header.name))
        return nullptr;
    std::unique_ptr<WaveBank> bank(new WaveBank{.size = size, .waveCount = header.waveCount});
    if (!bank)
        return nullptr;
    bank->nameHash = HASH_hashString(header.name);
    if (tableSize > 0) {
        bank->waves.reset(static_cast<WAVE_RECORD*>(MEM_doAlloc(tableSize, 0)));
        const auto bytes = static_cast<int32_t>(tableSize);
        // Reads from where the file stands, so both callers must leave it just behind the header.
        if (!bank->waves || FILE_read(file.get(), bank->waves.get(), bytes) != tableSize)
            return nullptr;
    }
    bank->file = std::move(file);
    return bank;
}

/// A part of the file that begins at an offset found in the file.
ByteReader partAt(const ByteReader& file, uint32_t offset)
{
    // An offset beyond the end gives an empty part, on which reads fail, instead of a length that
    // wraps around to a huge one.
    return file.part(offset, offset <= file.size() ? file.size() - offset : 0);
}

bool readTrack(const ByteReader& file, uint32_t offset, SOUND* sound)
{
    ByteReader in = partAt(file, offset);
    sound->track = in.read<TRACK_RECORD>();
    // Counted from the beginning of the image, as recordAt expects it later.
    sound->waves = offset + sizeof(TRACK_RECORD);
    // The references are not read here. Skipping them proves that they lie within the file, so
    // that they can be picked from later without a test.
    return in.skip(uint64_t{sound->track.waveCount} * sizeof(WAVE_REFERENCE));
}

bool readSound(const ByteReader& file, uint32_t offset, SOUND* sound)
{
    ByteReader in = partAt(file, offset);
    *sound = {in.read<SOUND_RECORD>()};
    sound->volume = std::clamp<int32_t>(sound->volume, DSBVOLUME_MIN, DSBVOLUME_MAX);
    // A sound without tracks does not spoil the bank; pickSound passes over it when a cue leads
    // there.
    if (sound->trackCount == 0)
        return in.ok();
    // Only the first track's offset is read, however many tracks the sound has.
    const auto track = in.read<uint32_t>();
    return in.ok() && readTrack(file, track, sound);
}

bool readCue(const ByteReader& file, uint32_t offset, CUE* cue)
{
    ByteReader in = partAt(file, offset);
    *cue = {in.read<CUE_RECORD>(), offset + static_cast<uint32_t>(sizeof(CUE_RECORD))};
    // Checks that the list of sound numbers is inside the file. The numbers themselves are checked
    // by pickSound.
    return in.skip(uint64_t{cue->soundCount} * sizeof(uint32_t));
}

/// Reads the records that a table of offsets points to.
template<class Record>
bool readTable(ByteReader& table, uint32_t count, MEM_PTR<Record>& records,
               bool (*read)(const ByteReader& file, uint32_t offset, Record* record))
{
    if (count == 0)
        return true;
    // Comes before the allocation, so that a false count cannot ask for more than the file's size
    // warrants.
    if (count > table.left() / sizeof(uint32_t))
        return false;
    records.reset(static_cast<Record*>(MEM_doAlloc(count * sizeof(Record), 0)));
    // Without memory the loop is skipped, and the last line reports the failure.
    for (uint32_t i = 0; records && i < count; ++i)
        if (!read(table, table.read<uint32_t>(), records.get() + i))
            return false;
    return records != nullptr;
}

}  // namespace

std::unique_ptr<WaveBank> WaveBank_createStreamed(FILE_PTR file)
{
    WAVE_BANK_HEADER header;
    if (FILE_read(file.get(), &header, sizeof header) != sizeof header)
        return nullptr;
    return createBank(std::move(file), header);
}

std::unique_ptr<WaveBank> WaveBank_createInMemory(MEM_PTR<uint8_t> image, uint32_t size)
{
    ByteReader in(image.get(), size);
    const auto header = in.read<WAVE_BANK_HEADER>();
    FILE_PTR file(FILE_openCached(image.get(), size));
    if (!in.ok() || header.mustBeZero != 0 || !file)
        return nullptr;
    // The reader above did not move this file, whose table createBank reads from the current
    // place.
    FILE_seek(file.get(), sizeof header, FILE_FROM_START);
    std::unique_ptr<WaveBank> bank = createBank(std::move(file), header);
    // The cached file reads from these bytes, so the bank must own them as long as it has the
    // file. Moving the pointer leaves the bytes where they are.
    if (bank)
        bank->image = std::move(image);
    return bank;
}

void WaveBank_register(WaveBank* bank)
{
    WaveBank** last = &s_waveBanks;
    while (*last)
        last = &(*last)->next;
    *last = bank;
}

WaveBank* WaveBank_find(uint32_t nameHash)
{
    WaveBank* bank = s_waveBanks;
    while (bank && bank->nameHash != nameHash)
        bank = bank->next;
    return bank;
}

void WaveBank_unlink(WaveBank* bank)
{
    WaveBank** link = &s_waveBanks;
    // The bank must be in the list, as nothing else ends this walk.
    while (*link != bank)
        link = &(*link)->next;
    *link = bank->next;
}

void WaveBank_release(WaveBank* bank)
{
    // Unlinked first, so that no new cue finds the bank; then the cues that still read from its
    // file are released. The bank itself stays with its owner.
    WaveBank_unlink(bank);
    for (SoundCue& cue : xact_engine.cues)
        if (cue.waveBank == bank)
            Cue_release(&cue);
}

bool SoundBankData_create(MEM_PTR<uint8_t> image, uint32_t size, SoundBankData* bank)
{
    ByteReader in(image.get(), size);
    const auto header = in.read<SOUND_BANK_HEADER>();
    // Both tables are read with the same reader: the offsets of the cues follow those of the
    // sounds, so the order matters.
    if (!in.ok() || !readTable(in, header.soundCount, bank->sounds, readSound) ||
        !readTable(in, header.cueCount, bank->cues, readCue))
        return false;
    // Sounds and cues keep offsets into the image, so it has to stay with them.
    bank->image = std::move(image);
    bank->soundCount = header.soundCount;
    bank->cueCount = header.cueCount;
    return true;
}

void SoundBankData_free(SoundBankData* bank)
{
    *bank = {};
}
