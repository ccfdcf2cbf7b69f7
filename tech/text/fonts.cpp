/*
 * Keeps the loaded fonts in a linked list, counted by reference, and beside it a table of
 * extension characters that all of them share. FONT_get finds a font or loads its texture, and
 * turns the glyph records that came with the texture into a sorted array and a direct table for
 * the low codes. The last FONT_release undoes this. A lookup tries the direct table, then a binary
 * search, then the extensions; a string extension is expanded recursively into the glyphs of its
 * text.
 */
#include "text/fonts.h"

#include <algorithm>
#include <utility>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "base/files/files.h"
#include "render/materials/materials.h"
#include "render/textures/textures.h"
#include "text/fontfile.h"

namespace {

constinit FONT* s_fonts = nullptr;
// The first s_num_extensions entries are in use, without gaps.
constinit FONT_EXTENSION* s_extensions[MAX_EXTENSIONS] = {};
constinit uint32_t s_num_extensions = 0;

/// The path's; no name when it is too long for one.
HASHNAME findName(const char* name)
{
    char path[FILE_MAX_FILENAME];
    return FILE_getFilename(name, path) ? HASHNAME(path) : HASHNAME();
}

FONT* findByName(HASHNAME name)
{
    FONT* font = s_fonts;
    while (font && font->name != name)
        font = font->next;
    return font;
}

// Turns pixel offsets into a box around the pen, and places in the picture into fractions of its
// size. With xOffset -2, width 10 and advanceEdge 11, left is 2, right is 12 and the pen moves by
// 13.
FONT_GLYPH makeGlyph(const FONT_GLYPH_RECORD& record, const VQ_Texture* texture)
{
    const float texelWidth = 1.0f / static_cast<float>(texture->width);
    const float texelHeight = 1.0f / static_cast<float>(texture->height);
    const float x = record.x, y = record.y, width = record.width, height = record.height;
    const float left = -record.xOffset, top = -record.yOffset;
    return {.code = record.code,
            .advance = left + static_cast<float>(record.advanceEdge),
            .left = left,
            .top = top,
            .right = left + width,
            .bottom = top + height,
            .uLeft = x * texelWidth,
            .vTop = y * texelHeight,
            .uRight = (x + width) * texelWidth,
            .vBottom = (y + height) * texelHeight};
}

void readGlyphs(FONT* font)
{
    const VQ_Texture* texture = font->texture;
    ByteReader in(texture->fontData, texture->fontDataSize);
    in.seek(FONT_COUNT_OFFSET);
    const auto count = in.read<uint16_t>();
    in.seek(FONT_HEIGHT_OFFSET);
    const auto above = in.read<uint8_t>(), below = in.read<uint8_t>();
    font->height = static_cast<float>(above + below);
    in.seek(FONT_HEADER_SIZE);
    // The header's count is cut to the whole records that are left: a count of 100 with 600 bytes
    // gives 50 glyphs.
    font->glyphCount = static_cast<uint32_t>(std::min<uint64_t>(count, in.left() / sizeof(FONT_GLYPH_RECORD)));
    font->glyphs = new FONT_GLYPH[font->glyphCount];
    const std::span glyphs(font->glyphs, font->glyphCount);
    for (FONT_GLYPH& glyph : glyphs)
        glyph = makeGlyph(in.read<FONT_GLYPH_RECORD>(), texture);

    // findOwnGlyph searches by halves and needs this order. Sorting has to come before the table
    // is filled, because the table keeps pointers into the array.
    std::ranges::sort(glyphs, {}, &FONT_GLYPH::code);
    for (const FONT_GLYPH& glyph : glyphs) {
        if (glyph.code < std::size(font->latin))
            font->latin[glyph.code] = &glyph;
    }
}

FONT* FONT_load(const char* name, HASHNAME hash)
{
    auto* font = new FONT{.name = hash, .next = s_fonts, .texture = VQ_DB_getTexture(name)};
    // A missing file gives us a texture without glyphs.
    VQ_Texture* texture = font->texture;
    if (texture && texture->fontData) {
        readGlyphs(font);
        // The glyphs are converted by now, so the raw data can go. The exchange leaves no stale
        // pointer in the texture.
        MEM_free(std::exchange(texture->fontData, nullptr));
    }
    return s_fonts = font;
}

void FONT_unload(FONT* font)
{
    // The walk keeps the address of the pointer that leads to the font, so the head of the list
    // needs no case of its own.
    FONT** link = &s_fonts;
    while (*link && *link != font)
        link = &(*link)->next;
    if (!DEBUG_require(*link, "list"))
        return;
    *link = font->next;
    if (font->texture)
        VQ_DB_deleteTexture(font->texture);
    VQ_DB_freeMaterials(false);
    delete[] font->glyphs;
    delete font;
}

const FONT_GLYPH* findOwnGlyph(const FONT* font, char16_t character)
{
    if (const FONT_GLYPH* glyph = FONT_findLatin(font, character))
        return glyph;
    const std::span<const FONT_GLYPH> glyphs(font->glyphs, font->glyphCount);
    const auto glyph = std::ranges::lower_bound(glyphs, character, {}, &FONT_GLYPH::code);
    // The search stops at the first code that is not smaller, which may be a larger one: with 300
    // and 310 in the font, 305 lands on 310 and is refused.
    return glyph != glyphs.end() && glyph->code == character ? &*glyph : nullptr;
}

// Registering a character drops its earlier holder, so at most one entry matches.
FONT_EXTENSION* findExtension(char16_t character)
{
    const std::span extensions(s_extensions, s_num_extensions);
    const auto found = std::ranges::find(extensions, character, &FONT_GLYPH::code);
    return found == extensions.end() ? nullptr : *found;
}

// Writes one glyph or none and returns the number, so callers can add up the results even when the
// space has run out.
uint32_t takeGlyph(const FONT_GLYPH* glyph, std::span<const FONT_GLYPH*> out)
{
    if (!glyph || out.empty())
        return 0;
    out[0] = glyph;
    return 1;
}

}  // namespace

FONT* FONT_get(const char* name)
{
    const HASHNAME hash = findName(name);
    if (!hash)
        return nullptr;
    FONT* font = findByName(hash);
    if (!font)
        font = FONT_load(name, hash);
    // A newly loaded font starts with zero references, so found and loaded ones are counted alike.
    font->references++;
    return font;
}

FONT* FONT_find(const char* name)
{
    return findByName(findName(name));
}

// Only addresses are compared and the argument is not read through, so it may point to a font that
// has been unloaded.
FONT* FONT_findLoaded(const FONT* font)
{
    FONT* loaded = s_fonts;
    while (loaded && loaded != font)
        loaded = loaded->next;
    return loaded;
}

void FONT_release(FONT* font)
{
    if (font && --font->references == 0)
        FONT_unload(font);
}

float FONT_getHeight(const FONT* font)
{
    return font->height;
}

// Returns an extension as it is and reports a miss, whereas FONT_findGlyphs expands the extension
// and stays silent.
const FONT_GLYPH* FONT_findGlyph(const FONT* font, char16_t character)
{
    const FONT_GLYPH* glyph = findOwnGlyph(font, character);
    if (!glyph)
        glyph = findExtension(character);
    if (!glyph)
        DEBUG_printf("Chosen Character Not Found in Selected Font\n");
    return glyph;
}

uint32_t FONT_expandExtension(FONT_EXTENSION* extension, const FONT* font, std::span<const FONT_GLYPH*> out)
{
    if (extension->kind == FONT_EXTENSION_KIND::Image)
        return takeGlyph(extension, out);
    // The flag keeps a text that holds its own character, directly or through another extension,
    // from recursing without end. If * stands for "x*y" and only x and y are in the font, the
    // result is x and y.
    if (extension->isBeingDrawn || !extension->text)
        return 0;
    extension->isBeingDrawn = true;
    uint32_t count = 0;
    // Each call gets only the space that is left and returns what it used, so a long text is cut
    // and does not overrun the list.
    for (const char16_t* character = extension->text; *character && count < out.size(); ++character)
        count += FONT_findGlyphs(font, *character, out.subspan(count));
    extension->isBeingDrawn = false;
    return count;
}

uint32_t FONT_findGlyphs(const FONT* font, char16_t character, std::span<const FONT_GLYPH*> out)
{
    const FONT_GLYPH* glyph = findOwnGlyph(font, character);
    FONT_EXTENSION* extension = glyph ? nullptr : findExtension(character);
    return extension ? FONT_expandExtension(extension, font, out) : takeGlyph(glyph, out);
}

// ---- Extensions -----------------------------------------------------------------------------------------------------

namespace {

bool isRegistered(const FONT_EXTENSION* extension)
{
    return std::ranges::count(std::span(s_extensions, s_num_extensions), extension);
}

void releaseTexture(FONT_EXTENSION* extension)
{
    if (extension->texture)
        VQ_DB_deleteTexture(std::exchange(extension->texture, nullptr));
}

// The order matters. The record is first taken out of the table if it is already there; otherwise,
// registering it again for the same character would delete the very record that is filled in
// below. Only then is another holder of the character dropped and deleted.
void FONT_registerExtension(const FONT_EXTENSION& content, FONT_EXTENSION* extension)
{
    if (isRegistered(extension))
        FONT_removeExtension(extension);
    if (findExtension(content.code))
        FONT_dropExtensionByChar(content.code, true);
    *extension = content;
    // When the table is full, the new texture is given back and the record stays unregistered.
    if (DEBUG_expect(s_num_extensions < MAX_EXTENSIONS, "s_num_extensions<MAX_EXTENSIONS"))
        s_extensions[s_num_extensions++] = extension;
    else
        releaseTexture(extension);
}

}  // namespace

void FONT_addImageExtension(FONT_EXTENSION* extension, char16_t character, const char* textureName)
{
    const FONT_GLYPH glyph = {.code = character, .isExtension = true};
    FONT_registerExtension({glyph, FONT_EXTENSION_KIND::Image, VQ_DB_getTexture(textureName)}, extension);
}

void FONT_addStringExtension(FONT_EXTENSION* extension, char16_t character, const char16_t* text)
{
    const FONT_GLYPH glyph = {.code = character, .isExtension = true};
    FONT_registerExtension({glyph, FONT_EXTENSION_KIND::String, nullptr, text}, extension);
}

void FONT_dropExtension(FONT_EXTENSION* extension, bool free)
{
    // For an extension that is not listed, or null, the place is the end of the used entries.
    // FONT_removeExtensionAt refuses that index, and nothing is deleted.
    FONT_EXTENSION** const place = std::find(s_extensions, s_extensions + s_num_extensions, extension);
    if (!FONT_removeExtensionAt(static_cast<uint32_t>(place - s_extensions)) || !free)
        return;
    releaseTexture(extension);
    delete extension;
}

void FONT_dropExtensionByChar(char16_t character, bool free)
{
    FONT_dropExtension(findExtension(character), free);
}

bool FONT_removeExtensionAt(uint32_t index)
{
    if (!DEBUG_require(index < s_num_extensions, "index>=0 && index<s_num_extensions"))
        return false;
    // Closes the gap: when entry 1 of four goes, entries 2 and 3 become 1 and 2.
    std::copy(s_extensions + index + 1, s_extensions + s_num_extensions, s_extensions + index);
    s_num_extensions--;
    return true;
}

void FONT_removeExtension(FONT_EXTENSION* extension)
{
    if (!DEBUG_require(isRegistered(extension), "index>=0 && index<s_num_extensions"))
        return;
    FONT_dropExtension(extension, false);
    releaseTexture(extension);
}

VQ_Texture* FONT_extensionTexture(const FONT_EXTENSION* extension)
{
    return extension->texture;
}
