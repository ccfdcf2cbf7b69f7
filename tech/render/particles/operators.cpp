/*
 * Turns the items of an operator's line into values and gives operators their view of a system's
 * particles. The getters find an item through VQPE_getString, which marks it in s_askedItems;
 * VQPE_endLine reports the unmarked items and clears the marks, so it has to follow every line,
 * also one that was not read. VQPE_SLOTS points into a system's streams and owns nothing. Placed
 * operators first read their place and whether they want a link, and Attach then makes the link.
 */
#include "render/particles/operators.h"

#include <algorithm>
#include <cfloat>
#include <cstring>

#include "base/debug/debug.h"

// ---- Parameters -----------------------------------------------------------------------------------------------------

namespace {

constinit uint64_t s_askedItems = 0;  ///< Of the line that is being read: a bit for each of its first items.

// NaN fails the comparison and gives 0, and so does a number beyond the range of a float, which
// could not be converted.
float readFloat(const char* text)
{
    const double number = INIFILE_readNumber(text);
    return std::abs(number) <= FLT_MAX ? static_cast<float>(number) : 0;
}

bool getComponents(const INIFILE_LINE_DATA& items, const char* keyword, std::span<float> components)
{
    const char* text;
    if (!VQPE_getString(items, keyword, &text))
        return false;
    text += *text != 0;  // Whatever opens the list.
    for (float& component : components) {
        // Colons part the numbers: "(1:2:3)" gives 1, 2 and 3. At the end of the text the pointer
        // stays on the terminator, so a list that is too short is not read past its end.
        component = readFloat(text);
        text += std::strcspn(text, ":");
        text += *text != 0;
    }
    return true;
}

}  // namespace

bool VQPE_getString(const INIFILE_LINE_DATA& items, const char* keyword, const char** out)
{
    const size_t length = std::strlen(keyword);
    if (!DEBUG_require(length && keyword[length - 1] == ':', "token[token_len-1]==':'"))
        return false;
    for (uint32_t i = 0; i < items.GetCount(); ++i) {
        // The colon is part of the comparison, so "CLAMPU:" does not find "CLAMPUMODE:". When a
        // keyword comes twice, the first one counts.
        if (std::strncmp(items.GetArg(i), keyword, length) == 0) {
            // A shift by 64 or more is undefined, so later items stay unmarked, and VQPE_endLine
            // stops at the same number.
            s_askedItems |= i < 64 ? uint64_t{1} << i : 0;
            *out = items.GetArg(i) + length;
            return true;
        }
    }
    return false;
}

bool VQPE_getFloat(const INIFILE_LINE_DATA& items, const char* keyword, float* out)
{
    const char* text;
    if (!VQPE_getString(items, keyword, &text))
        return false;
    *out = readFloat(text);
    return true;
}

bool VQPE_getInt(const INIFILE_LINE_DATA& items, const char* keyword, int32_t* out)
{
    float number;
    // The number passes through a float, which rounds whole numbers above 2^24: 16777217 becomes
    // 16777216.
    if (!VQPE_getFloat(items, keyword, &number))
        return false;
    *out = VQPE_toInt(number);
    return true;
}

bool VQPE_getSwitch(const INIFILE_LINE_DATA& items, const char* keyword, bool* out)
{
    float number;
    if (!VQPE_getFloat(items, keyword, &number))
        return false;
    *out = number > 0;
    return true;
}

bool VQPE_getVector3(const INIFILE_LINE_DATA& items, const char* keyword, VEC3* out)
{
    float v[3];
    if (!getComponents(items, keyword, v))
        return false;
    *out = {v[0], v[1], v[2]};
    return true;
}

bool VQPE_getVector4(const INIFILE_LINE_DATA& items, const char* keyword, VEC4* out)
{
    float v[4];
    if (!getComponents(items, keyword, v))
        return false;
    *out = {v[0], v[1], v[2], v[3]};
    return true;
}

bool VQPE_getWord(const INIFILE_LINE_DATA& items, const char* keyword, const INIFILE_ENUM* words, uint32_t* out)
{
    const char* text;
    if (!VQPE_getString(items, keyword, &text))
        return false;
    while (words->name && std::strcmp(words->name, text) != 0)
        ++words;
    // An unknown word leaves *out as it was, so the caller's default stays in force.
    if (words->name)
        *out = static_cast<uint32_t>(words->value);
    else
        items.Log("%s does not know the word '%s'", keyword, text);
    return words->name;
}

void VQPE_endLine(const INIFILE_LINE_DATA& items, bool isRead)
{
    for (uint32_t i = 0; isRead && i < std::min(items.GetCount(), 64u); ++i)
        if (!(s_askedItems >> i & 1))
            items.Log("nothing reads '%s' here", items.GetArg(i));
    s_askedItems = 0;
}

// ---- Particles ------------------------------------------------------------------------------------------------------

VQPE_SLOTS::VQPE_SLOTS(const VQPE_SYSTEM& system)
    : count(system.particleCount),
      lifespan(system.streams[VQPE_STREAM_LIFESPAN]),
      age(system.streams[VQPE_STREAM_AGE]),
      scale(system.streams[VQPE_STREAM_SCALE])
{
    const auto setComponents = [&](VQPE_STREAM stream, std::span<float*> components) {
        // A stream holds its components one after the other: with 100 slots, x starts at element
        // 0, y at 100 and z at 200.
        for (size_t i = 0; i < components.size(); ++i)
            components[i] = system.streams[stream] ? system.streams[stream] + i * count : nullptr;
    };
    setComponents(VQPE_STREAM_POSITION, position);
    setComponents(VQPE_STREAM_VELOCITY, velocity);
    setComponents(VQPE_STREAM_COLOUR, colour);
    setComponents(VQPE_STREAM_UV, uv);
}

void VQPE_SLOTS::Add(const VQPE_VECTORS& vectors, const VEC3& change) const
{
    const float changes[] = {change.x, change.y, change.z};
    for (int axis = 0; axis < 3; ++axis) {
        const float *values = vectors[axis], added = changes[axis];
        Update(vectors[axis], [=](uint32_t slot) { return values[slot] + added; });
    }
}

void VQPE_kill(VQPE_SYSTEM& system, const VQPE_SLOTS& slots, uint32_t slot)
{
    // A lifespan of 0 is what IsLive takes for an empty slot. Nothing moves up to fill it, so the
    // other particles keep their slots.
    slots.lifespan[slot] = slots.age[slot] = 0;
    system.liveCount -= system.liveCount > 0;  // Grids fill slots without counting them.
}

// ---- Operators ------------------------------------------------------------------------------------------------------

VQPE_PLACED_OPERATOR::VQPE_PLACED_OPERATOR(const VQPE_PLACED_OPERATOR& other)
    : VQPE_OPERATOR(other),
      m_link{.flags = other.m_link.flags, .local = other.m_link.local, .world = other.m_link.world},
      m_isSystemLinked(other.m_isSystemLinked)
{
}

// The copy constructor takes over the wish for a link but not the parent, so a copy is tied to its
// own system here and not to that of its source.
void VQPE_PLACED_OPERATOR::Attach(VQPE_SYSTEM& system)
{
    if (m_isSystemLinked)
        VQ_MTXLINK_setParent(&m_link, &system.link);
}

void VQPE_PLACED_OPERATOR::ReadSystemLink(const INIFILE_LINE_DATA& items, const char* keyword)
{
    float number;
    if (VQPE_getFloat(items, keyword, &number))
        m_isSystemLinked = number != 0;
}

void VQPE_PLACED_OPERATOR::ReadPosition(const INIFILE_LINE_DATA& items)
{
    VEC3 position;
    // This sets the local matrix only, which GetFrame returns as long as there is no parent.
    if (VQPE_getVector3(items, "POSITION:", &position))
        MTX_translation(&m_link.local, position.x, position.y, position.z);
}

const VQPE_OPTYPE* VQPE_findOperator(const char* name)
{
    for (const auto& types : {VQPE_EMITTERS, VQPE_AGEING, VQPE_MOTION, VQPE_STATES, VQPE_SPRITES, VQPE_SURFACES}) {
        for (const VQPE_OPTYPE& type : types) {
            // The comparison is exact, so the name has to come in capitals as in the tables.
            if (std::strcmp(type.name, name) == 0)
                return &type;
        }
    }
    return nullptr;
}
