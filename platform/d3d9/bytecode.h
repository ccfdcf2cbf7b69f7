/// The byte code of vertex and pixel programs, versions vs_1_1 and ps_1_1: what the assembler writes and the device
/// translates. A program is its version, its operations and an end token.
#pragma once
#include <d3d9.h>
#include <span>
#include <string_view>
#include <vector>

namespace direct3d {

enum PROGRAM_KIND : uint8_t { VERTEX_PROGRAM = 1, PIXEL_PROGRAM = 2 };

constexpr DWORD VERTEX_VERSION = D3DVS_VERSION(1, 1), PIXEL_VERSION = D3DPS_VERSION(1, 1);
constexpr WORD CODE_NOP = 0, CODE_DCL = 31, CODE_TEXCOORD = 64, CODE_TEXKILL = 65, CODE_TEX = 66, CODE_DEF = 81;

enum REGISTER_FILE : uint8_t {
    FILE_TEMPORARY, FILE_INPUT, FILE_CONSTANT, FILE_ADDRESS_OR_TEXTURE, FILE_POSITION, FILE_COLOUR, FILE_COORDINATES,
};
struct REGISTER_RANGE {
    PROGRAM_KIND kind;
    REGISTER_FILE file;
    const char* name;  ///< Without its number.
    UINT count;
    bool isReadable, isWritable;
};

struct INSTRUCTION {
    WORD code;
    const char* name;
    int kinds;  ///< The programs that have it.
    UINT sources;
    UINT rows;               ///< How many registers the last source stands for, if it is a matrix.
    const char* expression;  ///< In GLSL: $0, $1 ... are the sources, $d the destination's number.
};

enum SOURCE_MODIFIER : uint8_t {
    MODIFIER_NONE, MODIFIER_NEGATE, MODIFIER_BIAS, MODIFIER_BIAS_NEGATE, MODIFIER_SIGN, MODIFIER_SIGN_NEGATE,
    MODIFIER_INVERT, MODIFIER_COUNT,
};
constexpr BYTE SWIZZLE_NONE = 0xE4, MASK_ALL = 0xF;  ///< x, y, z, w: two bits each; a bit each.

struct OPERAND {
    const REGISTER_RANGE* range;
    UINT number;
    BYTE mask = MASK_ALL, swizzle = SWIZZLE_NONE;
    SOURCE_MODIFIER modifier = MODIFIER_NONE;
    bool isRelative = false;  ///< The address register is added to the number.
    bool isClamped = false;   ///< A result: to 0..1.
    int shift = 0;            ///< A result: times 2 to this.
};

struct OPERATION {
    const INSTRUCTION* instruction;
    bool isPaired = false;  ///< Runs at the same time as the one before it.
    OPERAND destination;
    OPERAND sources[3];
    float values[4];         ///< A constant's.
    UINT usage, usageIndex;  ///< A declared input's.
};

const INSTRUCTION* findInstruction(PROGRAM_KIND kind, std::string_view name);
std::span<const REGISTER_RANGE> getRegisterRanges();
/// What is wrong with the operation; null when nothing is.
const char* checkOperation(const OPERATION& operation);

void encodeOperation(const OPERATION& operation, std::vector<DWORD>* tokens);
/// Returns the program's tokens; none when it is not a program of that kind that the device knows.
std::span<const DWORD> decodeProgram(PROGRAM_KIND kind, const DWORD* tokens, std::vector<OPERATION>* operations);
constexpr DWORD END_TOKEN = 0xFFFF;

}  // namespace direct3d
