/*
 * Turns the shape lines of a model's text, or a list of boxes, into the bytes of one collision
 * file. Both ways fill a vector of SHAPE and hand it to makeFile, which lays out version, count,
 * records and names. In the first way the type of a record must be set before readShape, which
 * chooses by it what to read.
 */
#include "tools/builder/shapes.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <vector>

#include "base/maths/angles.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/lines.h"
#include "tools/builder/values.h"
#include "world/collisprim_file.h"

namespace {

constexpr std::string_view KEYWORDS[] = {"box", "sphere", "capsule", "point"};  // in the order of COLLISPRIM_RECORD::TYPE

struct SHAPE {
    COLLISPRIM_RECORD record = {.scale = {1, 1, 1}, .material = -1};
    std::string name;
};

/// From tip to tip; its axis is the z axis, turned about x and then about y.
bool readCapsule(std::istringstream& values, COLLISPRIM_RECORD& record)
{
    VEC3 from, to;
    if (!BUILD_read(values, from, to, record.radius))
        return false;
    VEC3 way = to - from;
    // The unit vector replaces way, and its former length becomes sizeZ. This is the full length,
    // whereas setBox stores halves.
    record.sizeZ = VEC3_normalise(&way, &way);
    record.position = (from + to) * 0.5f;
    // The way (1, 0, 0) gives turns of 0 and 90 degrees, (0, 1, 0) gives -90 and 0.
    record.rotation = {std::asin(-way.y) * TO_DEGREES, std::atan2(way.x, way.z) * TO_DEGREES, 0};
    // The round ends need a whole diameter: 0.9 long with radius 0.3 passes, since 0.9 >= 0.6.
    return record.sizeZ >= 2 * record.radius;
}

void setBox(const MODEL_BOX& box, COLLISPRIM_RECORD& record)
{
    const VEC3 half = (box.maximum - box.minimum) * 0.5f;
    record.position = box.GetCentre();
    record.sizeX = half.x;
    record.sizeY = half.y;
    record.sizeZ = half.z;
}

bool readShape(std::istringstream& values, SHAPE& shape)
{
    COLLISPRIM_RECORD& record = shape.record;
    switch (record.type) {
    case COLLISPRIM_RECORD::BOX: {
        MODEL_BOX box;
        if (!BUILD_read(values, box))
            return false;
        setBox(box, record);
        // The turn may be missing, but what stands there must be readable.
        return (values >> std::ws).eof() || BUILD_read(values, record.rotation.z);
    }
    case COLLISPRIM_RECORD::SPHERE:
        return BUILD_read(values, record.position, record.radius);
    case COLLISPRIM_RECORD::CAPSULE:
        return readCapsule(values, record);
    case COLLISPRIM_RECORD::POINT:
        if (!BUILD_read(values, shape.name, record.position))
            return false;
        return (values >> std::ws).eof() || BUILD_read(values, record.rotation);
    }
    return false;
}

std::string makeFile(std::vector<SHAPE>& shapes)
{
    ByteWriter out;
    out.write<uint32_t>(COLLISPRIM_FILE::VERSION);
    out.write<uint32_t>(static_cast<uint32_t>(shapes.size()));
    // Names follow the last record, so their offsets are known before they are written. After
    // "box1" the next name lies 5 bytes further on, the closing zero included.
    size_t names = out.size() + shapes.size() * sizeof(COLLISPRIM_RECORD);
    for (SHAPE& shape : shapes) {
        shape.record.name = static_cast<uint32_t>(names);
        names += shape.name.size() + 1;
        out.write<COLLISPRIM_RECORD>(shape.record);
    }
    // In the same order as above, or the offsets would lead to other names.
    for (const SHAPE& shape : shapes)
        out.write(shape.name + '\0');
    return out.image();
}

}  // namespace

bool BUILD_isShape(const std::string& keyword)
{
    return std::ranges::find(KEYWORDS, keyword) != std::end(KEYWORDS);
}

bool BUILD_shapes(const std::filesystem::path& source, std::string& image)
{
    LINE_READER in(source, ';');
    std::vector<SHAPE> shapes;
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        if (!BUILD_isShape(keyword))
            continue;
        SHAPE& shape = shapes.emplace_back();
        // The number counts shapes of any kind: a box and then a sphere become box1 and sphere2. A
        // point replaces this by its own name.
        shape.name = keyword + std::to_string(shapes.size());
        shape.record.type = static_cast<COLLISPRIM_RECORD::TYPE>(std::ranges::find(KEYWORDS, keyword) - KEYWORDS);
        if (!readShape(values, shape))
            in.Fail("this shape lacks a value, or has no room inside.");
    }
    // Without shapes the image stays as the caller gave it.
    if (shapes.empty() || !in.IsFine())
        return in.IsFine();
    image = makeFile(shapes);
    return true;
}

std::string BUILD_boxShapes(std::span<const MODEL_BOX> boxes, int32_t material)
{
    // No type is set below, so this counts on a fresh record being a box.
    std::vector<SHAPE> shapes(boxes.size());
    for (size_t i = 0; i < boxes.size(); ++i) {
        shapes[i].name = "box" + std::to_string(i + 1);
        shapes[i].record.material = material;
        setBox(boxes[i], shapes[i].record);
    }
    return makeFile(shapes);
}
