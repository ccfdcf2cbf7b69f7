/*
 * Fills immediate-mode batches value by value and checks what is drawn, counted or refused. A
 * batch is begun or created, receives positions, colours and texture coordinates, and is ended;
 * the render state set before it was begun stays with it until it is rendered. Temporary batches
 * are gone after VQ_IMMEDIATE_newFrame, while persistent ones last until they are deleted and can
 * be opened again with a switch. The fixture's pools are small enough to work out by hand when
 * they are full, at 16 bytes for a point with a position and a colour.
 */
#include "tests/support/render_test.h"

#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "render/state/devicestate.h"

namespace {

class ImmediateTest : public RenderTest
{
protected:
    ImmediateTest()
    {
        // The first pool is for ordinary batches and the second for debug ones. RoomRunsOut
        // depends on these exact sizes, and PrioritiesDecideTheOrder needs seven ordinary handles
        // at once.
        VQ_IMMEDIATE_open({.handles = 8, .temporaryBytes = 2 * 1200, .persistentBytes = 260},
                          {.handles = 4, .temporaryBytes = 2 * 400, .persistentBytes = 0}, 4);
        VQ_RENDER_beginFrame();
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_RS_reset();
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1.5f, 0, 1, 100, false);
        // The target is already cleared. A camera that cleared it again when bound would wipe what
        // earlier render calls of a test have drawn.
        m_camera->flags &= ~(VQ_CAMERA_CLEAR_COLOUR | VQ_CAMERA_CLEAR_DEPTH);
    }
    ~ImmediateTest() override
    {
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
        VQ_IMMEDIATE_close();
    }

    /// A rectangle in pixels, with the whole texture on it.
    static void AddRectangle(float left, float top, float right, float bottom, D3DCOLOR colour)
    {
        // The strip's corners come as top left, top right, bottom left, bottom right.
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_STRIP, true, 4, 1, nullptr, 0, 0, nullptr, false);
        for (int corner = 0; corner < 4; ++corner) {
            const float u = corner % 2, v = corner / 2;
            VQ_IMMEDIATE_uv(0, u, v);
            // Pixels become the range -1 to 1 with y pointing up: x = 0 gives -1, x = WIDTH gives
            // 1, and y = 0 gives 1.
            VQ_IMMEDIATE_positionXY((u ? right : left) / WIDTH * 2 - 1, 1 - (v ? bottom : top) / HEIGHT * 2);
            VQ_IMMEDIATE_colourPacked(colour);
        }
        VQ_IMMEDIATE_end();
    }

    /// A triangle in the world that covers the left half of what the camera sees: the world's right.
    static void AddWall(float distance, D3DCOLOR colour, int32_t priority)
    {
        VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, 3, 0, nullptr, priority, 0, nullptr, false);
        for (const VEC3& corner : {VEC3{0, 900, distance}, VEC3{900, 0, distance}, VEC3{0, -900, distance}}) {
            VQ_IMMEDIATE_position(corner.x, corner.y, corner.z);
            VQ_IMMEDIATE_colourPacked(colour);
        }
        VQ_IMMEDIATE_end();
    }

    // Returns null when the batch is refused. The points are written even then, which must do no
    // harm, but only a batch that was begun may be ended.
    static VQ_IMMEDIATE_BATCH* AddPoints(uint32_t count, int32_t priority, bool debug = false)
    {
        VQ_IMMEDIATE_BATCH* batch = VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_POINT_LIST, false, count, 0, nullptr,
                                                                priority, 0, nullptr, debug);
        WritePoints(count);
        if (batch)
            VQ_IMMEDIATE_end();
        return batch;
    }

    // Works like AddPoints, but the caller has to delete the batch.
    static VQ_IMMEDIATE_BATCH* AddPersistent(uint32_t count)
    {
        VQ_IMMEDIATE_BATCH* batch =
            VQ_IMMEDIATE_createPersistent(VQ_IMMEDIATE_POINT_LIST, false, count, 0, nullptr, 0, false, 0);
        WritePoints(count);
        if (batch)
            VQ_IMMEDIATE_end();
        return batch;
    }

    // All points fall on the same place in front of the camera, so any number of them colours one
    // pixel.
    static void WritePoints(uint32_t count)
    {
        for (uint32_t i = 0; i < count; ++i) {
            VQ_IMMEDIATE_position(0, 0, 5);
            VQ_IMMEDIATE_colour(1, 1, 1, 1);
        }
    }

    // PrioritiesDecideTheOrder gives a batch the id 8 to keep it out of this context.
    const VQ_CONTEXT m_context{.id = 7};
    VQ_Camera* m_camera;
};

}  // namespace

TEST_F(ImmediateTest, ARectangleFillsExactlyItsPixels)
{
    AddRectangle(0, 0, 4, 4, RED);
    // Rectangles in opposite corners show a shift of half a pixel in either direction, since one
    // of them would lose or gain a row or column.
    AddRectangle(WIDTH - 3, HEIGHT - 2, WIDTH, HEIGHT, GREEN);
    VQ_IMMEDIATE_render(&m_context, nullptr, true, false);
    const std::vector<uint32_t> pixels = ReadFrame();
    for (int y = 0; y < HEIGHT; ++y) {
        for (int x = 0; x < WIDTH; ++x) {
            const uint32_t wanted = x < 4 && y < 4 ? RED : x >= WIDTH - 3 && y >= HEIGHT - 2 ? GREEN : BLACK;
            // Stops at the first wrong pixel instead of reporting every one of them.
            ASSERT_EQ(pixels[y * WIDTH + x], wanted) << x << ", " << y;
        }
    }
}

TEST_F(ImmediateTest, TexturedAndBlendedOnTheScreen)
{
    VQ_Texture* texture = LoadTexture("two", 2, 1, {0x80FF0000, 0xFF00FF00});
    AddRectangle(0, 0, WIDTH, HEIGHT, BLUE);
    VQ_RS_setTexture(0, texture);
    // Point sampling keeps each half of the screen in the colour of one texel, up to the middle.
    VQ_RS_setTexMagFilter(0, VQ_MAG_POINT);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_MODULATE);
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    AddRectangle(0, 0, WIDTH, HEIGHT, WHITE);
    // The state is reset before anything is rendered, so the second rectangle must have kept its
    // texture and blending from the time it was begun.
    VQ_RS_reset();
    VQ_IMMEDIATE_render(&m_context, nullptr, true, false);
    const std::vector<uint32_t> pixels = ReadFrame();
    // An alpha of 0x80 takes 128 / 255 of the red and leaves 127 / 255 of the blue, which gives
    // 0x80 and 0x7F. The mask drops the target's alpha.
    EXPECT_EQ(pixels[5] & 0xFFFFFF, 0x80007Fu) << "half red on blue";
    EXPECT_EQ(pixels[WIDTH - 5] & 0xFFFFFF, 0x00FF00u);
    VQ_DB_deleteTexture(texture);
}

TEST_F(ImmediateTest, WhatIsBehindStaysHidden)
{
    AddWall(10, RED, 0);
    AddWall(20, GREEN, 1);
    // Applies only to the wall begun after it; the red and green ones keep their depth test.
    VQ_RS_zTestOff();
    AddWall(30, BLUE, 100);
    VQ_IMMEDIATE_sort(&m_context, m_camera);
    // The upper bound is not included, so blue at 100 waits. Green is drawn after red but lies
    // farther away, so the depth test rejects it.
    VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, 100);
    EXPECT_EQ(ReadFrame()[WIDTH * HEIGHT / 2 + 5], RED);
    EXPECT_EQ(ReadFrame()[WIDTH * HEIGHT / 2 + WIDTH - 5], BLACK) << "the world's left";
    VQ_IMMEDIATE_renderSorted(100, VQ_MATERIAL_PRIORITY_DRAWLAST);
    // Blue is the farthest wall, but it is drawn last and without a depth test.
    EXPECT_EQ(ReadFrame()[WIDTH * HEIGHT / 2 + 5], BLUE);
    VQ_IMMEDIATE_checkRendered();
}

TEST_F(ImmediateTest, PrioritiesDecideTheOrder)
{
    // Each batch has its own number of points, so the counts that ListDrawn returns tell which
    // batches were drawn and in what order.
    AddPoints(1, 5);
    AddPoints(2, -3);
    AddPoints(3, 5, true);
    AddPoints(4, 5);
    AddPoints(5, 200);
    // The next three do not belong in the sorted list: one has another context, one another
    // camera, and the rectangle lies on the screen and not in the world.
    AddPoints(6, 0)->contextId = 8;
    VQ_Camera other;
    AddPoints(7, 5)->camera = &other;
    AddRectangle(0, 0, 1, 1, RED);
    VQ_IMMEDIATE_sort(&m_context, m_camera);
    EXPECT_EQ(ListDrawn([] { VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, 5); }), (COUNTS{2}));
    // Takes in 5 but not 100, so the batch at 200 is left over and the check below asserts.
    EXPECT_EQ(ListDrawn([] { VQ_IMMEDIATE_renderSorted(5, 100); }), (COUNTS{3, 4, 1})) << "of equals the newest first";
    expectAssert("[VQ] Failed to parse/render all immediate mode batches!");
    VQ_IMMEDIATE_checkRendered();
    EXPECT_EQ(ListDrawn([] { VQ_IMMEDIATE_renderSorted(201, 300); }), COUNTS{}) << "what was passed over is dropped";
    VQ_IMMEDIATE_checkRendered();

    // Without a context the batch of context 8 is drawn too. Batches come in the order they were
    // added, with the debug one last; the other camera's batch and the rectangle stay out.
    EXPECT_EQ(ListDrawn([&] { VQ_IMMEDIATE_render(nullptr, m_camera, false, true); }), (COUNTS{1, 2, 4, 5, 6, 3}));
    VQ_IMMEDIATE_newFrame();
    EXPECT_EQ(ListDrawn([&] { VQ_IMMEDIATE_render(nullptr, m_camera, true, true); }), COUNTS{});
}

TEST_F(ImmediateTest, VertexCountsThatMakeWholePrimitives)
{
    // A list divides and a strip subtracts: 3 vertices make 3 / 2 = 1 line, 5 make 5 / 3 = 1
    // triangle, and a strip of 4 makes 4 - 2 = 2. A strip of one vertex must give 0 and not wrap
    // round below zero.
    const struct { uint32_t kind, reserved, written, primitives; } cases[] = {
        {VQ_IMMEDIATE_POINT_LIST,     1, 1, 1},
        {VQ_IMMEDIATE_LINE_LIST,      4, 3, 1},
        {VQ_IMMEDIATE_LINE_STRIP,     4, 4, 3},
        {VQ_IMMEDIATE_TRIANGLE_LIST,  6, 5, 1},
        {VQ_IMMEDIATE_TRIANGLE_STRIP, 6, 4, 2},
        {VQ_IMMEDIATE_TRIANGLE_STRIP, 6, 1, 0},
    };
    for (const auto& [kind, reserved, written, primitives] : cases) {
        VQ_IMMEDIATE_newFrame();
        auto* batch = VQ_IMMEDIATE_beginTemporary(kind, false, reserved, 0, nullptr, 0, 0, nullptr, false);
        ASSERT_TRUE(batch);
        WritePoints(written);
        VQ_IMMEDIATE_end();
        EXPECT_EQ(batch->primitives, primitives) << kind;
    }
    const struct { uint32_t kind, count; } refused[] = {{1, 3}, {2, 1}, {3, 4}, {4, 2}, {5, 6}};
    expectAssert("The num of vertices is invalid for the specified primitive type", std::size(refused));
    // A refused batch is not open, so nothing is written and VQ_IMMEDIATE_end is not called.
    for (const auto& [kind, count] : refused)
        EXPECT_FALSE(VQ_IMMEDIATE_beginTemporary(kind, false, count, 0, nullptr, 0, 0, nullptr, false)) << kind;
}

/// Writes for which there is no room reach neither the neighbours nor other elements.
TEST_F(ImmediateTest, WritesOutsideABatchAreDropped)
{
    VQ_IMMEDIATE_BATCH* neighbour = AddPersistent(2);
    VQ_IMMEDIATE_deletePersistent(neighbour);
    VQ_IMMEDIATE_BATCH* batch = AddPersistent(1);
    neighbour = AddPersistent(1);
    VQ_IMMEDIATE_beginSwitch(batch, false);
    // There is room for one point, so the second and third are dropped. The batch has no texture
    // coordinates at all, so both uv writes must go nowhere.
    WritePoints(3);
    VQ_IMMEDIATE_uv(0, 9, 9);
    VQ_IMMEDIATE_uv(4, 9, 9);
    // The overrun is reported when the batch is closed, not at each write.
    expectAssert("Immediate mode error: added more vertices than allowed for this qvn batch");
    VQ_IMMEDIATE_endSwitch();
    EXPECT_EQ(batch->primitives, 1u);
    // No batch is open here, so this position must not land in the last one.
    VQ_IMMEDIATE_position(9, 9, 9);

    // The neighbour still has what was written into it: a white point.
    VQ_IMMEDIATE_setNumPrimitivesToRender(batch, 0);
    // The batch itself is set to draw nothing, so the one white pixel is the neighbour's.
    VQ_IMMEDIATE_render(nullptr, m_camera, false, true);
    EXPECT_EQ(std::ranges::count(ReadFrame(), WHITE), 1);
    VQ_IMMEDIATE_deletePersistent(batch);
    VQ_IMMEDIATE_deletePersistent(neighbour);
}

/// A colour that runs ahead of the positions uses up the batch's room before them.
TEST_F(ImmediateTest, WholeVerticesAfterSingleValues)
{
    const VQ_IMMEDIATE_VERTEX green = {{0, 0, 5}, GREEN, 0, 0};
    const auto create = [](uint32_t count) {
        return VQ_IMMEDIATE_createPersistent(VQ_IMMEDIATE_POINT_LIST, false, count, 1, nullptr, 0, false, 0);
    };
    VQ_IMMEDIATE_BATCH* batch = create(1);
    VQ_IMMEDIATE_end();
    VQ_IMMEDIATE_BATCH* neighbour = create(2);
    VQ_IMMEDIATE_vertices(green, green);
    VQ_IMMEDIATE_end();

    VQ_IMMEDIATE_beginSwitch(batch, false);
    VQ_IMMEDIATE_colourPacked(GREEN);
    // The single colour took place 0, the only one, so this vertex would need a colour at place 1
    // and is dropped. The red after it has no room either.
    VQ_IMMEDIATE_vertices(green);
    VQ_IMMEDIATE_colourPacked(RED);
    expectAssert("Immediate mode error: added more vertices than allowed for this qvn batch");
    VQ_IMMEDIATE_endSwitch();
    VQ_IMMEDIATE_render(nullptr, m_camera, false, true);
    // Both points of the neighbour lie on one pixel, which stays green only if nothing spilled
    // over.
    EXPECT_EQ(std::ranges::count(ReadFrame(), GREEN), 1);
    VQ_IMMEDIATE_deletePersistent(batch);
    VQ_IMMEDIATE_deletePersistent(neighbour);
}

TEST_F(ImmediateTest, PersistentBatchesAreFilledAgain)
{
    VQ_IMMEDIATE_BATCH* batch =
        VQ_IMMEDIATE_createPersistent(VQ_IMMEDIATE_TRIANGLE_STRIP, false, 6, 0, nullptr, 0, false, 0);
    WritePoints(3);
    VQ_IMMEDIATE_end();
    // The strip starts with 3 vertices. Appending 2 makes 5 and so 3 triangles, and 1 more makes 6
    // and 4. Without append it starts again from nothing: 4 vertices make 2 triangles, and 2 make
    // none.
    const struct { bool append; uint32_t written, primitives; } cases[] = {
        {true, 2, 3}, {true, 1, 4}, {false, 4, 2}, {false, 2, 0}};
    for (const auto& [append, written, primitives] : cases) {
        VQ_IMMEDIATE_beginSwitch(batch, append);
        WritePoints(written);
        VQ_IMMEDIATE_endSwitch();
        EXPECT_EQ(batch->primitives, primitives) << append << " " << written;
    }
    VQ_IMMEDIATE_newFrame();
    VQ_IMMEDIATE_deletePersistent(batch);
}

TEST_F(ImmediateTest, RoomRunsOut)
{
    // The buffer has 260 bytes. The two batches take 128 and 96, and three more points would end
    // at 272.
    VQ_IMMEDIATE_BATCH *first = AddPersistent(8), *second = AddPersistent(6);
    EXPECT_FALSE(AddPersistent(3)) << "it would end beyond the buffer";
    VQ_IMMEDIATE_deletePersistent(first);
    // Seven points need 112 bytes and fit into the 128 that were freed at the start.
    first = AddPersistent(7);
    ASSERT_TRUE(first);
    EXPECT_EQ(first->offset, 0u) << "the gap is used";
    VQ_IMMEDIATE_deletePersistent(first);
    VQ_IMMEDIATE_deletePersistent(second);

    // Half of the debug pool's temporary bytes are 400, and 24 points use 384. One more would end
    // at exactly 400, which is already refused.
    EXPECT_TRUE(AddPoints(24, 0, true));
    EXPECT_FALSE(AddPoints(1, 0, true)) << "the last byte stays free";
    // The debug batch above took none of the eight ordinary handles.
    for (int i = 0; i < 8; ++i)
        EXPECT_TRUE(AddPoints(1, 0));
    EXPECT_FALSE(AddPoints(1, 0));
    EXPECT_FALSE(AddPoints(1, 0));
    const std::string lines = log();
    const std::string warning = "[VQ] WARNING: Ran out of Temporary QVN Handles!\n";
    EXPECT_EQ(lines.find(warning), lines.rfind(warning)) << "said once";
    EXPECT_THAT(lines, testing::HasSubstr(warning));
}
