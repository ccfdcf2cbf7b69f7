// A set of screens: its ini file, its layouts, and which of them is shown.
#include <algorithm>
#include <cstdio>

#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "interface/controller.h"
#include "interface/layout.h"
#include "interface/screens.h"

// ---- The ini file ---------------------------------------------------------------------------------------------------

namespace {

constexpr int32_t MAX_SCREENS = 64;

constexpr HASHNAME LAYOUTS[] = {
    "ternwick"_name,     "language"_name,       "e3_03_loadinga"_name,    "title"_name,
    "main"_name,         "levelselect"_name,    "profile"_name,           "options"_name,
    "audiooptions"_name, "controloptions"_name, "difficultyoptions"_name, "performanceoptions"_name,
    "controlredefine"_name, "level_select"_name, "hud"_name, "pause"_name,
};

constexpr HASHNAME KINDS[] = {
    "fe_startup"_name,        "fe_language"_name,          "fe_loading"_name,            "fe_pressstart"_name,
    "fe_mainmenu"_name,       "fe_levelselect"_name,       "fe_profile"_name,            "fe_options"_name,
    "fe_audiooptions"_name,   "fe_controloptions"_name,    "fe_difficultyoptions"_name,  "fe_performanceoptions"_name,
    "fe_controlredefine"_name, "fe_levellist"_name,        "hud"_name,                   "pause"_name,
    "fe_closable"_name,       "pip"_name,
};

/// What an ini file of screens says.
class UI_INI : public INIFILE_READER
{
public:
    explicit UI_INI(const char* file) { INIFILE(file).Process(*this); }
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

    struct {
        HASHNAME name;
        char layout[64];
    } screens[MAX_SCREENS] = {};
    int32_t count = 0;  ///< Of the screens that are wanted, whatever the file describes.
    HASHNAME start;

private:
    enum class SECTION { None, FrontEnd, Screen };

    void ReadCount(const INIFILE_LINE_DATA& line);

    SECTION m_section = SECTION::None;
    int32_t m_described = 0;
};

void UI_INI::OnSection(INIFILE_LINE_DATA* line)
{
    if (STRING_isSame(line->GetKeyword(), "frontend"))
        m_section = SECTION::FrontEnd;
    if (!STRING_isSame(line->GetKeyword(), "screen"))
        return;
    m_section = m_described < MAX_SCREENS ? SECTION::Screen : SECTION::None;
    if (m_section == SECTION::Screen)
        screens[m_described++].name = HASHNAME(line->GetArg(0));
    else
        line->Report("only 64 screens are read");
}

void UI_INI::ReadCount(const INIFILE_LINE_DATA& line)
{
    count = std::clamp(line.GetInt(0), 0, MAX_SCREENS);
    if (count != line.GetInt(0))
        line.Report("there can be 0 to 64 screens");
}

/// widget menu NAME KIND ...: the controllers' tables have taken their place, and only a wrong kind is still reported.
void checkWidget(const INIFILE_LINE_DATA& line)
{
    constexpr const char* UNKNOWN[] = {"back", "accept", "cancel"};
    const char* kind = line.GetArg(2);
    if (kind && STRING_isSame(line.GetString(0), "menu") &&
        std::ranges::any_of(UNKNOWN, [kind](const char* word) { return STRING_isSame(word, kind); }))
        DEBUG_printf("%s(%d): %s: WARNING : Unknown widget data type '%s'\n", __FILE__, __LINE__, "UI_WIDGET::Parse",
                     line.GetKeyword());
}

void UI_INI::OnLine(INIFILE_LINE_DATA* line)
{
    const char* word = line->GetKeyword();
    if (m_section == SECTION::None || !line->HasValues(1))
        return;
    if (m_section == SECTION::FrontEnd && STRING_isSame(word, "start"))
        start = HASHNAME(line->GetString(0));
    if (m_section == SECTION::FrontEnd && STRING_isSame(word, "numlayfiles"))
        ReadCount(*line);
    if (m_section == SECTION::Screen && STRING_isSame(word, "layfilename"))
        STRING_copyBounded(screens[m_described - 1].layout, line->GetString(0), sizeof screens->layout);
    if (m_section == SECTION::Screen && STRING_isSame(word, "widget"))
        checkWidget(*line);
}

void tell(UI_LAYFILE* layout, UI_EVENT event)
{
    if (layout && layout->controller)
        layout->controller->HandleEvent(event);
}

}  // namespace

// ---- Layouts --------------------------------------------------------------------------------------------------------

UI::UI(const char* iniFile, HASHNAME layerName) : name(layerName)
{
    if (!DEBUG_require(FILE_exists(iniFile), "FILE_exists(filename)", "UI INI File (%s) not found\n", iniFile))
        return;
    const auto ini = std::make_unique<UI_INI>(iniFile);
    if (std::string_view(iniFile).find_first_of("/\\") != std::string_view::npos)
        FILE_stripFilename(iniFile, m_folder);
    m_start = ini->start;
    for (int32_t i = 0; i < ini->count; ++i)
        AddLayfile(ini->screens[i].layout, ini->screens[i].name);
}

UI::UI(HASHNAME layerName) : name(layerName) {}
UI::~UI() = default;

UI_LAYFILE* UI::AddLayfile(const char* layoutName, HASHNAME screenName)
{
    char path[FILE_MAX_FILENAME];
    std::snprintf(path, sizeof path, "%s\\%s.slf", m_folder, layoutName);
    return Add(path, layoutName, screenName.FindIn(KINDS, std::size(KINDS)), __func__);
}

UI_LAYFILE* UI::AddSlf(const char* file, int32_t kind)
{
    return Add(file, file, kind, __func__);
}

UI_LAYFILE* UI::Add(const char* file, const char* layoutName, int32_t kind, const char* caller)
{
    if (!DEBUG_require(FILE_exists(file), "FILE_exists(filename)", "Layout file (%s) not found\n", file))
        return nullptr;
    if (UI_LAYFILE* loaded = FindLayfile(layoutName)) {
        DEBUG_printf("%s(%d): UI::%s:WARNING: layout '%s' already exists\n", __FILE__, __LINE__, caller, layoutName);
        return loaded;
    }
    if (!DEBUG_require(m_count < MAX_LAYOUTS, "m_count < MAX_LAYOUTS", "UI:ERROR: Too many layfiles loaded\n"))
        return nullptr;
    UI_LAYFILE* layout = new UI_LAYFILE(file, layoutName, m_folder);
    m_layouts[m_count++].reset(layout);
    layout->kind = kind;
    layout->controller = UI_SCREEN_CONTROLLER::Create(*this, *layout, kind);
    return layout;
}

UI_LAYFILE* UI::FindLayfile(HASHNAME layoutName) const
{
    const auto end = m_layouts + m_count;
    const auto found = std::find_if(m_layouts, end, [=](const auto& layout) { return layout->name == layoutName; });
    return found == end ? nullptr : found->get();
}

// ---- What is shown --------------------------------------------------------------------------------------------------

UI_LAYFILE* UI::SetScreen(UI_LAYFILE* layout)
{
    if (layout == m_current)
        return nullptr;
    tell(m_current, UI_EVENT::Leave);
    m_current = layout;
    m_screen = layout ? static_cast<UI_SCREEN>(layout->name.FindIn(LAYOUTS, std::size(LAYOUTS))) : UI_SCREEN_NONE;
    tell(layout, UI_EVENT::Enter);
    return m_current;
}

void UI::GotoScreen(UI_SCREEN screen)
{
    SetScreen(screen == UI_SCREEN_NONE ? nullptr : FindLayfile(LAYOUTS[screen]));
}

void UI::GotoScreenByName(HASHNAME layoutName)
{
    SetScreen(FindLayfile(layoutName));
}

void UI::PushScreen(UI_SCREEN screen)
{
    if (!DEBUG_require(m_depth < MAX_DEPTH, "m_depth < MAX_DEPTH", "UI Screen stack is full\n"))
        return;
    UI_LAYFILE* layout = FindLayfile(LAYOUTS[screen]);
    if (!layout) {
        DEBUG_printf("UI: There is no screen %d, so the current one stays\n", screen);
        return;
    }
    m_below[m_depth++] = m_current;
    SetScreen(layout);
}

void UI::PopScreen()
{
    if (!DEBUG_require(m_depth > 0, "m_depth > 0", "UI Screen stack is empty\n"))
        return;
    SetScreen(m_below[--m_depth]);
}

void UI::ForgetScreensBelow()
{
    m_depth = 0;
}

void UI::Update(float seconds)
{
    if (!m_current)
        return;
    m_current->Tick(m_current->flags & UI_LAYFILE_PAUSED ? 0 : seconds);
    if (!m_current)  // its controller went away from it
        return;
    const bool wasFinished = m_current->flags & UI_LAYFILE_FINISHED;
    if (!(m_current->flags & UI_LAYFILE_FROZEN))
        m_current->UpdateObjects();
    if (wasFinished)
        SetScreen(nullptr);
}
