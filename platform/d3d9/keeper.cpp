/*
 * Copies a picture by drawing one triangle over it: the pixel program fetches the colour that is
 * already there and writes it to a second attachment. Two copies, each with its own framebuffer,
 * take turns, so the result of one call outlives the next. Keep leaves its framebuffer, viewport,
 * masks and program set, so the caller has to set its own again.
 */
#include "keeper.h"
#include "programs.h"
#include <epoxy/gl.h>

namespace direct3d {

static constexpr char VERTICES[] = R"(#version 450 core
void main()
{
    gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0.0, 1.0);
}
)";
static constexpr char PIXELS[] = R"(#version 450 core
#extension GL_EXT_shader_framebuffer_fetch : require
layout(location = 0) inout vec4 picture;
layout(location = 1) out vec4 copy;
void main()
{
    copy = picture;
}
)";

KEEPER::KEEPER()
{
    m_program = makeProgram(VERTICES, PIXELS);
    glCreateVertexArrays(1, &m_vertices);
    for (COPY& copy : m_copies)
        glCreateFramebuffers(1, &copy.framebuffer);

    constexpr int SIDE = 8;
    GLuint sample;
    glCreateTextures(GL_TEXTURE_2D, 1, &sample);
    glTextureStorage2D(sample, 1, GL_RGBA8, SIDE, SIDE);
    Keep(sample, SIDE, SIDE);
    glDeleteTextures(1, &sample);
}

KEEPER::~KEEPER()
{
    for (const COPY& copy : m_copies) {
        glDeleteFramebuffers(1, &copy.framebuffer);
        glDeleteTextures(1, &copy.texture);
    }
    glDeleteVertexArrays(1, &m_vertices);
    glDeleteProgram(m_program);
}

void KEEPER::Resize(COPY& copy, int width, int height)
{
    // Storage from glTextureStorage2D cannot change its size, so another size needs a new texture,
    // attached anew. At first the texture is 0, which glDeleteTextures ignores.
    if (copy.width == width && copy.height == height)
        return;
    constexpr GLenum TARGETS[] = {GL_COLOR_ATTACHMENT0, GL_COLOR_ATTACHMENT1};
    glDeleteTextures(1, &copy.texture);
    glCreateTextures(GL_TEXTURE_2D, 1, &copy.texture);
    glTextureStorage2D(copy.texture, 1, GL_RGBA8, width, height);
    glNamedFramebufferTexture(copy.framebuffer, GL_COLOR_ATTACHMENT1, copy.texture, 0);
    glNamedFramebufferDrawBuffers(copy.framebuffer, 2, TARGETS);
    copy.width = width;
    copy.height = height;
}

uint32_t KEEPER::Keep(uint32_t picture, int width, int height)
{
    COPY& copy = m_copies[m_next];
    m_next = 1 - m_next;
    Resize(copy, width, height);
    glNamedFramebufferTexture(copy.framebuffer, GL_COLOR_ATTACHMENT0, picture, 0);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, copy.framebuffer);
    glViewport(0, 0, width, height);
    // The depth test may stay on: without a depth attachment it passes every pixel.
    for (const GLenum capability : {GL_BLEND, GL_CULL_FACE, GL_SCISSOR_TEST})
        glDisable(capability);
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    // Has to follow glColorMask, which sets the masks of all attachments. The picture is then only
    // read, and the copy alone is written.
    glColorMaski(0, GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glUseProgram(m_program);
    glBindVertexArray(m_vertices);
    glDrawArrays(GL_TRIANGLES, 0, 3);
    return copy.texture;
}

}  // namespace direct3d
