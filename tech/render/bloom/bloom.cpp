/*
 * Adds a blurred, tinted copy of the frame to the frame, or subtracts it. VQ_FSBLOOM_render
 * shrinks the back buffer through three targets, blurring along one axis at a time, and blends the
 * last one over the frame. Targets and shader are made on the first render that needs them and
 * live until VQ_FSBLOOM_close. The settings share one static state with them, but may be changed
 * at any time and outlast a close.
 */
#include "render/bloom/bloom.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/shaders/shaders.h"
#include "render/state/devicestate.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

namespace {

/// The frame gets smaller from one to the next.
constexpr struct { const char* name; int16_t width, height; } STAGES[] = {
    {"BloomStage0", VQ_SURFACE_HALF_SCREEN,    VQ_SURFACE_HALF_SCREEN},
    {"BloomStage1", VQ_SURFACE_QUARTER_SCREEN, VQ_SURFACE_HALF_SCREEN},
    {"BloomStage2", VQ_SURFACE_QUARTER_SCREEN, VQ_SURFACE_QUARTER_SCREEN},
};

// The colour holds magnitudes; their common sign is kept in isSubtracted. The stages and the
// shader are valid only while isOpen is set.
struct BLOOM_STATE {
    bool isEnabled, isOpen, isSubtracted;
    float colour[3];
    VQ_Texture* stages[std::size(STAGES)];
    VQ_PShader blurShader;
};
constinit BLOOM_STATE s_bloom{};

// The weights of the taps are about 1/6, 1/3, 1/3 and 1/6. They sum to 0.998, so an even area
// keeps its brightness almost exactly.
constexpr char BLUR_PROGRAM[] = R"(
ps_1_1
def c0, 0.166, 0.166, 0.166, 0.0
def c1, 0.333, 0.333, 0.333, 0.0
tex t0
tex t1
tex t2
tex t3
mul r0, t0, c0
mad r0, t1, c1, r0
mad r0, t2, c1, r0
mad r0, t3, c0, r0
)";

/// Fills the target with the source. Four taps lie around each pixel's place, two steps apart.
void shrink(VQ_Texture* source, VQ_Texture* target, float stepU, float stepV)
{
    // With a step of 1/640 on a source 640 texels wide, the taps lie 1 and 3 texels to either
    // side. With steps of zero all four coincide.
    constexpr float TAPS[] = {-3, -1, 1, 3};
    const auto width = static_cast<float>(target->width), height = static_cast<float>(target->height);
    VQ_FOUR_TAP_VERTEX corners[4];
    for (int i = 0; i < 4; ++i) {
        // The corners run top left, top right, bottom left, bottom right.
        const auto right = static_cast<float>(i % 2), bottom = static_cast<float>(i / 2);
        corners[i] = {.x = right * width, .y = bottom * height, .z = 1, .rhw = 1};
        for (int tap = 0; tap < 4; ++tap) {
            // Pixel centres lie on whole numbers, those of texels half a texel further.
            corners[i].uv[tap][0] = right + 0.5f / width + TAPS[tap] * stepU;
            corners[i].uv[tap][1] = bottom + 0.5f / height + TAPS[tap] * stepV;
        }
    }
    VQ_RENDER_drawFourTaps(target->surface, source, corners);
}

void blurFrame()
{
    // The first step only copies at half size. Each blur then runs along the axis that it halves:
    // across into the narrow stage, down into the quarter one.
    const auto& [half, narrow, quarter] = s_bloom.stages;
    _D3D_VQ_RENDER_setTexBlend(0, VQ_TEX_BLEND_REPLACE);
    shrink(g_frame.backBuffer, half, 0, 0);
    _D3D_VQ_RENDER_setPixelShader(&s_bloom.blurShader);
    shrink(half, narrow, 1 / static_cast<float>(half->width), 0);
    shrink(narrow, quarter, 0, 1 / static_cast<float>(narrow->height));
    // Must be off before addToFrame, because Direct3D ignores the texture blend settings while a
    // pixel shader is set.
    _D3D_VQ_RENDER_setPixelShader(nullptr);
}

// Red ends up highest and alpha stays 0: the channels 1, 0.5 and 0 give 0xFF8000. Values above 1
// count as 1.
D3DCOLOR packColour()
{
    D3DCOLOR colour = 0;
    for (const float channel : s_bloom.colour)
        colour = colour << 8 | static_cast<D3DCOLOR>(std::min(channel, 1.0f) * 255 + 0.5f);
    return colour;
}

void addToFrame(VQ_Texture* glow)
{
    constexpr D3DCOLOR WHITE = 0xFFFFFF;
    const D3DCOLOR colour = packColour();
    _D3D_VQ_RENDER_setRenderTarget(nullptr);
    _D3D_VQ_RENDER_setTexture(0, glow);
    // White would multiply by one, so the texture is then taken as it is.
    _D3D_VQ_RENDER_setTexBlend(0, colour == WHITE ? VQ_TEX_BLEND_REPLACE : VQ_TEX_BLEND_MODULATE);
    _D3D_VQ_RENDER_setBlendMode(s_bloom.isSubtracted ? VQ_BLEND_SUBTRACT : VQ_BLEND_ADD);
    VQ_RENDER_drawFrameQuad(colour);
}

}  // namespace

// One negative channel turns the whole effect to subtraction: -0.2, 0.1, 0 takes away 0.2 of red
// and 0.1 of green.
void VQ_FSBLOOM_setColour(float r, float g, float b)
{
    s_bloom.isSubtracted = r < 0 || g < 0 || b < 0;
    s_bloom.colour[0] = std::fabs(r);
    s_bloom.colour[1] = std::fabs(g);
    s_bloom.colour[2] = std::fabs(b);
}

void VQ_FSBLOOM_enable(bool on)
{
    s_bloom.isEnabled = on;
}

// Does nothing when already open, so VQ_FSBLOOM_render can call it each time.
void VQ_FSBLOOM_open()
{
    if (s_bloom.isOpen)
        return;
    for (size_t i = 0; i < std::size(STAGES); ++i)
        s_bloom.stages[i] = VQ_TEXTURE_createTarget(
            {.width = STAGES[i].width, .height = STAGES[i].height, .colourFormat = g_device.backBufferFormat},
            STAGES[i].name);
    s_bloom.blurShader.shader = VQ_SHADER_assemble(BLUR_PROGRAM, "[VQ] Cannot assemble bloom pixel shader\n");
    s_bloom.isOpen = true;
}

void VQ_FSBLOOM_render()
{
    if (!s_bloom.isEnabled || !g_device.bloomAllowed || !g_device.copyPass)
        return;
    VQ_FSBLOOM_open();
    _D3D_VQ_RENDER_resetState();
    _D3D_VQ_RENDER_zTestOff();
    _D3D_VQ_RENDER_zWriteOff();
    blurFrame();
    addToFrame(s_bloom.stages[2]);
    _D3D_VQ_RENDER_resetState();
}

// Clearing isOpen makes the next render create everything anew.
void VQ_FSBLOOM_close()
{
    if (!s_bloom.isOpen)
        return;
    for (VQ_Texture* stage : s_bloom.stages)
        VQ_TEXTURE_deleteTarget(stage);
    if (s_bloom.blurShader.shader)
        s_bloom.blurShader.shader->Release();
    s_bloom.isOpen = false;
}
