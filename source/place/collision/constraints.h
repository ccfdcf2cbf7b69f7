/// The level's physics: loose objects fall, slide, lean on each other and come to rest. Each frame it solves their
/// contacts and joints, cell by cell, which changes their speeds; their own updates then move them.
///
/// Others solve contacts of their own between its steps, as ragdolls do:
///
///     g_pConstraints->m_pOptions = &options;
///     g_pConstraints->m_cp_n = 0;
///     g_pConstraints->CollidePrimitiveMesh(limb, *cell);
///     g_pConstraints->SolveContacts(seconds, &rig);
///
/// It also holds what everybody asks a cell's mesh with.
/// Life cycle: Create as a level opens, Update once a frame, Destroy. Main thread otherwise.
#pragma once
#include <span>

#include "collision/looseobject.h"
#include "meshtrees/colliders.h"
#include "velomat/handler.h"

class CRig;
struct CELL_PRIMITIVE;

/// Triangles that get no contacts: those that one can stand on, or all others.
enum MESH_EXCLUSION : uint32_t { MESH_ALL = 0, MESH_WITHOUT_FLOORS = 1, MESH_WITHOUT_WALLS = 2 };
enum DRAW_COLOUR : uint32_t {
    DRAW_BLACK,
    DRAW_BLUE,
    DRAW_RED,
    DRAW_MAGENTA,
    DRAW_GREEN,
    DRAW_CYAN,
    DRAW_YELLOW,
    DRAW_WHITE
};
constexpr float FLOOR_NORMAL = 0.7071f;  ///< Triangles whose normal points up further than this are floors.

/// Loose objects rest with an overlap of 2 cm, and end deeper ones slowly.
constexpr SimInfo CONSTRAINTS_OPTIONS = {
    .timestep = 0.01f,
    .projection_timestep_multiplier = 1.4f,
    .contacts_relaxation_timestep_multiplier = 0,
    .penetration_tolerance = 1e-6f,
    .angular_tolerance = 1e-5f,
    .contact_buffer_width = 0.02f,
    .max_linear_error_to_compensate = 0.45f,
    .max_angular_error_to_compensate = 0.3f,
    .implicit_force_to_constraint_error = 1,
    .implicit_force_to_constraint_velocity = 1,
    .iterations_coefficient = 8,
    .do_shock_propogation = 0,
    .pair_diagonal_scale = 1.1f,
};

class CONSTRAINTS
{
public:
    static void Create();
    static void Destroy();
    static void Update(float seconds);    ///< Nothing in a frame of 0, or while no level is open.
    static float GetStep(float seconds);  ///< How long a step of loose objects lasts in such a frame.

    // ---- Contacts: all return how many they added ----
    int32_t AddPrimitiveContacts(const CPrimitive& a, const CPrimitive& b);
    /// With a direction, triangles that it leaves from behind do not count.
    int32_t CollidePrimitiveMesh(const CPrimitive& primitive, const CELL& cell, const VEC3* direction = nullptr);
    void ResetContact(int32_t index) { m_contacts[index] = {}; }
    std::span<CContact> GetContacts() { return {m_contacts, static_cast<size_t>(m_cp_n)}; }
    void SolveContacts(float seconds, CRig* joints);  ///< Null: there are none.
    void SolveContactsForward(float seconds, CRig* joints) { SolveContacts(seconds, joints); }

    const SimInfo* m_pOptions;  ///< For the next solve; never null.
    int32_t m_cp_n = 0;         ///< Contacts in use.
    MESH_EXCLUSION meshExclusion = MESH_ALL;

    // ---- Questions ----
    bool PrimitiveTouchesMesh(const CPrimitive& primitive, const CELL& cell);
    /// The triangles that it touches. Good until the next question.
    std::span<const uint32_t> FindTriangles(const CPrimitive& primitive, const CELL& cell);
    VolumeCache& GetQueryCache(PrimitiveKind kind);  ///< What the last question with such a shape has found.
    /// The first triangle before `distance`, from its front. False: there is none.
    bool FindTriangle(const RAY& ray, float distance, const CELL& cell, HitFace* hit);
    bool IsMeshBetween(const RAY& ray, float distance, const CELL& cell);

    static bool PrimitivesTouch(const CPrimitive& a, const CPrimitive& b);
    static bool SphereOverlapsBox(const CSphere& sphere, const CBox& box);
    static bool BoxOverlapsPrimitive(const CBox& box, const CPrimitive& other);
    static bool CapsuleOverlapsPrimitive(const CCapsule& capsule, const CPrimitive& other);
    /// Whether it is thick enough for the solver. `raise` makes it so.
    bool CheckPrimitiveSize(CPrimitive& primitive, bool raise) const;
    /// Of boxes a quarter: the masses of things are tuned to it.
    static float GetPrimitiveVolume(const CPrimitive& primitive, const VEC3& scale);

    /// An object that meets something faster than it can bear breaks after the step: until then others need its body.
    static void CheckImpactSpeed(LOOSE_OBJECT& object, float speed);
    /// Of everything loose in the cell. Null: nothing.
    static void PushObjectsInRadius(const CELL* cell, const VEC3& centre, float radius, float strength);

    // ---- Drawing in this frame, for debug labels ----
    /// Spheres and capsules once more, `inflate` times as thick, if that is not 0.
    static void DrawPrimitive(const CPrimitive& primitive, DRAW_COLOUR colour, float inflate = 0,
                              DRAW_COLOUR inflated = DRAW_RED);
    static void DrawPrimitives(const LOOSE_OBJECT& object, DRAW_COLOUR colour);  ///< The one round them in blue.
    /// In colours that tell their materials. Returns how many there are.
    static int32_t DrawPrimitives(std::span<const CELL_PRIMITIVE> primitives, float inflate = 0,
                                  DRAW_COLOUR inflated = DRAW_RED);
    static void DrawSegment(const CLineSegment& segment, DRAW_COLOUR colour);
    static void DrawContact(const VEC3& point, const VEC3& normal, float depth, DRAW_COLOUR colour);
    /// Lifted along its normal.
    static void DrawTriangle(const MeshInterface& mesh, uint32_t triangle, float lift, DRAW_COLOUR colour);
    static void DrawSphere(const VEC3& centre, float radius, uint32_t segments, DRAW_COLOUR colour);
    static void DrawMeshInterface(const MeshInterface& mesh);

private:
    CONSTRAINTS();

    // ---- The step: gathering.cpp ----
    void Step(float seconds);
    struct LOOSE_ENTRY {
        LOOSE_OBJECT* object;
        BALL ball;
        bool isAwake;
    };
    struct PAIR_CONTACTS {
        LOOSE_OBJECT &object, &other;
        int32_t first;  ///< The rest of the array is theirs.
    };
    void SetSimOptions();
    void AddObjects(const CELL& cell);
    size_t ListObjects(const CELL& cell);  ///< Returns how many are its own.
    void GatherCell(CELL& cell);
    void AddCellPrimitiveContacts(const LOOSE_OBJECT& object, const CELL& cell);
    void AddMeshContacts(LOOSE_OBJECT& object, const CELL& cell);
    void AddPairContacts(LOOSE_OBJECT& object, LOOSE_OBJECT& other, bool isDoor);
    void AddObjectContacts(size_t index);
    void AddPortalDoorContacts(LOOSE_OBJECT& object, const CELL& cell);
    void OnPairContacts(const PAIR_CONTACTS& pair, bool isDoor);
    static void CheckImpact(LOOSE_OBJECT& object);
    void BreakObjects();
    void DrawContacts() const;

    // ---- Who sleeps: activity.cpp ----
    static constexpr int32_t MAX_CONTACT_GROUPS = 256;
    static bool IsStepped(const CELL& cell);
    void ResetContactGroups();
    void AddContactGroup(LOOSE_OBJECT& object);  ///< Of its own, if it has none.
    void RemoveContactGroup(int32_t id);
    void MergeContactGroups(LOOSE_OBJECT& object, LOOSE_OBJECT& other);
    void UpdateActivity(float seconds);
    void UpdateContactGroup(LOOSE_OBJECT& first, float seconds);
    void PrintAwake() const;

    LOOSE_OBJECT* m_groups[MAX_CONTACT_GROUPS];  ///< A member of each; null for those that joined another.
    int32_t m_groupCount = 0;
    std::vector<LOOSE_ENTRY> m_objects;  ///< Of the cell that is being solved.

    // ---- Meshes: meshcontacts.cpp ----
    bool Ask(const CPrimitive& primitive, const CELL& cell, bool isAnyEnough);
    int32_t GetRoom() const;  ///< For the contacts of one call.
    int32_t CountNew(int32_t added);

    HitFaceList m_faces;
    HybridRayCollider m_ray;
    HybridSphereCollider m_sphere;
    HybridAxisBoxCollider m_axisBox;
    HybridBoxCollider m_box;
    HybridCapsuleCollider m_capsule;
    HybridPlanesCollider m_planes;
    VolumeCache m_touched[3];  ///< Of boxes, spheres and capsules.
    bool m_areFacesTold[3] = {}, m_isFullTold = false;  ///< Once in a level.

    static constexpr int32_t MAX_CONTACT_POINTS = ConstraintHandler::MAX_CONTACTS;
    CContact m_contacts[MAX_CONTACT_POINTS] = {};
};

extern CONSTRAINTS* g_pConstraints;  ///< Null while no level is open.
