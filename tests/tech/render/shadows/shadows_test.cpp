/*
 * Draws frames in which a figure casts its shadow on a wall, and reads the grey of one pixel to
 * learn when the shadow shows and how dark and soft it is. Shadows have to be added again for each
 * frame, so the helpers add the first one before they draw. The other shadows have no models and
 * serve the tests that count slots.
 */
#include "render/shadows/shadows.h"

#include "tests/support/wall_test.h"

namespace {

/// Before the wall floats a figure that the camera does not see, only its shadow.
class ShadowTest : public WallTest
{
protected:
    static constexpr uint32_t SLOTS = 16;

    ShadowTest()
    {
        BUILD_MODEL figure = MakeModel(VQD_OBJECTS_DYNAMIC, {{WHITE, 1}});
        figure.materials[0].passes[0].states.unlit = 0;
        m_name = WriteModel("figure", figure);
        VQ_DB::loadVQD(m_name.c_str(), VQ_LOAD_MODEL);
        m_figure = VQ_DB_createModelInstance(m_name.c_str());
        MTX_translation(&m_figure->link.local, 0, 0, 18);
        VQ_MTXLINK_updateHierarchy(&m_figure->link);
        VQ_MODEL_enable(m_figure);
        for (VQ_SHADOWMAP& shadow : m_shadows) {
            VQ_SHADOWMAP_init(&shadow);
            // The centre lies one unit beyond the figure's z of 18, as far as the distance says.
            shadow.direction = {0, 0, 1};
            shadow.centre = {0, 0, 19};
            shadow.distance = 1;
        }
        m_shadows[0].models[m_shadows[0].m_num_models++] = m_figure;
    }
    ~ShadowTest() override
    {
        // The shadows go before the figure, for the first one still lists it.
        for (VQ_SHADOWMAP& shadow : m_shadows)
            VQ_SHADOWMAP_delete(&shadow);
        VQ_DB_deleteModel(m_figure);
    }

    /// The channel of the wall's grey after a frame.
    uint32_t DrawGrey() { return DrawPixel() & 0xFF; }
    uint32_t DrawGreyAgain()
    {
        VQ_SHADOWMAP_add(&m_shadows[0]);
        return DrawGrey();
    }
    /// With what has changed: it is drawn in one frame, and shows in the one after the next.
    uint32_t DrawGreyAnew()
    {
        DrawGreyAgain();
        DrawGreyAgain();
        return DrawGreyAgain();
    }

    // One more than there are slots, so that the last one added is refused.
    VQ_SHADOWMAP m_shadows[SLOTS + 1];
    std::string m_name;
    VQ_MODEL* m_figure;
};

}  // namespace

TEST_F(ShadowTest, ADeletedModelLeavesTheFramesShadows)
{
    VQ_SHADOWMAP& shadow = m_shadows[0];
    VQ_MODEL* const other = VQ_DB_createModelInstance(m_name.c_str());
    shadow.models[shadow.m_num_models++] = other;
    // The shadow is added first, since the deletion has to reach the shadows already given to the
    // frame.
    VQ_SHADOWMAP_add(&shadow);
    VQ_DB_deleteModel(other);
    EXPECT_EQ(shadow.m_num_models, 1u);
    EXPECT_EQ(shadow.models[0], m_figure);
}

TEST_F(ShadowTest, AShadowComesInSlowly)
{
    VQ_SHADOWMAP& shadow = m_shadows[0];
    // At full strength 0.25 * 255 = 64 is taken from the grey of 128. It comes in by tenths, 6.4 a
    // frame: frame 5 shows 96, and from frame 10 on it stays at 64.
    shadow.strengthA = 0.25f;
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(DrawGreyAgain(), 128u) << "nothing was drawn yet";
    for (uint32_t frame = 0; frame < 14; ++frame) {
        VQ_SHADOWMAP_add(&shadow);  // once more makes no difference
        EXPECT_NEAR(DrawGreyAgain(), 128 - 6.4f * static_cast<float>(std::min(frame, 10u)), 2) << frame;
    }
    VQ_LIGHT lamp = {};  // its highlight covers the figure
    lamp.typeId = VQ_ID_LIGHT;
    lamp.kind = VQ_LIGHT_POINT;
    lamp.link.world.m[3][2] = -100;
    lamp.attenuation[0] = lamp.specularPower = 1;
    std::ranges::fill(lamp.specular, 1.0f);
    VQ_MODEL_addLight(m_figure, &lamp);
    EXPECT_NEAR(DrawGreyAnew(), 64, 2);
    VQ_MODEL_removeLight(m_figure, &lamp);
    // 1.1 * 255 = 280 is more than a byte holds. Cut to 255 it gives black, while a wrapped 24
    // would leave 104.
    shadow.strengthA = 1.1f;
    EXPECT_EQ(DrawGreyAnew(), 0u);
    EXPECT_EQ(DrawGrey(), 128u);  // nobody asked for it
    VQ_SHADOWMAP_add(&shadow);
    EXPECT_EQ(DrawGrey(), 128u);  // it begins anew

    shadow.radius = 0;
    VQ_SHADOWMAP_add(&shadow);
    EXPECT_EQ(DrawGrey(), 128u);
    EXPECT_FALSE(shadow.flags & VQ_SHADOWMAP_ACTIVE);
}

TEST_F(ShadowTest, SoftOnesAreSmoothedTwiceOrFourTimes)
{
    VQ_SHADOWMAP& shadow = m_shadows[0];
    m_figure->link.local.m[0][0] = 1.1f / 64;  // it covers one column of texels, and the pixel lies at its edge
    VQ_MTXLINK_updateHierarchy(&m_figure->link);
    // Two empty frames and eleven of fading are over within these 14, so the cases below measure
    // the full shadow.
    for (uint32_t frame = 0; frame < 14; ++frame)
        DrawGreyAgain();
    // Weights of 1 2 1, applied twice, spread one column as 1 4 6 4 1 sixteenths. The pixel lies
    // midway between 6 and 4, hence 5/16. Four times gives 70 and 56 of 256 there, hence 63/256.
    const struct { uint32_t blur; float left; } cases[] = {{1, 5 / 16.0f}, {2, 63 / 256.0f}};
    for (const auto& [blur, left] : cases) {
        shadow.blur = blur;
        EXPECT_NEAR(DrawGreyAnew(), 128 - 255 * left, 3) << blur;
    }
}

TEST_F(ShadowTest, ThereAreSixteenAndAllTakeTurns)
{
    const auto addAll = [&] {
        for (uint32_t i = 0; i <= SLOTS; ++i)
            EXPECT_EQ(VQ_SHADOWMAP_add(&m_shadows[i]), i < SLOTS);
    };
    for (uint32_t i = 0; i < 2; ++i) {
        addAll();
        DrawPixel();
    }
    // Four draws for each of 16 shadows over 16 frames make 64, or four in a frame.
    std::array<int, SLOTS> draws = {};
    for (uint32_t frame = 0; frame < SLOTS; ++frame) {
        addAll();
        DrawPixel();
        for (uint32_t i = 0; i < SLOTS; ++i)
            draws[i] += (m_shadows[i].flags & VQ_SHADOWMAP_DUE) != 0;
    }
    EXPECT_THAT(draws, testing::Each(4)) << "a quarter of them in each frame";
    EXPECT_EQ(m_shadows[SLOTS].slot, -1);
}

TEST_F(ShadowTest, ADeletedOneIsForgotten)
{
    VQ_SHADOWMAP_add(&m_shadows[0]);
    VQ_SHADOWMAP_add(&m_shadows[1]);
    VQ_SHADOWMAP_delete(&m_shadows[0]);
    DrawPixel();
    EXPECT_EQ(m_shadows[0].slot, -1);
    // The deleted shadow leaves no gap, so the second one gets the first slot.
    EXPECT_EQ(m_shadows[1].slot, 0);
}
