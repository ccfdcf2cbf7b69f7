#include <algorithm>
#include <string_view>

#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"

namespace {

struct SIDE {
    std::string_view name;
    bool isWall;
    VEC3 outward;
    VEC3 right, up;  ///< On the side, seen from outside.
};
constexpr SIDE SIDES[] = {
    {"top",    false, {0, 0, 1},  {1, 0, 0},  {0, 1, 0}},
    {"bottom", false, {0, 0, -1}, {1, 0, 0},  {0, -1, 0}},
    {"north",  true,  {0, 1, 0},  {-1, 0, 0}, {0, 0, 1}},
    {"south",  true,  {0, -1, 0}, {1, 0, 0},  {0, 0, 1}},
    {"east",   true,  {1, 0, 0},  {0, 1, 0},  {0, 0, 1}},
    {"west",   true,  {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
};

bool isMeant(const SIDE& side, std::string_view keyword)
{
    return side.name == keyword || (side.isWall && keyword == "walls");
}

struct BOX_SOURCE {
    MODEL_BOX box;
    bool isRoom;  ///< Seen from inside.
};

/// The corner of the box that lies farthest in the direction.
VEC3 findCorner(const MODEL_BOX& box, const VEC3& direction)
{
    const auto& [low, high] = box;
    return {direction.x > 0 ? high.x : low.x, direction.y > 0 ? high.y : low.y, direction.z > 0 ? high.z : low.z};
}

void addSide(const BOX_SOURCE& source, const SIDE& side, float textureSize, MODEL_BATCH& batch)
{
    constexpr struct { float right, up; } CORNERS[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    const float direction = source.isRoom ? -1.0f : 1.0f;
    const VEC3 right = side.right * direction;  // from inside, right is left
    std::vector<MODEL_VERTEX> face;
    for (const auto& [x, y] : CORNERS) {
        const VEC3 corner = findCorner(source.box, side.outward + right * x + side.up * y);
        face.push_back({.position = corner,
                        .normal = side.outward * direction,
                        .colour = 0xFFFFFFFF,
                        .u = dot(corner, right) / textureSize,
                        .v = -dot(corner, side.up) / textureSize});
    }
    BUILD_addFace(batch, face);
}

bool readBox(std::istringstream& values, std::string& name, MODEL_BOX& box)
{
    auto& [low, high] = box;
    return values >> name >> low.x >> low.y >> low.z >> high.x >> high.y >> high.z && low.x < high.x &&
           low.y < high.y && low.z < high.z;
}

}  // namespace

bool BUILD_readRooms(const std::filesystem::path& file, std::vector<MODEL_OBJECT>& objects)
{
    LINE_READER in(file, ';');
    BOX_SOURCE source{};
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        if (keyword == "room" || keyword == "block") {
            source.isRoom = keyword == "room";
            if (!readBox(values, objects.emplace_back().name, source.box))
                in.Fail("a box needs a name, its low corner and its high one.");
            continue;
        }
        const auto isKnown = [&](const SIDE& side) { return isMeant(side, keyword); };
        if (objects.empty() || std::ranges::none_of(SIDES, isKnown)) {
            in.Fail("this is neither \"room\" nor \"block\" nor a side of one.");
            continue;
        }
        MODEL_BATCH& batch = objects.back().batches.emplace_back();
        float textureSize = 1;
        values >> batch.material >> textureSize;
        for (const SIDE& side : SIDES)
            if (isMeant(side, keyword))
                addSide(source, side, values ? textureSize : 1, batch);
    }
    return in.IsFine();
}
