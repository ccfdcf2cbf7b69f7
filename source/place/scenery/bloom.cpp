#include "scenery/bloom.h"

#include <algorithm>
#include <limits>
#include <memory>

#include "base/startup/title.h"
#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "developer/gameconsole.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "render/bloom/bloom.h"
#include "session/state.h"
#include "world/cell.h"

namespace {

constexpr float USUAL_RATE = 0.5f;
constinit float s_rate = USUAL_RATE;  ///< Of a channel, in a second.

bool isBlack(const VEC3& colour)
{
    const auto isZero = [](float channel) { return std::abs(channel) < MATH_TOLERANCE; };
    return isZero(colour.x) && isZero(colour.y) && isZero(colour.z);
}

/// How much of a cell's glow shows.
float getShare(const CELL_BLOOM& bloom, const CAMERA& camera)
{
    const VEC3 source = {bloom.source.x, bloom.source.y, bloom.source.z};
    if (bloom.mode == CELL_BLOOM::DIRECTION)
        return std::max(dot(source, MTX_getRow(camera.GetMatrix(), 2)), 0.0f);
    if (bloom.mode != CELL_BLOOM::POINT)
        return 1;
    const VEC3 way = camera.GetPosition() - source;
    const float radius = bloom.source.w;
    return radius > 0 ? std::max(1 - VEC3_length(&way) / radius, 0.0f) : 0;
}

struct BLOOM_READER : INIFILE_READER {
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (!STRING_isSame(line->GetKeyword(), "fadespeed"))
            return line->ReportUnknown();
        if (!line->HasValues(1))
            return;
        const float seconds = line->GetFloat(0);
        if (seconds < 0)
            line->Report("a time below 0 counts as 0");
        s_rate = seconds > 0 ? 1 / seconds : std::numeric_limits<float>::max();
    }
};

}  // namespace

BLOOM::BLOOM()
{
    VQ_FSBLOOM_open();
    Reset();
}

void BLOOM::Reset()
{
    m_isForced = false;
    m_colour = m_forcedColour = {};
    m_forcedTime = 0;
    m_zone = nullptr;
    Update(0);
}

void BLOOM::Force(const VEC3& colour, float seconds)
{
    m_isForced = !isBlack(colour);
    if (!m_isForced)
        return;
    m_forcedColour = colour;
    m_forcedTime = std::max(seconds, 0.0f);
    if (seconds < 0)
        m_colour = colour;
}

void BLOOM::SetZone(const CELL* cell)
{
    if (cell != m_zone && m_forcedTime == 0)
        m_isForced = false;
    m_zone = cell;
}

VEC3 BLOOM::FindTarget() const
{
    if (m_isForced)
        return m_forcedColour;
    if (!m_zone)
        return {};
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    if (!camera)
        return {};
    const float(&values)[3] = m_zone->bloom.values;
    return VEC3{values[0], values[1], values[2]} * getShare(m_zone->bloom, *camera);
}

void BLOOM::Update(float seconds)
{
    const VEC3 target = FindTarget();
    if (m_isForced && m_forcedTime > 0 && (m_forcedTime -= seconds) <= 0)
        m_isForced = false;
    const float step = s_rate * seconds;
    const auto approach = [&](float value, float goal) { return value + std::clamp(goal - value, -step, step); };
    m_colour = {approach(m_colour.x, target.x), approach(m_colour.y, target.y), approach(m_colour.z, target.z)};
    const bool isOn = REG_getDetailLevel() > 0 && !isBlack(m_colour);
    if (!isOn)
        m_colour = {};
    const bool isShown = isOn && GAMECONSOLE_isNotDefinedHash("NO_BLOOM"_name);
    VQ_FSBLOOM_enable(isShown);
    if (isShown)
        VQ_FSBLOOM_setColour(m_colour.x, m_colour.y, m_colour.z);
}

void BLOOM_levelOpen()
{
    s_rate = USUAL_RATE;
    MAIN_getBloom()->Reset();
    LEVEL::GetIni()->AddSectionHandler("bloom", std::make_unique<BLOOM_READER>(), true);
}

void BLOOM_levelClose()
{
    MAIN_getBloom()->Reset();
}
