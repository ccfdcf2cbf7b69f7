/// Tests of projections derive from WallTest: the camera looks at a grey wall, 20 metres away, that receives them.
#pragma once
#include "render/lights/lights.h"
#include "tests/support/world_test.h"

class WallTest : public WorldTest
{
protected:
    static constexpr uint32_t GREY = 0xFF808080;

    WallTest()
    {
        const char* archives[] = {"global/vertex shaders projrcvr.mfs", nullptr};
        VQ_DB_init(archives, "vertex shaders", "global/pixel shaders");
        writeFile("attenuation.tga", makeTga(1, 1, {WHITE}));
        BUILD_MODEL wall = MakeModel(0, {{WHITE, 20}});
        MODEL_PASS& pass = wall.materials[0].passes[0];
        pass.modifier = "PROJRCVR_1_D3D";
        pass.states.unlit = 0;
        pass.stages[0].blend = VQ_TEX_BLEND_MODULATE;
        for (MODEL_VERTEX& vertex : wall.objects[0].batches[0].vertices)
            vertex.colour = GREY;
        LoadScene(wall);
    }
};
