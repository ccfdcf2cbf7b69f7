#include "furniture/motion.h"

#include <algorithm>
#include <cmath>

#include "base/ini/ini.h"
#include "base/maths/angles.h"
#include "base/strings/strings.h"

namespace {

constexpr const char* WORDS[] = {"rx", "ry", "rz", "tx", "ty", "tz"};
constexpr void (*ROTATIONS[])(const MTX*, MTX*, float) = {MTX_rotateX, MTX_rotateY, MTX_rotateZ};

/// The matrix turns where it is.
void turn(MTX* matrix, uint32_t axis, float degrees)
{
    const VEC3 position = MTX_getRow(*matrix, 3);
    ROTATIONS[axis](matrix, matrix, degrees * TO_RADIANS);
    MTX_setPosition(matrix, position);
}

}  // namespace

void PROC_MOTION::Init(const MTX* base)
{
    *this = {};
    SetBaseMatrix(base);
}

void PROC_MOTION::SetBaseMatrix(const MTX* base)
{
    if (base)
        m_base = *base;
    else
        MTX_identity(&m_base);
}

void PROC_MOTION::ReadChannel(const INIFILE_LINE_DATA& line, uint32_t item)
{
    const char* const word = line.GetArg(item);
    const auto isWord = [&](const char* known) { return word && STRING_isSame(word, known); };
    const auto number = static_cast<size_t>(std::ranges::find_if(WORDS, isWord) - WORDS);
    if (number == CHANNELS)
        return line.Report("a movement is one of rx, ry, rz, tx, ty and tz");
    line.HasValues(item + 2);
    const auto read = [&](uint32_t place) { return line.GetArg(item + place) ? line.GetFloat(item + place) : 0; };
    const float amplitude = read(1), period = read(2), start = read(3);
    CHANNEL& channel = m_channels[number];
    channel.amplitude = amplitude;
    channel.frequency = period != 0 ? 1 / (2 * period) : 0;
    m_used |= 1u << number;
    if (start != 0) {
        m_time = start;
        if (period == 0)
            channel.travelled = amplitude * start;
    }
}

float PROC_MOTION::Advance(CHANNEL& channel) const
{
    if (channel.frequency == 0)
        return channel.travelled += m_step * channel.amplitude;
    const float cycles = m_time * channel.frequency;
    return std::sin(2 * MATH_PI * (cycles - std::trunc(cycles))) * channel.amplitude;
}

bool PROC_MOTION::Update(float seconds, MTX* out)
{
    m_step = m_isFrozen ? 0 : seconds;
    m_time += m_step;
    if (!m_used)
        return false;
    *out = m_base;
    for (uint32_t number = 0; number < CHANNELS; ++number) {
        if (!(m_used >> number & 1))
            continue;
        const float value = Advance(m_channels[number]);
        if (number < 3)
            turn(out, number, value);
        else
            out->m[3][number - 3] += value;
    }
    return true;
}

void PROC_MOTION::UpdateAt(const PROC_MOTION& other, float seconds)
{
    MTX unused;
    m_time = other.m_time;
    m_isFrozen = false;
    Update(seconds, &unused);
    m_isFrozen = true;
}
