/// The rectangle through which one sees from one cell into the other. Seen from an eye, it leaves a wedge of space:
/// only what is in the wedge can be seen through it.
#pragma once
#include "base/maths/maths.h"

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
    const VEC3 (&GetCorners() const)[4] { return m_corners; }
    const VEC4 (&GetSides() const)[4] { return m_sides; }

private:
    enum class Eye { Front, Back, Inside };

    uint32_t GetOutcode(const VEC3& point) const;

    VEC3 m_corners[4];
    VEC3 m_normal;
    float m_offset;
    Eye m_eye;
    bool m_isInView;
    VEC4 m_sides[4];  ///< Planes through the eye and the edges; their normals point out of the wedge.
};
