// Byte code to GLSL. Each operation becomes a line that works on variables named after the registers.
#include "programs.h"
#include <algorithm>
#include <bit>
#include <cmath>

namespace direct3d {

std::string fillIn(std::string_view text, std::span<const std::string> values, UINT number)
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '$')
            result += text[i];
        else if (text[++i] == 'd')
            result += std::to_string(number);
        else
            result += values[text[i] - '0'];
    }
    return result;
}

/// To the last bit.
static std::string writeNumber(float value)
{
    return "uintBitsToFloat(" + std::to_string(std::bit_cast<uint32_t>(value)) + "u)";
}

static std::string writeConstant(const OPERATION& definition)
{
    const bool isPixel = definition.destination.range->kind == PIXEL_PROGRAM;
    std::string numbers;
    for (const float value : definition.values)
        numbers += (numbers.empty() ? "" : ", ") + writeNumber(isPixel ? std::clamp(value, -1.0f, 1.0f) : value);
    return "    const vec4 c" + std::to_string(definition.destination.number) + " = vec4(" + numbers + ");\n";
}

static std::string writeMask(BYTE mask)
{
    std::string text;
    for (int i = 0; i < 4; ++i) {
        if (mask & 1 << i)
            text += "xyzw"[i];
    }
    return text;
}

static std::string writeSwizzle(BYTE swizzle)
{
    std::string text;
    for (int i = 0; i < 4; ++i)
        text += "xyzw"[swizzle >> 2 * i & 3];
    return text;
}

/// `row` counts the registers of a matrix.
static std::string writeSource(const OPERAND& source, UINT row, const std::vector<OPERATION>& operations)
{
    static constexpr const char* MODIFIERS[MODIFIER_COUNT] = {
        "$0", "(-$0)", "($0 - 0.5)", "(0.5 - $0)", "(2.0 * $0 - 1.0)", "(1.0 - 2.0 * $0)", "(1.0 - $0)",
    };
    const UINT number = source.number + row;
    const bool isDefined = std::ranges::any_of(operations, [&](const OPERATION& operation) {
        return operation.instruction->code == CODE_DEF && operation.destination.number == number;
    });
    std::string name = source.range->name + std::to_string(number);
    if (source.isRelative)
        name = "constant(int(a0.x) + " + std::to_string(number) + ")";
    else if (source.range->file == FILE_CONSTANT && !isDefined)
        name = source.range->kind == VERTEX_PROGRAM ? "constants[" + std::to_string(number) + "]" : "vec4(0.0)";
    return fillIn(MODIFIERS[source.modifier], std::array{name + "." + writeSwizzle(source.swizzle)});
}

static std::string writeExpression(const OPERATION& operation, const std::vector<OPERATION>& operations)
{
    const INSTRUCTION& instruction = *operation.instruction;
    std::vector<std::string> sources;
    for (UINT i = 0; i < instruction.sources; ++i)
        sources.push_back(writeSource(operation.sources[i], 0, operations));
    for (UINT row = 1; row < instruction.rows; ++row)
        sources.push_back(writeSource(operation.sources[instruction.sources - 1], row, operations));

    const OPERAND& destination = operation.destination;
    std::string text = fillIn(instruction.expression, sources, destination.number);
    if (destination.shift)
        text = "(" + text + ") * " + writeNumber(std::exp2(static_cast<float>(destination.shift)));
    if (destination.isClamped)
        text = "clamp(" + text + ", 0.0, 1.0)";
    if (destination.range->kind == VERTEX_PROGRAM && destination.range->file == FILE_ADDRESS_OR_TEXTURE)
        text = "floor(" + text + " + 0.5)";
    return text;
}

static std::string writeAssignment(const OPERAND& destination, const char* value)
{
    const std::string mask = "." + writeMask(destination.mask);
    return " " + (destination.range->name + std::to_string(destination.number)) + mask + " = " + value + mask + ";";
}

/// Operations that run at the same time all read their sources before any of them writes its result.
std::string translateOperations(const std::vector<OPERATION>& operations)
{
    std::string constants, text, assignments;
    for (size_t i = 0; i < operations.size(); ++i) {
        const OPERATION& operation = operations[i];
        if (operation.instruction->code == CODE_DEF)
            constants += writeConstant(operation);
        if (operation.instruction->code == CODE_TEXKILL)
            text += fillIn("    if (any(lessThan(coordinate$d.xyz, vec3(0.0))))\n        discard;\n", {},
                           operation.destination.number);
        if (!operation.instruction->expression)
            continue;
        const bool isSecond = !assignments.empty();
        text += isSecond ? " " : "    { ";
        text += std::string("vec4 ") + (isSecond ? "b" : "a") + " = " + writeExpression(operation, operations) + ";";
        assignments += writeAssignment(operation.destination, isSecond ? "b" : "a");
        const bool hasPartner = !isSecond && i + 1 < operations.size() && operations[i + 1].isPaired &&
                                operations[i + 1].instruction->expression;
        if (!hasPartner) {
            text += assignments + " }\n";
            assignments.clear();
        }
    }
    return constants + text;
}

}  // namespace direct3d
