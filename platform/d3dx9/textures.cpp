/*
 * Makes textures from picture files and copies surfaces, with an IMAGE of A8R8G8B8 pixels as the
 * step between. For a file, the picture is decoded, a texture of its size is created, and the
 * levels are written from the largest down, each halved from the one before. For a copy, the
 * source is read into an image, which is then written to the destination. Reading knows more
 * formats than writing, which takes A8R8G8B8 and DXT5.
 */
#include "blocks.h"
#include "images.h"
#include <algorithm>
#include <cstring>
#include <d3dx9.h>

using namespace direct3d;

namespace {

// ---- Surfaces and images --------------------------------------------------------------------------------------------

bool isCompressed(D3DFORMAT format)
{
    return format == D3DFMT_DXT1 || format == D3DFMT_DXT3 || format == D3DFMT_DXT5;
}

// Whatever isn't R5G6B5 is copied as four bytes a pixel, so compressed formats must not come here.
void readRow(D3DFORMAT format, const void* row, std::span<D3DCOLOR> pixels)
{
    if (format == D3DFMT_R5G6B5) {
        std::transform(static_cast<const WORD*>(row), static_cast<const WORD*>(row) + pixels.size(), pixels.begin(),
                       widen);
        return;
    }
    std::memcpy(pixels.data(), row, pixels.size_bytes());
    // The unused byte of X8R8G8B8 can hold anything, so it is made opaque before it counts as
    // alpha.
    if (format == D3DFMT_X8R8G8B8)
        std::ranges::for_each(pixels, [](D3DCOLOR& pixel) { pixel |= 0xFF000000; });
}

/// Blocks that reach over the edge repeat its pixels.
void writeBlockRow(const IMAGE& image, UINT top, uint8_t* block)
{
    for (UINT left = 0; left < image.width; left += 4, block += 16) {
        D3DCOLOR pixels[16];
        for (UINT i = 0; i < 16; ++i) {
            // With a width of 6, the second block takes columns 4, 5, 5 and 5. Rows below the
            // picture repeat the last one in the same way.
            const UINT x = std::min(left + i % 4, image.width - 1), y = std::min(top + i / 4, image.height - 1);
            pixels[i] = image.pixels[size_t{y} * image.width + x];
        }
        compressDxt5(pixels, block);
    }
}

// The image is replaced only once the lock has succeeded.
HRESULT readSurface(IDirect3DSurface9* surface, IMAGE* image)
{
    D3DSURFACE_DESC description;
    D3DLOCKED_RECT locked;
    surface->GetDesc(&description);
    const HRESULT result = surface->LockRect(&locked, nullptr, D3DLOCK_READONLY);
    if (FAILED(result))
        return result;
    *image = {description.Width, description.Height, {}};
    image->pixels.resize(size_t{image->width} * image->height);
    const auto* row = static_cast<const uint8_t*>(locked.pBits);
    // In compressed formats the pitch spans a row of blocks, so one step of `row` goes with four
    // rows of pixels. A height of 6 takes two steps, at y = 0 and 4.
    for (UINT y = 0; y < image->height; y += isCompressed(description.Format) ? 4 : 1, row += locked.Pitch) {
        if (isCompressed(description.Format))
            decompressBlockRow(description.Format, row, y, {image->width, image->height, image->pixels.data()});
        else
            readRow(description.Format, row, std::span(image->pixels).subspan(size_t{y} * image->width, image->width));
    }
    return surface->UnlockRect();
}

HRESULT writeSurface(const IMAGE& image, IDirect3DSurface9* surface)
{
    D3DSURFACE_DESC description;
    D3DLOCKED_RECT locked;
    surface->GetDesc(&description);
    const bool isBlocks = description.Format == D3DFMT_DXT5, isPlain = description.Format == D3DFMT_A8R8G8B8;
    // Nothing is scaled here, so the sizes must match exactly. Refusing before the lock means
    // there is nothing to unlock on this way out.
    if (description.Width != image.width || description.Height != image.height || !(isBlocks || isPlain))
        return D3DERR_INVALIDCALL;
    const HRESULT result = surface->LockRect(&locked, nullptr, 0);
    if (FAILED(result))
        return result;
    auto* row = static_cast<uint8_t*>(locked.pBits);
    for (UINT y = 0; y < image.height; y += isBlocks ? 4 : 1, row += locked.Pitch) {
        if (isBlocks)
            writeBlockRow(image, y, row);
        else
            std::memcpy(row, &image.pixels[size_t{y} * image.width], image.width * sizeof(D3DCOLOR));
    }
    return surface->UnlockRect();
}

// Takes the image by value, since each level overwrites it with its half.
HRESULT writeLevels(IMAGE image, IDirect3DTexture9* texture)
{
    for (UINT level = 0; level < texture->GetLevelCount(); ++level) {
        // Halving rounds down and stops at 1, as Direct3D does for its levels, so the sizes agree
        // with what writeSurface demands.
        if (level)
            image = halve(image);
        IDirect3DSurface9* surface = nullptr;
        texture->GetSurfaceLevel(level, &surface);
        const HRESULT result = writeSurface(image, surface);
        // GetSurfaceLevel has added a reference, which must be given back on failure, too, hence
        // before the result is looked at.
        surface->Release();
        if (FAILED(result))
            return result;
    }
    return D3D_OK;
}

}  // namespace

// Copies the whole surface: palettes, rectangles, filter and colour key are ignored. Surfaces of
// different sizes give D3DERR_INVALIDCALL.
HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* destination, const void*, const RECT*, IDirect3DSurface9* source,
                                   const void*, const RECT*, DWORD, D3DCOLOR)
{
    IMAGE image;
    const HRESULT result = readSurface(source, &image);
    return FAILED(result) ? result : writeSurface(image, destination);
}

HRESULT D3DXCreateTextureFromFileInMemory(IDirect3DDevice9* device, const void* file, UINT size,
                                          IDirect3DTexture9** texture)
{
    return D3DXCreateTextureFromFileInMemoryEx(device, file, size, D3DX_DEFAULT, D3DX_DEFAULT, D3DX_DEFAULT, 0,
                                               D3DFMT_UNKNOWN, D3DPOOL_MANAGED, D3DX_DEFAULT, D3DX_DEFAULT, 0, nullptr,
                                               nullptr, texture);
}

// The unnamed parameters have no effect; the texture's size is that of the picture, whatever the
// caller asks for.
HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* file, UINT size, UINT, UINT,
                                            UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool, DWORD, DWORD,
                                            D3DCOLOR, void*, void*, IDirect3DTexture9** texture)
{
    *texture = nullptr;
    IMAGE image;
    if (!readImage({static_cast<const uint8_t*>(file), size}, &image))
        return D3DXERR_INVALIDDATA;
    // Direct3D takes 0 as a full chain down to 1 x 1, which is 7 levels for 64 x 16. writeLevels
    // asks the texture for the resulting count.
    const UINT levelCount = levels == D3DX_FROM_FILE ? 1 : levels == D3DX_DEFAULT ? 0 : levels;
    HRESULT result = device->CreateTexture(image.width, image.height, levelCount, usage,
                                           format == D3DFMT_UNKNOWN ? D3DFMT_A8R8G8B8 : format, pool, texture, nullptr);
    if (FAILED(result))
        return result;
    result = writeLevels(std::move(image), *texture);
    // A format that can be created but not written fails only here. The texture is released again,
    // so the caller gets null along with the error.
    if (FAILED(result)) {
        (*texture)->Release();
        *texture = nullptr;
    }
    return result;
}
