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

int32_t findKind(HASHNAME name, HASHNAME UI_LAYOUT_KIND::*field)
{
    const auto kind = std::ranges::find(UI_LAYOUT_KINDS, name, field);
    return kind == std::end(UI_LAYOUT_KINDS) ? -1 : static_cast<int32_t>(kind - UI_LAYOUT_KINDS);
}

/// What an ini file of screens says.
class UI_INI : public INIFILE_READER
{
public:
    UI_INI(const char* file, bool areMenus) : m_areMenus(areMenus) { INIFILE(file).Process(*this); }
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override;

    struct UI_SCREEN_DESC {
        HASHNAME name;
        char layout[64];
    } screens[MAX_SCREENS] = {};
    int32_t count = 0;  ///< Of the screens that are wanted, whatever the file describes.
    HASHNAME start;
    std::vector<UI_WIDGET> widgets;

private:
    enum class SECTION { None, FrontEnd, Screen };

    void ReadCount(const INIFILE_LINE_DATA& line);
    void ReadWidget(const INIFILE_LINE_DATA& line);

    const bool m_areMenus;  ///< The screens of films have kinds of their own.
    SECTION m_section = SECTION::None;
    int32_t m_described = 0;
};

void UI_INI::OnSection(INIFILE_LINE_DATA* line)
{
    if (STRING_isSame(line->GetKeyword(), "frontend")) {
        m_section = SECTION::FrontEnd;
        return;
    }
    if (!STRING_isSame(line->GetKeyword(), "screen"))
        return line->ReportUnknown();  // its lines go on with the section before
    m_section = m_described < MAX_SCREENS ? SECTION::Screen : SECTION::None;
    if (m_section != SECTION::Screen)
        return line->Report("only 64 screens are read");
    const HASHNAME kind(line->GetArg(0));
    screens[m_described++].name = kind;
    if (count > 0 && m_described > count)
        line->Report("numlayfiles does not count this screen, so it is left out");
    if (m_areMenus && findKind(kind, &UI_LAYOUT_KIND::name) < 0)
        line->Report("there is no such kind of screen, so no key does anything there");
}

void UI_INI::ReadCount(const INIFILE_LINE_DATA& line)
{
    count = std::clamp(line.GetInt(0), 0, MAX_SCREENS);
    if (count != line.GetInt(0))
        line.Report("there can be 0 to 64 screens");
}

/// widget menu NAME KIND ...: only sliders are kept.
void UI_INI::ReadWidget(const INIFILE_LINE_DATA& line)
{
    constexpr HASHNAME UNKNOWN[] = {"back"_name, "accept"_name, "cancel"_name};
    constexpr uint32_t SLIDER_VALUES = 7;
    constexpr int MAX_WIDGETS = 32;
    const HASHNAME screen = screens[m_described - 1].name, kind(line.GetArg(2) ? line.GetArg(2) : "");
    if (!STRING_isSame(line.GetString(0), "menu"))
        return;
    if (kind.FindIn(UNKNOWN, std::size(UNKNOWN)) >= 0)
        DEBUG_printf("%s(%d): %s: WARNING : Unknown widget data type '%s'\n", __FILE__, __LINE__, "UI_WIDGET::Parse",
                     line.GetKeyword());
    if (kind != "slider"_name || !line.HasValues(SLIDER_VALUES))
        return;
    if (std::ranges::count(widgets, screen, &UI_WIDGET::screen) == MAX_WIDGETS)
        return line.Report("only 32 widgets of a screen are read");
    widgets.push_back({screen, HASHNAME(line.GetString(1)), {1, 0, line.GetFloat(3), line.GetFloat(4)},
                       {HASHNAME(line.GetString(5)), HASHNAME(line.GetString(6))}});
}

void UI_INI::OnLine(INIFILE_LINE_DATA* line)
{
    const char* word = line->GetKeyword();
    if (m_section == SECTION::None || !line->HasValues(1))
        return;
    if (m_section == SECTION::FrontEnd && STRING_isSame(word, "start"))
        start = HASHNAME(line->GetString(0));
    else if (m_section == SECTION::FrontEnd && STRING_isSame(word, "numlayfiles"))
        ReadCount(*line);
    else if (m_section == SECTION::Screen && STRING_isSame(word, "layfilename"))
        STRING_copyBounded(screens[m_described - 1].layout, line->GetString(0), sizeof screens->layout);
    else if (m_section == SECTION::Screen && STRING_isSame(word, "widget"))
        ReadWidget(*line);
    else
        line->ReportUnknown();
}

void tell(UI_LAYFILE* layout, UI_EVENT event)
{
    if (layout && layout->controller)
        layout->controller->HandleEvent(event);
}

}  // namespace

// ---- Layouts --------------------------------------------------------------------------------------------------------

void UI::ReadIni(const char* iniFile)
{
    if (!DEBUG_expect(FILE_exists(iniFile), "FILE_exists(filename)", "UI INI File (%s) not found\n", iniFile))
        return;
    const auto ini = std::make_unique<UI_INI>(iniFile, name == "feui"_name || name == "gameui"_name);
    if (std::string_view(iniFile).find_first_of("/\\") != std::string_view::npos)
        FILE_stripFilename(iniFile, m_folder);
    m_start = ini->start;
    m_widgets = std::move(ini->widgets);
    for (int32_t i = 0; i < ini->count; ++i)
        AddLayfile(ini->screens[i].layout, ini->screens[i].name);
    if (m_start && !FindLayfile(m_start))
        DEBUG_printf("%s: 'start' names none of its layouts, so none is shown at first\n", iniFile);
}

UI::UI(HASHNAME layerName) : name(layerName) {}
UI::~UI() = default;

UI_LAYFILE* UI::AddLayfile(const char* layoutName, HASHNAME screenName)
{
    char path[FILE_MAX_FILENAME];
    std::snprintf(path, sizeof path, "%s\\%s.slf", m_folder, layoutName);
    return Add(path, layoutName, findKind(screenName, &UI_LAYOUT_KIND::name), __func__);
}

UI_LAYFILE* UI::AddSlf(const char* file, int32_t kind)
{
    return Add(file, file, kind, __func__);
}

UI_LAYFILE* UI::Add(const char* file, const char* layoutName, int32_t kind, const char* caller)
{
    if (!DEBUG_expect(FILE_exists(file), "FILE_exists(filename)", "Layout file (%s) not found\n", file))
        return nullptr;
    if (UI_LAYFILE* loaded = FindLayfile(layoutName)) {
        DEBUG_printf("%s(%d): UI::%s:WARNING: layout '%s' already exists\n", __FILE__, __LINE__, caller, layoutName);
        return loaded;
    }
    if (!DEBUG_expect(m_count < MAX_LAYOUTS, "m_count < MAX_LAYOUTS", "UI:ERROR: Too many layfiles loaded\n"))
        return nullptr;
    UI_LAYFILE* layout = new UI_LAYFILE(file, layoutName, m_folder);
    m_layouts[m_count++].reset(layout);
    layout->Load(file);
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

static void leaveObjects(const UI_LAYFILE* layout)
{
    for (uint32_t i = 0; layout && i < layout->GetObjects().size(); ++i)
        layout->GetObjects()[i]->Leave();
}

UI_LAYFILE* UI::SetScreen(UI_LAYFILE* layout)
{
    if (layout == m_current)
        return nullptr;
    leaveObjects(m_current);
    tell(m_current, UI_EVENT_LEAVE);
    m_current = layout;
    m_screen = layout ? static_cast<UI_SCREEN_INDEX>(findKind(layout->name, &UI_LAYOUT_KIND::layout)) : UI_SCREEN_NONE;
    if (layout && !layout->controller)  // which would do so
        layout->Restart();
    tell(layout, UI_EVENT_ENTER);
    return m_current;
}

void UI::GotoScreen(UI_SCREEN_INDEX screen)
{
    if (screen == UI_SCREEN_NONE) {
        SetScreen(nullptr);
        return;
    }
    UI_LAYFILE* layout = FindLayfile(UI_LAYOUT_KINDS[screen].layout);
    DEBUG_expect(layout, "layout", "UI: No layout is called '%s', so nothing is shown\n", UI_LAYOUT_KINDS[screen].file);
    SetScreen(layout);
}

void UI::GotoScreenByName(HASHNAME layoutName)
{
    SetScreen(FindLayfile(layoutName));
}

void UI::PushScreen(UI_SCREEN_INDEX screen)
{
    if (!FindLayfile(UI_LAYOUT_KINDS[screen].layout))
        DEBUG_printf("UI: No layout is called '%s'\n", UI_LAYOUT_KINDS[screen].file);
    PushScreenByName(UI_LAYOUT_KINDS[screen].layout);
}

void UI::PushScreenByName(HASHNAME layoutName)
{
    UI_LAYFILE* layout = FindLayfile(layoutName);
    if (!layout)
        DEBUG_printf("UI: There is no such screen, so the current one stays\n");
    else if (PushCurrent())
        SetScreen(layout);
}

bool UI::PushValue(UI_LAYFILE* layout)
{
    if (!DEBUG_require(m_depth < MAX_DEPTH, "m_depth < MAX_DEPTH", "UI Screen stack is full\n"))
        return false;
    m_below[m_depth++] = layout;
    return true;
}

UI_LAYFILE* UI::PopScreen()
{
    if (DEBUG_require(m_depth > 0, "m_depth > 0", "UI Screen stack is empty\n"))
        SetScreen(m_below[--m_depth]);
    return m_current;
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
    UI_LAYFILE* const shown = m_current;
    const bool wasFinished = shown->flags & UI_LAYFILE_FINISHED;
    if (!(shown->flags & UI_LAYFILE_FROZEN))
        shown->UpdateObjects();
    if (m_current != shown)  // a command of its own took it away, and its objects may have opened something since
        leaveObjects(shown);
    else if (wasFinished)
        SetScreen(nullptr);
}
