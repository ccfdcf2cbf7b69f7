/// Files of named objects, each made of curves, as modelling tools export them. A curve goes from point to point, and
/// handles say how it leaves one and comes to the next.
///
///     SPLINE_FILE rails;
///     rails.Load("places/test/rails.spl");
///     float length = SPLINE_FILE::GetLength(rails.GetPoints(0, 0, "loop"));
#pragma once
#include <span>
#include <string>
#include <vector>

#include "base/maths/maths.h"

struct SPLINE_POINT {
    VEC3 position;
    VEC3 incoming, outgoing;  ///< The handles, from the position.
};

class SPLINE_FILE
{
public:
    using CURVE = std::vector<SPLINE_POINT>;
    struct OBJECT {
        std::string name;
        std::vector<CURVE> curves;
    };

    void Load(const char* fileName);                ///< A missing file has no objects.
    void Attach(const void* image, uint32_t size);  ///< A damaged one neither, with a log line.
    uint32_t GetObjectCount() const { return static_cast<uint32_t>(m_objects.size()); }
    /// By its name, in exact letter case, or without one by its number, as in the next three. Null: there is none.
    const OBJECT* FindObject(uint32_t index, const char* name = nullptr) const;
    uint32_t GetCurveCount(uint32_t object, const char* name = nullptr) const;
    uint32_t GetPointCount(uint32_t object, uint32_t curve, const char* name = nullptr) const;
    std::span<const SPLINE_POINT> GetPoints(uint32_t object, uint32_t curve, const char* name = nullptr) const;
    const CURVE* GetCurve(uint32_t number) const;  ///< Counted over all objects. Null: there are not so many.

    static float GetLength(std::span<const SPLINE_POINT> curve);
    /// In this frame. With `steps` also the curve itself, each part of it as so many lines.
    static void Draw(std::span<const SPLINE_POINT> curve, int32_t steps);

private:
    std::vector<OBJECT> m_objects;
};
