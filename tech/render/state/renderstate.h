/// The requested render state. Whoever prepares drawing calls VQ_RS_reset and the setters it needs, then begins and
/// ends an immediate batch, which keeps a copy of `vq.rs`. No setter talks to the device: while a context draws, the
/// record mirrors the device (devicestate.h), and nothing may call a setter.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "base/maths/maths.h"

struct VQ_PShader;
struct VQ_SURFACE;
struct VQ_Texture;
struct VQ_Viewport;

constexpr uint32_t VQ_RS_NUM_TEX_STAGES = 4;

enum VQ_CULL : uint32_t { VQ_CULL_NONE, VQ_CULL_CCW, VQ_CULL_CW };
/// How pixels join the picture. Others, of material files: 9, 12, 13 and 15.
enum VQ_BLEND : uint32_t {
    VQ_BLEND_OFF = 0,
    VQ_BLEND_MULTIPLY = 1,
    VQ_BLEND_ADD = 6,
    VQ_BLEND_SUBTRACT = 7,
    VQ_BLEND_ALPHA = 8,
    VQ_BLEND_MULTIPLYADD = 10,
    VQ_BLEND_SATURATION = 11,  ///< Adds colour x alpha.
    VQ_BLEND_ADD_MASKED = 14,  ///< Adds colour x the picture's alpha.
    VQ_BLEND_SUB_MASKED = 16,  ///< Takes as much away.
};
/// How a stage's texture joins the stage before it. More in the table of stages.cpp.
enum VQ_TEX_BLEND : int32_t {
    VQ_TEX_BLEND_OFF = -1,
    VQ_TEX_BLEND_REPLACE = 0,
    VQ_TEX_BLEND_MODULATE = 1,
    VQ_TEX_BLEND_KEEP_ALPHA = 7,  ///< That of the vertices.
};
enum VQ_ADDRESS : uint32_t { VQ_ADDRESS_WRAP, VQ_ADDRESS_CLAMP, VQ_ADDRESS_MIRROR, VQ_ADDRESS_BORDER };
enum VQ_MIN_FILTER : uint32_t { VQ_MIN_POINT, VQ_MIN_POINT_MIPS, VQ_MIN_LINEAR_MIPS, VQ_MIN_ANISOTROPIC };
enum VQ_MAG_FILTER : uint32_t { VQ_MAG_POINT, VQ_MAG_LINEAR };
enum VQ_RS_TEX_UVGEN : uint32_t {
    VQ_RS_TEX_UVGEN_NONE = 0,  ///< A uv set of the vertices.
    VQ_RS_TEX_UVGEN_SPHERE_MAP = 1,
    VQ_RS_TEX_UVGEN_REFLECTION = 2,
    VQ_RS_TEX_UVGEN_WORLD_NORMAL = 3,
    VQ_RS_TEX_UVGEN_SCREEN_POSITION = 4,
    VQ_RS_TEX_UVGEN_WORLD_SPHERE_MAP = 6,
};
/// The device layer alone sets those for the colour channels and the wireframe.
enum VQ_RS_FLAG : uint32_t {
    VQ_RS_ZTEST = 1,
    VQ_RS_ZWRITE = 2,
    VQ_RS_ALPHATEST = 4,
    VQ_RS_WRITE_RED = 8,
    VQ_RS_WRITE_GREEN = 0x10,
    VQ_RS_WRITE_BLUE = 0x20,
    VQ_RS_WRITE_ALPHA = 0x40,
    VQ_RS_FOG = 0x80,
    VQ_RS_LIGHTING = 0x100,
    VQ_RS_WIREFRAME = 0x200,
};

struct VQ_RS_TEXSTAGE {
    VQ_Texture* texture;
    uint32_t uvGen;
    const uint32_t* uvGenParameter;  ///< Commands of a texture-coordinate modifier, or null.
    uint8_t uvChannel;
    uint32_t addressU, addressV;
    uint32_t minFilter, magFilter;
    int32_t blend;
    DWORD transformFlags, resultArg;
};

struct VQ_RENDER_STATE {
    VQ_PShader* pixelShader;  ///< Null: the fixed-function pipeline.
    uint32_t cullMode;
    uint32_t blendMode;
    VQ_Viewport* viewport;     ///< Null: the whole target.
    VQ_SURFACE* renderTarget;  ///< Null: the frame.
    VQ_RS_TEXSTAGE tex[VQ_RS_NUM_TEX_STAGES];
    uint32_t timer;  ///< The clock that moves textures: VQ_TIMER_TYPE.
    uint8_t alphaRef;
    uint32_t flags;  ///< VQ_RS_FLAG
};

bool VQ_RS_isBlendMode(uint32_t mode, bool hasFog);  ///< Whether it can be drawn.
void VQ_RS_reset();
void VQ_RS_setPixelShader(VQ_PShader* shader);
void VQ_RS_setCullMode(uint32_t mode);
void VQ_RS_setBlendMode(uint32_t mode);
void VQ_RS_setViewport(VQ_Viewport* viewport);
void VQ_RS_setRenderTarget(VQ_SURFACE* surface);
void VQ_RS_setTimer(uint32_t clock);
void VQ_RS_setAlphaRef(uint8_t reference);
void VQ_RS_zTestOn();
void VQ_RS_zTestOff();
void VQ_RS_setZTest(uint32_t on);
void VQ_RS_zWriteOn();
void VQ_RS_zWriteOff();
void VQ_RS_setZWrite(uint32_t on);
void VQ_RS_alphaTestOn();
void VQ_RS_alphaTestOff();
void VQ_RS_fogOn();
void VQ_RS_setFog(uint32_t on);
void VQ_RS_lightingOn();
void VQ_RS_lightingOff();

void VQ_RS_setTexture(uint8_t stage, VQ_Texture* texture);  ///< Of an animation, the frame current at the call.
void VQ_RS_setTexUVGen(uint8_t stage, uint32_t mode, const uint32_t* parameter);
void VQ_RS_setTexUVChannel(uint8_t stage, uint8_t channel);
void VQ_RS_setTexAddressU(uint8_t stage, uint32_t mode);
void VQ_RS_setTexAddressV(uint8_t stage, uint32_t mode);
void VQ_RS_setTexMinFilter(uint8_t stage, uint32_t mode);
void VQ_RS_setTexMagFilter(uint8_t stage, uint32_t mode);
void VQ_RS_setTexBlend(uint8_t stage, int32_t mode);
void VQ_RS_setTexTransformFlags(uint8_t stage, uint32_t flags);
void VQ_RS_setTexResultArg(uint8_t stage, uint32_t argument);

/// The matrix must stay where it is until it is replaced.
void VQ_RS_setWorldMatrix(const MTX* matrix);
void VQ_RS_setViewMatrix(const MTX* matrix);
void VQ_RS_setProjectionMatrix(const MTX* matrix);

/// Channels from 0 to 1; others wrap around.
constexpr D3DCOLOR VQ_packColour(float r, float g, float b, float a)
{
    const auto pack = [](float channel) { return static_cast<int32_t>(channel * 255.0f) & 0xFFu; };
    return pack(a) << 24 | pack(r) << 16 | pack(g) << 8 | pack(b);
}

/// What unplaced geometry is drawn with. Usable before the library opens.
inline constexpr MTX VQ_IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
