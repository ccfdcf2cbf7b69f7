// Finding what a camera sees: once for each camera and frame.
#include <fstream>
#include <random>
#include <vector>

#include "base/containers/hashname.h"
#include "base/startup/startup.h"
#include "bench/support/comparison.h"
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/library/library.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/scenes/scenes.h"
#include "tools/builder/octree.h"

namespace {

/// A town of small boxes, each an object with one batch, and a camera that turns in its middle.
class TOWN
{
public:
    explicit TOWN(int64_t count);
    ~TOWN();
    const VQ_Camera& Turn();

    // The same boxes as builder objects: sources[i] and objects[i] describe one box.
    std::vector<MODEL_OBJECT> sources;
    // Sized once in the constructor. The model keeps pointers to the elements, so it must not grow
    // later.
    std::vector<VQ_OBJECT> objects;
    VQ_MODEL model{};
    VQ_CONTEXT* context;

private:
    VQ_MATERIAL m_material{};
    std::vector<VQ_PBATCH> m_batches;
    std::vector<VQ_OBJECT*> m_pointers;
    VQ_Camera m_camera{};
    float m_angle = 0;
};

// Opens the platform, memory and contexts in that order, then scatters count boxes over 400 by 400
// units. The objects point at batches and a model inside the town, so a TOWN must stay where it
// was made.
TOWN::TOWN(int64_t count) : objects(count), m_batches(count)
{
    PLATFORM_openAll();
    vq.config.poolSize = 16 << 20;
    VQ_MEM_open();
    VQ_CONTEXT_openChain();
    context = VQ_CONTEXT_find(VQ_CONTEXT_create("World"));
    VQ_CAMERA_resetVisibilityIds();
    VQ_CAMERA_init(&m_camera, 1, 0, 0.1f, 150, true);
    m_camera.projection.m[0][0] = 1.8f;
    m_camera.projection.m[1][1] = 2.4f;

    // The fixed seed gives every town of one size the same boxes, so the benchmarks search equal
    // scenes.
    std::minstd_rand random(1);
    std::uniform_real_distribution<float> place(-200, 200), height(0, 10), size(0.5f, 5);
    for (int64_t i = 0; i < count; ++i) {
        const VEC3 low = {place(random), height(random), place(random)};
        const VEC3 high = low + VEC3{size(random), size(random), size(random)};
        sources.push_back({.name = "box" + std::to_string(i), .batches = {{.vertices = {{low}, {high}}}}});
        BUILD_getBox(sources[i]).GetCorners(m_batches[i].corners);
        m_batches[i].material = &m_material;
        // The sphere sits at the middle of the box, with half the diagonal as its radius: sides of
        // 1, 2 and 2 give 1.5.
        objects[i] = {.nameHash = HASHNAME(sources[i].name.c_str()),
                      .batchCount = 1,
                      .batches = &m_batches[i],
                      .parentModel = &model,
                      .sphere = {(low + high) * 0.5f, std::sqrt(VEC3_distanceSq(&low, &high)) / 2}};
        MTX_identity(&objects[i].link.world);
        m_pointers.push_back(&objects[i]);
    }
    model.flags = VQ_MODEL_ENABLED;
    model.objectCount = static_cast<uint32_t>(count);
    // Taken after the last push_back, as growth would have moved the array.
    model.objects = m_pointers.data();
}

TOWN::~TOWN()
{
    VQ_CONTEXT_closeAll();
    VQ_MEM_close();
}

// Turns by the same step each time and rebuilds the frustum, which depends on the new matrix.
// Every town starts at angle 0, so the compared benchmarks see the same views in the same order.
const VQ_Camera& TOWN::Turn()
{
    m_angle += 0.1f;
    MTX_fromEuler(&m_camera.matrix, 0, m_angle, 0);
    VQ_FRUSTUM_build(&m_camera.matrix, &m_camera, &m_camera.projection, &m_camera.frustum);
    return m_camera;
}

// Shared by both kinds of manager: each round turns the camera, lets the manager fill the link and
// empties the links again. The manager is destroyed at the end, while the town is still open, so
// callers must not use it afterwards.
void process(benchmark::State& state, TOWN& town, VQ_SM* manager)
{
    manager->flags |= VQ_SM_UPDATE_VISIBILITY;
    for (auto _ : state) {
        // A new link for each round, so no list is carried over. The cast is allowed because the
        // camera itself is not const.
        VQ_CONTEXT_ELEMENT_LINK cameraLink = {.item = const_cast<VQ_Camera*>(&town.Turn())};
        manager->process(manager, town.context, &cameraLink);
        benchmark::DoNotOptimize(cameraLink.list);
        VQ_CONTEXT_emptyLinks();
    }
    VQ_SM_destroy(manager);
}

void searchOctree(benchmark::State& state)
{
    TOWN town(state.range(0));
    std::string image;
    BUILD_octree(town.sources, image);
    std::ofstream("culling.smd", std::ios::binary) << image;
    VQ_SM* manager = VQ_SM_OCTREE_create();
    VQ_SM_OCTREE_load(manager, &town.model, "culling.smd");
    process(state, town, manager);
}

void testDynamicObjects(benchmark::State& state)
{
    TOWN town(state.range(0));
    for (VQ_OBJECT& object : town.objects)
        object.flags = VQ_OBJECT_FLAG_IS_DYNAMIC;
    VQ_CONTEXT_addModel(town.context, &town.model);
    process(state, town, VQ_SM_TFC_create());
}

/// The corner that lies farthest against a plane's normal decides.
void testAllBoxes(benchmark::State& state)
{
    TOWN town(state.range(0));
    std::vector<MODEL_BOX> boxes;
    for (const MODEL_OBJECT& object : town.sources)
        boxes.push_back(BUILD_getBox(object));
    std::vector<const VQ_OBJECT*> visible;
    for (auto _ : state) {
        const VQ_FRUSTUM& frustum = town.Turn().frustum;
        visible.clear();
        for (size_t i = 0; i < boxes.size(); ++i) {
            const auto& [low, high] = boxes[i];
            bool isOutside = false;
            for (int plane = 0; plane < 6 && !isOutside; ++plane) {
                const float x = frustum.x[plane], y = frustum.y[plane], z = frustum.z[plane];
                // Each axis contributes the box side with the smaller product, so a sum above 0
                // means that even the innermost corner is outside. With the plane (1, 0, 0, -10),
                // a box from x = 12 gives 2 and is dropped; one from x = 8 gives -2 and stays.
                isOutside = x * (x > 0 ? low.x : high.x) + y * (y > 0 ? low.y : high.y) + z * (z > 0 ? low.z : high.z) +
                                frustum.w[plane] >
                            0;
            }
            if (!isOutside)
                visible.push_back(&town.objects[i]);
        }
        benchmark::DoNotOptimize(visible.data());
    }
}

const COMPARISON s_culling("find what is in view among",
                           {
                               {"octree", searchOctree},
                               {"loop over planes", testAllBoxes},
                           },
                           {1'000, 10'000});

const COMPARISON s_dynamic("find the dynamic objects in view among",
                           {
                               {"spheres", testDynamicObjects},
                               {"loop over planes", testAllBoxes},
                           },
                           {100, 1'000, 10'000});

}  // namespace
