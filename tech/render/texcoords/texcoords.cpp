/*
 * Turns a list of command words into one texture-coordinate matrix. VQ_TCMOD_evaluate starts from
 * the identity and loops until it reads a zero word; COMMAND_READER hands out the operands, the
 * chosen clock turns rates and waves into angles or offsets, and the VQ_UVMTX functions apply
 * them. Each command works on the matrix left by those before it, so their order matters. Every
 * case must read exactly its own operands, or the next one is taken for a command.
 */
#include "render/texcoords/texcoords.h"

#include <bit>
#include <cmath>

#include "base/debug/debug.h"
#include "base/maths/maths.h"
#include "render/library/library.h"

namespace {

/// Takes the operands of the commands, one after the other.
class COMMAND_READER
{
public:
    explicit COMMAND_READER(const uint32_t* commands) : m_next(commands) {}
    uint32_t ReadWord() { return *m_next++; }
    float ReadFloat() { return std::bit_cast<float>(ReadWord()); }
    /// Braces keep the order.
    VQ_TCMOD_WAVE ReadWave() { return {ReadWord(), ReadFloat(), ReadFloat(), ReadFloat(), ReadFloat()}; }

private:
    const uint32_t* m_next;
};

/// Cycles since the clock began. Whole periods are dropped first, so that the phase stays exact after days.
float countCycles(const VQ_CLOCK& clock, double perSecond)
{
    if (perSecond == 0)
        return 0;
    // A rate of 0.25 has a period of 4 s: with 10 seconds and a fraction of 0.5 this gives (2 +
    // 0.5) * 0.25 = 0.625 cycles. A negative rate gives the same count with a minus sign.
    return static_cast<float>((std::fmod(clock.seconds, 1 / perSecond) + clock.fraction) * perSecond);
}

float VQ_TCMOD_wave(const VQ_CLOCK& clock, const VQ_TCMOD_WAVE& wave)
{
    if (!DEBUG_expect(wave.type == 0, "wave->type==0", "Encountered illegal/unsupported tcMod waveform type!"))
        return wave.base;
    // Base 1, amplitude 0.5 and phase 0.25 give 1.5 at time 0, the top of the sine.
    return wave.base + wave.amplitude * std::sin(2 * MATH_PI * (countCycles(clock, wave.frequency) + wave.phase));
}

void showFrame(const VQ_CLOCK& clock, uint32_t uFrameCount, uint32_t vFrameCount, float secondsPerFrame, VQ_UVMTX* out)
{
    if (!DEBUG_expect(uFrameCount > 0, "uFrameCount > 0", "invalid 'fu' integer used in 'VQ_TCMOD_CMD_ANIM_0' command!") ||
        !DEBUG_expect(vFrameCount > 0, "vFrameCount > 0", "invalid 'fv' integer used in 'VQ_TCMOD_CMD_ANIM_0' command!"))
        return;
    double frame = 0;
    if (secondsPerFrame > 0) {
        const double time = static_cast<double>(clock.seconds) + clock.fraction;
        // Frames run along a row, then down. With 4 across, 2 down and 0.1 s each, 0.65 s is frame
        // 6: 6 / 4 = 1.5 means row 1, so u moves by 0.5 and v by 1 / 2. The product is taken in
        // double, where two large counts cannot overflow.
        frame = std::fmod(std::floor(time / secondsPerFrame), static_cast<double>(uFrameCount) * vFrameCount);
    }
    const double row = std::floor(frame / uFrameCount);
    VQ_UVMTX_translate(out, static_cast<float>(frame / uFrameCount - row), static_cast<float>(row / vFrameCount));
}

VQ_CLOCK selectClock(uint32_t _tcMod_timer, const VQ_CLOCK& current)
{
    const bool isKnown = DEBUG_expect(_tcMod_timer < VQ_TIMER_TYPES,
                                      "((_tcMod_timer==VQ_TIMER_TYPE_RUNNING)||(_tcMod_timer==VQ_TIMER_TYPE_PAUSED)||"
                                      "(_tcMod_timer==VQ_TIMER_TYPE_CONSTANT))",
                                      "Encountered illegal/unsupported tcMod timer type!");
    // The check also guards the index; an unknown timer keeps the clock in use.
    return isKnown ? vq.clocks[_tcMod_timer] : current;
}

/// Changes both rows and moves the result so that the texture's centre stays where it was.
template<class Change>
void transformRows(VQ_UVMTX* matrix, Change change)
{
    auto& m = matrix->m;
    // Adds where the centre (0.5, 0.5) lands before the change; the second loop takes off where it
    // lands afterwards. Scaling the identity by 2 gives 0.5 - 1 = -0.5, and 0.5 * 2 - 0.5 is 0.5
    // again.
    for (int axis = 0; axis < 2; ++axis)
        m[3][axis] += 0.5f * (m[0][axis] + m[1][axis]);
    change(m[0][0], m[0][1]);
    change(m[1][0], m[1][1]);
    for (int axis = 0; axis < 2; ++axis)
        m[3][axis] -= 0.5f * (m[0][axis] + m[1][axis]);
}

}  // namespace

void VQ_TCMOD_evaluate(const uint32_t* commands, VQ_UVMTX* out)
{
    VQ_UVMTX_identity(out);
    if (!commands)
        return;
    COMMAND_READER in(commands);
    VQ_CLOCK clock = VQ_getClock(vq.rs.timer);
    // The longest command takes five operands, so six zeros after a cut-off list feed it and still
    // leave one to end the loop.
    while (const uint32_t command = in.ReadWord()) {
        switch (command) {
        case VQ_TCMOD_CMD_TIMER:
            clock = selectClock(in.ReadWord(), clock);
            break;
        case VQ_TCMOD_CMD_ROTATE:
            VQ_UVMTX_rotate(out, 2 * MATH_PI * countCycles(clock, in.ReadFloat() / 360.0));
            break;
        case VQ_TCMOD_CMD_ROTATE_WAVE:
            VQ_UVMTX_rotate(out, 2 * MATH_PI * VQ_TCMOD_wave(clock, in.ReadWave()));
            break;
        case VQ_TCMOD_CMD_SCALE:
            VQ_UVMTX_scale(out, in.ReadFloat());
            break;
        case VQ_TCMOD_CMD_SCALE_WAVE:
            VQ_UVMTX_scale(out, VQ_TCMOD_wave(clock, in.ReadWave()));
            break;
        case VQ_TCMOD_CMD_TRANSLATE: {
            // Read on its own line because C++ does not fix the order in which arguments are
            // evaluated; u and v could change places.
            const float u = in.ReadFloat();
            VQ_UVMTX_translate(out, u, in.ReadFloat());
            break;
        }
        case VQ_TCMOD_CMD_TRANSLATE_U_WAVE:
            VQ_UVMTX_translate(out, VQ_TCMOD_wave(clock, in.ReadWave()), 0);
            break;
        case VQ_TCMOD_CMD_TRANSLATE_V_WAVE:
            VQ_UVMTX_translate(out, 0, VQ_TCMOD_wave(clock, in.ReadWave()));
            break;
        case VQ_TCMOD_CMD_SCROLL: {
            const float u = countCycles(clock, in.ReadFloat());
            VQ_UVMTX_translate(out, u, countCycles(clock, in.ReadFloat()));
            break;
        }
        case VQ_TCMOD_CMD_ANIM_0: {
            const uint32_t across = in.ReadWord(), down = in.ReadWord();
            showFrame(clock, across, down, in.ReadFloat(), out);
            break;
        }
        default:
            DEBUG_expect(false, "tcMod command", "Encountered illegal/unsupported tcMod command!");
        }
    }
}

void VQ_UVMTX_identity(VQ_UVMTX* matrix)
{
    *matrix = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 0}}};
}

void VQ_UVMTX_scale(VQ_UVMTX* matrix, float factor)
{
    transformRows(matrix, [=](float& x, float& y) {
        x *= factor;
        y *= factor;
    });
}

void VQ_UVMTX_rotate(VQ_UVMTX* matrix, float angle)
{
    float sine, cosine;
    MATH_sinCos(angle, &sine, &cosine);
    transformRows(matrix, [=](float& x, float& y) {
        const float oldX = x;
        x = cosine * x + sine * y;
        y = cosine * y - sine * oldX;
    });
}

void VQ_UVMTX_translate(VQ_UVMTX* matrix, float u, float v)
{
    auto& m = matrix->m;
    const float squared = m[0][0] * m[0][0] + m[1][0] * m[1][0];
    if (squared == 0)
        return;  // a wave has scaled the texture down to a point
    // A scroll keeps its speed when the texture is scaled.
    const float scale = 1 / std::sqrt(squared);
    // The offset turns with the texture but keeps its length: after a scale by 2, u = 0.25 adds
    // 0.5 * (0.25 * 2) = 0.25.
    m[3][0] += scale * (u * m[0][0] + v * m[1][0]);
    m[3][1] += scale * (u * m[0][1] + v * m[1][1]);
}
