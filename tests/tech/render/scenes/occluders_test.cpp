/*
 * Checks that rectangles are found in a mesh, and that they hide what is behind them from a
 * camera. A crate or a wall is built, Find makes it the fixture's one batch and returns its
 * occluders, and these are added to the camera's hidden set. That set is then asked twice about
 * the same place, once with a sphere and once with the corners of a box. The camera has to be
 * updated after each move, before occluders are added.
 */
#include "render/scenes/occluders.h"

#include <algorithm>

#include "render/cameras/cameras.h"
#include "tests/support/render_test.h"
#include "tests/support/sample_batch.h"
#include "tools/builder/rooms.h"

/// A scene with one thing, which stands five metres before a camera at its origin that looks along y.
class OccludersTest : public RenderTest
{
protected:
    static constexpr MODEL_BOX CRATE = {{-1, 5, -1}, {1, 8, 1}};

    static MODEL_OBJECT MakeCrate(std::string_view missingSide)
    {
        MODEL_OBJECT crate;
        // A name that matches no side gives a closed crate.
        for (const BOX_SIDE& side : BOX_SIDES)
            if (side.name != missingSide)
                BUILD_addSide(crate, CRATE, false, side, {.name = "planks"});
        return crate;
    }
    /// With a gate in its middle, 2 m wide and up to 1 m above the camera.
    static MODEL_OBJECT MakeWall()
    {
        constexpr float COLUMNS[] = {-4, -1, 1, 4}, ROWS[] = {-1, 1, 3};
        MODEL_OBJECT wall;
        const BOX_SIDE& south = *std::ranges::find(BOX_SIDES, std::string_view("south"), &BOX_SIDE::name);
        for (int column = 0; column < 3; ++column) {
            for (int row = 0; row < 2; ++row) {
                const MODEL_BOX part = {{COLUMNS[column], 5, ROWS[row]}, {COLUMNS[column + 1], 6, ROWS[row + 1]}};
                // Leaves out the middle part of the lower row, x from -1 to 1 and z from -1 to 1,
                // which is the gate.
                if (column != 1 || row != 0)
                    BUILD_addSide(wall, part, false, south, {.name = "brick"});
            }
        }
        return wall;
    }

    std::vector<VQ_OCCLUDER> Find(const MODEL_OBJECT& thing)
    {
        SAMPLE_FILE file;
        // All sides of a thing share one material, so its first batch holds the whole of it.
        for (const MODEL_VERTEX& vertex : thing.batches[0].vertices)
            file.vertices.push_back({vertex.position, vertex.colour, vertex.u, vertex.v});
        file.indices.assign(thing.batches[0].indices.begin(), thing.batches[0].indices.end());
        file.vertexCount = static_cast<uint32_t>(file.vertices.size());
        // The assignment below would lose the buffers of the former thing. On the first call the
        // batch is still empty.
        VQ_PBATCH_releaseBuffers(&m_batch);
        m_batch = makeSampleBatch(file);
        m_material.Bind(&m_batch);
        return VQ_SM_findOccluders(m_model);
    }
    ~OccludersTest() override { VQ_PBATCH_releaseBuffers(&m_batch); }

    SAMPLE_MATERIAL m_material;
    VQ_PBATCH m_batch = {};
    // Object and model point at each other. Taking the model's address before it is constructed is
    // fine, as nothing reads through it yet.
    VQ_OBJECT m_object = {.batchCount = 1, .batches = &m_batch, .parentModel = &m_model};
    VQ_OBJECT* m_objects[1] = {&m_object};
    VQ_MODEL m_model = {.objectCount = 1, .objects = m_objects};
};

TEST_F(OccludersTest, FindsRectanglesThatNothingShinesThrough)
{
    const MODEL_OBJECT crate = MakeCrate("south");
    EXPECT_EQ(Find(crate).size(), 5u);
    // Five parts merge into three rectangles that overlap: x from -4 to -1 and from 1 to 4, both
    // over the full height, and z from 1 to 3 across the whole width.
    EXPECT_EQ(Find(MakeWall()).size(), 3u) << "on both sides of the gate, and over it from end to end";

    m_material.passes[0].cullMode = VQ_CULL_CCW;
    EXPECT_TRUE(Find(crate).empty()) << "one sees only its inside";
    // Back to the setting that gave five, so that the alpha test alone accounts for the empty
    // result.
    m_material.passes[0].cullMode = VQ_CULL_CW;
    m_material.passes[0].flags |= VQ_RPASS_ALPHATEST;
    EXPECT_TRUE(Find(crate).empty()) << "a fence";
}

TEST_F(OccludersTest, HideWhatIsWhollyBehindThem)
{
    constexpr VEC3 SIZE = {0.4f, 0.4f, 0.4f};
    VQ_Camera camera = {};
    VQ_CAMERA_init(&camera, MATH_PI / 2, 0, 0.1f, 100, false);
    // The rows are the camera's axes: up is z, and the view goes along y.
    camera.matrix = {{{-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}}};
    VQ_CAMERA_update(&camera);
    const MODEL_OBJECT crate = MakeCrate({}), wall = MakeWall();
    // The crate's front is at y = 5 and reaches 1 to each side, so at y = 20 it covers 4 to each
    // side; a centre at x = 4 is half beside it. The gate's edge likewise falls on x = -4 there,
    // and its top on z = 4. At z = 8 the place is behind the part over the gate, which has to be
    // one rectangle to hide it across that edge.
    const struct {
        const char* what;
        MODEL_OBJECT thing;
        VEC3 centre;
        bool isHidden;
        VEC3 eye = {};
    } cases[] = {
        {"behind", crate, {0, 20, 0}, true},
        {"in it", crate, {0, 7, 0}, true},
        {"before", crate, {0, 4, 0}, false},
        {"behind, and half beside", crate, {4, 20, 0}, false},
        {"behind, and half above", crate, {0, 20, 4}, false},
        {"without the side one sees", MakeCrate("south"), {0, 20, 0}, false},
        {"without the one behind", MakeCrate("north"), {0, 20, 0}, true},
        {"seen over it", crate, {0, 20, 0}, false, {0, 0, 4}},
        {"too near: a part is cut off", crate, {0, 20, 0}, false, {0, 4.9f, 0}},
        {"behind the wall", wall, {-8, 20, 0}, true},
        {"seen through the gate", wall, {0, 20, 0}, false},
        {"half beside the gate", wall, {-4, 20, 0}, false},
        {"above the gate's edge", wall, {-4, 20, 8}, true},
        {"seen from behind the wall", wall, {0, 8, 2}, false, {-8, 20, 0}},
    };
    for (const auto& [what, thing, centre, isHidden, eye] : cases) {
        MTX_setPosition(&camera.matrix, eye);
        VQ_CAMERA_update(&camera);
        // Add would otherwise leave the former thing's occluders in the set, and they could go on
        // hiding things.
        camera.hidden = {};
        camera.hidden.Add(Find(thing), camera);
        EXPECT_EQ(camera.hidden.Hide(centre, 0.5f), isHidden) << what;
        VEC3 corners[8];
        MODEL_BOX{centre - SIZE, centre + SIZE}.GetCorners(corners);
        EXPECT_EQ(camera.hidden.Hide(corners), isHidden) << what;
    }
}
