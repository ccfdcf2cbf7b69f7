#include "world/collisprim_file.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "base/maths/angles.h"
#include "base/strings/strings.h"
#include "collision/collismaterial.h"
#include "world/cell.h"

namespace {

constexpr uint32_t OLD_VERSION = 1;
constexpr size_t OLD_SIZE = sizeof(COLLISPRIM_RECORD) - sizeof COLLISPRIM_RECORD::material;
static_assert(sizeof(COLLISPRIM_RECORD) == 64);

}  // namespace

void COLLISPRIM_FILE::Load(const char* path)
{
    char file[FILE_MAX_FILENAME];
    Free();
    if (std::snprintf(file, sizeof file, "%s.cpr", path) >= static_cast<int>(sizeof file) || !FILE_exists(file))
        return;
    uint32_t size = 0;
    MEM_PTR<char> image(static_cast<char*>(FILE_loadEx(file, MEM_TOPDOWN, &size, 1)));  // the last name ends, too
    if (!Attach(std::move(image), size))
        DEBUG_printf("COLLISPRIM_FILE: '%s' is damaged\n", file);
}

bool COLLISPRIM_FILE::Attach(MEM_PTR<char> image, uint32_t size)
{
    Free();
    m_image = std::move(image);
    ByteReader in(m_image.get(), m_image ? size : 0);
    const auto version = in.read<uint32_t>(), count = in.read<uint32_t>();
    const size_t recordSize = version == OLD_VERSION ? OLD_SIZE : sizeof(COLLISPRIM_RECORD);
    bool isFine = in.ok() && (version == OLD_VERSION || version == VERSION) && count <= in.left() / recordSize;
    for (uint32_t i = 0; isFine && i < count; ++i) {
        COLLISPRIM_RECORD& record = m_records.emplace_back(COLLISPRIM_RECORD{.material = -1});
        std::memcpy(&record, in.take(recordSize), recordSize);
        isFine = record.name < size;
    }
    if (!isFine)
        Free();
    return isFine;
}

void COLLISPRIM_FILE::Free()
{
    m_image.reset();
    m_records.clear();
}

// ---- Records --------------------------------------------------------------------------------------------------------

bool COLLISPRIM_FILE::IsPoint(uint32_t index, const char* ending) const
{
    const char* const name = GetName(index);
    const size_t length = std::strlen(name), endingLength = std::strlen(ending);
    return GetType(index) == COLLISPRIM_RECORD::POINT && length >= endingLength &&
           STRING_isSame(name + length - endingLength, ending);
}

VEC3 COLLISPRIM_FILE::GetRotation(uint32_t index) const
{
    const auto& [x, y, z] = m_records[index].rotation;
    return {std::fmod(x, 360.0f), std::fmod(y, 360.0f), std::fmod(z, 360.0f)};
}

VEC3 COLLISPRIM_FILE::GetSize(uint32_t index) const
{
    const COLLISPRIM_RECORD& record = m_records[index];
    return {std::abs(record.sizeX), std::abs(record.sizeY), std::abs(record.sizeZ)};
}

uint32_t COLLISPRIM_FILE::CountBuildable() const
{
    return static_cast<uint32_t>(std::ranges::count_if(
        m_records, [](const COLLISPRIM_RECORD& record) { return record.type < COLLISPRIM_RECORD::POINT; }));
}

// ---- Shapes ---------------------------------------------------------------------------------------------------------

std::unique_ptr<CPrimitive> COLLISPRIM_FILE::MakeShape(uint32_t index, bool isOfModel) const
{
    const VEC3 &position = GetPosition(index), &scale = GetScale(index);
    const VEC3 turn = GetRotation(index) * TO_RADIANS, whole = GetSize(index);
    const VEC3 size = {whole.x * scale.x, whole.y * scale.y, whole.z * scale.z};
    const float radius = GetRadius(index) * scale.x;
    MTX axes;
    MTX_fromEuler(&axes, turn.x, turn.y, turn.z);
    std::unique_ptr<CPrimitive> shape;
    switch (GetType(index)) {
    case COLLISPRIM_RECORD::BOX:
        shape = std::make_unique<CBox>(position, size * 2);
        break;
    case COLLISPRIM_RECORD::SPHERE:
        shape = std::make_unique<CSphere>(position, radius, nullptr);
        break;
    case COLLISPRIM_RECORD::CAPSULE: {
        auto capsule = std::make_unique<CCapsule>(position, radius, std::max(size.z - 2 * radius, 0.0f), nullptr);
        capsule->axis = MTX_getRow(axes, 2);
        if (!isOfModel)
            capsule->position -= capsule->axis * (capsule->length / 2);
        shape = std::move(capsule);
        break;
    }
    default:
        DEBUG_expect(false, "type", "FURNITURE_MODEL: Unknown primitive type\n");
        return nullptr;
    }
    for (int row = 0; row < 3; ++row)
        shape->orientation.row[row] = MTX_getRow(axes, row);
    return shape;
}

std::vector<CELL_PRIMITIVE> COLLISPRIM_FILE::MakeShapes(VEC3* centreOfGravity, bool recentres, bool isOfModel) const
{
    std::vector<CELL_PRIMITIVE> shapes;
    shapes.reserve(CountBuildable());
    *centreOfGravity = {};
    for (uint32_t i = 0; i < GetCount(); ++i) {
        const VEC3& scale = GetScale(i);
        DEBUG_expect(scale.x > 0 && scale.y > 0 && scale.z > 0, "scale.x > 0.0f && scale.y > 0.0f && scale.z > 0.0f",
                     "** WARNING **  %s has negative scale:- %3.3f, %3.3f, %3.3f\n", GetName(i), scale.x, scale.y, scale.z);
        if (IsPoint(i, ":cog"))
            *centreOfGravity = GetPosition(i);
        else if (GetType(i) == COLLISPRIM_RECORD::POINT)
            continue;
        else if (std::unique_ptr<CPrimitive> shape = MakeShape(i, isOfModel))
            shapes.push_back({std::move(shape), COLLISMATERIAL::GetByIndex(GetMaterial(i))});
    }
    for (const CELL_PRIMITIVE& primitive : shapes)
        if (recentres)
            primitive.shape->position -= *centreOfGravity;
    return shapes;
}

std::vector<CELL_PRIMITIVE> COLLISPRIM_FILE::Build(VEC3* centreOfGravity, bool recentres) const
{
    return MakeShapes(centreOfGravity, recentres, false);
}

std::vector<CELL_PRIMITIVE> COLLISPRIM_FILE::BuildForModel(VEC3* centreOfGravity, bool recentres) const
{
    return MakeShapes(centreOfGravity, recentres, true);
}

void COLLISPRIM_FILE::Dump() const
{
    constexpr char LINE[] = "--------------------------------------------------------------------\n";
    const auto printVector = [](const char* name, const VEC3& vector) {
        DEBUG_printf("   + %s = %f,%f,%f\n", name, vector.x, vector.y, vector.z);
    };
    if (m_records.empty())
        return;
    DEBUG_printf(LINE);
    DEBUG_printf("Loaded %d primitives\n", static_cast<int32_t>(GetCount()));
    DEBUG_printf(LINE);
    for (uint32_t i = 0; i < GetCount(); ++i) {
        const auto& [x, y, z] = GetSize(i);
        const COLLISPRIM_RECORD::TYPE type = GetType(i);
        DEBUG_printf("%2d : %s\n", static_cast<int32_t>(i), GetName(i));
        if (type == COLLISPRIM_RECORD::BOX)
            DEBUG_printf("   + BOX size=%f,%f,%f\n", x, y, z);
        else if (type == COLLISPRIM_RECORD::SPHERE)
            DEBUG_printf("   + SPHERE radius=%f\n", GetRadius(i));
        else if (type == COLLISPRIM_RECORD::CAPSULE)
            DEBUG_printf("   + CAPSULE up=%f,%f,%f radius=%f\n", x, y, z, GetRadius(i));
        else
            DEBUG_printf(type == COLLISPRIM_RECORD::POINT ? "   + POINT\n" : "   + ??? UNKNOWN\n");
        printVector("position ", GetPosition(i));
        printVector("rotation ", GetRotation(i));
        printVector("scale    ", GetScale(i));
        DEBUG_printf("   + collision = %d\n", GetMaterial(i));
    }
}
