/// The byte code of vertex and pixel programs: what the assembler writes and the device translates. A program is its
/// version, its operations and an end token.
#pragma once
#include <d3d9.h>
#include <span>
#include <string_view>
#include <vector>

namespace direct3d {

enum PROGRAM_KIND : uint8_t { VERTEX_PROGRAM = 1, PIXEL_PROGRAM = 2 };
enum PROGRAM_VERSIONS : uint8_t {
    VS_1_1 = 1,
    VS_2_0 = 2,
    PS_1_1 = 4,
    PS_1_2 = 8,
    PS_1_3 = 16,
    PS_1_4 = 32,
    PS_2_0 = 64,
    VERTEX_VERSIONS = VS_1_1 | VS_2_0,
    PS_1_1_TO_1_3 = PS_1_1 | PS_1_2 | PS_1_3,  ///< A texture register holds coordinates until it is sampled.
    PIXEL_VERSIONS = PS_1_1_TO_1_3 | PS_1_4 | PS_2_0,
};
struct PROGRAM_VERSION {
    PROGRAM_VERSIONS bit;
    PROGRAM_KIND kind;
    const char* name;
    DWORD token;
};
std::span<const PROGRAM_VERSION> getProgramVersions();

enum OPERATION_CODE : WORD {
    CODE_NOP = 0,
    CODE_CALL = 25,
    CODE_CALLNZ = 26,
    CODE_LOOP = 27,
    CODE_RET = 28,
    CODE_ENDLOOP = 29,
    CODE_LABEL = 30,
    CODE_DCL = 31,
    CODE_REP = 38,
    CODE_ENDREP = 39,
    CODE_IF = 40,
    CODE_ELSE = 42,
    CODE_ENDIF = 43,
    CODE_DEFB = 47,
    CODE_DEFI = 48,
    CODE_TEXCOORD = 64,
    CODE_TEXKILL = 65,
    CODE_TEX = 66,
    CODE_DEF = 81,
    CODE_TEXM3X2DEPTH = 84,
    CODE_TEXDEPTH = 87,
    CODE_BEM = 89,
    CODE_PHASE = 0xFFFD,
};

enum REGISTER_FILE : uint8_t {
    FILE_TEMPORARY,
    FILE_INPUT,
    FILE_CONSTANT,
    FILE_ADDRESS_OR_TEXTURE,
    FILE_POSITION,
    FILE_COLOUR,
    FILE_COORDINATES,
    FILE_WHOLE_NUMBER,
    FILE_PIXEL_COLOUR,
    FILE_PIXEL_DEPTH,
    FILE_SAMPLER,
    FILE_SWITCH = 14,
    FILE_LOOP,
    FILE_LABEL = 18,
};
struct REGISTER_RANGE {
    int versions;
    REGISTER_FILE file;
    const char* name;  ///< Without its number.
    UINT count;
    bool isReadable, isWritable;
};

struct INSTRUCTION {
    WORD code;
    const char* name;
    int versions;  ///< That have it in this form.
    UINT sources;
    UINT rows;               ///< How many registers the last source stands for, if it is a matrix.
    /// In GLSL: $0, $1 ... are the sources, $d the destination's number, $p and $q the two numbers before it. Of an
    /// instruction without destination it is a statement.
    const char* expression;
};
bool hasDestination(const INSTRUCTION& instruction);

enum SOURCE_MODIFIER : uint8_t {
    MODIFIER_NONE,
    MODIFIER_NEGATE,
    MODIFIER_BIAS,
    MODIFIER_BIAS_NEGATE,
    MODIFIER_SIGN,
    MODIFIER_SIGN_NEGATE,
    MODIFIER_INVERT,
    MODIFIER_DOUBLE,
    MODIFIER_DOUBLE_NEGATE,
    MODIFIER_DIVIDE_BY_Z,
    MODIFIER_DIVIDE_BY_W,
    MODIFIER_ABS,
    MODIFIER_ABS_NEGATE,
    MODIFIER_NOT,
    MODIFIER_COUNT,
};
constexpr BYTE SWIZZLE_NONE = 0xE4, MASK_ALL = 0xF;  ///< x, y, z, w: two bits each; a bit each.
constexpr BYTE ADDRESS_LOOP = 4;                     ///< As OPERAND::address: the loop's counter.

struct OPERAND {
    const REGISTER_RANGE* range;
    UINT number;
    BYTE mask = MASK_ALL, swizzle = SWIZZLE_NONE;
    SOURCE_MODIFIER modifier = MODIFIER_NONE;
    bool isRelative = false;  ///< A component of the address register is added to the number:
    BYTE address = 0;         ///< this one. Only the first before vs_2_0.
    bool isClamped = false;   ///< A result: to 0..1.
    int shift = 0;            ///< A result: times 2 to this.
};

struct OPERATION {
    const INSTRUCTION* instruction;
    bool isPaired = false;  ///< Runs at the same time as the one before it.
    OPERAND destination;
    OPERAND sources[3];
    float values[4];         ///< A constant's.
    int32_t wholeNumbers[4];  ///< Those of defi and defb.
    UINT usage, usageIndex;  ///< A declared input's.
};

const INSTRUCTION* findInstruction(PROGRAM_VERSIONS version, std::string_view name);
std::span<const REGISTER_RANGE> getRegisterRanges();
/// What is wrong with the operation; null when nothing is.
const char* checkOperation(const OPERATION& operation);

void encodeOperation(PROGRAM_VERSIONS version, const OPERATION& operation, std::vector<DWORD>* tokens);

struct PROGRAM_CODE {
    PROGRAM_VERSIONS version;
    std::vector<OPERATION> operations;
};
/// Returns the program's tokens; none when it is not a program of that kind that the device knows.
std::span<const DWORD> decodeProgram(PROGRAM_KIND kind, const DWORD* tokens, PROGRAM_CODE* code);
constexpr DWORD END_TOKEN = 0xFFFF;

}  // namespace direct3d
