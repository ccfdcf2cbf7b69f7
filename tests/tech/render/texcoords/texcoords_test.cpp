/*
 * Runs lists of texture coordinate commands at set clock times and checks where they move one
 * point. A list is made of 32-bit words, a command followed by its operands, with floats stored as
 * their bits. The resulting matrix is applied to the point by hand, so the expected values can be
 * worked out on paper.
 */
#include "render/texcoords/texcoords.h"

#include <bit>

#include "render/library/library.h"
#include "tests/support/platform_test.h"

namespace {

constexpr uint32_t bits(float value)
{
    return std::bit_cast<uint32_t>(value);
}

}  // namespace

class TexcoordsTest : public PlatformTest
{
protected:
    using Point = std::array<float, 2>;

    /// Where the commands move the coordinate (1, 0.25). The clocks stand at the seconds given.
    static Point Move(std::vector<uint32_t> commands, uint32_t seconds, float fraction)
    {
        vq.clocks[VQ_TIMER_TYPE_RUNNING] = {0, seconds, fraction};
        vq.clocks[VQ_TIMER_TYPE_CONSTANT] = {0, 2, 0};
        // The evaluation is not told the length of the list. The zeros added here end it and stand
        // in for operands that a short list lacks.
        commands.resize(commands.size() + VQ_TCMOD_PADDING_WORDS);
        VQ_UVMTX matrix;
        VQ_TCMOD_evaluate(commands.data(), &matrix);
        const auto& m = matrix.m;
        // The point is a row vector with u = 1 and v = 0.25. Row 3 of the matrix holds the
        // translation, and row 2 has no part in it.
        const auto along = [&](int axis) { return m[0][axis] + 0.25f * m[1][axis] + m[3][axis]; };
        return {along(0), along(1)};
    }
    static void ExpectNear(const Point& point, const Point& expected, const char* what)
    {
        EXPECT_NEAR(point[0], expected[0], 1e-5f) << what;
        EXPECT_NEAR(point[1], expected[1], 1e-5f) << what;
    }
    // The clocks are global and would otherwise carry over into the next test.
    ~TexcoordsTest() override { vq = {}; }
};

TEST_F(TexcoordsTest, MovesCoordinatesWithTime)
{
    const uint32_t half = bits(0.5f), one = bits(1), two = bits(2), quarter = bits(0.25f);
    // Scrolling drops whole turns: 0.5 * 3.5 = 1.75 moves u by 0.75. Waves take form, base,
    // amplitude, phase and frequency: 1 + 0.5 * sin(2 pi * 0.25 * 5) = 1.5. Of eight frames of 0.1
    // s, 1.25 s reaches number 12, and 12 % 8 = 4 begins the second row, so v grows by 1/2. A
    // scroll keeps its speed after a scale, but a translation is scaled too. 65536 * 65536 frames
    // would wrap to 0 in 32 bits.
    const struct {
        const char* what;
        std::vector<uint32_t> commands;
        uint32_t seconds;
        float fraction;
        Point moved;
    } cases[] = {
        {"nothing", {}, 1, 0, {1, 0.25f}},
        {"scaled about the centre", {VQ_TCMOD_CMD_SCALE, two}, 0, 0, {1.5f, 0}},
        {"a quarter turn in a second", {VQ_TCMOD_CMD_ROTATE, bits(90)}, 1, 0, {0.25f, 0}},
        {"scrolled", {VQ_TCMOD_CMD_SCROLL, half, 0}, 3, 0.5f, {1.75f, 0.25f}},
        {"scrolled back for ten days", {VQ_TCMOD_CMD_SCROLL, bits(-0.25f), 0}, 864'000, 0.5f, {0.875f, 0.25f}},
        {"scrolled as fast as without the scale",
         {VQ_TCMOD_CMD_SCALE, two, VQ_TCMOD_CMD_SCROLL, 0, half},
         1,
         0,
         {1.5f, 0.5f}},
        {"moved", {VQ_TCMOD_CMD_TRANSLATE, half, quarter}, 0, 0, {1.5f, 0.5f}},
        {"at the top of a wave", {VQ_TCMOD_CMD_TRANSLATE_U_WAVE, 0, one, half, 0, quarter}, 5, 0, {2.5f, 0.25f}},
        {"a wave half a cycle on", {VQ_TCMOD_CMD_TRANSLATE_V_WAVE, 0, 0, one, half, quarter}, 1, 0, {1, -0.75f}},
        {"turned by a wave", {VQ_TCMOD_CMD_ROTATE_WAVE, 0, quarter, 0, 0, 0}, 0, 0, {0.25f, 0}},
        {"the fifth of eight frames", {VQ_TCMOD_CMD_ANIM_0, 4, 2, bits(0.1f)}, 1, 0.25f, {1, 0.75f}},
        {"the other clock",
         {VQ_TCMOD_CMD_TIMER, VQ_TIMER_TYPE_CONSTANT, VQ_TCMOD_CMD_SCROLL, quarter, 0},
         1,
         0,
         {1.5f, 0.25f}},
        {"scaled to nothing, then moved",
         {VQ_TCMOD_CMD_SCALE_WAVE, 0, 0, 0, 0, 0, VQ_TCMOD_CMD_TRANSLATE, one, one},
         0,
         0,
         {0.5f, 0.5f}},
        {"frames without duration", {VQ_TCMOD_CMD_ANIM_0, 2, 2, 0}, 3, 0, {1, 0.25f}},
        {"more frames than 32 bits count", {VQ_TCMOD_CMD_ANIM_0, 65536, 65536, one}, 32768, 0, {1.5f, 0.25f}},
        {"a list without its end", {VQ_TCMOD_CMD_SCROLL}, 3, 0, {1, 0.25f}},
    };
    for (const auto& row : cases)
        ExpectNear(Move(row.commands, row.seconds, row.fraction), row.moved, row.what);
}

TEST_F(TexcoordsTest, ReportsWhatItCannotDoAndGoesOn)
{
    const uint32_t one = bits(1);
    const struct {
        const char* assertion;
        std::vector<uint32_t> commands;
    } cases[] = {
        {"unsupported tcMod command", {0x77}},
        {"unsupported tcMod timer type", {VQ_TCMOD_CMD_TIMER, 3}},
        {"unsupported tcMod waveform type", {VQ_TCMOD_CMD_TRANSLATE_U_WAVE, 1, 0, one, one, one}},
        {"invalid 'fu' integer", {VQ_TCMOD_CMD_ANIM_0, 0, 1, one}},
        {"invalid 'fv' integer", {VQ_TCMOD_CMD_ANIM_0, 1, 0, one}},
    };
    // The pair is copied, because the commands are extended below.
    for (auto [assertion, commands] : cases) {
        expectAssert(assertion);
        // The translation shows that a faulty command is passed over together with its operands: u
        // goes from 1 to 2, as if the translation stood alone.
        commands.insert(commands.end(), {VQ_TCMOD_CMD_TRANSLATE, one, 0});
        ExpectNear(Move(commands, 1, 0), {2, 0.25f}, assertion);
    }
}
