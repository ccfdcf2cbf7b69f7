/// Small pictures of people, for those who make their clips.
#pragma once
#include <cstdint>
#include <filesystem>
#include <vector>

#include "base/maths/maths.h"

/// A PNG file. Both say what went wrong.
struct DRAWING_PICTURE {
    bool Read(const std::filesystem::path& file);
    bool Write(const std::filesystem::path& file) const;
    VEC3 Get(float u, float v) const;  ///< As of a texture.

    int width = 0, height = 0;
    std::vector<uint8_t> rgb;
};

/// Many pictures side by side.
struct DRAWING_SHEET : DRAWING_PICTURE {
    DRAWING_SHEET(int itsWidth, int itsHeight);
    void Set(int x, int y, float distance, const VEC3& colour);  ///< Unless something nearer is there.

    std::vector<float> depth;
};

struct DRAWING_CORNER {
    VEC3 point;
    float light, u, v;
};

/// A picture's place, and from where it is seen.
struct DRAWING_VIEW {
    enum SIDE { FRONT, LEFT, BACK };

    VEC3 Project(const VEC3& point) const;  ///< To the sheet's pixels, and how far it is away.
    /// Without a texture it has one colour.
    void DrawTriangle(const DRAWING_CORNER (&corners)[3], const DRAWING_PICTURE* texture, const VEC3& colour) const;
    void DrawLine(const VEC3& from, const VEC3& to, float thickness, const VEC3& colour) const;

    DRAWING_SHEET& sheet;
    int width, height;
    float scale;  ///< Of a metre.
    int left, top;
    SIDE side;
    VEC3 centre;
};
