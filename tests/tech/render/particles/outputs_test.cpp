/*
 * Checks what effects put on the screen, once as triangle counts and once as colours. A system is
 * made from a few lines of operators, Update moves it and prepares what it shows, and
 * VQ_IMMEDIATE_render then draws that for one context. Rendering therefore has to follow Update,
 * and most loops delete the group after each row so that the next starts without its particles.
 */
#include "tests/tech/render/particles/particles_test.h"

namespace {

class OutputsTest : public ParticlesTest
{
protected:
    // The triangles of each draw call, in the order of drawing; an empty list means that nothing
    // was drawn.
    std::vector<uintptr_t> CountDrawn(const VQ_CONTEXT* context = nullptr)
    {
        return ListDrawn([&] { VQ_IMMEDIATE_render(context, m_camera, false, true); });
    }

    /// What an effect shows on a black screen, after a pass.
    std::vector<uint32_t> Show(const std::string& operators)
    {
        const VQPE_SYSTEM* system = MakeSystem(operators);
        Update(1);
        VQ_RENDER_beginFrame();
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_IMMEDIATE_render(nullptr, m_camera, false, true);
        // Read before the frame is presented, as the back buffer need not keep its contents after
        // that.
        std::vector<uint32_t> pixels = ReadFrame();
        VQ_RENDER_present();
        VQPE_groupDelete(system->group);
        return pixels;
    }
};

}  // namespace

TEST_F(OutputsTest, EachDrawsWhatLives)
{
    // A quad is 2 triangles, so 5 particles make 10, and toffee takes 4 for each. Three rings of 4
    // leave two bands between them, each with 2 * 4 vertices and 2 more to join them: 20 vertices
    // in one strip are 18 triangles. Closing the rings repeats a point in each, which makes 22.
    // With runs of 7, the 12 particles give one full run and no second to join it to.
    const struct {
        const char* operators;
        std::vector<uintptr_t> triangles;
    } cases[] = {
        {"pointemitters count:5\nrenderbillboards",                              {10}},
        {"renderflatquad\nrenderkite\npointemitters count:5",                    {10, 10}},
        {"pointemitters count:5\nrendertoffee\nrenderrain",                      {20, 10}},
        {"pointemitters count:3\nrenderstrip",                                   {}},
        {"pointemitters count:4\nrenderstrip",                                   {2}},
        {"ringemitter segments:4 count:3\nrenderstripsegments count:4",          {2 * (2 * 4 + 2) - 2}},
        {"ringemitter segments:4 count:3\nrenderstripsegments count:4 closed:1", {2 * (2 * 5 + 2) - 2}},
        {"ringemitter segments:4 count:3\nrenderstripsegments count:7",          {}},
        {"gridemitter\nrenderbillboards",                                        {}},
        {"pointemitters\ngridemitter lifespan:0\nrenderbillboards",              {2}},
        {"pointemitters count:2\ngridemitter collumns:5\nrenderbillboards",      {4}},
        {"pointemitters count:5\nrenderbillboards enabled:0",                    {}},
    };
    for (const auto& [operators, triangles] : cases) {
        const VQPE_SYSTEM* system = MakeSystem(operators);
        Update(1);
        EXPECT_EQ(CountDrawn(), triangles) << operators;
        VQPE_groupDelete(system->group);
    }
}

TEST_F(OutputsTest, ACulledSystemOnlyMoves)
{
    VQPE_SYSTEM* system = MakeSystem("pointemitters\nrenderbillboards");
    system->isVisible = [](const VQPE_SYSTEM*) { return false; };
    Update(2);
    EXPECT_EQ(CountDrawn(), std::vector<uintptr_t>{});
    system->isVisible = [](const VQPE_SYSTEM*) { return true; };
    // Two passes out of sight have left two particles. A step of 0 adds none, yet the system must
    // still be drawn: 2 * 2 = 4 triangles.
    Update(1, 0);
    EXPECT_EQ(CountDrawn(), std::vector<uintptr_t>{4}) << "a second camera, to which time stands still";
}

TEST_F(OutputsTest, DrawsInTheContextThatTheFileNames)
{
    const uint32_t overlay = VQ_CONTEXT_create("Overlay"), world = VQ_CONTEXT_find(0)->id;
    // Makes sure which context is current, because an effect that names an unknown one is drawn
    // there.
    VQ_CONTEXT_select(world);
    MakeSystem("pointemitters count:3\nsetrenderstates context:overlay\nrenderbillboards");
    MakeSystem("pointemitters\nsetrenderstates context:nowhere\nrenderbillboards");
    Update(1);
    // Updating an effect meant for another context must not leave that one selected.
    EXPECT_EQ(VQ_CONTEXT_getCurrentId(), world);
    EXPECT_EQ(CountDrawn(VQ_CONTEXT_find(overlay)), std::vector<uintptr_t>{6});
    EXPECT_EQ(CountDrawn(VQ_CONTEXT_find(world)), std::vector<uintptr_t>{2});
}

TEST_F(OutputsTest, ShowsItsColoursAndTextures)
{
    // The frame is one row after another, so the index is row times width plus column.
    constexpr int MIDDLE = HEIGHT / 2 * WIDTH + WIDTH / 2;
    // The two rows with alpha 0 differ only in their blending: adding ignores alpha and shows
    // blue, while alpha blending leaves the black screen.
    const struct {
        const char* operators;
        uint32_t pixel;
    } cases[] = {
        {"renderbillboards size:3", WHITE},
        {"rgbacolorinit color:(255,0,0,9)\nrenderbillboards size:3", RED},
        {"rgbacolorinit color:(511,256,0,9)\nrenderbillboards size:3", RED},  // only the low 8 bits count
        {"setrenderstates texture:$(VQ)/default\nrenderbillboards size:3", RED},
        {"setrenderstates blend:add\nrgbacolorinit color:(0,0,255,0)\nrenderbillboards size:3", BLUE},
        {"setrenderstates blend:alpha\nrgbacolorinit color:(0,0,255,0)\nrenderbillboards size:3", BLACK},
        {"renderkite size:3", BLACK},  // it has no direction
        {"wind direction:(1,0,0)\nsetrenderstates cull:none\nrenderkite size:3", WHITE},
        {"setrenderstates cull:none\nrenderrain width:3 direction:(0,1,0) color:(0,255,0,255)", GREEN},
        {"setrenderstates cull:none\nrenderrain width:3 direction:(0,9,0) fadedistancefar:9 fadecolor:(0,0,255,0)",
         BLUE},
        {"setrenderstates cull:none\nrenderflatquad size:3", WHITE},
    };
    // The OR fills in the alpha bits, so only red, green and blue are compared. Each row gets one
    // emitter in front, which places a particle at the origin.
    for (const auto& [operators, pixel] : cases)
        EXPECT_EQ(Show("pointemitters\n" + std::string(operators))[MIDDLE] | BLACK, pixel) << operators;
}
