#include "tools/builder/movie.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <sstream>
#include <vector>

#include <png.h>

#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/typeface.h"

namespace {

constexpr const char* FONT = "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf";
constexpr int WIDTH = 320, HEIGHT = 180, LINE_HEIGHT = 30;
constexpr uint32_t FRAME_RATE = 25, SAMPLE_RATE = 22050, SAMPLES_PER_FRAME = SAMPLE_RATE / FRAME_RATE;

struct CARD {
    float seconds;
    std::string text;
};
using PICTURE = std::vector<uint8_t>;  // Shades of grey.

bool readCards(const std::filesystem::path& source, std::vector<CARD>& cards)
{
    std::string content;
    if (!BUILD_readSource(source, content))
        return false;
    std::istringstream lines(content);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        CARD card;
        if (!(words >> card.seconds >> std::ws) || card.seconds <= 0 || !std::getline(words, card.text))
            return BUILD_fail("%s: a card is a number of seconds and a text, not \"%s\".", source.c_str(),
                              line.c_str());
        cards.push_back(card);
    }
    return !cards.empty() || BUILD_fail("%s: there are no cards.", source.c_str());
}

/// White, in the middle. What does not fit is cut off.
PICTURE drawCard(BUILD_TYPEFACE& typeface, const std::string& text)
{
    PICTURE line(2 * WIDTH * LINE_HEIGHT);
    const int pitch = 2 * WIDTH;
    int x = 0;
    for (const char character : text) {
        const FT_GlyphSlot glyph = typeface.Draw(static_cast<unsigned char>(character));
        if (!glyph)
            continue;
        const int top = std::max(typeface.FindTop(), 0), left = x + std::max(glyph->bitmap_left, 0);
        if (left + static_cast<int>(glyph->bitmap.width) > pitch)
            break;
        if (top + static_cast<int>(glyph->bitmap.rows) <= LINE_HEIGHT)
            BUILD_copyGlyph(glyph, &line[top * pitch + left], pitch);
        x += static_cast<int>(glyph->advance.x / 64);
    }
    PICTURE picture(WIDTH * HEIGHT);
    const int width = std::min(x, WIDTH), left = (WIDTH - width) / 2, top = (HEIGHT - LINE_HEIGHT) / 2;
    for (int y = 0; y < LINE_HEIGHT; ++y)
        std::copy_n(&line[y * pitch], width, &picture[(top + y) * WIDTH + left]);
    return picture;
}

/// A card comes out of the dark and goes back into it.
std::string writePng(PICTURE picture, float time, float seconds)
{
    constexpr float FADE = 0.3f;
    const float light = std::clamp(std::min(time, seconds - time) / FADE, 0.f, 1.f);
    for (uint8_t& pixel : picture)
        pixel = static_cast<uint8_t>(32 * light + static_cast<float>(pixel) * 223 / 255 * light);
    png_image png = {.version = PNG_IMAGE_VERSION, .width = WIDTH, .height = HEIGHT, .format = PNG_FORMAT_GRAY};
    std::string file(PNG_IMAGE_PNG_SIZE_MAX(png), '\0');
    png_alloc_size_t size = file.size();
    png_image_write_to_memory(&png, file.data(), &size, 0, picture.data(), 0, nullptr);
    file.resize(size);
    return file;
}

/// A plucked string.
std::string makeSamples(size_t card, float time)
{
    constexpr float TONES[] = {440, 554.37f, 659.26f, 880};
    constexpr float LOUDNESS = 9000, DECAY = 3;
    ByteWriter out;
    for (uint32_t i = 0; i < SAMPLES_PER_FRAME; ++i) {
        const float now = time + static_cast<float>(i) / SAMPLE_RATE;
        const float wave = std::sin(2 * std::numbers::pi_v<float> * TONES[card % std::size(TONES)] * now);
        out.write<int16_t>(std::lround(LOUDNESS * wave * std::exp(-DECAY * now)));
    }
    return out.image();
}

// ---- AVI files ------------------------------------------------------------------------------------------------------

std::string makeChunk(std::string_view name, std::string_view content)
{
    ByteWriter out;
    out.write(name);
    out.write<uint32_t>(content.size());
    out.write(content);
    out.align(2);
    return out.image();
}

std::string makeList(std::string_view name, std::string_view content)
{
    return makeChunk("LIST", std::string(name).append(content));
}

std::string makeStreamList(std::string_view kind, uint32_t rate, uint32_t length, uint32_t sampleSize,
                           const std::string& format)
{
    ByteWriter out;
    out.write(kind);
    out.fill(12);
    for (const uint32_t value : {0u, 1u, rate, 0u, length, 0u, 0u, sampleSize})
        out.write<uint32_t>(value);
    out.fill(8);
    return makeList("strl", makeChunk("strh", out.image()) + makeChunk("strf", format));
}

std::string makePictureFormat()
{
    constexpr uint32_t SIZE = 40;
    ByteWriter out;
    for (const uint32_t value : {SIZE, uint32_t{WIDTH}, uint32_t{HEIGHT}})
        out.write<uint32_t>(value);
    out.write<uint16_t>(1);
    out.write<uint16_t>(24);
    out.write("MPNG");
    out.fill(20);
    return out.image();
}

std::string makeSoundFormat()
{
    constexpr uint16_t PCM = 1, CHANNELS = 1, SAMPLE_SIZE = 2;
    ByteWriter out;
    out.write<uint16_t>(PCM);
    out.write<uint16_t>(CHANNELS);
    out.write<uint32_t>(SAMPLE_RATE);
    out.write<uint32_t>(SAMPLE_RATE * SAMPLE_SIZE);
    out.write<uint16_t>(SAMPLE_SIZE);
    out.write<uint16_t>(SAMPLE_SIZE * 8);
    return out.image();
}

std::string makeAvi(const std::string& movie, uint32_t frames)
{
    constexpr uint32_t STREAMS = 2;
    ByteWriter header;
    for (const uint32_t value : {1'000'000 / FRAME_RATE, 0u, 0u, 0u, frames, 0u, STREAMS, 0u, uint32_t{WIDTH},
                                 uint32_t{HEIGHT}, 0u, 0u, 0u, 0u})
        header.write<uint32_t>(value);
    const std::string streams = makeStreamList("vids", FRAME_RATE, frames, 0, makePictureFormat()) +
                                makeStreamList("auds", SAMPLE_RATE, frames * SAMPLES_PER_FRAME, 2, makeSoundFormat());
    return makeChunk("RIFF",
                     "AVI " + makeList("hdrl", makeChunk("avih", header.image()) + streams) + makeList("movi", movie));
}

}  // namespace

bool BUILD_movie(const std::filesystem::path& source, std::string& image)
{
    std::vector<CARD> cards;
    if (!readCards(source, cards))
        return false;
    BUILD_TYPEFACE typeface(FONT, LINE_HEIGHT);
    if (!typeface.IsOpen())
        return BUILD_fail("%s: %s is missing on this machine.", source.c_str(), FONT);
    std::string movie;
    uint32_t frames = 0;
    for (size_t card = 0; card < cards.size(); ++card) {
        const auto& [seconds, text] = cards[card];
        const PICTURE picture = drawCard(typeface, text);
        for (float time = 0; time < seconds; time += 1.0f / FRAME_RATE, ++frames)
            movie += makeChunk("00dc", writePng(picture, time, seconds)) + makeChunk("01wb", makeSamples(card, time));
    }
    image = makeAvi(movie, frames);
    return true;
}
