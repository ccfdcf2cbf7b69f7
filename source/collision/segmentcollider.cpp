/// Stands in for casts through the level: they ask only the mesh of the start's cell.
#include "collision/segmentcollider.h"

#include "base/debug/debug.h"
#include "meshtrees/colliders.h"
#include "world/cell.h"

bool SEGMENTCOLLIDER::CollideSegment(const CAST& cast)
{
    // A former cast's entity and primitive must not outlive it; this one looks at the mesh alone
    // and leaves both null.
    hitEntity = nullptr;
    hitPrimitive = nullptr;
    hitCell = cast.cell;
    m_valid = cast.cell;
    const VEC3 way = cast.end - cast.start;
    const float length = VEC3_length(&way);
    // The test of the length also guards the division by it below.
    if (!m_valid || !cast.cell->collision.GetMesh() || length == 0)
        return false;
    HitFaceList hits;
    HybridRayCollider ray;
    ray.closestHit = true;
    ray.destination = &hits;
    // The ray's direction has length 1, so distances along it are those of the level: for a
    // segment of length 4 the ray ends at 4.
    ray.maximumDistance = length;
    if (!ray.Collide({cast.start, way * (1 / length)}, &cast.cell->collision) || !ray.HasContact())
        return false;
    const QVNMeshInterface& mesh = cast.cell->mesh;
    // With closestHit set, the wanted face is the first in the list.
    const HitFace hit = hits.GetFace(0);
    hitPoint = mesh.triangles[hit.face].GetPoint(mesh.vertices, hit.u, hit.v);
    hitNormal = mesh.triangles[hit.face].GetNormal(mesh.vertices);
    hitSquaredDistance = hit.distance * hit.distance;
    hitMaterial = COLLISMATERIAL::GetByIndex(mesh.GetMaterial(hit.face));
    return true;
}

bool SEGMENTCOLLIDER::IntersectSegment(const CAST& cast)
{
    const bool isHit = CollideSegment(cast);
    // Only yes or no is wanted: GetResult after this fails its check.
    m_valid = false;
    return isHit;
}

void SEGMENTCOLLIDER::GetResult(VEC3* point, VEC3* normal, float* squaredDistance) const
{
    DEBUG_require(m_valid, "m_valid");
    *point = hitPoint;
    *normal = hitNormal;
    *squaredDistance = hitSquaredDistance;
}

bool COLLIS_ClipToBox(const VEC3&, const VEC3&, const VEC3&, const VEC3&, VEC3*)
{
    return false;
}
