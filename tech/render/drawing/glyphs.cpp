// Where the glyphs of a font texture begin and end.
#include "render/drawing/drawing.h"
#include "render/textures/textures.h"

namespace {

// In texels. All zeros mean that the grid leaves no room for a glyph.
struct CELL { uint32_t left, top, width, height; };

/// Between glyphs lies a row or column of one texel.
CELL findCell(const VQ_GLYPH_GRID& glyphs, uint32_t glyph)
{
    const uint32_t width = glyphs.texture->width / glyphs.perColumn, height = glyphs.texture->height / glyphs.perRow;
    if (width < 2 || height < 2)
        return {};
    // With 16 glyphs in a row and cells of 16 by 16 texels, the step is 15: glyph 17 is in column
    // 1 of row 1, so its left and top are 1 * 15 + 1 = 16.
    return {glyph % glyphs.perRow * (width - 1) + 1, glyph / glyphs.perRow * (height - 1) + 1, width - 1, height - 1};
}

bool hasTexels(const CELL& cell, const VQ_Texture& texture)
{
    // Keeps reads inside the locked memory, whatever the grid claims.
    return cell.width > 0 && cell.left + cell.width <= texture.width && cell.top + cell.height <= texture.height;
}

/// Reads texels of 32 bits.
class TEXELS
{
public:
    // Holds the lock on the largest level for as long as the object lives. m_texture is set only
    // once the lock has succeeded, so it also tells the destructor whether there is something to
    // unlock.
    explicit TEXELS(const VQ_Texture& texture)
    {
        D3DSURFACE_DESC description;
        if (texture.type != VQ_TEXTURE_TYPE_2D || !texture.d3d)
            return;
        const HRESULT result = texture.get2D()->GetLevelDesc(0, &description);
        const bool isReadable =
            SUCCEEDED(result) && (description.Format == D3DFMT_A8R8G8B8 || description.Format == D3DFMT_X8R8G8B8);
        if (isReadable && SUCCEEDED(texture.get2D()->LockRect(0, &m_locked, nullptr, D3DLOCK_READONLY)))
            m_texture = texture.get2D();
    }
    ~TEXELS()
    {
        if (m_texture)
            m_texture->UnlockRect(0);
    }
    // A copy would unlock the texture a second time.
    TEXELS(const TEXELS&) = delete;

    bool AreReadable() const { return m_texture; }
    bool IsColumnEmpty(uint32_t x, const CELL& cell) const
    {
        // These formats store blue, green, red, alpha in memory, so the alpha of column 5 is byte
        // 5 * 4 + 3 = 23 of its row.
        const auto* alpha = static_cast<const uint8_t*>(m_locked.pBits) + x * 4 + 3;
        for (uint32_t y = cell.top; y < cell.top + cell.height; ++y) {
            // Rows are a pitch apart, which may be more than the width times 4.
            if (alpha[size_t{y} * static_cast<uint32_t>(m_locked.Pitch)])
                return false;
        }
        return true;
    }

private:
    IDirect3DTexture9* m_texture = nullptr;
    D3DLOCKED_RECT m_locked = {};
};

}  // namespace

void VQ_RENDER_measureGlyphs(VQ_GLYPH_GRID* glyphs)
{
    const VQ_Texture* texture = glyphs->texture;
    if (!texture || !glyphs->perRow || !glyphs->perColumn)
        return;
    const TEXELS texels(*texture);
    for (uint32_t i = 0; i < VQ_GLYPHS; ++i) {
        const CELL cell = findCell(*glyphs, i);
        const uint32_t end = cell.left + cell.width;
        // Without readable texels these stay as they are, and the glyph gets its whole cell.
        uint32_t first = cell.left, last = end - 1;
        if (texels.AreReadable() && hasTexels(cell, *texture)) {
            while (first < end && texels.IsColumnEmpty(first, cell))
                ++first;
            while (last > cell.left && texels.IsColumnEmpty(last, cell))
                --last;
        }
        // The left edge lies one texel before the first column in use, the right edge just behind
        // the last. Columns 18 to 25 of a texture 256 wide give 17 / 256 and 26 / 256.
        glyphs->left[i] = (static_cast<float>(first) - 1) / static_cast<float>(texture->width);
        glyphs->right[i] = static_cast<float>(last + 1) / static_cast<float>(texture->width);
    }
}
