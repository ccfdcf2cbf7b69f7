#include "scenery/colours.h"

#include <algorithm>
#include <cmath>

namespace {

int32_t toChannel(float value)
{
    return std::clamp(static_cast<int32_t>(value), 0, 255);
}

/// Converts the colour for a change, and back if it came in the other form.
template<class CHANGE>
void changeAs(void (*convert)(COLOURHSV&), COLOURHSV& colour, CHANGE change)
{
    const bool wasRGB = colour.isRGB;
    convert(colour);
    change();
    (wasRGB ? COLOURHSV_toRGB : COLOURHSV_fromRGB)(colour);
}

/// In degrees. `delta`: between the largest and the smallest channel.
float findHue(float r, float g, float b, float largest, float delta)
{
    if (delta == 0)
        return 0;
    const float sixth = r == largest ? (g - b) / delta : b == largest ? (r - g) / delta + 4 : (b - r) / delta + 2;
    const float hue = sixth * 60;
    return hue < 0 ? std::max(hue + 360, 0.0f) : hue;
}

/// Channels from 0 to 255, and how much steeper the curve through the middle gets.
float applyContrast(int32_t channel, float percent)
{
    const float value = static_cast<float>(channel) * 0.003921569f, amount = percent * 0.01f;
    if (amount < 0)
        return ((1 + amount) * value - amount * 0.5f) * 255;
    const bool isBright = value > 0.5f;
    const float fromEnd = std::max(isBright ? 1 - value : value, 0.0f);
    const float exponent = amount == 1 ? 127 : 1 / (1 - amount);
    const float result = std::clamp(std::pow(2 * fromEnd, exponent) * 0.5f, 0.0f, 1.0f);
    return (isBright ? 1 - result : result) * 255;
}

VEC3 grade(const VEC3& colour, float scale, float back)
{
    COLOURHSV record = {.channels = {static_cast<int32_t>(colour.x * scale), static_cast<int32_t>(colour.y * scale),
                                     static_cast<int32_t>(colour.z * scale)}};
    COLOUR_gradeRecord(record);
    const auto& [r, g, b] = record.channels;
    return VEC3{static_cast<float>(r), static_cast<float>(g), static_cast<float>(b)} * back;
}

}  // namespace

void COLOURHSV_fromRGB(COLOURHSV& colour)
{
    if (!colour.isRGB)
        return;
    colour.isRGB = false;
    auto& channels = colour.channels;
    const auto [smallest, largest] = std::ranges::minmax(channels);
    if (largest == 0) {
        std::ranges::fill(channels, 0);
        return;
    }
    const float delta = static_cast<float>(largest - smallest), top = static_cast<float>(largest);
    const float hue = findHue(static_cast<float>(channels[0]), static_cast<float>(channels[1]),
                              static_cast<float>(channels[2]), top, delta);
    channels[0] = static_cast<int32_t>(hue * 255 * 0.0027777778f);
    channels[1] = static_cast<int32_t>(delta / top * 255);
    channels[2] = largest;
}

void COLOURHSV_toRGB(COLOURHSV& colour)
{
    if (colour.isRGB)
        return;
    colour.isRGB = true;
    auto& channels = colour.channels;
    const float saturation = static_cast<float>(channels[1]) * 0.003921569f;
    if (static_cast<int32_t>(saturation + 0.99f) == 0) {
        std::ranges::fill(channels, channels[2]);
        return;
    }
    const float degrees = static_cast<float>(channels[0]) * 1.4117647f, hue = degrees == 360 ? 0 : degrees / 60;
    const float value = static_cast<float>(channels[2]) * 0.003921569f, part = hue - std::floor(hue);
    const float low = (1 - saturation) * value, falling = (1 - part * saturation) * value,
                rising = (1 - (1 - part) * saturation) * value;
    const float sectors[][3] = {{value, rising, low},  {falling, value, low}, {low, value, rising},
                                {low, falling, value}, {rising, low, value},  {value, low, falling}};
    std::ranges::transform(sectors[static_cast<int32_t>(hue) % 6], channels,
                           [](float share) { return static_cast<int32_t>(share * 255); });
}

void COLOURHSV_adjustBrightness(COLOURHSV& colour, float percent)
{
    if (percent == 0)
        return;
    changeAs(COLOURHSV_toRGB, colour, [&] {
        for (int32_t& channel : colour.channels)
            channel = toChannel(static_cast<float>(channel) + percent * 2.56f);
    });
}

void COLOURHSV_adjustContrast(COLOURHSV& colour, float percent)
{
    if (percent == 0)
        return;
    changeAs(COLOURHSV_toRGB, colour, [&] {
        for (int32_t& channel : colour.channels)
            channel = toChannel(applyContrast(channel, percent));
    });
}

void COLOURHSV_scaleValue(COLOURHSV& colour, float percent)
{
    if (percent == 100)
        return;
    changeAs(COLOURHSV_fromRGB, colour,
             [&] { colour.channels[2] = toChannel(percent * 0.01f * static_cast<float>(colour.channels[2])); });
}

void COLOUR_gradeRecord(COLOURHSV& colour)
{
    COLOURHSV_adjustBrightness(colour, -10);
    COLOURHSV_adjustContrast(colour, 20);
}

VEC3 COLOUR_gradeRGB255(const VEC3& colour)
{
    return grade(colour, 1, 1);
}

VEC3 COLOUR_gradeCellLight(const VEC3& colour)
{
    return grade(colour, 255, 0.003921569f);
}
