// What a ray or a segment hits.
#include "meshtrees/walk.h"

// Names the first clash of settings, or null. Coherence needs first contact because a hit on the
// remembered triangle ends the query, with no search for others that may be nearer.
const char* HybridRayCollider::ValidateSettings() const
{
    const bool isFirst = flags & COLLIDER_FIRST_CONTACT, isCoherent = flags & COLLIDER_TEMPORAL_COHERENCE;
    if (maximumDistance < 0)
        return "Higher distance bound must be positive!";
    if (isCoherent && !isFirst)
        return NEEDS_FIRST_CONTACT;
    if (closestHit && isFirst)
        return "Closest hit doesn't work with First contact mode!";
    if (isCoherent && closestHit)
        return "Temporal coherence can't guarantee to report closest hit!";
    if (flags & COLLIDER_NO_PRIMITIVE_TESTS)
        return "SkipPrimitiveTests not possible for RayCollider ! (not implemented)";
    return nullptr;
}

/// Asks one triangle after the other.
struct HybridRayCollider::TRIANGLE_TEST {
    const RAY ray;
    // Copies the counts and pointers, not the arrays, so the mesh must outlive the query.
    const MeshInterface mesh;
    const bool culling;

    bool Hits(uint32_t triangle, HitFace& hit) const
    {
        constexpr float SMALLEST = 1e-6f;  // of the determinant: nothing is hit on its edge
        const auto& [a, b, c] = mesh.triangles[triangle].vertices;
        const VEC3 edge1 = mesh.vertices[b] - mesh.vertices[a], edge2 = mesh.vertices[c] - mesh.vertices[a];
        const VEC3 p = cross(ray.direction, edge2);
        // Positive when the ray runs against the front, so culling drops triangles seen from
        // behind by the sign alone.
        const float determinant = dot(edge1, p), size = culling ? determinant : std::fabs(determinant);
        if (size < SMALLEST)
            return false;
        // Turning the sign here lets both sides share the comparisons below, which measure against
        // the size instead of 1 and put off the division until there is a hit.
        const VEC3 t = (ray.origin - mesh.vertices[a]) * std::copysign(1.0f, determinant);
        const float u = dot(t, p);
        if (u < 0 || u > size)
            return false;
        const VEC3 q = cross(t, edge1);
        const float v = dot(ray.direction, q), distance = dot(edge2, q);
        if (v < 0 || u + v > size || distance < 0)
            return false;
        // A ray from (1,1,5) along (0,0,-1) meets the triangle (0,0,0), (4,0,0), (0,4,0) with size
        // 16, u 4, v 4 and distance 80: that is 5 away, at u = v = 0.25.
        hit = {triangle, distance / size, u / size, v / size};
        return true;
    }
};

/// Replaces `nearest` by a nearer hit, if there is one. The nearer box comes first, and boxes behind the best hit are
/// left out. Of equal hits the first in the tree's order wins.
template<class TEST>
static bool findNearer(const HybridModel& model, const TEST& test, const RAY_BOX_TEST& boxes, HitFace& nearest)
{
    struct { uint32_t child; float distance; } later[HybridModel::MAX_DEPTH];
    uint32_t laterCount = 0, child = 0, nearestLeaf = 0;
    bool isFound = false;
    const auto testTriangle = [&](uint32_t triangle) {
        HitFace hit;
        const bool isHit = test.Hits(triangle, hit);
        // Leaf numbers rise in the tree's order, so the smaller one wins a tie even if it was
        // visited later. As nearestLeaf starts at 0, a hit at exactly the starting distance is
        // refused, which keeps the maximum exclusive.
        if (isHit && (hit.distance < nearest.distance || (hit.distance == nearest.distance && child < nearestLeaf))) {
            nearest = hit;
            nearestLeaf = child;
            isFound = true;
        }
        return true;
    };
    for (;;) {
        if (child & 1)
            VisitTriangles(model, model.GetLeaf(child / 2), testTriangle);
        else {
            const BOX_PAIR& pair = model.GetTree()[child / 2];
            FLOAT4 enter;
            const int met = boxes.Enter(pair, nearest.distance, enter);
            if (met) {
                // Bit 0 of met stands for the first child, bit 1 for the second. If both are met,
                // at 3 and 7, the walk enters the first and puts the second aside with 7.
                const bool side = met == 3 ? enter[1] < enter[0] : met == 2;
                if (met == 3)
                    later[laterCount++] = {pair.children[!side], enter[!side]};
                child = pair.children[side];
                continue;
            }
        }
        // A box put aside at 7 is skipped once a hit at 5 is known. One at exactly 5 is still
        // opened, since an equal hit in an earlier leaf would win.
        do {
            if (laterCount == 0)
                return isFound;
        } while (later[--laterCount].distance > nearest.distance);
        child = later[laterCount].child;
    }
}

/// Into the place of a model that is turned and moved, never scaled.
static RAY toModel(const RAY& ray, const MTX& world)
{
    // The direction is only turned, not moved. Without scaling it keeps its length, so distances
    // and the maximum hold in both places.
    const CMatrix33 axes = {{MTX_getRow(world, 0), MTX_getRow(world, 1), MTX_getRow(world, 2)}};
    return {ToLocal(axes, ray.origin - MTX_getRow(world, 3)), ToLocal(axes, ray.direction)};
}

bool HybridRayCollider::Collide(const RAY& ray, const HybridModel* model, const MTX* world, uint32_t* cache)
{
    flags |= COLLIDER_NO_PRIMITIVE_TESTS;
    if (!Start(model))
        return false;
    if (destination)
        destination->Reset();
    const TRIANGLE_TEST test = {world ? toModel(ray, *world) : ray, *m_mesh, culling};
    if (HitsAgain(test, cache))
        return true;
    FindHits(test);
    // Without contact the cache keeps its old triangle. UINT32_MAX stands for a hit that found no
    // room in the list; HitsAgain refuses it as out of range.
    if (cache && HasContact() && destination && m_model->GetTree())
        *cache = destination->GetFaceCount() ? destination->GetFace(0).face : UINT32_MAX;
    return true;
}

bool HybridRayCollider::HitsAgain(const TRIANGLE_TEST& test, const uint32_t* cache)
{
    constexpr uint32_t COHERENT = COLLIDER_FIRST_CONTACT | COLLIDER_TEMPORAL_COHERENCE;
    // Under first contact, Test returns false just when the triangle was hit, and has then listed
    // it already. A true means a miss, and the full search follows.
    if ((flags & COHERENT) != COHERENT || !cache || *cache >= m_mesh->triangleCount || Test(test, *cache))
        return false;
    flags |= COLLIDER_TEMPORAL_HIT;
    return true;
}

void HybridRayCollider::FindHits(const TRIANGLE_TEST& test)
{
    const auto visit = [&](uint32_t triangle) { return Test(test, triangle); };
    if (!m_model->GetTree()) {
        for (uint32_t triangle = 0; triangle < m_mesh->triangleCount && visit(triangle); ++triangle)
            ;
        return;
    }
    const RAY_BOX_TEST boxes(test.ray, maximumDistance, GetRounding(test.ray.origin));
    HitFace nearest = {.distance = maximumDistance};
    // The nearest hit is sought only if there is a list to hold it and first contact is off;
    // otherwise the walk takes hits as they come and Test says when to stop.
    if (!closestHit || IsAnyHitEnough())
        VisitLeaves(*m_model, boxes, [&](LeafRange leaf) { return VisitTriangles(*m_model, leaf, visit); });
    else if (findNearer(*m_model, test, boxes, nearest))
        AddHit(nearest);
}

bool HybridRayCollider::Test(const TRIANGLE_TEST& test, uint32_t triangle)
{
    HitFace hit;
    // The maximum itself is outside: with 10, a hit at 10 does not count.
    if (!test.Hits(triangle, hit) || hit.distance >= maximumDistance)
        return true;
    AddHit(hit);
    return !IsAnyHitEnough();
}

void HybridRayCollider::AddHit(const HitFace& hit)
{
    flags |= COLLIDER_CONTACT;
    if (!destination)
        return;
    // In closest mode the list holds one face: hits at 7, 4 and 5 leave the one at 4. Of equal
    // ones the first stays.
    if (!closestHit || destination->GetFaceCount() == 0)
        destination->AddFace(hit);
    else if (hit.distance < destination->GetFace(0).distance)
        destination->SetFace(0, hit);
}
