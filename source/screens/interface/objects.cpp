#include "interface/objects.h"

#include <cstdio>
#include <iterator>
#include <string_view>

#include "base/debug/reading.h"
#include "base/startup/title.h"
#include "base/strings/strings.h"
#include "display/drawing.h"
#include "interface/layout.h"
#include "interface/track.h"
#include "render/textures/textures.h"
#include "text/fonts.h"
#include "text/language.h"

// ---- Every object ---------------------------------------------------------------------------------------------------

UI_OBJECT::UI_OBJECT(UI_LAYFILE& layout, const UI_DESCRIPTION& description)
    : UI_POSE(description.pose),
      name(description.name),
      flags(description.flags),
      m_layout(layout),
      m_priority(UI_PRIORITY + description.layer)
{
    if (description.keyCount)
        m_track = std::make_unique<UI_KEY_TRACK>(description);
}

UI_OBJECT::~UI_OBJECT() = default;

void UI_OBJECT::Update(int32_t)
{
    if (m_track && m_track->Update(*this, m_layout.GetFrames() - m_start))
        m_layout.ApplyKey(flags);
}

void UI_OBJECT::Rewind()
{
    m_start = m_layout.GetFrames();
    if (m_track)
        m_track->Rewind(*this);
}

bool UI_OBJECT::AddKey(const UI_DESCRIPTION& description)
{
    if (m_track)
        m_track->AddKey(description);
    return m_track != nullptr;
}

bool UI_OBJECT::Contains(UI_POINT point) const
{
    return point.x > x && point.x < x + static_cast<float>(width) && point.y > y &&
           point.y < y + static_cast<float>(height);
}

float UI_OBJECT::GetAlpha() const
{
    return m_layout.alpha;
}

D3DCOLOR UI_OBJECT::GetColour() const
{
    return VQ_packColour(colour.r, colour.g, colour.b, colour.a * GetAlpha());
}

// ---- Pictures -------------------------------------------------------------------------------------------------------

UI_SHAPE::UI_SHAPE(UI_LAYFILE& layout, const UI_DESCRIPTION& description) : UI_OBJECT(layout, description)
{
    layout.MakePath(description, m_path);
    FILE_stripExtension(m_path);
    if (*m_path)
        m_texture = VQ_DB_getTexture(m_path);
    MeasureTexture();
}

UI_SHAPE::~UI_SHAPE()
{
    if (m_texture)
        VQ_DB_deleteTexture(m_texture);
}

void UI_SHAPE::SetTexture(VQ_Texture* texture)
{
    if (texture == m_texture)
        return;
    VQ_TEXTURE_addReference(texture);
    if (m_texture)
        VQ_DB_deleteTexture(m_texture);
    m_texture = texture;
    MeasureTexture();
}

/// The picture may fill only a part of its texture.
void UI_SHAPE::MeasureTexture()
{
    uvs = {0, 0, 1, 1};
    if (m_texture && m_texture->width && m_texture->height) {
        uvs.right = static_cast<float>(m_texture->imageWidth) / static_cast<float>(m_texture->width);
        uvs.bottom = static_cast<float>(m_texture->imageHeight) / static_cast<float>(m_texture->height);
    }
    if (flags & UI_MIRRORS_X)
        std::swap(uvs.left, uvs.right);
    if (flags & UI_MIRRORS_Y)
        std::swap(uvs.top, uvs.bottom);
}

void UI_SHAPE::SetTextureByName(const char* picture)
{
    char folder[FILE_MAX_FILENAME], path[FILE_MAX_FILENAME];
    FILE_stripFilename(m_path, folder);
    std::snprintf(path, sizeof path, "%s\\%s", folder, picture);
    VQ_Texture* texture = VQ_DB_getTexture(path);
    SetTexture(texture);
    if (texture)
        VQ_DB_deleteTexture(texture);  // SetTexture has its own reference
}

bool UI_SHAPE::HasPicture(const char* picture) const
{
    char folder[FILE_MAX_FILENAME], path[FILE_MAX_FILENAME];
    FILE_stripFilename(m_path, folder);
    return std::snprintf(path, sizeof path, "%s\\%s.wim", folder, picture) < static_cast<int>(sizeof path) &&
           FILE_exists(path);
}

void UI_SHAPE::Draw()
{
    const float fullWidth = scale.x * static_cast<float>(width), fullHeight = scale.y * static_cast<float>(height);
    const UI_POINT shown = m_texture ? fill : UI_POINT{1, 1};
    const float left = x + (static_cast<float>(width) - fullWidth) / 2;
    const float top = y + (static_cast<float>(height) - fullHeight) / 2;
    const D3DCOLOR packed = GetColour();
    if (packed >> 24)
        UI_drawRectangle({left, top, left + fullWidth * shown.x, top + fullHeight * shown.y}, packed, m_priority,
                         m_texture, {uvs.left, uvs.top, uvs.right * shown.x, uvs.bottom * shown.y});
}

// ---- Texts ----------------------------------------------------------------------------------------------------------

namespace {

/// Some languages have letters of their own: "menu_FR" beside "menu".
FONT* getFont(char* path)
{
    constexpr const char* ENDINGS[] = {"", "_FR", "_DE", "_IT", "_SP"};
    const uint32_t language = REG_getLanguage();
    FILE_stripExtension(path);
    if (language > 0 && language < std::size(ENDINGS)) {
        char own[FILE_MAX_FILENAME], file[FILE_MAX_FILENAME];
        std::snprintf(own, sizeof own, "%s%s", path, ENDINGS[language]);
        std::snprintf(file, sizeof file, "%s.wff", own);
        if (FILE_exists(file))
            return FONT_get(own);
    }
    return FONT_get(path);
}

}  // namespace

UI_TEXT::UI_TEXT(UI_LAYFILE& layout, const UI_DESCRIPTION& description)
    : UI_OBJECT(layout, description),
      m_scale(description.scaleX * description.scaleY),
      m_identifier(description.text),
      m_alignment(description.alignment),
      m_font(nullptr)
{
    colour = UI_WHITE;
    char path[FILE_MAX_FILENAME];
    layout.MakePath(description, path);
    if (*path)
        m_font = getFont(path);
    DEBUG_expect(!*path || (m_font && m_font->glyphs), "m_font", "Cant find font '%s'\n", path);
}

UI_TEXT::~UI_TEXT()
{
    FONT_release(m_font);
}

void UI_TEXT::SetTextId(int32_t identifier)
{
    if (identifier != m_identifier || m_isForeign)
        m_text = nullptr;
    m_identifier = identifier;
    m_isForeign = false;
}

void UI_TEXT::SetText(const char16_t* text)
{
    m_text = text;
    m_isForeign = true;
}

void UI_TEXT::Draw()
{
    if ((m_isForeign ? !m_text : m_identifier == 0) || colour.a * GetAlpha() <= 0)
        return;
    FetchText();
    SetTextState();
    if (!m_isForeign && !m_hasArguments)
        return TEXT_printPlain(x, y, m_text);
    char16_t formatted[1024];
    UI_formatText(formatted, std::size(formatted), m_text, arguments);
    TEXT_printPlain(x, y, formatted);
}

/// Other texts may have been loaded since the last time.
void UI_TEXT::FetchText()
{
    if (m_isForeign || (m_text && m_language == LANGUAGE_getLoadCount()))
        return;
    const DEBUG_READING reading({m_layout.GetPath()});
    m_text = LANGUAGE_getString(m_identifier);
    m_language = LANGUAGE_getLoadCount();
    m_hasArguments = std::u16string_view(m_text).find(u'%') != std::u16string_view::npos;
}

std::string UI_TEXT::GetNarrowText()
{
    FetchText();
    std::string text(m_text ? UNICODE_strlen(m_text) : 0, '\0');
    if (!text.empty())
        UNICODE_unicode2ascii(m_text, text.data(), static_cast<int32_t>(text.size() + 1));
    return text;
}

void UI_TEXT::SetTextState() const
{
    TEXT_setState({.font = m_font,
                   .colour = {colour.r, colour.g, colour.b, colour.a * GetAlpha()},
                   .flags = m_alignment,
                   .wrap = (flags & UI_WRAPS) != 0,
                   .boxMode = true,
                   .x = x,
                   .y = y,
                   .width = static_cast<float>(width),
                   .height = static_cast<float>(height),
                   .scale = m_scale * size,
                   .layer = UI_PRIORITY});
}

namespace {

/// Behind a percent sign: signs and digits, and then the letter.
size_t findLetter(std::u16string_view text, size_t percent)
{
    return text.find_first_not_of(u"#+-0123456789", percent + 1);
}

}  // namespace

void UI_formatText(char16_t* destination, size_t size, const char16_t* text, const int32_t (&arguments)[2])
{
    constexpr std::u16string_view NUMBERS = u"diuxXoc";
    constexpr size_t LONGEST = 8;  // more digits would be no width, but a mistake
    const std::u16string_view characters(text, UNICODE_strlen(text));
    char16_t* const end = destination + size - 1;
    size_t used = 0;
    for (size_t i = 0; i < characters.size() && destination < end; ++i) {
        const size_t letter = characters[i] == u'%' ? findLetter(characters, i) : characters.npos;
        if (letter != characters.npos && characters[letter] == u'%') {
            *destination++ = u'%';
            i = letter;
        } else if (letter != characters.npos && letter - i < LONGEST && used < std::size(arguments) &&
                   NUMBERS.find(characters[letter]) != NUMBERS.npos)
        {
            char16_t format[LONGEST + 1] = {};
            characters.copy(format, letter + 1 - i, i);
            const int32_t room = static_cast<int32_t>(end - destination) + 1;
            const int32_t count = UNICODE_snprintf(destination, room, format, arguments[used++]);
            destination += count < room ? count : room - 1;
            i = letter;
        } else {
            *destination++ = characters[i];
        }
    }
    *destination = u'\0';
}
