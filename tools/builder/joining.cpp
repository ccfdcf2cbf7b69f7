// Where the light is even, large triangles show it as well as the small ones that it was measured with.
#include <algorithm>
#include <array>
#include <optional>

#include "tools/builder/mesh.h"

namespace {

using TRIANGLE = std::array<uint16_t, 3>;

struct FACE {
    TRIANGLE corners;
    std::vector<uint32_t> samples;  ///< Of the surface as it was: the face must look like them.
    bool isGone = false;
};

/// How much each corner counts at a point of a triangle's plane.
struct SHARES {
    float values[3];
};

class JOINING
{
public:
    explicit JOINING(MODEL_BATCH& batch);
    void Run();

private:
    const VEC3& GetPosition(uint16_t vertex) const { return m_batch.vertices[vertex].position; }
    VEC3 GetNormal(const TRIANGLE& corners) const;
    SHARES GetShares(const TRIANGLE& corners, const VEC3& point) const;
    bool LooksLike(const TRIANGLE& corners, const SHARES& shares, const MODEL_VERTEX& sample) const;
    bool IsInside(uint16_t vertex, std::vector<uint16_t>& neighbours) const;
    bool MayTake(const TRIANGLE& corners, const VEC3& normal) const;
    std::optional<std::vector<FACE>> MoveTo(uint16_t vertex, uint16_t target) const;
    bool Remove(uint16_t vertex);
    void Store();

    MODEL_BATCH& m_batch;
    std::vector<MODEL_VERTEX> m_samples;  ///< The vertices, and what lies between them.
    std::vector<FACE> m_faces;
    std::vector<std::vector<uint32_t>> m_around;  ///< The faces of each vertex.
};

/// Shadows run between the vertices, so the middles of all sides are compared, too.
JOINING::JOINING(MODEL_BATCH& batch) : m_batch(batch), m_samples(batch.vertices), m_around(batch.vertices.size())
{
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        const TRIANGLE corners = {batch.indices[i], batch.indices[i + 1], batch.indices[i + 2]};
        for (const uint16_t corner : corners)
            m_around[corner].push_back(static_cast<uint32_t>(m_faces.size()));
        FACE& face = m_faces.emplace_back(FACE{.corners = corners});
        for (int side = 0; side < 3; ++side) {
            face.samples.push_back(static_cast<uint32_t>(m_samples.size()));
            m_samples.push_back(
                BUILD_findMiddle(batch.vertices[corners[side]], batch.vertices[corners[(side + 1) % 3]]));
        }
    }
}

/// Twice as long as the area is large.
VEC3 JOINING::GetNormal(const TRIANGLE& corners) const
{
    const VEC3& a = GetPosition(corners[0]);
    return cross(GetPosition(corners[1]) - a, GetPosition(corners[2]) - a);
}

SHARES JOINING::GetShares(const TRIANGLE& corners, const VEC3& point) const
{
    const VEC3 &a = GetPosition(corners[0]), sideA = GetPosition(corners[1]) - a, sideB = GetPosition(corners[2]) - a,
               way = point - a, normal = cross(sideA, sideB);
    const float scale = 1 / dot(normal, normal), b = dot(cross(way, sideB), normal) * scale,
                c = dot(cross(sideA, way), normal) * scale;
    return {{1 - b - c, b, c}};
}

bool JOINING::LooksLike(const TRIANGLE& corners, const SHARES& shares, const MODEL_VERTEX& sample) const
{
    constexpr float COLOUR = 2.5f, COORDINATE = 0.002f;
    const auto isNear = [&](auto getValue, float tolerance) {
        float value = 0;
        for (int i = 0; i < 3; ++i)
            value += shares.values[i] * getValue(m_batch.vertices[corners[i]]);
        return std::abs(value - getValue(sample)) <= tolerance;
    };
    const auto hasColour = [&](int shift) {
        return isNear([=](const MODEL_VERTEX& v) { return static_cast<float>(v.colour >> shift & 0xFF); }, COLOUR);
    };
    return hasColour(0) && hasColour(8) && hasColour(16) &&
           isNear([](const MODEL_VERTEX& v) { return v.u; }, COORDINATE) &&
           isNear([](const MODEL_VERTEX& v) { return v.v; }, COORDINATE);
}

/// Of a flat surface: faces all around it. Those at its edges stay, or gaps would open to the next surface.
bool JOINING::IsInside(uint16_t vertex, std::vector<uint16_t>& neighbours) const
{
    constexpr float FLAT = 0.9999f;
    neighbours.clear();
    if (m_around[vertex].empty())
        return false;
    VEC3 first;
    const VEC3 firstNormal = GetNormal(m_faces[m_around[vertex].front()].corners);
    VEC3_normalise(&firstNormal, &first);
    for (const uint32_t face : m_around[vertex]) {
        VEC3 normal = GetNormal(m_faces[face].corners);
        if (VEC3_normalise(&normal, &normal) == 0 || dot(normal, first) < FLAT)
            return false;
        for (const uint16_t corner : m_faces[face].corners)
            if (corner != vertex)
                neighbours.push_back(corner);
    }
    std::ranges::sort(neighbours);
    for (size_t i = 0; i < neighbours.size(); i += 2)
        if (i + 1 == neighbours.size() || neighbours[i] != neighbours[i + 1] ||
            (i + 2 < neighbours.size() && neighbours[i] == neighbours[i + 2]))
            return false;
    neighbours.erase(std::ranges::unique(neighbours).begin(), neighbours.end());
    return true;
}

/// Flashes light the corners, so no side may be too long for that.
bool JOINING::MayTake(const TRIANGLE& corners, const VEC3& normal) const
{
    constexpr float LONGEST_SIDE = 2, THINNEST = 0.02f;
    float longest = 0;
    for (int i = 0; i < 3; ++i)
        longest = std::max(longest, VEC3_distanceSq(&GetPosition(corners[i]), &GetPosition(corners[(i + 1) % 3])));
    return longest <= LONGEST_SIDE * LONGEST_SIDE && dot(GetNormal(corners), normal) > THINNEST * longest;
}

/// The faces around the vertex when it moves to one of its neighbours; none when they would look different.
std::optional<std::vector<FACE>> JOINING::MoveTo(uint16_t vertex, uint16_t target) const
{
    constexpr float INSIDE = -0.001f;
    std::vector<FACE> faces;
    std::vector<uint32_t> samples = {vertex};
    VEC3 normal = GetNormal(m_faces[m_around[vertex].front()].corners);
    VEC3_normalise(&normal, &normal);
    for (const uint32_t number : m_around[vertex]) {
        const FACE& old = m_faces[number];
        samples.insert(samples.end(), old.samples.begin(), old.samples.end());
        if (std::ranges::find(old.corners, target) != old.corners.end())
            continue;
        FACE face = {.corners = old.corners};
        std::ranges::replace(face.corners, vertex, target);
        if (!MayTake(face.corners, normal))
            return {};
        faces.push_back(std::move(face));
    }
    for (const uint32_t number : samples) {
        const MODEL_VERTEX& sample = m_samples[number];
        SHARES shares;
        const auto contains = [&](const FACE& face) {
            shares = GetShares(face.corners, sample.position);
            return std::ranges::all_of(shares.values, [](float share) { return share >= INSIDE; });
        };
        const auto face = std::ranges::find_if(faces, contains);
        if (face == faces.end() || !LooksLike(face->corners, shares, sample))
            return {};
        face->samples.push_back(number);
    }
    return faces;
}

bool JOINING::Remove(uint16_t vertex)
{
    std::vector<uint16_t> neighbours;
    if (!IsInside(vertex, neighbours))
        return false;
    for (const uint16_t target : neighbours) {
        std::optional<std::vector<FACE>> faces = MoveTo(vertex, target);
        if (!faces)
            continue;
        for (const uint32_t old : m_around[vertex]) {
            m_faces[old].isGone = true;
            for (const uint16_t corner : m_faces[old].corners)
                if (corner != vertex)
                    std::erase(m_around[corner], old);
        }
        m_around[vertex].clear();
        for (FACE& face : *faces) {
            for (const uint16_t corner : face.corners)
                m_around[corner].push_back(static_cast<uint32_t>(m_faces.size()));
            m_faces.push_back(std::move(face));
        }
        return true;
    }
    return false;
}

void JOINING::Run()
{
    for (bool isChanged = true; isChanged;) {
        isChanged = false;
        for (size_t vertex = 0; vertex < m_around.size(); ++vertex)
            isChanged |= Remove(static_cast<uint16_t>(vertex));
    }
    Store();
}

/// Without the vertices that no face uses any more.
void JOINING::Store()
{
    std::vector<MODEL_VERTEX> vertices;
    std::vector<uint16_t> numbers(m_batch.vertices.size());
    for (size_t i = 0; i < numbers.size(); ++i) {
        numbers[i] = static_cast<uint16_t>(vertices.size());
        if (!m_around[i].empty())
            vertices.push_back(m_batch.vertices[i]);
    }
    m_batch.vertices = std::move(vertices);
    m_batch.indices.clear();
    for (const FACE& face : m_faces)
        if (!face.isGone)
            for (const uint16_t corner : face.corners)
                m_batch.indices.push_back(numbers[corner]);
}

}  // namespace

void BUILD_join(MODEL_BATCH& batch)
{
    JOINING(batch).Run();
}
