// An open yard of 8 x 8 cells, joined on all sides: the worst case for the walk through portals.
#include <cmath>
#include <vector>

#include "bench/support/comparison.h"
#include "render/cameras/cameras.h"
#include "world/cell_scene.h"
#include "world/cells.h"
#include "world/portal.h"

namespace {

constexpr int SIDE = 8, CELL_COUNT = SIDE * SIDE;
constexpr float SIZE = 10, HEIGHT = 5;

CELL_BOX makeBox(const VEC3& low, const VEC3& high)
{
    CELL_BOX box{.minimum = low, .maximum = high};
    box.SetBoxFromCorners();
    return box;
}

void join(PORTAL& portal, CELL& a, CELL& b, const CELL_BOX& box)
{
    portal.cells[0] = &a;
    portal.cells[1] = &b;
    portal.flags = PORTAL_OPEN;
    portal.opening.Setup(box);
    a.portals.push_back(&portal);
    b.portals.push_back(&portal);
}

struct YARD {
    YARD() : portals(2 * SIDE * (SIDE - 1))
    {
        g_cells = new CELLS(CELL_COUNT);
        PORTAL* next = portals.data();
        for (int i = 0; i < CELL_COUNT; ++i) {
            const float x = SIZE * static_cast<float>(i % SIDE), y = SIZE * static_cast<float>(i / SIDE);
            CELL& cell = g_cells->list[i];
            cell.box = makeBox({x, y, 0}, {x + SIZE, y + SIZE, HEIGHT});
            if (i % SIDE)
                join(*next++, g_cells->list[i - 1], cell, makeBox({x - 0.1f, y, 0}, {x + 0.1f, y + SIZE, HEIGHT}));
            if (i / SIDE)
                join(*next++, g_cells->list[i - SIDE], cell, makeBox({x, y - 0.1f, 0}, {x + SIZE, y + 0.1f, HEIGHT}));
        }
        camera.fovX = 1.2f;
        camera.nearClip = 0.1f;
        camera.farClip = 400;
        camera.flags = VQ_CAMERA_DIRTY;
        const float turn = std::sqrt(0.5f);  // north-east, from the first cell
        camera.matrix = {{{-turn, turn, 0, 0}, {0, 0, 1, 0}, {turn, turn, 0, 0}, {2, 2, 1.7f, 1}}};
        VQ_CAMERA_update(&camera);
    }

    std::vector<PORTAL> portals;
    VQ_Camera camera{};
};

YARD& getYard()
{
    static YARD s_yard;
    return s_yard;
}

void findVisible(benchmark::State& state, uint32_t walk)
{
    const VQ_Camera& camera = getYard().camera;
    CELL& first = CELL::GetAll()[0];
    first.flags = walk;
    for (auto _ : state) {
        CELL_SCENE::BeginFrame();
        CELL_SCENE::FindVisible(camera, &first, nullptr);
    }
    if (!(CELL::GetAll()[CELL_COUNT - 1].flags & CELL_DRAWN))
        state.SkipWithError("It does not see the far corner.");
}

void walkCoarsely(benchmark::State& state)
{
    findVisible(state, 0);
}

void walkPrecisely(benchmark::State& state)
{
    findVisible(state, CELL_USES_PORTALS);
}

void testEachBox(benchmark::State& state)
{
    const VQ_Camera& camera = getYard().camera;
    for (auto _ : state) {
        int seen = 0;
        for (const CELL& cell : CELL::GetAll()) {
            const auto& [low, high] = std::tie(cell.box.minimum, cell.box.maximum);
            const VEC3 corners[8] = {low,
                                     {high.x, low.y, low.z},
                                     {high.x, high.y, low.z},
                                     {low.x, high.y, low.z},
                                     {low.x, low.y, high.z},
                                     {high.x, low.y, high.z},
                                     high,
                                     {low.x, high.y, high.z}};
            seen += VQ_FRUSTUM_testBox(&camera, corners);
        }
        benchmark::DoNotOptimize(seen);
    }
}

const COMPARISON s_walk("find the cells in view of an open yard",
                        {{"CELL_SCENE, coarse walk", walkCoarsely}, {"each cell's box in view?", testEachBox}});
const COMPARISON s_preciseWalk("find them behind all portals of each way",
                               {{"CELL_SCENE, precise walk", walkPrecisely}, {"each cell's box in view?", testEachBox}});

void findByPosition(benchmark::State& state)
{
    getYard();
    for (auto _ : state)
        benchmark::DoNotOptimize(CELL::FindByPosition({SIZE * SIDE - 1, SIZE * SIDE - 1, 1}));
}

void searchBoxes(benchmark::State& state)
{
    getYard();
    std::vector<CELL_BOX> boxes;
    for (const CELL& cell : CELL::GetAll())
        boxes.push_back(cell.box);
    const VEC3 point = {SIZE * SIDE - 1, SIZE * SIDE - 1, 1};
    for (auto _ : state)
        for (const CELL_BOX& box : boxes)
            benchmark::DoNotOptimize(box.Contains(point));
}

const COMPARISON s_position("find the last of 64 cells by a point",
                            {{"CELL::FindByPosition", findByPosition}, {"boxes side by side", searchBoxes}});

}  // namespace
