// Byte code to GLSL. Each operation becomes a line that works on variables named after the registers.
#include "programs.h"
#include <algorithm>
#include <bit>
#include <cmath>

namespace direct3d {

// Copies the text, replacing each `$` and the character after it: a digit inserts the value at
// that index, `d` the number, `p` the number less 1 and `q` less 2. With number 5, "t$p" becomes
// "t4". A digit must be an index within `values`, and the number is unsigned, so `p` and `q` need
// one that is large enough.
std::string fillIn(std::string_view text, std::span<const std::string> values, UINT number)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '$')
            result += text[i];
        else if (const char mark = text[++i]; mark == 'd' || mark == 'p' || mark == 'q')
            result += std::to_string(number - (mark == 'd' ? 0 : mark == 'p' ? 1 : 2));
        else
            result += values[mark - '0'];
    }
    return result;
}

/// To the last bit.
static std::string writeNumber(float value)
{
    // The bits travel as a whole number, because decimal digits could round and GLSL has no
    // literal for infinity: 1.0 becomes uintBitsToFloat(1065353216u).
    return "uintBitsToFloat(" + std::to_string(std::bit_cast<uint32_t>(value)) + "u)";
}

// ---- Constants ------------------------------------------------------------------------------------------------------

static bool isDefined(const PROGRAM_CODE& code, REGISTER_FILE file, UINT number)
{
    return std::ranges::any_of(code.operations, [&](const OPERATION& operation) {
        const WORD kind = operation.instruction->code;
        return (kind == CODE_DEF || kind == CODE_DEFI || kind == CODE_DEFB) && operation.destination.range->file == file &&
               operation.destination.number == number;
    });
}

std::string writeDefinitions(const PROGRAM_CODE& code)
{
    std::string text;
    for (const OPERATION& operation : code.operations) {
        const WORD kind = operation.instruction->code;
        // Constants of these pixel versions lie between -1 and 1, so a defined 2.5 is written as
        // 1.
        const bool isClamped = code.version & (PS_1_1_TO_1_3 | PS_1_4);
        std::string numbers;
        if (kind == CODE_DEF) {
            for (const float value : operation.values)
                numbers += (numbers.empty() ? "" : ", ") + writeNumber(isClamped ? std::clamp(value, -1.0f, 1.0f) : value);
        } else if (kind == CODE_DEFI) {
            for (const int32_t value : operation.wholeNumbers)
                numbers += (numbers.empty() ? "" : ", ") + std::to_string(value);
        } else if (kind == CODE_DEFB) {
            numbers = std::to_string(operation.wholeNumbers[0]);
        } else {
            continue;
        }
        const std::string type = kind == CODE_DEF ? "vec4" : kind == CODE_DEFI ? "ivec4" : "bool";
        text += "const " + type + " " + operation.destination.range->name + std::to_string(operation.destination.number) +
                " = " + type + "(" + numbers + ");\n";
    }
    return text;
}

// Writes the GLSL function that writeRegister calls when the index is known only at run time.
// Defined constants are separate GLSL constants and not in the array `constants`, so they need
// branches of their own. An index outside the array, such as -1 or 96, gives 0.
std::string writeAddressedConstants(const PROGRAM_CODE& code)
{
    std::string text = "vec4 constant(int number)\n{\n";
    for (const OPERATION& operation : code.operations) {
        const UINT number = operation.destination.number;
        // Only a defined constant with a defined neighbour gets a branch: c10 and c11 both do, c10
        // alone does not, and an index of 10 then reads the array. Testing `number` first keeps 0
        // - 1 from wrapping round.
        if (operation.instruction->code == CODE_DEF &&
            (isDefined(code, FILE_CONSTANT, number + 1) || (number && isDefined(code, FILE_CONSTANT, number - 1))))
            text += fillIn("    if (number == $d)\n        return c$d;\n", {}, number);
    }
    return text + "    return number >= 0 && number < 96 ? constants[number] : vec4(0.0);\n}\n";
}

// ---- Operations -----------------------------------------------------------------------------------------------------

static std::string writeMask(BYTE mask)
{
    // Bit 0 stands for x and bit 3 for w, so 11 (1 + 2 + 8) gives "xyw".
    std::string text;
    for (int i = 0; i < 4; ++i) {
        if (mask & 1 << i)
            text += "xyzw"[i];
    }
    return text;
}

// Two bits choose each component, the lowest pair first: 0xE4 gives ".xyzw" and 0 gives ".xxxx".
static std::string writeSwizzle(BYTE swizzle)
{
    std::string text = ".";
    for (int i = 0; i < 4; ++i)
        text += "xyzw"[swizzle >> 2 * i & 3];
    return text;
}

/// What nobody defines or sets is 0.
static std::string writeRegister(const PROGRAM_CODE& code, const OPERAND& source, UINT number)
{
    const REGISTER_FILE file = source.range->file;
    const std::string name = source.range->name + std::to_string(number);
    switch (file) {
    case FILE_CONSTANT:
        if (source.isRelative) {
            // int() cuts off fractions, but writeExpression has already rounded what goes into the
            // address register. With a0.x at 3 and number 20, constant() is asked for 23.
            const std::string address =
                source.address == ADDRESS_LOOP ? "aL0" : std::string("int(a0.") + "xyzw"[source.address] + ")";
            return "constant(" + address + " + " + std::to_string(number) + ")";
        }
        if (isDefined(code, file, number))
            return name;
        return code.version & VERTEX_VERSIONS && number < CONSTANT_COUNT ? "constants[" + std::to_string(number) + "]"
                                                                         : "vec4(0.0)";
    case FILE_WHOLE_NUMBER:
        return isDefined(code, file, number) ? name : "ivec4(0)";
    case FILE_SWITCH:
        return isDefined(code, file, number) ? name : "false";
    case FILE_SAMPLER:
        return std::to_string(number);
    default:
        return name;
    }
}

/// `row` counts the registers of a matrix.
static std::string writeSource(const PROGRAM_CODE& code, const OPERAND& source, UINT row)
{
    static constexpr const char* MODIFIERS[MODIFIER_COUNT] = {
        "$0",         "(-$0)",       "($0 - 0.5)",  "(0.5 - $0)",  "(2.0 * $0 - 1.0)", "(1.0 - 2.0 * $0)", "(1.0 - $0)",
        "(2.0 * $0)", "(-2.0 * $0)", "($0 / $0.z)", "($0 / $0.w)", "abs($0)",          "(-abs($0))",       "!$0",
    };
    const REGISTER_FILE file = source.range->file;
    std::string text = writeRegister(code, source, source.number + row);
    // These are single values or plain numbers in GLSL, which take no swizzle.
    if (file != FILE_SAMPLER && file != FILE_SWITCH && file != FILE_LOOP && file != FILE_LABEL)
        text += writeSwizzle(source.swizzle);
    return fillIn(MODIFIERS[source.modifier], std::array{text});
}

static std::string writeExpression(const PROGRAM_CODE& code, const OPERATION& operation)
{
    const INSTRUCTION& instruction = *operation.instruction;
    std::vector<std::string> sources;
    for (UINT i = 0; i < instruction.sources; ++i)
        sources.push_back(writeSource(code, operation.sources[i], 0));
    // The last source's further registers follow the ordinary sources. With two sources and four
    // rows, `$1` to `$4` are the matrix's registers, counted up from the second source's number.
    for (UINT row = 1; row < instruction.rows; ++row)
        sources.push_back(writeSource(code, operation.sources[instruction.sources - 1], row));
    if (!hasDestination(instruction))
        return fillIn(instruction.expression, sources);

    const OPERAND& destination = operation.destination;
    std::string text = fillIn(instruction.expression, sources, destination.number);
    // The shift is a power of two: 1 doubles, 2 multiplies by 4. It comes before the clamp, so
    // 0.75 doubled ends as 1, not as 1.5.
    if (destination.shift)
        text = "(" + text + ") * " + writeNumber(std::exp2(static_cast<float>(destination.shift)));
    if (destination.isClamped)
        text = "clamp(" + text + ", 0.0, 1.0)";
    // Rounds to the nearest whole number, 2.4 to 2 and 2.5 to 3, for use as an index. In pixel
    // programs the same file holds texture registers, which keep their fractions.
    if (code.version & VERTEX_VERSIONS && destination.range->file == FILE_ADDRESS_OR_TEXTURE)
        text = "floor(" + text + " + 0.5)";
    return text;
}

static std::string writeAssignment(const OPERATION& operation, const char* value)
{
    const OPERAND& destination = operation.destination;
    // The value is a full vec4, so the mask stands on both sides to match the component counts: "
    // r0.xw = a.xw;".
    const std::string mask = "." + writeMask(destination.mask);
    const std::string name = destination.range->name + std::to_string(destination.number);
    const WORD code = operation.instruction->code;
    const bool isDepth = code == CODE_TEXDEPTH || code == CODE_TEXM3X2DEPTH;
    return " " + (isDepth ? "oDepth0" : name) + mask + " = " + value + mask + ";";
}

/// The first versions look at the coordinates of the register's number, the others at what it holds.
static std::string writeKill(const PROGRAM_CODE& code, const OPERAND& tested)
{
    const std::string name = code.version & PS_1_1_TO_1_3 ? "coordinate" : tested.range->name;
    // Version 2.0 tests all four components, the others three. A component of exactly 0 does not
    // discard.
    const std::string test = code.version == PS_2_0 ? "$0$d, vec4(0.0)" : "$0$d.xyz, vec3(0.0)";
    return fillIn("    if (any(lessThan(" + test + ")))\n        discard;\n", std::array{name}, tested.number);
}

static std::string translateFrom(const PROGRAM_CODE& code, size_t first, int depth);

/// A routine's text stands wherever it is called.
static std::string writeCall(const PROGRAM_CODE& code, const OPERATION& call, int depth)
{
    // Only calls from the main program, at depth 0, are expanded. A call inside a routine writes
    // nothing, which also stops a routine that calls itself from expanding without end.
    constexpr int DEEPEST = 1;
    const auto label = std::ranges::find_if(code.operations, [&](const OPERATION& operation) {
        return operation.instruction->code == CODE_LABEL && operation.sources[0].number == call.sources[0].number;
    });
    if (label == code.operations.end() || depth == DEEPEST)
        return "";
    const std::string condition =
        call.instruction->code == CODE_CALLNZ ? "if (" + writeSource(code, call.sources[1], 0) + ") " : "";
    return "    " + condition + "{\n" + translateFrom(code, label + 1 - code.operations.begin(), depth + 1) + "    }\n";
}

/// Up to where the routine returns. Operations that run at the same time all read their sources before any of them
/// writes its result.
static std::string translateFrom(const PROGRAM_CODE& code, size_t first, int depth)
{
    const std::vector<OPERATION>& operations = code.operations;
    std::string text, assignments;
    // The first return ends the text, so routines placed after the main program's return appear
    // only through writeCall.
    for (size_t i = first; i < operations.size() && operations[i].instruction->code != CODE_RET; ++i) {
        const OPERATION& operation = operations[i];
        const INSTRUCTION& instruction = *operation.instruction;
        if (instruction.code == CODE_TEXKILL)
            text += writeKill(code, operation.destination);
        if (instruction.code == CODE_CALL || instruction.code == CODE_CALLNZ)
            text += writeCall(code, operation, depth);
        if (!instruction.expression)
            continue;
        if (!hasDestination(instruction)) {
            text += "    " + writeExpression(code, operation) + "\n";
            continue;
        }
        // Assignments still waiting mean that this operation is the partner of the one before. A
        // pair becomes { vec4 a = ...; vec4 b = ...; r0.xyz = a.xyz; r1.w = b.w; }, so `b` still
        // reads the old r0.
        const bool isSecond = !assignments.empty();
        text += isSecond ? " " : "    { ";
        text += std::string("vec4 ") + (isSecond ? "b" : "a") + " = " + writeExpression(code, operation) + ";";
        assignments += writeAssignment(operation, isSecond ? "b" : "a");
        // A partner without an expression would be skipped above and leave the block open, so it
        // does not count. A second operation looks for no third: only `a` and `b` exist.
        const bool hasPartner = !isSecond && i + 1 < operations.size() && operations[i + 1].isPaired &&
                                operations[i + 1].instruction->expression;
        if (!hasPartner) {
            text += assignments + " }\n";
            assignments.clear();
        }
    }
    return text;
}

std::string translateOperations(const PROGRAM_CODE& code)
{
    return translateFrom(code, 0, 0);
}

}  // namespace direct3d
