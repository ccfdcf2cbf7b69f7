#include "bytecode.h"
#include <algorithm>
#include <bit>

namespace direct3d {

static constexpr int BOTH = VERTEX_PROGRAM | PIXEL_PROGRAM;

static constexpr INSTRUCTION INSTRUCTIONS[] = {
    {CODE_NOP, "nop",  BOTH,           0, 0, nullptr},
    {1,  "mov",        BOTH,           1, 0, "$0"},
    {2,  "add",        BOTH,           2, 0, "$0 + $1"},
    {3,  "sub",        BOTH,           2, 0, "$0 - $1"},
    {4,  "mad",        BOTH,           3, 0, "$0 * $1 + $2"},
    {5,  "mul",        BOTH,           2, 0, "$0 * $1"},
    {6,  "rcp",        VERTEX_PROGRAM, 1, 0, "vec4(1.0 / $0.x)"},
    {7,  "rsq",        VERTEX_PROGRAM, 1, 0, "vec4(inversesqrt(abs($0.x)))"},
    {8,  "dp3",        BOTH,           2, 0, "vec4(dot($0.xyz, $1.xyz))"},
    {9,  "dp4",        VERTEX_PROGRAM, 2, 0, "vec4(dot($0, $1))"},
    {10, "min",        VERTEX_PROGRAM, 2, 0, "min($0, $1)"},
    {11, "max",        VERTEX_PROGRAM, 2, 0, "max($0, $1)"},
    {12, "slt",        VERTEX_PROGRAM, 2, 0, "vec4(lessThan($0, $1))"},
    {13, "sge",        VERTEX_PROGRAM, 2, 0, "vec4(greaterThanEqual($0, $1))"},
    {14, "exp",        VERTEX_PROGRAM, 1, 0, "vec4(exp2($0.x))"},
    {15, "log",        VERTEX_PROGRAM, 1, 0, "vec4(log2(abs($0.x)))"},
    {16, "lit",        VERTEX_PROGRAM, 1, 0, "lit($0)"},
    {17, "dst",        VERTEX_PROGRAM, 2, 0, "vec4(1.0, $0.y * $1.y, $0.z, $1.w)"},
    {18, "lrp",        PIXEL_PROGRAM,  3, 0, "mix($2, $1, $0)"},
    {19, "frc",        VERTEX_PROGRAM, 1, 0, "fract($0)"},
    {20, "m4x4",       VERTEX_PROGRAM, 2, 4, "vec4(dot($0, $1), dot($0, $2), dot($0, $3), dot($0, $4))"},
    {21, "m4x3",       VERTEX_PROGRAM, 2, 3, "vec4(dot($0, $1), dot($0, $2), dot($0, $3), 0.0)"},
    {22, "m3x4",       VERTEX_PROGRAM, 2, 4,
     "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), dot($0.xyz, $3.xyz), dot($0.xyz, $4.xyz))"},
    {23, "m3x3",       VERTEX_PROGRAM, 2, 3,
     "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), dot($0.xyz, $3.xyz), 0.0)"},
    {24, "m3x2",       VERTEX_PROGRAM, 2, 2, "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), 0.0, 0.0)"},
    {CODE_DCL, "dcl",  VERTEX_PROGRAM, 0, 0, nullptr},
    {CODE_TEXCOORD, "texcoord", PIXEL_PROGRAM, 0, 0, "vec4(clamp(coordinate$d.xyz, 0.0, 1.0), 1.0)"},
    {CODE_TEXKILL, "texkill",   PIXEL_PROGRAM, 0, 0, nullptr},
    {CODE_TEX, "tex",  PIXEL_PROGRAM,  0, 0, "sample$d()"},
    {78, "expp",       VERTEX_PROGRAM, 1, 0, "vec4(exp2(floor($0.x)), fract($0.x), exp2($0.x), 1.0)"},
    {79, "logp",       VERTEX_PROGRAM, 1, 0, "logp($0.x)"},
    {80, "cnd",        PIXEL_PROGRAM,  3, 0, "($0.a > 0.5 ? $1 : $2)"},
    {CODE_DEF, "def",  BOTH,           0, 0, nullptr},
};

static constexpr REGISTER_RANGE REGISTERS[] = {
    {VERTEX_PROGRAM, FILE_TEMPORARY,          "r",    12, true,  true},
    {VERTEX_PROGRAM, FILE_INPUT,              "v",    16, true,  false},
    {VERTEX_PROGRAM, FILE_CONSTANT,           "c",    96, true,  false},
    {VERTEX_PROGRAM, FILE_ADDRESS_OR_TEXTURE, "a",    1,  false, true},
    {VERTEX_PROGRAM, FILE_POSITION,           "oPos", 3,  false, true},  // Its others are oFog and oPts.
    {VERTEX_PROGRAM, FILE_COLOUR,             "oD",   2,  false, true},
    {VERTEX_PROGRAM, FILE_COORDINATES,        "oT",   4,  false, true},
    {PIXEL_PROGRAM,  FILE_TEMPORARY,          "r",    2,  true,  true},
    {PIXEL_PROGRAM,  FILE_INPUT,              "v",    2,  true,  false},
    {PIXEL_PROGRAM,  FILE_CONSTANT,           "c",    8,  true,  false},
    {PIXEL_PROGRAM,  FILE_ADDRESS_OR_TEXTURE, "t",    4,  true,  true},
};

std::span<const REGISTER_RANGE> getRegisterRanges()
{
    return REGISTERS;
}

const INSTRUCTION* findInstruction(PROGRAM_KIND kind, std::string_view name)
{
    const auto row = std::ranges::find_if(INSTRUCTIONS,
                                          [&](const INSTRUCTION& row) { return row.kinds & kind && row.name == name; });
    return row == std::end(INSTRUCTIONS) ? nullptr : row;
}

static bool writesRegister(const INSTRUCTION& instruction)
{
    return instruction.expression || instruction.code == CODE_TEXKILL;
}

const char* checkOperation(const OPERATION& operation)
{
    const INSTRUCTION& instruction = *operation.instruction;
    if (instruction.code == CODE_NOP)
        return nullptr;
    const OPERAND& destination = operation.destination;
    if (destination.number >= destination.range->count)
        return "there is no such register";
    if (instruction.code == CODE_DEF)
        return destination.range->file == FILE_CONSTANT ? nullptr : "only constants are defined";
    if (instruction.code == CODE_DCL)
        return destination.range->file == FILE_INPUT ? nullptr : "only inputs are declared";
    if (writesRegister(instruction) && !destination.range->isWritable)
        return "this register cannot be written";
    const bool isSampler = instruction.code >= CODE_TEXCOORD && instruction.code <= CODE_TEX;
    if (isSampler && destination.range->file != FILE_ADDRESS_OR_TEXTURE)
        return "this instruction needs a texture register";
    for (UINT i = 0; i < instruction.sources; ++i) {
        const OPERAND& source = operation.sources[i];
        const UINT last = source.number + (i + 1 == instruction.sources && instruction.rows ? instruction.rows - 1 : 0);
        if (last >= source.range->count && !source.isRelative)
            return "there is no such register";
        if (!source.range->isReadable)
            return "this register cannot be read";
        if (source.isRelative && source.range->file != FILE_CONSTANT)
            return "only constants have an address";
    }
    return nullptr;
}

// ---- Tokens ---------------------------------------------------------------------------------------------------------
// A register: its number in bits 0 to 10, its file in bits 28 to 30, bit 31 set.

static constexpr DWORD REGISTER_MARK = 0x80000000, RELATIVE_MARK = 0x2000, CLAMP_MARK = 0x100000,
                       PAIR_MARK = 0x40000000;
static constexpr DWORD COMMENT_CODE = 0xFFFE;

static DWORD encodeRegister(const OPERAND& operand)
{
    return REGISTER_MARK | static_cast<DWORD>(operand.range->file) << 28 | operand.number;
}

static DWORD encodeDestination(const OPERAND& operand)
{
    return encodeRegister(operand) | static_cast<DWORD>(operand.mask) << 16 | (operand.isClamped ? CLAMP_MARK : 0) |
           (static_cast<DWORD>(operand.shift) & 0xF) << 24;
}

static DWORD encodeSource(const OPERAND& operand)
{
    return encodeRegister(operand) | static_cast<DWORD>(operand.swizzle) << 16 |
           static_cast<DWORD>(operand.modifier) << 24 | (operand.isRelative ? RELATIVE_MARK : 0);
}

void encodeOperation(const OPERATION& operation, std::vector<DWORD>* tokens)
{
    const INSTRUCTION& instruction = *operation.instruction;
    tokens->push_back(instruction.code | (operation.isPaired ? PAIR_MARK : 0));
    if (instruction.code == CODE_NOP)
        return;
    if (instruction.code == CODE_DCL)
        tokens->push_back(REGISTER_MARK | operation.usage | operation.usageIndex << 16);
    tokens->push_back(encodeDestination(operation.destination));
    for (UINT i = 0; i < instruction.sources; ++i)
        tokens->push_back(encodeSource(operation.sources[i]));
    if (instruction.code == CODE_DEF) {
        for (const float value : operation.values)
            tokens->push_back(std::bit_cast<DWORD>(value));
    }
}

static bool decodeRegister(PROGRAM_KIND kind, DWORD token, OPERAND* operand)
{
    const auto range = std::ranges::find_if(
        REGISTERS, [&](const REGISTER_RANGE& row) { return row.kind == kind && row.file == (token >> 28 & 7); });
    operand->range = range;
    operand->number = token & 0x7FF;
    return token & REGISTER_MARK && range != std::end(REGISTERS) && !(token & 0x1800);
}

static bool decodeDestination(PROGRAM_KIND kind, DWORD token, OPERAND* operand)
{
    operand->mask = token >> 16 & 0xF;
    operand->isClamped = token & CLAMP_MARK;
    operand->shift = static_cast<int>(token << 4) >> 28;  // Four bits with their sign.
    return decodeRegister(kind, token, operand);
}

static bool decodeSource(PROGRAM_KIND kind, DWORD token, OPERAND* operand)
{
    operand->swizzle = token >> 16 & 0xFF;
    operand->modifier = static_cast<SOURCE_MODIFIER>(token >> 24 & 0xF);
    operand->isRelative = kind == VERTEX_PROGRAM && token & RELATIVE_MARK;
    return decodeRegister(kind, token, operand) && operand->modifier < MODIFIER_COUNT;
}

/// Returns the token after the operation; null when it is none.
static const DWORD* decodeOperation(PROGRAM_KIND kind, const DWORD* token, OPERATION* operation)
{
    const DWORD code = *token & 0xFFFF;
    const auto row = std::ranges::find_if(INSTRUCTIONS,
                                          [&](const INSTRUCTION& row) { return row.kinds & kind && row.code == code; });
    if (row == std::end(INSTRUCTIONS) || *token & REGISTER_MARK)
        return nullptr;
    operation->instruction = row;
    operation->isPaired = *token++ & PAIR_MARK;
    if (code == CODE_NOP)
        return token;
    if (code == CODE_DCL) {
        if (!(*token & REGISTER_MARK))
            return nullptr;
        operation->usage = *token & 0xF;
        operation->usageIndex = *token++ >> 16 & 0xF;
    }
    if (!decodeDestination(kind, *token++, &operation->destination))
        return nullptr;
    for (UINT i = 0; i < row->sources; ++i) {
        if (!decodeSource(kind, *token++, &operation->sources[i]))
            return nullptr;
    }
    if (code == CODE_DEF) {
        for (float& value : operation->values)
            value = std::bit_cast<float>(*token++);
    }
    return checkOperation(*operation) ? nullptr : token;
}

std::span<const DWORD> decodeProgram(PROGRAM_KIND kind, const DWORD* tokens, std::vector<OPERATION>* operations)
{
    const DWORD* token = tokens;
    if (!token || *token++ != (kind == VERTEX_PROGRAM ? VERTEX_VERSION : PIXEL_VERSION))
        return {};
    while (*token != END_TOKEN) {
        if ((*token & (REGISTER_MARK | 0xFFFF)) == COMMENT_CODE) {
            token += 1 + (*token >> 16 & 0x7FFF);
            continue;
        }
        OPERATION operation = {};
        token = decodeOperation(kind, token, &operation);
        if (!token)
            return {};
        operations->push_back(operation);
    }
    return {tokens, token + 1};
}

}  // namespace direct3d
