/// Stands in for the mover of characters: it grants every wish.
#include "collision/charactercollider.h"

CharacterCollider::CharacterCollider() : box({}, {})
{
    // All three shapes share the one body of this collider, whichever of them is in use.
    sphere.body = capsule.body = box.body = &body;
}

void CharacterCollider::Reset() {}

void CharacterCollider::CopyState(const CharacterCollider& other)
{
    ownerVelocity = other.ownerVelocity;
}

bool CharacterCollider::Move(CELLENTITY*, const MTX&, VEC3* position)
{
    // The wished position is left as it came; only the capsule is brought along, shifted by
    // shapeOffset, so that later tests find it there.
    capsule.SetAxisIndex(*position + shapeOffset, 2);
    return false;
}

bool CharacterCollider::HitTest(const CLineSegment& segment, const CELLENTITY*)
{
    return shape->Overlaps(segment);
}

void CharacterCollider::FurnitureContact(CELLENTITY*, LOOSE_OBJECT*) {}
void CharacterCollider::CarContact(CELLENTITY*, LOOSE_OBJECT*) {}
