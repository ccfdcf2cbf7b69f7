// Sixteen figures walk over a floor of tiles, most of which are out of view. What do their shadows cost, and does that
// depend on what nobody sees?
#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "render/cameras/cameras.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "render/shadows/shadows.h"
#include "tests/support/contexts.h"
#include "tests/support/sample_model.h"
#include "tools/builder/octree.h"
#include "tools/builder/rooms.h"

namespace {

// Times whole frames of a world context with a tiled floor and FIGURES boxes for figures, with and
// without a shadow map for each. A COURTYARD writes its models to files and loads them through the
// library, the floor together with an octree. DrawFrame adds the shadow maps again for every
// frame, before the contexts are rendered. Only the number of tiles varies; camera and figures
// stay the same.
constexpr int FIGURES = 16;

void write(const std::string& name, const std::string& image)
{
    std::ofstream(name, std::ios::binary) << image;
}

/// Its top and its front.
MODEL_OBJECT makeBox(const std::string& name, const MODEL_BOX& box)
{
    MODEL_OBJECT object = {.name = name};
    for (const BOX_SIDE& side : BOX_SIDES)
        if (side.name == "top" || side.name == "south")
            BUILD_addSide(object, box, false, side, {"stone"});
    return object;
}

BUILD_MODEL makeModel(uint32_t flags, const char* modifier)
{
    BUILD_MODEL model = {
        .textures = {"$(VQ)/white"}, .materials = {makeMaterial("stone", 0)}, .objectFlags = flags | VQD_OBJECTS_NAMED};
    model.materials[0].passes[0].modifier = modifier;
    return model;
}

class COURTYARD
{
public:
    explicit COURTYARD(int64_t tiles);
    ~COURTYARD();
    void DrawFrame(bool hasShadows);

private:
    void AddFloor(int64_t tiles);
    void AddFigure(int number);

    // The first member, so it is there before the constructor's body runs and goes after the
    // destructor's.
    const RENDER_STAGE m_stage;
    VQ_CONTEXT* m_context;
    VQ_Camera* m_camera;
    VQ_MODEL* m_figures[FIGURES];
    VQ_SHADOWMAP m_shadows[FIGURES];
};

COURTYARD::COURTYARD(int64_t tiles)
{
    const char* archives[] = {"global/vertex shaders projrcvr.mfs", nullptr};
    VQ_DB_init(archives, "vertex shaders", "global/pixel shaders");
    m_context = openWorldContext();
    m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 20, true);
    // Looks down from (0, -8, 7): the third row, (0, 0.8, -0.6), is a unit vector that meets the
    // floor near y = 1.3, among the figures.
    m_camera->matrix = {{{1, 0, 0, 0}, {0, 0.6f, 0.8f, 0}, {0, 0.8f, -0.6f, 0}, {0, -8, 7, 1}}};
    VQ_CONTEXT_addCamera(m_context, m_camera);
    AddFloor(tiles);
    write("figure.vqd", [] {
        BUILD_MODEL figure = makeModel(VQD_OBJECTS_DYNAMIC, "");
        figure.objects = {makeBox("body", {{-0.3f, -0.3f, 0}, {0.3f, 0.3f, 1.8f}})};
        return BUILD_modelFile(figure);
    }());
    // Must come before AddFigure, which makes its instances from this model by name.
    VQ_DB::loadVQD("figure", VQ_LOAD_MODEL);
    for (int i = 0; i < FIGURES; ++i)
        AddFigure(i);
}

void COURTYARD::AddFloor(int64_t tiles)
{
    BUILD_MODEL floor = makeModel(0, "PROJRCVR_1_D3D");
    // Rounded down, so a count that is no square gives fewer tiles: 400 gives 20 by 20, but 500
    // would give 22 by 22, or 484.
    const auto side = static_cast<int64_t>(std::sqrt(static_cast<double>(tiles)));
    for (int64_t i = 0; i < side * side; ++i) {
        // Remainder and quotient are column and row. With a side of 20 the corners run from -10 to
        // 9, which centres the floor.
        const VEC3 corner = {static_cast<float>(i % side - side / 2), static_cast<float>(i / side - side / 2), 0};
        floor.objects.push_back(makeBox(std::to_string(i), {corner - VEC3{0, 0, 0.1f}, corner + VEC3{1, 1, 0}}));
    }
    std::string octree;
    BUILD_octree(floor.objects, octree);
    write("floor.vqd", BUILD_modelFile(floor));
    write("floor.smd", octree);
    VQ_CONTEXT_STD_enableScene(VQ_CONTEXT_STD_loadScene(m_context, "floor"));
}

void COURTYARD::AddFigure(int number)
{
    // Four to a row, 1.5 apart: number 5 stands in column 1 of row 1, at (-0.7, -0.5).
    const VEC3 place = {static_cast<float>(number % 4) * 1.5f - 2.2f, static_cast<float>(number / 4) * 1.5f - 2, 0};
    VQ_MODEL* figure = m_figures[number] = VQ_DB_createModelInstance("figure");
    MTX_translation(&figure->link.local, place.x, place.y, place.z);
    VQ_MTXLINK_updateHierarchy(&figure->link);
    VQ_MODEL_enable(figure);
    VQ_CONTEXT_addModel(m_context, figure);
    VQ_SHADOWMAP* shadow = VQ_SHADOWMAP_init(&m_shadows[number]);
    shadow->models[shadow->m_num_models++] = figure;
    shadow->blur = 1;
    shadow->direction = {0.5f, 0.3f, -0.8f};
    // Half the height of the figure, which is 1.8.
    shadow->centre = place + VEC3{0, 0, 0.9f};
    shadow->distance = 1;
}

COURTYARD::~COURTYARD()
{
    for (int i = 0; i < FIGURES; ++i) {
        // The shadow map refers to the figure and the context holds it, so both let go before it
        // is deleted.
        VQ_SHADOWMAP_delete(&m_shadows[i]);
        VQ_CONTEXT_removeModel(m_context, m_figures[i]);
        VQ_DB_deleteModel(m_figures[i]);
    }
    VQ_CONTEXT_closeAll();
    // The context was given the camera, so the contexts close first; the camera's memory goes back
    // last.
    VQ_CAMERA_destroy(m_camera);
    vqResources.cameras.freeResource(m_camera);
}

void COURTYARD::DrawFrame(bool hasShadows)
{
    for (VQ_SHADOWMAP& shadow : m_shadows)
        if (hasShadows)
            VQ_SHADOWMAP_add(&shadow);
    VQ_CONTEXT_renderAll();
}

template<bool HAS_SHADOWS>
void draw(benchmark::State& state)
{
    COURTYARD courtyard(state.range(0));
    for (int i = 0; i < 12; ++i)
        courtyard.DrawFrame(HAS_SHADOWS);  // until all shadows are in
    for (auto _ : state)
        courtyard.DrawFrame(HAS_SHADOWS);
}

const COMPARISON s_shadows("draw 16 figures on as many tiles as",
                           {{"with shadows", draw<true>}, {"without", draw<false>}}, {400, 10'000});

}  // namespace
