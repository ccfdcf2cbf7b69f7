/// WAV files with 8 or 16 bits in one or two channels.
#pragma once
#include <cstdint>
#include <filesystem>
#include <string>

struct BUILD_WAVE {
    uint32_t rate = 0;
    uint16_t channels = 0, bits = 0;
    std::string samples;
};

bool BUILD_readWave(const std::filesystem::path& file, BUILD_WAVE& wave);
