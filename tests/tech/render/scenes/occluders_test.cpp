#include "render/scenes/occluders.h"

#include "render/cameras/cameras.h"
#include "tests/support/render_test.h"
#include "tests/support/sample_batch.h"
#include "tools/builder/rooms.h"

/// A scene with one crate, which stands five metres before a camera at its origin that looks along y.
class OccludersTest : public RenderTest
{
protected:
    static constexpr MODEL_BOX CRATE = {{-1, 5, -1}, {1, 8, 1}};

    static VQ_PBATCH MakeCrate(std::string_view missingSide)
    {
        MODEL_OBJECT crate;
        for (const BOX_SIDE& side : BOX_SIDES)
            if (side.name != missingSide)
                BUILD_addSide(crate, CRATE, false, side, {.name = "planks"});
        SAMPLE_FILE file;
        for (const MODEL_VERTEX& vertex : crate.batches[0].vertices)
            file.vertices.push_back({vertex.position, vertex.colour, vertex.u, vertex.v});
        file.indices.assign(crate.batches[0].indices.begin(), crate.batches[0].indices.end());
        file.vertexCount = static_cast<uint32_t>(file.vertices.size());
        return makeSampleBatch(file);
    }

    std::vector<VQ_OCCLUDER> Find(std::string_view missingSide = {})
    {
        VQ_PBATCH_releaseBuffers(&m_batch);
        m_batch = MakeCrate(missingSide);
        m_material.Bind(&m_batch);
        return VQ_SM_findOccluders(m_model);
    }
    ~OccludersTest() override { VQ_PBATCH_releaseBuffers(&m_batch); }

    SAMPLE_MATERIAL m_material;
    VQ_PBATCH m_batch = {};
    VQ_OBJECT m_object = {.batchCount = 1, .batches = &m_batch, .parentModel = &m_model};
    VQ_OBJECT* m_objects[1] = {&m_object};
    VQ_MODEL m_model = {.objectCount = 1, .objects = m_objects};
};

TEST_F(OccludersTest, FindsBoxesThatNothingShinesThrough)
{
    ASSERT_EQ(Find().size(), 1u);
    EXPECT_EQ(Find()[0].solidSides, 0x3Fu);
    EXPECT_EQ(Find()[0].maximum.y, CRATE.maximum.y);
    EXPECT_EQ(Find("south")[0].solidSides, 0x3Fu & ~4u);

    m_material.passes[0].cullMode = VQ_CULL_CCW;
    EXPECT_TRUE(Find().empty()) << "one sees only its inside";
    m_material.passes[0].cullMode = VQ_CULL_CW;
    m_material.passes[0].flags |= VQ_RPASS_ALPHATEST;
    EXPECT_TRUE(Find().empty()) << "a fence";
}

TEST_F(OccludersTest, HideWhatIsWhollyBehindThem)
{
    constexpr VEC3 SIZE = {0.4f, 0.4f, 0.4f};
    VQ_Camera camera = {};
    VQ_CAMERA_init(&camera, MATH_PI / 2, 0, 0.1f, 100, false);
    camera.matrix = {{{-1, 0, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 0}, {0, 0, 0, 1}}};
    VQ_CAMERA_update(&camera);
    const struct {
        const char* what;
        VEC3 centre;
        bool isHidden;
        std::string_view missingSide = {};
        VEC3 eye = {};
    } cases[] = {
        {"behind",                      {0, 20, 0},    true},
        {"in it",                       {0, 7, 0},     true},
        {"before",                      {0, 4, 0},     false},
        {"behind, and half beside",     {4, 20, 0},    false},
        {"behind, and half above",      {0, 20, 4},    false},
        {"without the side one sees",   {0, 20, 0},    false, "south"},
        {"without the one behind",      {0, 20, 0},    true,  "north"},
        {"seen across its corner",      {-18, 24, 0},  true,  {}, {6, 0, 0}},
        {"seen over it",                {0, 20, 0},    false, {}, {0, 0, 4}},
        {"too near: a part is cut off", {0, 20, 0},    false, {}, {0, 4.9f, 0}},
    };
    for (const auto& [what, centre, isHidden, missingSide, eye] : cases) {
        MTX_setPosition(&camera.matrix, eye);
        VQ_CAMERA_update(&camera);
        camera.hidden = {};
        camera.hidden.Add(Find(missingSide), camera);
        EXPECT_EQ(camera.hidden.Hide(centre, 0.5f), isHidden) << what;
        VEC3 corners[8];
        MODEL_BOX{centre - SIZE, centre + SIZE}.GetCorners(corners);
        EXPECT_EQ(camera.hidden.Hide(corners), isHidden) << what;
    }
}
