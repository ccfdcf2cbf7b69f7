/// Bends a character's spine, or turns only his arms, after his animation: to where he aims, and for a moment away from a hit.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

class ANIM;
struct anm_Skeleton;

class ANIM_SPINE
{
public:
    ANIM_SPINE() = default;
    ~ANIM_SPINE() { Detach(); }
    ANIM_SPINE(const ANIM_SPINE&) = delete;
    ANIM_SPINE& operator=(const ANIM_SPINE&) = delete;

    void Attach(ANIM& anim);  ///< Once it has a skeleton.
    void Detach();            ///< Before the animation goes.

    void SetSplit(float percent);             ///< The share of the lower of the two bones; 50 at first.
    void SetAim(float aboutX, float aboutY);  ///< Degrees: forward, to the left.
    void SetArmAim(float aboutX, float aboutY, bool isWithLeft);  ///< The same, of his right arm alone or of both.
    /// `direction` is where the shot or blow goes, over the ground; `heading` the character's. A force of 6 is the most.
    void Hit(const VEC3& direction, float force, float heading);

    bool IsActive() const { return m_isActive; }
    float GetFlinch() const { return m_flinch.strength; }  ///< 0: none.

private:
    /// Degrees about x and y.
    struct BEND { float x, y; };
    struct FLINCH {
        float strength = 0, seconds = 0;
        BEND direction = {}, now = {};
    };

    static void BendLower(anm_Skeleton& skeleton, int32_t bone, void* spine);
    static void BendUpper(anm_Skeleton& skeleton, int32_t bone, void* spine);
    static void TurnArm(anm_Skeleton& skeleton, int32_t bone, void* spine);
    void Bend(anm_Skeleton& skeleton, int32_t bone, float share) const;
    void UpdateFlinch(float seconds);

    anm_Skeleton* m_skeleton = nullptr;
    bool m_isActive = false;
    float m_split = 50;
    BEND m_aim = {}, m_leftArm = {}, m_rightArm = {};
    FLINCH m_flinch;
};
