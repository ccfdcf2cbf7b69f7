// The device's life: creation, resources, reset, presentation and loss.
#include "device.h"
#include "direct3d.h"
#include <algorithm>
#include <drive.h>
#include <epoxy/gl.h>
#include <string>
#include <utility>

namespace direct3d {

// ---- Resources ------------------------------------------------------------------------------------------------------

void GPU_OBJECT::Number()
{
    static uint32_t s_last;
    // OpenGL may give the name of a deleted object to a new one. The serial still tells the two
    // apart, until 32 bits overflow. The first number given is 1.
    serial = ++s_last;
}

RESOURCE::RESOURCE(DEVICE& device, D3DPOOL pool) : m_device(device), m_pool(pool)
{
    // Runs after the initialiser list, so the pool is already set when Enrol asks for it.
    device.Enrol(*this);
}

RESOURCE::~RESOURCE() = default;

ULONG RESOURCE::ReleaseReference()
{
    // The count is kept in a local because Retire can end in the deletion of this object, and even
    // of the device. No member may be read after it.
    const ULONG left = --m_references;
    if (!left)
        m_device.Retire(this);
    return left;
}

void DEVICE::Enrol(const RESOURCE& resource)
{
    ++m_resourceCount;
    m_defaultPoolCount += resource.IsInDefaultPool();
}

void DEVICE::Retire(RESOURCE* resource)
{
    // The default pool's count falls as soon as the last reference goes, whereas m_resourceCount
    // falls only when DestroyRetired has deleted the object.
    m_defaultPoolCount -= resource->IsInDefaultPool();
    {
        const std::scoped_lock lock(m_retiredMutex);
        m_retired.push_back(resource);
    }
    // Once the device has no references of its own, no later Release or Present will clear the
    // list, so the last resource has to start it. This may delete the device; nothing may follow
    // here.
    if (!m_references)
        DeleteWhenUnused();
}

void DEVICE::DestroyRetired()
{
    // The list is swapped out under the lock and the objects are deleted outside it. What is
    // retired in the meantime goes to the emptied member and waits for the next call.
    std::vector<RESOURCE*> retired;
    {
        const std::scoped_lock lock(m_retiredMutex);
        retired.swap(m_retired);
    }
    for (RESOURCE* resource : retired)
        delete resource;
    m_resourceCount -= retired.size();
}

void DEVICE::Forget(const void* part)
{
    // Done first, while the part still exists and is still bound.
    if (m_waitingCopy == part)
        CopyWaiting();
    // Taking the pointer by reference lets one lambda clear bindings of different types. A cleared
    // binding marks all state as changed, so that nothing set up with the old part is taken as
    // still current.
    const auto forget = [&](auto*& bound) {
        if (bound == part) {
            bound = nullptr;
            m_changes = CHANGE_ALL;
        }
    };
    std::ranges::for_each(m_state.textures, forget);
    for (DEVICE_STATE::STREAM& stream : m_state.streams)
        forget(stream.buffer);
    forget(m_state.indices);
    forget(m_state.layout);
    forget(m_state.target);
    forget(m_state.depth);
    // A new layout could be created at the same address and would then look like the one already
    // in use.
    if (m_card.layout == part)
        m_card.layout = nullptr;
}

/// Gives away the first reference; an object for which there was no memory goes at once.
template<class OBJECT, class INTERFACE>
static HRESULT handOut(OBJECT* object, bool isComplete, INTERFACE** result)
{
    // After this the object may be gone. Completeness was asked before the call and passed by
    // value, so nothing below has to look at the object.
    if (!isComplete)
        object->Release();
    *result = isComplete ? object : nullptr;
    return isComplete ? D3D_OK : E_OUTOFMEMORY;
}

HRESULT DEVICE::CreatePicture(const D3DSURFACE_DESC& description, UINT levels, TEXTURE** texture)
{
    // The number of levels goes in by pointer, so the texture is created with the count that the
    // check leaves there.
    const PICTURE_FORMAT* format = checkPicture(description, &levels);
    if (!format)
        return D3DERR_INVALIDCALL;
    auto* const created = new TEXTURE(*this, *format, description, levels);
    return handOut(created, created->GetPicture().IsComplete(), texture);
}

HRESULT DEVICE::CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                              IDirect3DTexture9** texture, HANDLE*)
{
    // CreatePicture leaves its result untouched when it refuses the description; starting from
    // null makes the caller's pointer null in that case.
    TEXTURE* created = nullptr;
    const HRESULT result =
        CreatePicture({format, D3DRTYPE_TEXTURE, usage, pool, D3DMULTISAMPLE_NONE, 0, width, height}, levels, &created);
    *texture = created;
    return result;
}

HRESULT DEVICE::CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                  IDirect3DCubeTexture9** texture, HANDLE*)
{
    const D3DSURFACE_DESC description = {format, D3DRTYPE_TEXTURE, usage, pool, D3DMULTISAMPLE_NONE, 0, edge, edge};
    const PICTURE_FORMAT* row = checkPicture(description, &levels);
    *texture = nullptr;
    // Cube textures cannot be drawn to here, so both usages are refused even when the format
    // itself would allow them.
    if (!row || usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL))
        return D3DERR_INVALIDCALL;
    auto* const created = new CUBE_TEXTURE(*this, *row, description, levels);
    return handOut(created, created->GetPicture().IsComplete(), texture);
}

HRESULT DEVICE::CreateSurface(const D3DSURFACE_DESC& description, IDirect3DSurface9** surface)
{
    // A surface of its own is level 0 of a texture with one level. No reference is added: the
    // texture's first one is what the caller receives with the surface.
    TEXTURE* created = nullptr;
    const HRESULT result = CreatePicture(description, 1, &created);
    *surface = created ? &created->GetSurface(0) : nullptr;
    return result;
}

HRESULT DEVICE::CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples,
                                          DWORD quality, BOOL, IDirect3DSurface9** surface, HANDLE*)
{
    return CreateSurface(
        {format, D3DRTYPE_SURFACE, D3DUSAGE_DEPTHSTENCIL, D3DPOOL_DEFAULT, samples, quality, width, height}, surface);
}

HRESULT DEVICE::CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                            IDirect3DSurface9** surface, HANDLE*)
{
    return CreateSurface({format, D3DRTYPE_SURFACE, 0, pool, D3DMULTISAMPLE_NONE, 0, width, height}, surface);
}

HRESULT DEVICE::CreateVertexBuffer(UINT size, DWORD, DWORD, D3DPOOL pool, IDirect3DVertexBuffer9** buffer, HANDLE*)
{
    *buffer = nullptr;
    if (!size)
        return D3DERR_INVALIDCALL;
    auto* const created = new VERTEX_BUFFER(*this, pool, size);
    return handOut(created, created->GetStore().IsComplete(), buffer);
}

HRESULT DEVICE::CreateIndexBuffer(UINT size, DWORD, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** buffer,
                                  HANDLE*)
{
    *buffer = nullptr;
    // Indices have 16 bits here; a request for 32-bit ones is refused and not converted.
    if (!size || format != D3DFMT_INDEX16)
        return D3DERR_INVALIDCALL;
    auto* const created = new INDEX_BUFFER(*this, pool, size);
    return handOut(created, created->GetStore().IsComplete(), buffer);
}

HRESULT DEVICE::CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements, IDirect3DVertexDeclaration9** declaration)
{
    *declaration = elements && VERTEX_LAYOUT::IsValid(elements) ? new VERTEX_DECLARATION(*this, elements) : nullptr;
    return *declaration ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT DEVICE::CreateVertexShader(const DWORD* program, IDirect3DVertexShader9** shader)
{
    // The program is translated before a shader exists. If it is refused, no object is created and
    // no resource counted.
    const TRANSLATION* translation = m_programs.Translate(VERTEX_PROGRAM, program);
    *shader = translation ? new VERTEX_SHADER(*this, *translation) : nullptr;
    return translation ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT DEVICE::CreatePixelShader(const DWORD* program, IDirect3DPixelShader9** shader)
{
    const TRANSLATION* translation = m_programs.Translate(PIXEL_PROGRAM, program);
    *shader = translation ? new PIXEL_SHADER(*this, *translation) : nullptr;
    return translation ? D3D_OK : D3DERR_INVALIDCALL;
}

// ---- Life -----------------------------------------------------------------------------------------------------------

DEVICE::DEVICE(std::unique_ptr<SCREEN> screen, const D3DPRESENT_PARAMETERS& parameters) : m_screen(std::move(screen))
{
    // glGetString needs a current OpenGL context, so the screen passed in must have made one
    // current before the constructor runs.
    const std::string_view renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    // These are the names of Mesa's renderers that work on the processor.
    m_isSoftware = renderer.find("llvmpipe") != renderer.npos || renderer.find("softpipe") != renderer.npos;
    // Direct3D's clip space has depths from 0 to 1, where OpenGL by default expects -1 to 1.
    glClipControl(GL_LOWER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CCW);
    // Rows of pixels are taken as tightly packed. With OpenGL's default of 4, a row of 6 bytes
    // would be expected to fill 8.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    // What a vertex reads that has no colours.
    glVertexAttrib4f(INPUT_DIFFUSE, 1, 1, 1, 1);
    glVertexAttrib4f(INPUT_SPECULAR, 0, 0, 0, 0);
    glCreateBuffers(1, &m_passingVertices.name);
    m_passingVertices.Number();
    CreateOwnSurfaces(parameters);
    SetDefaults();
}

DEVICE::~DEVICE() = default;  // Samplers and the like go with the OpenGL context.

/// The device lives as long as any of its resources, so a program that leaks one is told so.
ULONG DEVICE::Release()
{
    // The device's own surfaces count as resources and must go before the rest is counted. It
    // happens while the reference is still held, because Retire would otherwise try to delete the
    // device in the middle of this.
    if (m_references == 1)
        ReleaseOwnSurfaces();
    DestroyRetired();
    // With the last reference gone, the result is the number of resources still alive: 0 after a
    // clean end, 1 if a single texture was left. It is computed before the device may delete
    // itself.
    const ULONG left = --m_references + m_resourceCount;
    if (!m_references)
        DeleteWhenUnused();
    return left;
}

void DEVICE::DeleteWhenUnused()
{
    // m_resourceCount includes retired objects until they are deleted, so the list has to be
    // emptied before the count can be trusted.
    DestroyRetired();
    if (!m_resourceCount)
        delete this;
}

static D3DSURFACE_DESC describeBackBuffer(const D3DPRESENT_PARAMETERS& parameters)
{
    // Members not named here are zero, which means no multisampling.
    return {.Format = parameters.BackBufferFormat,
            .Type = D3DRTYPE_SURFACE,
            .Usage = D3DUSAGE_RENDERTARGET,
            .Pool = D3DPOOL_DEFAULT,
            .Width = parameters.BackBufferWidth,
            .Height = parameters.BackBufferHeight};
}

void DEVICE::CreateOwnSurfaces(const D3DPRESENT_PARAMETERS& parameters)
{
    m_screen->SetPicture(parameters);
    D3DSURFACE_DESC description = describeBackBuffer(parameters);
    CreatePicture(description, 1, &m_backBuffer);
    if (parameters.EnableAutoDepthStencil) {
        // The description is used again, so the depth surface has the same size as the back
        // buffer.
        description.Format = parameters.AutoDepthStencilFormat;
        description.Usage = D3DUSAGE_DEPTHSTENCIL;
        CreatePicture(description, 1, &m_ownDepth);
    }
}

void DEVICE::ReleaseOwnSurfaces()
{
    m_waitingCopy = nullptr;  // nobody will see it
    // Setting the pointers to null lets this run again without a second release, and leaves
    // m_ownDepth null if the next parameters ask for no depth surface.
    for (TEXTURE** own : {&m_backBuffer, &m_ownDepth}) {
        if (*own)
            (*own)->Release();
        *own = nullptr;
    }
}

HRESULT DEVICE::CheckParameters(const D3DPRESENT_PARAMETERS& parameters)
{
    UINT levels = 1;
    const PICTURE_FORMAT* depth = findFormat(parameters.AutoDepthStencilFormat);
    // The depth format counts only when a depth surface is wanted; then it must be known and be
    // one for depth.
    const bool isDepthGood = !parameters.EnableAutoDepthStencil || (depth && depth->isDepth);
    return checkPicture(describeBackBuffer(parameters), &levels) && isDepthGood ? D3D_OK : D3DERR_INVALIDCALL;
}

HRESULT DEVICE::Reset(D3DPRESENT_PARAMETERS* parameters)
{
    if (m_loss == LOSS::LOST)
        return D3DERR_DEVICELOST;
    // Checked before anything is released, so refused parameters leave the surfaces as they are.
    if (FAILED(CheckParameters(*parameters)))
        return D3DERR_INVALIDCALL;
    ReleaseOwnSurfaces();
    DestroyRetired();
    // The device's own surfaces have given up their references by now, so what is left in the
    // default pool is still held elsewhere, for instance by the program.
    const size_t left = m_defaultPoolCount;
    if (left)
        OutputDebugStringA(
            ("Direct3D: no reset while " + std::to_string(left) + " resources of the default pool live\n").c_str());
    // This is done even when resources are left over and the reset fails, so that the device has a
    // back buffer and default state in either case.
    CreateOwnSurfaces(*parameters);
    SetDefaults();
    // After a refusal, only another reset helps.
    m_loss = left ? LOSS::WAITS_FOR_RESET : LOSS::NONE;
    return left ? D3DERR_INVALIDCALL : D3D_OK;
}

void DEVICE::Lose(int calls)
{
    m_loss = LOSS::LOST;
    m_lossCalls = calls;
}

HRESULT DEVICE::TestCooperativeLevel()
{
    // The counter falls only while the device is lost. After Lose(2) two calls answer
    // D3DERR_DEVICELOST, and the third finds 0 and answers D3DERR_DEVICENOTRESET.
    if (m_loss == LOSS::LOST && !m_lossCalls--)
        m_loss = LOSS::WAITS_FOR_RESET;
    return m_loss == LOSS::NONE ? D3D_OK : m_loss == LOSS::LOST ? D3DERR_DEVICELOST : D3DERR_DEVICENOTRESET;
}

// ---- The frame ------------------------------------------------------------------------------------------------------

HRESULT DEVICE::Present(const RECT*, const RECT*, HWND, const void*)
{
    if (!m_state.target)
        SetRenderTarget(0, &m_backBuffer->GetSurface(0));
    // Comes before the early returns, so that released resources do not pile up while the device
    // is lost or no picture is wanted.
    DestroyRetired();
    // Unlike TestCooperativeLevel, this gives the same answer for a lost device and for one that
    // waits for a reset.
    if (m_loss != LOSS::NONE)
        return D3DERR_DEVICELOST;
    if (DRIVE_isBlind() && !DRIVE_wantsPicture())
        return D3D_OK;
    D3DSURFACE_DESC description;
    // If a copy is still waiting, its surface is shown directly instead of the back buffer. The
    // exchange empties the pointer, so the copy is not made later.
    SURFACE* const waiting = std::exchange(m_waitingCopy, nullptr);
    SURFACE& surface = waiting ? *waiting : m_backBuffer->GetSurface(0);
    surface.GetDesc(&description);
    m_screen->Show(surface.PrepareFramebuffer(), surface.GetPicture().Prepare().name, description.Width,
                   description.Height);
    TellAll();
    m_primitivesToPassOn = 500;  // soon, so that the other threads have something to do
    return D3D_OK;
}

HRESULT DEVICE::GetBackBuffer(UINT, UINT, D3DBACKBUFFER_TYPE, IDirect3DSurface9** surface)
{
    // There is one back buffer, so the chain, index and type asked for make no difference.
    return m_backBuffer->GetSurfaceLevel(0, surface);
}

HRESULT DEVICE::GetDeviceCaps(D3DCAPS9* caps)
{
    *caps = describeCaps();
    return D3D_OK;
}

void DEVICE::SetGammaRamp(UINT, DWORD, const D3DGAMMARAMP* ramp)
{
    m_screen->SetGamma(*ramp);
}

}  // namespace direct3d

void D3DDRAWS_setList(IDirect3DDevice9* device, const char* lines)
{
    // The cast is not checked at run time: the pointer must be a device made by this
    // implementation. The same holds for the two functions below.
    static_cast<direct3d::DEVICE*>(device)->SetDrawList(lines);
}

void D3DCOPY_softened(IDirect3DDevice9* device, IDirect3DSurface9* source, const RECT& part, IDirect3DSurface9* target,
                      int softness)
{
    static_cast<direct3d::DEVICE*>(device)->CopySoftened(source, part, target, softness);
}

bool D3DDRAWS_makeNext(IDirect3DDevice9* device)
{
    return static_cast<direct3d::DEVICE*>(device)->MakeNextDraw();
}
