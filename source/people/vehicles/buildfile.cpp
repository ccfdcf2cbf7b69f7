#include "vehicles/buildfile.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "console/console.h"
#include "render/models/models.h"

namespace {

struct KEYWORD {
    char type;  ///< Text, integer, float, vector, or a curve of eleven floats.
    uint16_t offset;
    HASHNAME name;
};
/// Many names are known only by their identifiers.
constexpr KEYWORD KEYWORDS[] = {
    // clang-format off
    {'S', 0, "description"_name}, {'I', 64, "num_wheels"_name}, {'I', 68, HASHNAME(0x7c86a582)},
    {'F', 72, "drag"_name}, {'F', 76, HASHNAME(0x466babb0)}, {'F', 80, HASHNAME(0x8fbe0ed6)},
    {'F', 84, HASHNAME(0xec610a09)}, {'F', 88, HASHNAME(0x052ad37c)}, {'F', 92, HASHNAME(0xcd7701ed)},
    {'V', 96, HASHNAME(0xcf7f78df)}, {'F', 108, HASHNAME(0x52f95c8c)}, {'F', 112, HASHNAME(0x2804dd8c)},
    {'F', 116, HASHNAME(0x6a839e60)}, {'F', 120, HASHNAME(0xe8d75323)}, {'V', 124, HASHNAME(0xdcaf189f)},
    {'I', 136, HASHNAME(0x5e4a5254)}, {'I', 140, HASHNAME(0xbc263ed5)}, {'I', 144, HASHNAME(0xf19d1ba8)},
    {'I', 148, HASHNAME(0x91c299df)}, {'I', 152, HASHNAME(0x88e83383)}, {'F', 156, HASHNAME(0x2a07edcd)},
    {'F', 160, HASHNAME(0xaa6ea797)}, {'F', 164, HASHNAME(0x3f2d94bf)}, {'F', 168, HASHNAME(0xddb3374a)},
    {'F', 172, HASHNAME(0xb1244d0b)}, {'F', 176, HASHNAME(0x243b3283)}, {'F', 268, "max_forward_speed"_name},
    {'F', 272, HASHNAME(0xc7d3cf2d)}, {'F', 276, HASHNAME(0xc58b6d07)}, {'F', 280, HASHNAME(0x19ab1894)},
    {'I', 284, HASHNAME(0xeefd193e)}, {'I', 288, HASHNAME(0xee273aa6)}, {'F', 292, HASHNAME(0xb3ffecee)},
    {'F', 296, HASHNAME(0x1d1f4bad)}, {'F', 300, HASHNAME(0xc7f94beb)}, {'I', 304, HASHNAME(0xa1702158)},
    {'F', 308, HASHNAME(0x786a7068)}, {'F', 312, HASHNAME(0x64dd82ff)}, {'F', 316, HASHNAME(0x9bd8f23f)},
    {'F', 320, HASHNAME(0x03ef960f)}, {'F', 324, "accel_speed_factor"_name}, {'F', 328, HASHNAME(0xcaaf7355)},
    {'F', 332, HASHNAME(0x8cda9782)}, {'F', 336, HASHNAME(0xca851007)}, {'F', 340, HASHNAME(0x3df3aebd)},
    {'F', 344, HASHNAME(0xcb7586c8)}, {'F', 348, HASHNAME(0xbcc90af3)}, {'F', 352, HASHNAME(0x47e4f874)},
    {'F', 356, HASHNAME(0xf8013f55)}, {'F', 360, HASHNAME(0x7c94913a)}, {'F', 364, "front_wheel_radius"_name},
    {'F', 368, "back_wheel_radius"_name}, {'F', 372, "front_wheel_width"_name}, {'F', 376, "back_wheel_width"_name},
    {'F', 380, HASHNAME(0xe1ed333e)}, {'F', 384, HASHNAME(0x54f5c22d)}, {'F', 388, "spanzf"_name},
    {'F', 392, "spanzb"_name}, {'F', 396, "spanx"_name}, {'F', 400, "dx"_name}, {'F', 404, HASHNAME(0x3de6442d)},
    {'F', 408, HASHNAME(0x83506ce7)}, {'F', 412, HASHNAME(0x90c1994e)}, {'F', 416, "height"_name},
    {'F', 420, HASHNAME(0xcf2b7580)}, {'F', 424, HASHNAME(0xd299cc4e)}, {'F', 428, HASHNAME(0xd939818b)},
    {'I', 432, HASHNAME(0x93aac06f)}, {'I', 436, HASHNAME(0xa7fd4bb3)}, {'I', 440, HASHNAME(0xe51b5a70)},
    {'I', 444, HASHNAME(0x4c9a5803)}, {'F', 448, HASHNAME(0x2a88703e)}, {'F', 452, HASHNAME(0x9b75948e)},
    {'F', 456, HASHNAME(0xdef43541)}, {'F', 460, HASHNAME(0x571fe7de)}, {'F', 464, HASHNAME(0xf55695c2)},
    {'F', 468, HASHNAME(0x174f74db)}, {'F', 472, HASHNAME(0x53bc6e84)}, {'F', 476, HASHNAME(0x44b3043d)},
    {'I', 480, HASHNAME(0xf16493fa)}, {'F', 484, HASHNAME(0xe5d51ed0)}, {'F', 488, HASHNAME(0xedaa3f2e)},
    {'F', 492, HASHNAME(0x7cdd9a6a)}, {'I', 496, HASHNAME(0xc171309c)}, {'V', 500, HASHNAME(0x5235bc6f)},
    {'I', 512, HASHNAME(0xf3cb70ff)}, {'V', 516, HASHNAME(0x2f6606e6)}, {'I', 528, HASHNAME(0x02a857a1)},
    {'F', 532, HASHNAME(0x38371f9a)}, {'F', 536, HASHNAME(0x6a0f8b8b)}, {'F', 540, HASHNAME(0x905ed72f)},
    {'F', 544, HASHNAME(0xec25e6d8)}, {'F', 548, HASHNAME(0xf1ff96aa)}, {'F', 552, HASHNAME(0xc7049cde)},
    {'T', 180, HASHNAME(0xcc0034e2)}, {'T', 224, HASHNAME(0xe545611d)}, {'F', 560, HASHNAME(0xf2735997)},
    {'S', 564, "engine_start"_name}, {'S', 628, "engine_idle_loop"_name}, {'S', 692, "engine_loop"_name},
    {'S', 756, HASHNAME(0xf7f6f4fd)}, {'S', 820, "engine_stop"_name},
    {'S', 756, "engine_watch"_name},
    // clang-format on
};

constexpr struct TYPE {
    char letter;
    uint32_t values;
    const char* description;
} TYPES[] = {
    {'S', 1, "1 string parameter"}, {'I', 1, "1 integer parameter"},  {'F', 1, "1 float parameter"},
    {'V', 3, "3 float parameters"}, {'T', 11, "11 float parameters"},
};

class BUILD_READER : public INIFILE_READER
{
public:
    explicit BUILD_READER(VEHICLE_BUILD& build) : m_build(build) {}
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        m_isMeant = HASHNAME(line->GetKeyword()) == "buildinfo"_name;
        if (!m_isMeant)
            line->ReportUnknown();
    }
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    VEHICLE_BUILD& m_build;
    bool m_isMeant = false;
};

void BUILD_READER::OnLine(INIFILE_LINE_DATA* line)
{
    const auto* const row = std::ranges::find(KEYWORDS, HASHNAME(line->GetKeyword()), &KEYWORD::name);
    if (!m_isMeant)
        return;
    if (row == std::end(KEYWORDS))
        return line->ReportUnknown();
    const TYPE& type = *std::ranges::find(TYPES, row->type, &TYPE::letter);
    if (line->GetCount() != type.values) {
        line->Report("wrong number of values");
        return CONSOLE_printf("Error: %s takes %s.\n", line->GetKeyword(), type.description);
    }
    char* const place = reinterpret_cast<char*>(&m_build) + row->offset;
    if (type.letter == 'S')
        return STRING_copyBounded(place, line->GetString(0), VEHICLE_BUILD::NAME_SIZE);
    for (uint32_t i = 0; i < type.values; ++i) {
        const uint32_t value = type.letter == 'I' ? static_cast<uint32_t>(line->GetInt(i))
                                                  : std::bit_cast<uint32_t>(line->GetFloat(i));
        std::memcpy(place + i * sizeof value, &value, sizeof value);
    }
}

}  // namespace

void CVehicle::FindNodes(const VQ_MODEL* model, const HASHNAME (&names)[SECTIONS])
{
    std::ranges::transform(names, nodes, [&](HASHNAME name) -> VQ_OBJECT* {
        if (!model || !name)
            return nullptr;
        const auto objects = model->getObjects();
        const auto found = std::ranges::find(objects, name, &VQ_OBJECT::nameHash);
        return found != objects.end() ? *found : nullptr;
    });
}

void CVehicle::Build(const char* fileName, const MEASURES& measures)
{
    constexpr float RADIUS = 0.25f, LEAST = 0.001f;
    DEBUG_printf("%s: building vehicle '%s'\n", "CVehicle::Build", fileName);
    VEHICLE_BUILD build = {};
    if (BUILD_READER reader(build); FILE_exists(fileName))
        INIFILE(fileName).Process(reader);
    else
        DEBUG_printf("CVehicle::Build: there is no '%s'\n", fileName);
    const auto choose = [](float value, float otherwise) { return value < LEAST ? otherwise : value; };
    isHelicopter = HASHNAME(build.description) == "helicopter"_name;
    topSpeed = build.topSpeed;
    speedFactor = build.speedFactor;
    track = choose(build.frontTrack, measures.track);
    wheelbase = choose(build.wheelbase, measures.wheelbase);
    frontRadius = choose(build.frontRadius, RADIUS);
    backRadius = choose(build.backRadius, RADIUS);
    std::memcpy(sounds, build.sounds, sizeof sounds);
}
