/*
 * Draws a strip through the skinning modifier and judges the result by the pixels that come back.
 * Each drawing test changes the fixture's state (palette, bones, lights, stages), calls Draw and
 * then reads single points or the whole frame. Points at UPPER show whether the strip followed its
 * bone, and points at LOWER mostly show its colour. What loadPass has built depends on the pass,
 * so tests that alter its stages or the shader path free the pass first and load it again
 * afterwards.
 */
#include "tests/support/strip_test.h"

#include <bit>

#include "render/texcoords/texcoords.h"
#include "render/textures/textures.h"

using SkinningTest = StripTest;

// The light is pure red, so brightness can be read from one channel. The lower half keeps facing
// as before and stays fully red, while the upper half dims only if its normals turn along with its
// vertices.
TEST_F(SkinningTest, ABoneTurnsVerticesAndTheirNormals)
{
    light.colour[0] = 1;
    model.lights[0] = &light;
    TurnUpperBone(MATH_PI / 3);
    Draw();
    constexpr int EDGE = WIDTH / 2 + 6;  // farther out than the upper half reaches
    EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), RED);
    EXPECT_EQ(GetPixel(EDGE, LOWER), RED);
    // The light falls off with the cosine of the turn: cos 60° = 0.5, and half of 255 is about
    // 0x80. The shift binds tighter than the mask, so this takes the red byte, and the margin of 2
    // allows for rounding.
    EXPECT_NEAR(GetPixel(WIDTH / 2, UPPER) >> 16 & 0xFF, 0x80, 2);
    EXPECT_EQ(GetPixel(EDGE, UPPER), BLACK);
}

/// Where there is no bone to follow, the strip stays straight.
TEST_F(SkinningTest, BonesThatDoNotExist)
{
    TurnUpperBone(MATH_PI / 2);
    model.colour[0] = 1;
    Draw();
    // A bone that exists must take the strip away from this point first, otherwise the red
    // expected below would prove nothing.
    ASSERT_EQ(GetPixel(WIDTH / 2 + 6, UPPER), BLACK);
    const struct {
        int32_t bone;
        uint32_t objects;
        anm_Skeleton* skeleton;
    } cases[] = {{2, 1, &skeleton}, {-2, 1, &skeleton}, {1, ANIM_MAX_BONES - 1, &skeleton}, {1, 1, nullptr}};
    for (const auto& [bone, objects, caseSkeleton] : cases) {
        palette[1] = bone;
        model.objectCount = objects;
        model.skeleton = caseSkeleton;
        // Wipes the previous picture, so that a red point cannot be left over from the row before.
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        Draw();
        EXPECT_EQ(GetPixel(WIDTH / 2 + 6, UPPER), RED) << bone;
    }
    batch.boneCount = std::size(palette);
    expectAssert("Exceeded vertex shader constant space!");
    Draw();
}

/// Each light adds another colour.
TEST_F(SkinningTest, Lights)
{
    VQ_DirectionalLight red = light, green = light, black = light;
    red.colour[0] = green.colour[1] = 1;
    VQ_LIGHT points[3];
    for (int i = 0; i < 3; ++i) {
        // Point lights 0, 1 and 2 are red, green and blue, so each leaves its mark in a channel of
        // its own.
        points[i] = {};
        points[i].typeId = VQ_ID_LIGHT;
        points[i].kind = VQ_LIGHT_POINT;
        points[i].link.world.m[3][1] = 0.5f;
        points[i].link.world.m[3][2] = -100;
        points[i].diffuse[i] = points[i].attenuation[0] = 1;
    }
    // Green only in its highlight: with the diffuse part gone, any green in the picture must come
    // from the specular term.
    VQ_LIGHT shining = points[1];
    shining.diffuse[1] = 0;
    shining.specular[1] = 1;
    shining.specularPower = 20;
    VQ_LIGHT ambient = points[2];
    ambient.kind = VQ_LIGHT_AMBIENT;

    // Channels add up and stop at full, so two green lights look like one. Null slots between
    // lights are skipped. Of three point lights only the first two count, hence no blue in the row
    // marked as too many.
    const struct {
        std::array<VQ_BaseLight*, VQ_MODEL_LIGHTS> lights;
        D3DCOLOR colour;
    } cases[] = {
        {{}, BLACK},
        {{&red, nullptr, &green}, RED | GREEN},
        {{&green, &red, &green, &black}, RED | GREEN},
        {{&ambient, nullptr, &red}, RED | BLUE},
        {{&points[2]}, BLUE},
        {{&points[0], &points[2]}, RED | BLUE},
        {{&black, &green, &points[0], &points[2]}, WHITE},
        {{&points[0], &shining}, RED | GREEN},
        {{&shining, &points[0]}, RED},  // highlights have the last light's colour, whichever makes them
        {{&points[0], &points[1], nullptr, &points[2]}, RED | GREEN},  // too many
        {{&points[2], &points[1], &red, &points[0]}, WHITE},
    };
    expectAssert("Error setting up lights, NumDirec = 1, NumPoint = 3", 3);  // once a draw
    for (const auto& row : cases) {
        std::ranges::copy(row.lights, model.lights);
        Draw();
        EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), row.colour) << &row - cases;
    }
    // The lights of the last row, which gave white, are still set, so black can only come from the
    // flag.
    pass.flags |= VQ_RPASS_UNLIT;
    Draw();
    EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), BLACK);
}

/// The strip looks as if it had no bones, whatever makes its texture coordinates.
TEST_F(SkinningTest, TextureCoordinates)
{
    constexpr uint32_t SIDE = 64;
    std::vector<uint32_t> texels(SIDE * SIDE);
    // The colour tells the texel's place: column times 4 in red, row times 4 in blue. Texel 131 is
    // column 3, row 2, so red is 12 and blue is 8. The largest value, 63 * 4 = 252, still fits a
    // byte.
    for (uint32_t i = 0; i < texels.size(); ++i)
        texels[i] = BLACK | i % SIDE * 4 << 16 | i / SIDE * 4;
    VQ_Texture* texture = LoadTexture("gradient", SIDE, SIDE, texels);
    std::ranges::fill(model.colour, 1.0f);
    for (uint32_t i = 0; i < VQ_RS_MAX_STAGES; ++i) {
        pass.stages[i] = pass.stages[0];
        pass.stages[i].texture = reinterpret_cast<uintptr_t>(texture);
        pass.stages[i].uvChannel = i & 1;
    }

    MTX world;
    MTX_fromEuler(&world, 0.1f, 0.4f, 0.2f);
    _D3D_VQ_RENDER_forceWorldMatrix(&world);
    // A list of 32-bit words that ends with 0. The floats go in as bit patterns, since a plain
    // conversion would turn 0.3 into 0.
    const uint32_t move[] = {VQ_TCMOD_CMD_TRANSLATE, std::bit_cast<uint32_t>(0.3f), std::bit_cast<uint32_t>(0.1f), 0};
    const struct {
        uint32_t stageCount, number;  ///< The other stages take the vertex's coordinates as they are.
        uint32_t mode;
        const uint32_t* parameter;
    } cases[] = {
        {1, 0, VQ_RS_TEX_UVGEN_NONE, nullptr},
        {1, 0, VQ_RS_TEX_UVGEN_NONE, move},
        {1, 0, VQ_RS_TEX_UVGEN_SPHERE_MAP, nullptr},
        {1, 0, VQ_RS_TEX_UVGEN_WORLD_NORMAL, nullptr},
        {1, 0, VQ_RS_TEX_UVGEN_SCREEN_POSITION, nullptr},
        {1, 0, VQ_RS_TEX_UVGEN_WORLD_SPHERE_MAP, nullptr},
        {4, 0, VQ_RS_TEX_UVGEN_NONE, nullptr},
        {2, 1, VQ_RS_TEX_UVGEN_NONE, move},
        {4, 2, VQ_RS_TEX_UVGEN_SPHERE_MAP, nullptr},
        {4, 3, VQ_RS_TEX_UVGEN_SCREEN_POSITION, nullptr},
    };
    for (const auto& [stageCount, number, mode, parameter] : cases) {
        VQ_MATERIAL_STAGE& stage = pass.stages[number];
        const VQ_MATERIAL_STAGE plainStage = stage;
        modifier->freePass(modifier, &material, 0);
        pass.stageCount = stageCount;
        stage.uvGen = mode;
        stage.uvGenParameter = parameter;
        modifier->loadPass(modifier, &material, 0);
        Draw();
        const std::vector<uint32_t> skinned = ReadFrame();
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_LIGHT_setupBatchLights(&batch);
        VQ_RENDER_drawPBatch(&batch, 0);  // the pass is as it was
        const std::vector<uint32_t> plain = ReadFrame();
        // Two black frames would be equal as well, so make sure that something was drawn.
        EXPECT_NE(GetPixel(WIDTH / 2, LOWER), BLACK);
        EXPECT_LE(CompareFrames(skinned, plain), 1) << stageCount << number << " " << mode;
        stage = plainStage;
    }
    VQ_DB_deleteTexture(texture);
}

/// The strip is stiff then, but it is there.
TEST_F(SkinningTest, ProgramsThatAreMissing)
{
    modifier->freePass(modifier, &material, 0);
    VQ_DB_setVertexShaderPath("nowhere");
    expectAssert("Cannot find vertex shader file", 40);
    modifier->loadPass(modifier, &material, 0);
    light.colour[0] = 1;
    model.lights[0] = &light;
    TurnUpperBone(MATH_PI / 2);
    Draw();
    // The pixel that a quarter turn would have left black stays red, so the bone was not followed.
    EXPECT_EQ(GetPixel(WIDTH / 2 + 6, UPPER), RED);
}

TEST_F(SkinningTest, BatchesWithoutBonesAreLeftAlone)
{
    batch.containers[0] = modifier;
    modifier->attachBatch(modifier, &batch, 0);
    EXPECT_EQ(batch.containers[0], modifier);
    batch.hasExtraStream = 0;
    // Without the extra stream the modifier takes itself out of the batch's containers.
    modifier->attachBatch(modifier, &batch, 0);
    EXPECT_FALSE(batch.containers[0]);
}
