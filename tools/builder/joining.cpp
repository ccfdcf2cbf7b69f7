// Where the light is even, large triangles show it as well as the small ones that it was measured with.
#include <algorithm>
#include <array>
#include <map>
#include <optional>

#include "tools/builder/mesh.h"

namespace {

using TRIANGLE = std::array<uint32_t, 3>;

struct FACE {
    TRIANGLE corners;
    std::vector<uint32_t> samples;  ///< Of the surface as it was: the face must look like them.
    // A replaced face stays in the list, because m_around refers to faces by their number.
    bool isGone = false;
};

/// How much each corner counts at a point of a triangle's plane.
struct SHARES {
    float values[3];
};

// One batch of an object while vertices are taken out of it. A vertex goes away by moving onto a
// neighbour: FindTargets names the neighbours that the shape allows, MoveTo tries one of them
// without changing anything, and Replace puts its result in place. The batch itself keeps its old
// vertices and indices until Store, so vertex numbers stay valid all the while.
class SURFACE
{
public:
    explicit SURFACE(MODEL_BATCH& batch);
    const VEC3& GetPosition(uint32_t vertex) const { return m_batch.vertices[vertex].position; }

    /// Those to which the vertex may move without a change of the outline. Two are the ends of its edge.
    std::vector<uint32_t> FindTargets(uint32_t vertex) const;
    /// The faces around the vertex when it moves to one of its neighbours; none when they would look different.
    std::optional<std::vector<FACE>> MoveTo(uint32_t vertex, uint32_t target) const;
    void Replace(uint32_t vertex, std::vector<FACE> faces);  ///< Those around it, by what MoveTo found.
    void Store();

private:
    VEC3 GetNormal(const TRIANGLE& corners) const;
    SHARES GetShares(const TRIANGLE& corners, const VEC3& point) const;
    bool LooksLike(const TRIANGLE& corners, const SHARES& shares, const MODEL_VERTEX& sample) const;
    bool IsFlat(uint32_t vertex) const;
    bool IsBetween(uint32_t vertex, uint32_t a, uint32_t b) const;
    bool MayTake(const TRIANGLE& corners, const VEC3& normal) const;

    MODEL_BATCH& m_batch;
    // They begin with the vertices themselves, so the number of a vertex is also that of its
    // sample. They stay as they were at the start.
    std::vector<MODEL_VERTEX> m_samples;  ///< The vertices, and what lies between them.
    std::vector<FACE> m_faces;
    // Only faces that are still there. An empty list means that the vertex is not used.
    std::vector<std::vector<uint32_t>> m_around;  ///< The faces of each vertex.
};

/// Shadows run between the vertices, so the middles of all sides are compared, too.
SURFACE::SURFACE(MODEL_BATCH& batch) : m_batch(batch), m_samples(batch.vertices), m_around(batch.vertices.size())
{
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        const TRIANGLE corners = {batch.indices[i], batch.indices[i + 1], batch.indices[i + 2]};
        for (const uint32_t corner : corners)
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
VEC3 SURFACE::GetNormal(const TRIANGLE& corners) const
{
    const VEC3& a = GetPosition(corners[0]);
    return cross(GetPosition(corners[1]) - a, GetPosition(corners[2]) - a);
}

SHARES SURFACE::GetShares(const TRIANGLE& corners, const VEC3& point) const
{
    const VEC3 &a = GetPosition(corners[0]), sideA = GetPosition(corners[1]) - a, sideB = GetPosition(corners[2]) - a,
               way = point - a, normal = cross(sideA, sideB);
    // Areas of the partial triangles, measured along the normal: at the second corner b is 1 and c
    // is 0. A triangle without area would divide by zero; for new faces, MayTake has refused those
    // before.
    const float scale = 1 / dot(normal, normal), b = dot(cross(way, sideB), normal) * scale,
                c = dot(cross(sideA, way), normal) * scale;
    return {{1 - b - c, b, c}};
}

bool SURFACE::LooksLike(const TRIANGLE& corners, const SHARES& shares, const MODEL_VERTEX& sample) const
{
    // Each of the three lower bytes of the colour may differ by 3. Halfway between corners of 100
    // and 110 the face shows 105, so a sample of 107 passes and one of 109 does not.
    constexpr float COLOUR = 3, COORDINATE = 0.002f;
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

bool SURFACE::IsFlat(uint32_t vertex) const
{
    // The cosine of about 0.8 degrees. All normals are compared with the first, not with their
    // neighbour, so a slow bend does not add up unseen.
    constexpr float FLAT = 0.9999f;
    VEC3 first{};
    for (const uint32_t& face : m_around[vertex]) {
        VEC3 normal = GetNormal(m_faces[face].corners);
        if (VEC3_normalise(&normal, &normal) == 0)
            return false;
        // The addresses are compared to find the first round, so the loop variable must stay a
        // reference.
        if (&face == &m_around[vertex].front())
            first = normal;
        if (dot(normal, first) < FLAT)
            return false;
    }
    return true;
}

bool SURFACE::IsBetween(uint32_t vertex, uint32_t a, uint32_t b) const
{
    // The cosine of nearly 180 degrees: the two ways may miss a straight line by about a quarter
    // of a degree.
    constexpr float STRAIGHT = -0.99999f;
    VEC3 toA = GetPosition(a) - GetPosition(vertex), toB = GetPosition(b) - GetPosition(vertex);
    VEC3_normalise(&toA, &toA);
    VEC3_normalise(&toB, &toB);
    return dot(toA, toB) < STRAIGHT;
}

std::vector<uint32_t> SURFACE::FindTargets(uint32_t vertex) const
{
    if (m_around[vertex].empty() || !IsFlat(vertex))
        return {};
    // A neighbour inside the surface shares two faces with the vertex, one along the outline only
    // one. Six faces closed around a vertex give six neighbours of 2, all of them targets. More
    // than two faces at one edge have no clear inside, so the vertex stays.
    std::map<uint32_t, int> faces;  // of each neighbour
    for (const uint32_t face : m_around[vertex])
        for (const uint32_t corner : m_faces[face].corners)
            if (corner != vertex)
                ++faces[corner];
    std::vector<uint32_t> inside, atEdge;
    for (const auto& [neighbour, count] : faces) {
        if (count > 2)
            return {};
        (count == 1 ? atEdge : inside).push_back(neighbour);
    }
    if (atEdge.empty())
        return inside;
    // On the outline, the vertex may only slide along a straight edge to either end. Where the
    // outline has a corner, or touches itself, moving would change the shape.
    return atEdge.size() == 2 && IsBetween(vertex, atEdge[0], atEdge[1]) ? atEdge : std::vector<uint32_t>();
}

/// Flashes light the corners, so no side may be too long for that.
bool SURFACE::MayTake(const TRIANGLE& corners, const VEC3& normal) const
{
    constexpr float LONGEST_SIDE = 2, THINNEST = 0.02f;
    float longest = 0;
    for (int i = 0; i < 3; ++i)
        longest = std::max(longest, VEC3_distanceSq(&GetPosition(corners[i]), &GetPosition(corners[(i + 1) % 3])));
    // Here, longest is a square. The normal is as long as the longest side times the height upon
    // it, so the height must be more than 2 % of that side: 0.04 for a side of 2. A face that
    // turned over has a negative product and is refused as well.
    return longest <= LONGEST_SIDE * LONGEST_SIDE && dot(GetNormal(corners), normal) > THINNEST * longest;
}

std::optional<std::vector<FACE>> SURFACE::MoveTo(uint32_t vertex, uint32_t target) const
{
    constexpr float INSIDE = -0.001f;
    std::vector<FACE> faces;
    std::vector<uint32_t> samples = {vertex};
    // One normal serves for all faces, because FindTargets has found them flat. The vertex must
    // have at least one face.
    VEC3 normal = GetNormal(m_faces[m_around[vertex].front()].corners);
    VEC3_normalise(&normal, &normal);
    for (const uint32_t number : m_around[vertex]) {
        const FACE& old = m_faces[number];
        samples.insert(samples.end(), old.samples.begin(), old.samples.end());
        // Faces with both ends of the edge shrink to nothing and are left out: of six, four
        // remain. Their samples were taken over above, so the others must still look right where
        // they lay.
        if (std::ranges::find(old.corners, target) != old.corners.end())
            continue;
        FACE face = {.corners = old.corners};
        std::ranges::replace(face.corners, vertex, target);
        if (!MayTake(face.corners, normal))
            return {};
        faces.push_back(std::move(face));
    }
    // Each old sample, and the vertex itself, must lie in one of the new faces and look the same
    // there. The small tolerance lets points on a side pass in spite of rounding. The search stops
    // at the first face that contains the point, so the shares are those of that face.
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
        // The face inherits the samples, so later moves are compared with the first surface again
        // and small errors do not add up.
        face->samples.push_back(number);
    }
    return faces;
}

void SURFACE::Replace(uint32_t vertex, std::vector<FACE> faces)
{
    for (const uint32_t old : m_around[vertex]) {
        m_faces[old].isGone = true;
        for (const uint32_t corner : m_faces[old].corners)
            if (corner != vertex)
                std::erase(m_around[corner], old);
    }
    m_around[vertex].clear();
    for (FACE& face : faces) {
        for (const uint32_t corner : face.corners)
            m_around[corner].push_back(static_cast<uint32_t>(m_faces.size()));
        m_faces.push_back(std::move(face));
    }
}

/// Without the vertices that no face uses any more.
void SURFACE::Store()
{
    std::vector<MODEL_VERTEX> vertices;
    std::vector<uint32_t> numbers(m_batch.vertices.size());
    for (size_t i = 0; i < numbers.size(); ++i) {
        // Unused vertices get a number, too, but no remaining face asks for it. If the second of
        // four is unused, the numbers are 0, 1, 1, 2.
        numbers[i] = static_cast<uint32_t>(vertices.size());
        if (!m_around[i].empty())
            vertices.push_back(m_batch.vertices[i]);
    }
    m_batch.vertices = std::move(vertices);
    m_batch.indices.clear();
    for (const FACE& face : m_faces)
        if (!face.isGone)
            for (const uint32_t corner : face.corners)
                m_batch.indices.push_back(numbers[corner]);
}

/// A vertex of one of the object's surfaces.
struct CORNER {
    SURFACE* surface;
    uint32_t vertex;
};

/// Those in one place. An edge is shared by two surfaces, which lose the vertex together, or a gap would open.
bool removeCorners(const std::vector<CORNER>& corners)
{
    struct CHANGE { CORNER corner; std::vector<FACE> faces; };
    const auto& [first, firstVertex] = corners.front();
    // The first corner proposes the targets. All others in this place must be able to move to the
    // same position, each by a vertex of its own surface, whose number may be another.
    for (const uint32_t target : first->FindTargets(firstVertex)) {
        std::vector<CHANGE> changes;
        for (const CORNER& corner : corners) {
            const std::vector<uint32_t> targets = corner.surface->FindTargets(corner.vertex);
            const auto same = std::ranges::find_if(targets, [&](uint32_t other) {
                return VEC3_distanceSq(&corner.surface->GetPosition(other), &first->GetPosition(target)) == 0;
            });
            if (same == targets.end())
                break;
            std::optional<std::vector<FACE>> faces = corner.surface->MoveTo(corner.vertex, *same);
            if (!faces)
                break;
            changes.push_back({corner, std::move(*faces)});
        }
        // Nothing has been changed so far. If one corner refuses, the results are dropped and the
        // next target is tried.
        if (changes.size() < corners.size())
            continue;
        for (CHANGE& change : changes)
            change.corner.surface->Replace(change.corner.vertex, std::move(change.faces));
        return true;
    }
    return false;
}

}  // namespace

void BUILD_join(MODEL_OBJECT& object)
{
    // The corners below point into this vector, so it must not grow afterwards.
    std::vector<SURFACE> surfaces(object.batches.begin(), object.batches.end());
    // Vertices count as one place only when their coordinates are exactly equal. A batch may have
    // several in one place, with different colours or texture coordinates; they move together,
    // too.
    std::map<std::array<float, 3>, std::vector<CORNER>> places;
    for (size_t i = 0; i < surfaces.size(); ++i)
        for (size_t vertex = 0; vertex < object.batches[i].vertices.size(); ++vertex) {
            const auto& [x, y, z] = object.batches[i].vertices[vertex].position;
            places[{x, y, z}].push_back({&surfaces[i], static_cast<uint32_t>(vertex)});
        }
    // A removed vertex can make room for another one that was refused before, so the rounds go on
    // until one changes nothing. That comes to an end, because each change takes a place out of
    // the map.
    for (bool isChanged = true; isChanged;) {
        isChanged = false;
        for (auto place = places.begin(); place != places.end();) {
            const bool isGone = removeCorners(place->second);
            place = isGone ? places.erase(place) : std::next(place);
            isChanged |= isGone;
        }
    }
    // Only now, because storing gives the vertices new numbers.
    for (SURFACE& surface : surfaces)
        surface.Store();
}
