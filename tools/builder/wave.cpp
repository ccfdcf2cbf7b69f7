/*
 * Walks the chunks of a WAV file, fills the wave from its format and data chunks and judges the
 * kind of samples only at the end, so that those chunks may come in either order.
 */
#include "tools/builder/wave.h"

#include "base/files/bytereader.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

// The first letter lands in the lowest byte: "RIFF" becomes 0x46464952, which is what its four
// bytes give when read as a little-endian number.
constexpr uint32_t tag(const char (&name)[5])
{
    uint32_t value = 0;
    for (int i = 3; i >= 0; --i)
        value = value << 8 | static_cast<uint8_t>(name[i]);
    return value;
}

constexpr uint16_t PCM = 1, EXTENSIBLE = 0xFFFE;

/// Returns the kind of samples.
uint16_t readFormat(ByteReader in, BUILD_WAVE& wave)
{
    const auto format = in.read<uint16_t>();
    wave.channels = in.read<uint16_t>();
    wave.rate = in.read<uint32_t>();
    in.skip(6);
    wave.bits = in.read<uint16_t>();
    if (format != EXTENSIBLE)
        return format;
    // The extension's size, valid bits and speaker mask go by; the first two bytes of the
    // identifier behind them tell the real kind.
    in.skip(8);
    return in.read<uint16_t>();
}

}  // namespace

bool BUILD_readWave(const std::filesystem::path& file, BUILD_WAVE& wave)
{
    std::string image;
    if (!BUILD_readSource(file, image))
        return false;
    ByteReader in(image.data(), image.size());
    const bool isRiff = in.read<uint32_t>() == tag("RIFF") && in.skip(4) && in.read<uint32_t>() == tag("WAVE");
    uint16_t format = 0;
    while (isRiff && in.left() >= 8) {
        const auto chunk = in.read<uint32_t>();
        const auto size = std::min<uint64_t>(in.read<uint32_t>(), in.left());
        const ByteReader content = in.part(in.position(), size);
        if (chunk == tag("fmt "))
            format = readFormat(content, wave);
        else if (chunk == tag("data"))
            wave.samples.assign(image, in.position(), size);
        // Chunks begin at even places, so one of 5 bytes takes 6; at the end of the file the
        // padding may be absent.
        in.skip(std::min<uint64_t>(size + size % 2, in.left()));
    }
    // Without a RIFF header or a format chunk the format is still 0, and the file is refused.
    if (format == PCM && (wave.channels == 1 || wave.channels == 2) && (wave.bits == 8 || wave.bits == 16))
        return true;
    return BUILD_fail("%s is no WAV file with 8 or 16 bits in one or two channels. Save it as 16-bit PCM.",
                      file.c_str());
}
