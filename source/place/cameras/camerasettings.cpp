#include "cameras/camerasettings.h"

#include <cstring>

#include "base/debug/debug.h"
#include "base/maths/angles.h"
#include "base/strings/strings.h"
#include "cameras/camera.h"
#include "cameras/cameraposition.h"
#include "console/console.h"

CAMERA_GLOBALS g_cameraGlobals{};

namespace {

constexpr INIFILE_ENUM KIND_WORDS[] = {
    {"animated", 1},          {"target_entity", CAMERA_ENTITY},
    {"spline_path", CAMERA_SPLINE}, {"orbit", CAMERA_ORBIT},
    {"fixed", CAMERA_FIXED},  {"entity_spline", CAMERA_ENTITY | CAMERA_SPLINE},
    {"entity_orbit", CAMERA_ENTITY | CAMERA_ORBIT}, {"spline_orbit", CAMERA_SPLINE | CAMERA_ORBIT},
    {"fixed_orbit", CAMERA_FIXED | CAMERA_ORBIT}, {"target_relative", CAMERA_ENTITY | CAMERA_RELATIVE},
    {"target_entity_ns", CAMERA_ENTITY | CAMERA_NO_SPRINGS}, {},
};
constexpr INIFILE_ENUM STRATEGY_WORDS[] = {
    {"none", 0}, {"dest_side", 1}, {"maintain_length", 2}, {"angle_bounce", 4}, {}};
constexpr INIFILE_ENUM CONTROL_WORDS[] = {{"none", 0}, {"system_1", 1}, {"freecam", 2}, {"dropcam", 3}, {}};

constexpr size_t FLOAT = sizeof(float);
constexpr INIFILE_KEYWORD GLOBAL_KEYS[] = {
    {"fov",                           INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, fov)},
    {"nearClip",                      INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, nearClip)},
    {"farClip",                       INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, farClip)},
    {"minSpeedForMove",               INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused)},
    {"orientTightness",               INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 1 * FLOAT},
    {"orientDelay",                   INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 2 * FLOAT},
    {"orientForwardDeadZone",         INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 3 * FLOAT},
    {"portalMinRadius",               INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 4 * FLOAT},
    {"obstructionResponseSpring",     INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, obstructionResponseSpring)},
    {"obstructionResponseDamper",     INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, obstructionResponseDamper)},
    {"upDownUserControlStickThreshold", INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 5 * FLOAT},
    {"upDownUserControlDelay",        INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 6 * FLOAT},
    {"upDownUserControlRate",         INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 7 * FLOAT},
    {"coverStrafeAngle",              INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 8 * FLOAT},
    {"coverPeepAngle",                INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 9 * FLOAT},
    {"coverPeepTargetDistance",       INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 10 * FLOAT},
    {"userRotateSpeed",               INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 11 * FLOAT},
    {"freeLookPolarSpeed",            INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 12 * FLOAT},
    {"freeLookPolarSweep",            INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 13 * FLOAT},
    {"freeLookMaxPolar",              INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 14 * FLOAT},
    {"freeLookMinPolar",              INI_TYPE::Float, 1, offsetof(CAMERA_GLOBALS, unused) + 15 * FLOAT},
    {},
};

#define SETTING(field) offsetof(CAMERA_SETTINGS, field)
/// Both points have the same keys.
#define POINT_KEYS(prefix, point)                                                         \
    {prefix "_mode", INI_TYPE::Enum, KIND_WORDS, SETTING(point.kind)},                    \
    {prefix "_offset", INI_TYPE::Float, 3, SETTING(point.offset)},                        \
    {prefix "_offset_spherical", INI_TYPE::Float, 3, SETTING(point.offset)},              \
    {prefix "_offset_x", INI_TYPE::Float, 1, SETTING(point.offset)},                      \
    {prefix "_offset_y", INI_TYPE::Float, 1, SETTING(point.offset) + FLOAT},              \
    {prefix "_offset_z", INI_TYPE::Float, 1, SETTING(point.offset) + 2 * FLOAT},          \
    {prefix "_offset_azimuth", INI_TYPE::Float, 1, SETTING(point.offset)},                \
    {prefix "_offset_polar", INI_TYPE::Float, 1, SETTING(point.offset) + FLOAT},          \
    {prefix "_offset_radius", INI_TYPE::Float, 1, SETTING(point.offset) + 2 * FLOAT},     \
    {prefix "_position", INI_TYPE::Float, 3, SETTING(point.position)},                    \
    {prefix "_position_spring", INI_TYPE::Float, 1, SETTING(point.positionSpring)},       \
    {prefix "_position_damper", INI_TYPE::Float, 1, SETTING(point.positionDamper)},       \
    {prefix "_offset_spring", INI_TYPE::Float, 1, SETTING(point.offsetSpring)},           \
    {prefix "_offset_damper", INI_TYPE::Float, 1, SETTING(point.offsetDamper)},           \
    {prefix "_object", INI_TYPE::Text, ENTITY_TEXT_SIZE, SETTING(point.object)},          \
    {prefix "_type", INI_TYPE::Text, ENTITY_TEXT_SIZE, SETTING(point.type)},              \
    {prefix "_spline", INI_TYPE::Text, ENTITY_TEXT_SIZE, SETTING(point.spline)}

constexpr INIFILE_KEYWORD CAMERA_KEYS[] = {
    POINT_KEYS("source", source),
    POINT_KEYS("dest", destination),
    {"enable",               INI_TYPE::Bool,  {},               SETTING(isEnabled)},
    {"use_default_springs",  INI_TYPE::Bool,  {},               SETTING(usesDefaultSprings)},
    {"is_sniper_cam",        INI_TYPE::Bool,  {},               SETTING(isSniperCamera)},
    {"obstruction_strategy", INI_TYPE::Enum,  STRATEGY_WORDS,   SETTING(strategy)},
    {"control_mode",         INI_TYPE::Enum,  CONTROL_WORDS,    SETTING(controlMode)},
    {"roll",                 INI_TYPE::Float, 1,                SETTING(roll)},
    {"pos",                  INI_TYPE::Float, 3,                SETTING(forEditor)},
    {"camera_enable",        INI_TYPE::Bool,  {},               SETTING(forEditor)},
    {"viewport",             INI_TYPE::Text,  ENTITY_TEXT_SIZE, SETTING(viewport)},
    {},
};

// ---- The console's command ------------------------------------------------------------------------------------------
// The console shows the newest line at the top, so heads come last.

/// One item's kind, as the usage calls it.
void printType(const INIFILE_KEYWORD& row)
{
    constexpr const char* TYPES[] = {"int", "float", "0|1", "0|1", "string", "table", "function"};
    if (row.type == INI_TYPE::Enum) {
        for (const INIFILE_ENUM* word = row.parameter.words; word->name; ++word)
            CONSOLE_printf(word[1].name ? "<%s> |\n" : "<%s> \n", word->name);
        return;
    }
    const uintptr_t count = row.type <= INI_TYPE::Float ? row.parameter.value : 1;
    for (uintptr_t i = 0; i < count; ++i)
        CONSOLE_printf("<%s> ", TYPES[static_cast<uint32_t>(row.type)]);
}

void printUsage(const char* prefix, const INIFILE_KEYWORD* table)
{
    for (const INIFILE_KEYWORD* row = table; row->keyword; ++row) {
        CONSOLE_printf("%s %s=", prefix, row->keyword);
        printType(*row);
        CONSOLE_printf("\n");
    }
}

const char* findWord(const INIFILE_ENUM* words, int32_t value)
{
    while (words->name && words->value != value)
        ++words;
    return words->name ? words->name : "???";
}

void printValue(const INIFILE_KEYWORD& row, const char* field)
{
    int32_t number;
    std::memcpy(&number, field, sizeof number);
    switch (row.type) {
    case INI_TYPE::Float:
        for (uintptr_t i = 0; i < row.parameter.value; ++i) {
            float value;
            std::memcpy(&value, field + i * FLOAT, sizeof value);
            CONSOLE_printf("%f ", value);
        }
        break;
    case INI_TYPE::Text: CONSOLE_printf("%s ", field); break;
    case INI_TYPE::Enum: CONSOLE_printf("%s ", findWord(row.parameter.words, number)); break;
    default: CONSOLE_printf("%d ", number); break;
    }
}

void printValues(const void* record, const INIFILE_KEYWORD* table)
{
    for (const INIFILE_KEYWORD* row = table; row->keyword; ++row) {
        CONSOLE_printf("  %s = ", row->keyword);
        printValue(*row, static_cast<const char*>(record) + row->offset);
        CONSOLE_printf("\n");
    }
}

void printCamera(const CAMERA& camera)
{
    printValues(&camera.GetSettings(), CAMERA_KEYS);
    CONSOLE_printf("  [camera settings]:\n");
}

void printGlobals()
{
    printValues(&g_cameraGlobals, GLOBAL_KEYS);
    CONSOLE_printf("  [global camera settings]:\n");
}

/// camera # [global | NAME]
void printAll(const char* name)
{
    ENTITY_MANAGER& cameras = CAMERAS::GetManager();
    if (!name) {
        for (LINKEDLIST<ENTITY>::PASS pass(cameras.GetEntities()); auto* camera = static_cast<CAMERA*>(pass.Next());)
            printCamera(*camera);
        printGlobals();
    } else if (STRING_isSame(name, "global")) {
        printGlobals();
    } else if (const auto* camera = static_cast<const CAMERA*>(cameras.FindEntity(name))) {
        printCamera(*camera);
    } else {
        CONSOLE_printf("  camera '%s' not found!\n", name);
    }
}

}  // namespace

float CAMERA_getFovRadians()
{
    return g_cameraGlobals.fov * TO_RADIANS;
}

/// What no view can have is refused.
static void readGlobal(INIFILE_LINE_DATA* line)
{
    CAMERA_GLOBALS changed = g_cameraGlobals;
    if (!line->TryProcess(&changed, GLOBAL_KEYS))
        return;
    if (changed.fov > 0 && changed.fov < 180 && changed.nearClip > 0 && changed.farClip > 0)
        g_cameraGlobals = changed;
    else
        line->Report("no view can have this, so it stays as it was");
}

/// Only fixed points have a position, and only those that follow something an offset.
static bool hasUnused(const CAMERA_POINT_SETTINGS& point)
{
    const auto isSet = [](const float (&values)[3]) { return values[0] != 0 || values[1] != 0 || values[2] != 0; };
    return (isSet(point.position) && !(point.kind & CAMERA_FIXED)) ||
           (isSet(point.offset) && !(point.kind & CAMERA_ENTITY));
}

/// No line can give a circle its radius, no view tilts, and only one strategy does anything.
static bool isIdle(HASHNAME key, const CAMERA_SETTINGS& its)
{
    return (key == "source_mode"_name && its.source.kind & CAMERA_ORBIT) ||
           (key == "dest_mode"_name && its.destination.kind & CAMERA_ORBIT) || (key == "roll"_name && its.roll != 0) ||
           (key == "obstruction_strategy"_name && its.strategy != CAMERA_STRATEGY::NONE &&
            its.strategy != CAMERA_STRATEGY::MAINTAIN_LENGTH);
}

void CAMERA_READER::CheckEnd() const
{
    if (m_part == PART::CAMERA)
        DEBUG_printf("CAMERA %s is not made: its section has no line \"enable\"\n", m_settings.name);
}

void CAMERA_READER::OnSection(INIFILE_LINE_DATA* line)
{
    CheckEnd();
    const HASHNAME kind = line->GetKeyword();
    m_part = kind == "GLOBAL_CAMERA_SETTINGS"_name ? PART::GLOBALS : PART::OTHER;
    if (kind != "CAMERA"_name || !line->HasValues(1) || STRING_isSame(line->GetArg(0), "adjust_camera"))
        return;
    m_part = PART::CAMERA;
    m_settings = {};
    STRING_copyBounded(m_settings.name, line->GetArg(0), sizeof m_settings.name);
}

void CAMERA_READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (m_part == PART::GLOBALS)
        readGlobal(line);
    if (m_part == PART::MADE)
        line->Report("too late: \"enable\" has made the camera");
    if (m_part != PART::CAMERA || !line->TryProcess(&m_settings, CAMERA_KEYS))
        return;
    const struct { HASHNAME key; int32_t& flag; int32_t value; } flags[] = {
        {"source_offset",           m_settings.source.isOffsetSpherical,      0},
        {"source_offset_spherical", m_settings.source.isOffsetSpherical,      1},
        {"dest_offset",             m_settings.destination.isOffsetSpherical, 0},
        {"dest_offset_spherical",   m_settings.destination.isOffsetSpherical, 1},
    };
    const HASHNAME key = line->GetKeyword();
    for (const auto& [name, flag, value] : flags)
        if (key == name)
            flag = value;
    if (isIdle(key, m_settings))
        line->Report("cameras don't do this: it has no effect");
    if (key == "enable"_name) {
        if (hasUnused(m_settings.source) || hasUnused(m_settings.destination))
            line->Report("a position or an offset above does nothing in its mode");
        CAMERAS::GetManager().CreateEntity<CAMERA>(m_settings);
        m_part = PART::MADE;
    }
}

void CAMERA_runCommand(INIFILE_LINE_DATA* line)
{
    const char* word = line->GetKeyword();
    if (STRING_isSame(word, "?")) {
        CONSOLE_printf("camera # <cameraname>\n\n");
        CONSOLE_printf("camera # global\n");
        CONSOLE_printf("camera #\n");
        printUsage("  [camera <cameraname>]", CAMERA_KEYS);
        printUsage("  [camera global] ", GLOBAL_KEYS);
        CONSOLE_printf("Usage:\n");
    } else if (STRING_isSame(word, "#")) {
        printAll(line->GetArg(0));
    } else if (STRING_isSame(word, "global") && line->GetCount() >= 2) {
        line->Shift(1);
        readGlobal(line);
        CAMERAS::ApplyGlobals();
    } else if (!line->IsEmpty()) {
        line->ReportUnknown();
    }
}
