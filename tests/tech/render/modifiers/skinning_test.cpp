#include "tests/support/render_test.h"

#include <bit>

#include "base/files/archives.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/skeletons/skeletons.h"
#include "render/state/devicestate.h"
#include "render/texcoords/texcoords.h"
#include "render/textures/textures.h"

namespace {

/// A strip from (-0.25, 0, 0) to (0.25, 2, 0) that faces the viewer, which bends at half its height: the second bone
/// moves the upper half.
class SkinningTest : public RenderTest
{
protected:
    struct VERTEX {
        VEC3 position, normal;
        float u, v;
    };
    struct SKIN {
        float weights[2], bones[2];
    };
    static constexpr uint32_t ROWS = 9;
    static constexpr VQ_VTX_ELEMENT ELEMENTS[] = {{0, 2, 0, 0}, {1, 2, 0, 0}, {6, 1, 0, 0}};
    static constexpr uint8_t INDICES[] = {0, 1, 2};
    static constexpr VQ_PASS_STREAM STREAM = {3, INDICES};
    static constexpr VQ_VTX_FORMAT FORMAT = {1, 3, ELEMENTS};
    static constexpr uint32_t STREAM_NUMBER = 0;

    SkinningTest()
    {
        m_archive = MFS_Open("global/vertex shaders skinning.mfs");
        VQ_DB_setVertexShaderPath("vertex shaders");
        std::ranges::fill(skeleton.bones[0], VQ_IDENTITY);
        TurnUpperBone(0);
        material.passes[0] = &pass;
        modifier->loadPass(modifier, &material, 0);
        MakeStrip();
        VQ_RENDER_beginFrame();
        _D3D_VQ_RENDER_resetState();
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        view.m[3][1] = -1;
        view.m[3][2] = 0.5f;
        _D3D_VQ_RENDER_forceViewMatrix(&view);
        camera.matrix.m[3][2] = -100;
        g_draw.camera = &camera;
    }
    ~SkinningTest() override
    {
        for (const VQ_PBATCH_STREAM& stream : streams)
            stream.buffer->Release();
        modifier->freePass(modifier, &material, 0);
        MFS_Close(m_archive);
    }

    template<class RECORD>
    static IDirect3DVertexBuffer9* MakeBuffer(const std::vector<RECORD>& records)
    {
        const auto size = static_cast<UINT>(records.size() * sizeof(RECORD));
        IDirect3DVertexBuffer9* buffer = nullptr;
        void* memory = nullptr;
        g_device.d3d->CreateVertexBuffer(size, 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
        buffer->Lock(0, 0, &memory, 0);
        std::memcpy(memory, records.data(), size);
        buffer->Unlock();
        return buffer;
    }
    void MakeStrip()
    {
        std::vector<VERTEX> vertices;
        std::vector<SKIN> skin;
        for (uint32_t row = 0; row < ROWS; ++row) {
            const float height = 2.0f * static_cast<float>(row) / (ROWS - 1);
            const float upper = std::clamp(2 * height - 1.5f, 0.0f, 1.0f);
            for (const float x : {-0.25f, 0.25f}) {
                vertices.push_back({{x, height, 0}, {0, 0, -1}, x + 0.5f, height / 2});
                skin.push_back({{1 - upper, upper}, {0, 1}});
            }
        }
        streams[0] = {.stride = sizeof(VERTEX), .buffer = MakeBuffer(vertices)};
        streams[1] = {.stride = sizeof(SKIN), .buffer = MakeBuffer(skin)};
    }

    static VQ_DirectionalLight MakeLight()
    {
        VQ_DirectionalLight light = {};
        light.typeId = VQ_ID_DIRECTIONAL_LIGHT;
        light.direction = {0, 0, 1};
        return light;
    }

    void Draw()
    {
        modifier->beginPass(modifier, &material, 0);
        modifier->beginBatch(modifier, &batch, 0);
        modifier->drawBatch(modifier, &batch, 0);
    }

    void TurnUpperBone(float angle)
    {
        MTX_rotateY(&VQ_IDENTITY, &skeleton.bones[0][2], angle);
        skeleton.bones[0][2].m[3][1] = 1;
    }
    D3DCOLOR GetPixel(int x, int y) { return ReadFrame()[static_cast<size_t>(y) * WIDTH + x] | BLACK; }
    /// The largest difference of a channel.
    static int CompareFrames(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b)
    {
        int largest = 0;
        for (size_t i = 0; i < a.size(); ++i)
            for (int shift = 0; shift < 24; shift += 8)
                largest = std::max(
                    largest, std::abs(static_cast<int>(a[i] >> shift & 0xFF) - static_cast<int>(b[i] >> shift & 0xFF)));
        return largest;
    }
    static constexpr int UPPER = HEIGHT / 8, LOWER = HEIGHT * 3 / 4;

    MTX view = VQ_IDENTITY;
    VQ_Camera camera = {};
    VQ_DirectionalLight light = MakeLight();
    VQ_MODIFIER* modifier = VQ_MODIFIER_find(VQ_MOD_SKIN);
    MTX bones[2] = {VQ_IDENTITY, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, -1, 0, 1}}}};
    anm_Skeleton skeleton = {};
    VQ_MODEL model = {.colour = {0, 0, 0, 1}, .objectCount = 1, .boneCount = 2, .bones = bones, .skeleton = &skeleton};
    VQ_OBJECT object = {.flags = VQ_OBJECT_FLAG_IS_DYNAMIC | VQ_OBJECT_FLAG_IS_REFERENCE, .parentModel = &model};
    int32_t palette[14] = {0, 1};
    VQ_MATERIAL_RPASS pass = {.flags = VQ_RPASS_ZTEST | VQ_RPASS_ZWRITE,
                              .stageCount = 1,
                              .stages = {{.minFilter = VQ_MIN_LINEAR_MIPS, .magFilter = VQ_MAG_LINEAR, .blend = 1}},
                              .streamCount = 1,
                              .streamNumbers = &STREAM_NUMBER,
                              .streamElements = &STREAM,
                              .vtxFormat = &FORMAT};
    VQ_MATERIAL material = {.n_passes = 1};
    VQ_PBATCH_STREAM streams[2] = {};
    VQ_PBATCH batch = {.m_parentObject = &object,
                       .material = &material,
                       .vertexCount = 2 * ROWS,
                       .hasExtraStream = 2,
                       .streamCount = 2,
                       .streams = streams,
                       .m_primitiveType = VQ_PRIMITIVETYPE_D3DPT,
                       .subtype = D3DPT_TRIANGLESTRIP,
                       .primitiveCount = 2 * ROWS - 2,
                       .boneCount = 2,
                       .bones = palette};

private:
    MFS_VOLUME* m_archive;
};

}  // namespace

TEST_F(SkinningTest, ABoneTurnsVerticesAndTheirNormals)
{
    light.colour[0] = 1;
    model.lights[0] = &light;
    TurnUpperBone(MATH_PI / 3);
    Draw();
    constexpr int EDGE = WIDTH / 2 + 6;  // farther out than the upper half reaches
    EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), RED);
    EXPECT_EQ(GetPixel(EDGE, LOWER), RED);
    EXPECT_NEAR(GetPixel(WIDTH / 2, UPPER) >> 16 & 0xFF, 0x80, 2);
    EXPECT_EQ(GetPixel(EDGE, UPPER), BLACK);
}

/// Where there is no bone to follow, the strip stays straight.
TEST_F(SkinningTest, BonesThatDoNotExist)
{
    TurnUpperBone(MATH_PI / 2);
    model.colour[0] = 1;
    Draw();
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
        points[i] = {};
        points[i].typeId = VQ_ID_LIGHT;
        points[i].kind = VQ_LIGHT_POINT;
        points[i].link.world.m[3][1] = 0.5f;
        points[i].link.world.m[3][2] = -100;
        points[i].diffuse[i] = points[i].attenuation[0] = 1;
    }
    VQ_LIGHT shining = points[1];
    shining.diffuse[1] = 0;
    shining.specular[1] = 1;
    shining.specularPower = 20;
    VQ_LIGHT ambient = points[2];
    ambient.kind = VQ_LIGHT_AMBIENT;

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
        {{&points[0], &shining}, RED | GREEN},  // only one of the two makes highlights, whichever it is
        {{&shining, &points[0]}, RED | GREEN},
        {{&points[0], &points[1], nullptr, &points[2]}, RED | GREEN},  // too many
        {{&points[2], &points[1], &red, &points[0]}, WHITE},
    };
    expectAssert("Error setting up lights, NumDirec = 1, NumPoint = 3");
    for (const auto& row : cases) {
        std::ranges::copy(row.lights, model.lights);
        Draw();
        EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), row.colour) << &row - cases;
    }
    pass.flags |= VQ_RPASS_UNLIT;
    Draw();
    EXPECT_EQ(GetPixel(WIDTH / 2, LOWER), BLACK);
}

/// The strip looks as if it had no bones, whatever makes its texture coordinates.
TEST_F(SkinningTest, TextureCoordinates)
{
    constexpr uint32_t SIDE = 64;
    std::vector<uint32_t> texels(SIDE * SIDE);
    for (uint32_t i = 0; i < texels.size(); ++i)
        texels[i] = BLACK | i % SIDE * 4 << 16 | i / SIDE * 4;
    writeFile("gradient.tga", makeTga(SIDE, SIDE, texels));
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/gradient");
    std::ranges::fill(model.colour, 1.0f);
    pass.flags |= VQ_RPASS_UNLIT;
    VQ_MATERIAL_STAGE& stage = pass.stages[0];
    stage.texture = reinterpret_cast<uintptr_t>(texture);

    MTX world;
    MTX_fromEuler(&world, 0.1f, 0.4f, 0.2f);
    _D3D_VQ_RENDER_forceWorldMatrix(&world);
    const uint32_t move[] = {VQ_TCMOD_CMD_TRANSLATE, std::bit_cast<uint32_t>(0.3f), std::bit_cast<uint32_t>(0.1f), 0};
    const struct {
        uint32_t mode;
        const uint32_t* parameter;
    } cases[] = {
        {VQ_RS_TEX_UVGEN_NONE, nullptr},
        {VQ_RS_TEX_UVGEN_NONE, move},
        {VQ_RS_TEX_UVGEN_SPHERE_MAP, nullptr},
        {VQ_RS_TEX_UVGEN_WORLD_NORMAL, nullptr},
        {VQ_RS_TEX_UVGEN_SCREEN_POSITION, nullptr},
        {VQ_RS_TEX_UVGEN_WORLD_SPHERE_MAP, nullptr},
    };
    for (const auto& [mode, parameter] : cases) {
        modifier->freePass(modifier, &material, 0);
        stage.uvGen = mode;
        stage.uvGenParameter = parameter;
        modifier->loadPass(modifier, &material, 0);
        Draw();
        const std::vector<uint32_t> skinned = ReadFrame();
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_RENDER_drawPBatch(&batch, 0);  // the pass is as it was
        const std::vector<uint32_t> plain = ReadFrame();
        EXPECT_NE(GetPixel(WIDTH / 2, LOWER), BLACK);
        EXPECT_LE(CompareFrames(skinned, plain), 1) << mode << " " << (parameter != nullptr);
    }
    VQ_DB_deleteTexture(texture);
}

TEST_F(SkinningTest, BatchesWithoutBonesAreLeftAlone)
{
    batch.containers[0] = modifier;
    modifier->attachBatch(modifier, &batch, 0);
    EXPECT_EQ(batch.containers[0], modifier);
    batch.hasExtraStream = 0;
    modifier->attachBatch(modifier, &batch, 0);
    EXPECT_FALSE(batch.containers[0]);
}
