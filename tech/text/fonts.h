/// Fonts, shared by file name, and extensions: characters that every font draws as a picture or as other text. A font's
/// own glyph comes before an extension. Main thread.
#pragma once
#include <cstdint>
#include <span>

#include "base/containers/hashname.h"

struct VQ_Texture;

struct FONT_GLYPH {
    char16_t code;
    bool isExtension;                ///< It is a FONT_EXTENSION, of which only the code counts.
    float advance;                   ///< How far the pen moves.
    float left, top, right, bottom;  ///< Where it is drawn, from the pen.
    float uLeft, vTop, uRight, vBottom;
};

struct FONT {
    HASHNAME name;  ///< Of the file's path.
    FONT* next;
    float height;  ///< Of a line.
    VQ_Texture* texture;
    FONT_GLYPH* glyphs;  ///< By code; null when the file is missing.
    uint32_t glyphCount;
    int32_t references;
    const FONT_GLYPH* latin[256];  ///< The glyphs of the first codes.
};

enum class FONT_EXTENSION_KIND : uint32_t { Image, String };
struct FONT_EXTENSION : FONT_GLYPH {
    FONT_EXTENSION_KIND kind;
    VQ_Texture* texture;   ///< Of an image.
    const char16_t* text;  ///< Of a string; its owner may change it. May hold other extensions.
    bool isBeingDrawn;     ///< Within its own text it is left out.
};
constexpr uint32_t MAX_EXTENSIONS = 32;

FONT* FONT_get(const char* name);         ///< Without extension. A missing file gives a font without glyphs.
FONT* FONT_find(const char* name);        ///< Adds no reference; null when it is not loaded.
FONT* FONT_findLoaded(const FONT* font);  ///< Null when it is no longer loaded.
void FONT_release(FONT* font);
float FONT_getHeight(const FONT* font);

/// The quick way to most characters; null says nothing of the others.
inline const FONT_GLYPH* FONT_findLatin(const FONT* font, char16_t character)
{
    return character < std::size(font->latin) ? font->latin[character] : nullptr;
}
const FONT_GLYPH* FONT_findGlyph(const FONT* font, char16_t character);
/// What to draw for a character; returns how many. None for an unknown one.
uint32_t FONT_findGlyphs(const FONT* font, char16_t character, std::span<const FONT_GLYPH*> out);
uint32_t FONT_expandExtension(FONT_EXTENSION* extension, const FONT* font, std::span<const FONT_GLYPH*> out);

// ---- Extensions: the caller makes the record with `new`, and it is deleted when another takes its character ----
void FONT_addImageExtension(FONT_EXTENSION* extension, char16_t character, const char* textureName);
void FONT_addStringExtension(FONT_EXTENSION* extension, char16_t character, const char16_t* text);
void FONT_dropExtension(FONT_EXTENSION* extension, bool free);    ///< Freed, its record and texture are gone, too.
void FONT_dropExtensionByChar(char16_t character, bool free);
bool FONT_removeExtensionAt(uint32_t index);           ///< Those behind it move up.
void FONT_removeExtension(FONT_EXTENSION* extension);  ///< The record stays the caller's.
VQ_Texture* FONT_extensionTexture(const FONT_EXTENSION* extension);
