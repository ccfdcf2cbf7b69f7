/*
 * Reads a shape file into checked records and builds collision shapes from them. Load keeps the
 * whole file in memory, because the name of each record points into it, and keeps either all
 * records or none. Build turns those records into shapes and takes the centre of gravity from a
 * point among them, while Dump prints them as they were loaded.
 */
#include "world/collisprim_file.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "base/maths/angles.h"
#include "base/strings/strings.h"
#include "collision/collismaterial.h"
#include "world/cell.h"

namespace {

constexpr uint32_t OLD_VERSION = 1;
// The material comes last, so an old record is simply the first 60 of the 64 bytes.
constexpr size_t OLD_SIZE = sizeof(COLLISPRIM_RECORD) - sizeof COLLISPRIM_RECORD::material;
// Records are copied byte for byte from the file, so the layout must not change with the struct.
static_assert(sizeof(COLLISPRIM_RECORD) == 64);

bool unpack(const COLLISPRIM_RECORD& from, std::span<const char> texts, COLLISPRIM& record)
{
    const VEC3& turn = from.rotation;
    // The type is unsigned, so one comparison finds all unknown values. A name offset equal to the
    // size would already lie behind the last byte.
    if (from.type > COLLISPRIM::POINT || from.name >= texts.size())
        return false;
    // The file has its sizes in the order x, z, y. Angles keep their sign through fmod, so -450
    // becomes -90, while sizes and radius lose theirs.
    record = {.type = from.type,
              .name = texts.data() + from.name,
              .position = from.position,
              .scale = from.scale,
              .rotation = {std::fmod(turn.x, 360.0f), std::fmod(turn.y, 360.0f), std::fmod(turn.z, 360.0f)},
              .size = {std::abs(from.sizeX), std::abs(from.sizeY), std::abs(from.sizeZ)},
              .radius = std::abs(from.radius),
              .material = from.material};
    return true;
}

}  // namespace

bool COLLISPRIM::IsNamed(const char* ending) const
{
    const size_t length = std::strlen(name), endingLength = std::strlen(ending);
    // The lengths are compared first, or a short name would be read from before its beginning. For
    // "crate:cog" and ":cog" the comparison starts at 9 - 4 = 5.
    return type == POINT && length >= endingLength && STRING_isSame(name + length - endingLength, ending);
}

void COLLISPRIM_FILE::Load(const char* path)
{
    // This comes before any return, so that a missing file does not leave the records of the last
    // one.
    m_records.clear();
    char file[FILE_MAX_FILENAME];
    // snprintf returns the length it needed, so a path that was cut short is treated as a missing
    // file.
    if (std::snprintf(file, sizeof file, "%s.cpr", path) >= static_cast<int>(sizeof file) || !FILE_exists(file))
        return;
    uint32_t size = 0;
    m_image.reset(static_cast<char*>(FILE_loadEx(file, MEM_TOPDOWN, &size, 1)));  // the last name ends, too
    if (!m_image)
        size = 0;
    ByteReader in(m_image.get(), size);
    const auto version = in.read<uint32_t>(), count = in.read<uint32_t>();
    const size_t recordSize = version == OLD_VERSION ? OLD_SIZE : sizeof(COLLISPRIM_RECORD);
    // Dividing the bytes that are left cannot overflow, as multiplying the count could. It also
    // ensures that each take below stays inside the file.
    bool isFine = in.ok() && (version == OLD_VERSION || version == VERSION) && count <= in.left() / recordSize;
    m_records.resize(isFine ? count : 0);
    for (COLLISPRIM& record : m_records) {
        // The copy from an old file stops before the material, which then stays -1.
        COLLISPRIM_RECORD packed = {.material = -1};
        std::memcpy(&packed, in.take(recordSize), recordSize);
        // After the first bad record nothing more is unpacked, and all records are dropped below.
        isFine = isFine && unpack(packed, {m_image.get(), size}, record);
    }
    if (isFine)
        return;
    DEBUG_printf("COLLISPRIM_FILE: '%s' is damaged\n", file);
    m_records.clear();
}

// ---- Shapes ---------------------------------------------------------------------------------------------------------

namespace {

std::unique_ptr<CPrimitive> makeShape(const COLLISPRIM& record, COLLISPRIM_FILE::USE use)
{
    // The & belongs to scale alone; turn is a new vector, in radians.
    const VEC3 &scale = record.scale, turn = record.rotation * TO_RADIANS;
    const VEC3 size = {record.size.x * scale.x, record.size.y * scale.y, record.size.z * scale.z};
    const float radius = record.radius * scale.x;
    MTX axes;
    MTX_fromEuler(&axes, turn.x, turn.y, turn.z);
    std::unique_ptr<CPrimitive> shape;
    if (record.type == COLLISPRIM::BOX) {
        // The record holds half the size, the box wants all of it: 0.5 at a scale of 2 gives 2.
        shape = std::make_unique<CBox>(record.position, size * 2);
    } else if (record.type == COLLISPRIM::SPHERE) {
        shape = std::make_unique<CSphere>(record.position, radius, nullptr);
    } else {
        // The length in the record includes both round ends. A length of 2 with a radius of 0.5
        // leaves 1 between them, and one too short for its ends leaves 0.
        auto capsule = std::make_unique<CCapsule>(record.position, radius, std::max(size.z - 2 * radius, 0.0f), nullptr);
        capsule->axis = MTX_getRow(axes, 2);
        // Goes back from the middle to the beginning: a middle at z = 5, a length of 1 and an axis
        // along z give 4.5.
        if (use == COLLISPRIM_FILE::FOR_CELL)
            capsule->position -= capsule->axis * (capsule->length / 2);
        shape = std::move(capsule);
    }
    for (int row = 0; row < 3; ++row)
        shape->orientation.row[row] = MTX_getRow(axes, row);
    return shape;
}

}  // namespace

std::vector<CELL_PRIMITIVE> COLLISPRIM_FILE::Build(USE use, VEC3* centreOfGravity) const
{
    std::vector<CELL_PRIMITIVE> shapes;
    *centreOfGravity = {};
    for (const COLLISPRIM& record : m_records) {
        const VEC3& scale = record.scale;
        DEBUG_expect(scale.x > 0 && scale.y > 0 && scale.z > 0, "scale.x > 0.0f && scale.y > 0.0f && scale.z > 0.0f",
                     "** WARNING **  %s has negative scale:- %3.3f, %3.3f, %3.3f\n", record.name, scale.x, scale.y,
                     scale.z);
        // Points must not get to makeShape, which takes whatever is neither box nor sphere for a
        // capsule.
        if (record.type != COLLISPRIM::POINT)
            shapes.push_back({makeShape(record, use), COLLISMATERIAL::GetByIndex(record.material)});
        else if (record.IsNamed(":cog"))
            *centreOfGravity = record.position;
    }
    // A second pass, since the centre's point may come after shapes in the file. Without such a
    // point the centre is zero and nothing moves.
    for (const CELL_PRIMITIVE& primitive : shapes)
        if (use != FOR_CAR)
            primitive.shape->position -= *centreOfGravity;
    return shapes;
}

void COLLISPRIM_FILE::Dump() const
{
    constexpr char LINE[] = "--------------------------------------------------------------------\n";
    if (m_records.empty())
        return;
    DEBUG_printf(LINE);
    DEBUG_printf("Loaded %d primitives\n", static_cast<int32_t>(m_records.size()));
    DEBUG_printf(LINE);
    for (int32_t i = 0; const COLLISPRIM& record : m_records) {
        const auto printVector = [](const char* name, const VEC3& vector) {
            DEBUG_printf("   + %s = %f,%f,%f\n", name, vector.x, vector.y, vector.z);
        };
        const auto& [x, y, z] = record.size;
        DEBUG_printf("%2d : %s\n", i++, record.name);
        if (record.type == COLLISPRIM::BOX)
            DEBUG_printf("   + BOX size=%f,%f,%f\n", x, y, z);
        else if (record.type == COLLISPRIM::SPHERE)
            DEBUG_printf("   + SPHERE radius=%f\n", record.radius);
        else if (record.type == COLLISPRIM::CAPSULE)
            DEBUG_printf("   + CAPSULE up=%f,%f,%f radius=%f\n", x, y, z, record.radius);
        else
            DEBUG_printf("   + POINT\n");
        printVector("position ", record.position);
        printVector("rotation ", record.rotation);
        printVector("scale    ", record.scale);
        DEBUG_printf("   + collision = %d\n", record.material);
    }
}
