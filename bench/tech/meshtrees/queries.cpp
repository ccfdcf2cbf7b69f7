// Segments, and shapes that rest on things, in a hall of about 15,000 triangles.
#include <array>
#include <random>
#include <vector>

#include "bench/support/comparison.h"
#include "meshtrees/colliders.h"
#include "velomat/body.h"
#include "velomat/collision/terrain.h"
#if __has_include(<ode/ode.h>)
#include <ode/ode.h>
#define HAS_ODE 1
#endif
#if __has_include(<embree3/rtcore.h>)
#include <embree3/rtcore.h>
#define HAS_EMBREE 1
#endif

namespace {

constexpr size_t QUERY_COUNT = 10'000;
constexpr float SIZE = 60;  // of the hall, which is 5 m high

// The floor, the segments and the shapes all draw from this one generator. Each is made once, at
// its first use, so contenders in one run get the same data. A run that leaves out some benchmarks
// makes the later data from other numbers.
std::minstd_rand s_random(1);

float number(float from, float to)
{
    return std::uniform_real_distribution<float>(from, to)(s_random);
}

/// An uneven floor, a flat ceiling, and round columns between them.
class HALL : public MeshInterface
{
public:
    // Makes 64 * 64 * 2 = 8192 triangles for the floor, 128 for the ceiling and 100 * 72 = 7200
    // for the columns, 15,520 in all.
    HALL()
    {
        AddGrid(64, [](float x, float y) { return VEC3{x * SIZE, y * SIZE, number(0, 0.15f)}; });
        // Running y backwards turns the order of the corners around, so the ceiling faces down
        // into the hall while the floor faces up.
        AddGrid(8, [](float x, float y) { return VEC3{x * SIZE, (1 - y) * SIZE, 5}; });
        for (int column = 0; column < 100; ++column) {
            // The feet stand in ten rows of ten, 6 m apart, from 3 m to 57 m along each side.
            const VEC3 foot = {float(column % 10) * 6 + 3, float(column / 10) * 6 + 3, 0};
            AddGrid(6, [&](float x, float y) {
                // x runs once around the column and y up it, which makes the triangles face
                // outwards. The radius shrinks from 0.5 m at the foot to 0.3 m at the top.
                const float angle = x * 2 * MATH_PI, radius = 0.5f - 0.2f * y;
                return foot + VEC3{std::cos(angle) * radius, std::sin(angle) * radius, y * 5};
            });
        }
        // Counts and pointers are set after the last grid, because a growing vector moves its
        // elements and would leave earlier pointers dangling. The model is built after that, since
        // it reads the mesh through them.
        triangleCount = uint32_t(m_triangles.size());
        vertexCount = uint32_t(m_vertices.size());
        SetPointers(m_triangles.data(), m_vertices.data());
        m_model.Build(*this);
        m_model.SetMesh(this, "hall");
    }
    // A copy would keep the pointers of the base class, which lead into the vectors of the first
    // object.
    HALL(const HALL&) = delete;

    const HybridModel& GetModel() const { return m_model; }

private:
    /// Of squares whose corners the function places; each side is 0 to 1.
    template<class PLACE>
    void AddGrid(uint32_t count, PLACE place)
    {
        // Vertices of earlier grids come before these, so indices start at first. A side of count
        // squares has count + 1 corners, which lets the places reach from 0 to 1 inclusive.
        const auto first = uint32_t(m_vertices.size()), row = count + 1;
        for (uint32_t i = 0; i < row * row; ++i)
            m_vertices.push_back(place(float(i % row) / float(count), float(i / row) / float(count)));
        for (uint32_t i = 0; i < count * count; ++i) {
            // In the ceiling, with count 8 and row 9, square 10 has its corner at first + 1 * 9 +
            // 2 = first + 11. Its triangles are then 11, 12, 21 and 11, 21, 20, counted from
            // first.
            const uint32_t corner = first + i / count * row + i % count;
            m_triangles.push_back({{corner, corner + 1, corner + row + 1}});
            m_triangles.push_back({{corner, corner + row + 1, corner + row}});
        }
    }

    std::vector<IndexedTriangle> m_triangles;
    std::vector<VEC3> m_vertices;
    HybridModel m_model;
};

const HALL& hall()
{
    // Built at the first call and kept until the program ends, so pointers into the hall stay
    // valid for the scenes made from it.
    static const HALL s_hall;
    return s_hall;
}

struct SEGMENT {
    RAY ray;
    float length;
};

/// Lines of sight, and as many probes of the floor.
const std::vector<SEGMENT>& segments()
{
    static const std::vector<SEGMENT> s_segments = [] {
        std::vector<SEGMENT> result;
        for (size_t i = 0; i < QUERY_COUNT; ++i) {
            const VEC3 from = {number(1, SIZE - 1), number(1, SIZE - 1), number(0.5f, 2)};
            const VEC3 to = {number(1, SIZE - 1), number(1, SIZE - 1), number(0.5f, 2)};
            // Odd queries look across the hall. Even ones go 3 m straight down from at most 2 m,
            // far enough to pass the level of the floor, which lies between 0 and 0.15 m.
            VEC3 direction = i % 2 ? to - from : VEC3{0, 0, -3};
            // The direction is replaced by its unit vector, and the former length is kept beside
            // it as the reach of the ray.
            const float length = VEC3_normalise(&direction, &direction);
            result.push_back({{from, direction}, length});
        }
        return result;
    }();
    return s_segments;
}

void castOurs(benchmark::State& state)
{
    const HybridModel& model = hall().GetModel();
    HitFaceList hits;
    HybridRayCollider collider;
    // These settings hold for all segments; the reach alone changes with each.
    collider.closestHit = true;
    collider.destination = &hits;
    size_t i = 0;
    for (auto _ : state) {
        const auto& [ray, length] = segments()[i++ % QUERY_COUNT];
        collider.maximumDistance = length;
        collider.Collide(ray, &model);
        benchmark::DoNotOptimize(collider.HasContact());
    }
}

#ifdef HAS_ODE
dGeomID odeHall()
{
    // Made once for all ODE benchmarks. dInitODE2 has to come before any other call to ODE.
    static const dGeomID s_mesh = [] {
        dInitODE2(0);
        const dTriMeshDataID data = dGeomTriMeshDataCreate();
        // ODE keeps these pointers and does not copy the arrays, which works because the hall is
        // static. The count is that of indices, three a triangle, and the last argument is the
        // step from one triangle to the next.
        dGeomTriMeshDataBuildSingle(data, hall().vertices, sizeof(VEC3), int(hall().vertexCount), hall().triangles,
                                    int(hall().triangleCount) * 3, sizeof(IndexedTriangle));
        // The mesh belongs to no space, since dCollide is called on it directly.
        return dCreateTriMesh(nullptr, data, nullptr, nullptr, nullptr);
    }();
    return s_mesh;
}

void castOde(benchmark::State& state)
{
    const dGeomID mesh = odeHall(), line = dCreateRay(nullptr, 1);
    // Asks ODE for the nearest hit, as closestHit does in castOurs; otherwise it may stop at
    // another one.
    dGeomRaySetClosestHit(line, 1);
    dGeomRaySetBackfaceCull(line, 1);
    dContactGeom contact;
    size_t i = 0;
    for (auto _ : state) {
        const auto& [ray, length] = segments()[i++ % QUERY_COUNT];
        // The length is set apart from origin and direction, because dGeomRaySet leaves it alone.
        dGeomRaySetLength(line, length);
        dGeomRaySet(line, ray.origin.x, ray.origin.y, ray.origin.z, ray.direction.x, ray.direction.y, ray.direction.z);
        benchmark::DoNotOptimize(dCollide(line, mesh, 1, &contact, sizeof contact));
    }
}
#else
// Null keeps the list of contenders the same without ODE.
constexpr void (*castOde)(benchmark::State&) = nullptr;
#endif

#ifdef HAS_EMBREE
void castEmbree(benchmark::State& state)
{
    // Building the scene is left out of later runs, because the static is made once.
    static const RTCScene s_scene = [] {
        const RTCDevice device = rtcNewDevice("threads=1");
        const RTCScene scene = rtcNewScene(device);
        const RTCGeometry mesh = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
        // Embree allocates the buffer and this fills it. The element size comes from the type of
        // the values, so the format must describe that same type: three floats a vertex, three
        // indices a triangle.
        const auto copy = [&](RTCBufferType type, RTCFormat format, const auto* values, uint32_t count) {
            std::copy_n(values, count,
                        static_cast<std::remove_cvref_t<decltype(*values)>*>(
                            rtcSetNewGeometryBuffer(mesh, type, 0, format, sizeof *values, count)));
        };
        copy(RTC_BUFFER_TYPE_VERTEX, RTC_FORMAT_FLOAT3, hall().vertices, hall().vertexCount);
        copy(RTC_BUFFER_TYPE_INDEX, RTC_FORMAT_UINT3, hall().triangles, hall().triangleCount);
        // Embree takes up changes at a commit, so the geometry is committed once its buffers are
        // full, and the scene once the geometry is attached.
        rtcCommitGeometry(mesh);
        rtcAttachGeometry(scene, mesh);
        rtcCommitScene(scene);
        return scene;
    }();
    size_t i = 0;
    for (auto _ : state) {
        const auto& [ray, length] = segments()[i++ % QUERY_COUNT];
        const auto& [from, way] = ray;
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        // In the order of Embree's fields: origin, nearest distance 0, direction, time 0, farthest
        // distance, a mask with all bits set, then id and flags. Embree shortens the farthest
        // distance at a hit, so each query needs a fresh one.
        RTCRayHit hit = {{from.x, from.y, from.z, 0, way.x, way.y, way.z, 0, length, UINT32_MAX, 0, 0}, {}};
        // Embree changes this number at a hit and leaves it at a miss, so it has to be invalid
        // beforehand.
        hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
        rtcIntersect1(s_scene, &context, &hit);
        benchmark::DoNotOptimize(hit);
    }
}
#else
constexpr void (*castEmbree)(benchmark::State&) = nullptr;
#endif

// ---- Shapes ---------------------------------------------------------------------------------------------------------

/// About as large as people and furniture, and a little way into the floor, some beside a column.
template<class SHAPE>
const std::vector<SHAPE>& shapes()
{
    // Each type of shape has a list of its own, which our collider and ODE share.
    static const std::vector<SHAPE> s_shapes = [] {
        std::vector<SHAPE> result;
        for (size_t i = 0; i < QUERY_COUNT; ++i) {
            CRigidBody body;
            // Centres lie 0.3 to 0.6 m up, so a sphere of radius 0.5 m at 0.4 m reaches 0.1 m
            // below zero height.
            body.position = {number(1, SIZE - 1), number(1, SIZE - 1), number(0.3f, 0.6f)};
            body.orientation = {number(-1, 1), number(-1, 1), number(-1, 1), number(-1, 1)};
            // Comes after position and orientation are set and before the shape takes its place
            // from the body.
            body.Refresh();
            // Chosen at compile time, because the constructors differ and a branch for another
            // shape would not compile. The last branch is for capsules.
            if constexpr (std::is_same_v<SHAPE, CSphere>)
                result.emplace_back(VEC3{}, 0.5f, nullptr);
            else if constexpr (std::is_same_v<SHAPE, CBox>)
                result.emplace_back(VEC3{}, VEC3{0.6f, 0.8f, 1});
            else
                result.emplace_back(VEC3{}, 0.35f, 0.7f, nullptr);
            result.back().TakeBodyPosition(body);
        }
        return result;
    }();
    return s_shapes;
}

/// The touched triangles as the contact generators take them.
class GROUND
{
public:
    explicit GROUND(std::span<const uint32_t> touched)
    {
        // Takes the first 32 triangles at most and drops the rest, which bounds the arrays: 32
        // triangles bring no more than 96 vertices.
        for (const uint32_t triangle : touched.first(std::min<size_t>(touched.size(), 32))) {
            const auto& [a, b, c] = hall().triangles[triangle].vertices;
            // The second and third corner change places against the order in the mesh, while the
            // normal is computed from the mesh's own order.
            m_triangles[m_triangleCount] = {FindVertex(a), FindVertex(c), FindVertex(b)};
            // The count goes up here, after both arrays have been written at the same index.
            m_normals[m_triangleCount++] = hall().triangles[triangle].GetNormal(hall().vertices);
        }
    }
    TERRAIN Get() const
    {
        // Hands out pointers into this object together with the counts, so the GROUND must live as
        // long as the result is used. The temporary in touchOurs does, up to the end of its
        // statement.
        return {{m_vertices, size_t(m_vertexCount)}, {m_triangles, m_triangleCount}, {m_normals, m_triangleCount}};
    }

private:
    int32_t FindVertex(uint32_t vertex)
    {
        // Finds the place of a vertex of the hall in the short list. A result equal to the count
        // means it is new and is appended, so two triangles with a common edge store four vertices
        // and not six.
        const auto number = int32_t(std::find(m_numbers, m_numbers + m_vertexCount, vertex) - m_numbers);
        if (number == m_vertexCount) {
            m_numbers[m_vertexCount] = vertex;
            m_vertices[m_vertexCount++] = hall().vertices[vertex];
        }
        return number;
    }

    size_t m_triangleCount = 0;
    int32_t m_vertexCount = 0;
    // Not initialised: entries from the counts on hold nothing that may be read.
    uint32_t m_numbers[96];
    VEC3 m_vertices[96], m_normals[32];
    std::array<int32_t, 3> m_triangles[32];
};

void makeContacts(const CSphere& sphere, const TERRAIN& ground, CContact* contacts, int32_t* count)
{
    SphereTerrainCD::Collide(sphere, ground, 0.01f, contacts, count);
}
void makeContacts(const CCapsule& capsule, const TERRAIN& ground, CContact* contacts, int32_t* count)
{
    CapsuleTerrainCD::Collide(capsule, ground, 0.08f, contacts, count);
}
void makeContacts(const CBox& box, const TERRAIN& ground, CContact* contacts, int32_t* count)
{
    BoxTerrainCD::Collide(box, ground, 0.01f, 0.2f, contacts, count);
}

/// Finds the triangles and makes contacts with them, as ODE does.
template<class COLLIDER, class SHAPE>
void touchOurs(benchmark::State& state)
{
    constexpr int32_t ROOM = 80;
    const HybridModel& model = hall().GetModel();
    const std::vector<SHAPE>& all = shapes<SHAPE>();
    // Collider and cache are kept from one shape to the next, so what they hold may be reused.
    COLLIDER collider;
    VolumeCache cache;
    CContact contacts[ROOM];
    size_t i = 0;
    for (auto _ : state) {
        const SHAPE& shape = all[i++ % QUERY_COUNT];
        collider.Collide(cache, shape, &model);
        // Set anew for each shape, because the generators get a pointer to it. Without contact it
        // stays at 80, which does not matter, as nothing but DoNotOptimize reads it.
        int32_t count = ROOM;
        if (collider.HasContact())
            makeContacts(shape, GROUND(cache.touchedTriangles.GetEntries()).Get(), contacts, &count);
        benchmark::DoNotOptimize(count);
    }
}

#ifdef HAS_ODE
dGeomID makeOde(const CSphere& sphere)
{
    return dCreateSphere(nullptr, sphere.radius);
}
dGeomID makeOde(const CCapsule& capsule)
{
    // ODE's length is that of the cylinder between the two round ends, without them.
    return dCreateCapsule(nullptr, capsule.radius, capsule.length);
}
dGeomID makeOde(const CBox& box)
{
    // ODE wants whole side lengths, the box holds half ones: 0.6 becomes 1.2.
    return dCreateBox(nullptr, box.halfExtents.x * 2, box.halfExtents.y * 2, box.halfExtents.z * 2);
}

template<class SHAPE>
void touchOde(benchmark::State& state)
{
    static const std::vector<dGeomID> s_shapes = [] {
        // Called for its effect: it starts ODE, which must happen before the shapes are created.
        odeHall();
        std::vector<dGeomID> result;
        for (const SHAPE& shape : shapes<SHAPE>()) {
            const auto& [x, y, z] = shape.orientation.row;
            // ODE stores three rows of four numbers, the fourth being padding. Our rows become its
            // columns, so the matrix is transposed on the way.
            const dMatrix3 rotation = {x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0};
            // ODE places a capsule by its middle, while ours lies at one end of its axis. With a
            // length of 0.7 the centre moves 0.35 along the axis.
            VEC3 centre = shape.position;
            if constexpr (std::is_same_v<SHAPE, CCapsule>)
                centre += shape.axis * (shape.length / 2);
            result.push_back(makeOde(shape));
            dGeomSetPosition(result.back(), centre.x, centre.y, centre.z);
            dGeomSetRotation(result.back(), rotation);
        }
        return result;
    }();
    dContactGeom contacts[80];
    size_t i = 0;
    // Allows up to 80 contacts, the same room as in touchOurs. The last argument is the step from
    // one contact to the next.
    for (auto _ : state)
        benchmark::DoNotOptimize(dCollide(s_shapes[i++ % QUERY_COUNT], odeHall(), 80, contacts, sizeof(dContactGeom)));
}
#else
// A template as well, so that touchOde<CSphere> and the others still name something without ODE.
template<class>
constexpr void (*touchOde)(benchmark::State&) = nullptr;
#endif

const COMPARISON s_segments("segment through a hall",
                            {{"HybridRayCollider", castOurs}, {"ODE", castOde}, {"Embree", castEmbree}});
const COMPARISON s_spheres("sphere in a hall", {{"HybridSphereCollider", touchOurs<HybridSphereCollider, CSphere>},
                                                {"ODE", touchOde<CSphere>}});
const COMPARISON s_boxes("box in a hall",
                         {{"HybridBoxCollider", touchOurs<HybridBoxCollider, CBox>}, {"ODE", touchOde<CBox>}});
const COMPARISON s_capsules("capsule in a hall", {{"HybridCapsuleCollider", touchOurs<HybridCapsuleCollider, CCapsule>},
                                                  {"ODE", touchOde<CCapsule>}});

}  // namespace
