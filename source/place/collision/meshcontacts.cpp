// Shapes against the meshes of cells.
#include <algorithm>
#include <utility>

#include "base/debug/debug.h"
#include "collision/constraints.h"
#include "developer/gameconsole.h"
#include "velomat/collision/terrain.h"
#include "world/cell.h"

namespace {

/// What the physics library wants to know of the triangles that a shape touches.
class TRIANGLE_BUFFER
{
public:
    static constexpr size_t MAX_FACES = 32;

    TRIANGLE_BUFFER(const QVNMeshInterface& mesh, MESH_EXCLUSION exclusion) : m_mesh(mesh), m_exclusion(exclusion) {}
    bool Add(uint32_t face);  ///< Whether it counts.
    TERRAIN Get() const { return {{m_vertices, m_vertexCount}, {m_triangles, m_faceCount}, {m_normals, m_faceCount}}; }

private:
    int32_t FindVertex(uint32_t number);

    const QVNMeshInterface& m_mesh;
    MESH_EXCLUSION m_exclusion;
    size_t m_faceCount = 0, m_vertexCount = 0;
    std::array<int32_t, 3> m_triangles[MAX_FACES];
    VEC3 m_normals[MAX_FACES];
    uint32_t m_numbers[3 * MAX_FACES];  ///< In the mesh.
    VEC3 m_vertices[3 * MAX_FACES];
};

int32_t TRIANGLE_BUFFER::FindVertex(uint32_t number)
{
    const uint32_t* const end = m_numbers + m_vertexCount;
    const auto index = std::find<const uint32_t*>(m_numbers, end, number) - m_numbers;
    if (m_numbers + index == end) {
        m_numbers[m_vertexCount] = number;
        m_vertices[m_vertexCount++] = m_mesh.vertices[number];
    }
    return static_cast<int32_t>(index);
}

bool TRIANGLE_BUFFER::Add(uint32_t face)
{
    const IndexedTriangle& triangle = m_mesh.triangles[face];
    const VEC3 normal = triangle.GetNormal(m_mesh.vertices);
    if (m_exclusion == (normal.z > FLOOR_NORMAL ? MESH_WITHOUT_FLOORS : MESH_WITHOUT_WALLS))
        return false;
    const auto& [a, b, c] = triangle.vertices;
    m_triangles[m_faceCount] = {FindVertex(a), FindVertex(c), FindVertex(b)};
    m_normals[m_faceCount++] = normal;
    return true;
}

bool hasLength(const VEC3* v)
{
    constexpr float LEAST = 0.00001f;
    return v && (std::fabs(v->x) > LEAST || std::fabs(v->y) > LEAST || std::fabs(v->z) > LEAST);
}

int32_t collideWithTerrain(const CPrimitive& shape, const TERRAIN& terrain, CContact* contacts, int32_t room)
{
    constexpr float SPHERE_FLAT = 0.01f, CAPSULE_FLAT = 0.08f, BOX_END = 0.01f, BOX_FLAT = 0.2f;
    int32_t count = room;
    if (shape.kind == PrimitiveKind::Sphere)
        SphereTerrainCD::Collide(static_cast<const CSphere&>(shape), terrain, SPHERE_FLAT, contacts, &count);
    else if (shape.kind == PrimitiveKind::Capsule)
        CapsuleTerrainCD::Collide(static_cast<const CCapsule&>(shape), terrain, CAPSULE_FLAT, contacts, &count);
    else
        BoxTerrainCD::Collide(static_cast<const CBox&>(shape), terrain, BOX_END, BOX_FLAT, contacts, &count);
    return count;
}

/// Where a thin box is deep in two faces that stand at right angles, only the nearer one can be meant.
int32_t pruneBoxContacts(const CBox& box, std::span<CContact> contacts)
{
    constexpr size_t MOST = 100;
    constexpr float MARGIN = 0.1f, UPRIGHT = 0.1f;
    if (contacts.size() > MOST)
        return static_cast<int32_t>(contacts.size());
    const float limit = std::min({box.halfExtents.x, box.halfExtents.y, box.halfExtents.z}) + MARGIN;
    bool isDropped[MOST] = {};
    for (size_t i = 0; i < contacts.size(); ++i)
        for (size_t j = i + 1; j < contacts.size(); ++j)
            if (std::max(contacts[i].depth, contacts[j].depth) > limit &&
                std::fabs(dot(contacts[i].normal, contacts[j].normal)) < UPRIGHT)
                isDropped[contacts[i].depth > contacts[j].depth ? i : j] = true;
    int32_t kept = 0;
    for (size_t i = 0; i < contacts.size(); ++i)
        if (!isDropped[i])
            contacts[kept++] = contacts[i];
    return kept;
}

/// A ball always, a capsule only when it touches nothing: then no triangles tell where it is.
void drawShape(const CPrimitive& shape, bool isFree)
{
    constexpr uint32_t SEGMENTS = 12;
    if (shape.kind == PrimitiveKind::Sphere)
        CONSTRAINTS::DrawSphere(shape.position, static_cast<const CSphere&>(shape).radius, SEGMENTS, DRAW_WHITE);
    else if (shape.kind == PrimitiveKind::Capsule && isFree)
        CONSTRAINTS::DrawPrimitive(shape, DRAW_WHITE);
}

}  // namespace

// ---- Questions ------------------------------------------------------------------------------------------------------

VolumeCache& CONSTRAINTS::GetQueryCache(PrimitiveKind kind)
{
    return m_touched[static_cast<size_t>(kind < PrimitiveKind::Segment ? kind : PrimitiveKind::Sphere)];
}

bool CONSTRAINTS::Ask(const CPrimitive& primitive, const CELL& cell, bool isAnyEnough)
{
    VolumeCache& touched = GetQueryCache(primitive.kind);
    const auto ask = [&](auto& collider, const auto& shape) {
        collider.flags = isAnyEnough ? uint32_t{COLLIDER_FIRST_CONTACT} : 0;
        return DEBUG_require(collider.Collide(touched, shape, &cell.collision), "queryOk") && collider.HasContact();
    };
    touched.touchedTriangles.Reset();
    if (!cell.collision.GetMesh())
        return false;
    switch (primitive.kind) {
    case PrimitiveKind::Box:
        return ask(m_box, static_cast<const CBox&>(primitive));
    case PrimitiveKind::Sphere:
        return ask(m_sphere, static_cast<const CSphere&>(primitive));
    case PrimitiveKind::Capsule:
        return ask(m_capsule, static_cast<const CCapsule&>(primitive));
    default:
        DEBUG_abortPrintf("This really should never happen!");
    }
}

bool CONSTRAINTS::PrimitiveTouchesMesh(const CPrimitive& primitive, const CELL& cell)
{
    return Ask(primitive, cell, true);
}

std::span<const uint32_t> CONSTRAINTS::FindTriangles(const CPrimitive& primitive, const CELL& cell)
{
    Ask(primitive, cell, false);
    return GetQueryCache(primitive.kind).touchedTriangles.GetEntries();
}

bool CONSTRAINTS::IsMeshBetween(const RAY& ray, float distance, const CELL& cell)
{
    m_ray.destination = nullptr;
    m_ray.maximumDistance = distance;
    return cell.collision.GetMesh() && m_ray.Collide(ray, &cell.collision) && m_ray.HasContact();
}

bool CONSTRAINTS::FindTriangle(const RAY& ray, float distance, const CELL& cell, HitFace* hit)
{
    m_ray.destination = &m_faces;
    m_ray.maximumDistance = distance;
    if (!cell.collision.GetMesh() || !m_ray.Collide(ray, &cell.collision) || !m_ray.HasContact())
        return false;
    *hit = m_faces.GetFace(0);
    return true;
}

// ---- Contacts -------------------------------------------------------------------------------------------------------

int32_t CONSTRAINTS::CollidePrimitiveMesh(const CPrimitive& primitive, const CELL& cell, const VEC3* direction)
{
    static constexpr const char* KINDS[] = {"BoxMesh", "SphereMesh", "CapsuleMesh"};
    const int32_t room = GetRoom();
    std::span<const uint32_t> faces;
    if (room > 0)
        faces = FindTriangles(primitive, cell);
    if (faces.size() > TRIANGLE_BUFFER::MAX_FACES) {
        const auto kind = static_cast<size_t>(primitive.kind);
        if (!std::exchange(m_areFacesTold[kind], true))
            DEBUG_printf(" *** Warning: %s generated %d faces. Limit = %d ***\n", KINDS[kind],
                         static_cast<int>(faces.size()), static_cast<int>(TRIANGLE_BUFFER::MAX_FACES));
        faces = faces.first(primitive.kind == PrimitiveKind::Sphere ? TRIANGLE_BUFFER::MAX_FACES : 0);
    }
    const bool isDrawn = GAMECONSOLE_isDefinedHash("SHOW_MESH_COLLISION"_name);
    if (isDrawn)
        drawShape(primitive, faces.empty());
    if (faces.empty())
        return 0;
    TRIANGLE_BUFFER buffer(cell.mesh, meshExclusion);
    for (const uint32_t face : faces)
        if (buffer.Add(face) && isDrawn)
            DrawTriangle(cell.mesh, face, 0, DRAW_WHITE);
    CContact* const contacts = m_contacts + m_cp_n;
    int32_t count = collideWithTerrain(primitive, buffer.Get(), contacts, room);
    // All triangles have had their say: without the nearest one, the shape would seem deep behind the next.
    const auto isLeft = [&](const CContact& contact) { return dot(contact.normal, *direction) > 0; };
    if (hasLength(direction))
        count = static_cast<int32_t>(std::remove_if(contacts, contacts + count, isLeft) - contacts);
    if (primitive.kind == PrimitiveKind::Box)
        count = pruneBoxContacts(static_cast<const CBox&>(primitive), {contacts, static_cast<size_t>(count)});
    return CountNew(count);
}
