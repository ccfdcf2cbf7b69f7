// From files to device textures.
#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <utility>

#include <d3dx9.h>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/files/files.h"
#include "base/memory/memory.h"
#include "base/startup/title.h"
#include "render/device/device.h"
#include "render/textures/textures_local.h"

namespace {

constexpr uint32_t WIM_HEADER_ID = 0x474D4957, WFF_HEADER_ID = 0x47464657;  // "WIMG", "WFFG"
constexpr uint32_t FONT_HEADER_SIZE = 32, GLYPH_SIZE = 12;
constexpr uint32_t MOST_LEVELS = 4;
constexpr uint32_t FULL_DETAIL = 2, LARGE_TEXTURE = 256;  // Below full detail, larger textures lose a level.

/// The part of a picture's levels that the device gets.
struct LEVEL_RANGE { uint32_t first, count; };

// Needs at least one level in the image, as levels - 1 would wrap round at 0. A 1024 x 512 image
// with 6 levels and a textureDetail of 1 gives {1, 4}: 5 levels are left, and the limit of 4 is
// lower than the 10 that a side of 512 allows.
LEVEL_RANGE chooseLevels(const WIM_IMAGE& image)
{
    uint32_t first = g_device.textureDetail;
    // A textureDetail of 1 or more has dropped a level already, so nothing more is taken off here.
    // Only the width is compared.
    if (first < 1 && REG_getDetailLevel() != FULL_DETAIL && image.width > LARGE_TEXTURE)
        first = 1;
    first = std::min(first, image.levels - 1);
    // The number of bits in the longer side is the length of a full chain: 4 texels give 3 levels,
    // of 4, 2 and 1. The 1u keeps a side that was shifted down to 0 from giving no level.
    const uint32_t longest = std::bit_width(std::max({image.width >> first, image.height >> first, 1u}));
    return {first, std::min({image.levels - first, MOST_LEVELS, longest})};
}

void setSizes(VQ_Texture* texture, const WIM_IMAGE& image, uint32_t firstLevel)
{
    // A narrow side stops at one texel: 8 x 1 at level 2 becomes 2 x 1. The image sizes below are
    // shifted without that limit.
    texture->width = std::max(image.width >> firstLevel, 1u);
    texture->height = std::max(image.height >> firstLevel, 1u);
    texture->imageWidth = static_cast<uint16_t>(image.imageWidth >> firstLevel);
    texture->imageHeight = static_cast<uint16_t>(image.imageHeight >> firstLevel);
}

/// `lock` and `unlock` take the device texture's level and return a HRESULT.
template<class LOCK, class UNLOCK>
bool copyLevels(const WIM_IMAGE& image, LEVEL_RANGE range, const char* name, LOCK lock, UNLOCK unlock)
{
    // Levels of the device texture count from 0, those of the file from range.first: with {1, 4},
    // file level 1 goes into device level 0.
    for (uint32_t level = 0; level < range.count; ++level) {
        D3DLOCKED_RECT locked;
        if (!DEBUG_require(SUCCEEDED(lock(level, &locked)), "hRes==D3D_OK",
                           "\nTEXTURE FILE ERROR: \"%s\"\n Failed to lock D3D texture level %d!", name, level))
            return false;
        image.CopyLevel(range.first + level, locked);
        DEBUG_require(SUCCEEDED(unlock(level)), "hRes==D3D_OK",
                      "\nTEXTURE FILE ERROR: \"%s\"\n Failed to unlock D3D texture level %d!", name, level);
    }
    return true;
}

// Takes the size from the texture record, so setSizes must have run with the same first level. The
// caller gets the only reference to the new object, or null when it could not be created.
IDirect3DTexture9* createPicture(const WIM_IMAGE& image, LEVEL_RANGE range, const VQ_Texture* texture)
{
    IDirect3DTexture9* d3d = nullptr;
    // The managed pool keeps a copy in system memory, so the levels can be locked for writing and
    // Direct3D restores them after a lost device.
    const HRESULT result = g_device.d3d->CreateTexture(texture->width, texture->height, range.count, 0, image.format,
                                                       D3DPOOL_MANAGED, &d3d, nullptr);
    if (!DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK",
                       "\nTEXTURE FILE ERROR: \"%s\"\n Failed to create IDirect3DTexture8 resource!", texture->name))
        return nullptr;
    copyLevels(
        image, range, texture->name,
        [&](uint32_t level, D3DLOCKED_RECT* locked) { return d3d->LockRect(level, locked, nullptr, 0); },
        [&](uint32_t level) { return d3d->UnlockRect(level); });
    return d3d;
}

/// Each face is a picture of its own; they must be alike.
IDirect3DCubeTexture9* createCube(const WIM_IMAGE (&faces)[6], LEVEL_RANGE range, const VQ_Texture* texture)
{
    const WIM_IMAGE& first = faces[0];
    // The range was chosen from the first face, and the same levels are copied from every face, so
    // each must have them: with {1, 4} a face of 4 levels fails, as 5 are needed. Width and height
    // are both held against the first width, which also makes the faces square.
    const bool isCube = std::ranges::all_of(faces, [&](const WIM_IMAGE& face) {
        return face.width == first.width && face.height == first.width && face.format == first.format &&
               face.levels >= range.first + range.count;
    });
    IDirect3DCubeTexture9* d3d = nullptr;
    // Faces that do not match become E_FAIL, so they take the same way out as a failed creation
    // without asking the device.
    const HRESULT result = isCube ? g_device.d3d->CreateCubeTexture(texture->width, range.count, 0, first.format,
                                                                    D3DPOOL_MANAGED, &d3d, nullptr)
                                  : E_FAIL;
    if (!DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK",
                       "\nTEXTURE FILE ERROR: \"%s\"\n Failed to create IDirect3DCubeTexture8 resource!",
                       texture->name))
        return nullptr;
    for (uint32_t i = 0; i < std::size(faces); ++i) {
        // The images must stand in the order of D3DCUBEMAP_FACES: +X, -X, +Y, -Y, +Z, -Z.
        const auto face = static_cast<D3DCUBEMAP_FACES>(i);
        copyLevels(
            faces[i], range, texture->name,
            [&](uint32_t level, D3DLOCKED_RECT* locked) { return d3d->LockRect(face, level, locked, nullptr, 0); },
            [&](uint32_t level) { return d3d->UnlockRect(face, level); });
    }
    return d3d;
}

// Copies one level between textures of the same size, with D3DX changing the format on the way. It
// serves both directions: VQ_TEXTURE_compress packs with it and VQ_TEXTURE_hasBlackEdge unpacks.
bool convertLevel(IDirect3DTexture9* source, IDirect3DTexture9* destination, uint32_t level)
{
    IDirect3DSurface9 *from = nullptr, *to = nullptr;
    // The chain stops at the first failure, which leaves the surfaces not yet fetched null for the
    // loop below.
    const bool converted =
        DEBUG_require(SUCCEEDED(source->GetSurfaceLevel(level, &from)), "hRes==D3D_OK",
                      "\tex conv error getting source level") &&
        DEBUG_require(SUCCEEDED(destination->GetSurfaceLevel(level, &to)), "hRes==D3D_OK",
                      "\tex conv error getting dest level") &&
        DEBUG_require(SUCCEEDED(D3DXLoadSurfaceFromSurface(to, nullptr, nullptr, from, nullptr, nullptr, D3DX_DEFAULT,
                                                           0)),
                      "hRes==D3D_OK", "\tex conv error by D3DXLoadSurfaceFromSurface");
    // GetSurfaceLevel adds a reference; if it were kept, the textures could not be freed later.
    for (IDirect3DSurface9* surface : {from, to})
        if (surface)
            surface->Release();
    return converted;
}

/// The texture in another format; the same texture when that cannot be had.
IDirect3DTexture9* VQ_TEXTURE_compress(IDirect3DTexture9* source, uint32_t levels, D3DFORMAT format)
{
    // Takes over the caller's reference to the source and hands back one reference to whatever it
    // returns. The caller must go on with the result alone, since the source may be gone.
    D3DSURFACE_DESC desc;
    source->GetLevelDesc(0, &desc);
    IDirect3DTexture9* compressed = nullptr;
    if (!VQ_D3D_checkTextureFormat(format)) {
        DEBUG_printf("\nCouldn't convert texture to compressed format (DXTn), leaving in original format\n");
        return source;
    }
    if (!DEBUG_require(SUCCEEDED(g_device.d3d->CreateTexture(desc.Width, desc.Height, levels, 0, format,
                                                             D3DPOOL_MANAGED, &compressed, nullptr)),
                       "hRes==D3D_OK", "\nFailed to create IDirect3DTexture9 resource!"))
        return source;
    for (uint32_t level = 0; level < levels; ++level)
        if (!convertLevel(source, compressed, level)) {
            // One failed level gives up the whole new texture; the source has not been touched and
            // still serves.
            compressed->Release();
            return source;
        }
    // The source can go only now, when every level has been converted.
    source->Release();
    return compressed;
}

bool isLoaded(const VQ_Texture* texture)
{
    return texture->d3d != nullptr;
}

// ---- Kinds of files: each takes its image, and leaves the texture without a device object when it is damaged ----

bool VQ_TEXTURE_loadWIM(VQ_Texture* texture, const char*, void* file, uint32_t size)
{
    // The path is not needed, since messages about these files use the texture's name.
    return VQ_TEXTURE_createFromWIM(texture, file, size);
}

bool VQ_TEXTURE_loadWFF(VQ_Texture* texture, const char* path, void* file, uint32_t size)
{
    ByteReader in(file, size);
    const auto id = in.read<uint32_t>();
    const auto glyphCount = in.read<uint16_t>();
    if (!DEBUG_require(in.ok() && id == WFF_HEADER_ID, "id==WFF_HEADER_ID",
                       "\nFONT FILE ERROR: \"%s\"\n Encountered invalid file ID!", path))
        return false;
    // The picture follows the header and the glyph table: with 100 glyphs it starts at byte 32 +
    // 12 * 100 = 1232.
    in.seek(FONT_HEADER_SIZE + uint64_t{GLYPH_SIZE} * glyphCount);
    WIM_IMAGE image;
    if (!image.Read(in, "FONT", path))
        return false;
    const uint32_t longest = std::bit_width(std::max(image.width, image.height));
    texture->type = VQ_TEXTURE_TYPE_2D;
    setSizes(texture, image, 0);
    // The range starts at 0 whatever the texture detail is, and MOST_LEVELS does not apply. A 256
    // x 128 picture gets up to 9 levels, fewer if the file has fewer.
    texture->d3d = createPicture(image, {0, std::min(image.levels, longest)}, texture);
    return isLoaded(texture);
}

bool VQ_TEXTURE_loadD3DX(VQ_Texture* texture, const char* path, void* file, uint32_t size)
{
    // Fonts are measured in their texels.
    const bool isPlain = std::strstr(path, "arial");
    IDirect3DTexture9* d3d = nullptr;
    // The plain call leaves the format to D3DX. The other keeps the file's size and number of
    // levels and asks for DXT5.
    const HRESULT result =
        isPlain ? D3DXCreateTextureFromFileInMemory(g_device.d3d, file, size, &d3d)
                : D3DXCreateTextureFromFileInMemoryEx(g_device.d3d, file, size, D3DX_FROM_FILE, D3DX_FROM_FILE,
                                                      D3DX_FROM_FILE, 0, D3DFMT_DXT5, D3DPOOL_MANAGED, D3DX_DEFAULT,
                                                      D3DX_DEFAULT, 0, nullptr, nullptr, &d3d);
    constexpr struct { HRESULT result; const char* text; } ERRORS[] = {
        {D3DERR_NOTAVAILABLE,     "Device does not support required technique"},
        {D3DERR_OUTOFVIDEOMEMORY, "Out of video memory"},
        {D3DERR_INVALIDCALL,      "Invalid call"},
        {D3DXERR_INVALIDDATA,     "Invalid data"},
        {E_OUTOFMEMORY,           "Out of memory"},
    };
    // Only adds a readable reason for the codes in the table. The check after the loop is what
    // ends the function, for these and for other failures.
    for (const auto& error : ERRORS)
        DEBUG_require(result != error.result, "hRes", "Error while loading texture %s: %s", path, error.text);
    if (!DEBUG_require(SUCCEEDED(result), "hRes==D3D_OK", "Failed to load texture file: \"%s\"", path))
        return false;
    // The file's header is not parsed here, so the sizes are asked from the finished texture.
    // Picture and texture therefore have the same size.
    D3DSURFACE_DESC desc;
    d3d->GetLevelDesc(0, &desc);
    texture->type = VQ_TEXTURE_TYPE_2D;
    texture->width = desc.Width;
    texture->height = desc.Height;
    texture->imageWidth = static_cast<uint16_t>(desc.Width);
    texture->imageHeight = static_cast<uint16_t>(desc.Height);
    texture->d3d = d3d;
    return true;
}

// The order is the preference: with both a .wim and a .tga of one name, the .wim is used. A loader
// must not free the file, as loadFile decides what becomes of it.
constexpr struct {
    const char* extension;
    bool (*load)(VQ_Texture* texture, const char* path, void* file, uint32_t size);
    bool keepsFile;  ///< The glyph table in front of the picture is read later.
    const char* failure;
} KINDS[] = {
    {"wim", VQ_TEXTURE_loadWIM,  false, "Failed to load texture file:"},
    {"wff", VQ_TEXTURE_loadWFF,  true,  "Failed to load font file:"},
    {"tga", VQ_TEXTURE_loadD3DX, false, "Error while loading texture"},
    {"bmp", VQ_TEXTURE_loadD3DX, false, "Error while loading texture"},
};

/// Fills a record from the first file that has the name and a known extension.
bool loadFile(VQ_Texture* texture)
{
    for (const auto& kind : KINDS) {
        // The 4 extra characters are for the dot and a three-letter extension.
        char name[FILE_MAX_FILENAME + 4], path[FILE_MAX_FILENAME];
        std::snprintf(name, sizeof name, "%s.%s", texture->name, kind.extension);
        if (!FILE_getFilename(name, path) || !FILE_exists(path))
            continue;
        const DEBUG_READING reading({path});
        uint32_t size = 0;
        void* file = FILE_loadEx2(path, FILEFLAG_IGNOREASSERTS, "VQ POOL", &size, 0);
        // Once a file has been found the search is over: if it cannot be read or is damaged, the
        // kinds further down are not tried.
        if (!DEBUG_require(file, "file", "%s \"%s\"", kind.failure, path))
            return false;
        const bool loaded = kind.load(texture, path, file, size);
        // A font's file now belongs to the texture, and releaseData frees it. In the other cases,
        // a damaged font among them, it is freed here, so no loader may leave pointers into it.
        if (loaded && kind.keepsFile) {
            texture->fontData = file;
            texture->fontDataSize = size;
        } else {
            MEM_free(file);
        }
        return loaded;
    }
    DEBUG_printPlace();
    DEBUG_printf("[VQ WARNING] MISSING TEXTURE FILE: \"%s.???\"\n", texture->name);
    return false;
}

}  // namespace

// Makes a record that is not in the list yet and has no reference; VQ_DB_getTexture sees to both.
// Null when there is no record to be had or no file could be loaded.
VQ_Texture* VQ_TEXTURE_load(const char* tidyName)
{
    auto* texture = vqResources.textures.New<VQ_Texture>();
    if (!texture)
        return nullptr;
    // Hashes the name as it is given, so it must have gone through FILE_tidyFilename; otherwise a
    // later search for the same file would miss this record.
    texture->nameHash = HASHNAME(tidyName);
    texture->origin = VQ_TEXTURE_ORIGIN_FILE;
    // Must come before loadFile, which builds the file names from it.
    std::snprintf(texture->name, sizeof texture->name, "%s", tidyName);
    if (loadFile(texture))
        return texture;
    VQ_TEXTURE_delete(texture);
    return nullptr;
}

void VQ_DB_reloadTexture(VQ_Texture* texture)
{
    // Loads into a second record first, so that a missing or damaged file leaves the old picture
    // in use.
    VQ_Texture* loaded = VQ_TEXTURE_load(texture->name);
    if (!loaded)
        return;
    // Only the VQ_PICTURE part changes places. The record keeps its address, so pointers to it
    // stay good, and the old part goes with the temporary record.
    std::swap<VQ_PICTURE>(*texture, *loaded);
    VQ_TEXTURE_delete(loaded);
}

bool VQ_TEXTURE_createFromWIM(VQ_Texture* texture, const void* file, uint32_t size)
{
    constexpr uint32_t FACES = 6;
    ByteReader in(file, size);
    const auto id = in.read<uint32_t>();
    if (!DEBUG_require(in.ok() && id == WIM_HEADER_ID, "id==WIM_HEADER_ID",
                       "\nTEXTURE FILE ERROR: \"%s\"\n Encountered invalid file ID!", texture->name))
        return false;
    // The header is 16 bytes: id, a skipped word, image count, a skipped word. After it comes a
    // table with 8 bytes per image, an offset and a skipped word, so six entries start at bytes
    // 16, 24, 32, 40, 48 and 56.
    in.skip(4);
    const auto imageCount = in.read<uint32_t>();
    in.skip(4);
    // One image is a flat texture, six are a cube. This also keeps the loop below within the
    // array.
    if (!DEBUG_require(imageCount == 1 || imageCount == FACES, "type",
                       "\nTEXTURE FILE ERROR: \"%s\"\n VQ can't figure out what kind of texture this is!",
                       texture->name))
        return false;
    WIM_IMAGE images[FACES];
    for (uint32_t i = 0; i < imageCount; ++i) {
        // A copy of the reader jumps to the image, at an offset from the start of the file, while
        // the first one stays in the table.
        ByteReader image = in;
        image.seek(in.read<uint32_t>());
        in.skip(4);
        if (!images[i].Read(image, "TEXTURE", texture->name))
            return false;
    }

    const LEVEL_RANGE range = chooseLevels(images[0]);
    // Must come before the device texture is created, which takes its size from the record.
    setSizes(texture, images[0], range.first);
    if (imageCount == FACES) {
        texture->type = VQ_TEXTURE_TYPE_CUBE;
        texture->d3d = createCube(images, range, texture);
        return isLoaded(texture);
    }
    texture->type = VQ_TEXTURE_TYPE_2D;
    IDirect3DTexture9* picture = createPicture(images[0], range, texture);
    const bool isCompressed = images[0].format == D3DFMT_DXT1 || images[0].format == D3DFMT_DXT5;
    // A 512 x 256 picture in an uncompressed format is turned into DXT5, while one of 640 x 480
    // stays as it is. DXT1 and DXT5 pictures are not converted again.
    if (picture && !isCompressed && std::has_single_bit(texture->width) && std::has_single_bit(texture->height))
        picture = VQ_TEXTURE_compress(picture, range.count, D3DFMT_DXT5);
    // Stored only now, because the conversion may have released the first picture.
    texture->d3d = picture;
    return isLoaded(texture);
}

bool VQ_TEXTURE_hasBlackEdge(const VQ_Texture& texture)
{
    constexpr uint32_t BRIGHTEST = 8;  // compressed pictures are not exact
    D3DLOCKED_RECT locked;
    IDirect3DTexture9* copy = nullptr;
    // Reads from a copy in system memory with four bytes a texel, whatever the texture's own
    // format. Cubes, animations and textures with a surface answer false, as does a failed copy.
    if (texture.type != VQ_TEXTURE_TYPE_2D || texture.surface ||
        FAILED(g_device.d3d->CreateTexture(texture.width, texture.height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_SYSTEMMEM,
                                           &copy, nullptr)))
        return false;
    bool isBlack = convertLevel(texture.get2D(), copy, 0) && SUCCEEDED(copy->LockRect(0, &locked, nullptr, 0));
    for (uint32_t y = 0; y < texture.height && isBlack; ++y) {
        // Rows are Pitch bytes apart, which may be more than width * 4.
        const auto* row = static_cast<const uint8_t*>(locked.pBits) + size_t{y} * locked.Pitch;
        // The first and last rows are read in full, the others only at both ends: a width of 64
        // gives a step of 63, so x is 0 and 63. The lower limit of 1 keeps a texture one texel
        // wide from looping for ever.
        const uint32_t step = y == 0 || y + 1 == texture.height ? 1 : std::max(texture.width - 1, 1u);
        // The first three bytes of a texel are blue, green and red; alpha does not count.
        for (uint32_t x = 0; x < texture.width; x += step)
            isBlack &= std::max({row[x * 4], row[x * 4 + 1], row[x * 4 + 2]}) <= BRIGHTEST;
    }
    copy->Release();
    return isBlack;
}
