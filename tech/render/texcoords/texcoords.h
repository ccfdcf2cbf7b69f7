/// Texture-coordinate modifiers: commands of a material's stage that scroll, turn, scale or flip through its texture as
/// time goes on. Main thread.
#pragma once
#include <cstdint>

/// A coordinate (u, v) becomes (u, v) x the first two rows + the last one. The third column stays as it is.
struct VQ_UVMTX {
    float m[4][3];
};

/// Each command is followed by its operands: words, or floats as their bits.
enum VQ_TCMOD_CMD : uint32_t {
    VQ_TCMOD_CMD_END = 0,
    VQ_TCMOD_CMD_TIMER = 1,           ///< VQ_TIMER_TYPE: the clock of the commands after it.
    VQ_TCMOD_CMD_ROTATE = 0x10,       ///< Degrees per second.
    VQ_TCMOD_CMD_ROTATE_WAVE = 0x11,  ///< A wave, in turns.
    VQ_TCMOD_CMD_SCALE = 0x20,        ///< Factor.
    VQ_TCMOD_CMD_SCALE_WAVE = 0x21,   ///< A wave.
    VQ_TCMOD_CMD_TRANSLATE = 0x30,    ///< u, v.
    VQ_TCMOD_CMD_TRANSLATE_U_WAVE = 0x31,
    VQ_TCMOD_CMD_TRANSLATE_V_WAVE = 0x32,
    VQ_TCMOD_CMD_SCROLL = 0x60,  ///< u and v, in textures per second.
    VQ_TCMOD_CMD_ANIM_0 = 0x80,  ///< Frames across and down (words), seconds per frame.
};

/// Five operands: 0 for a sine, base, amplitude, phase in cycles, cycles per second.
struct VQ_TCMOD_WAVE {
    uint32_t type;
    float base, amplitude, phase, frequency;
};

/// So many zeros must follow the commands in memory: they end a list that has no end, even in the middle of a command.
constexpr uint32_t VQ_TCMOD_PADDING_WORDS = 6;

void VQ_TCMOD_evaluate(const uint32_t* commands, VQ_UVMTX* out);  ///< Null: no change. Begins with the clock of vq.rs.

void VQ_UVMTX_identity(VQ_UVMTX* matrix);
void VQ_UVMTX_scale(VQ_UVMTX* matrix, float factor);  ///< About the texture's centre.
void VQ_UVMTX_rotate(VQ_UVMTX* matrix, float angle);  ///< About the texture's centre.
void VQ_UVMTX_translate(VQ_UVMTX* matrix, float u, float v);
