/*
 * Turns lines about rooms and blocks into textured faces. ROOM_LINES remembers the box described
 * last, and each later line that names a side adds faces to that box's object through
 * BUILD_addSide, which sorts them into batches by material. A side line therefore needs a box line
 * before it, and "again" copies a block with the sides it has by then. BUILD_readRooms runs this
 * over a whole file, while other readers can feed a ROOM_LINES line by line.
 */
#include "tools/builder/rooms.h"

#include <algorithm>
#include <cmath>

#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"
#include "tools/builder/report.h"
#include "tools/builder/values.h"

namespace {

// In each row, right x up = outward. BUILD_addSide relies on this for the order of the corners, so
// a new or changed row must keep it.
constexpr BOX_SIDE SIDES[] = {
    {"top",    false, {0, 0, 1},  {1, 0, 0},  {0, 1, 0}},
    {"bottom", false, {0, 0, -1}, {1, 0, 0},  {0, -1, 0}},
    {"north",  true,  {0, 1, 0},  {-1, 0, 0}, {0, 0, 1}},
    {"south",  true,  {0, -1, 0}, {1, 0, 0},  {0, 0, 1}},
    {"east",   true,  {1, 0, 0},  {0, 1, 0},  {0, 0, 1}},
    {"west",   true,  {-1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
};

/// The corner of the box that lies farthest in the direction.
VEC3 findCorner(const MODEL_BOX& box, const VEC3& direction)
{
    const auto& [low, high] = box;
    return {direction.x > 0 ? high.x : low.x, direction.y > 0 ? high.y : low.y, direction.z > 0 ? high.z : low.z};
}

/// Along which the side is so long and thin, like a kerb, that its light would divide it into a million needles. Or null.
AXIS findLongAxis(const MODEL_BOX& box, const BOX_SIDE& side)
{
    // Null also for a side above BUILD_LONGEST_SIDE, which stays whole. A side of 240 by 0.2
    // within that limit is halved to 120 and again to 60, where it is no longer above LONG, so it
    // ends as four pieces.
    constexpr float LONG = 100, THIN = 0.1f;
    const VEC3 size = box.maximum - box.minimum;
    const float width = std::abs(dot(size, side.right)), height = std::abs(dot(size, side.up)),
                length = std::max(width, height);
    if (length <= LONG || length > BUILD_LONGEST_SIDE || std::min(width, height) > length * THIN)
        return nullptr;
    const VEC3& way = width > height ? side.right : side.up;
    return way.x != 0 ? &VEC3::x : way.y != 0 ? &VEC3::y : &VEC3::z;
}

}  // namespace

MODEL_BATCH& BUILD_findBatch(MODEL_OBJECT& object, const std::string& material)
{
    const auto batch = std::ranges::find(object.batches, material, &MODEL_BATCH::material);
    return batch == object.batches.end() ? object.batches.emplace_back(MODEL_BATCH{.material = material}) : *batch;
}

const std::span<const BOX_SIDE> BOX_SIDES = SIDES;

bool BUILD_readMaterial(std::istringstream& values, BOX_MATERIAL& material)
{
    if (!(values >> material.name))
        return false;
    // A failed read would set the number to 0, and the texture coordinates are divided by it. The
    // local variable keeps the default of 1 for a line without a size.
    float size;
    if (values >> size)
        material.size = size;
    return true;
}

void BUILD_addSide(MODEL_OBJECT& object, const MODEL_BOX& box, bool isRoom, const BOX_SIDE& side,
                   const BOX_MATERIAL& material)
{
    constexpr struct { float right, up; } CORNERS[] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    // Each half is tested again by the recursive call. Both halves share the centre exactly, so no
    // gap opens between them.
    if (const AXIS axis = findLongAxis(box, side)) {
        MODEL_BOX low = box, high = box;
        low.maximum.*axis = high.minimum.*axis = box.GetCentre().*axis;
        BUILD_addSide(object, low, isRoom, side, material);
        return BUILD_addSide(object, high, isRoom, side, material);
    }
    const float direction = isRoom ? -1.0f : 1.0f;
    // Reversing right also reverses the order of the corners, so a room's faces turn towards its
    // inside together with their normals.
    const VEC3 right = side.right * direction;  // from inside, right is left
    std::vector<MODEL_VERTEX> face;
    for (const auto& [x, y] : CORNERS) {
        const VEC3 corner = findCorner(box, side.outward + right * x + side.up * y);
        // The texture is laid out by position in space, not from the face's corner, so it runs on
        // across halves and neighbouring boxes. On a block's south side from x = 2 to 5, with a
        // size of 2, u goes from 1 to 2.5.
        face.push_back({.position = corner,
                        .normal = side.outward * direction,
                        .colour = 0xFFFFFFFF,
                        .u = dot(corner, right) / material.size,
                        .v = -dot(corner, side.up) / material.size});
    }
    BUILD_addFace(BUILD_findBatch(object, material.name), face);
}

void BUILD_setPlace(std::vector<MODEL_OBJECT>& objects, const std::string& place)
{
    for (MODEL_OBJECT& object : objects)
        if (object.place.empty())
            object.place = place;
}

/// "again COUNT X Y Z"
bool ROOM_LINES::Repeat(std::istringstream& values, std::vector<MODEL_OBJECT>& objects)
{
    int count;
    VEC3 way;
    if (!m_object || m_isRoom || !BUILD_read(values, count, way))
        return false;
    // A copy, since adding objects below may move the one that holds the name.
    const std::string name = objects[m_object - 1].name;
    // The original counts as the first: "again 3 2 0 0" behind a block "crate" makes crate_2,
    // crate_3 and crate_4, at 2, 4 and 6 along x, because m_box moves on with each. A count of 0
    // makes none.
    for (int i = 2; i < count + 2; ++i) {
        m_box = {m_box.minimum + way, m_box.maximum + way};
        MODEL_OBJECT& block = objects.emplace_back(MODEL_OBJECT{.name = name + '_' + std::to_string(i)});
        for (const auto& [side, material] : m_sides)
            BUILD_addSide(block, m_box, false, *side, material);
    }
    // Ends the block: a side named after this would reach only the original, so such a line is
    // refused until the next box.
    m_object = 0;
    return true;
}

bool ROOM_LINES::Read(const std::string& keyword, std::istringstream& values, std::vector<MODEL_OBJECT>& objects)
{
    if (keyword == "room" || keyword == "block") {
        m_isRoom = keyword == "room";
        // Taken before the object is added: with 4 objects present the new one has index 4 and
        // m_object becomes 5, leaving 0 to mean none.
        m_object = objects.size() + 1;
        m_sides.clear();
        return BUILD_read(values, objects.emplace_back().name, m_box);
    }
    if (keyword == "again")
        return Repeat(values, objects);
    const auto isMeant = [&](const BOX_SIDE& side) { return side.IsMeant(keyword); };
    BOX_MATERIAL material;
    if (!m_object || std::ranges::none_of(BOX_SIDES, isMeant) || !BUILD_readMaterial(values, material))
        return false;
    // "walls" fits four sides, so "north" behind it is a second description of the same side and
    // fails.
    for (const BOX_SIDE& side : BOX_SIDES) {
        if (!isMeant(side))
            continue;
        // Of two faces in one place, now this one is seen and now that.
        if (!m_sides.emplace(&side, material).second)
            return BUILD_fail("The side \"%s\" of this box is described twice:", side.name.data());
        BUILD_addSide(objects[m_object - 1], m_box, m_isRoom, side, material);
    }
    return true;
}

bool BUILD_readRooms(const std::filesystem::path& file, std::vector<MODEL_OBJECT>& objects)
{
    LINE_READER in(file, ';');
    ROOM_LINES lines;
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        // A bad line does not stop the reading, so that later ones are reported too; IsFine gives
        // the result for the whole file.
        if (!lines.Read(keyword, values, objects))
            in.Fail("this is neither \"room\" nor \"block\" nor a side of one, or it lacks a value.");
        BUILD_setPlace(objects, in.GetPlace());
    }
    return in.IsFine();
}
