// What a ray or a segment hits.
#include <array>
#include <bit>
#include <cstring>

#include "OlkExt/walk.h"

bool Collider::Start(const HybridModel* model)
{
    m_model = model;
    m_mesh = model ? model->GetMesh() : nullptr;
    if (!m_mesh)
        return false;
    flags &= ~(COLLIDER_CONTACT | COLLIDER_TEMPORAL_HIT);
    return true;
}

float Collider::GetRounding(const VEC3& point) const
{
    return 1e-6f * (m_model->GetReach() + std::fabs(point.x) + std::fabs(point.y) + std::fabs(point.z));
}

const char* Collider::CheckCoherence() const
{
    return (flags & COLLIDER_TEMPORAL_COHERENCE) && !(flags & COLLIDER_FIRST_CONTACT)
               ? "Temporal coherence only works with First contact mode!"
               : nullptr;
}

void HitFaceList::AddFace(const HitFace& face)
{
    for (const uint32_t number : std::bit_cast<std::array<uint32_t, 4>>(face))
        Add(number);
}

void HitFaceList::SetFace(uint32_t index, const HitFace& face)
{
    std::memcpy(&GetEntries()[index * 4], &face, sizeof face);
}

HitFace HitFaceList::GetFace(uint32_t index) const
{
    HitFace face;
    std::memcpy(&face, &GetEntries()[index * 4], sizeof face);
    return face;
}

const char* HybridRayCollider::ValidateSettings() const
{
    const bool isFirst = flags & COLLIDER_FIRST_CONTACT, isCoherent = flags & COLLIDER_TEMPORAL_COHERENCE;
    const struct { bool isWrong; const char* message; } rules[] = {
        {maximumDistance < 0, "Higher distance bound must be positive!"},
        {isCoherent && !isFirst, "Temporal coherence only works with First contact mode!"},
        {closestHit && isFirst, "Closest hit doesn't work with First contact mode!"},
        {isCoherent && closestHit, "Temporal coherence can't guarantee to report closest hit!"},
        {(flags & COLLIDER_NO_PRIMITIVE_TESTS) != 0,
         "SkipPrimitiveTests not possible for RayCollider ! (not implemented)"},
    };
    const auto* rule = std::ranges::find(rules, true, [](const auto& r) { return r.isWrong; });
    return rule == std::end(rules) ? nullptr : rule->message;
}

namespace {

/// Into the place of a model that is turned and moved, never scaled.
RAY toModel(const RAY& ray, const MTX& world)
{
    const auto row = [&](int i) { return VEC3{world.m[i][0], world.m[i][1], world.m[i][2]}; };
    const CMatrix33 axes = {{row(0), row(1), row(2)}};
    return {ToLocal(axes, ray.origin - row(3)), ToLocal(axes, ray.direction)};
}

struct TRIANGLE_TEST {
    const RAY ray;
    const MeshInterface mesh;
    const bool culling;

    bool operator()(uint32_t triangle, HitFace& hit) const
    {
        constexpr float SMALLEST = 1e-6f;  // of the determinant: nothing is hit on its edge
        const auto& [a, b, c] = mesh.triangles[triangle].vertices;
        const VEC3 edge1 = mesh.vertices[b] - mesh.vertices[a], edge2 = mesh.vertices[c] - mesh.vertices[a];
        const VEC3 p = cross(ray.direction, edge2);
        const float determinant = dot(edge1, p), size = culling ? determinant : std::fabs(determinant);
        if (size < SMALLEST)
            return false;
        const VEC3 t = (ray.origin - mesh.vertices[a]) * std::copysign(1.0f, determinant);
        const float u = dot(t, p);
        if (u < 0 || u > size)
            return false;
        const VEC3 q = cross(t, edge1);
        const float v = dot(ray.direction, q), distance = dot(edge2, q);
        if (v < 0 || u + v > size || distance < 0)
            return false;
        hit = {triangle, distance / size, u / size, v / size};
        return true;
    }
};

/// Replaces `nearest` by a nearer hit, if there is one. Each time the nearer box comes first, and what begins behind the
/// best hit is left out. Of equal hits the first in the tree's order wins.
bool findNearer(const HybridModel& model, const TRIANGLE_TEST& test, const RAY_BOX_TEST& boxes, HitFace& nearest)
{
    struct { uint32_t child; float distance; } later[HybridModel::MAX_DEPTH];
    uint32_t laterCount = 0, child = 0, nearestLeaf = 0;
    bool isFound = false;
    const auto testTriangle = [&](uint32_t triangle) {
        HitFace hit;
        if (test(triangle, hit) && (hit.distance < nearest.distance ||
                                    (hit.distance == nearest.distance && child < nearestLeaf))) {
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
                const bool side = met == 3 ? enter[1] < enter[0] : met == 2;
                if (met == 3)
                    later[laterCount++] = {pair.children[!side], enter[!side]};
                child = pair.children[side];
                continue;
            }
        }
        do {
            if (laterCount == 0)
                return isFound;
        } while (later[--laterCount].distance > nearest.distance);
        child = later[laterCount].child;
    }
}

}  // namespace

bool HybridRayCollider::Collide(const RAY& ray, const HybridModel* model, const MTX* world, uint32_t* cache)
{
    flags |= COLLIDER_NO_PRIMITIVE_TESTS;
    if (!Start(model))
        return false;
    if (destination)
        destination->Reset();
    const TRIANGLE_TEST test = {world ? toModel(ray, *world) : ray, *m_mesh, culling};
    const auto visit = [&](uint32_t triangle) {
        HitFace hit;
        return !test(triangle, hit) || hit.distance >= maximumDistance || AddHit(hit);
    };

    constexpr uint32_t COHERENT = COLLIDER_FIRST_CONTACT | COLLIDER_TEMPORAL_COHERENCE;
    if ((flags & COHERENT) == COHERENT && cache && *cache < m_mesh->triangleCount && !visit(*cache)) {
        flags |= COLLIDER_TEMPORAL_HIT;
        return true;
    }
    if (!model->GetTree())
        VisitAllTriangles(*m_mesh, visit);
    else {
        const RAY_BOX_TEST boxes(test.ray, maximumDistance, GetRounding(test.ray.origin));
        HitFace nearest = {.distance = maximumDistance};
        if (IsAnyHitEnough() || !closestHit)
            VisitLeaves(*model, boxes, [&](LeafRange leaf) { return VisitTriangles(*model, leaf, visit); });
        else if (findNearer(*model, test, boxes, nearest))
            AddHit(nearest);
    }
    if (cache && HasContact() && destination)
        *cache = destination->GetFaceCount() ? destination->GetFace(0).face : UINT32_MAX;
    return true;
}

/// Returns whether more hits are wanted.
bool HybridRayCollider::AddHit(const HitFace& hit)
{
    flags |= COLLIDER_CONTACT;
    if (destination && closestHit && destination->GetFaceCount()) {
        if (hit.distance < destination->GetFace(0).distance)
            destination->SetFace(0, hit);
    } else if (destination)
        destination->AddFace(hit);
    return !IsAnyHitEnough();
}
