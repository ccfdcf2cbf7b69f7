/// Textures and their surfaces. What a program writes goes into a copy in system memory, on any thread; the OpenGL
/// texture follows when the picture is drawn with, on the device's thread. Render targets have no system copy.
#pragma once
#include "formats.h"
#include "resource.h"
#include <deque>
#include <memory>
#include <vector>

namespace direct3d {

/// A picture's traits as one number, which is not 0: that of the format, with these.
enum PICTURE_TRAIT : uint32_t {
    TRAIT_FORMAT = 0xF,
    TRAIT_CUBE = 0x10,
    TRAIT_COPY = 0x20,
    TRAIT_LEVELS = 0x40,
    TRAIT_ODD_WIDTH = 0x80,
    TRAIT_ODD_HEIGHT = 0x100,
};

/// The levels of a texture, or of each face of a cube.
class PICTURE
{
public:
    /// Mesa's software renderer unpacks a whole block for each pixel that it reads. For it, `unpacksBlocks` keeps the
    /// pixels themselves on the card's side.
    PICTURE(const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description, UINT levels, UINT faces,
            bool unpacksBlocks = false);
    ~PICTURE();
    PICTURE(const PICTURE&) = delete;

    bool IsComplete() const { return m_memory || !HasCopy(); }  ///< False when there was no memory for it.
    bool IsCube() const { return m_faces == 6; }
    bool HasStencil() const { return m_format.format == D3DFMT_D24S8; }
    UINT GetLevelCount() const { return m_levels; }
    HRESULT Describe(UINT level, D3DSURFACE_DESC* description) const;
    HRESULT Lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags);
    HRESULT Unlock(UINT face, UINT level);

    uint32_t GetTraits() const;  ///< What matters to a driver.
    /// A small one with the same traits.
    static PICTURE& AddSample(std::deque<PICTURE>& pictures, uint32_t traits, bool unpacksBlocks);

    GPU_OBJECT Prepare();  ///< The OpenGL texture, with all that was written.
    GPU_OBJECT Copy();     ///< Another one, with what the first level shows now.
    /// Fills the system copy of the only level from a framebuffer of the same size.
    HRESULT ReadBack(GLuint framebuffer, const D3DSURFACE_DESC& source);

private:
    struct LEVEL {
        UINT width, height;
        size_t offset;
        bool isLocked = false, isChanged = false;
        std::unique_ptr<D3DCOLOR[]> unpacked = nullptr;  ///< Until they are on the card.
    };

    bool HasCopy() const;
    void Create();
    void Upload(UINT face, UINT level);
    void Unpack(LEVEL& part) const;

    const PICTURE_FORMAT& m_format;  ///< Of the system's copy.
    const PICTURE_FORMAT& m_stored;  ///< On the card.
    const D3DSURFACE_DESC m_description;
    const UINT m_levels, m_faces;
    std::vector<LEVEL> m_parts;  ///< Face by face.
    std::unique_ptr<uint8_t[]> m_memory;
    GPU_OBJECT m_object;
    std::unique_ptr<PICTURE> m_copy;
    bool m_isChanged = false;
};

class TEXTURE;

/// A level of a texture. Depth buffers and the back buffer are textures of one level, too.
class SURFACE final : public IDirect3DSurface9
{
public:
    SURFACE(TEXTURE& texture, UINT level) : m_texture(texture), m_level(level) {}
    ~SURFACE();
    ULONG AddRef() override;
    ULONG Release() override;
    HRESULT GetDesc(D3DSURFACE_DESC* description) override;
    HRESULT LockRect(D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags) override;
    HRESULT UnlockRect() override;

    PICTURE& GetPicture() const;
    GLuint PrepareFramebuffer();             ///< The framebuffer object that draws into this surface.
    void AttachDepth(const SURFACE* depth);  ///< May be null. After the framebuffer is prepared.
    HRESULT ReadBack(SURFACE* target);
    bool IsLike(const SURFACE& other) const;  ///< In size and format.
    bool CopyFrom(SURFACE& source, const RECT* from, const RECT* to);  ///< False when the parts are not alike.

private:
    TEXTURE& m_texture;
    const UINT m_level;
    GLuint m_framebuffer = 0;
    uint32_t m_depthSerial = 0;
};

class TEXTURE final : public RESOURCE_OF<IDirect3DTexture9>
{
public:
    TEXTURE(DEVICE& device, const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description, UINT levels);
    ~TEXTURE() override;
    DWORD GetLevelCount() override { return m_picture.GetLevelCount(); }
    PICTURE& GetPicture() override { return m_picture; }
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) override;
    HRESULT GetSurfaceLevel(UINT level, IDirect3DSurface9** surface) override;
    HRESULT LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags) override;
    HRESULT UnlockRect(UINT level) override;

    SURFACE& GetSurface(UINT level) { return m_surfaces[level]; }

private:
    PICTURE m_picture;
    std::deque<SURFACE> m_surfaces;
};

class CUBE_TEXTURE final : public RESOURCE_OF<IDirect3DCubeTexture9>
{
public:
    CUBE_TEXTURE(DEVICE& device, const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description, UINT levels);
    ~CUBE_TEXTURE() override;
    DWORD GetLevelCount() override { return m_picture.GetLevelCount(); }
    PICTURE& GetPicture() override { return m_picture; }
    HRESULT GetLevelDesc(UINT level, D3DSURFACE_DESC* description) override;
    HRESULT LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* whole,
                     DWORD flags) override;
    HRESULT UnlockRect(D3DCUBEMAP_FACES face, UINT level) override;

private:
    PICTURE m_picture;
};

/// Checks a texture's size, levels (0: all down to 1 x 1) and format for its use; null when it is refused.
const PICTURE_FORMAT* checkPicture(const D3DSURFACE_DESC& description, UINT* levels);

}  // namespace direct3d
