/// What a layout consists of: pictures, plain rectangles and texts. Each can follow a track of keys (track.h). Menus,
/// the HUD and the other controllers of screens find objects by their names and change them.
#pragma once
#include <cstdint>
#include <memory>
#include <string>

#include "base/containers/hashname.h"
#include "base/files/files.h"
#include "display/view.h"
#include "text/text.h"

class OUTCOME_LIST;
class UI_KEY_TRACK;
class UI_LAYFILE;
struct VQ_Texture;

using UI_COLOUR = TEXT_COLOUR;
constexpr UI_COLOUR UI_WHITE = {1, 1, 1, 1};

enum UI_OBJECT_FLAG : uint32_t {
    UI_PAUSES = 0x1,  ///< Of a key: the layout's clock stops there.
    UI_HIDDEN = 0x2,
    UI_HIDES = 0x4,   ///< Of a key: the object is hidden there, and stays as it is.
    UI_TWEENS = 0x8,  ///< On the way to the next key it changes steadily.
    UI_TRACK_ENDED = 0x10,
    UI_CLOSES = 0x40,  ///< Of a key: the layout ends there.
    UI_WRAPS = 0x200,
    UI_MIRRORS_X = 0x800,
    UI_MIRRORS_Y = 0x1000,
    UI_FOR_OTHERS = 0x2000,  ///< It names buttons of the pad, and the player has the keyboard; or the other way round.
};

/// What keys govern.
struct UI_POSE {
    float x, y;  ///< Of the top left corner.
    int32_t width, height;
    UI_COLOUR colour;
    float zoom;  ///< Of a picture in picture's camera.
};

/// What a section of a layout file says. Objects and keys are made of it.
struct UI_DESCRIPTION {
    UI_POSE pose = {};
    float time = 0;  ///< Of a key, in frames: 30 a second.
    char type[32] = "", name[32] = "";

    // What follows is each section's own.
    uint32_t subtype = 0, flags = 0;
    UI_POINT offset = {};  ///< Of a part, from its whole.
    int32_t layer = 0;
    char folder[FILE_MAX_FILENAME] = "", file[64] = "";
    int32_t text = 0;
    uint32_t alignment = 0;
    float scaleX = 1, scaleY = 1;  ///< Multiplied; letters keep their shape.
    int32_t keyCount = 0;
    char camera[24] = "";
    uint32_t viewportMode = 0;
    VQ_RECTANGLE uvs = {};
    OUTCOME_LIST* outcome = nullptr;  ///< Of a key, which takes it.
};

class UI_OBJECT : public UI_POSE
{
public:
    UI_OBJECT(UI_LAYFILE& layout, const UI_DESCRIPTION& description);
    virtual ~UI_OBJECT();
    UI_OBJECT(const UI_OBJECT&) = delete;
    UI_OBJECT& operator=(const UI_OBJECT&) = delete;

    virtual void Update(int32_t index);  ///< Goes on along its track.
    virtual void Draw() {}
    virtual void Rewind();                           ///< Its track begins now.
    virtual void Leave() {}                          ///< Its layout is not shown any more.
    virtual bool AddKey(const UI_DESCRIPTION& description);  ///< False: it has no track.

    void Show(bool on) { flags = on ? flags & ~UI_HIDDEN : flags | UI_HIDDEN; }
    bool IsShown() const { return !(flags & (UI_HIDDEN | UI_FOR_OTHERS)); }
    bool Contains(UI_POINT point) const;
    void SetColour(float r, float g, float b, float a) { colour = {r, g, b, a}; }
    D3DCOLOR GetColour() const;  ///< As it is drawn, with the alpha of its layout.

    const HASHNAME name;
    uint32_t flags;

protected:
    float GetAlpha() const;  ///< Of its layout; multiplies its own.

    UI_LAYFILE& m_layout;
    const int32_t m_priority;
    std::unique_ptr<UI_KEY_TRACK> m_track;
    float m_start = 0;  ///< Of the track, in frames of the layout's clock.
};

/// A picture; without one, a plain rectangle.
class UI_SHAPE : public UI_OBJECT
{
public:
    UI_SHAPE(UI_LAYFILE& layout, const UI_DESCRIPTION& description);
    ~UI_SHAPE() override;
    void Draw() override;

    VQ_Texture* GetTexture() const { return m_texture; }
    void SetTexture(VQ_Texture* texture);     ///< Adds a reference.
    void SetTextureByName(const char* name);  ///< From the folder of its first picture.
    bool HasPicture(const char* name) const;

    UI_POINT fill = {1, 1};   ///< Of the picture, from the top left: a bar that is half full has 0.5.
    UI_POINT scale = {1, 1};  ///< About the middle.
    VQ_RECTANGLE uvs = {0, 0, 1, 1};

private:
    void MeasureTexture();

    VQ_Texture* m_texture = nullptr;
    char m_path[FILE_MAX_FILENAME];
};

/// A text of the language's database. It may hold "%d" for the arguments.
class UI_TEXT : public UI_OBJECT
{
public:
    UI_TEXT(UI_LAYFILE& layout, const UI_DESCRIPTION& description);
    ~UI_TEXT() override;
    void Draw() override;

    void SetTextId(int32_t identifier);
    void SetText(const char16_t* text);  ///< In place of one of the database. The caller keeps it.
    void SetTextState() const;           ///< What is printed next looks like this text.
    int32_t GetTextId() const { return m_identifier; }
    std::string GetNarrowText();  ///< In letters of 8 bits.

    int32_t arguments[2] = {};
    float size = 1;  ///< Of the letters, beside what the layout says.

private:
    void FetchText();

    const float m_scale;
    int32_t m_identifier;
    const char16_t* m_text = nullptr;  ///< Null: not fetched yet.
    bool m_isForeign = false;          ///< Not from the database.
    bool m_hasArguments = false;
    uint32_t m_language = 0;           ///< Counts the loaded databases; other texts have other addresses.
    uint32_t m_alignment;
    FONT* m_font;
};

/// The text with "%d", "%i", "%u", "%x", "%X", "%o" and "%c" replaced by the arguments, in their order, and "%%" by one
/// sign. Other signs stay: a text from a file is no format to be trusted.
void UI_formatText(char16_t* destination, size_t size, const char16_t* text, const int32_t (&arguments)[2]);
