/// Moves a walking character: it slides along walls, furniture and other people. Only x and y are corrected; height is
/// the owner's business. The owner keeps one and calls Move once a frame, and Reset after it has jumped elsewhere.
///
///     m_collider.capsule.radius = 0.4f;
///     m_collider.shapeOffset = {0, 0, 0.2f};
///     ...
///     if (m_collider.Move(this, orientation, &wantedPosition)) ...  // something was in the way
///
/// Main thread; one move at a time.
#pragma once
#include <span>

#include "velomat/body.h"
#include "velomat/collision/primitives.h"
#include "world/entity.h"

class LOOSE_OBJECT;

class CharacterCollider
{
public:
    enum AXIS : int32_t { AXIS_X, AXIS_Y, AXIS_Z, AXIS_ORIENTATION };

    CharacterCollider();
    CharacterCollider(const CharacterCollider&) = delete;  // the shapes name their body
    CharacterCollider& operator=(const CharacterCollider&) = delete;

    void Reset();                                    ///< The next move only places the shape.
    void CopyState(const CharacterCollider& other);  ///< Its place, not its shapes.

    /// Returns whether the position had to be corrected. The orientation is that of the shapes; its translation does
    /// not matter.
    bool Move(CELLENTITY* owner, const MTX& orientation, VEC3* position);

    /// Whether the segment meets the shape, made larger by `hitScale`. `hitBone` is the owner's bone that is nearest.
    bool HitTest(const CLineSegment& segment, const CELLENTITY* owner);

    /// The people whom the last move came near, at most 8.
    std::span<CELLENTITY* const> GetTouched() const { return {m_touched, static_cast<size_t>(m_touchedCount)}; }

    // What owners set. They may change it at any time.
    CRigidBody body;  ///< Carries the shapes.
    CSphere sphere;
    CCapsule capsule;
    CBox box;
    CPrimitive* shape = &capsule;  ///< The one that counts.
    AXIS axis = AXIS_ORIENTATION;  ///< Of the capsule.
    VEC3 shapeOffset = {};         ///< From the owner's position to the shape's middle.
    float hitScale = 1;
    bool isActive = true;              ///< Off: the character is in nobody's way. Queries still find it.
    bool isCollisionEnabled = true;    ///< Off: only people stop the character.
    bool hasFixedOrientation = false;  ///< The shape stays upright.
    bool revertsOnContact = false;     ///< The character stays where he was instead of sliding.
    bool isStartled = false;           ///< Something comes: the next move looks for it, even if the character stands.
    CELLENTITY* ignoredEntity = nullptr;
    // Called for what the character was pushed out of. Null: nothing happens.
    void (*furnitureContact)(CELLENTITY* owner, LOOSE_OBJECT* furniture) = FurnitureContact;
    void (*carContact)(CELLENTITY* owner, LOOSE_OBJECT* car) = CarContact;

    // What HitTest found.
    VEC3 hitPoint = {};
    int32_t hitBone = -1;  ///< -1: none.

    float ownerVerticalSpeed = 0;  ///< For the owner to use.

    static void FurnitureContact(CELLENTITY* owner, LOOSE_OBJECT* furniture);  ///< Pushes what can be pushed.
    static void CarContact(CELLENTITY* owner, LOOSE_OBJECT* car);              ///< A moving car hurts who is before it.

private:
    friend class CHARACTER_MOVE;
    void Place(const VEC3& middle);

    static constexpr int32_t MAX_TOUCHED = 8;
    CELLENTITY* m_touched[MAX_TOUCHED] = {};
    int32_t m_touchedCount = 0;
    VEC3 m_lastPosition;  ///< Of the shape's middle.
    MTX m_orientation;
};
