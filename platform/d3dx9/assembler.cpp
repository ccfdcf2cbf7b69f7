// Shader texts to byte code. A line holds one instruction; "//" and ";" begin a comment.
#include "platform/d3d9/bytecode.h"
#include "platform/process/counted.h"
#include <algorithm>
#include <charconv>
#include <cstring>
#include <d3dx9.h>
#include <string>

namespace {

using namespace direct3d;

// Holds a copy of the bytes, so the token list and the fault text it is made from may go when
// D3DXAssembleShader returns.
class MEMORY_BUFFER final : public COUNTED<ID3DXBuffer>
{
public:
    MEMORY_BUFFER(const void* data, size_t size) : m_bytes(size) { std::memcpy(m_bytes.data(), data, size); }
    void* GetBufferPointer() override { return m_bytes.data(); }
    DWORD GetBufferSize() override { return m_bytes.size(); }

private:
    std::vector<uint8_t> m_bytes;
};

// ---- Words ----------------------------------------------------------------------------------------------------------

std::string_view trim(std::string_view text)
{
    // The carriage return counts as blank, so lines that end in "\r\n" read like those that end in
    // "\n".
    constexpr std::string_view BLANKS = " \t\r\f\v";
    const size_t begin = text.find_first_not_of(BLANKS);
    return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(BLANKS) + 1 - begin);
}

/// Cuts off what stands before the mark, or all of it.
std::string_view takeUntil(std::string_view* text, char mark)
{
    // Without the mark, find gives npos and the whole text is taken. The mark itself goes too:
    // "r0, r1" cut at the comma gives "r0" and leaves " r1".
    const size_t end = std::min(text->find(mark), text->size());
    const std::string_view taken = text->substr(0, end);
    text->remove_prefix(std::min(end + 1, text->size()));
    return trim(taken);
}

bool takeEnd(std::string_view* text, std::string_view end)
{
    const bool isThere = text->ends_with(end);
    if (isThere)
        text->remove_suffix(end.size());
    return isThere;
}

// Succeeds only when the whole text is a number that fits the type: "4x", an empty text and an
// overflow all fail. The sign is removed first because from_chars accepts no leading plus.
template<class NUMBER>
bool readNumber(std::string_view text, NUMBER* number)
{
    text.remove_prefix(text.starts_with('+'));
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), *number);
    return error == std::errc() && end == text.data() + text.size();
}

// ---- Registers ------------------------------------------------------------------------------------------------------

/// The component's place in x, y, z, w or r, g, b, a; 4 when there is none.
int findComponent(char name)
{
    constexpr std::string_view NAMES = "xyzwrgba";
    const size_t place = NAMES.find(name);
    // The second four names repeat the places of the first: g stands at 5 and gives 1, like y.
    return place == NAMES.npos ? 4 : static_cast<int>(place % 4);
}

bool readMask(std::string_view text, BYTE* mask)
{
    *mask = 0;
    // An unknown name sets bit 4, which lifts the mask above MASK_ALL and makes the check at the
    // end fail. "xz" gives 1 | 4 = 5; order and repetition make no difference.
    for (const char name : text)
        *mask |= 1 << findComponent(name);
    return *mask && *mask <= MASK_ALL;
}

/// The last component counts for those that are left out.
bool readSwizzle(std::string_view text, BYTE* swizzle)
{
    if (text.empty() || text.size() > 4)
        return false;
    *swizzle = 0;
    // Two bits for each component, the first one lowest. "xy" is read as x, y, y, y and gives 0 +
    // 4 + 16 + 64 = 84.
    for (size_t i = 0; i < 4; ++i) {
        const int component = findComponent(text[std::min(i, text.size() - 1)]);
        if (component == 4)
            return false;
        *swizzle |= component << 2 * i;
    }
    return true;
}

/// "c[a0.x + 4]", "c[4 + a0.x]", "c[aL]" or "c[1 + 3]".
bool readAddress(std::string_view text, OPERAND* operand)
{
    // The opening bracket is gone already, and the closing one must be the last character.
    if (!takeEnd(&text, "]"))
        return false;
    // The terms may stand in any order: numbers are added up, and one address register is allowed.
    // For "a0.x + 4" the first term makes the operand relative with address 0 and the second makes
    // the number 4. A second address register is tried as a number and fails.
    while (!text.empty()) {
        const std::string_view term = takeUntil(&text, '+');
        const bool isLoop = term == "aL";
        const bool isAddress =
            !operand->isRelative && (isLoop || (term.size() == 4 && term.starts_with("a0.") && findComponent(term[3]) < 4));
        UINT number = 0;
        if (isAddress)
            operand->address = isLoop ? ADDRESS_LOOP : findComponent(term[3]);
        if (!isAddress && !readNumber(term, &number))
            return false;
        operand->isRelative |= isAddress;
        operand->number += number;
    }
    return true;
}

/// A register's name, without what follows the dot.
bool readRegister(PROGRAM_VERSIONS version, std::string_view text, OPERAND* operand)
{
    // Tries each range that the version has until the name and what follows it fit. The operand is
    // written to on the way, so its contents count only when the result is true.
    for (const REGISTER_RANGE& range : getRegisterRanges()) {
        const std::string_view name = range.name;
        if (!(range.versions & version))
            continue;
        operand->range = &range;
        if (range.file == FILE_POSITION) {
            static constexpr std::string_view NAMES[] = {"oPos", "oFog", "oPts"};
            // The place in NAMES is the register's number: oPos is 0, oFog 1 and oPts 2. A text
            // that is none of them gives the size of NAMES, and the search goes on with the next
            // range.
            operand->number = std::ranges::find(NAMES, text) - std::begin(NAMES);
            if (operand->number < std::size(NAMES))
                return true;
        } else if (text == name && range.count == 1) {
            // A range with a single register may be named without a number.
            operand->number = 0;
            return true;
        } else if (text.starts_with(name)) {
            // readAddress adds to the number, so it has to start from 0, whatever an earlier range
            // left there.
            operand->number = 0;
            const std::string_view rest = text.substr(name.size());
            if (rest.starts_with('[') ? readAddress(rest.substr(1), operand) : readNumber(rest, &operand->number))
                return true;
        }
    }
    return false;
}

/// Splits "c[a0.x].xyz" at the dot behind the bracket.
std::string_view takeComponents(std::string_view* text)
{
    const size_t bracket = text->find(']');
    // The search starts at the closing bracket, so the dot in "a0.x" is not mistaken for the one
    // before the components. Without a dot the text stays whole and the result is empty.
    const size_t dot = text->find('.', bracket == text->npos ? 0 : bracket);
    if (dot == text->npos)
        return {};
    const std::string_view components = text->substr(dot + 1);
    *text = text->substr(0, dot);
    return components;
}

bool readDestination(PROGRAM_VERSIONS version, std::string_view text, OPERAND* operand)
{
    // The components have to be cut off first, because readRegister takes a bare name. When there
    // are none, the operand keeps the mask it came with.
    const std::string_view mask = takeComponents(&text);
    return readRegister(version, text, operand) && (mask.empty() || readMask(mask, &operand->mask));
}

bool readSource(PROGRAM_VERSIONS version, std::string_view text, OPERAND* operand)
{
    // What follows the mark is read as a bare register, so neither components nor another modifier
    // can stand behind it.
    if (text.starts_with('!')) {
        operand->modifier = MODIFIER_NOT;
        return readRegister(version, text.substr(1), operand);
    }
    const bool isNegated = text.starts_with('-'), isInverted = text.starts_with("1-") || text.starts_with("1 -");
    // Cuts through the first minus, which removes "-", "1-" and "1 -" alike, before the name and
    // the components are separated.
    if (isNegated || isInverted)
        text = trim(text.substr(text.find('-') + 1));
    std::string_view swizzle = takeComponents(&text);
    // The modifier stands before or behind the components: "r0_bx2.a" or "r0.a_bx2".
    std::string_view* const end = text.find('_') != text.npos ? &text : &swizzle;
    struct ENDING { std::string_view text; SOURCE_MODIFIER plain, negated; };
    static constexpr ENDING ENDINGS[] = {
        {"_bias", MODIFIER_BIAS,        MODIFIER_BIAS_NEGATE},
        {"_bx2",  MODIFIER_SIGN,        MODIFIER_SIGN_NEGATE},
        {"_x2",   MODIFIER_DOUBLE,      MODIFIER_DOUBLE_NEGATE},
        {"_dz",   MODIFIER_DIVIDE_BY_Z, MODIFIER_DIVIDE_BY_Z},
        {"_dw",   MODIFIER_DIVIDE_BY_W, MODIFIER_DIVIDE_BY_W},
        {"_abs",  MODIFIER_ABS,         MODIFIER_ABS_NEGATE},
    };
    // The test itself removes the ending that it finds, so what is left for the last line is a
    // bare register and a bare swizzle. In "-r0.a_bx2" the components "a_bx2" shrink to "a", and
    // the modifier becomes MODIFIER_SIGN_NEGATE.
    const auto ending = std::ranges::find_if(ENDINGS, [&](const ENDING& row) { return takeEnd(end, row.text); });
    if (ending != std::end(ENDINGS))
        operand->modifier = isNegated ? ending->negated : ending->plain;
    else
        operand->modifier = isNegated ? MODIFIER_NEGATE : isInverted ? MODIFIER_INVERT : MODIFIER_NONE;
    return readRegister(version, text, operand) && (swizzle.empty() || readSwizzle(swizzle, &operand->swizzle));
}

// ---- Instructions ---------------------------------------------------------------------------------------------------

/// "_position", "_texcoord1" and the like.
bool readUsage(std::string_view text, OPERATION* operation)
{
    // The underscore has been removed by the time the text arrives here.
    struct USAGE {
        std::string_view name;
        D3DDECLUSAGE usage;
    };
    static constexpr USAGE USAGES[] = {
        {"position", D3DDECLUSAGE_POSITION},       {"blendweight", D3DDECLUSAGE_BLENDWEIGHT},
        {"blendindices", D3DDECLUSAGE_BLENDINDICES}, {"normal", D3DDECLUSAGE_NORMAL},
        {"texcoord", D3DDECLUSAGE_TEXCOORD},       {"color", D3DDECLUSAGE_COLOR},
    };
    // No name begins with another one, so the first match decides. "texcoord1" leaves "1" as the
    // index and "color" leaves nothing, which means 0; "positiont" leaves "t", which is no number,
    // and is refused.
    for (const auto& [name, usage] : USAGES) {
        if (!text.starts_with(name))
            continue;
        operation->usage = usage;
        operation->usageIndex = 0;
        const std::string_view index = text.substr(name.size());
        return index.empty() || readNumber(index, &operation->usageIndex);
    }
    return false;
}

/// "_x2", "_sat" and the like behind an instruction.
bool readResultModifiers(std::string_view text, OPERAND* destination)
{
    while (!text.empty()) {
        const std::string_view modifier = takeUntil(&text, '_');
        // The place less 3 is the power of two by which the result is multiplied: "d8" gives -3
        // and "x4" gives 2. The empty text in the middle keeps the place of 0, so that the others
        // count correctly.
        static constexpr std::string_view SHIFTS[] = {"d8", "d4", "d2", "", "x2", "x4", "x8"};
        const auto shift = std::ranges::find(SHIFTS, modifier);
        if (modifier == "sat")
            destination->isClamped = true;
        else if (shift != std::end(SHIFTS))
            destination->shift = static_cast<int>(shift - SHIFTS) - 3;
        else
            return false;
    }
    return true;
}

std::string quote(std::string_view what, std::string_view text)
{
    return std::string(what) + " \"" + std::string(text) + "\"";
}

// ---- What reads a whole line or a part of it returns what is wrong there; nothing when it is good ----

std::string readSources(PROGRAM_VERSIONS version, std::string_view* operands, OPERATION* operation)
{
    // Takes as many operands as the instruction has; anything beyond them stays in the text for
    // readOperation to complain about.
    for (UINT i = 0; i < operation->instruction->sources; ++i) {
        const std::string_view source = takeUntil(operands, ',');
        if (source.empty())
            return "an operand is missing";
        if (!readSource(version, source, &operation->sources[i]))
            return quote("unknown register", source);
    }
    return "";
}

std::string readValues(std::string_view* operands, OPERATION* operation)
{
    const WORD code = operation->instruction->code;
    // A defb holds one value, def and defi hold four. A missing one arrives as an empty text,
    // which readNumber refuses.
    for (int i = 0; i < (code == CODE_DEFB ? 1 : 4); ++i) {
        std::string_view number = takeUntil(operands, ',');
        // Floats may carry the suffix of C, as in "0.5f", which from_chars would leave unread.
        if (code == CODE_DEF)
            takeEnd(&number, "f");
        if (code == CODE_DEF ? !readNumber(number, &operation->values[i]) : !readNumber(number, &operation->wholeNumbers[i]))
            return quote("not a number:", number);
    }
    return "";
}

std::string readOperation(PROGRAM_VERSIONS version, std::string_view line, OPERATION* operation)
{
    // The plus marks an instruction that is paired with another; blanks between it and the name
    // are allowed.
    if (line.starts_with('+')) {
        operation->isPaired = true;
        line = trim(line.substr(1));
    }
    const std::string_view name = line.substr(0, line.find_first_of(" \t"));
    std::string_view operands = trim(line.substr(name.size())), modifiers = name;
    // Splits the name at its first underscore: "mul_x2_sat" looks up "mul" and leaves "x2_sat" for
    // the modifiers. The reading of operands depends on the instruction found here, so an unknown
    // one ends the line.
    operation->instruction = findInstruction(version, takeUntil(&modifiers, '_'));
    if (!operation->instruction)
        return quote("unknown instruction", name);

    const WORD code = operation->instruction->code;
    if (hasDestination(*operation->instruction)) {
        // The destination is the first operand, so it must be taken before the sources or values
        // are read from what is left.
        const std::string_view destination = takeUntil(&operands, ',');
        if (!readDestination(version, destination, &operation->destination))
            return quote("unknown register", destination);
    }
    // What kind of texture a sampler has shows when it is bound.
    const bool isGood = code != CODE_DCL            ? readResultModifiers(modifiers, &operation->destination)
                        : version & VERTEX_VERSIONS ? readUsage(modifiers, operation)
                                                    : true;
    if (!isGood)
        return quote("unknown instruction", name);
    const bool hasValues = code == CODE_DEF || code == CODE_DEFI || code == CODE_DEFB;
    const std::string fault = hasValues ? readValues(&operands, operation) : readSources(version, &operands, operation);
    if (!fault.empty())
        return fault;
    // Each reader took just what the instruction needs, so a remainder means too many operands.
    if (!operands.empty())
        return quote("too much:", trim(operands));
    // Comes last, as it judges the operation as a whole and needs every field filled in. It
    // returns null when there is nothing to complain about.
    const char* const misuse = checkOperation(*operation);
    return misuse ? misuse : "";
}

/// "vs_1_1" or "vs.1.1"; null for a version that does not exist.
const PROGRAM_VERSION* readVersion(std::string_view line)
{
    std::string name(line);
    // Both spellings are brought to the one with underscores, which the table uses.
    std::ranges::replace(name, '.', '_');
    const auto row = std::ranges::find(getProgramVersions(), name, &PROGRAM_VERSION::name);
    return row == getProgramVersions().end() ? nullptr : &*row;
}

std::string_view removeComment(std::string_view line)
{
    // Whichever mark comes first begins the comment. With neither, both searches give npos and the
    // whole line stays.
    return trim(line.substr(0, std::min(line.find("//"), line.find(';'))));
}

}  // namespace

HRESULT D3DXAssembleShader(const char* text, UINT length, const void*, void*, DWORD, ID3DXBuffer** program,
                           ID3DXBuffer** errors)
{
    std::vector<DWORD> tokens;
    std::string faults;
    const PROGRAM_VERSION* version = nullptr;
    std::string_view rest(text, length);
    // Counts blank lines and comments too, so the numbers in the faults are those of the caller's
    // text.
    for (int number = 1; !rest.empty(); ++number) {
        const std::string_view line = removeComment(takeUntil(&rest, '\n'));
        if (line.empty())
            continue;
        std::string fault;
        // The first line that is not blank has to name the version, since it decides which
        // instructions and registers exist. Without it the loop ends after this one fault; the 0
        // pushed as token goes nowhere, because a fault discards the tokens.
        if (!version) {
            version = readVersion(line);
            tokens.push_back(version ? version->token : 0);
            fault = version ? "" : quote("neither vs_1_1 nor ps_1_1 nor a later version:", line);
        } else {
            OPERATION operation = {};
            // Reading goes on after a faulty line, so one call reports the faults of all lines.
            // Each line starts with a fresh operation, and only a good one is encoded.
            fault = readOperation(version->bit, line, &operation);
            if (fault.empty())
                encodeOperation(version->bit, operation, &tokens);
        }
        if (!fault.empty())
            faults += "(" + std::to_string(number) + "): " + fault + "\n";
        if (!version)
            break;
    }
    // Reached with no version and no fault when the text holds nothing but blanks and comments.
    if (!version && faults.empty())
        faults = "(1): there is no program\n";
    tokens.push_back(END_TOKEN);

    *program = faults.empty() ? new MEMORY_BUFFER(tokens.data(), tokens.size() * sizeof(DWORD)) : nullptr;
    // The caller may pass null for the errors but not for the program. The size includes the
    // closing zero, so the buffer reads as a C string.
    if (errors)
        *errors = faults.empty() ? nullptr : new MEMORY_BUFFER(faults.c_str(), faults.size() + 1);
    return faults.empty() ? D3D_OK : D3DXERR_INVALIDDATA;
}
