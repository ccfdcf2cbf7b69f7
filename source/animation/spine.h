/// Bends a character's spine after his animation: to where he aims, and for a moment away from a hit.
#pragma once
#include "base/maths/maths.h"

class ANIM;

class ANIM_SPINE
{
public:
    ~ANIM_SPINE() { Detach(); }

    void Attach(ANIM& anim);  ///< Once it has a skeleton.
    void Detach();

    void SetSplit(float percent) { m_split = percent; }  ///< The share of the lower of the two bones.
    void SetAim(float aboutX, float aboutY);             ///< Degrees.
    /// `direction` is where the shot or blow goes, over the ground; `heading` the character's. A force of 6 is the
    /// most.
    void Hit(const VEC3& direction, float force, float heading);

    bool IsActive() const { return m_isActive; }
    float GetFlinch() const { return m_flinch; }  ///< Its strength; 0: none.

private:
    bool m_isActive = false;
    float m_split = 50, m_flinch = 0;
};
