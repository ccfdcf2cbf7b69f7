/// Tests of lights and shader modifiers derive from StripTest: a model of one batch, a strip with normals, lights and
/// two bones, and the render pass that draws it.
#pragma once
#include <cstring>
#include "tests/support/render_test.h"

#include "base/files/archives.h"
#include "render/batches/vertexformats.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/models/models.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/state/devicestate.h"
#include "skeletons/skeleton.h"

/// A strip from (-0.25, 0, 0) to (0.25, 2, 0) that faces the viewer, which bends at half its height: the second bone
/// moves the upper half.
class StripTest : public RenderTest
{
protected:
    struct VERTEX {
        VEC3 position, normal;
        D3DCOLOR colour;
        float u, v, u1, v1;
    };
    struct SKIN {
        float weights[2], bones[2];
    };
    static constexpr uint32_t ROWS = 9;
    static constexpr VQ_VTX_ELEMENT ELEMENTS[] = {{0, 2, 0, 0}, {1, 2, 0, 0}, {4, 7, 3, 0}, {6, 1, 0, 0}, {7, 1, 0, 0}};
    static constexpr uint8_t INDICES[] = {0, 1, 2, 3, 4};
    static constexpr VQ_PASS_STREAM STREAM = {5, INDICES};
    static constexpr VQ_VTX_FORMAT FORMAT = {1, 5, ELEMENTS};
    static constexpr uint32_t STREAM_NUMBER = 0;

    StripTest()
    {
        m_archive = MFS_Open("global/vertex shaders skinning.mfs");
        VQ_DB_setVertexShaderPath("vertex shaders");
        std::ranges::fill(skeleton.bones[0], VQ_IDENTITY);
        TurnUpperBone(0);
        material.passes[0] = &pass;
        D3DVERTEXELEMENT9 elements[DECLARATION_SIZE];
        VQ_VTXFORMAT_buildFixedDecl(&pass, elements);
        pass.vertexShader = VQ_DB_getVertexShader(nullptr, elements);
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
    ~StripTest() override
    {
        for (const VQ_PBATCH_STREAM& stream : streams)
            stream.buffer->Release();
        modifier->freePass(modifier, &material, 0);
        VQ_DB_deleteVertexShader(pass.vertexShader);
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
                vertices.push_back({{x, height, 0}, {0, 0, -1}, BLACK, x + 0.5f, height / 2, 1 - height / 2, x + 0.5f});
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
