/*
 * Makes an AVI film from a text that lists cards, each with a duration, a line of text and perhaps
 * a picture and a sound. Every card is first drawn as an image, then the images are faded into a
 * row of PNG frames. The number of frames sets the length of the sound track, into which tones and
 * sounds are added up. At the end each frame is stored next to its share of the track. Any step
 * that fails reports why and ends the work.
 */
#include "tools/builder/movie.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <numbers>
#include <sstream>
#include <vector>

#include <png.h>

#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"
#include "tools/builder/texture.h"
#include "tools/builder/typeface.h"
#include "tools/builder/wave.h"

namespace {

constexpr const char* FONT = "/usr/share/fonts/truetype/dejavu/DejaVuSans-Bold.ttf";
constexpr int LINE_HEIGHT = 24;
// The sample rate must be a multiple of the frame rate, as it is here with 882 samples for each
// frame; a remainder would let sound and picture drift apart.
constexpr uint32_t FRAME_RATE = 25, SAMPLE_RATE = 22050, SAMPLES_PER_FRAME = SAMPLE_RATE / FRAME_RATE;
constexpr size_t CHANNELS = 3;

struct CARD {
    float seconds;
    std::string text;
    std::filesystem::path picture, sound;  ///< Empty: plain grey, and a tone.
};
struct IMAGE {
    uint32_t width = 320, height = 240;
    std::vector<uint8_t> pixels;  ///< Red, green, blue.
};

// A picture stays for all cards after it until another is named, while a sound belongs to the next
// card alone. After "picture a.png", both "3 Hello" and "2 World" show a.png. An empty line counts
// as a faulty card.
bool readCards(const std::filesystem::path& source, std::vector<CARD>& cards)
{
    constexpr float LONGEST = 600;  // all frames of a movie are in memory at once
    std::string content;
    if (!BUILD_readSource(source, content))
        return false;
    std::istringstream lines(content);
    CARD card;
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string keyword, file;
        words >> keyword;
        if (keyword == "picture" || keyword == "sound") {
            // File names are relative to the folder of the text.
            words >> file;
            (keyword == "sound" ? card.sound : card.picture) = source.parent_path() / file;
            continue;
        }
        // Starts the line over, because reading the keyword has used up the number.
        words = std::istringstream(line);
        if (!(words >> card.seconds) || card.seconds <= 0 || card.seconds > LONGEST)
            return BUILD_fail("%s: a card is a number of seconds, up to 600, and a text, not \"%s\".", source.c_str(),
                              line.c_str());
        std::getline(words >> std::ws, card.text);
        cards.push_back(card);
        card.sound.clear();
        // Needed for a line with a number alone: getline then fails before it touches the text,
        // and the last card's would appear again.
        card.text.clear();
    }
    return !cards.empty() || BUILD_fail("%s: there are no cards.", source.c_str());
}

// ---- Pictures -------------------------------------------------------------------------------------------------------

/// White, in the middle of the row. What does not fit is cut off.
void drawText(BUILD_TYPEFACE& typeface, const std::string& text, uint32_t row, IMAGE& image)
{
    // The line is drawn on a strip twice as wide as the image, so a letter that crosses the
    // image's edge is still drawn and then cut, not left out.
    const uint32_t pitch = 2 * image.width;
    std::vector<uint8_t> line(pitch * LINE_HEIGHT);
    uint32_t x = 0;
    for (const char character : text) {
        const FT_GlyphSlot glyph = typeface.Draw(static_cast<unsigned char>(character));
        if (!glyph)
            continue;
        // Letters that reach above the strip or begin left of their place are moved inside, which
        // keeps the copy within the buffer.
        const int top = std::max(typeface.FindTop(), 0);
        const uint32_t left = x + std::max(glyph->bitmap_left, 0);
        if (left + glyph->bitmap.width > pitch)
            break;
        // A letter that would reach below the strip is not drawn, but still takes up its width.
        if (top + static_cast<int>(glyph->bitmap.rows) <= LINE_HEIGHT)
            BUILD_copyGlyph(glyph, &line[top * pitch + left], static_cast<int>(pitch));
        // FreeType counts the advance in 64ths of a pixel: 832 is 13 pixels.
        x += static_cast<uint32_t>(glyph->advance.x / 64);
    }
    // A text 100 pixels wide starts at 110 in an image of 320. A wider one than the image starts
    // at 0 and loses its end.
    const uint32_t width = std::min(x, image.width), left = (image.width - width) / 2;
    for (uint32_t y = 0; y < LINE_HEIGHT; ++y)
        for (uint32_t i = 0; i < width * CHANNELS; ++i) {
            uint8_t& pixel = image.pixels[((row + y) * image.width + left) * CHANNELS + i];
            // Moves the colour towards white by the letter's coverage: a grey of 32 becomes 143 at
            // a coverage of 128, and 255 at full coverage.
            pixel = static_cast<uint8_t>(pixel + (255 - pixel) * line[y * pitch + i / CHANNELS] / 255);
        }
}

/// All cards are as large as the first one.
bool drawCard(BUILD_TYPEFACE& typeface, const CARD& card, IMAGE& image)
{
    constexpr uint8_t GREY = 32;
    BUILD_PICTURE picture;
    const bool hasPicture = !card.picture.empty();
    if (hasPicture && !BUILD_readPicture(card.picture, picture))
        return false;
    // No pixels yet means that this is the first card, whose picture sets the size. If it has
    // none, the 320 by 240 of IMAGE stand, and later pictures must match that.
    if (hasPicture && image.pixels.empty())
        image = {picture.width, picture.height, {}};
    if (hasPicture && (picture.width != image.width || picture.height != image.height))
        return BUILD_fail("%s is not as large as the first card.", card.picture.c_str());
    // The image may come in as a copy of the first card, of which only the size is wanted.
    image.pixels.assign(size_t{image.width} * image.height * CHANNELS, GREY);
    for (size_t i = 0; i < picture.pixels.size() / 4; ++i)
        for (size_t channel = 0; channel < CHANNELS; ++channel)
            image.pixels[i * CHANNELS + channel] = picture.pixels[i * 4 + 2 - channel];
    // Must come before the row is worked out, since the unsigned difference would wrap around.
    if (image.height < LINE_HEIGHT)
        return BUILD_fail("%s is too small for a text.", card.picture.c_str());
    // Four fifths of the way down on a picture, otherwise in the middle: rows 172 and 108 for a
    // height of 240.
    drawText(typeface, card.text, (image.height - LINE_HEIGHT) * (hasPicture ? 4 : 2) / (hasPicture ? 5 : 4), image);
    return true;
}

/// Between two pictures. `share` is that of the second one.
std::string writePng(const IMAGE& first, const IMAGE& second, float share)
{
    IMAGE image = second;
    // The share in 256ths, so that the two weights add up to 256. At 256 the loop is skipped and
    // the second image stays as it is. Both images must have the same size.
    const int part = static_cast<int>(std::lround(share * 256));
    for (size_t i = 0; part < 256 && i < image.pixels.size(); ++i)
        image.pixels[i] = static_cast<uint8_t>((first.pixels[i] * (256 - part) + image.pixels[i] * part) / 256);
    png_image png = {.version = PNG_IMAGE_VERSION, .width = image.width, .height = image.height, .format = PNG_FORMAT_RGB,
                     .flags = PNG_IMAGE_FLAG_FAST};
    // Room for the largest possible result; the call then sets the size to what it really used.
    std::string file(PNG_IMAGE_PNG_SIZE_MAX(png), '\0');
    png_alloc_size_t size = file.size();
    png_image_write_to_memory(&png, file.data(), &size, 0, image.pixels.data(), 0, nullptr);
    file.resize(size);
    return file;
}

/// A card comes out of the dark and goes back into it. Pictures grow out of each other.
std::vector<std::string> makeFrames(const std::vector<CARD>& cards, const std::vector<IMAGE>& images)
{
    constexpr float FADE = 0.3f, STEP = 1.0f / FRAME_RATE;
    const IMAGE dark = {images[0].width, images[0].height, std::vector<uint8_t>(images[0].pixels.size())};
    std::vector<std::string> frames;
    for (size_t card = 0; card < cards.size(); ++card) {
        const float seconds = cards[card].seconds;
        // A card with a picture grows out of the card before it, and that one leaves out its own
        // way into the dark. Without a picture, both go through black.
        const bool joinsLast = card > 0 && !cards[card].picture.empty();
        const bool joinsNext = card + 1 < cards.size() && !cards[card + 1].picture.empty();
        std::string whole;
        for (float time = 0; time < seconds; time += STEP) {
            // Tested first, so a card shorter than the fade never shows fully. The fade takes 8
            // frames, at 0 to 0.28 seconds, and the first of them still shows only the old image.
            if (time < FADE)
                frames.push_back(writePng(joinsLast ? images[card - 1] : dark, images[card], time / FADE));
            else if (!joinsNext && seconds - time < FADE)
                frames.push_back(writePng(dark, images[card], (seconds - time) / FADE));
            else
                frames.push_back(whole = whole.empty() ? writePng(dark, images[card], 1) : whole);
        }
    }
    return frames;
}

// ---- Sounds ---------------------------------------------------------------------------------------------------------

/// A plucked string.
float findTone(size_t card, float time)
{
    // In hertz. The cards take them in turn, so the fifth begins again with 440.
    constexpr float TONES[] = {440, 554.37f, 659.26f, 880};
    // After one second the tone has faded to about a twentieth, from 9000 to 448.
    constexpr float LOUDNESS = 9000, DECAY = 3;
    return LOUDNESS * std::sin(2 * std::numbers::pi_v<float> * TONES[card % std::size(TONES)] * time) *
           std::exp(-DECAY * time);
}

/// A sound rings on behind the next cards, a tone does not.
bool addSound(const CARD& card, size_t number, size_t start, std::vector<float>& track)
{
    // A card with a picture but no sound stays silent.
    if (card.sound.empty()) {
        const size_t end = std::min(track.size(), start + static_cast<size_t>(std::lround(card.seconds * SAMPLE_RATE)));
        for (size_t i = start; i < end; ++i)
            track[i] += card.picture.empty() ? findTone(number, static_cast<float>(i - start) / SAMPLE_RATE) : 0;
        return true;
    }
    BUILD_WAVE wave;
    if (!BUILD_readWave(card.sound, wave))
        return false;
    if (wave.channels != 1 || wave.bits != 16)
        return BUILD_fail("%s: a movie takes sounds of 16 bits in one channel.", card.sound.c_str());
    const size_t count = wave.samples.size() / 2;
    for (size_t i = start; i < track.size(); ++i) {
        // Fits the sound to the track's rate by skipping or repeating samples: at 44100 every
        // second one is taken, at 11025 each one twice.
        const size_t sample = (i - start) * wave.rate / SAMPLE_RATE;
        if (sample >= count)
            break;
        int16_t value;
        std::memcpy(&value, &wave.samples[sample * 2], sizeof value);
        // Added, not set, since an earlier sound may still be ringing here.
        track[i] += value;
    }
    return true;
}

std::string makeSamples(const std::vector<float>& track, size_t frame)
{
    ByteWriter out;
    // Sounds that overlap can add up to more than 16 bits hold; without the limits, loud places
    // would wrap around.
    for (size_t i = 0; i < SAMPLES_PER_FRAME; ++i)
        out.write<int16_t>(std::lround(std::clamp(track[frame * SAMPLES_PER_FRAME + i], -32768.f, 32767.f)));
    return out.image();
}

// ---- AVI files ------------------------------------------------------------------------------------------------------

std::string makeChunk(std::string_view name, std::string_view content)
{
    ByteWriter out;
    out.write(name);
    // The length leaves out the padding that follows: content of 5 bytes is stored as 5 and takes
    // up 6.
    out.write<uint32_t>(content.size());
    out.write(content);
    out.align(2);
    return out.image();
}

// The name of the list is part of its content and counts in its length.
std::string makeList(std::string_view name, std::string_view content)
{
    return makeChunk("LIST", std::string(name).append(content));
}

// The length is counted in units of the rate: frames for pictures, samples for sound. A sample
// size of 0 says that the pieces differ in size, as PNG frames do.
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

std::string makePictureFormat(const IMAGE& image)
{
    // The size covers this whole record: 12 bytes of numbers, 4 for planes and bits, 4 for the
    // name and 20 of filler.
    constexpr uint32_t SIZE = 40;
    ByteWriter out;
    for (const uint32_t value : {SIZE, image.width, image.height})
        out.write<uint32_t>(value);
    out.write<uint16_t>(1);
    out.write<uint16_t>(24);
    out.write("MPNG");
    out.fill(20);
    return out.image();
}

std::string makeSoundFormat()
{
    // CHANNELS hides the constant for colours of the same name; the track has one channel.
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

std::string makeAvi(const std::string& movie, uint32_t frames, const IMAGE& image)
{
    constexpr uint32_t STREAMS = 2;
    ByteWriter header;
    // The first value is the time of a frame in microseconds, 40000 at 25 frames a second.
    for (const uint32_t value : {1'000'000 / FRAME_RATE, 0u, 0u, 0u, frames, 0u, STREAMS, 0u, image.width, image.height,
                                 0u, 0u, 0u, 0u})
        header.write<uint32_t>(value);
    // The order gives the streams their numbers: pictures are 0 and sound is 1, as the chunk names
    // in BUILD_movie say.
    const std::string streams = makeStreamList("vids", FRAME_RATE, frames, 0, makePictureFormat(image)) +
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
    std::vector<IMAGE> images;
    for (const CARD& card : cards) {
        // This image hides the parameter of the same name, which is filled only at the very end,
        // when nothing can fail any more.
        IMAGE image = images.empty() ? IMAGE{} : images[0];
        if (!drawCard(typeface, card, image))
            return false;
        images.push_back(std::move(image));
    }
    const std::vector<std::string> frames = makeFrames(cards, images);
    // Exactly as long as the frames, so makeSamples finds a full share for each; what rings beyond
    // the end is cut off.
    std::vector<float> track(frames.size() * SAMPLES_PER_FRAME);
    float start = 0;
    for (size_t card = 0; card < cards.size(); start += cards[card++].seconds)
        if (!addSound(cards[card], card, static_cast<size_t>(start * SAMPLE_RATE), track))
            return false;
    // Picture and sound alternate frame by frame, so a player can read both in one pass.
    std::string movie;
    for (size_t frame = 0; frame < frames.size(); ++frame)
        movie += makeChunk("00dc", frames[frame]) + makeChunk("01wb", makeSamples(track, frame));
    image = makeAvi(movie, static_cast<uint32_t>(frames.size()), images[0]);
    return true;
}
