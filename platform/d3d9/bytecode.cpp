/*
 * Turns operations of vertex and pixel programs into Direct3D 9 tokens and back, led by constant
 * tables of versions, instructions and registers. encodeOperation appends the tokens of one
 * operation. decodeProgram goes the other way: it finds the version by the first token, lets
 * DECODER take off one operation after another up to the end token, and checks the nesting of
 * blocks last. Both directions must keep the same order of tokens and the same bit positions. An
 * OPERATION points into the tables, and the place of a row there has a meaning, so rows are
 * referred to and not copied.
 */
#include "bytecode.h"
#include <algorithm>
#include <bit>

namespace direct3d {

// The last column is the first token of a program, for example 0xFFFE0101 for vs_1_1 and
// 0xFFFF0200 for ps_2_0. decodeProgram compares kind and token, so a pixel program given as a
// vertex program finds no row.
static constexpr PROGRAM_VERSION VERSIONS[] = {
    {VS_1_1, VERTEX_PROGRAM, "vs_1_1", D3DVS_VERSION(1, 1)}, {VS_2_0, VERTEX_PROGRAM, "vs_2_0", D3DVS_VERSION(2, 0)},
    {PS_1_1, PIXEL_PROGRAM, "ps_1_1", D3DPS_VERSION(1, 1)},  {PS_1_2, PIXEL_PROGRAM, "ps_1_2", D3DPS_VERSION(1, 2)},
    {PS_1_3, PIXEL_PROGRAM, "ps_1_3", D3DPS_VERSION(1, 3)},  {PS_1_4, PIXEL_PROGRAM, "ps_1_4", D3DPS_VERSION(1, 4)},
    {PS_2_0, PIXEL_PROGRAM, "ps_2_0", D3DPS_VERSION(2, 0)},
};

std::span<const PROGRAM_VERSION> getProgramVersions()
{
    // The span refers to a static table, so it stays valid for as long as the program runs.
    return VERSIONS;
}

// These are sets of version bits for the table below. NEW leaves out ps_1_1 to ps_1_4. PS_FROM_1_2
// is 8 | 16 and does not contain ps_1_4, so rows that hold there too add PS_1_4 themselves.
static constexpr int ALL = VERTEX_VERSIONS | PIXEL_VERSIONS, VERSIONS_2 = VS_2_0 | PS_2_0,
                     NEW = VERTEX_VERSIONS | PS_2_0, PS_FROM_1_2 = PS_1_2 | PS_1_3;

/// Bump maps move coordinates by a matrix of the stage. Nobody sets one here, and at first it is 0.
static constexpr INSTRUCTION INSTRUCTIONS[] = {
    {CODE_NOP, "nop",  ALL,             0, 0, nullptr},
    {1,  "mov",        ALL,             1, 0, "$0"},
    {2,  "add",        ALL,             2, 0, "$0 + $1"},
    {3,  "sub",        ALL,             2, 0, "$0 - $1"},
    {4,  "mad",        ALL,             3, 0, "$0 * $1 + $2"},
    {5,  "mul",        ALL,             2, 0, "$0 * $1"},
    {6,  "rcp",        NEW,             1, 0, "vec4(1.0 / $0.x)"},
    {7,  "rsq",        NEW,             1, 0, "vec4(inversesqrt(abs($0.x)))"},
    {8,  "dp3",        ALL,             2, 0, "vec4(dot($0.xyz, $1.xyz))"},
    {9,  "dp4",        NEW | PS_FROM_1_2 | PS_1_4, 2, 0, "vec4(dot($0, $1))"},
    {10, "min",        NEW,             2, 0, "min($0, $1)"},
    {11, "max",        NEW,             2, 0, "max($0, $1)"},
    {12, "slt",        VERTEX_VERSIONS, 2, 0, "vec4(lessThan($0, $1))"},
    {13, "sge",        VERTEX_VERSIONS, 2, 0, "vec4(greaterThanEqual($0, $1))"},
    {14, "exp",        NEW,             1, 0, "vec4(exp2($0.x))"},
    {15, "log",        NEW,             1, 0, "vec4(log2(abs($0.x)))"},
    {16, "lit",        VERTEX_VERSIONS, 1, 0, "lit($0)"},
    {17, "dst",        VERTEX_VERSIONS, 2, 0, "vec4(1.0, $0.y * $1.y, $0.z, $1.w)"},
    {18, "lrp",        VS_2_0 | PIXEL_VERSIONS, 3, 0, "mix($2, $1, $0)"},
    {19, "frc",        NEW,             1, 0, "fract($0)"},
    {20, "m4x4",       NEW,             2, 4, "vec4(dot($0, $1), dot($0, $2), dot($0, $3), dot($0, $4))"},
    {21, "m4x3",       NEW,             2, 3, "vec4(dot($0, $1), dot($0, $2), dot($0, $3), 0.0)"},
    {22, "m3x4",       NEW,             2, 4,
     "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), dot($0.xyz, $3.xyz), dot($0.xyz, $4.xyz))"},
    {23, "m3x3",       NEW,             2, 3,
     "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), dot($0.xyz, $3.xyz), 0.0)"},
    {24, "m3x2",       NEW,             2, 2, "vec4(dot($0.xyz, $1.xyz), dot($0.xyz, $2.xyz), 0.0, 0.0)"},
    {CODE_CALL, "call",         VS_2_0, 1, 0, nullptr},
    {CODE_CALLNZ, "callnz",     VS_2_0, 2, 0, nullptr},
    {CODE_LOOP, "loop",         VS_2_0, 2, 0, "for (int n = 0, aL0 = $1.y; n < min($1.x, 255); ++n, aL0 += $1.z) {"},
    {CODE_RET, "ret",           VS_2_0, 0, 0, nullptr},
    {CODE_ENDLOOP, "endloop",   VS_2_0, 0, 0, "}"},
    {CODE_LABEL, "label",       VS_2_0, 1, 0, nullptr},
    {CODE_DCL, "dcl",           NEW,    0, 0, nullptr},
    {32, "pow",        VERSIONS_2,      2, 0, "vec4(pow(abs($0.x), $1.x))"},
    {33, "crs",        VERSIONS_2,      2, 0, "vec4(cross($0.xyz, $1.xyz), 0.0)"},
    {34, "sgn",        VS_2_0,          3, 0, "sign($0)"},
    {35, "abs",        VERSIONS_2,      1, 0, "abs($0)"},
    {36, "nrm",        VERSIONS_2,      1, 0, "$0 * inversesqrt(max(dot($0.xyz, $0.xyz), 1e-37))"},
    {37, "sincos",     VERSIONS_2,      3, 0, "vec4(cos($0.x), sin($0.x), 0.0, 0.0)"},
    {CODE_REP, "rep",           VS_2_0, 1, 0, "for (int n = 0; n < min($0.x, 255); ++n) {"},
    {CODE_ENDREP, "endrep",     VS_2_0, 0, 0, "}"},
    {CODE_IF, "if",             VS_2_0, 1, 0, "if ($0) {"},
    {CODE_ELSE, "else",         VS_2_0, 0, 0, "} else {"},
    {CODE_ENDIF, "endif",       VS_2_0, 0, 0, "}"},
    {46, "mova",       VS_2_0,          1, 0, "$0"},
    {CODE_DEFB, "defb",         VS_2_0, 0, 0, nullptr},
    {CODE_DEFI, "defi",         VS_2_0, 0, 0, nullptr},
    {CODE_TEXCOORD, "texcoord", PS_1_1_TO_1_3, 0, 0, "vec4(clamp(coordinate$d.xyz, 0.0, 1.0), 1.0)"},
    {CODE_TEXCOORD, "texcrd",   PS_1_4, 1, 0, "$0"},
    {CODE_TEXKILL, "texkill",   PIXEL_VERSIONS, 0, 0, nullptr},
    {CODE_TEX, "tex",           PS_1_1_TO_1_3, 0, 0, "sample$d()"},
    {CODE_TEX, "texld",         PS_1_4, 1, 0, "look$d($0.xyz)"},
    {CODE_TEX, "texld",         PS_2_0, 2, 0, "look$1($0.xyz)"},
    {67, "texbem",     PS_1_1_TO_1_3,   1, 0, "sample$d()"},
    {68, "texbeml",    PS_1_1_TO_1_3,   1, 0, "vec4(0.0)"},
    {69, "texreg2ar",  PS_1_1_TO_1_3,   1, 0, "look$d(vec3($0.ar, 0.0))"},
    {70, "texreg2gb",  PS_1_1_TO_1_3,   1, 0, "look$d(vec3($0.gb, 0.0))"},
    // A matrix: the rows before the last one wait in their own registers.
    {71, "texm3x2pad", PS_1_1_TO_1_3,   1, 0, "vec4(dot(coordinate$d.xyz, $0.xyz))"},
    {72, "texm3x2tex", PS_1_1_TO_1_3,   1, 0, "look$d(vec3(t$p.x, dot(coordinate$d.xyz, $0.xyz), 0.0))"},
    {73, "texm3x3pad", PS_1_1_TO_1_3,   1, 0, "vec4(dot(coordinate$d.xyz, $0.xyz))"},
    {74, "texm3x3tex", PS_1_1_TO_1_3,   1, 0, "look$d(vec3(t$q.x, t$p.x, dot(coordinate$d.xyz, $0.xyz)))"},
    {76, "texm3x3spec", PS_1_1_TO_1_3,  2, 0,
     "look$d(mirror($1.xyz, vec3(t$q.x, t$p.x, dot(coordinate$d.xyz, $0.xyz))))"},
    {77, "texm3x3vspec", PS_1_1_TO_1_3, 1, 0,
     "look$d(mirror(vec3(coordinate$q.w, coordinate$p.w, coordinate$d.w),\n"
     "                          vec3(t$q.x, t$p.x, dot(coordinate$d.xyz, $0.xyz))))"},
    {78, "expp",       VS_1_1,          1, 0, "vec4(exp2(floor($0.x)), fract($0.x), exp2($0.x), 1.0)"},
    {78, "expp",       VS_2_0,          1, 0, "vec4(exp2($0.x))"},
    {79, "logp",       VS_1_1,          1, 0, "logp($0.x)"},
    {79, "logp",       VS_2_0,          1, 0, "vec4(log2(abs($0.x)))"},
    {80, "cnd",        PS_1_1_TO_1_3,   3, 0, "($0.a > 0.5 ? $1 : $2)"},
    {80, "cnd",        PS_1_4,          3, 0, "mix($2, $1, greaterThan($0, vec4(0.5)))"},
    {CODE_DEF, "def",           ALL,    0, 0, nullptr},
    {82, "texreg2rgb", PS_FROM_1_2,     1, 0, "look$d($0.rgb)"},
    {83, "texdp3tex",  PS_FROM_1_2,     1, 0, "look$d(vec3(dot(coordinate$d.xyz, $0.xyz), 0.0, 0.0))"},
    {CODE_TEXM3X2DEPTH, "texm3x2depth", PS_1_3, 1, 0, "depth(t$p.x, dot(coordinate$d.xyz, $0.xyz))"},
    {85, "texdp3",     PS_FROM_1_2,     1, 0, "vec4(dot(coordinate$d.xyz, $0.xyz))"},
    {86, "texm3x3",    PS_FROM_1_2,     1, 0, "vec4(t$q.x, t$p.x, dot(coordinate$d.xyz, $0.xyz), 1.0)"},
    {CODE_TEXDEPTH, "texdepth", PS_1_4, 0, 0, "depth(r$d.x, r$d.y)"},
    {88, "cmp",        PS_FROM_1_2 | PS_1_4 | PS_2_0, 3, 0, "mix($2, $1, greaterThanEqual($0, vec4(0.0)))"},
    {CODE_BEM, "bem",           PS_1_4, 2, 0, "$0"},
    {90, "dp2add",     PS_2_0,          3, 0, "vec4(dot($0.xy, $1.xy) + $2.x)"},
    {CODE_PHASE, "phase",       PS_1_4, 0, 0, nullptr},
};
/// They share the code of texld, which has more to say in its token.
static constexpr DWORD TEXLD_PROJECTED = 1 << 16, TEXLD_BIASED = 2 << 16;
// The order matters: encodeOperation and DECODER::FindInstruction take row 0 for the projected
// form and row 1 for the biased one.
static constexpr INSTRUCTION VARIANTS[] = {
    {CODE_TEX, "texldp", PS_2_0, 2, 0, "look$1($0.xyz / $0.w)"},
    {CODE_TEX, "texldb", PS_2_0, 2, 0, "look$1($0.xyz, $0.w)"},
};

// For one version and one file at most one row fits, so ReadRegister can take the first match. The
// same file may mean different things: FILE_ADDRESS_OR_TEXTURE is a0 in a vertex program and t0 to
// t7 in ps_2_0. A constant counts as not writable, since only the def family sets it, and
// checkDestination handles that apart.
static constexpr REGISTER_RANGE REGISTERS[] = {
    {VERTEX_VERSIONS, FILE_TEMPORARY,          "r",      12,  true,  true},
    {VERTEX_VERSIONS, FILE_INPUT,              "v",      16,  true,  false},
    {VS_1_1,          FILE_CONSTANT,           "c",      96,  true,  false},
    {VS_2_0,          FILE_CONSTANT,           "c",      256, true,  false},
    {VERTEX_VERSIONS, FILE_ADDRESS_OR_TEXTURE, "a",      1,   false, true},
    {VERTEX_VERSIONS, FILE_POSITION,           "oPos",   3,   false, true},  // Its others are oFog and oPts.
    {VERTEX_VERSIONS, FILE_COLOUR,             "oD",     2,   false, true},
    {VERTEX_VERSIONS, FILE_COORDINATES,        "oT",     8,   false, true},
    {VS_2_0,          FILE_WHOLE_NUMBER,       "i",      16,  true,  false},
    {VS_2_0,          FILE_SWITCH,             "b",      16,  true,  false},
    {VS_2_0,          FILE_LOOP,               "aL",     1,   true,  false},
    {VS_2_0,          FILE_LABEL,              "l",      16,  true,  false},
    {PS_1_1_TO_1_3,   FILE_TEMPORARY,          "r",      2,   true,  true},
    {PS_1_4,          FILE_TEMPORARY,          "r",      6,   true,  true},
    {PS_2_0,          FILE_TEMPORARY,          "r",      12,  true,  true},
    {PIXEL_VERSIONS,  FILE_INPUT,              "v",      2,   true,  false},
    {PS_1_1_TO_1_3 | PS_1_4, FILE_CONSTANT,    "c",      8,   true,  false},
    {PS_2_0,          FILE_CONSTANT,           "c",      32,  true,  false},
    {PS_1_1_TO_1_3,   FILE_ADDRESS_OR_TEXTURE, "t",      4,   true,  true},
    {PS_1_4,          FILE_ADDRESS_OR_TEXTURE, "t",      6,   true,  false},
    {PS_2_0,          FILE_ADDRESS_OR_TEXTURE, "t",      8,   true,  false},
    {PS_2_0,          FILE_SAMPLER,            "s",      16,  true,  false},
    {PS_2_0,          FILE_PIXEL_COLOUR,       "oC",     4,   false, true},
    {PS_2_0,          FILE_PIXEL_DEPTH,        "oDepth", 1,   false, true},
};

std::span<const REGISTER_RANGE> getRegisterRanges()
{
    return REGISTERS;
}

const INSTRUCTION* findInstruction(PROGRAM_VERSIONS version, std::string_view name)
{
    // The name alone is not enough: texld has one source in ps_1_4 and two in ps_2_0, and expp
    // gives other components in vs_1_1 than in vs_2_0. The version bit picks the row.
    const auto fits = [&](const INSTRUCTION& row) { return row.versions & version && row.name == name; };
    if (const auto row = std::ranges::find_if(INSTRUCTIONS, fits); row != std::end(INSTRUCTIONS))
        return row;
    // The names texldp and texldb stand only in this second table, so it is searched when the
    // first has no match.
    const auto variant = std::ranges::find_if(VARIANTS, fits);
    return variant == std::end(VARIANTS) ? nullptr : variant;
}

bool hasDestination(const INSTRUCTION& instruction)
{
    const WORD code = instruction.code;
    // Two ranges of codes cover the flow instructions: 25 to 30 and 38 to 43. dcl, with 31, lies
    // between them and has a destination. texkill counts as having one too, because its register
    // sits in the destination's token although nothing is written to it.
    const bool isFlow = (code >= CODE_CALL && code <= CODE_LABEL) || (code >= CODE_REP && code <= CODE_ENDIF);
    return code != CODE_NOP && code != CODE_PHASE && !isFlow;
}

static const char* checkDestination(const INSTRUCTION& instruction, const OPERAND& destination)
{
    const REGISTER_FILE file = destination.range->file;
    if (destination.number >= destination.range->count)
        return "there is no such register";
    if (!destination.mask)
        return "nothing is written";
    // These cases return before the test for writable registers below. def names a constant and
    // dcl an input, which the table marks as not writable, and texkill may name a t register of
    // ps_2_0, which is only readable.
    switch (instruction.code) {
    case CODE_DEF:
        return file == FILE_CONSTANT ? nullptr : "only constants are defined";
    case CODE_DEFI:
        return file == FILE_WHOLE_NUMBER ? nullptr : "only whole numbers are defined so";
    case CODE_DEFB:
        return file == FILE_SWITCH ? nullptr : "only switches are defined so";
    case CODE_DCL:
        return file == FILE_INPUT || file == FILE_SAMPLER || file == FILE_ADDRESS_OR_TEXTURE
                   ? nullptr
                   : "only inputs are declared";
    case CODE_TEXKILL:
        return file == FILE_TEMPORARY || file == FILE_ADDRESS_OR_TEXTURE ? nullptr
                                                                         : "this instruction needs a texture register";
    default:
        break;
    }
    if (!destination.range->isWritable)
        return "this register cannot be written";
    // In ps_1_1 to ps_1_3 the instructions whose names begin with t put their result in a texture
    // register. The texld rows of later versions lack these version bits and may write to r
    // registers.
    const bool isTexture = instruction.versions & PS_1_1_TO_1_3 && instruction.name[0] == 't';
    return isTexture && file != FILE_ADDRESS_OR_TEXTURE ? "this instruction needs a texture register" : nullptr;
}

/// Some instructions take a register of a kind that no other one reads. Of these only switches can be changed.
static const char* checkKind(const INSTRUCTION& instruction, UINT source, const OPERAND& operand)
{
    const REGISTER_FILE file = operand.range->file;
    struct ROW { WORD code; UINT source; REGISTER_FILE file; };
    static constexpr ROW ROWS[] = {
        {CODE_CALL, 0, FILE_LABEL}, {CODE_CALLNZ, 0, FILE_LABEL},       {CODE_CALLNZ, 1, FILE_SWITCH},
        {CODE_LOOP, 0, FILE_LOOP},  {CODE_LOOP, 1, FILE_WHOLE_NUMBER},  {CODE_REP, 0, FILE_WHOLE_NUMBER},
        {CODE_IF, 0, FILE_SWITCH},  {CODE_LABEL, 0, FILE_LABEL},        {CODE_TEX, 1, FILE_SAMPLER},
    };
    // A row is found by code and position of the source. For texld the sampler is source 1, which
    // exists only in the ps_2_0 forms, so the one-source form of ps_1_4 is not touched by that
    // row.
    const auto row = std::ranges::find_if(
        ROWS, [&](const ROW& row) { return row.code == instruction.code && row.source == source; });
    const bool isSpecial = std::ranges::find(ROWS, file, &ROW::file) != std::end(ROWS);
    // Without a row, the source must not be of a file named in the table; with one, it must be of
    // exactly that file. So mov r0, b0 is refused because b registers are special and mov has no
    // row, and if r0 is refused because the row asks for a switch.
    if (row == std::end(ROWS) ? isSpecial : row->file != file)
        return "this instruction needs another kind of register";
    const SOURCE_MODIFIER modifier = operand.modifier;
    // MODIFIER_NOT goes with switches alone. The other modifiers, such as negation, go with
    // registers that are not in the table.
    const bool isChanged = modifier == MODIFIER_NOT ? file != FILE_SWITCH : modifier != MODIFIER_NONE && isSpecial;
    return isChanged ? "this register cannot be changed so" : nullptr;
}

static const char* checkSource(const OPERAND& source, UINT rows)
{
    // A matrix takes as many registers in a row as it has rows. In vs_1_1 with its 96 constants,
    // m4x4 may start at c92, as 92 + 4 is 96, but not at c93.
    if (source.number + rows > source.range->count && !source.isRelative)
        return "there is no such register";
    if (!source.range->isReadable)
        return "this register cannot be read";
    return source.isRelative && source.range->file != FILE_CONSTANT ? "only constants have an address" : nullptr;
}

/// Templates name registers before the destination's: a matrix cannot end in the first ones.
static bool lacksRows(const OPERATION& operation)
{
    // Instructions such as dcl and def have no expression, and a string_view must not be made from
    // a null pointer.
    const std::string_view expression = operation.instruction->expression ? operation.instruction->expression : "";
    // $q is looked for first because the templates with $q contain $p as well. texm3x3tex
    // therefore needs two registers before its own: t1 is refused, t2 is the first that will do.
    const UINT rows = expression.find("$q") != expression.npos ? 2 : expression.find("$p") != expression.npos ? 1 : 0;
    return operation.destination.number < rows;
}

const char* checkOperation(const OPERATION& operation)
{
    // The first fault found is returned and the rest stays unchecked. Destination and mask are
    // tested only where there is a destination, since otherwise the operand was not filled and its
    // range may be null.
    const INSTRUCTION& instruction = *operation.instruction;
    if (hasDestination(instruction)) {
        if (const char* const fault = checkDestination(instruction, operation.destination))
            return fault;
        if (lacksRows(operation))
            return "the matrix has too few rows";
    }
    for (UINT i = 0; i < instruction.sources; ++i) {
        if (const char* const fault = checkKind(instruction, i, operation.sources[i]))
            return fault;
        // Only the last source can be a matrix. For m4x3 the vector is checked as one register and
        // the matrix as three.
        const bool isMatrix = instruction.rows && i + 1 == instruction.sources;
        if (const char* const fault = checkSource(operation.sources[i], isMatrix ? instruction.rows : 1))
            return fault;
    }
    return nullptr;
}

// ---- Tokens ---------------------------------------------------------------------------------------------------------
// A register: its number in bits 0 to 10, its file in bits 28 to 30 and 11 to 12, bit 31 set.

static constexpr DWORD REGISTER_MARK = 0x80000000, RELATIVE_MARK = 0x2000, CLAMP_MARK = 0x100000,
                       PAIR_MARK = 0x40000000;
// Stands in the low 16 bits of a comment's first token. The length of the comment follows in the
// bits above.
static constexpr DWORD COMMENT_CODE = 0xFFFE;

static DWORD encodeRegister(REGISTER_FILE file, UINT number)
{
    // The file number is split: its low three bits go to bits 28 to 30, the two above them to bits
    // 11 and 12. FILE_LABEL is 18, so 2 goes to the top and 16 becomes 0x1000; l3 gives
    // 0xA0001003. The register number is not masked and must stay below 0x800, or it would run
    // into the file's bits.
    return REGISTER_MARK | (file & 7u) << 28 | (file & 0x18u) << 8 | number;
}

static DWORD encodeDestination(const OPERAND& operand)
{
    // The mask takes bits 16 to 19, the clamp bit 20 and the shift bits 24 to 27. A negative shift
    // is cut to four bits, so -1 becomes 0xF; ReadDestination restores the sign.
    return encodeRegister(operand.range->file, operand.number) | static_cast<DWORD>(operand.mask) << 16 |
           (operand.isClamped ? CLAMP_MARK : 0) | (static_cast<DWORD>(operand.shift) & 0xF) << 24;
}

/// From vs_2_0 on, the address register follows in a token of its own.
static void encodeSource(PROGRAM_VERSIONS version, const OPERAND& operand, std::vector<DWORD>* tokens)
{
    // Multiplying a component number by this repeats it in the four two-bit fields of a swizzle: 2
    // gives 0xAA, which is zzzz.
    constexpr DWORD EACH_COMPONENT = 0x55;
    tokens->push_back(encodeRegister(operand.range->file, operand.number) | static_cast<DWORD>(operand.swizzle) << 16 |
                      static_cast<DWORD>(operand.modifier) << 24 | (operand.isRelative ? RELATIVE_MARK : 0));
    // vs_1_1 marks a relative register by the bit alone, because only a0.x can be meant there. A
    // further token would be read as the next operand.
    if (!operand.isRelative || version != VS_2_0)
        return;
    if (operand.address == ADDRESS_LOOP)
        tokens->push_back(encodeRegister(FILE_LOOP, 0) | DWORD{SWIZZLE_NONE} << 16);
    else
        tokens->push_back(encodeRegister(FILE_ADDRESS_OR_TEXTURE, 0) | operand.address * EACH_COMPONENT << 16);
}

static void encodeOperands(PROGRAM_VERSIONS version, const OPERATION& operation, std::vector<DWORD>* tokens)
{
    const INSTRUCTION& instruction = *operation.instruction;
    // The order here is the one in which ReadOperation takes tokens off: usage, destination,
    // sources, then constant values. The usage token carries the mark in bit 31, which the decoder
    // asks for.
    if (instruction.code == CODE_DCL)
        tokens->push_back(REGISTER_MARK | operation.usage | operation.usageIndex << 16);
    if (hasDestination(instruction))
        tokens->push_back(encodeDestination(operation.destination));
    for (UINT i = 0; i < instruction.sources; ++i)
        encodeSource(version, operation.sources[i], tokens);
    // The bits of each float are stored as they are, without conversion, so decoding gives back
    // the identical value.
    if (instruction.code == CODE_DEF) {
        for (const float value : operation.values)
            tokens->push_back(std::bit_cast<DWORD>(value));
    }
    if (instruction.code == CODE_DEFI)
        tokens->insert(tokens->end(), std::begin(operation.wholeNumbers), std::end(operation.wholeNumbers));
    // defb has a single value where defi has four, so one token follows its register.
    if (instruction.code == CODE_DEFB)
        tokens->push_back(operation.wholeNumbers[0]);
}

void encodeOperation(PROGRAM_VERSIONS version, const OPERATION& operation, std::vector<DWORD>* tokens)
{
    // An index and not a pointer, since the vector may move its memory while the operands are
    // appended.
    const size_t place = tokens->size();
    const INSTRUCTION* const instruction = operation.instruction;
    // The variant is told by the address of its row. An INSTRUCTION copied elsewhere would be
    // encoded as a plain texld.
    const DWORD variant = instruction == &VARIANTS[0] ? TEXLD_PROJECTED : instruction == &VARIANTS[1] ? TEXLD_BIASED : 0;
    tokens->push_back(instruction->code | variant | (operation.isPaired ? PAIR_MARK : 0));
    encodeOperands(version, operation, tokens);
    // Version 2 programs state in bits 24 and up how many tokens follow the first. That is known
    // only after the operands are written, so it is added afterwards: def has a register and four
    // values, which makes 0x05000051.
    if (version & VERSIONS_2)
        (*tokens)[place] |= static_cast<DWORD>(tokens->size() - place - 1) << 24;
}

/// Takes tokens off a program; each step returns false when it finds none that it knows.
class DECODER
{
public:
    // The token pointer must stand behind the version token, at the first operation or comment.
    DECODER(PROGRAM_VERSIONS version, const DWORD* token) : m_version(version), m_token(token) {}

    bool ReadOperation(OPERATION* operation);
    // The whole token is compared. One with 0xFFFF in its low half and other bits set is not an
    // end; FindInstruction then refuses it, as no row has that code.
    bool IsAtEnd() const { return *m_token == END_TOKEN; }
    bool SkipComment()
    {
        if ((*m_token & (REGISTER_MARK | 0xFFFF)) != COMMENT_CODE)
            return false;
        // Bits 16 to 30 count the tokens of the comment without its first. For 0x0003FFFE the
        // place moves on by 1 + 3 = 4.
        m_token += 1 + (*m_token >> 16 & 0x7FFF);
        return true;
    }
    const DWORD* GetPlace() const { return m_token; }

private:
    const INSTRUCTION* FindInstruction(DWORD token) const;
    bool ReadRegister(DWORD token, OPERAND* operand) const;
    bool ReadDestination(OPERAND* operand);
    bool ReadSource(OPERAND* operand);
    bool ReadAddress(OPERAND* operand);
    void ReadValues(OPERATION* operation);

    const PROGRAM_VERSIONS m_version;
    const DWORD* m_token;
};

const INSTRUCTION* DECODER::FindInstruction(DWORD token) const
{
    // Some codes stand in several rows, such as 66 for tex and texld, so the version has to match
    // too.
    const auto row = std::ranges::find_if(INSTRUCTIONS, [&](const INSTRUCTION& row) {
        return row.versions & m_version && row.code == (token & 0xFFFF);
    });
    // A set bit 31 belongs to an operand. Where an instruction is expected, it means that the
    // stream is out of step or damaged.
    if (row == std::end(INSTRUCTIONS) || token & REGISTER_MARK)
        return nullptr;
    // Only texld of ps_2_0 has variants, in bits 16 to 23: 0 keeps the row, 1 is texldp, 2 is
    // texldb, and another value makes the token unknown. In other versions these bits are not
    // looked at.
    const DWORD variant = row->code == CODE_TEX && m_version == PS_2_0 ? token & 0xFF0000 : 0;
    return variant == TEXLD_PROJECTED ? &VARIANTS[0] : variant == TEXLD_BIASED ? &VARIANTS[1] : variant ? nullptr : row;
}

bool DECODER::ReadRegister(DWORD token, OPERAND* operand) const
{
    // Undoes the split of encodeRegister: 0xA0001003 gives 2 from the top and 16 from bits 11 and
    // 12, together 18, which is FILE_LABEL.
    const DWORD file = (token >> 28 & 7) | (token >> 8 & 0x18);
    const auto range = std::ranges::find_if(
        REGISTERS, [&](const REGISTER_RANGE& row) { return row.versions & m_version && row.file == file; });
    // When no row fits, this is the end of the table and must not be followed. The callers pass
    // the false result on before they use the range.
    operand->range = range;
    operand->number = token & 0x7FF;
    return token & REGISTER_MARK && range != std::end(REGISTERS);
}

bool DECODER::ReadDestination(OPERAND* operand)
{
    const DWORD token = *m_token++;
    operand->mask = token >> 16 & 0xF;
    operand->isClamped = token & CLAMP_MARK;
    // The shift left brings bit 27 to the sign's place, and the shift right spreads it: 0x0F000000
    // becomes 0xF0000000 and then -1.
    operand->shift = static_cast<int>(token << 4) >> 28;  // Four bits with their sign.
    return ReadRegister(token, operand);
}

bool DECODER::ReadAddress(OPERAND* operand)
{
    OPERAND address;
    const DWORD token = *m_token++;
    if (!ReadRegister(token, &address))
        return false;
    // The encoder repeats the component in the whole swizzle, so its lowest two bits are enough:
    // 0xAA gives 2, the z component. The loop counter has no component and gets the value 4, which
    // two bits cannot hold.
    operand->address = address.range->file == FILE_LOOP ? ADDRESS_LOOP : token >> 16 & 3;
    return address.range->file == FILE_LOOP || address.range->file == FILE_ADDRESS_OR_TEXTURE;
}

bool DECODER::ReadSource(OPERAND* operand)
{
    const DWORD token = *m_token++;
    operand->swizzle = token >> 16 & 0xFF;
    operand->modifier = static_cast<SOURCE_MODIFIER>(token >> 24 & 0xF);
    // Outside vertex programs the bit is ignored, so operands of pixel programs are not relative.
    operand->isRelative = m_version & VERTEX_VERSIONS && token & RELATIVE_MARK;
    // The modifier's four bits reach 15, but MODIFIER_COUNT is 14, so 14 and 15 are refused. The
    // address token is read last because it follows the register's, and only after the register
    // proved to be known.
    return ReadRegister(token, operand) && operand->modifier < MODIFIER_COUNT &&
           (!operand->isRelative || m_version == VS_1_1 || ReadAddress(operand));
}

void DECODER::ReadValues(OPERATION* operation)
{
    const WORD code = operation->instruction->code;
    // Tokens are taken only for the def family; for other instructions the arrays are set to 0 and
    // the place stays. defi takes four whole numbers, defb only the first, which the comparison of
    // addresses finds.
    for (float& value : operation->values)
        value = code == CODE_DEF ? std::bit_cast<float>(*m_token++) : 0;
    for (int32_t& value : operation->wholeNumbers)
        value = code == CODE_DEFI || (code == CODE_DEFB && &value == operation->wholeNumbers)
                    ? static_cast<int32_t>(*m_token++)
                    : 0;
}

bool DECODER::ReadOperation(OPERATION* operation)
{
    const DWORD token = *m_token++;
    const INSTRUCTION* const instruction = operation->instruction = FindInstruction(token);
    if (!instruction)
        return false;
    operation->isPaired = token & PAIR_MARK;
    if (instruction->code == CODE_DCL) {
        // Without the mark this is no usage token, and taking it off would shift the tokens after
        // it.
        if (!(*m_token & REGISTER_MARK))
            return false;
        operation->usage = *m_token & 0xF;
        operation->usageIndex = *m_token++ >> 16 & 0xF;
    }
    if (hasDestination(*instruction) && !ReadDestination(&operation->destination))
        return false;
    for (UINT i = 0; i < instruction->sources; ++i) {
        if (!ReadSource(&operation->sources[i]))
            return false;
    }
    ReadValues(operation);
    // A decoded operation has to pass the same rules as an assembled one. Its range pointers are
    // valid by now, since the reads above returned early otherwise.
    return !checkOperation(*operation);
}

/// Blocks end in the opposite order of their beginnings, each within its routine.
static bool isNested(std::span<const OPERATION> operations)
{
    std::vector<WORD> blocks;
    // Closes the innermost block only if it was opened by this code; otherwise the stack stays as
    // it is, so that a second call may try another beginning.
    const auto end = [&](WORD beginning) {
        const bool isOpen = !blocks.empty() && blocks.back() == beginning;
        if (isOpen)
            blocks.pop_back();
        return isOpen;
    };
    for (const OPERATION& operation : operations) {
        const WORD code = operation.instruction->code;
        if (code == CODE_IF || code == CODE_LOOP || code == CODE_REP)
            blocks.push_back(code);
        // An else closes its if and is then pushed itself, so endif accepts either on top. if,
        // else, endif ends with an empty stack, while a second else finds CODE_ELSE instead of
        // CODE_IF and fails. Labels and ret must stand outside of blocks. The expressions of these
        // instructions open and close braces in GLSL, so crossed blocks would give text that
        // doesn't fit together.
        if ((code == CODE_ENDLOOP && !end(CODE_LOOP)) || (code == CODE_ENDREP && !end(CODE_REP)) ||
            (code == CODE_ELSE && !end(CODE_IF)) || (code == CODE_ENDIF && !end(CODE_IF) && !end(CODE_ELSE)) ||
            ((code == CODE_LABEL || code == CODE_RET) && !blocks.empty()))
            return false;
        if (code == CODE_ELSE)
            blocks.push_back(code);
    }
    // A block still open at the end is refused as well.
    return blocks.empty();
}

std::span<const DWORD> decodeProgram(PROGRAM_KIND kind, const DWORD* tokens, PROGRAM_CODE* code)
{
    // A null pointer matches no row, so it leads to the same empty result as an unknown version.
    const auto version = std::ranges::find_if(VERSIONS, [&](const PROGRAM_VERSION& row) {
        return tokens && row.kind == kind && row.token == *tokens;
    });
    if (version == std::end(VERSIONS))
        return {};
    code->version = version->bit;
    DECODER decoder(version->bit, tokens + 1);
    while (!decoder.IsAtEnd()) {
        if (decoder.SkipComment())
            continue;
        // Begins anew each time, so that fields the decoder does not set keep their defaults and
        // nothing is left from the operation before.
        OPERATION operation = {};
        if (!decoder.ReadOperation(&operation))
            return {};
        // Operations are added to what is already in the list, and those read before a failure
        // stay in it. Callers should pass an empty PROGRAM_CODE and drop it when the result is
        // empty.
        code->operations.push_back(operation);
    }
    if (!isNested(code->operations))
        return {};
    // The span covers the version token up to and including the end token, and it refers to the
    // caller's memory. With the end token at index 5 it has 6 tokens.
    return {tokens, decoder.GetPlace() + 1};
}

}  // namespace direct3d
