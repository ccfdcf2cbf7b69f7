#include <algorithm>
#include <array>

#include "render/state/renderstate.h"
#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"
#include "tools/builder/values.h"

namespace {

constexpr uint32_t WHITE = 0xFFFFFFFF;

struct POINT {
    VEC3 position;
    uint32_t colour;
};
struct UV {
    float u, v;
};

class OBJ_READER
{
public:
    OBJ_READER(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects)
        : m_in(source, '#'), m_objects(objects)
    {
    }
    bool Read();

private:
    void ReadLine(const std::string& keyword, std::istringstream& values);
    void ReadPoint(std::istringstream& values);
    bool ReadFace(std::istringstream& values);
    bool ReadCorner(const std::string& text, MODEL_VERTEX& vertex) const;
    MODEL_BATCH& GetBatch();

    LINE_READER m_in;
    std::vector<MODEL_OBJECT>& m_objects;
    std::string m_material;
    std::vector<POINT> m_points;
    std::vector<UV> m_uvs;
    std::vector<VEC3> m_normals;
};

uint32_t packColour(const VEC3& colour)
{
    const auto limit = [](float value) { return std::clamp(value, 0.0f, 1.0f); };
    return VQ_packColour(limit(colour.x), limit(colour.y), limit(colour.z), 1);
}

void OBJ_READER::ReadPoint(std::istringstream& values)
{
    VEC3 position{}, colour{};
    if (!BUILD_read(values, position))
        m_in.Fail("a point needs three numbers.");
    const bool hasColour = BUILD_read(values, colour);
    m_points.push_back({position, hasColour ? packColour(colour) : WHITE});
}

/// The number of an element counts from 1, or backwards from the last one. Null when there is none.
template<class T>
const T* find(const std::vector<T>& elements, int number)
{
    const int64_t index = number < 0 ? static_cast<int64_t>(elements.size()) + number : int64_t{number} - 1;
    return index >= 0 && index < std::ssize(elements) ? &elements[index] : nullptr;
}

/// "point/uv/normal"; the last two may be missing.
bool OBJ_READER::ReadCorner(const std::string& text, MODEL_VERTEX& vertex) const
{
    std::array<int, 3> numbers{};
    std::istringstream in(text);
    for (int& number : numbers) {
        std::string word;
        std::getline(in, word, '/');
        number = std::atoi(word.c_str());
    }
    const POINT* point = find(m_points, numbers[0]);
    const UV* uv = find(m_uvs, numbers[1]);
    const VEC3* normal = find(m_normals, numbers[2]);
    vertex = {.position = point ? point->position : VEC3{},
              .normal = normal ? *normal : VEC3{},
              .colour = point ? point->colour : WHITE,
              .u = uv ? uv->u : 0,
              .v = uv ? 1 - uv->v : 0};
    return point && (uv || !numbers[1]) && (normal || !numbers[2]);
}

/// The one that the next face goes to.
MODEL_BATCH& OBJ_READER::GetBatch()
{
    constexpr size_t FULL = 0xFF00;  // indices have 16 bits
    if (m_objects.empty())
        m_objects.push_back({.name = "object"});
    std::vector<MODEL_BATCH>& batches = m_objects.back().batches;
    const auto found = std::ranges::find_if(batches, [&](const MODEL_BATCH& batch) {
        return batch.material == m_material && batch.vertices.size() < FULL;
    });
    return found != batches.end() ? *found : batches.emplace_back(MODEL_BATCH{.material = m_material});
}

/// To the last face's corners that have none: that of its first triangle with an area.
void giveNormals(MODEL_BATCH& batch, size_t firstVertex, size_t firstIndex)
{
    VEC3 normal{};
    const auto getCorner = [&](size_t i) { return batch.vertices[batch.indices[i]].position; };
    for (size_t i = firstIndex; i < batch.indices.size() && VEC3_lengthSq(&normal) == 0; i += 3)
        normal = cross(getCorner(i + 1) - getCorner(i), getCorner(i + 2) - getCorner(i));
    VEC3_normalise(&normal, &normal);
    for (size_t i = firstVertex; i < batch.vertices.size(); ++i)
        if (VEC3_lengthSq(&batch.vertices[i].normal) == 0)
            batch.vertices[i].normal = normal;
}

bool OBJ_READER::ReadFace(std::istringstream& values)
{
    std::vector<MODEL_VERTEX> corners;
    for (std::string word; values >> word;)
        if (!ReadCorner(word, corners.emplace_back()))
            return m_in.Fail("a corner names a point, a coordinate or a normal that does not come before it.");
    if (corners.size() < 3 || corners.size() > 0xFF)
        return m_in.Fail("a face needs 3 to 255 corners.");
    MODEL_BATCH& batch = GetBatch();
    const size_t firstIndex = batch.indices.size();
    BUILD_addFace(batch, corners);
    giveNormals(batch, batch.vertices.size() - corners.size(), firstIndex);
    return true;
}

void OBJ_READER::ReadLine(const std::string& keyword, std::istringstream& values)
{
    if (keyword == "v") {
        ReadPoint(values);
    } else if (keyword == "vt") {
        UV& uv = m_uvs.emplace_back();
        if (!BUILD_read(values, uv.u, uv.v))
            m_in.Fail("a texture coordinate needs two numbers.");
    } else if (keyword == "vn") {
        VEC3& normal = m_normals.emplace_back();
        if (!BUILD_read(values, normal))
            m_in.Fail("a normal needs three numbers.");
    } else if (keyword == "f") {
        ReadFace(values);
    } else if (keyword == "usemtl") {
        values >> m_material;
    } else if (keyword == "o" || keyword == "g") {
        values >> m_objects.emplace_back().name;
    }
}

bool OBJ_READER::Read()
{
    std::string keyword;
    std::istringstream values;
    while (m_in.Next(keyword, values))
        ReadLine(keyword, values);
    std::erase_if(m_objects, [](const MODEL_OBJECT& object) { return object.batches.empty(); });
    return m_in.IsFine() && (!m_objects.empty() || m_in.Fail("this mesh has no faces."));
}

}  // namespace

bool BUILD_readObj(const std::filesystem::path& source, std::vector<MODEL_OBJECT>& objects)
{
    return OBJ_READER(source, objects).Read();
}
