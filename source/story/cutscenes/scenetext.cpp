#include "cutscenes/scenetext.h"

#include <algorithm>
#include <cstdio>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "display/drawing.h"
#include "text/fonts.h"

// ---- Texts ----------------------------------------------------------------------------------------------------------

CutSceneText::~CutSceneText()
{
    if (m_font)
        FONT_release(m_font);
}

void CutSceneText::SetFont(const char* name)
{
    FONT* const font = FONT_get(name);
    if (m_font)
        FONT_release(m_font);
    m_font = font;
}

void CutSceneText::SetString(const char* text)
{
    m_text.clear();
    for (; *text; ++text)
        m_text += static_cast<unsigned char>(*text);
}

void CutSceneText::Draw(float alpha) const
{
    const TEXT_STATE before = *TEXT_getState();
    TEXT_setState({.font = m_font,
                   .colour = {colour.r, colour.g, colour.b, alpha},
                   .flags = TEXT_LEFT,
                   .wrap = true,
                   .boxMode = true,
                   .x = x,
                   .y = y,
                   .width = width,
                   .height = height,
                   .scale = 1,
                   .layer = UI_PRIORITY});
    TEXT_printPlain(x, y, m_text.substr(0, m_shown).c_str());
    TEXT_setState(before);
}

void CutSceneTeleType::Reset()
{
    m_clock = m_lastLetter = 0;
    m_shown = 1;
}

/// One letter at most, however long the frame was.
void CutSceneTeleType::Update(float seconds)
{
    m_clock += seconds;
    if (m_shown >= m_text.size() || m_clock <= m_lastLetter + letterDelay)
        return;
    ++m_shown;
    m_lastLetter += letterDelay;
}

// ---- Their files ----------------------------------------------------------------------------------------------------

namespace {

struct TEXT_READER : INIFILE_READER {
    std::unique_ptr<CutSceneText> text;
    bool isDamaged = false;

    void OnSection(INIFILE_LINE_DATA* line) override
    {
        const HASHNAME kind(line->GetKeyword());
        if (kind != "teletype"_name && kind != "scroll"_name && kind != "text"_name)
            line->ReportUnknown();  // it counts as "text"
        if (text && kind != "scroll"_name)
            line->Report("it takes the place of the text above");
        if (kind == "teletype"_name)
            text = std::make_unique<CutSceneTeleType>();
        else if (kind != "scroll"_name)
            text = std::make_unique<CutSceneText>();
    }
    void OnLine(INIFILE_LINE_DATA* line) override;
};

constexpr struct {
    HASHNAME word;
    uint32_t values;
    void (*set)(CutSceneText& text, const SCRIPT_LINE& line);
} KEYWORDS[] = {
    {"font"_name, 1, [](CutSceneText& text, const SCRIPT_LINE& line) { text.SetFont(line.GetText(0)); }},
    {"size"_name, 2,
     [](CutSceneText& text, const SCRIPT_LINE& line) {
         text.width = line.GetFloat(0);
         text.height = line.GetFloat(1);
     }},
    {"startpos"_name, 2,
     [](CutSceneText& text, const SCRIPT_LINE& line) {
         text.x = line.GetFloat(0);
         text.y = line.GetFloat(1);
     }},
    {"colour"_name, 4,
     [](CutSceneText& text, const SCRIPT_LINE& line) {
         text.colour = {line.GetFloat(0), line.GetFloat(1), line.GetFloat(2), line.GetFloat(3)};
     }},
    {"string"_name, 1, [](CutSceneText& text, const SCRIPT_LINE& line) { text.SetString(line.GetText(0)); }},
    {"scrollspeed"_name, 0, [](CutSceneText&, const SCRIPT_LINE&) {}},  // nothing scrolls
    {"letterdelay"_name, 1, [](CutSceneText& text, const SCRIPT_LINE& line) { text.letterDelay = line.GetFloat(0); }},
};

void TEXT_READER::OnLine(INIFILE_LINE_DATA* line)
{
    const auto row = std::ranges::find(KEYWORDS, HASHNAME(line->GetKeyword()), [](const auto& it) { return it.word; });
    if (!text)
        return;
    if (row == std::end(KEYWORDS))
        return line->ReportUnknown();
    if (line->HasValues(row->values))
        row->set(*text, SCRIPT_LINE(*line));
    else
        isDamaged = true;
    if (row->values)
        line->ReportBeyond(row->values);
}

}  // namespace

// ---- The event ------------------------------------------------------------------------------------------------------

CutSceneEventText::CutSceneEventText(CUT_SCENE_LINE& line) : m_fadeIn(line.GetFloat(2)), m_fadeOut(line.GetFloat(3))
{
    duration = line.GetFloat(0);
    char file[FILE_MAX_FILENAME];
    const int length = std::snprintf(file, sizeof file, "%s/%s", line.folder, line.GetText(1));
    if (!DEBUG_expect(length < static_cast<int>(sizeof file), "len<FILE_MAX_FILENAME",
                      "CutSceneEventText::CutSceneEventText string tooo long\n") ||
        !DEBUG_expect(FILE_exists(file), "bExists", "CutSceneEventText::CutSceneEventText Can't find Text File %s\n",
                      file))
        return;
    TEXT_READER reader;
    INIFILE(file).Process(reader);
    m_text = std::move(reader.text);
    if (!m_text || reader.isDamaged || !m_text->IsComplete())
        line.Refuse(SCRIPT_LINE::UNKNOWN_NAME, "its text file has no text with font and string");
}

bool CutSceneEventText::Begin(CutScene&)
{
    if (!m_text)
        return false;
    m_text->Reset();
    m_text->Draw(m_fadeIn > 0 ? 0 : 1);
    return true;
}

void CutSceneEventText::Run(float seconds)
{
    m_text->Update(seconds);
    m_text->Draw(GetAlpha());
}

float CutSceneEventText::GetAlpha() const
{
    const float elapsed = duration - m_remaining;
    if (m_fadeOut > 0 && m_remaining <= m_fadeOut)
        return std::max(m_remaining, 0.0f) / m_fadeOut;
    return elapsed <= m_fadeIn && m_fadeIn > 0 ? elapsed / m_fadeIn : 1;
}
