/// A gamma ramp, and the program that copies pictures through it.
#pragma once
#include <d3d9.h>

namespace direct3d {

class GAMMA
{
public:
    explicit GAMMA(const D3DGAMMARAMP& ramp);
    ~GAMMA();
    GAMMA(const GAMMA&) = delete;

    /// Fills the viewport with the texture, whose first row is the top one. Changes states of OpenGL.
    void Draw(uint32_t picture) const;

    const D3DGAMMARAMP ramp;

private:
    uint32_t m_texture = 0, m_program = 0, m_vertices = 0;
};

}  // namespace direct3d
