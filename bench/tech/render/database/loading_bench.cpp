// A scene of 100,000 triangles from its file. The aim: faster than reading the same geometry from a binary glTF file,
// although that leaves out what comes then: device buffers, materials and checks.
#include <fstream>

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "tests/support/sample_model.h"

#if __has_include(<tiny_gltf.h>)
#include <tiny_gltf.h>
#endif

namespace {

// Builds 80 flat sheets in memory, writes them to disk in two formats and times how long each
// takes to come back. Both benchmarks start from makeScene, so the files hold the same vertices
// and indices. loadScene stores the scene through BUILD_modelFile, then loads and deletes it in
// each round; readGltf converts it with makeGltf, whose views and accessors describe one shared
// byte buffer, and parses the written file. Without tiny_gltf.h, readGltf is a null pointer of the
// same type.
constexpr uint32_t OBJECTS = 80, COLUMNS = 25, ROWS = 25;  // 1,250 triangles each

/// A sheet of squares.
MODEL_OBJECT makeSheet(uint32_t number)
{
    MODEL_BATCH batch = {.material = "paint"};
    // The bounds are inclusive because squares share corners: 26 * 26 = 676 vertices for 25 * 25
    // squares.
    for (uint32_t row = 0; row <= ROWS; ++row)
        for (uint32_t column = 0; column <= COLUMNS; ++column) {
            const VEC3 place = {static_cast<float>(column), static_cast<float>(row), static_cast<float>(number)};
            batch.vertices.push_back({place, {0, 0, 1}, 0xFFFFFFFF, place.x / COLUMNS, place.y / ROWS});
        }
    for (uint32_t row = 0; row < ROWS; ++row)
        for (uint32_t column = 0; column < COLUMNS; ++column) {
            // A row holds one vertex more than it has squares. The last square starts at 24 * 26 +
            // 24 = 648 and its far corner is 648 + 27 = 675, the last vertex, so 16 bits are
            // enough.
            const auto corner = static_cast<uint16_t>(row * (COLUMNS + 1) + column);
            // Two triangles that share a diagonal and turn the same way: 0, 1, 26 and 26, 1, 27
            // for the first square. The casts keep the list to one type, without which the loop
            // would not compile.
            for (const int offset : {0, 1, int{COLUMNS} + 1, int{COLUMNS} + 1, 1, int{COLUMNS} + 2})
                batch.indices.push_back(static_cast<uint16_t>(corner + offset));
        }
    return {.name = "sheet" + std::to_string(number), .batches = {batch}};
}

BUILD_MODEL makeScene()
{
    BUILD_MODEL scene = makeSampleModel();
    scene.objectFlags = VQD_OBJECTS_NAMED;
    scene.objects.clear();
    for (uint32_t i = 0; i < OBJECTS; ++i)
        scene.objects.push_back(makeSheet(i));
    return scene;
}

void loadScene(benchmark::State& state)
{
    const RENDER_STAGE stage;
    // The stream is a temporary, so the file is complete and closed before the first load.
    std::ofstream("scene.vqd", std::ios::binary) << BUILD_modelFile(makeScene());
    for (auto _ : state) {
        const VQ_VQD_INFO* info = VQ_DB::loadVQD("scene", VQ_LOAD_SCENE);
        VQ_DB_deleteModel(info->model);
    }
}

#if __has_include(<tiny_gltf.h>)

// Appends the values as raw bytes to buffer 0, which the caller must have created, and returns the
// index of the view that covers them.
template<class T>
int addView(tinygltf::Model& model, const std::vector<T>& values, int target)
{
    std::vector<unsigned char>& bytes = model.buffers[0].data;
    tinygltf::BufferView view;
    view.buffer = 0;
    // Taken before the insertion, so it is where the new bytes begin. No padding is needed: a
    // sheet's 3,750 indices fill 7,500 bytes, a multiple of 4, which keeps the floats of the next
    // sheet aligned.
    view.byteOffset = bytes.size();
    view.byteLength = values.size() * sizeof(T);
    // Only vertex views carry a stride, since their fields are interleaved; 0 means tightly
    // packed, as index views have to be.
    view.byteStride = target == TINYGLTF_TARGET_ARRAY_BUFFER ? sizeof(T) : 0;
    view.target = target;
    const auto* first = reinterpret_cast<const unsigned char*>(values.data());
    bytes.insert(bytes.end(), first, first + view.byteLength);
    model.bufferViews.push_back(view);
    return static_cast<int>(model.bufferViews.size()) - 1;
}

int addAccessor(tinygltf::Model& model, int view, size_t count, size_t offset, int component, int type)
{
    tinygltf::Accessor accessor;
    accessor.bufferView = view;
    accessor.byteOffset = offset;
    accessor.componentType = component;
    accessor.type = type;
    accessor.count = count;
    model.accessors.push_back(accessor);
    return static_cast<int>(model.accessors.size()) - 1;
}

/// Vertices and indices as they lie in our file.
tinygltf::Model makeGltf(const BUILD_MODEL& scene)
{
    constexpr int FLOAT = TINYGLTF_COMPONENT_TYPE_FLOAT;
    tinygltf::Model model;
    model.buffers.emplace_back();
    for (const MODEL_OBJECT& object : scene.objects) {
        const MODEL_BATCH& batch = object.batches[0];
        const int vertices = addView(model, batch.vertices, TINYGLTF_TARGET_ARRAY_BUFFER);
        const int indices = addView(model, batch.indices, TINYGLTF_TARGET_ELEMENT_ARRAY_BUFFER);
        const auto addAttribute = [&](size_t offset, int component, int type) {
            return addAccessor(model, vertices, batch.vertices.size(), offset, component, type);
        };
        tinygltf::Primitive triangles;
        triangles.mode = TINYGLTF_MODE_TRIANGLES;
        triangles.attributes = {
            {"POSITION", addAttribute(offsetof(MODEL_VERTEX, position), FLOAT, TINYGLTF_TYPE_VEC3)},
            {"NORMAL", addAttribute(offsetof(MODEL_VERTEX, normal), FLOAT, TINYGLTF_TYPE_VEC3)},
            {"COLOR_0", addAttribute(offsetof(MODEL_VERTEX, colour), TINYGLTF_COMPONENT_TYPE_UNSIGNED_BYTE,
                                     TINYGLTF_TYPE_VEC4)},
            {"TEXCOORD_0", addAttribute(offsetof(MODEL_VERTEX, u), FLOAT, TINYGLTF_TYPE_VEC2)},
        };
        triangles.indices = addAccessor(model, indices, batch.indices.size(), 0,
                                        TINYGLTF_COMPONENT_TYPE_UNSIGNED_SHORT, TINYGLTF_TYPE_SCALAR);
        tinygltf::Mesh mesh;
        mesh.name = object.name;
        mesh.primitives = {triangles};
        model.meshes.push_back(mesh);
    }
    return model;
}

void readGltf(benchmark::State& state)
{
    tinygltf::TinyGLTF gltf;
    std::string error, warning;
    const tinygltf::Model scene = makeGltf(makeScene());
    gltf.WriteGltfSceneToFile(&scene, "scene.glb", true, true, false, true);
    for (auto _ : state) {
        // A new model in each round; its release is timed too, as in loadScene.
        tinygltf::Model model;
        if (!gltf.LoadBinaryFromFile(&model, &error, &warning, "scene.glb") || model.meshes.size() != OBJECTS)
            state.SkipWithError(error.c_str());
    }
}
#else
constexpr void (*readGltf)(benchmark::State&) = nullptr;
#endif

}  // namespace

static const COMPARISON s_loading("load 100,000 triangles", {{"VQ_DB::loadVQD", loadScene}, {"tinygltf", readGltf}});
