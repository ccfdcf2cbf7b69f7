// What is hidden must not be missed: pictures from anywhere in the sample's levels, with what walls and crates hide and
// without, are the same in every pixel. PLACES=3000 in the environment looks from more places.

#include "base/maths/random.h"
#include "cameras/camera.h"
#include "platform/d3d9/testing.h"
#include "render/cameras/cameras.h"
#include "render/drawing/drawing.h"
#include "render/immediate/immediate.h"
#include "render/scenes/scenes_local.h"
#include "render/standard/standard.h"
#include "tests/support/whole_game_test.h"
#include "tests/support/wishes.h"
#include "world/cell.h"
#include "world/cell_scene.h"

namespace {

using PICTURE = std::vector<uint32_t>;

class ViewsTest : public WholeGameTest
{
protected:
    ViewsTest() : WholeGameTest(320, 240) {}

    /// Null: outside all rooms that are loaded.
    static CELL* LookFromAnywhere(CAMERA& camera)
    {
        constexpr float LOWEST = 0.3f, HIGHEST = 3, STEEPEST = 0.4f, TURN = 6.2831853f;
        const CELL_BOX& box = CELL::GetAll()[RAND_getInt() % CELL::GetAll().size()].box;
        const VEC3 eye = {RAND_getFloat(box.minimum.x, box.maximum.x), RAND_getFloat(box.minimum.y, box.maximum.y),
                          box.minimum.z + RAND_getFloat(LOWEST, HIGHEST)};
        const float heading = RAND_getFloat(0, TURN), rise = RAND_getFloat(-STEEPEST, STEEPEST);
        MTX view;
        MTX_lookAlong(&view, eye, {std::sin(heading), std::cos(heading), rise});
        camera.FlyTo(view);
        camera.GetRenderCamera()->matrix = view;
        VQ_CAMERA_update(camera.GetRenderCamera());
        CELL* const cell = CELL::FindByPosition(eye);
        return cell && cell->flags & CELL_PRESENT ? cell : nullptr;
    }

    static PICTURE Draw(const VQ_Camera& camera, CELL* cell)
    {
        CELL_SCENE::BeginFrame();
        CELL_SCENE::FindVisible(camera, cell, nullptr);
        CELL_SCENE::ApplyVisibility();
        VQ_IMMEDIATE_newFrame();
        CELL::Update(0);
        GAMECONTEXT_render();
        return D3DTEST_readSurface(VQ_RENDER_getFrameColour());
    }

    static PICTURE DrawWithoutHiding(const VQ_Camera& camera, CELL* cell)
    {
        std::vector<std::vector<VQ_OCCLUDER>> taken;
        const auto swapAll = [&] {
            for (size_t i = 0; i < taken.size(); ++i)
                if (const CELL& other = CELL::GetAll()[i]; other.scene && other.scene->m_manager->octree)
                    taken[i].swap(other.scene->m_manager->octree->occluders);
        };
        taken.resize(CELL::GetAll().size());
        swapAll();
        PICTURE picture = Draw(camera, cell);
        swapAll();
        return picture;
    }
};

TEST_F(ViewsTest, NothingThatOneSeesIsHidden)
{
    constexpr size_t SEAMS = 4;  // where two walls meet, a single pixel may show what is behind them
    const int places = static_cast<int>(GetNumber("PLACES", 60));
    for (const char* level : {"places/test", "places/docks/m02", "places/breakwater/m19"}) {
        ASSERT_TRUE(OpenLevel(level, 1));
        CAMERA& camera = *CAMERAS::GetPlayerCamera();
        for (int i = 0; i < places; ++i) {
            CELL* const cell = LookFromAnywhere(camera);
            if (!cell)
                continue;
            const VQ_Camera& eye = *camera.GetRenderCamera();
            Draw(eye, cell);  // shadows and lights come to rest
            DrawWithoutHiding(eye, cell);
            const PICTURE picture = Draw(eye, cell), whole = DrawWithoutHiding(eye, cell);
            size_t different = 0;
            for (size_t pixel = 0; pixel < picture.size(); ++pixel)
                different += picture[pixel] != whole[pixel];
            const VEC3 place = camera.GetPosition(), way = MTX_getRow(eye.matrix, 2);
            EXPECT_LE(different, SEAMS) << level << ", " << cell->name << ", from " << place.x << " " << place.y << " "
                                     << place.z << " towards " << way.x << " " << way.y << " " << way.z;
        }
    }
}

}  // namespace
