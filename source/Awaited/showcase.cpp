/*
 * Draws a small room with a floor, a solid crate and a translucent one, and puts two texts over
 * it. SHOWCASE_open loads what is needed and adds a perspective camera to the world context and an
 * orthographic one to the interface context. It must run before SHOWCASE_update, which moves the
 * first camera round the room and submits the squares and texts anew at each call. SHOWCASE_close
 * gives back the cameras, font and textures held in the shared structure.
 */
#include "Awaited/showcase.h"

#include "Util/Render/gamecontext.h"
#include "base/maths/maths.h"
#include "render/cameras/cameras.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"
#include "render/textures/textures.h"
#include "text/fonts.h"
#include "text/language.h"
#include "text/text.h"

namespace {

struct SHOWCASE {
    VQ_Camera *camera, *textCamera;
    VQ_Texture *tiles, *crate;
    FONT* font;
};
constinit SHOWCASE s_showcase{};

/// Places are those on the screen, from the top left corner.
VQ_Camera* openTextCamera()
{
    constexpr float FIELD_OF_VIEW = 0.7853982f, NEAR = 0, FAR = 5000, HALF_WIDTH = 320, HALF_HEIGHT = 240;
    VQ_Camera* camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), FIELD_OF_VIEW, 0, NEAR, FAR, true);
    camera->mode |= VQ_CAMERA_ORTHO;
    // The half sizes put the camera over the middle of an area of 640 by 480, so texts are placed
    // in those units.
    camera->matrix = {{{-1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {HALF_WIDTH, HALF_HEIGHT, -1, 1}}};
    VQ_CAMERA_setOrthoSize(camera, HALF_WIDTH, HALF_HEIGHT);
    return camera;
}

void closeCamera(GAMECONTEXT context, VQ_Camera* camera)
{
    // The context must let go of the camera before its memory is freed, or it would keep a
    // dangling pointer.
    GAMECONTEXT_removeCamera(context, camera);
    VQ_CAMERA_destroy(camera);
    vqResources.cameras.freeResource(camera);
}

void showTexts()
{
    constexpr int32_t TITLE = 1, HELP = 2;
    // Clears the scale, box and wrapping that the help text sets below, so that they do not reach
    // the title at the next call.
    TEXT_resetState();
    TEXT_setFont(s_showcase.font);
    TEXT_setColour(1, 0.8f, 0.4f, 1);
    TEXT_print(20, 16, LANGUAGE_getString(TITLE));
    TEXT_setColour(1, 1, 1, 1);
    TEXT_setScale(0.7f);
    TEXT_setBoxMode(true);
    TEXT_setWrap(true);
    TEXT_setBox(0, 0, 300, 400);
    TEXT_print(20, 40, LANGUAGE_getString(HELP));
}

void walkAround()
{
    constexpr float SPEED = 0.4f, DISTANCE = 6, HEIGHT = 2.5f;
    const VQ_CLOCK& clock = VQ_getClock(VQ_TIMER_TYPE_RUNNING);
    float sine, cosine;
    // The remainder keeps the number small enough for a float to hold the fraction, and so the
    // movement smooth. At this speed one round takes about 16 seconds.
    MATH_sinCos((static_cast<float>(clock.seconds % 1000) + clock.fraction) * SPEED, &sine, &cosine);
    const VEC3 position = {-sine * DISTANCE, HEIGHT, -cosine * DISTANCE};
    VEC3 forward = VEC3{0, 0.5f, 0} - position;
    VEC3_normalise(&forward, &forward);
    // At angle 0 the camera stands at (0, 2.5, -6) and right is (1, 0, 0). Right has length 1 and
    // is perpendicular to forward at every angle, so their cross product needs no normalising.
    const VEC3 right = {cosine, 0, -sine}, up = cross(forward, right);
    s_showcase.camera->matrix = {{{right.x, right.y, right.z, 0},
                                  {up.x, up.y, up.z, 0},
                                  {forward.x, forward.y, forward.z, 0},
                                  {position.x, position.y, position.z, 1}}};
}

struct CORNER { float u, v; };
// Two triangles that share the diagonal from (1, 0) to (0, 1), both in the same turning direction.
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
    // Only solid squares write depth; a translucent one would otherwise hide what is drawn behind
    // it later.
    VQ_RS_setZWrite(blendMode == VQ_BLEND_OFF);
    // Six vertices a square, so the caller must add exactly `count` squares. After false it adds
    // none and does not call VQ_IMMEDIATE_end.
    return VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, count * 6, 1, nullptr, priority, 0, nullptr,
                                       false);
}

void addFloor()
{
    if (!beginSquares(1, s_showcase.tiles, VQ_BLEND_OFF, 0))
        return;
    // Twelve units a side with six repeats: each copy of the texture covers two units.
    addSquare({-6, 0, 6}, {12, 0, 0}, {0, 0, -12}, 6, 0xFFFFFFFF);
    VQ_IMMEDIATE_end();
}

void addCrate(const VEC3& corner, float side, D3DCOLOR colour, uint32_t blendMode, int32_t priority)
{
    if (!beginSquares(6, s_showcase.crate, blendMode, priority))
        return;
    // The first three squares meet at `corner`, the other three at `far`, the corner opposite.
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
    s_showcase = {.camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), FIELD_OF_VIEW, 0, NEAR, FAR, true),
                  .textCamera = openTextCamera(),
                  .tiles = VQ_DB_getTexture("$(GLOBAL)/showcase/tiles"),
                  .crate = VQ_DB_getTexture("$(GLOBAL)/showcase/crate"),
                  .font = FONT_get("UI\\FONTS\\impact")};
    LANGUAGE_loadDatabase("$(TEXT)/SHOWCASE_English.tdb", true);
    GAMECONTEXT_addCamera(GAMECONTEXT_WORLD, s_showcase.camera);
    GAMECONTEXT_addCamera(GAMECONTEXT_INTERFACE, s_showcase.textCamera);
}

void SHOWCASE_update(float)
{
    walkAround();
    addFloor();
    addCrate({-1.5f, 0, -0.5f}, 1.4f, 0xFFFFFFFF, VQ_BLEND_OFF, 0);
    // Alpha 0x90 lets about 44 percent of the background through. The higher priority sets it
    // apart from the solid squares, which have to be there before it is blended over them.
    addCrate({0.2f, 0, -0.2f}, 1, 0x9080C0FF, VQ_BLEND_ALPHA, 1);
    showTexts();
}

void SHOWCASE_close()
{
    closeCamera(GAMECONTEXT_INTERFACE, s_showcase.textCamera);
    closeCamera(GAMECONTEXT_WORLD, s_showcase.camera);
    FONT_release(s_showcase.font);
    VQ_DB_deleteTexture(s_showcase.crate);
    VQ_DB_deleteTexture(s_showcase.tiles);
}
