/*
 * Turns Direct3D vertex declarations and flexible vertex formats into vertex arrays of OpenGL, and
 * remembers which buffers each array has so that equal bindings cost no call. A format first
 * becomes a list of elements, and a list is checked before a layout is built from it. The layout
 * touches OpenGL only at its first Bind, which creates the array and settles it. Streams and
 * indices are bound to whichever array is current, so Bind has to come before them. One table
 * links usages to inputs, and the input's number is also the attribute's location in the shaders.
 */
#include "vertices.h"
#include "device.h"
#include <algorithm>
#include <epoxy/gl.h>

namespace direct3d {

struct INPUT_USAGE {
    UINT usage, index;
    VERTEX_INPUT input;
};
// Both kinds of position feed the same input; the layout tells them apart by the usage and keeps
// that in m_isTransformed.
static constexpr INPUT_USAGE INPUTS[] = {
    {D3DDECLUSAGE_POSITION,     0, INPUT_POSITION},
    {D3DDECLUSAGE_POSITIONT,    0, INPUT_POSITION},
    {D3DDECLUSAGE_NORMAL,       0, INPUT_NORMAL},
    {D3DDECLUSAGE_COLOR,        0, INPUT_DIFFUSE},
    {D3DDECLUSAGE_COLOR,        1, INPUT_SPECULAR},
    {D3DDECLUSAGE_TEXCOORD,     0, INPUT_COORDINATES},
    {D3DDECLUSAGE_TEXCOORD,     1, VERTEX_INPUT(INPUT_COORDINATES + 1)},
    {D3DDECLUSAGE_TEXCOORD,     2, VERTEX_INPUT(INPUT_COORDINATES + 2)},
    {D3DDECLUSAGE_TEXCOORD,     3, VERTEX_INPUT(INPUT_COORDINATES + 3)},
    {D3DDECLUSAGE_BLENDWEIGHT,  0, INPUT_WEIGHTS},
    {D3DDECLUSAGE_BLENDINDICES, 0, INPUT_BONES},
};

// INPUT_COUNT is no attribute, so a caller has to rule it out before using the result as a bit or
// a location. Texture coordinates 4, for example, have no row and give INPUT_COUNT.
VERTEX_INPUT findInput(UINT usage, UINT usageIndex)
{
    const auto row = std::ranges::find_if(
        INPUTS, [&](const INPUT_USAGE& input) { return input.usage == usage && input.index == usageIndex; });
    return row == std::end(INPUTS) ? INPUT_COUNT : row->input;
}

/// The parts of a vertex in the order in which a flexible vertex format stores them.
struct FVF_PART {
    // A part is present when the bits under the mask equal the value. The position needs both, as
    // its kinds are values of one field and not flags.
    DWORD mask, value;
    D3DDECLTYPE type;
    WORD bytes;
    D3DDECLUSAGE usage;
    BYTE index;
};
static constexpr DWORD FVF_POSITION = 0x400E, FVF_COORDINATES = 0xF00;
static constexpr FVF_PART FVF_PARTS[] = {
    {FVF_POSITION,    D3DFVF_XYZ,      D3DDECLTYPE_FLOAT3,   12, D3DDECLUSAGE_POSITION,  0},
    {FVF_POSITION,    D3DFVF_XYZRHW,   D3DDECLTYPE_FLOAT4,   16, D3DDECLUSAGE_POSITIONT, 0},
    {D3DFVF_NORMAL,   D3DFVF_NORMAL,   D3DDECLTYPE_FLOAT3,   12, D3DDECLUSAGE_NORMAL,    0},
    {D3DFVF_DIFFUSE,  D3DFVF_DIFFUSE,  D3DDECLTYPE_D3DCOLOR, 4,  D3DDECLUSAGE_COLOR,     0},
    {D3DFVF_SPECULAR, D3DFVF_SPECULAR, D3DDECLTYPE_D3DCOLOR, 4,  D3DDECLUSAGE_COLOR,     1},
};

bool VERTEX_LAYOUT::IsValid(const D3DVERTEXELEMENT9* element)
{
    // Bounds the search for the end mark, so a list without one is refused instead of being read
    // on and on.
    constexpr int LONGEST = 64;
    for (int i = 0; i < LONGEST; ++i, ++element) {
        if (element->Stream == D3DDECL_END().Stream)
            return i > 0;
        // The types up to D3DDECLTYPE_D3DCOLOR are one to four floats and the colour, which are
        // the ones that Create can describe.
        if (element->Stream >= STREAM_COUNT || element->Type > D3DDECLTYPE_D3DCOLOR ||
            element->Method != D3DDECLMETHOD_DEFAULT || findInput(element->Usage, element->UsageIndex) == INPUT_COUNT)
            return false;
    }
    return false;
}

std::vector<D3DVERTEXELEMENT9> VERTEX_LAYOUT::ListElements(DWORD fvf)
{
    std::vector<D3DVERTEXELEMENT9> elements;
    WORD offset = 0;
    // Parts lie without gaps, so the offset is the sum of the sizes so far: position, diffuse
    // colour and one coordinate set start at 0, 12 and 16.
    const auto add = [&](D3DDECLTYPE type, WORD bytes, D3DDECLUSAGE usage, BYTE index) {
        elements.push_back({0, offset, type, D3DDECLMETHOD_DEFAULT, usage, index});
        offset += bytes;
    };
    // Gathers the bits that are understood. The coordinate count is among them from the start
    // because it is checked on its own below; a bit left over, such as one for another coordinate
    // size, refuses the format.
    DWORD known = FVF_COORDINATES;
    for (const FVF_PART& part : FVF_PARTS) {
        if ((fvf & part.mask) == part.value) {
            add(part.type, part.bytes, part.usage, part.index);
            known |= part.mask;
        }
    }
    const UINT coordinateSets = (fvf & FVF_COORDINATES) / D3DFVF_TEX1;
    if (fvf & ~known || coordinateSets > 4 || !(fvf & FVF_POSITION))
        return {};
    for (BYTE set = 0; set < coordinateSets; ++set)
        add(D3DDECLTYPE_FLOAT2, 8, D3DDECLUSAGE_TEXCOORD, set);
    elements.push_back(D3DDECL_END());
    return elements;
}

// Expects a list that IsValid accepts: the loop runs to the end mark unchecked, and an unknown
// usage would set a bit that belongs to no input.
VERTEX_LAYOUT::VERTEX_LAYOUT(const D3DVERTEXELEMENT9* element)
{
    for (; element->Stream != D3DDECL_END().Stream; ++element) {
        const VERTEX_INPUT input = findInput(element->Usage, element->UsageIndex);
        m_elements.push_back(*element);
        m_inputs |= 1u << input;
        m_streams |= 1u << element->Stream;
        m_isTransformed |= element->Usage == D3DDECLUSAGE_POSITIONT;
    }
}

// Writes nothing behind the end mark, so the caller hands in zeroed elements if the rest is to be
// zero. A stream that the layout does not read gets stride 0, whatever was bound to it before.
void VERTEX_LAYOUT::Describe(ELEMENTS& elements, STRIDES& strides) const
{
    *std::ranges::copy(m_elements, elements.begin()).out = D3DDECL_END();
    for (UINT stream = 0; stream < STREAM_COUNT; ++stream)
        strides[stream] = m_streams & 1u << stream ? static_cast<uint16_t>(m_bound[stream].stride) : 0;
}

VERTEX_LAYOUT::~VERTEX_LAYOUT()
{
    if (m_name)
        glDeleteVertexArrays(1, &m_name);
}

void VERTEX_LAYOUT::Create()
{
    glCreateVertexArrays(1, &m_name);
    for (const D3DVERTEXELEMENT9& element : m_elements) {
        const VERTEX_INPUT input = findInput(element.Usage, element.UsageIndex);
        // A D3DCOLOR lies in memory as blue, green, red, alpha, which GL_BGRA puts in order, and
        // its bytes become 0 to 1. For the floats the type gives the number of components:
        // D3DDECLTYPE_FLOAT3 gives 3.
        if (element.Type == D3DDECLTYPE_D3DCOLOR)
            glVertexArrayAttribFormat(m_name, input, GL_BGRA, GL_UNSIGNED_BYTE, GL_TRUE, element.Offset);
        else
            glVertexArrayAttribFormat(m_name, input, element.Type - D3DDECLTYPE_FLOAT1 + 1, GL_FLOAT, GL_FALSE,
                                      element.Offset);
        // The binding point has the stream's number, so BindStream can change a buffer without
        // touching the attributes.
        glVertexArrayAttribBinding(m_name, input, element.Stream);
        glEnableVertexArrayAttrib(m_name, input);
    }
}

/// Mesa reads vertex arrays in another way once they have changed some times, and translates their vertex programs again
/// for that, in the middle of the game. After these draws of nothing it does so from the start.
void VERTEX_LAYOUT::Settle() const
{
    constexpr int CHANGES = 5;
    // Any element would do, and a valid list has at least one. Each round ends with the attribute
    // enabled again.
    const VERTEX_INPUT input = findInput(m_elements.front().Usage, m_elements.front().UsageIndex);
    for (int i = 0; i < CHANGES; ++i) {
        glDisableVertexArrayAttrib(m_name, input);
        glEnableVertexArrayAttrib(m_name, input);
        glDrawArrays(GL_TRIANGLES, 0, 0);
    }
}

void VERTEX_LAYOUT::Bind()
{
    const bool isNew = !m_name;
    if (isNew)
        Create();
    glBindVertexArray(m_name);
    // Settle draws, and a draw uses the current vertex array, so it has to wait for the binding
    // above.
    if (isNew)
        Settle();
}

void VERTEX_LAYOUT::BindStream(UINT stream, const VERTEX_STREAM& source)
{
    VERTEX_STREAM& bound = m_bound[stream];
    // Compares serials and not names, since OpenGL may give the name of a deleted buffer to a new
    // one.
    if (bound.buffer.serial == source.buffer.serial && bound.offset == source.offset && bound.stride == source.stride)
        return;
    bound = source;
    glBindVertexBuffer(stream, source.buffer.name, source.offset, source.stride);
}

void VERTEX_LAYOUT::BindIndices(const GPU_OBJECT& buffer)
{
    if (m_indices.serial == buffer.serial)
        return;
    m_indices = buffer;
    // The index buffer is part of the current vertex array's state, which is why each layout
    // remembers its own.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer.name);
}

VERTEX_DECLARATION::~VERTEX_DECLARATION()
{
    // The layout is destroyed only after this body, so the device lets go of the pointer while it
    // is still valid.
    m_device.Forget(&m_layout);
}

}  // namespace direct3d
