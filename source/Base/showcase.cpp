#include "Base/showcase.h"

#include "base/maths/maths.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/text.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"
#include "render/state/devicestate.h"
#include "render/textures/textures.h"

namespace {

struct SHOWCASE {
    uint32_t context;
    VQ_Camera* camera;
    VQ_Texture *tiles, *crate;
};
constinit SHOWCASE s_showcase{};

void drawWorld(VQ_CONTEXT* context)
{
    VQ_Camera* camera = s_showcase.camera;
    VQ_CAMERA_update(camera);
    _D3D_VQ_RENDER_beginScene();
    VQ_CONTEXT_clear();
    VQ_IMMEDIATE_sort(context, camera);
    VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, VQ_MATERIAL_PRIORITY_DRAWLAST);
    VQ_IMMEDIATE_checkRendered();
    VQ_IMMEDIATE_render(context, nullptr, true, false);
    _D3D_VQ_RENDER_endScene();
}

void walkAround()
{
    constexpr float SPEED = 0.4f, DISTANCE = 6, HEIGHT = 2.5f;
    const VQ_CLOCK& clock = VQ_getClock(VQ_TIMER_TYPE_RUNNING);
    float sine, cosine;
    MATH_sinCos((static_cast<float>(clock.seconds % 1000) + clock.fraction) * SPEED, &sine, &cosine);
    const VEC3 position = {-sine * DISTANCE, HEIGHT, -cosine * DISTANCE};
    VEC3 forward = VEC3{0, 0.5f, 0} - position;
    VEC3_normalise(&forward, &forward);
    const VEC3 right = {cosine, 0, -sine}, up = cross(forward, right);
    s_showcase.camera->matrix = {{{right.x, right.y, right.z, 0},
                                  {up.x, up.y, up.z, 0},
                                  {forward.x, forward.y, forward.z, 0},
                                  {position.x, position.y, position.z, 1}}};
}

struct CORNER { float u, v; };
constexpr CORNER SQUARE[] = {{0, 0}, {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}};

void addSquare(const VEC3& corner, const VEC3& across, const VEC3& down, float repeats, D3DCOLOR colour)
{
    for (const auto& [u, v] : SQUARE) {
        const VEC3 place = corner + across * u + down * v;
        VQ_IMMEDIATE_position(place.x, place.y, place.z);
        VQ_IMMEDIATE_colourPacked(colour);
        VQ_IMMEDIATE_uv(0, u * repeats, v * repeats);
    }
}

bool beginSquares(uint32_t count, VQ_Texture* texture, uint32_t blendMode, int32_t priority)
{
    VQ_RS_reset();
    VQ_RS_setTexture(0, texture);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_MODULATE);
    VQ_RS_setBlendMode(blendMode);
    VQ_RS_setZWrite(blendMode == VQ_BLEND_OFF);
    return VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, count * 6, 1, nullptr, priority, 0, nullptr,
                                       false);
}

void addFloor()
{
    if (!beginSquares(1, s_showcase.tiles, VQ_BLEND_OFF, 0))
        return;
    addSquare({-6, 0, 6}, {12, 0, 0}, {0, 0, -12}, 6, 0xFFFFFFFF);
    VQ_IMMEDIATE_end();
}

void addCrate(const VEC3& corner, float side, D3DCOLOR colour, uint32_t blendMode, int32_t priority)
{
    if (!beginSquares(6, s_showcase.crate, blendMode, priority))
        return;
    const VEC3 x = {side, 0, 0}, y = {0, side, 0}, z = {0, 0, side}, far = corner + x + y + z;
    addSquare(corner + y, x, -y, 1, colour);
    addSquare(corner + y + z, -z, -y, 1, colour);
    addSquare(corner + z, x, -z, 1, colour);
    addSquare(far, -x, -y, 1, colour);
    addSquare(far - z, z, -y, 1, colour);
    addSquare(far, -x, -z, 1, colour);
    VQ_IMMEDIATE_end();
}

}  // namespace

void SHOWCASE_open()
{
    constexpr float FIELD_OF_VIEW = 1.1f, NEAR = 0.1f, FAR = 50;
    s_showcase = {.context = VQ_CONTEXT_create("World"),
                  .camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), FIELD_OF_VIEW, 0, NEAR, FAR, false),
                  .tiles = VQ_DB_getTexture("$(GLOBAL)/showcase/tiles"),
                  .crate = VQ_DB_getTexture("$(GLOBAL)/showcase/crate")};
    VQ_CONTEXT_select(s_showcase.context);
    VQ_CONTEXT_setPreprocessFunc([](VQ_CONTEXT*) { VQ_TEXT_render(); });
    VQ_CONTEXT_setRenderFunc(drawWorld);
    VQ_CONTEXT_setClearTarget(1);
    VQ_CONTEXT_setClearDepth(1);
    VQ_CONTEXT_setClearColour(0.35f, 0.45f, 0.6f, 1);
}

void SHOWCASE_update()
{
    walkAround();
    addFloor();
    addCrate({-1.5f, 0, -0.5f}, 1.4f, 0xFFFFFFFF, VQ_BLEND_OFF, 0);
    addCrate({0.2f, 0, -0.2f}, 1, 0x9080C0FF, VQ_BLEND_ALPHA, 1);
}

void SHOWCASE_close()
{
    VQ_DB_deleteTexture(s_showcase.crate);
    VQ_DB_deleteTexture(s_showcase.tiles);
    VQ_CAMERA_destroy(s_showcase.camera);
    vqResources.cameras.freeResource(s_showcase.camera);
}
