/*
 * Draws a strip that receives light and shadow from projectors and compares one pixel with the
 * expected sum. SetModifier picks one of the receiver variants, MakeProjector makes a light with a
 * map of a single colour, VQ_MOD_PROJRCVR_addProjector links it to a batch, and DrawColour shows
 * the result. The links come from a stock shared by all batches and last until
 * VQ_MOD_PROJRCVR_forgetProjectors, which has to run between frames.
 */
#include "tests/support/strip_test.h"

#include "render/textures/textures.h"

namespace {

/// The strip receives what projectors throw from where the viewer is. It is white, and its own light is a dark grey.
class ReceiverTest : public StripTest
{
protected:
    static constexpr uint32_t GREY = 0xFF404040, MAX_LINKS = 1024;

    ReceiverTest()
    {
        // The modifiers load their programs from this archive, so it stays open until the
        // destructor.
        m_archive = MFS_Open("global/vertex shaders projrcvr.mfs");
        VQ_DB_setPixelShaderPath("global/pixel shaders");
        std::fill_n(model.colour, 3, 64 / 255.0f);
        pass.stages[0].texture = reinterpret_cast<uintptr_t>(vq.whiteTexture);
        pass.stageCount = 2;
        pass.stages[1] = pass.stages[0];
        batch.corners[0] = {-5, -5, -5};
        batch.corners[7] = {5, 5, 5};
    }
    ~ReceiverTest() override
    {
        // The links go first, because they lead to projectors whose maps are deleted next.
        VQ_MOD_PROJRCVR_forgetProjectors();
        for (VQ_Texture* map : m_maps)
            VQ_DB_deleteTexture(map);
        MFS_Close(m_archive);
    }

    void SetModifier(HASHNAME name)
    {
        // The old modifier has to free what it keeps in the pass before the new one takes its
        // place and loads its own. What the batch still holds for the old one is dropped as well.
        modifier->freePass(modifier, &material, 0);
        modifier = pass.modifier = VQ_MODIFIER_find(name);
        modifier->loadPass(modifier, &material, 0);
        batch.modifierData[0] = nullptr;
    }
    VQ_LIGHT MakeProjector(uint32_t colour, uint32_t flags)
    {
        VQ_LIGHT projector = {};
        VQ_LIGHT_init(&projector);
        projector.projectorFlags = VQ_LIGHT_PROJECTS | flags;
        projector.link.world = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, 0}, {0, 1, -2, 1}}};
        projector.nearDistance = 1;
        projector.farDistance = 4;
        // Full diffuse light and a white attenuation map let the colour of the map arrive
        // unchanged.
        std::ranges::fill(projector.diffuse, 1.0f);
        VQ_LIGHT_setOrthoProjector(&projector, 4, 4);
        // The map is kept in m_maps, so the projector may go out of scope before its texture is
        // deleted.
        projector.map = m_maps.emplace_back(LoadTexture(std::to_string(colour), 1, 1, {colour}));
        projector.attenuationMap = vq.whiteTexture;
        return projector;
    }
    D3DCOLOR DrawColour()
    {
        // The background is the same grey as the lit strip, so a variant that blends over the
        // picture starts from the value the others compute. The extra half keeps rounding down
        // from ending at 63.
        constexpr float CHANNEL = 64.5f / 255;
        VQ_RENDER_clear(CHANNEL, CHANNEL, CHANNEL, 1, 1, 1);
        Draw();
        return GetPixel(WIDTH / 2, LOWER);
    }

private:
    MFS_VOLUME* m_archive;
    std::vector<VQ_Texture*> m_maps;
};

}  // namespace

/// Each variant gives the same picture: one over its own surface, one over what is there already.
TEST_F(ReceiverTest, LightIsAddedAndShadowsAreTakenOff)
{
    const VQ_LIGHT red = MakeProjector(0xFF800000, VQ_LIGHT_ADDITIVE),
                   green = MakeProjector(0xFF008000, VQ_LIGHT_ADDITIVE);
    // The map is black with an alpha of 0x80. Used as colour, the alpha adds 0x80 to all three
    // channels.
    const VQ_LIGHT mask = MakeProjector(0x80000000, VQ_LIGHT_ADDITIVE | VQ_LIGHT_ALPHA_AS_COLOUR);
    const VQ_LIGHT shadow = MakeProjector(0xFF101010, 0), blueShadow = MakeProjector(0xFF000020, 0);
    // The values are sums per channel, starting from 0x40. Red light gives 0x40 + 0x80 = 0xC0, and
    // a shadow gives 0x40 - 0x10 = 0x30. In the last case green is 0x40 + 0x80 - 0x10 = 0xB0, and
    // blue is 0x40 - 0x20 - 0x10 = 0x10.
    const struct {
        std::vector<const VQ_LIGHT*> projectors;
        D3DCOLOR colour;
    } cases[] = {
        {{}, GREY},
        {{&red}, 0xFFC04040},
        {{&red, &green}, 0xFFC0C040},
        {{&mask}, 0xFFC0C0C0},
        {{&shadow}, 0xFF303030},
        {{&shadow, &blueShadow}, 0xFF303010},
        {{&shadow, &shadow, &shadow}, 0xFF101010},
        {{&blueShadow, &green, &shadow}, 0xFF30B010},
    };
    // A light that leaves the surface as it is needs other programs all the same.
    VQ_LIGHT dark = {};
    dark.typeId = VQ_ID_LIGHT;
    dark.kind = VQ_LIGHT_POINT;
    model.lights[0] = &dark;
    for (const HASHNAME name : {VQ_MOD_PROJRCVR_0, VQ_MOD_PROJRCVR_1, VQ_MOD_PROJRCVR_2})
        for (const uint32_t stages : {1, 2})
            for (const uint32_t bones : {0, 2}) {
                // The stage count is set before the modifier is loaded anew, since loadPass works
                // on the pass as it then stands.
                pass.stageCount = stages;
                batch.hasExtraStream = bones;
                SetModifier(name);
                for (const auto& [projectors, colour] : cases) {
                    VQ_MOD_PROJRCVR_forgetProjectors();
                    for (const VQ_LIGHT* projector : projectors)
                        VQ_MOD_PROJRCVR_addProjector(&batch, projector);
                    const D3DCOLOR shown = DrawColour();
                    // Compares blue, green and red one by one and leaves out the alpha. The
                    // tolerance of 6 takes up the rounding of the different ways to blend.
                    for (int shift = 0; shift < 24; shift += 8)
                        EXPECT_NEAR(shown >> shift & 0xFF, colour >> shift & 0xFF, 6)
                            << projectors.size() << stages << bones;
                }
            }
}

/// What lies in the batch from an earlier frame must not count, whoever has the link now.
TEST_F(ReceiverTest, ProjectorsLastForOneFrame)
{
    const VQ_LIGHT red = MakeProjector(RED, VQ_LIGHT_ADDITIVE), green = MakeProjector(GREEN, VQ_LIGHT_ADDITIVE);
    SetModifier(VQ_MOD_PROJRCVR_1);
    VQ_PBATCH other = batch;
    VQ_MOD_PROJRCVR_addProjector(&batch, &red);
    // Red saturates at 0xFF, while the other channels keep the grey.
    EXPECT_EQ(DrawColour(), 0xFFFF4040);
    VQ_MOD_PROJRCVR_forgetProjectors();
    EXPECT_EQ(DrawColour(), GREY);
    // The stock starts again from its beginning, so other now gets the link that batch used
    // before. The green light must not appear on batch through it.
    VQ_MOD_PROJRCVR_addProjector(&other, &green);
    EXPECT_EQ(DrawColour(), GREY);
    VQ_MOD_PROJRCVR_addProjector(&batch, &green);
    EXPECT_EQ(DrawColour(), 0xFF40FF40);
}

TEST_F(ReceiverTest, TooManyProjectorsAreLeftOut)
{
    const VQ_LIGHT black = MakeProjector(BLACK, 0);
    SetModifier(VQ_MOD_PROJRCVR_1);
    VQ_PBATCH other = batch;
    // The other batch uses up the whole stock, so the next link is one too many. It is reported
    // and left out.
    for (uint32_t i = 0; i < MAX_LINKS; ++i)
        VQ_MOD_PROJRCVR_addProjector(&other, &black);
    expectAssert("Out of projector receiver links!");
    VQ_MOD_PROJRCVR_addProjector(&batch, &black);
    EXPECT_EQ(DrawColour(), GREY);

    // Batches have no place for links of later passes.
    VQ_MOD_PROJRCVR_forgetProjectors();
    VQ_MATERIAL_RPASS plain = {};
    // The receiving pass moves to index 4, behind plain ones. That is past the passes for which a
    // batch has modifier data.
    std::ranges::fill(material.passes, &plain);
    material.n_passes = 5;
    material.passes[4] = &pass;
    expectAssert("i<VQ_MODIFIER_DATA_PASSES");
    VQ_MOD_PROJRCVR_addProjector(&batch, &black);
    material.passes[0] = &pass;
}

TEST_F(ReceiverTest, FlatOnesShowNeitherLightNorShadow)
{
    const VQ_LIGHT red = MakeProjector(RED, VQ_LIGHT_ADDITIVE);
    light.colour[1] = 1;
    model.lights[0] = &light;
    SetModifier(VQ_MOD_PROJRCVR_2);
    VQ_MOD_PROJRCVR_addProjector(&batch, &red);
    // The projector saturates red and the model's own light saturates green; blue stays at the
    // grey.
    EXPECT_EQ(DrawColour(), 0xFFFFFF40);
    // Flat receivers drop the model's lights as well as the projectors and show only the colour of
    // the model.
    VQ_MOD_PROJRCVR_setFlat(true);
    EXPECT_EQ(DrawColour(), GREY);
    // The setting is not part of the batch or the pass, so it has to be taken back for the tests
    // that follow.
    VQ_MOD_PROJRCVR_setFlat(false);
}
