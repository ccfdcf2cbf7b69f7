/// The Direct3D utility calls that the program uses. Bodies: platform/d3dx9.
#pragma once
#include "d3d9.h"

// ---- Maths: an output may be one of the inputs ----------------------------------------------------------------------

using D3DXMATRIX = D3DMATRIX;

D3DXMATRIX* D3DXMatrixMultiply(D3DXMATRIX* out, const D3DXMATRIX* a, const D3DXMATRIX* b);  ///< First a, then b.
D3DXMATRIX* D3DXMatrixTranspose(D3DXMATRIX* out, const D3DXMATRIX* matrix);
D3DXMATRIX* D3DXMatrixOrthoLH(D3DXMATRIX* out, float width, float height, float nearZ, float farZ);

// ---- Shader assembly ------------------------------------------------------------------------------------------------

struct ID3DXBuffer : IUnknown {
    virtual void* GetBufferPointer() = 0;
    virtual DWORD GetBufferSize() = 0;
};

/// Texts of vs_1_1 and ps_1_1. On failure `errors` (may be null) holds a line for each fault: "(line): what is wrong".
HRESULT D3DXAssembleShader(const char* text, UINT length, const void* defines, void* include, DWORD flags,
                           ID3DXBuffer** program, ID3DXBuffer** errors);

// ---- Textures -------------------------------------------------------------------------------------------------------

constexpr UINT D3DX_DEFAULT = 0xFFFFFFFF;    ///< All levels; a plain filter.
constexpr UINT D3DX_FROM_FILE = 0xFFFFFFFD;  ///< One level.
constexpr HRESULT D3DXERR_INVALIDDATA = static_cast<HRESULT>(0x88760B59);

/// Reads TGA and BMP pictures into A8R8G8B8 or DXT5 textures, always in the picture's own size.
HRESULT D3DXCreateTextureFromFileInMemory(IDirect3DDevice9* device, const void* file, UINT size,
                                          IDirect3DTexture9** texture);
HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size, UINT width,
                                            UINT height, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool,
                                            DWORD filter, DWORD mipFilter, D3DCOLOR colourKey, void* information,
                                            void* palette, IDirect3DTexture9** texture);
/// Converts any colour format of the device to A8R8G8B8 or DXT5: whole surfaces of equal size.
HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* destination, const void* destinationPalette,
                                   const RECT* destinationRect, IDirect3DSurface9* source, const void* sourcePalette,
                                   const RECT* sourceRect, DWORD filter, D3DCOLOR colourKey);

const char* DXGetErrorString9A(HRESULT result);  ///< The result's name, such as "D3DERR_INVALIDCALL".
