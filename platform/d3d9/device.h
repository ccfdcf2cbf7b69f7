/// The device. Its setters only store a value and mark what depends on it; a draw then tells the graphics card what is
/// different from the draw before. So a state that is set back and forth costs nothing.
#pragma once
#include "buffers.h"
#include "draws.h"
#include "programs.h"
#include "screen.h"
#include "testing.h"
#include "textures.h"
#include "vertices.h"
#include <map>

namespace direct3d {

// Keeps two pictures of the same thing, what the program has set (DEVICE_STATE) and what OpenGL
// was told last (CARD_STATE), and a set of CHANGE bits for where they may differ. A draw runs
// Prepare, whose Apply methods compare the two, tell OpenGL the difference and lower the bits.
// Shader values go another way: they carry a version, since each program keeps its own copy of
// them. Code that calls OpenGL past this record must raise the right bits and spoil the record, or
// call TellAll; otherwise later draws leave out calls that are needed.
enum CHANGE : uint32_t {
    CHANGE_TARGET = 1 << 0,
    CHANGE_VIEWPORT = 1 << 1,
    CHANGE_DEPTH = 1 << 2,
    CHANGE_BLENDING = 1 << 3,
    CHANGE_SURFACES = 1 << 4,  ///< Culling and fill mode.
    CHANGE_WRITE_MASK = 1 << 5,
    CHANGE_PROGRAM = 1 << 6,
    CHANGE_TEXTURES = 1 << 7,
    CHANGE_VERTICES = 1 << 8,
    CHANGE_SCISSOR = 1 << 9,
    CHANGE_FIRST_GROUP = 1 << 16,  ///< Then a bit for each UNIFORM_GROUP.
    CHANGE_ALL = ~0u,
};
/// After these, a draw may be of another kind.
constexpr uint32_t CHANGES_OF_KIND = CHANGE_TARGET | CHANGE_DEPTH | CHANGE_BLENDING | CHANGE_SURFACES |
                                     CHANGE_WRITE_MASK | CHANGE_PROGRAM | CHANGE_TEXTURES | CHANGE_VERTICES;
// Group 0 has bit 16, so group 2 has bit 18. The 32 bits leave room for 16 groups, and bits 10 to
// 15 are still free for other changes.
constexpr uint32_t changeOf(UNIFORM_GROUP group)
{
    return CHANGE_FIRST_GROUP << group;
}

/// A compiled vertex or pixel program; what it was translated to outlives it.
template<class INTERFACE>
class SHADER final : public RESOURCE_OF<INTERFACE>
{
public:
    SHADER(DEVICE& device, const TRANSLATION& program)
        : RESOURCE_OF<INTERFACE>(device, D3DPOOL_MANAGED), m_program(program)
    {
    }
    const TRANSLATION& GetProgram() const { return m_program; }

private:
    const TRANSLATION& m_program;
};
using VERTEX_SHADER = SHADER<IDirect3DVertexShader9>;
using PIXEL_SHADER = SHADER<IDirect3DPixelShader9>;

/// What the program has set.
struct DEVICE_STATE {
    // Indexed by the state's own number, which must stay below 256. The values are kept as they
    // were given; the Apply methods cap or pack them where OpenGL needs that.
    std::array<DWORD, 256> render;  ///< By D3DRENDERSTATETYPE.
    std::array<STAGE_STATES, STAGE_COUNT> stages;
    // Eight places, since D3DSAMP_MIPFILTER is 7. The types count from 1, so the first place is
    // idle, and later types such as D3DSAMP_MIPMAPLODBIAS (8) have no place at all.
    std::array<std::array<DWORD, D3DSAMP_MIPFILTER + 1>, STAGE_COUNT> samplers;
    // Null where no texture is set. Such a stage is skipped when textures are bound, and its key
    // in the pixel program says that nothing is sampled.
    std::array<PICTURE*, STAGE_COUNT> textures;

    D3DMATRIX world, view, projection;
    std::array<D3DMATRIX, STAGE_COUNT> coordinates;
    D3DMATERIAL9 material;
    std::array<D3DLIGHT9, LIGHT_COUNT> lights;
    std::array<bool, LIGHT_COUNT> areLightsOn;

    // Drawing and clearing use the target without a test, so it must not be null by then. The
    // depth surface may be null; Clear then refuses to clear depth or stencil.
    SURFACE *target, *depth;
    D3DVIEWPORT9 viewport;
    // The right and bottom edges lie just outside, so width and height are plain differences.
    RECT scissor;

    struct STREAM {
        // While this is null, a draw fails if its layout reads the stream; a stream that the
        // layout does not read may stay empty.
        BUFFER_STORE* buffer;
        UINT offset, stride;
    };
    std::array<STREAM, STREAM_COUNT> streams;
    BUFFER_STORE* indices;
    // While this is null, each of the three draw methods refuses to draw, because the key of the
    // fixed vertex functions is read from it.
    VERTEX_LAYOUT* layout;
    // Null stands for the fixed functions, whose key is then put together from render and stage
    // states. The two are chosen separately, so a vertex program can run with fixed pixel stages
    // and the other way round.
    const TRANSLATION *vertexProgram, *pixelProgram;
    CONSTANTS_VALUES constants;
};

ROW asRow(D3DCOLOR colour);
void describeValues(const DEVICE_STATE& state, UNIFORM_GROUP group, UNIFORM_VALUES* values);

/// What the graphics card was told last. Each value stands for a group of OpenGL states.
struct CARD_STATE {
    // Differs from whatever is wanted next, so the first comparison after it leads to a call. No
    // packed value may have all bits set.
    static constexpr uint32_t UNKNOWN = ~0u;
    uint32_t framebuffer = UNKNOWN, depth = UNKNOWN, blending = UNKNOWN, surfaces = UNKNOWN, writeMask = UNKNOWN,
             program = UNKNOWN;
    // These start from 0 and not from UNKNOWN. OpenGL gives no sampler the name 0, and no real
    // texture may have the serial number 0, or its first binding would be left out. Serial numbers
    // are compared because OpenGL may give the name of a deleted texture to a new one.
    std::array<uint32_t, STAGE_COUNT> textures = {}, samplers = {};  ///< Serial numbers; names.
    const VERTEX_LAYOUT* layout = nullptr;
};

// Methods that call OpenGL belong on the thread where the screen's context is current. The methods
// for resources may be called from elsewhere, which is why the members for them are atomic or have
// a mutex.
class DEVICE final : public IDirect3DDevice9
{
public:
    // Static, because CreateDevice asks this before there is a screen or a device, and so refuses
    // bad parameters without opening anything.
    static HRESULT CheckParameters(const D3DPRESENT_PARAMETERS& parameters);
    DEVICE(std::unique_ptr<SCREEN> screen, const D3DPRESENT_PARAMETERS& parameters);
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override;

    HRESULT TestCooperativeLevel() override;
    HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) override;
    HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* region) override;
    HRESULT GetBackBuffer(UINT swapChain, UINT index, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** surface) override;
    HRESULT GetDeviceCaps(D3DCAPS9* caps) override;
    void SetGammaRamp(UINT swapChain, DWORD flags, const D3DGAMMARAMP* ramp) override;
    void SetCursorPosition(int, int, DWORD) override {}
    // Nothing depends on a scene having begun: the draw methods do not ask for it. Only EndScene
    // has an effect.
    HRESULT BeginScene() override { return D3D_OK; }
    HRESULT EndScene() override;
    HRESULT Clear(DWORD count, const void* rectangles, DWORD flags, D3DCOLOR colour, float depth,
                  DWORD stencil) override;

    HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                          IDirect3DTexture9** texture, HANDLE* shared) override;
    HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DCubeTexture9** texture, HANDLE* shared) override;
    HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples,
                                      DWORD quality, BOOL discard, IDirect3DSurface9** surface,
                                      HANDLE* shared) override;
    HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                        IDirect3DSurface9** surface, HANDLE* shared) override;
    HRESULT CreateVertexBuffer(UINT size, DWORD usage, DWORD fvf, D3DPOOL pool, IDirect3DVertexBuffer9** buffer,
                               HANDLE* shared) override;
    HRESULT CreateIndexBuffer(UINT size, DWORD usage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** buffer,
                              HANDLE* shared) override;
    HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                    IDirect3DVertexDeclaration9** declaration) override;
    HRESULT CreateVertexShader(const DWORD* program, IDirect3DVertexShader9** shader) override;
    HRESULT CreatePixelShader(const DWORD* program, IDirect3DPixelShader9** shader) override;

    HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* target) override;
    HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* surface) override;
    HRESULT StretchRect(IDirect3DSurface9* source, const RECT* from, IDirect3DSurface9* target, const RECT* to,
                        D3DTEXTUREFILTERTYPE filter) override;
    HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) override;
    HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) override;
    HRESULT SetViewport(const D3DVIEWPORT9* viewport) override;
    HRESULT GetViewport(D3DVIEWPORT9* viewport) override;
    HRESULT SetScissorRect(const RECT* area) override;
    HRESULT SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* matrix) override;
    HRESULT GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* matrix) override;
    HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) override;
    HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE type, DWORD value) override;
    HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE type, DWORD value) override;
    HRESULT SetTexture(DWORD stage, IDirect3DBaseTexture9* texture) override;
    HRESULT SetMaterial(const D3DMATERIAL9* material) override;
    HRESULT SetLight(DWORD index, const D3DLIGHT9* light) override;
    HRESULT LightEnable(DWORD index, BOOL enable) override;
    HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override;
    HRESULT SetFVF(DWORD fvf) override;
    HRESULT SetVertexShader(IDirect3DVertexShader9* shader) override;
    HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT count) override;
    HRESULT SetPixelShader(IDirect3DPixelShader9* shader) override;
    HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) override;
    HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) override;

    HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT firstVertex, UINT count) override;
    HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int baseVertex, UINT lowestVertex, UINT vertexCount,
                                 UINT firstIndex, UINT count) override;
    HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT count, const void* vertices, UINT stride) override;

    // See the end of d3d9.h.
    void SetDrawList(const char* lines);
    // Works off the list one draw at a time. False means that no list is set or that nothing is
    // left to take, so it can be called in a loop until then.
    bool MakeNextDraw();
    void CopySoftened(IDirect3DSurface9* source, const RECT& part, IDirect3DSurface9* target, int softness);

    // For the resources, from any thread.
    bool IsSoftware() const { return m_isSoftware; }  ///< There is no graphics card: the processor draws.
    void Enrol(const RESOURCE& resource);
    void Retire(RESOURCE* resource);  ///< Its last reference is gone.
    // The release goes with the acquire in Prepare: what a thread wrote before this call is
    // visible to the draw that finds the flag set. That draw then looks at all bound textures and
    // buffers again.
    void NoteWriting() { m_isWritten.store(true, std::memory_order_release); }
    void Forget(const void* part);  ///< Whatever is bound and about to be destroyed.

    // For tests.
    void StartRecording() { m_calls = std::make_unique<std::vector<D3D_CALL>>(); }
    // Valid only after StartRecording, since the list does not exist before.
    const std::vector<D3D_CALL>& GetCalls() const { return *m_calls; }
    void Lose(int calls);
    std::vector<uint32_t> ReadWindow(int width, int height) { return m_screen->ReadWindow(width, height); }
    size_t GetProgramCount() const { return m_programs.GetCount(); }
    size_t GetUnlistedDrawCount() const { return m_draws ? m_draws->GetUnlistedCount() : 0; }
    size_t GetResourceCount() const { return m_resourceCount; }

private:
    // Private, so the device can be neither put on the stack nor deleted from outside; its
    // references decide when it goes.
    ~DEVICE() override;
    void Record(const char* name, uint32_t index, uint32_t state, uintptr_t value)
    {
        if (m_calls) [[unlikely]]
            m_calls->push_back({name, index, state, value});
    }

    void CreateOwnSurfaces(const D3DPRESENT_PARAMETERS& parameters);
    void ReleaseOwnSurfaces();
    HRESULT CreatePicture(const D3DSURFACE_DESC& description, UINT levels, TEXTURE** texture);
    HRESULT CreateSurface(const D3DSURFACE_DESC& description, IDirect3DSurface9** surface);
    void DestroyRetired();
    void DeleteWhenUnused();
    void SetDefaults();
    // Needed after OpenGL was called past m_card, as MakeNextDraw does. All bits are raised, those
    // of the uniform groups too, so the next draws also compute the shader values anew.
    void TellAll() { m_card = {}, m_changes = CHANGE_ALL; }  ///< To the graphics card, whatever it was told before.
    D3DMATRIX* FindTransform(D3DTRANSFORMSTATETYPE type, uint32_t* changes);
    void SetLayout(VERTEX_LAYOUT* layout);
    void CopyWaiting();

    // Drawing: each step brings one part of the graphics card up to date.
    void Prepare();
    bool PrepareWithVertices();
    void PassOn(UINT primitives);
    void ApplyTarget();
    void ApplyViewport();
    void ApplyScissor();
    void ApplyDepth();
    void ApplyBlending();
    void ApplySurfaces();
    void ApplyWriteMask();
    void ApplyProgram();
    void ApplyTextures();
    void ApplyReadTarget();
    void ApplyLayout();
    bool ApplyVertices();
    void ApplyValues();
    // Takes the stages whose texture is read, as DescribePixels found them; so the pixel key has
    // to be described first.
    VERTEX_KEY DescribeVertices(uint32_t coordinates) const;
    PIXEL_KEY DescribePixels(uint32_t* coordinates) const;
    uint32_t DescribeSampler(UINT stage) const;
    uint32_t GetSampler(uint32_t states);
    DRAW_KIND DescribeDraw(uint32_t primitive) const;
    void NoteDraw(uint32_t primitive);

    DEVICE_STATE m_state;
    CARD_STATE m_card;
    // Starts with all bits set, so the first draw passes every step, whatever state a new context
    // is in.
    uint32_t m_changes = CHANGE_ALL;
    std::atomic<bool> m_isWritten = false;
    PROGRAM_KEY m_programKey = {};
    PROGRAM* m_program = nullptr;
    // A counter that goes up whenever the group is computed. A program that was last given version
    // 3 gets the values again once this says 4, however many draws with other programs came
    // between.
    struct VERSIONED_VALUES {
        uint32_t version;
        UNIFORM_VALUES values;
    };
    std::array<VERSIONED_VALUES, GROUP_COUNT> m_values = {};

    std::unique_ptr<SCREEN> m_screen;  ///< Holds the OpenGL context, so it comes before all that needs one.
    PROGRAMS m_programs;
    // Is given m_programs when it is made, so it stands below it: members are destroyed from the
    // last to the first.
    std::unique_ptr<DRAWS> m_draws;  ///< Null: nobody has set a list.
    bool m_isNewKind = true;
    GPU_OBJECT m_passingVertices;                      ///< The buffer of DrawPrimitiveUP.
    // A map, because its entries stay where they are when others are added, and the state points
    // to a layout by its address.
    std::map<DWORD, VERTEX_LAYOUT> m_flexibleLayouts;  ///< By vertex format.
    // Twelve bits of packed states give 4096 places. The largest number that DescribeSampler makes
    // is 4004.
    std::array<uint32_t, 4096> m_samplers = {};        ///< By their packed states; 0 until first used.
    TEXTURE *m_backBuffer = nullptr, *m_ownDepth = nullptr;
    /// What was copied to the whole back buffer. Unless something is drawn or read before the picture is presented, it is
    /// shown itself, and the copy is never made.
    SURFACE* m_waitingCopy = nullptr;
    std::vector<uint8_t> m_texels, m_softer;  ///< For softened copies.

    bool m_isSoftware = false;
    // How many more primitives the software renderer may collect before PassOn flushes; 0 at
    // first, so the first draw is passed on at once.
    UINT m_primitivesToPassOn = 0;
    // The first reference belongs to whoever called CreateDevice, which hands the device out
    // without adding one.
    std::atomic<ULONG> m_references = 1;
    std::atomic<size_t> m_resourceCount = 0, m_defaultPoolCount = 0;
    // Guards the list below. The last reference to a resource may go on any thread, but OpenGL
    // objects can only be deleted where the context is current, so resources wait there.
    std::mutex m_retiredMutex;
    std::vector<RESOURCE*> m_retired;

    // Anything but NONE makes draws and Clear return D3D_OK without doing anything.
    enum class LOSS { NONE, LOST, WAITS_FOR_RESET } m_loss = LOSS::NONE;
    int m_lossCalls = 0;
    std::unique_ptr<std::vector<D3D_CALL>> m_calls;
};

}  // namespace direct3d
