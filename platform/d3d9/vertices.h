/// How vertices lie in their streams. Each layout is a vertex array of OpenGL that remembers what is bound to it.
#pragma once
#include "resource.h"
#include <array>
#include <vector>

namespace direct3d {

constexpr UINT STREAM_COUNT = 8;

/// The inputs of every vertex program. An input that a layout lacks reads 0, 0, 0, 1; the colours white and 0.
enum VERTEX_INPUT : uint8_t {
    INPUT_POSITION, INPUT_NORMAL, INPUT_DIFFUSE, INPUT_SPECULAR,
    INPUT_COORDINATES, INPUT_WEIGHTS = INPUT_COORDINATES + 4, INPUT_BONES, INPUT_COUNT,
};

/// The input with a Direct3D usage; INPUT_COUNT when there is none.
VERTEX_INPUT findInput(UINT usage, UINT usageIndex);

struct VERTEX_STREAM {
    GPU_OBJECT buffer;
    UINT offset, stride;
};

class VERTEX_LAYOUT
{
public:
    static bool IsValid(const D3DVERTEXELEMENT9* elements);
    static std::vector<D3DVERTEXELEMENT9> ListElements(DWORD fvf);  ///< With the end mark; empty when it is refused.

    explicit VERTEX_LAYOUT(const D3DVERTEXELEMENT9* elements);
    using ELEMENTS = std::array<D3DVERTEXELEMENT9, INPUT_COUNT + 1>;  ///< With the end mark; the rest is zero.
    using STRIDES = std::array<uint16_t, STREAM_COUNT>;
    void Describe(ELEMENTS& elements, STRIDES& strides) const;  ///< As its streams are bound.
    ~VERTEX_LAYOUT();
    VERTEX_LAYOUT(const VERTEX_LAYOUT&) = delete;

    bool Has(VERTEX_INPUT input) const { return m_inputs & 1u << input; }
    bool IsTransformed() const { return m_isTransformed; }  ///< Positions are pixels already.
    UINT GetStreams() const { return m_streams; }           ///< A bit for each stream that must have a buffer.

    void Bind();  ///< Makes the vertex array the current one; the buffers are bound to it after that.
    void BindStream(UINT stream, const VERTEX_STREAM& source);
    void BindIndices(const GPU_OBJECT& buffer);

private:
    void Create();
    void Settle() const;

    std::vector<D3DVERTEXELEMENT9> m_elements;
    UINT m_inputs = 0, m_streams = 0;
    bool m_isTransformed = false;
    uint32_t m_name = 0;
    std::array<VERTEX_STREAM, STREAM_COUNT> m_bound = {};
    GPU_OBJECT m_indices;
};

class VERTEX_DECLARATION final : public RESOURCE_OF<IDirect3DVertexDeclaration9>
{
public:
    VERTEX_DECLARATION(DEVICE& device, const D3DVERTEXELEMENT9* elements)
        : RESOURCE_OF(device, D3DPOOL_MANAGED), m_layout(elements)
    {
    }
    ~VERTEX_DECLARATION() override;
    VERTEX_LAYOUT& GetLayout() { return m_layout; }

private:
    VERTEX_LAYOUT m_layout;
};

}  // namespace direct3d
