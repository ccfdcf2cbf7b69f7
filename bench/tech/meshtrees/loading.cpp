// A world collision file of 100,000 triangles, beside what it takes to copy it.
#include <string>
#include <vector>

#include "base/files/bytereader.h"
#include "bench/support/comparison.h"
#include "meshtrees/hybridmodel.h"

namespace {

std::string makeFile()
{
    // Gives 224 * 224 = 50,176 vertices and 223 * 223 * 2 = 99,458 triangles.
    constexpr uint32_t SIDE = 224;
    std::vector<VEC3> vertices;
    std::vector<IndexedTriangle> triangles;
    for (uint32_t i = 0; i < SIDE * SIDE; ++i) {
        const uint32_t x = i % SIDE, y = i / SIDE;
        vertices.push_back({float(x), float(y), float(x * y % 7)});
        // The first row and column have no square behind them, and i - SIDE - 1 would wrap below
        // zero there. The first square belongs to i = 225 and gives the triangles 0, 1, 225 and 0,
        // 225, 224.
        if (x && y) {
            triangles.push_back({{i - SIDE - 1, i - SIDE, i}});
            triangles.push_back({{i - SIDE - 1, i, i - 1}});
        }
    }
    MeshInterface mesh = {uint32_t(triangles.size()), uint32_t(vertices.size()), triangles.data(), vertices.data()};
    HybridModel model;
    model.Build(mesh);
    // The model comes first and the mesh after it, the order in which load() reads them from one
    // reader. The mesh is saved with one zero for each triangle.
    return model.Save() + mesh.Save(std::vector<uint16_t>(triangles.size()));
}

const std::string& file()
{
    static const std::string s_file = makeFile();
    return s_file;
}

void load(benchmark::State& state)
{
    const std::string& image = file();
    for (auto _ : state) {
        ByteReader in(image.data(), image.size());
        HybridModel model;
        QVNMeshInterface mesh;
        // The order counts: both parts are read before the mesh is given to the model, and the
        // first failure stops the rest.
        if (!model.Load(in, "file") || !mesh.Load(in, "file") || !model.SetMesh(&mesh, "file") || !model.GetTree())
            state.SkipWithError("The file is damaged.");
    }
}

void copy(benchmark::State& state)
{
    const std::string& image = file();
    // The temporary vector lives until the end of the statement, so its data is still there when
    // DoNotOptimize takes the pointer.
    for (auto _ : state)
        benchmark::DoNotOptimize(std::vector<char>(image.begin(), image.end()).data());
}

const COMPARISON s_loading("load 100,000 triangles", {{"HybridModel", load}, {"a copy", copy}});

}  // namespace
