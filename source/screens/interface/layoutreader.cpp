#include "interface/layoutreader.h"

#include <algorithm>

#include "base/maths/bits.h"
#include "base/strings/strings.h"
#include "display/drawing.h"
#include "interface/pip.h"
#include "outcomes/outcome.h"

// ---- Keys -----------------------------------------------------------------------------------------------------------

namespace {

using KEY_READER = void (*)(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line);

template<auto FIELD>
void readInt(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    description.*FIELD = line.GetInt(0);
}

template<auto FIELD>
void readFloat(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    description.*FIELD = line.GetFloat(0);
}

template<auto FIELD>
void readPose(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    auto& value = description.pose.*FIELD;
    value = static_cast<std::remove_reference_t<decltype(value)>>(line.GetFloat(0));
}

template<auto FIELD>
void readText(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    STRING_copyBounded(description.*FIELD, line.GetString(0), sizeof(description.*FIELD));
}

template<auto FIELD>
void readOffset(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    description.offset.*FIELD = line.GetFloat(0);
}

template<uint32_t FLAG>
void readFlag(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    setBits(description.flags, FLAG, line.GetInt(0));
}

/// Only the lowest bit counts.
void readWrap(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    setBits(description.flags, UI_WRAPS, line.GetInt(0) & 1);
}

void readPlayback(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    const HASHNAME word(line.GetString(0));
    if (word == "pause"_name)
        description.flags |= UI_PAUSES;
    else if (word == "close"_name)
        description.flags |= UI_CLOSES;
    else if (word != "play"_name)
        line.Report("playbackstate is play, pause or close; other words do nothing");
}

void readColour(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    const auto read = [&line](uint32_t item) { return line.GetFloat(item) * (1.0f / 255); };
    description.pose.colour = {read(0), read(1), read(2), read(3)};
}

void readUvs(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    float* const sides[] = {&description.uvs.left, &description.uvs.top, &description.uvs.right,
                            &description.uvs.bottom};
    for (uint32_t i = 0; i < std::min<uint32_t>(line.GetCount(), std::size(sides)); ++i)
        *sides[i] = line.GetFloat(i);
}

void readSubtype(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    description.subtype = HASHNAME(line.GetString(0));
}

void readViewportMode(UI_DESCRIPTION& description, const INIFILE_LINE_DATA& line)
{
    constexpr HASHNAME WORDS[] = {"void"_name, "crop"_name, "clip"_name, "squash"_name};
    const int32_t mode = HASHNAME(line.GetString(0)).FindIn(WORDS, std::size(WORDS));
    if (mode < 0)
        line.Report("cameraframe is void, crop, clip or squash");
    description.viewportMode = static_cast<uint32_t>(std::max(0, mode));
}

constexpr char OUTCOME_KEY[] = "outcome";
constexpr HASHNAME RECTANGLE_KIND(0x1D9E141A);  ///< Its word is not known.

constexpr struct { HASHNAME name; KEY_READER read; uint32_t values; } KEYS[] = {
    {"xposition"_name,     readPose<&UI_POSE::x>,                    1},
    {"yposition"_name,     readPose<&UI_POSE::y>,                    1},
    {"width"_name,         readPose<&UI_POSE::width>,                1},
    {"height"_name,        readPose<&UI_POSE::height>,               1},
    {"rectcolour"_name,    readColour,                               4},
    {"framenum"_name,      readFloat<&UI_DESCRIPTION::time>,         1},
    {"tween"_name,         readFlag<UI_TWEENS>,                      1},
    {"hideafter"_name,     readFlag<UI_HIDES>,                       1},
    {"playbackstate"_name, readPlayback,                             1},
    {"objectname"_name,    readText<&UI_DESCRIPTION::name>,          1},
    {"objecttype"_name,    readText<&UI_DESCRIPTION::type>,          1},
    {"text"_name,          readInt<&UI_DESCRIPTION::text>,           1},
    {"align"_name,         readInt<&UI_DESCRIPTION::alignment>,      1},
    {"textscalex"_name,    readFloat<&UI_DESCRIPTION::scaleX>,       1},
    {"textscaley"_name,    readFloat<&UI_DESCRIPTION::scaleY>,       1},
    {"textwrap"_name,      readWrap,                                 1},
    {"vpath"_name,         readText<&UI_DESCRIPTION::folder>,        1},
    {"fontpath"_name,      readText<&UI_DESCRIPTION::folder>,        1},
    {"fname"_name,         readText<&UI_DESCRIPTION::file>,          1},
    {"fontfilename"_name,  readText<&UI_DESCRIPTION::file>,          1},
    {"overlay"_name,       readInt<&UI_DESCRIPTION::layer>,          1},
    {"flipx"_name,         readFlag<UI_MIRRORS_X>,                   1},
    {"flipy"_name,         readFlag<UI_MIRRORS_Y>,                   1},
    {"uvs"_name,           readUvs,                                  1},
    {"scalexoffset"_name,  readOffset<&UI_POINT::x>,                 1},
    {"scaleyoffset"_name,  readOffset<&UI_POINT::y>,                 1},
    {"numkeyframes"_name,  readInt<&UI_DESCRIPTION::keyCount>,       1},
    {"camera"_name,        readText<&UI_DESCRIPTION::camera>,        1},
    {"cameraframe"_name,   readViewportMode,                         1},
    {"camerafov"_name,     readPose<&UI_POSE::zoom>,                 1},
    {RECTANGLE_KIND,       readSubtype,                              1},
};

/// What else these files hold says nothing to us.
constexpr HASHNAME UNREAD[] = {
    "alpha",              "texture",            "subtype",            "zposition",          HASHNAME(0x2D78B896),
    HASHNAME(0x716654B8), HASHNAME(0x5394E552), HASHNAME(0x93604097), HASHNAME(0x974CE7DF), HASHNAME(0xD64DE03E),
    HASHNAME(0x64A072F9), HASHNAME(0x398E155B), HASHNAME(0x5D4590A2), HASHNAME(0xE4C18DC9), HASHNAME(0xC4FBCC9F),
    HASHNAME(0x3DB34677), HASHNAME(0xEA3B9989), HASHNAME(0x0B158732), HASHNAME(0x440A96AD), HASHNAME(0x5826FB77),
    HASHNAME(0x3DF9AC09), HASHNAME(0xC8A8FA9F), HASHNAME(0x01F3E663),
};

}  // namespace

void UI_LAYFILE_READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (!m_isObjectSection)
        return;
    const HASHNAME name = line->GetKeyword();
    const auto key = std::ranges::find(KEYS, name, [](const auto& row) { return row.name; });
    if (key != std::end(KEYS) && line->HasValues(key->values)) {
        key->read(m_description, *line);
        if (key->read != readUvs)  // which takes up to four
            line->ReportBeyond(key->values);
    } else if (STRING_compareNoCase(line->GetKeyword(), OUTCOME_KEY, sizeof OUTCOME_KEY - 1) == 0) {
        ReadOutcome(line);
    } else if (key == std::end(KEYS) && name.FindIn(UNREAD, std::size(UNREAD)) < 0) {
        line->ReportUnknown();
    }
}

/// "outcome1 = portal gate close": commands of the level's scripts.
void UI_LAYFILE_READER::ReadOutcome(INIFILE_LINE_DATA* line)
{
    if (!m_description.outcome)
        m_description.outcome = OUTCOME_LIST::Create("$PIP"_name);
    if (m_description.outcome)
        m_description.outcome->AddLine(line);
    else
        line->Report("only the layouts of levels can have outcomes");
}

UI_LAYFILE_READER::UI_LAYFILE_READER(UI_LAYFILE& layout, const char* file) : m_layout(layout), m_place{file}
{
    INIFILE(file).Process(*this);
    FinishObject();
}

// ---- Sections -------------------------------------------------------------------------------------------------------

void UI_LAYFILE_READER::OnSection(INIFILE_LINE_DATA* line)
{
    FinishObject();
    m_place = line->GetPlace();
    const char* word = line->GetKeyword();
    if (STRING_isSame(word, "object"))
        ReadObjectSection(line);
    else if (STRING_isSame(word, "screen") || STRING_isSame(word, "timeline"))
        m_isObjectSection = false;
    else
        line->ReportUnknown();
}

/// A number, and then perhaps what of the object is meant.
void UI_LAYFILE_READER::ReadObjectSection(INIFILE_LINE_DATA* line)
{
    constexpr uint32_t WHOLE_KEY = 3, WITH_MORE = 4;
    m_isObjectSection = true;
    const char* what = line->GetArg(1);
    if (!line->HasValues(1))
        return;
    if (!what)
        return Begin(nullptr);
    if (STRING_isSame(what, "timeline") && line->GetCount() >= WITH_MORE) {
        line->Shift(2);
        return ReadObjectSection(line);
    }
    if (STRING_isSame(what, "keyframe")) {
        if (!line->HasValues(WHOLE_KEY))
            return;
        if (line->GetCount() >= WITH_MORE && line->GetInt(2) == 1)
            return BeginRestatement();
        return Begin("KEYFRAME");
    }
    if (STRING_isSame(what, "subtype"))
        Begin("SUBTYPE");
    else if (STRING_isSame(what, "shape"))
        Begin("SUBSHAPE");
    else
        m_whole = {};
    if (!m_isPending && !STRING_isSame(what, "timeline"))
        line->Report("nothing begins here: it is no KEYFRAME, SHAPE or SUBTYPE");
}

/// Without a type a whole object begins.
void UI_LAYFILE_READER::Begin(const char* type)
{
    m_isPending = true;
    if (type) {
        STRING_copyBounded(m_description.type, type, sizeof m_description.type);
        return;
    }
    m_description.pose.colour = UI_WHITE;
    m_description.pose.zoom = 1;
    m_description.time = 0;
    m_description.flags = 0;
}

/// The object before is made once more, from what its first key says.
void UI_LAYFILE_READER::BeginRestatement()
{
    STRING_copyBounded(m_restatedType, m_description.type, sizeof m_restatedType);
    Begin("KEYFRAME_OBJECT");
    m_description.pose = {.width = static_cast<int32_t>(UI_WIDTH),
                          .height = static_cast<int32_t>(UI_HEIGHT),
                          .zoom = m_description.pose.zoom};
    m_description.viewportMode = 1;
}

void UI_LAYFILE_READER::FinishObject()
{
    if (!m_isPending)
        return;
    m_isPending = false;
    Build();
    if (m_description.outcome)
        m_description.outcome->Free();
    // The next section goes on from the place, the size, the colour and the names of this one.
    const UI_DESCRIPTION former = m_description;
    m_description = {.pose = former.pose, .time = former.time};
    std::ranges::copy(former.type, m_description.type);
    std::ranges::copy(former.name, m_description.name);
}

// ---- Objects --------------------------------------------------------------------------------------------------------

void UI_LAYFILE_READER::Warn(const char* fault) const
{
    DEBUG_printf("%s (%d): WARNING: %s\n", m_place.file, m_place.line, fault);
}

template<class OBJECT>
void UI_LAYFILE_READER::Add()
{
    m_last = nullptr;
    if (m_layout.m_count == UI_LAYFILE::MAX_OBJECTS) {
        DEBUG_printf("%s (%d): [UI] Too may objects in LAY file\n", m_place.file, m_place.line);
        return;
    }
    m_layout.m_objects[m_layout.m_count++] = std::make_unique<OBJECT>(m_layout, m_description);
    m_last = m_layout.m_objects[m_layout.m_count - 1].get();
    m_keysLeft = m_description.keyCount;
}

void UI_LAYFILE_READER::Build()
{
    switch (HASHNAME(m_description.type)) {
    case "mult_shapes"_name:
        m_whole = m_description;
        return Add<UI_OBJECT>();
    case "rectangle"_name:
        return m_description.subtype == "pip"_name ? Add<UI_PIP>() : Add<UI_SHAPE>();
    case "shape"_name:
        return Add<UI_SHAPE>();
    case "text_ex"_name:
        if (!*m_description.file)
            Warn("a text without a font cannot be seen");
        return Add<UI_TEXT>();
    case "pip"_name:
        return Add<UI_PIP>();
    case "subshape"_name:
        return BuildPart();
    case "keyframe_object"_name:
        return Rebuild();
    case "keyframe"_name:
        return AddKey();
    case "subtype"_name:
        return;
    default:
        Warn("there is no such type of object, so nothing is drawn");
        [[fallthrough]];
    case "object"_name:
    case "timeline"_name:
    case "unknown"_name:
        return Add<UI_OBJECT>();
    }
}

/// Its layer counts from 0, as no other does.
void UI_LAYFILE_READER::BuildPart()
{
    m_description.pose.x = m_description.offset.x + m_whole.pose.x;
    m_description.pose.y = m_description.offset.y + m_whole.pose.y;
    m_description.layer = m_whole.layer - UI_PRIORITY;
    Add<UI_SHAPE>();
    if (m_last)
        static_cast<UI_SHAPE*>(m_last)->uvs = m_description.uvs;
}

void UI_LAYFILE_READER::Rebuild()
{
    if (!m_last)
        return AddKey();
    m_last = nullptr;
    m_layout.RemoveLastObject();
    STRING_copyBounded(m_description.type, m_restatedType, sizeof m_description.type);
    Build();
    AddKey();
}

void UI_LAYFILE_READER::AddKey()
{
    if (!m_last || !m_last->AddKey(m_description))
        return Warn("there is no object that this key could belong to");
    if (m_keysLeft-- == 0)
        Warn("there are more keys than numkeyframes says: they take the places of the first ones");
    m_description.outcome = nullptr;  // it is the key's now
}
