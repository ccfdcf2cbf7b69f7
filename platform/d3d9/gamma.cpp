/*
 * Draws a picture through a gamma ramp that lies in a texture of 256 by 1 texels. The constructor
 * builds the program and the ramp's texture once; Draw then sets the state that it needs and draws
 * one triangle. The destructor too needs the OpenGL context to be current.
 */
#include "gamma.h"
#include "programs.h"
#include <epoxy/gl.h>

namespace direct3d {

// Corners 0, 1 and 2 become (-1, 1), (3, 1) and (-1, -3): one triangle that covers the viewport,
// with place running from 0 to 1 inside it and (0, 0) at the top left.
static constexpr char VERTICES[] = R"(#version 450 core
out vec2 place;
void main()
{
    place = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(place.x * 2.0 - 1.0, 1.0 - place.y * 2.0, 0.0, 1.0);
}
)";
static constexpr char PIXELS[] = R"(#version 450 core
in vec2 place;
layout(binding = 0) uniform sampler2D picture;
layout(binding = 1) uniform sampler2D ramp;
out vec4 result;
float look(float value, int channel) { return texelFetch(ramp, ivec2(int(value * 255.0 + 0.5), 0), 0)[channel]; }
void main()
{
    vec4 colour = texture(picture, place);
    result = vec4(look(colour.r, 0), look(colour.g, 1), look(colour.b, 2), 1.0);
}
)";

GAMMA::GAMMA(const D3DGAMMARAMP& newRamp) : ramp(newRamp)
{
    m_program = makeProgram(VERTICES, PIXELS);
    // It stays empty, as the corners come from gl_VertexID, but the core profile draws only with a
    // vertex array bound.
    glCreateVertexArrays(1, &m_vertices);

    WORD texels[256][3];
    for (int i = 0; i < 256; ++i) {
        texels[i][0] = ramp.red[i];
        texels[i][1] = ramp.green[i];
        texels[i][2] = ramp.blue[i];
    }
    glCreateTextures(GL_TEXTURE_2D, 1, &m_texture);
    glTextureStorage2D(m_texture, 1, GL_RGB16, 256, 1);
    glTextureSubImage2D(m_texture, 0, 0, 0, 256, 1, GL_RGB, GL_UNSIGNED_SHORT, texels);
}

GAMMA::~GAMMA()
{
    glDeleteTextures(1, &m_texture);
    glDeleteVertexArrays(1, &m_vertices);
    glDeleteProgram(m_program);
}

void GAMMA::Draw(uint32_t picture) const
{
    for (const GLenum capability : {GL_BLEND, GL_CULL_FACE, GL_DEPTH_TEST, GL_SCISSOR_TEST})
        glDisable(capability);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glUseProgram(m_program);
    glBindVertexArray(m_vertices);
    const GLuint textures[] = {picture, m_texture}, samplers[] = {0, 0};
    glBindTextures(0, 2, textures);
    glBindSamplers(0, 2, samplers);
    glDrawArrays(GL_TRIANGLES, 0, 3);
}

}  // namespace direct3d
