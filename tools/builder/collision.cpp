/*
 * Turns the surface of a model into the bytes of a collision file. The triangles of the surface go
 * into a mesh that numbers their corners, then a HybridModel is built over them and saved in front
 * of the mesh itself. All triangles must be added before saving, as the tree is built over what is
 * there by then.
 */
#include "tools/builder/collision.h"

#include <map>
#include <tuple>

#include "meshtrees/hybridmodel.h"
#include "tools/builder/lines.h"
#include "tools/builder/surface.h"

namespace {

class COLLISION_MESH
{
public:
    void Add(const SURFACE_TRIANGLE& triangle);
    std::string Save();

    bool IsEmpty() const { return m_triangles.empty(); }

private:
    struct TRIANGLE {
        IndexedTriangle corners;
        uint16_t material;
    };
    uint32_t FindVertex(const VEC3& position);

    std::vector<VEC3> m_vertices;
    std::vector<TRIANGLE> m_triangles;
    std::map<std::tuple<float, float, float>, uint32_t> m_vertexNumbers;
};

/// Neighbours must share their corners, or bodies would catch on the edge between them.
uint32_t COLLISION_MESH::FindVertex(const VEC3& position)
{
    // The size is read before the vertex is appended, so a new one gets the number of its later
    // place: the third different position gets 2. Only exactly equal coordinates count as one
    // corner.
    const auto [vertex, isNew] = m_vertexNumbers.try_emplace({position.x, position.y, position.z}, m_vertices.size());
    if (isNew)
        m_vertices.push_back(position);
    return vertex->second;
}

void COLLISION_MESH::Add(const SURFACE_TRIANGLE& triangle)
{
    const auto& [a, b, c] = triangle.corners;
    m_triangles.push_back({{FindVertex(a), FindVertex(b), FindVertex(c)}, triangle.material});
}

std::string COLLISION_MESH::Save()
{
    std::vector<IndexedTriangle> triangles;
    for (const TRIANGLE& triangle : m_triangles)
        triangles.push_back(triangle.corners);
    MeshInterface mesh = {static_cast<uint32_t>(triangles.size()), static_cast<uint32_t>(m_vertices.size())};
    mesh.SetPointers(triangles.data(), m_vertices.data());
    std::vector<uint32_t> order;
    HybridModel model;
    model.Build(mesh, {.order = &order});

    std::vector<uint16_t> materials;
    // The model wants its triangles in its own order: with {2, 0, 1}, the third one added comes
    // first. They are overwritten in place because the mesh points to them, and read from
    // m_triangles, which stays as it was. Materials must follow the same order.
    for (size_t i = 0; i < order.size(); ++i) {
        triangles[i] = m_triangles[order[i]].corners;
        materials.push_back(m_triangles[order[i]].material);
    }
    return model.Save() + mesh.Save(materials);
}

}  // namespace

bool BUILD_collision(std::span<const MODEL_OBJECT> objects, std::span<const std::string> materials, std::string& image)
{
    COLLISION_MESH mesh;
    for (const SURFACE_TRIANGLE& triangle : BUILD_makeSurface(objects, materials))
        mesh.Add(triangle);
    if (mesh.IsEmpty())
        return false;
    image = mesh.Save();
    return true;
}

std::vector<std::string> BUILD_findCollisionMaterials(const std::filesystem::path& source)
{
    std::vector<std::string> names;
    const std::filesystem::path file = BUILD_findInGame(source, "global/inis/collis.ini");
    if (file.empty())
        return names;
    LINE_READER in(file, ';');
    std::string keyword;
    // Only section heads give names: "[WOOD]" has its bracket at 5, so 4 letters are taken from 1
    // on.
    for (std::istringstream values; in.Next(keyword, values);)
        if (keyword.front() == '[')
            names.push_back(keyword.substr(1, keyword.find(']') - 1));
    return names;
}
