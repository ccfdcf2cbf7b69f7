#include "scenery/models.h"

#include "cameras/camera.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "render/shadows/shadows.h"
#include "scenery/colours.h"
#include "tests/support/game_test.h"
#include "tests/support/sample_model.h"
#include "world/cell.h"

namespace {

/// A model in a room of its own, whose lights it can be asked for.
class ModelLightTest : public GameTest
{
protected:
    ModelLightTest()
    {
        const std::string file = writeFile("crate.vqd", BUILD_modelFile(makeSampleModel()));
        const std::string name = file.substr(0, file.size() - 4);
        VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL);
        m_instance.reset(VQ_DB_createModelInstance(name.c_str()));
        MODEL_resetLevelLights();
        MODEL_openPointLights();
        m_model.SetRenderModel(m_instance.get(), 2);
    }
    ~ModelLightTest() override
    {
        m_model.ForgetRenderModel();
        m_instance.reset();
        MODEL_closePointLights();
    }

    MODEL_LIGHT_PNT* AddLamp(const char* name, const VEC3& colour, const VEC3& place)
    {
        MODEL_LIGHT_PNT* const lamp = MODEL_createPointLight(name, colour, place);
        lamp->SetLocation(&m_cell.pointLights);
        return lamp;
    }
    /// Red of each light, in percent, after some updates at a place.
    std::vector<int> Light(float x, int updates = 1)
    {
        MTX_translation(&m_instance->link.local, x, 0, 0);
        VQ_MTXLINK_updateHierarchy(&m_instance->link);
        for (; updates; --updates) {
            MODEL_updateLights(0.01f);
            m_model.flags |= MODEL_SHOW_ONCE;
            m_model.Update(&m_cell, nullptr, true);
        }
        std::vector<int> red;
        for (const VQ_BaseLight* light : m_instance->lights)
            red.insert(red.begin(),
                       static_cast<int>(std::lround(static_cast<const VQ_DirectionalLight*>(light)->colour[0] * 100)));
        return red;
    }

    struct SHADOWED_MODEL : MODEL {
        const VQ_SHADOWMAP& GetShadow() const { return *m_shadow; }
    };

    CELL m_cell;
    GAMECONTEXT_MODEL m_instance;
    SHADOWED_MODEL m_model;
};

using testing::AllOf;
using testing::ElementsAre;
using testing::Gt;
using testing::Lt;
using testing::UnorderedElementsAre;

MODEL_LIGHT_DIR makeLight(float red)
{
    return {.colour = {red, red, red}, .direction = {1, 0, 0}, .directionFactor = 1, .radiusFactor = 0};
}

TEST_F(ModelLightTest, NearLampsTakeOverWhatTheLevelAllows)
{
    for (const int32_t index : {0, 1, 2, 3})
        MODEL_setLevelLight(index, makeLight(0.1f * static_cast<float>(index + 1)));
    MODEL_setLevelLight(LIGHT_POINT, {.colour = {1, 1, 1}});
    AddLamp("lamp:10", {1, 1, 1}, {0, 0, 0});
    AddLamp("lamp:10", {0.5f, 0, 0}, {2, 0, 0});
    AddLamp("lamp:10", {0.7f, 0, 0}, {0, 6, 0});
    EXPECT_THAT(Light(1), ElementsAre(10, 20, 30, 40));  // none may be taken over

    for (const int32_t index : {2, 1, 2})  // the same one twice counts once
        MODEL_claimOverrideSlot(index);
    EXPECT_THAT(Light(1), UnorderedElementsAre(10, 50, 99, 40));   // the two strongest of three
    EXPECT_THAT(Light(-9), UnorderedElementsAre(10, 20, 19, 40));  // too far from the second
    Light(9);
    AddLamp("lamp:10", {0.6f, 0, 0}, {9, 1, 0});
    AddLamp("lamp:10", {0.8f, 0, 0}, {9, 2, 0});
    Light(9);  // what the others have left is free from the next update on
    EXPECT_THAT(Light(9, 5), UnorderedElementsAre(10, 59, 77, 40));
    EXPECT_THAT(Light(-70, 2), UnorderedElementsAre(10, 20, 30, 40));  // they come back one by one
    EXPECT_EQ(VEC3_length(&static_cast<const VQ_DirectionalLight*>(m_instance->lights[0])->direction), 1);
}

TEST_F(ModelLightTest, AFlashTakesThePlaceOfTheFourthLightWhileItLasts)
{
    for (const int32_t index : {0, 1, 2, 3})
        MODEL_setLevelLight(index, makeLight(0.2f));
    MODEL_setLevelLight(LIGHT_POINT, {.colour = {1, 1, 1}});
    MODEL_createPointLight("Flash", {1, 0, 0}, {0, 0, 0})->SetFlash(0, 0.025f);
    EXPECT_THAT(Light(1), ElementsAre(20, 20, 20, 95));  // 5 metres far at first; less and less
    EXPECT_EQ(Light(1)[3], 93);
    EXPECT_EQ(Light(10)[3], 20);
    EXPECT_EQ(Light(1)[3], 20);
    // Through the colours of the place, which is half dark.
    MODEL_setLevelLight(LIGHT_POINT, {.colour = {1, 1, 1}, .radiusFactor = 0, .reflectionFactor = 1});
    const VEC3 grey = {127.5f, 127.5f, 127.5f};
    m_model.OverrideColourA(true, &grey);
    MODEL_createPointLight("Flash", {1, 0, 0}, {0, 0, 0})->SetFlash(0, 0.5f);
    EXPECT_NEAR(Light(1)[3], 48, 1);
}

TEST_F(ModelLightTest, TheCellsOwnLightsAndTheSecondSetReplaceTheLevels)
{
    MODEL_setLevelLight(0, makeLight(0.1f));
    MODEL_setLevelLight(4, makeLight(0.5f));
    MODEL_setLevelLight(1, makeLight(0.3f));
    MODEL_fillMissingLights();
    m_cell.lights[1] = makeLight(0.6f);
    m_cell.lights[1].isValid = m_cell.lights[1].isLocked = true;
    EXPECT_THAT(Light(0), ElementsAre(10, 60, 0, 0));
    m_model.flags |= MODEL_NO_LOCKED_LIGHTS;
    EXPECT_THAT(Light(0), ElementsAre(10, 0, 0, 0));
    m_model.flags |= MODEL_SECOND_LIGHTS;
    EXPECT_THAT(Light(0), ElementsAre(50, 30, 0, 0));
}

TEST_F(ModelLightTest, TakesTheColoursOfItsPlaceUnlessItHasItsOwn)
{
    // Ambient light goes through the surfaces' colour: red here, green there.
    m_cell.box.maximum = {2, 1, 1};
    m_cell.colourMap = {.width = 2, .height = 1, .points = {0xF8000000, 0x07E00000}};
    MODEL_setLevelLight(LIGHT_AMBIENT, {.colour = {4, 4, 4}});
    const auto getColour = [&](float x, int updates = 1) {
        Light(x, updates);
        const float* const colour = m_instance->colour;
        return std::vector{colour[0], colour[1], colour[2]};
    };
    EXPECT_THAT(getColour(0), ElementsAre(1, 0, 0));  // no brighter than white
    m_cell.colourMap.points[0] = 0;
    EXPECT_THAT(getColour(0), ElementsAre(1, 0, 0));  // it has not moved
    const VEC3 blue = {0, 0, 255};
    m_model.OverrideColourB(true, &blue);
    EXPECT_THAT(getColour(0), ElementsAre(0, 0, 1));
    m_model.OverrideColourB(false);
    EXPECT_THAT(getColour(0), ElementsAre(0, 0, 0));
    EXPECT_THAT(getColour(2), ElementsAre(0, 1, 0));
    m_model.OverrideColourC(true, &blue);
    EXPECT_THAT(getColour(2), ElementsAre(0, 0, 1)) << "alone";
}

TEST_F(ModelLightTest, ItsShadowIsAsDarkAsThePlaceIsBrightAndFallsAsTheLightDoes)
{
    m_model.SetShadowFlags(true, true);
    Light(0);
    const VQ_SHADOWMAP& shadow = m_model.GetShadow();
    const struct { float brightness, intensity; VEC3 direction; bool isCut; } places[] = {
        {0, 1, {0, -0.8f, -0.6f}, false}, {0.55f, 0.4f, {0, 0.6f, -0.8f}, false}, {1, 0.7f, {0, -0.8f, -0.6f}, true}};
    for (const auto& [brightness, intensity, direction, isCut] : places) {
        const VEC3 colour = VEC3{255, 255, 255} * brightness;
        m_model.OverrideColourB(true, &colour);
        m_cell.shadowIntensity = intensity;
        MODEL_setLevelLight(0, {.colour = {1, 1, 1}, .direction = direction});
        if (isCut)
            CAMERAS::NoteJump();
        CAMERAS::FollowJump();
        Light(0, isCut ? 1 : 500);
        CAMERAS::IsPictureKept();
        EXPECT_NEAR(shadow.strengthA, std::max((brightness - 0.1f) / 0.9f, 0.0f), 0.01f);
        EXPECT_NEAR(shadow.strengthB, intensity, 0.01f);
        EXPECT_NEAR(dot(shadow.direction, direction), 1, 0.001f);
    }
}

TEST_F(ModelLightTest, IsHiddenOnceAndOnlyThen)
{
    m_model.Update(nullptr, nullptr, true);
    EXPECT_TRUE(VQ_MODEL_isEnabled(m_instance.get()));
    m_model.flags |= MODEL_HIDE_ONCE;
    m_model.Update(nullptr, nullptr, true);
    EXPECT_FALSE(VQ_MODEL_isEnabled(m_instance.get()));
    EXPECT_TRUE(m_model.flags & MODEL_CULLED);
    m_model.Update(nullptr, nullptr, true);
    EXPECT_TRUE(VQ_MODEL_isEnabled(m_instance.get()));
    m_model.Update(&m_cell, nullptr, true);  // no camera looks into any cell
    EXPECT_FALSE(VQ_MODEL_isEnabled(m_instance.get()));
    m_model.SetVisible(false);
    m_model.Update(nullptr, nullptr, true);
    EXPECT_FALSE(VQ_MODEL_isEnabled(m_instance.get()));
}

TEST_F(ModelLightTest, ItsShadowIsForgottenWithTheModel)
{
    m_model.SetShadowFlags(true, true);
    Light(0);
    m_model.ForgetRenderModel();
    m_instance.reset();
    GAMECONTEXT_render();  // what it would have drawn is gone
}

TEST(ColourTest, GradingDarkensAndAddsContrast)
{
    const struct {
        VEC3 from, to;
    } cases[] = {
        {{0, 0, 0}, {0, 0, 0}},
        {{255, 255, 255}, {237, 237, 237}},
        {{128, 60, 200}, {96, 24, 182}},
    };
    for (const auto& [from, to] : cases) {
        const VEC3 graded = COLOUR_gradeRGB255(from);
        EXPECT_THAT((std::array{graded.x, graded.y, graded.z}), ElementsAre(to.x, to.y, to.z)) << from.x;
    }
}

TEST(ColourTest, HuesComeBackAsTheyWere)
{
    const struct {
        int32_t rgb[3], hsv[3];
    } cases[] = {
        {{255, 0, 0}, {0, 255, 255}}, {{0, 255, 0}, {85, 255, 255}}, {{0, 0, 255}, {170, 255, 255}},
        {{90, 90, 90}, {0, 0, 90}},   {{0, 0, 0}, {0, 0, 0}},        {{200, 100, 50}, {14, 191, 200}},
    };
    for (const auto& [rgb, hsv] : cases) {
        COLOURHSV colour;
        std::ranges::copy(rgb, colour.channels);
        COLOURHSV_fromRGB(colour);
        EXPECT_THAT(colour.channels, testing::ElementsAreArray(hsv));
        COLOURHSV_toRGB(colour);
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(colour.channels[i], rgb[i], 3);
    }
}

}  // namespace
