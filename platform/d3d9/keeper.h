/// Copies a picture that is still being drawn, for Mesa's software renderer: whoever reads such a picture as a texture
/// waits until all is drawn, but a program may read the pixel that it draws over, in its turn.
#pragma once
#include "resource.h"

namespace direct3d {

class KEEPER
{
public:
    KEEPER();  ///< Lets the driver translate the program.
    ~KEEPER();
    KEEPER(const KEEPER&) = delete;

    /// Returns the copy's texture, which stays as it is until the next but one. Changes states of OpenGL.
    uint32_t Keep(uint32_t picture, int width, int height);

private:
    struct COPY {
        uint32_t texture = 0, framebuffer = 0;
        int width = 0, height = 0;
    };
    static void Resize(COPY& copy, int width, int height);

    uint32_t m_program = 0, m_vertices = 0;
    COPY m_copies[2];
    int m_next = 0;
};

}  // namespace direct3d
