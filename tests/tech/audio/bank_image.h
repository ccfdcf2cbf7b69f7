/// Bank files of one cue, one sound, one track and one wave, made of the program's own records.
#pragma once
#include <cstring>
#include <string_view>
#include <vector>

#include "audio/formats.h"
#include "base/containers/hashname.h"
#include "base/memory/memory.h"
#include "tools/builder/bytewriter.h"

/// In the program's memory, where a bank keeps it.
inline MEM_PTR<uint8_t> copyImage(const std::string& image)
{
    MEM_PTR<uint8_t> memory(static_cast<uint8_t*>(MEM_doAlloc(image.size(), 0)));
    std::memcpy(memory.get(), image.data(), image.size());
    return memory;
}

struct BANK_IMAGE {
    SOUND_RECORD sound = {
        .isFullVolume = 1, .trackCount = 1, .minimumDistance = 1, .maximumDistance = 100, .distanceScale = 1};
    TRACK_RECORD track = {.waveCount = 1};
    WAVE_RECORD wave = {.rate = 48000, .bits = 16, .channels = 1};
    CUE_RECORD cue = {.name = HASH_hashString("cue"), .soundCount = 1};
    uint32_t soundNumber = 0, waveNumber = 0;

    std::string Sounds() const
    {
        constexpr uint32_t SOUND = sizeof(SOUND_BANK_HEADER) + 8, TRACK = SOUND + sizeof(SOUND_RECORD) + 4,
                           CUE = TRACK + sizeof(TRACK_RECORD) + sizeof(WAVE_REFERENCE);
        ByteWriter out;
        out.write<SOUND_BANK_HEADER>({1, 1});
        out.write<uint32_t>(SOUND);
        out.write<uint32_t>(CUE);
        out.write<SOUND_RECORD>(sound);
        out.write<uint32_t>(TRACK);
        out.write<TRACK_RECORD>(track);
        out.write<WAVE_REFERENCE>({HASH_hashString("waves"), waveNumber});
        out.write<CUE_RECORD>(cue);
        out.write<uint32_t>(soundNumber);
        return out.image();
    }
    /// The samples follow the records, whatever these say of them.
    std::string Waves(std::string_view samples) const
    {
        WAVE_RECORD record = wave;
        if (record.offset == 0)
            record.offset = sizeof(WAVE_BANK_HEADER) + sizeof(WAVE_RECORD);
        if (record.length == 0)
            record.length = static_cast<uint32_t>(samples.size());
        ByteWriter out;
        out.write<WAVE_BANK_HEADER>({"waves", 1, 0});
        out.write<WAVE_RECORD>(record);
        out.write(samples);
        return out.image();
    }
    static std::string_view Bytes(const std::vector<int16_t>& samples)
    {
        return {reinterpret_cast<const char*>(samples.data()), samples.size() * sizeof(int16_t)};
    }
};
