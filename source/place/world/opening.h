/// The rectangle through which one sees from one cell into the other. Seen from an eye, it leaves a wedge of space:
/// only what is in the wedge can be seen through it.
#pragma once
#include "velomat/wide.h"

struct CELL_BOX;
struct VQ_Camera;

class PORTAL_OPENING
{
public:
    void Setup(const CELL_BOX& box);  ///< Halfway through the box, across its thinnest side.
    void SetEye(const VQ_Camera& camera);

    // ---- From the last eye ----
    bool IsInView() const { return m_isInView; }
    bool Overlaps(const PORTAL_OPENING& other) const;  ///< False: certainly no ray passes through both.
    bool Shows(const VEC3& centre, float radius) const;

    const VEC3& GetNormal() const { return m_normal; }
    VEC3 GetCorner(int index) const { return {m_corners.x[index], m_corners.y[index], m_corners.z[index]}; }
    /// Of the wedge's side between this corner and the next; it points out of the wedge.
    VEC3 GetSideNormal(int index) const { return {m_sides.x[index], m_sides.y[index], m_sides.z[index]}; }

private:
    bool IsBeside(const PORTAL_OPENING& other) const;
    bool IsBefore(const PORTAL_OPENING& other) const;

    // Corners and sides lie side by side, so that all four are tested at once: a walk asks thousands of times.
    WIDE_VECTOR m_corners;
    WIDE_VECTOR m_sides;   ///< Planes through the eye and the edges,
    FLOAT4 m_sideOffsets;  ///< all 0 when the eye is in the opening itself: nothing is outside then.
    VEC3 m_normal;
    float m_offset;
    float m_eyeSide;  ///< 1 where the normal points to, -1 behind, 0 in between.
    bool m_isInView;
};
