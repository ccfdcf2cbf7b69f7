/// Textures, shared by name. A name has no extension; its letter case and slashes do not matter. A missing or damaged
/// file is logged and "$(VQ)/default" takes its place; without that, lookups give null, which is "no texture"
/// everywhere.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "render/resources/resources.h"

struct VQ_SURFACE;
struct VQ_SURFACEDESC;
struct VQ_TEXTURE_ANIMATION;

enum VQ_TEXTURE_ORIGIN : uint8_t { VQ_TEXTURE_ORIGIN_FILE = 1, VQ_TEXTURE_ORIGIN_SURFACE = 2 };
enum VQ_TEXTURE_TYPE : uint8_t { VQ_TEXTURE_TYPE_ANIMATION = 1, VQ_TEXTURE_TYPE_2D = 2, VQ_TEXTURE_TYPE_CUBE = 3 };
constexpr uint8_t VQ_TEXTURE_KEEP = 1;  ///< Flag: stays loaded although nobody refers to it.

/// What a texture shows.
struct VQ_PICTURE {
    VQ_TEXTURE_TYPE type;
    uint32_t width, height;            ///< Of the device texture.
    uint16_t imageWidth, imageHeight;  ///< Of the picture in it, which may be smaller.
    IDirect3DBaseTexture9* d3d;
    void* fontData;  ///< The whole font file.
    uint32_t fontDataSize;
};

struct VQ_Texture : VQ_BaseResource, VQ_PICTURE {
    VQ_SURFACE* surface;  ///< Of a surface texture.
    uint32_t nameHash;
    uint16_t references;
    VQ_Texture* next;  ///< In the database.
    char name[260];
    VQ_TEXTURE_ORIGIN origin;
    uint8_t flags;
    VQ_TEXTURE_ANIMATION* animation;

    IDirect3DTexture9* get2D() const { return static_cast<IDirect3DTexture9*>(d3d); }  ///< Not of a cube texture.
};

struct VQ_TEXTURE_ANIMATION {
    struct FRAME {
        VQ_Texture* texture;
        float start;  ///< Seconds.
    };

    uint32_t lastFrame;  ///< The library's frame for which `current` was chosen.
    VQ_Texture* current;
    float duration;  ///< Seconds.
    uint32_t frameCount;
    FRAME* frames;  ///< From "VQ POOL", as this record; freed with the texture.
};

// ---- By name: any thread ----
VQ_Texture* VQ_DB_getTexture(const char* name);     ///< Adds a reference.
void VQ_DB_deleteTexture(VQ_Texture* texture);      ///< Drops it; the last one frees the texture.
VQ_Texture* VQ_DB_findTexture(const char* name);    ///< Adds no reference; null when it is not loaded.
VQ_Texture* VQ_DB_findTextureHash(uint32_t nameHash);
VQ_Texture* VQ_DB_addTexture(VQ_Texture* texture);  ///< Lists it, or returns the one of that name that is there.
void VQ_DB_reloadTexture(VQ_Texture* texture);      ///< Into the same record. Keeps the picture when that fails.
void VQ_TEXTURE_addReference(VQ_Texture* texture);  ///< Null does nothing, here and below.
void VQ_TEXTURE_release(VQ_Texture* texture);       ///< Leaves a texture without references loaded.
void FILE_tidyFilename(const char* name, char* destination);  ///< The spelling that names are compared in.

// ---- By content ----
VQ_Texture* VQ_TEXTURE_getAnimationFrame(VQ_Texture* texture);  ///< The one to draw now; may be null.
bool VQ_TEXTURE_createFromWIM(VQ_Texture* texture, const void* file, uint32_t size);
bool VQ_TEXTURE_hasBlackEdge(const VQ_Texture& texture);  ///< All around. False for anything but a picture of a file.

// ---- Textures that show a surface: their owner keeps them, the database does not know them ----
VQ_Texture* VQ_TEXTURE_createFromSurface(VQ_SURFACE* surface, const char* name);  ///< The name may be null.
void VQ_TEXTURE_attachSurface(VQ_Texture* texture, VQ_SURFACE* surface);
void VQ_TEXTURE_detachSurface(VQ_Texture* texture);
void VQ_SURFACE_detachTexture(VQ_SURFACE* surface);
void VQ_TEXTURE_delete(VQ_Texture* texture);
/// With a surface of its own, to be drawn into. No memory stops the program.
VQ_Texture* VQ_TEXTURE_createTarget(VQ_SURFACEDESC desc, const char* name);
void VQ_TEXTURE_deleteTarget(VQ_Texture* texture);

// ---- For the library ----
void VQ_DB_freeTextures(bool print);  ///< Those that nobody refers to.
void VQ_DB_printTextures();
void VQ_TEXTURE_open();
void VQ_TEXTURE_close();
