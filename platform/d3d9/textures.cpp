/*
 * Keeps the pixels of textures: in system memory where callers may lock them, and in an OpenGL
 * texture that is made on first use. A PICTURE holds both. Lock and Unlock only mark levels as
 * changed; Prepare later creates the texture and uploads what is marked. TEXTURE and CUBE_TEXTURE
 * offer a PICTURE through Direct3D's interfaces, and a SURFACE is one level of a TEXTURE, which it
 * keeps alive by sharing its count of references.
 */
#include "textures.h"
#include "device.h"
#include "direct3d.h"
#include "platform/d3dx9/blocks.h"
#include <algorithm>
#include <bit>
#include <new>

namespace direct3d {

// ---- Pictures -------------------------------------------------------------------------------------------------------

PICTURE::PICTURE(const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description, UINT levels, UINT faces,
                 bool unpacksBlocks)
    : m_format(format),
      m_stored(unpacksBlocks && format.IsCompressed() ? *findFormat(D3DFMT_A8R8G8B8) : format),
      m_description(description),
      m_levels(levels),
      m_faces(faces)
{
    size_t size = 0;  // The largest cubes take more than 4 GB.
    // All levels of a face follow one another, then comes the next face. The other methods rely on
    // it when they look for a level at face * m_levels + level.
    for (UINT face = 0; face < faces; ++face) {
        for (UINT level = 0; level < levels; ++level) {
            // A side stops at 1 while the other one goes on shrinking: 8 x 2, 4 x 1, 2 x 1, 1 x 1.
            const UINT width = std::max(description.Width >> level, 1u),
                       height = std::max(description.Height >> level, 1u);
            m_parts.push_back({width, height, size});
            size += format.Size(width, height);
        }
    }
    // The memory starts as zeros. If there is not enough, the pointer stays null instead of an
    // exception, and Lock then refuses.
    if (HasCopy())
        m_memory.reset(new (std::nothrow) uint8_t[size]());
}

PICTURE::~PICTURE()
{
    if (m_object.name)
        glDeleteTextures(1, &m_object.name);
}

bool PICTURE::HasCopy() const
{
    // Pictures of the default pool live on the card alone, except for dynamic ones, which can be
    // locked.
    return m_description.Pool != D3DPOOL_DEFAULT || m_description.Usage & D3DUSAGE_DYNAMIC;
}

uint32_t PICTURE::GetTraits() const
{
    // A bool times a trait gives that bit or 0. Odd here means no power of two: 12 has two bits
    // set and counts as odd, 8 does not.
    return getFormatNumber(m_format) | IsCube() * TRAIT_CUBE | HasCopy() * TRAIT_COPY | (m_levels > 1) * TRAIT_LEVELS |
           !std::has_single_bit(m_description.Width) * TRAIT_ODD_WIDTH |
           !std::has_single_bit(m_description.Height) * TRAIT_ODD_HEIGHT;
}

// The way back from GetTraits: makes a small picture that has the given traits. The deque does not
// move its elements when it grows at the end, so references handed out earlier stay valid.
PICTURE& PICTURE::AddSample(std::deque<PICTURE>& pictures, uint32_t traits, bool unpacksBlocks)
{
    // Both sides allow exactly the 4 levels used below: 8, 4, 2, 1 and 12, 6, 3, 1.
    constexpr UINT EVEN = 8, ODD = 12;
    const PICTURE_FORMAT& format = getFormat(traits & TRAIT_FORMAT);
    const D3DSURFACE_DESC description = {.Format = format.format,
                                         .Pool = traits & TRAIT_COPY ? D3DPOOL_MANAGED : D3DPOOL_DEFAULT,
                                         .Width = traits & TRAIT_ODD_WIDTH ? ODD : EVEN,
                                         .Height = traits & TRAIT_ODD_HEIGHT ? ODD : EVEN};
    return pictures.emplace_back(format, description, traits & TRAIT_LEVELS ? 4 : 1, traits & TRAIT_CUBE ? 6 : 1,
                                 unpacksBlocks);
}

HRESULT PICTURE::Describe(UINT level, D3DSURFACE_DESC* description) const
{
    if (level >= m_levels)
        return D3DERR_INVALIDCALL;
    *description = m_description;
    // The first face serves for all, since they have the same sizes.
    description->Width = m_parts[level].width;
    description->Height = m_parts[level].height;
    return D3D_OK;
}

HRESULT PICTURE::Lock(UINT face, UINT level, D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags)
{
    // Only whole levels can be locked, so any rectangle is refused, and so is a picture without
    // memory of its own.
    if (face >= m_faces || level >= m_levels || whole || !m_memory)
        return D3DERR_INVALIDCALL;
    LEVEL& part = m_parts[face * m_levels + level];
    if (part.isLocked)
        return D3DERR_INVALIDCALL;
    part.isLocked = true;
    // Added, not assigned: a lock for reading must not wipe out the mark of an earlier one for
    // writing whose pixels are not uploaded yet.
    part.isChanged |= !(flags & D3DLOCK_READONLY);
    *locked = {static_cast<int32_t>(m_format.Pitch(part.width)), m_memory.get() + part.offset};
    return D3D_OK;
}

HRESULT PICTURE::Unlock(UINT face, UINT level)
{
    if (face >= m_faces || level >= m_levels || !m_parts[face * m_levels + level].isLocked)
        return D3DERR_INVALIDCALL;
    LEVEL& part = m_parts[face * m_levels + level];
    part.isLocked = false;
    // If Prepare ran while the level was locked, it cleared the picture's mark but left the
    // level's. Here the picture's mark is set again, so the next Prepare uploads the level.
    m_isChanged |= part.isChanged;
    if (part.isChanged && &m_stored != &m_format)
        Unpack(part);  // here, because levels are loaded on a thread of their own
    return D3D_OK;
}

HRESULT PICTURE::ReadBack(GLuint framebuffer, const D3DSURFACE_DESC& source)
{
    const PICTURE_FORMAT* format = findFormat(source.Format);
    // The pixels are taken over as they are, so storage and size have to match. Only a picture
    // with a single, unlocked level will do.
    if (!m_memory || m_levels != 1 || m_parts[0].isLocked || m_format.storage != format->storage ||
        source.Width != m_description.Width || source.Height != m_description.Height)
        return D3DERR_INVALIDCALL;
    glBindFramebuffer(GL_READ_FRAMEBUFFER, framebuffer);
    // Otherwise OpenGL fills each row up to a multiple of 4 bytes: 3 texels of 2 bytes would take
    // 8 instead of 6.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, source.Width, source.Height, m_format.layout, m_format.type, m_memory.get());
    return D3D_OK;
}

GPU_OBJECT PICTURE::Prepare()
{
    // Create marks every level of a picture with memory, so a new texture is filled in the same
    // call.
    if (!m_object.name)
        Create();
    if (m_isChanged) {
        m_isChanged = false;
        for (UINT face = 0; face < m_faces; ++face) {
            for (UINT level = 0; level < m_levels; ++level)
                Upload(face, level);
        }
    }
    return m_object;
}

// Gives a second texture with the present contents of the first level. The texture is made once
// and used again, but the contents are copied at every call.
GPU_OBJECT PICTURE::Copy()
{
    if (!m_copy)
        m_copy = std::make_unique<PICTURE>(m_format, m_description, 1, 1);
    const GPU_OBJECT copy = m_copy->Prepare();
    glCopyImageSubData(Prepare().name, GL_TEXTURE_2D, 0, 0, 0, 0, copy.name, GL_TEXTURE_2D, 0, 0, 0, 0,
                       m_description.Width, m_description.Height, 1);
    return copy;
}

void PICTURE::Create()
{
    glCreateTextures(IsCube() ? GL_TEXTURE_CUBE_MAP : GL_TEXTURE_2D, 1, &m_object.name);
    m_object.Number();
    // This storage is fixed in size and format, and it covers all levels at once.
    glTextureStorage2D(m_object.name, m_levels, m_stored.storage, m_description.Width, m_description.Height);
    // Direct3D reads an alpha of 1 from formats without one, whatever the unused bits in memory
    // hold.
    if (!m_format.hasAlpha && !m_format.isDepth)
        glTextureParameteri(m_object.name, GL_TEXTURE_SWIZZLE_A, GL_ONE);
    // Only for pictures that are filled from memory. What OpenGL itself draws already has its
    // colours in the right places.
    if (m_memory && m_stored.layout == GL_BGRA) {
        // The system's copy goes to the card as it lies: putting its colours into order would take longer than all else.
        glTextureParameteri(m_object.name, GL_TEXTURE_SWIZZLE_R, GL_BLUE);
        glTextureParameteri(m_object.name, GL_TEXTURE_SWIZZLE_B, GL_RED);
    }
    // Levels that nobody has written are marked, too, so that their zeros reach the card. Without
    // memory nothing is marked, which keeps Upload from reading through a null pointer.
    for (LEVEL& part : m_parts)
        part.isChanged = m_memory != nullptr;
    m_isChanged = m_memory != nullptr;
    // New storage has undefined contents; the null pointer fills it with zeros.
    if (!m_memory && !m_format.isDepth)
        glClearTexImage(m_object.name, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
}

void PICTURE::Unpack(LEVEL& part) const
{
    part.unpacked = std::make_unique_for_overwrite<D3DCOLOR[]>(size_t{part.width} * part.height);
    const uint8_t* blocks = m_memory.get() + part.offset;
    // Goes on by one row of blocks at a time. With blocks of 4 texels, a level 10 high is done
    // from 0, 4 and 8. The last row reaches past the edge, so the size goes along with it.
    for (UINT top = 0; top < part.height; top += m_format.blockSide, blocks += m_format.Pitch(part.width))
        decompressBlockRow(m_format.format, blocks, top, {part.width, part.height, part.unpacked.get()});
}

void PICTURE::Upload(UINT face, UINT level)
{
    LEVEL& part = m_parts[face * m_levels + level];
    // A locked level may still be written. It is left out but keeps its mark for the Prepare after
    // its Unlock.
    if (!part.isChanged || part.isLocked)
        return;
    part.isChanged = false;
    // Unlock has usually done this. But Create marks levels that were never locked, or whose
    // unpacked texels are gone since an earlier upload.
    if (&m_stored != &m_format && !part.unpacked)
        Unpack(part);
    const void* pixels = m_memory.get() + part.offset;
    if (part.unpacked)
        pixels = part.unpacked.get();
    // The other half of the exchange in Create: bytes in the order blue, green, red, alpha are
    // passed off as red, green, blue, alpha, and the swizzle puts them right when the texture is
    // read.
    const GLenum layout = m_stored.layout == GL_BGRA ? GL_RGBA : m_stored.layout;
    // A cube's faces are the layers of its texture.
    if (IsCube() && m_stored.IsCompressed())
        glCompressedTextureSubImage3D(m_object.name, level, 0, 0, face, part.width, part.height, 1, m_format.storage,
                                      m_format.Size(part.width, part.height), pixels);
    else if (IsCube())
        glTextureSubImage3D(m_object.name, level, 0, 0, face, part.width, part.height, 1, layout, m_stored.type,
                            pixels);
    else if (m_stored.IsCompressed())
        glCompressedTextureSubImage2D(m_object.name, level, 0, 0, part.width, part.height, m_format.storage,
                                      m_format.Size(part.width, part.height), pixels);
    else
        glTextureSubImage2D(m_object.name, level, 0, 0, part.width, part.height, layout, m_stored.type, pixels);
    // Needed only for the upload. The blocks stay in m_memory for later locks.
    part.unpacked.reset();
}

// Returns the format if such a picture can be made, otherwise null. Levels of 0 ask for the full
// chain, and their number is then written back.
const PICTURE_FORMAT* checkPicture(const D3DSURFACE_DESC& description, UINT* levels)
{
    const PICTURE_FORMAT* format = findFormat(description.Format);
    const bool isTarget = description.Usage & D3DUSAGE_RENDERTARGET,
               isDepth = description.Usage & D3DUSAGE_DEPTHSTENCIL;
    // A depth format needs the usage for depth, and that usage needs a depth format. Compressed
    // formats cannot be drawn into.
    if (!format || format->isDepth != isDepth || (isTarget && format->IsCompressed()))
        return nullptr;
    if ((isTarget || isDepth) && description.Pool != D3DPOOL_DEFAULT)
        return nullptr;
    const UINT side = std::max(description.Width, description.Height);
    if (!description.Width || !description.Height || side > MAX_TEXTURE_SIDE)
        return nullptr;
    // The longer side decides on the number of levels down to 1 x 1: 256 has 9, and so has 300, as
    // halves are rounded down.
    const UINT all = std::bit_width(side);
    if (!*levels)
        *levels = all;
    return *levels <= all ? format : nullptr;
}

// ---- Surfaces -------------------------------------------------------------------------------------------------------

SURFACE::~SURFACE()
{
    if (m_framebuffer)
        glDeleteFramebuffers(1, &m_framebuffer);
}

ULONG SURFACE::AddRef()
{
    // A surface has no count of its own. It lives inside its texture, so holding the surface must
    // keep the whole texture alive.
    return m_texture.AddReference();
}
ULONG SURFACE::Release()
{
    return m_texture.ReleaseReference();
}
HRESULT SURFACE::GetDesc(D3DSURFACE_DESC* description)
{
    return m_texture.GetPicture().Describe(m_level, description);
}
HRESULT SURFACE::UnlockRect()
{
    return m_texture.UnlockRect(m_level);
}
HRESULT SURFACE::LockRect(D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags)
{
    return m_texture.LockRect(m_level, locked, whole, flags);
}

PICTURE& SURFACE::GetPicture() const
{
    return m_texture.GetPicture();
}

GLuint SURFACE::PrepareFramebuffer()
{
    if (!m_framebuffer) {
        glCreateFramebuffers(1, &m_framebuffer);
        // Attached just once: the texture's storage never changes and lives as long as the surface
        // does.
        glNamedFramebufferTexture(m_framebuffer, GL_COLOR_ATTACHMENT0, m_texture.GetPicture().Prepare().name, m_level);
    }
    return m_framebuffer;
}

HRESULT SURFACE::ReadBack(SURFACE* target)
{
    D3DSURFACE_DESC description;
    target->GetDesc(&description);
    return m_texture.GetPicture().ReadBack(target->PrepareFramebuffer(), description);
}

bool SURFACE::IsLike(const SURFACE& other) const
{
    D3DSURFACE_DESC own, others;
    m_texture.GetPicture().Describe(m_level, &own);
    other.m_texture.GetPicture().Describe(other.m_level, &others);
    return own.Format == others.Format && own.Width == others.Width && own.Height == others.Height;
}

static bool findPart(const D3DSURFACE_DESC& surface, const RECT* wanted, RECT* part)
{
    const RECT whole = {0, 0, static_cast<LONG>(surface.Width), static_cast<LONG>(surface.Height)};
    *part = wanted ? *wanted : whole;
    // Empty, reversed and overhanging parts are refused, not cut to fit.
    return part->left >= 0 && part->top >= 0 && part->left < part->right && part->top < part->bottom &&
           part->right <= whole.right && part->bottom <= whole.bottom;
}

bool SURFACE::CopyFrom(SURFACE& source, const RECT* from, const RECT* to)
{
    D3DSURFACE_DESC sourceDescription, description;
    source.GetDesc(&sourceDescription);
    GetDesc(&description);
    RECT taken, given;
    // The calls of findPart also fill taken and given, which are valid only if this test lets them
    // through.
    if (&source == this || sourceDescription.Format != description.Format ||
        !findPart(sourceDescription, from, &taken) || !findPart(description, to, &given))
        return false;
    const LONG width = given.right - given.left, height = given.bottom - given.top;
    // glCopyImageSubData cannot scale, so both parts must have the same size.
    if (taken.right - taken.left != width || taken.bottom - taken.top != height)
        return false;
    glCopyImageSubData(source.GetPicture().Prepare().name, GL_TEXTURE_2D, source.m_level, taken.left, taken.top, 0,
                       GetPicture().Prepare().name, GL_TEXTURE_2D, m_level, given.left, given.top, 0, width, height, 1);
    return true;
}

// Expects that PrepareFramebuffer has already made the framebuffer.
void SURFACE::AttachDepth(const SURFACE* depth)
{
    const GPU_OBJECT wanted = depth ? depth->m_texture.GetPicture().Prepare() : GPU_OBJECT{};
    // Serials are compared, not names, because OpenGL may give the name of a deleted texture to a
    // new one, which would then pass for attached.
    if (m_depthSerial == wanted.serial)
        return;
    m_depthSerial = wanted.serial;
    const bool hasStencil = depth && depth->m_texture.GetPicture().HasStencil();
    // Without a depth surface the name is 0, which detaches both. A stencil attachment whose
    // format has no stencil would leave the framebuffer incomplete.
    glNamedFramebufferTexture(m_framebuffer, GL_DEPTH_ATTACHMENT, wanted.name, 0);
    glNamedFramebufferTexture(m_framebuffer, GL_STENCIL_ATTACHMENT, hasStencil ? wanted.name : 0, 0);
}

// ---- Textures -------------------------------------------------------------------------------------------------------

TEXTURE::~TEXTURE()
{
    // The device keeps plain pointers to the picture and its surfaces, which must go before the
    // memory does.
    m_device.Forget(&m_picture);
    for (const SURFACE& surface : m_surfaces)
        m_device.Forget(&surface);
}

TEXTURE::TEXTURE(DEVICE& device, const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description, UINT levels)
    : RESOURCE_OF(device, description.Pool), m_picture(format, description, levels, 1, device.IsSoftware())
{
    // GetSurfaceLevel hands out addresses of these elements, so their number must not change after
    // this.
    for (UINT level = 0; level < levels; ++level)
        m_surfaces.emplace_back(*this, level);
}

HRESULT TEXTURE::GetLevelDesc(UINT level, D3DSURFACE_DESC* description)
{
    return m_picture.Describe(level, description);
}

HRESULT TEXTURE::GetSurfaceLevel(UINT level, IDirect3DSurface9** surface)
{
    if (level >= m_surfaces.size())
        return D3DERR_INVALIDCALL;
    *surface = &m_surfaces[level];
    // The reference for the surface is counted by the texture, and the caller gives it back with
    // the surface's Release.
    AddReference();
    return D3D_OK;
}

HRESULT TEXTURE::LockRect(UINT level, D3DLOCKED_RECT* locked, const RECT* whole, DWORD flags)
{
    return m_picture.Lock(0, level, locked, whole, flags);
}

HRESULT TEXTURE::UnlockRect(UINT level)
{
    const HRESULT result = m_picture.Unlock(0, level);
    m_device.NoteWriting();
    return result;
}

CUBE_TEXTURE::~CUBE_TEXTURE()
{
    m_device.Forget(&m_picture);
}

CUBE_TEXTURE::CUBE_TEXTURE(DEVICE& device, const PICTURE_FORMAT& format, const D3DSURFACE_DESC& description,
                           UINT levels)
    : RESOURCE_OF(device, description.Pool), m_picture(format, description, levels, 6, device.IsSoftware())
{
}

HRESULT CUBE_TEXTURE::GetLevelDesc(UINT level, D3DSURFACE_DESC* description)
{
    return m_picture.Describe(level, description);
}

HRESULT CUBE_TEXTURE::LockRect(D3DCUBEMAP_FACES face, UINT level, D3DLOCKED_RECT* locked, const RECT* whole,
                               DWORD flags)
{
    // Direct3D numbers the faces +X, -X, +Y, -Y, +Z, -Z, the same order as OpenGL's layers of a
    // cube, so the number passes through unchanged.
    return m_picture.Lock(face, level, locked, whole, flags);
}

HRESULT CUBE_TEXTURE::UnlockRect(D3DCUBEMAP_FACES face, UINT level)
{
    const HRESULT result = m_picture.Unlock(face, level);
    m_device.NoteWriting();
    return result;
}

}  // namespace direct3d
