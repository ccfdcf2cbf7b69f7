/*
 * Computes CRC-32 one byte at a time with a 256-entry table built at compile time.
 */
#include "base/strings/strings.h"

#include <array>

/// The standard table of the reflected polynomial.
static constexpr std::array<uint32_t, 256> CRC_TABLE = [] {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < 256; ++byte) {
        uint32_t crc = byte;
        for (int bit = 0; bit < 8; ++bit)
            crc = (crc >> 1) ^ (crc & 1 ? 0xEDB88320 : 0);
        table[byte] = crc;
    }
    return table;
}();

uint32_t CRC_calc(const void* data, size_t length)
{
    const auto* bytes = static_cast<const uint8_t*>(data);
    // With a length of 0 the loop does not run and this start value is the result.
    uint32_t crc = 0xFFFFFFFF;
    for (size_t i = 0; i < length; ++i)
        crc = (crc >> 8) ^ CRC_TABLE[(crc ^ bytes[i]) & 0xFF];
    return crc;
}
