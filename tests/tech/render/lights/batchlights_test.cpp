/*
 * Puts lights on a model, hands them to the device through VQ_LIGHT_setupBatchLights, draws the
 * strip and reads one pixel of it. The material pass is set up once for all cases, while the
 * lights and the model's own colour are replaced before each draw.
 */
#include "tests/support/strip_test.h"

using BatchLightTest = StripTest;

/// Without bones, the strip is lit by the device itself.
TEST_F(BatchLightTest, LightsOfTheModelShine)
{
    VQ_DirectionalLight red = light;
    red.colour[0] = 1;
    VQ_LIGHT green = {};
    green.typeId = VQ_ID_LIGHT;
    green.kind = VQ_LIGHT_POINT;
    green.link.world.m[3][2] = -100;
    // With only the constant term of the attenuation set, the light arrives undimmed over its 100
    // units.
    green.diffuse[1] = green.attenuation[0] = 1;
    VQ_LIGHT shining = green, ambient = green;
    shining.diffuse[1] = 0;
    shining.specular[2] = 1;
    shining.specularPower = 0.001f;  // a highlight everywhere
    ambient.kind = VQ_LIGHT_AMBIENT;
    const struct {
        VQ_BaseLight* lights[VQ_MODEL_LIGHTS];
        float blue;
        D3DCOLOR colour;
        bool hasPoint;
    } cases[] = {
        {{}, 0, BLACK, false},
        {{}, 1, BLUE, false},
        {{nullptr, nullptr, &red}, 0, RED, false},
        {{&red, nullptr, nullptr, &green}, 0, RED | GREEN, true},
        {{&ambient, &red}, 2, RED | BLUE, false},  // ambient lights are for vertex programs
        {{&shining}, 0, BLUE, true},
    };
    VQ_RENDER_setupMaterialPass(&material, 0);
    for (const auto& [lights, blue, colour, hasPoint] : cases) {
        // The whole array is copied, so the slots a case leaves out become null and no light of
        // the case before stays on.
        std::ranges::copy(lights, model.lights);
        // A value of 2 saturates at full blue.
        model.colour[2] = blue;
        EXPECT_EQ(VQ_LIGHT_setupBatchLights(&batch), hasPoint);
        VQ_RENDER_drawPBatch(&batch, 0);
        EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), colour);
    }
}
