/// The Direct3D 9 interface, as far as the program uses it. Bodies: platform/d3d9, over OpenGL.
///
/// The device draws on the thread that created it. Every thread may create, lock and release resources: what they hold
/// reaches the graphics card when it is first drawn with. A resource bound to the device is not referenced by it.
#pragma once
#include "windows.h"

// ---- Results --------------------------------------------------------------------------------------------------------

constexpr HRESULT D3D_OK = 0;
constexpr HRESULT D3DERR_OUTOFVIDEOMEMORY = static_cast<HRESULT>(0x8876017C);
constexpr HRESULT D3DERR_DEVICELOST = static_cast<HRESULT>(0x88760868);
constexpr HRESULT D3DERR_DEVICENOTRESET = static_cast<HRESULT>(0x88760869);
constexpr HRESULT D3DERR_NOTAVAILABLE = static_cast<HRESULT>(0x8876086A);
constexpr HRESULT D3DERR_INVALIDCALL = static_cast<HRESULT>(0x8876086C);

// ---- Formats and resources ------------------------------------------------------------------------------------------

constexpr DWORD D3D_FOURCC(char a, char b, char c, char d)
{
    return static_cast<DWORD>(a) | static_cast<DWORD>(b) << 8 | static_cast<DWORD>(c) << 16 |
           static_cast<DWORD>(d) << 24;
}

/// The device takes A8R8G8B8, X8R8G8B8, R5G6B5, DXT1, DXT3, DXT5, D24S8, D16 and INDEX16; the rest are names.
enum D3DFORMAT : DWORD {
    D3DFMT_UNKNOWN = 0,
    D3DFMT_R8G8B8 = 20, D3DFMT_A8R8G8B8, D3DFMT_X8R8G8B8, D3DFMT_R5G6B5, D3DFMT_X1R5G5B5, D3DFMT_A1R5G5B5,
    D3DFMT_A4R4G4B4, D3DFMT_R3G3B2, D3DFMT_A8, D3DFMT_A8R3G3B2, D3DFMT_X4R4G4B4, D3DFMT_A2B10G10R10,
    D3DFMT_G16R16 = 34,
    D3DFMT_A8P8 = 40, D3DFMT_P8,
    D3DFMT_L8 = 50, D3DFMT_A8L8, D3DFMT_A4L4,
    D3DFMT_V8U8 = 60, D3DFMT_L6V5U5, D3DFMT_X8L8V8U8, D3DFMT_Q8W8V8U8, D3DFMT_V16U16, D3DFMT_W11V11U10,
    D3DFMT_A2W10V10U10 = 67,
    D3DFMT_D16_LOCKABLE = 70, D3DFMT_D32,
    D3DFMT_D15S1 = 73,
    D3DFMT_D24S8 = 75,
    D3DFMT_D24X8 = 77,
    D3DFMT_D24X4S4 = 79, D3DFMT_D16,
    D3DFMT_VERTEXDATA = 100, D3DFMT_INDEX16, D3DFMT_INDEX32,
    D3DFMT_UYVY = D3D_FOURCC('U', 'Y', 'V', 'Y'),
    D3DFMT_YUY2 = D3D_FOURCC('Y', 'U', 'Y', '2'),
    D3DFMT_DXT1 = D3D_FOURCC('D', 'X', 'T', '1'),
    D3DFMT_DXT2 = D3D_FOURCC('D', 'X', 'T', '2'),
    D3DFMT_DXT3 = D3D_FOURCC('D', 'X', 'T', '3'),
    D3DFMT_DXT4 = D3D_FOURCC('D', 'X', 'T', '4'),
    D3DFMT_DXT5 = D3D_FOURCC('D', 'X', 'T', '5'),
};

using D3DCOLOR = DWORD;  ///< 0xAARRGGBB

enum D3DPOOL : DWORD { D3DPOOL_DEFAULT, D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM };
enum D3DRESOURCETYPE : DWORD { D3DRTYPE_SURFACE = 1, D3DRTYPE_TEXTURE = 3 };
enum D3DMULTISAMPLE_TYPE : DWORD { D3DMULTISAMPLE_NONE };
enum D3DCUBEMAP_FACES : DWORD {
    D3DCUBEMAP_FACE_POSITIVE_X, D3DCUBEMAP_FACE_NEGATIVE_X, D3DCUBEMAP_FACE_POSITIVE_Y, D3DCUBEMAP_FACE_NEGATIVE_Y,
    D3DCUBEMAP_FACE_POSITIVE_Z, D3DCUBEMAP_FACE_NEGATIVE_Z,
};
constexpr DWORD D3DUSAGE_RENDERTARGET = 1, D3DUSAGE_DEPTHSTENCIL = 2, D3DUSAGE_WRITEONLY = 8, D3DUSAGE_DYNAMIC = 0x200;
constexpr DWORD D3DLOCK_READONLY = 0x10;

struct D3DSURFACE_DESC {
    D3DFORMAT Format;
    D3DRESOURCETYPE Type;
    DWORD Usage;
    D3DPOOL Pool;
    D3DMULTISAMPLE_TYPE MultiSampleType;
    DWORD MultiSampleQuality;
    UINT Width, Height;
};
struct D3DLOCKED_RECT {
    int32_t Pitch;  ///< Tight: width x bytes, or a row of whole 4 x 4 blocks.
    void* pBits;
};

struct IDirect3DSurface9 : IUnknown {
    virtual HRESULT GetDesc(D3DSURFACE_DESC* description) = 0;
    virtual HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags) = 0;  ///< Whole surfaces only.
    virtual HRESULT UnlockRect() = 0;
};
namespace direct3d {
class PICTURE;
}
struct IDirect3DBaseTexture9 : IUnknown {
    virtual DWORD GetLevelCount() = 0;
    virtual direct3d::PICTURE& GetPicture() = 0;  ///< For the device.
};
struct IDirect3DTexture9 : IDirect3DBaseTexture9 {
    virtual HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) = 0;
    /// The surface counts its references together with its texture.
    virtual HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) = 0;
    virtual HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags) = 0;
    virtual HRESULT UnlockRect(UINT level) = 0;
};
struct IDirect3DCubeTexture9 : IDirect3DBaseTexture9 {
    virtual HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) = 0;
    virtual HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* whole,
                             DWORD flags) = 0;
    virtual HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level) = 0;
};

/// A size of 0 locks from the offset to the buffer's end.
struct IDirect3DVertexBuffer9 : IUnknown {
    virtual HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) = 0;
    virtual HRESULT Unlock() = 0;
};
struct IDirect3DIndexBuffer9 : IUnknown {
    virtual HRESULT Lock(UINT offset, UINT size, void** data, DWORD flags) = 0;
    virtual HRESULT Unlock() = 0;
};

struct IDirect3DVertexDeclaration9 : IUnknown {};
struct IDirect3DVertexShader9 : IUnknown {};
struct IDirect3DPixelShader9 : IUnknown {};

// ---- Vertices -------------------------------------------------------------------------------------------------------

enum D3DDECLTYPE : BYTE {
    D3DDECLTYPE_FLOAT1, D3DDECLTYPE_FLOAT2, D3DDECLTYPE_FLOAT3, D3DDECLTYPE_FLOAT4, D3DDECLTYPE_D3DCOLOR,
    D3DDECLTYPE_UBYTE4, D3DDECLTYPE_SHORT2, D3DDECLTYPE_SHORT4,  ///< From UBYTE4 on for size sums only.
    D3DDECLTYPE_UNUSED = 17,
};
enum D3DDECLMETHOD : BYTE { D3DDECLMETHOD_DEFAULT };
enum D3DDECLUSAGE : BYTE {
    D3DDECLUSAGE_POSITION = 0, D3DDECLUSAGE_BLENDWEIGHT = 1, D3DDECLUSAGE_BLENDINDICES = 2, D3DDECLUSAGE_NORMAL = 3,
    D3DDECLUSAGE_TEXCOORD = 5, D3DDECLUSAGE_POSITIONT = 9, D3DDECLUSAGE_COLOR = 10,
};
struct D3DVERTEXELEMENT9 {
    WORD Stream, Offset;
    BYTE Type, Method, Usage, UsageIndex;  ///< D3DDECLTYPE, D3DDECLMETHOD, D3DDECLUSAGE
};
constexpr D3DVERTEXELEMENT9 D3DDECL_END() { return {0xFF, 0, D3DDECLTYPE_UNUSED, 0, 0, 0}; }

constexpr DWORD D3DFVF_XYZ = 0x2, D3DFVF_XYZRHW = 0x4, D3DFVF_NORMAL = 0x10, D3DFVF_DIFFUSE = 0x40,
                D3DFVF_SPECULAR = 0x80, D3DFVF_TEX1 = 0x100, D3DFVF_TEX4 = 0x400;

enum D3DPRIMITIVETYPE : DWORD {
    D3DPT_POINTLIST = 1, D3DPT_LINELIST, D3DPT_LINESTRIP, D3DPT_TRIANGLELIST, D3DPT_TRIANGLESTRIP,
};

// ---- Render states --------------------------------------------------------------------------------------------------

enum D3DRENDERSTATETYPE : DWORD {
    D3DRS_ZENABLE = 7,
    D3DRS_FILLMODE = 8,
    D3DRS_ZWRITEENABLE = 14,
    D3DRS_ALPHATESTENABLE = 15,
    D3DRS_SRCBLEND = 19,
    D3DRS_DESTBLEND = 20,
    D3DRS_CULLMODE = 22,
    D3DRS_ZFUNC = 23,
    D3DRS_ALPHAREF = 24,
    D3DRS_ALPHAFUNC = 25,
    D3DRS_ALPHABLENDENABLE = 27,
    D3DRS_FOGENABLE = 28,
    D3DRS_SPECULARENABLE = 29,
    D3DRS_FOGCOLOR = 34,
    D3DRS_FOGTABLEMODE = 35,
    D3DRS_FOGSTART = 36,  ///< The bits of a float, as D3DRS_FOGEND.
    D3DRS_FOGEND = 37,
    D3DRS_RANGEFOGENABLE = 48,
    D3DRS_TEXTUREFACTOR = 60,
    D3DRS_WRAP0 = 128,
    D3DRS_LIGHTING = 137,
    D3DRS_AMBIENT = 139,
    D3DRS_COLORVERTEX = 141,
    D3DRS_DIFFUSEMATERIALSOURCE = 145,
    D3DRS_SPECULARMATERIALSOURCE = 146,
    D3DRS_AMBIENTMATERIALSOURCE = 147,
    D3DRS_EMISSIVEMATERIALSOURCE = 148,
    D3DRS_COLORWRITEENABLE = 168,
    D3DRS_BLENDOP = 171,
    D3DRS_SCISSORTESTENABLE = 174,
    D3DRS_SLOPESCALEDEPTHBIAS = 175,
    D3DRS_DEPTHBIAS = 195,
};

enum D3DFILLMODE : DWORD { D3DFILL_WIREFRAME = 2, D3DFILL_SOLID };
enum D3DCULL : DWORD { D3DCULL_NONE = 1, D3DCULL_CW, D3DCULL_CCW };
enum D3DCMPFUNC : DWORD { D3DCMP_EQUAL = 3, D3DCMP_LESSEQUAL, D3DCMP_GREATEREQUAL = 7, D3DCMP_ALWAYS };
enum D3DBLENDOP : DWORD { D3DBLENDOP_ADD = 1, D3DBLENDOP_SUBTRACT, D3DBLENDOP_REVSUBTRACT };
enum D3DBLEND : DWORD {
    D3DBLEND_ZERO = 1, D3DBLEND_ONE, D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA,
    D3DBLEND_DESTALPHA, D3DBLEND_INVDESTALPHA, D3DBLEND_DESTCOLOR, D3DBLEND_INVDESTCOLOR,
};
enum D3DFOGMODE : DWORD { D3DFOG_NONE = 0, D3DFOG_LINEAR = 3 };
enum D3DMATERIALCOLORSOURCE : DWORD { D3DMCS_MATERIAL, D3DMCS_COLOR1, D3DMCS_COLOR2 };
constexpr DWORD D3DCOLORWRITEENABLE_RED = 1, D3DCOLORWRITEENABLE_GREEN = 2, D3DCOLORWRITEENABLE_BLUE = 4,
                D3DCOLORWRITEENABLE_ALPHA = 8;

// ---- Texture stages and samplers ------------------------------------------------------------------------------------

enum D3DTEXTURESTAGESTATETYPE : DWORD {
    D3DTSS_COLOROP = 1,
    D3DTSS_COLORARG1 = 2,
    D3DTSS_COLORARG2 = 3,
    D3DTSS_ALPHAOP = 4,
    D3DTSS_ALPHAARG1 = 5,
    D3DTSS_ALPHAARG2 = 6,
    D3DTSS_TEXCOORDINDEX = 11,
    D3DTSS_TEXTURETRANSFORMFLAGS = 24,
    D3DTSS_COLORARG0 = 26,
    D3DTSS_ALPHAARG0 = 27,
    D3DTSS_RESULTARG = 28,
};
/// A stage that reads a texture while none is bound passes the current colour on.
enum D3DTEXTUREOP : DWORD {
    D3DTOP_DISABLE = 1,
    D3DTOP_SELECTARG1 = 2,
    D3DTOP_SELECTARG2 = 3,
    D3DTOP_MODULATE = 4,
    D3DTOP_MODULATE2X = 5,
    D3DTOP_ADD = 7,
    D3DTOP_SUBTRACT = 10,
    D3DTOP_BLENDTEXTUREALPHA = 13,
    D3DTOP_MULTIPLYADD = 25,
};
constexpr DWORD D3DTA_DIFFUSE = 0, D3DTA_CURRENT = 1, D3DTA_TEXTURE = 2, D3DTA_TFACTOR = 3, D3DTA_SPECULAR = 4,
                D3DTA_TEMP = 5, D3DTA_ALPHAREPLICATE = 0x20;
constexpr DWORD D3DTSS_TCI_CAMERASPACENORMAL = 0x10000, D3DTSS_TCI_CAMERASPACEPOSITION = 0x20000,
                D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR = 0x30000;
constexpr DWORD D3DTTFF_DISABLE = 0, D3DTTFF_COUNT2 = 2, D3DTTFF_COUNT3 = 3, D3DTTFF_COUNT4 = 4,
                D3DTTFF_PROJECTED = 0x100;

enum D3DSAMPLERSTATETYPE : DWORD {
    D3DSAMP_ADDRESSU = 1, D3DSAMP_ADDRESSV = 2, D3DSAMP_MAGFILTER = 5, D3DSAMP_MINFILTER = 6,
    D3DSAMP_MIPFILTER = 7,
};
enum D3DTEXTUREADDRESS : DWORD { D3DTADDRESS_WRAP = 1, D3DTADDRESS_MIRROR, D3DTADDRESS_CLAMP, D3DTADDRESS_BORDER };
enum D3DTEXTUREFILTERTYPE : DWORD { D3DTEXF_NONE, D3DTEXF_POINT, D3DTEXF_LINEAR, D3DTEXF_ANISOTROPIC };

// ---- Transforms, lights ---------------------------------------------------------------------------------------------

/// Points are row vectors: p x M.
struct D3DMATRIX { float m[4][4]; };
struct D3DVECTOR { float x, y, z; };
struct D3DCOLORVALUE { float r, g, b, a; };

enum D3DTRANSFORMSTATETYPE : DWORD {
    D3DTS_VIEW = 2, D3DTS_PROJECTION = 3,
    D3DTS_TEXTURE0 = 16, D3DTS_TEXTURE1, D3DTS_TEXTURE2, D3DTS_TEXTURE3,
    D3DTS_WORLD = 256,
};

enum D3DLIGHTTYPE : DWORD { D3DLIGHT_POINT = 1, D3DLIGHT_DIRECTIONAL = 3 };
struct D3DLIGHT9 {
    D3DLIGHTTYPE Type;
    D3DCOLORVALUE Diffuse, Specular, Ambient;
    D3DVECTOR Position, Direction;
    float Range, Falloff, Attenuation0, Attenuation1, Attenuation2, Theta, Phi;
};
struct D3DMATERIAL9 {
    D3DCOLORVALUE Diffuse, Ambient, Specular, Emissive;
    float Power;
};

// ---- Device ---------------------------------------------------------------------------------------------------------

enum D3DSWAPEFFECT : DWORD { D3DSWAPEFFECT_DISCARD = 1, D3DSWAPEFFECT_FLIP };
enum D3DBACKBUFFER_TYPE : DWORD { D3DBACKBUFFER_TYPE_MONO };
constexpr DWORD D3DCLEAR_TARGET = 1, D3DCLEAR_ZBUFFER = 2, D3DCLEAR_STENCIL = 4;

struct D3DPRESENT_PARAMETERS {
    UINT BackBufferWidth, BackBufferHeight;
    D3DFORMAT BackBufferFormat;
    UINT BackBufferCount;
    D3DMULTISAMPLE_TYPE MultiSampleType;
    DWORD MultiSampleQuality;
    D3DSWAPEFFECT SwapEffect;
    HWND hDeviceWindow;
    BOOL Windowed;
    BOOL EnableAutoDepthStencil;
    D3DFORMAT AutoDepthStencilFormat;
    DWORD Flags;
    UINT FullScreen_RefreshRateInHz, PresentationInterval;
};
struct D3DVIEWPORT9 {
    DWORD X, Y, Width, Height;
    float MinZ, MaxZ;
};
struct D3DGAMMARAMP { WORD red[256], green[256], blue[256]; };

constexpr DWORD D3DCAPS2_FULLSCREENGAMMA = 0x20000, D3DCAPS2_CANCALIBRATEGAMMA = 0x100000;
constexpr DWORD D3DDEVCAPS_HWTRANSFORMANDLIGHT = 0x10000, D3DDEVCAPS_PUREDEVICE = 0x100000;
constexpr DWORD D3DPBLENDCAPS_SRCALPHA = 0x10;
constexpr DWORD D3DPTEXTURECAPS_POW2 = 0x2, D3DPTEXTURECAPS_NONPOW2CONDITIONAL = 0x100;
constexpr DWORD D3DPTADDRESSCAPS_BORDER = 0x8;
constexpr DWORD D3DVS_VERSION(DWORD major, DWORD minor) { return 0xFFFE0000 | major << 8 | minor; }
constexpr DWORD D3DPS_VERSION(DWORD major, DWORD minor) { return 0xFFFF0000 | major << 8 | minor; }

struct D3DCAPS9 {
    DWORD Caps2, DevCaps, SrcBlendCaps, TextureCaps, TextureAddressCaps, TextureOpCaps;
    DWORD MaxTextureBlendStages, MaxSimultaneousTextures, MaxStreams;
    DWORD VertexShaderVersion, PixelShaderVersion;
};

struct IDirect3DDevice9 : IUnknown {
    // The frame.
    virtual HRESULT TestCooperativeLevel() = 0;
    /// Every state returns to its default. Refused while a resource of the default pool lives.
    virtual HRESULT Reset(D3DPRESENT_PARAMETERS* parameters) = 0;
    /// Shows the back buffer and waits for the display; never lets more than 60 frames a second pass.
    virtual HRESULT Present(const RECT* source, const RECT* destination, HWND window, const void* region) = 0;
    virtual HRESULT GetBackBuffer(UINT swapChain, UINT index, D3DBACKBUFFER_TYPE type, IDirect3DSurface9** surface) = 0;
    virtual HRESULT GetDeviceCaps(D3DCAPS9* caps) = 0;
    virtual void SetGammaRamp(UINT swapChain, DWORD flags, const D3DGAMMARAMP* ramp) = 0;
    virtual void SetCursorPosition(int x, int y, DWORD flags) = 0;  ///< No effect: the window draws the cursor.
    virtual HRESULT BeginScene() = 0;
    virtual HRESULT EndScene() = 0;
    /// Clears the viewport; rectangles are not supported.
    virtual HRESULT Clear(DWORD count, const void* rectangles, DWORD flags, D3DCOLOR colour, float depth,
                          DWORD stencil) = 0;

    // Resources: from any thread.
    virtual HRESULT CreateTexture(UINT width, UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                  IDirect3DTexture9** texture, HANDLE* shared) = 0;
    virtual HRESULT CreateCubeTexture(UINT edge, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                      IDirect3DCubeTexture9** texture, HANDLE* shared) = 0;
    virtual HRESULT CreateDepthStencilSurface(UINT width, UINT height, D3DFORMAT format, D3DMULTISAMPLE_TYPE samples,
                                              DWORD quality, BOOL discard, IDirect3DSurface9** surface,
                                              HANDLE* shared) = 0;
    virtual HRESULT CreateOffscreenPlainSurface(UINT width, UINT height, D3DFORMAT format, D3DPOOL pool,
                                                IDirect3DSurface9** surface, HANDLE* shared) = 0;
    virtual HRESULT CreateVertexBuffer(UINT size, DWORD usage, DWORD fvf, D3DPOOL pool, IDirect3DVertexBuffer9** buffer,
                                       HANDLE* shared) = 0;
    virtual HRESULT CreateIndexBuffer(UINT size, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                      IDirect3DIndexBuffer9** buffer, HANDLE* shared) = 0;
    virtual HRESULT CreateVertexDeclaration(const D3DVERTEXELEMENT9* elements,
                                            IDirect3DVertexDeclaration9** declaration) = 0;
    virtual HRESULT CreateVertexShader(const DWORD* program, IDirect3DVertexShader9** shader) = 0;  ///< vs_1_1
    virtual HRESULT CreatePixelShader(const DWORD* program, IDirect3DPixelShader9** shader) = 0;    ///< ps_1_1

    // State.
    virtual HRESULT SetRenderTarget(DWORD index, IDirect3DSurface9* target) = 0;  ///< The viewport becomes all of it.
    /// Copies a target into a surface of system memory with the same size, which may leave the alpha out.
    virtual HRESULT GetRenderTargetData(IDirect3DSurface9* target, IDirect3DSurface9* surface) = 0;
    /// Copies a part of a target into another one of the same format, as large as it is. Null: all of it.
    virtual HRESULT StretchRect(IDirect3DSurface9* source, const RECT* from, IDirect3DSurface9* target, const RECT* to,
                                D3DTEXTUREFILTERTYPE filter) = 0;
    virtual HRESULT SetDepthStencilSurface(IDirect3DSurface9* surface) = 0;
    virtual HRESULT GetDepthStencilSurface(IDirect3DSurface9** surface) = 0;
    virtual HRESULT SetViewport(const D3DVIEWPORT9* viewport) = 0;
    virtual HRESULT GetViewport(D3DVIEWPORT9* viewport) = 0;
    /// Where drawing reaches while D3DRS_SCISSORTESTENABLE is on. Clear takes no notice of it.
    virtual HRESULT SetScissorRect(const RECT* area) = 0;
    virtual HRESULT SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* matrix) = 0;
    virtual HRESULT GetTransform(D3DTRANSFORMSTATETYPE type, D3DMATRIX* matrix) = 0;
    virtual HRESULT SetRenderState(D3DRENDERSTATETYPE state, DWORD value) = 0;
    virtual HRESULT SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE type, DWORD value) = 0;
    virtual HRESULT SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE type, DWORD value) = 0;
    virtual HRESULT SetTexture(DWORD stage, IDirect3DBaseTexture9* texture) = 0;
    virtual HRESULT SetMaterial(const D3DMATERIAL9* material) = 0;
    virtual HRESULT SetLight(DWORD index, const D3DLIGHT9* light) = 0;  ///< Lights 0 to 3.
    virtual HRESULT LightEnable(DWORD index, BOOL enable) = 0;
    virtual HRESULT SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) = 0;
    virtual HRESULT SetFVF(DWORD fvf) = 0;
    virtual HRESULT SetVertexShader(IDirect3DVertexShader9* shader) = 0;
    virtual HRESULT SetVertexShaderConstantF(UINT first, const float* values, UINT count) = 0;
    virtual HRESULT SetPixelShader(IDirect3DPixelShader9* shader) = 0;
    virtual HRESULT SetStreamSource(UINT stream, IDirect3DVertexBuffer9* buffer, UINT offset, UINT stride) = 0;
    virtual HRESULT SetIndices(IDirect3DIndexBuffer9* buffer) = 0;

    // Drawing.
    virtual HRESULT DrawPrimitive(D3DPRIMITIVETYPE type, UINT firstVertex, UINT count) = 0;
    virtual HRESULT DrawIndexedPrimitive(D3DPRIMITIVETYPE type, int baseVertex, UINT lowestVertex, UINT vertexCount,
                                         UINT firstIndex, UINT count) = 0;
    virtual HRESULT DrawPrimitiveUP(D3DPRIMITIVETYPE type, UINT count, const void* vertices, UINT stride) = 0;
};

// ---- Adapters -------------------------------------------------------------------------------------------------------

constexpr UINT D3D_SDK_VERSION = 32;
enum D3DDEVTYPE : DWORD { D3DDEVTYPE_HAL = 1, D3DDEVTYPE_REF };
constexpr DWORD D3DCREATE_MULTITHREADED = 0x4, D3DCREATE_PUREDEVICE = 0x10, D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20,
                D3DCREATE_HARDWARE_VERTEXPROCESSING = 0x40, D3DCREATE_MIXED_VERTEXPROCESSING = 0x80;

struct D3DADAPTER_IDENTIFIER9 {
    char Driver[512], Description[512];
    LARGE_INTEGER DriverVersion;
    DWORD VendorId, DeviceId;
};
struct D3DDISPLAYMODE {
    UINT Width, Height, RefreshRate;
    D3DFORMAT Format;
};

struct IDirect3D9 : IUnknown {
    virtual UINT GetAdapterCount() = 0;
    virtual HRESULT GetAdapterIdentifier(UINT adapter, DWORD flags, D3DADAPTER_IDENTIFIER9* identifier) = 0;
    virtual UINT GetAdapterModeCount(UINT adapter, D3DFORMAT format) = 0;
    virtual HRESULT EnumAdapterModes(UINT adapter, D3DFORMAT format, UINT index, D3DDISPLAYMODE* mode) = 0;
    virtual HRESULT GetAdapterDisplayMode(UINT adapter, D3DDISPLAYMODE* mode) = 0;
    virtual HRESULT CheckDeviceType(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT backBuffer,
                                    BOOL windowed) = 0;
    virtual HRESULT CheckDeviceFormat(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, DWORD usage,
                                      D3DRESOURCETYPE resource, D3DFORMAT format) = 0;
    virtual HRESULT CheckDepthStencilMatch(UINT adapter, D3DDEVTYPE type, D3DFORMAT display, D3DFORMAT target,
                                           D3DFORMAT depth) = 0;
    virtual HRESULT GetDeviceCaps(UINT adapter, D3DDEVTYPE type, D3DCAPS9* caps) = 0;
    virtual HRESULT CreateDevice(UINT adapter, D3DDEVTYPE type, HWND focus, DWORD behaviour,
                                 D3DPRESENT_PARAMETERS* parameters, IDirect3DDevice9** device) = 0;
};

IDirect3D9* Direct3DCreate9(UINT version);

// ---- Not in Direct3D ------------------------------------------------------------------------------------------------

/// A driver translates a program when it draws for the first time, and again for other states, targets or kinds of
/// textures. That may stop the picture for a third of a second. So a game brings a list of what it draws, and has this
/// drawn while it loads, without a trace. What is not in the list writes its line to the debugger when it comes.
void D3DDRAWS_setList(IDirect3DDevice9* device, const char* lines);
bool D3DDRAWS_makeNext(IDirect3DDevice9* device);  ///< False: none is left whose programs are loaded.

/// A copy that is smoothed so often, which needs as many texels around the part. Without a graphics card, it waits for all
/// draws since the last picture if the source is among their targets.
void D3DCOPY_softened(IDirect3DDevice9* device, IDirect3DSurface9* source, const RECT& part, IDirect3DSurface9* target,
                      int softness);
