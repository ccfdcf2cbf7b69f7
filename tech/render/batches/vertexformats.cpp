/*
 * Builds vertex declarations for the fixed pipeline and for shaders, each with or without
 * skinning. Both builders walk the streams of a pass, whose elements are indices: into the pass's
 * vertex format for the fixed pipeline, into the caller's table for shaders. What they find goes
 * through DECLARATION, which writes into the caller's array and keeps it terminated. The skinned
 * variants then append weights and bone indices to the same array.
 */
#include "render/batches/vertexformats.h"

#include <iterator>

#include "base/debug/debug.h"
#include "render/materials/materials.h"

namespace {

/// Fills a caller's declaration element by element; its end mark moves along.
class DECLARATION
{
public:
    // The end mark is written at once, so even a pass without usable elements yields a valid,
    // empty declaration.
    explicit DECLARATION(D3DVERTEXELEMENT9* elements) : m_elements(elements) { m_elements[0] = D3DDECL_END(); }

    void Add(const D3DVERTEXELEMENT9& element)
    {
        // One place is kept for the end mark: with 126 elements another still fits and the mark
        // moves to the last place, 127; with 127 the element is dropped with a report.
        if (!DEBUG_require(m_count + 1 < DECLARATION_SIZE, "tempDeclIndex<DECLARATION_SIZE"))
            return;
        m_elements[m_count++] = element;
        m_elements[m_count] = D3DDECL_END();
    }

    /// Weights and bone indices of a vertex lie in the stream after those of the pass.
    void AddSkin(const VQ_MATERIAL_RPASS& pass, int32_t weights)
    {
        // Zero weights are allowed and add nothing. They must return here, since the type below is
        // counted from one weight upwards.
        if (!DEBUG_require(weights >= 0 && weights <= 4, "numWeights >= 0 && numWeights <= 4",
                           "numWeights must range between 0 and 4 inclusive") ||
            weights == 0)
            return;
        // The pass's own streams are numbered from 0, so their count is the first free number.
        const auto stream = static_cast<WORD>(pass.streamCount);
        // Three weights give FLOAT3 and 12 bytes: the weights lie at offset 0 and the bone
        // indices, floats of the same type, at 12.
        const auto type = static_cast<BYTE>(D3DDECLTYPE_FLOAT1 + weights - 1);
        const auto size = static_cast<WORD>(weights * sizeof(float));
        Add({stream, 0, type, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_BLENDWEIGHT, 0});
        Add({stream, size, type, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_BLENDINDICES, 0});
    }

private:
    D3DVERTEXELEMENT9* m_elements;
    uint32_t m_count = 0;
};

struct MEANING { uint8_t usage, index; };
constexpr uint8_t NO_USAGE = 0xFF;
/// By component.
constexpr MEANING MEANINGS[] = {
    {D3DDECLUSAGE_POSITION, 0}, {D3DDECLUSAGE_NORMAL, 0},   {NO_USAGE, 0},              {NO_USAGE, 0},
    {D3DDECLUSAGE_COLOR, 0},    {D3DDECLUSAGE_COLOR, 1},    {D3DDECLUSAGE_TEXCOORD, 0}, {D3DDECLUSAGE_TEXCOORD, 1},
    {D3DDECLUSAGE_TEXCOORD, 2}, {D3DDECLUSAGE_TEXCOORD, 3},
};

constexpr uint32_t FLOATS = 4, FOUR_BYTES = 7;  ///< Data types: below the first lie one to four floats.

// Lets through types 0 to 3 for whatever usage, and 7 for colours alone; 4 to 6 and all above 7
// are refused with a report.
bool isSupported(const VQ_VTX_ELEMENT& element, uint8_t usage)
{
    return DEBUG_require(element.dataType <= FOUR_BYTES, "dataType", "Unrecognised vertex datatype!") &&
           DEBUG_require(element.dataType < FLOATS || element.dataType == FOUR_BYTES, "dataType",
                         "PC versions do not support the PBYTE/UBYTE datatypes") &&
           DEBUG_require(element.dataType < FLOATS || usage == D3DDECLUSAGE_COLOR, "dataType",
                         "PC versions do not support the PBYTE4 or UBYTE4 datatypes");
}

void addFixedElement(DECLARATION& declaration, WORD stream, WORD* offset, const VQ_VTX_ELEMENT& element)
{
    // The range is tested before the table is read, so an unknown component ends up as NO_USAGE,
    // like the two gaps in the table.
    const MEANING meaning =
        element.component < std::size(MEANINGS) ? MEANINGS[element.component] : MEANING{NO_USAGE, 0};
    if (!DEBUG_require(meaning.usage != NO_USAGE, "component",
                       "Unrecognised vertex component ID for the fixed function pipeline!") ||
        !isSupported(element, meaning.usage))
        return;
    const bool isFloat = element.dataType < FLOATS;
    // Floats have the same numbers in both lists.
    const auto type = static_cast<BYTE>(isFloat ? element.dataType : uint32_t{D3DDECLTYPE_D3DCOLOR});
    // The elements of a stream are packed without gaps: a position of three floats, a colour and a
    // uv pair get the offsets 0, 12 and 16.
    declaration.Add({stream, *offset, type, D3DDECLMETHOD_DEFAULT, meaning.usage, meaning.index});
    *offset = static_cast<WORD>(*offset + (isFloat ? (element.dataType + 1) * sizeof(float) : sizeof(D3DCOLOR)));
}

// The result is a small handle on the caller's array. Returned by value, it keeps the pointer and
// the count, so AddSkin goes on behind the last element.
DECLARATION buildFixed(const VQ_MATERIAL_RPASS& pass, D3DVERTEXELEMENT9* out)
{
    DECLARATION declaration(out);
    const VQ_VTX_FORMAT& format = *pass.vtxFormat;
    DEBUG_require(format.numStreams == 1, "vtxFormat->numStreams == 1",
                  "Material RPass->vtxFormat->numStreams should ALWAYS be 1!!");
    for (WORD stream = 0; stream < pass.streamCount; ++stream) {
        const VQ_PASS_STREAM& source = pass.streamElements[stream];
        WORD offset = 0;
        for (uint32_t i = 0; i < source.elementCount; ++i) {
            const uint8_t index = source.elements[i];
            if (DEBUG_require(index < format.elementCount, "element < vtxFormat->numElements"))
                addFixedElement(declaration, stream, &offset, format.elements[index]);
        }
    }
    return declaration;
}

DECLARATION buildShader(const VQ_MATERIAL_RPASS& pass, std::span<const D3DVERTEXELEMENT9> table, D3DVERTEXELEMENT9* out)
{
    constexpr BYTE LEFT_OUT = 0xFF;
    DECLARATION declaration(out);
    for (WORD stream = 0; stream < pass.streamCount; ++stream) {
        const VQ_PASS_STREAM& source = pass.streamElements[stream];
        const std::span elements(source.elements, source.elementCount);
        // A later stream starts at its own offset 0, so that of its first element is subtracted
        // from all. If stream 1 holds elements at 24 and 32 in the table, they get 0 and 8. The
        // first element must therefore have the lowest offset of its stream; it sets the base even
        // if it is left out itself.
        const WORD base = stream && !elements.empty() && elements[0] < table.size() ? table[elements[0]].Offset : 0;
        for (const uint8_t index : elements) {
            if (!DEBUG_require(index < table.size(), "element < tableSize") || table[index].Type == LEFT_OUT)
                continue;
            // A copy, because the table is the caller's and its stream and offset are changed
            // here.
            D3DVERTEXELEMENT9 element = table[index];
            element.Stream = stream;
            element.Offset = static_cast<WORD>(element.Offset - base);
            declaration.Add(element);
        }
    }
    return declaration;
}

}  // namespace

void VQ_VTXFORMAT_buildFixedDecl(const VQ_MATERIAL_RPASS* pass, D3DVERTEXELEMENT9* out)
{
    buildFixed(*pass, out);
}

void VQ_VTXFORMAT_buildFixedSkinDecl(const VQ_MATERIAL_RPASS* pass, int32_t weights, D3DVERTEXELEMENT9* out)
{
    buildFixed(*pass, out).AddSkin(*pass, weights);
}

void VQ_VTXFORMAT_buildShaderDecl(const VQ_MATERIAL_RPASS* pass, std::span<const D3DVERTEXELEMENT9> table,
                                  D3DVERTEXELEMENT9* out)
{
    buildShader(*pass, table, out);
}

void VQ_VTXFORMAT_buildShaderSkinDecl(const VQ_MATERIAL_RPASS* pass, std::span<const D3DVERTEXELEMENT9> table,
                                      int32_t weights, D3DVERTEXELEMENT9* out)
{
    // With zero weights the outcome is the same as that of VQ_VTXFORMAT_buildShaderDecl.
    buildShader(*pass, table, out).AddSkin(*pass, weights);
}
