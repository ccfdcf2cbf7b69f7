/// Questions to a HybridModel: what a ray hits, and which triangles a sphere, a box or a capsule touches. A collider is
/// set up once and asked many times; it and its lists keep their memory, so that a query allocates nothing.
///
///     HitFaceList hits;
///     HybridRayCollider ray;
///     ray.closestHit = true;
///     ray.destination = &hits;
///
///     ray.maximumDistance = length;
///     if (ray.Collide({start, direction}, &model) && ray.HasContact())
///         const uint32_t triangle = hits.GetFace(0).face;
#pragma once
#include <cfloat>

#include "meshtrees/hybridmodel.h"
#include "meshtrees/indexcontainer.h"
#include "velomat/collision/primitives.h"

enum COLLIDER_FLAG : uint32_t {
    COLLIDER_FIRST_CONTACT = 1,        ///< Setting: any contact will do, so the query ends with the first.
    COLLIDER_TEMPORAL_COHERENCE = 2,   ///< Setting: rays first try the triangle that they hit last. Volumes ignore it.
    COLLIDER_CONTACT = 4,              ///< Result: something was touched.
    COLLIDER_TEMPORAL_HIT = 8,         ///< Result: it was the triangle of the last query.
    COLLIDER_NO_PRIMITIVE_TESTS = 16,  ///< Rays set it in each query: validate their settings before the first.
};

class Collider
{
public:
    virtual ~Collider() = default;
    virtual const char* ValidateSettings() const { return nullptr; }  ///< Null when they fit together.
    bool HasContact() const { return flags & COLLIDER_CONTACT; }

    uint32_t flags = 0;

protected:
    bool Start(const HybridModel* model);        ///< False without a mesh.
    float GetRounding(const VEC3& point) const;  ///< How far off the test of a triangle may be, seen from a point.

    static constexpr const char* NEEDS_FIRST_CONTACT = "Temporal coherence only works with First contact mode!";

    const HybridModel* m_model = nullptr;
    const MeshInterface* m_mesh = nullptr;
};

// ---- Rays and segments ----------------------------------------------------------------------------------------------

struct HitFace {
    uint32_t face;   ///< Of the mesh's triangles.
    float distance;  ///< From the ray's origin.
    float u, v;      ///< See IndexedTriangle::GetPoint.
};

/// Four numbers a face.
class HitFaceList : public IndexContainer
{
public:
    void AddFace(const HitFace& face);
    void SetFace(uint32_t index, const HitFace& face);
    HitFace GetFace(uint32_t index) const;
    uint32_t GetFaceCount() const { return GetCount() / 4; }
};

struct RAY { VEC3 origin, direction; };  ///< The direction has length 1.

class HybridRayCollider : public Collider
{
public:
    /// False when there is nothing to ask. `world` is where the model stands, if not in its own place. `cache` keeps
    /// the first triangle of a hit for the next query, if the model has a tree.
    bool Collide(const RAY& ray, const HybridModel* model, const MTX* world = nullptr, uint32_t* cache = nullptr);
    const char* ValidateSettings() const override;

    float maximumDistance = FLT_MAX;  ///< Hits are nearer than this; FLT_MAX for a ray without end.
    bool closestHit = false;          ///< Only the nearest hit is listed; else all, in the order of the tree.
    bool culling = true;              ///< Triangles are hit from their front only.
    HitFaceList* destination = nullptr;

private:
    struct TRIANGLE_TEST;

    bool HitsAgain(const TRIANGLE_TEST& test, const uint32_t* cache);
    void FindHits(const TRIANGLE_TEST& test);
    bool Test(const TRIANGLE_TEST& test, uint32_t triangle);  ///< Returns whether more hits are wanted.
    void AddHit(const HitFace& hit);
    bool IsAnyHitEnough() const { return !destination || (flags & COLLIDER_FIRST_CONTACT); }
};

// ---- Volumes --------------------------------------------------------------------------------------------------------

struct VolumeCache {
    IndexContainer touchedTriangles;  ///< Each once.
};

class VolumeCollider : public Collider
{
protected:
    template<class VOLUME>
    bool FindTouched(VolumeCache& cache, const VOLUME& volume, const VEC3& centre, const VEC3& reach);
    const char* CheckCoherence() const;
};

class HybridSphereCollider : public VolumeCollider
{
public:
    bool Collide(VolumeCache& cache, const CSphere& sphere, const HybridModel* model);
};
class HybridCapsuleCollider : public VolumeCollider
{
public:
    bool Collide(VolumeCache& cache, const CCapsule& capsule, const HybridModel* model);
};
class HybridBoxCollider : public VolumeCollider
{
public:
    bool Collide(VolumeCache& cache, const CBox& box, const HybridModel* model);
    const char* ValidateSettings() const override { return CheckCoherence(); }
};

/// Nobody asks these; they only have settings.
class HybridAxisBoxCollider : public VolumeCollider
{
};
class HybridPlanesCollider : public VolumeCollider
{
public:
    const char* ValidateSettings() const override { return CheckCoherence(); }
};
