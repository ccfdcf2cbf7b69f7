#include "interface/pip.h"

#include <utility>

#include "base/debug/reading.h"
#include "base/input/keyboard.h"
#include "base/maths/bits.h"
#include "cameras/camera.h"
#include "cameras/viewport.h"
#include "console/console.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "display/drawing.h"
#include "interface/layout.h"
#include "interface/screens.h"
#include "interface/track.h"
#include "session/state.h"

namespace {

struct PIP_STATE {
    UI* pictures;  ///< Null: none was loaded since the last level.
    UIManager::PIP_FINISHED finished;
    uintptr_t argument;
    bool showsDebug, isStepped;  ///< Set on the console.
};
constinit PIP_STATE s_pip{};

}  // namespace

// ---- The window -----------------------------------------------------------------------------------------------------

namespace {

CAMERA* findCamera(HASHNAME name)
{
    ENTITY_MANAGER* cameras = ENTITY_MANAGER::FindManager("CAMERA"_name);
    return cameras ? static_cast<CAMERA*>(cameras->FindEntityByHash(name)) : nullptr;
}

/// White, which layouts have where they say nothing, means none.
UI_COLOUR getCover(const UI_COLOUR& colour)
{
    constexpr D3DCOLOR OPAQUE_WHITE = 0xFFFFFFFF;
    return VQ_packColour(colour.r, colour.g, colour.b, colour.a) == OPAQUE_WHITE ? UI_COLOUR{} : colour;
}

/// The render library cannot squash a picture.
uint32_t getViewportType(uint32_t mode)
{
    if (mode == VQ_VIEWPORT_TYPE_SQUASH)
        DEBUG_printf("UI_PIP: a window cannot be squashed, so it shows the whole picture\n");
    return mode == VQ_VIEWPORT_TYPE_SURFACE ? mode : VQ_VIEWPORT_TYPE_FULL;
}

}  // namespace

UI_PIP::UI_PIP(UI_LAYFILE& layout, const UI_DESCRIPTION& description)
    : UI_OBJECT(layout, description),
      m_firstCamera(description.camera),
      m_camera(m_firstCamera),
      m_wanted(m_firstCamera),
      m_viewportMode(getViewportType(description.viewportMode))
{
    zoom = 0;
    colour = getCover(colour);
}

bool UI_PIP::AddKey(const UI_DESCRIPTION& description)
{
    UI_DESCRIPTION key = description;
    key.pose.colour = getCover(key.pose.colour);
    return UI_OBJECT::AddKey(key);
}

UI_PIP::~UI_PIP()
{
    CloseViewport();
}

void UI_PIP::Rewind()
{
    UI_OBJECT::Rewind();
    m_camera = m_wanted = m_firstCamera;
    m_isBroken = false;
}

void UI_PIP::Update(int32_t index)
{
    const size_t next = m_track ? m_track->GetNext() : 0;
    UI_OBJECT::Update(index);
    if (s_pip.showsDebug)
        DBG_printAt(0, static_cast<float>(12 * index + 14), "ID:%d hi:%d tw:%d c:%08x fov:%f", index + 1, !IsShown(),
                    (flags & UI_TWEENS) != 0, GetColour(), zoom);
    if (s_pip.isStepped && m_track && m_track->GetNext() != next)
        m_layout.flags |= UI_LAYFILE_PAUSED;
    if (m_layout.flags & UI_LAYFILE_FINISHED) {
        CloseViewport();
        Show(false);
    } else if (m_viewport || (!m_isBroken && OpenViewport())) {
        FollowCamera();
        PlaceViewport();
    } else {
        m_isBroken = true;
        Show(false);
    }
}

/// The player's camera brings the viewport that it has. No other may be seen there just now; a cut scene that is over has
/// left its own to the cameras that it used.
bool UI_PIP::OpenViewport()
{
    const DEBUG_READING reading({m_layout.GetPath()});
    CAMERA* camera = findCamera(m_camera);
    if (!DEBUG_expect(camera, "camera", "Failed to find camera"))
        return false;
    VIEWPORT* const viewport = camera->GetViewport();
    const bool isPlayers = camera == CAMERAS::GetPlayerCamera();
    if (!DEBUG_expect(isPlayers || !viewport || viewport->GetCamera() != camera, "viewport == player1",
                      "Camera already has a viewport attached, this should only ever happen with 'player1' camera.\n"))
        return false;
    m_viewport = isPlayers ? viewport : nullptr;
    if (!m_viewport) {
        m_ownViewport = std::make_unique<VIEWPORT>("pipVP"_name, VIEWPORT_AREA{}, m_viewportMode);
        m_viewport = m_ownViewport.get();
        m_viewport->SuspendCamera();
        m_viewport->SetCamera(camera);
        camera->Rewind();
    }
    if (!m_track)
        Show(true);  // its end has hidden it
    else if (m_track->GetNext() == 1)  // until its first key comes
        Show(!(m_track->GetLastReached().flags & UI_HIDES));
    return true;
}

/// The player's is the whole screen again. A cut scene that has begun meanwhile keeps its view.
void UI_PIP::CloseViewport()
{
    if (m_viewport && !m_ownViewport) {
        VQ_CAMERA_setFovX(m_viewport->GetRenderCamera(), CAMERA_getFovRadians());
        if (const CAMERA* const shown = m_viewport->GetCamera(); !shown || shown->GetNameHash() == m_camera)
            m_viewport->SetCamera(CAMERAS::GetPlayerCamera());
        m_viewport->SetRect({});
        m_viewport->SetRenderFlags(VQ_VIEWPORT_TYPE_FULL);
        m_viewport->Enable();
    }
    m_ownViewport.reset();
    m_viewport = nullptr;
}

/// Keys may name another one, but not that of the whole screen, which would be left without one.
void UI_PIP::FollowCamera()
{
    const HASHNAME wanted = m_track ? m_track->GetLastReached().camera : HASHNAME();
    if (!wanted || wanted == m_wanted)
        return;
    m_wanted = wanted;
    const DEBUG_READING reading({m_layout.GetPath()});
    const int key = static_cast<int>(m_track->GetNext()) - 1;
    CAMERA* const camera = findCamera(wanted);
    const VIEWPORT* const screen = VIEWPORT_find("player1"_name);
    if (!DEBUG_expect(camera, "camera", "KEYFRAME(%d): Can't find PIP camera", key) ||
        !DEBUG_expect(m_viewport == screen || screen->GetCamera() != camera, "viewport",
                      "KEYFRAME(%d): The whole screen shows this PIP camera", key))
        return;
    m_camera = wanted;
    m_viewport->SetCamera(camera);
}

void UI_PIP::PlaceViewport()
{
    constexpr float SMALLEST_ZOOM = 1.1920929e-7f;
    CAMERA* const camera = m_viewport->GetCamera();
    if (!camera)
        return;
    if (const VIEWPORT* const other = camera->GetViewport(); other != m_viewport) {
        if (other && other->GetCamera() == camera)  // a cut scene has taken it over,
            return;
        m_viewport->SetCamera(camera);  // and cut to another one
    }
    if (zoom > SMALLEST_ZOOM)
        VQ_CAMERA_setFovX(m_viewport->GetRenderCamera(), zoom * CAMERA_getFovRadians());
    const VQ_RECTANGLE area = UI_toWindow({x, y, x + static_cast<float>(width), y + static_cast<float>(height)});
    m_viewport->SetRect({area.left, area.top, area.right - area.left, area.bottom - area.top});
    camera->SetActive(true);
    m_viewport->Enable();
    camera->Update(0);
    if (IsShown())
        return;
    m_viewport->Disable();
    camera->SetActive(false);
}

void UI_PIP::Draw()
{
    const D3DCOLOR packed = GetColour();
    if (packed != 0)
        UI_drawRectangle({x, y, x + static_cast<float>(width), y + static_cast<float>(height)}, packed,
                         UI_PRIORITY - 1);
}

// ---- Its screen -----------------------------------------------------------------------------------------------------

void UI_PIP_SCREEN::HandleEvent(UI_EVENT event)
{
    UI_SCREEN_CONTROLLER::HandleEvent(event);
    if (event == UI_EVENT_ENTER)
        return;
    // It may stop the picture once more, so it must not be found again.
    if (const UIManager::PIP_FINISHED finished = std::exchange(s_pip.finished, nullptr))
        finished(s_pip.argument);
    MAIN_setPauseLocked(false);
}

void UI_PIP_SCREEN::Update(float)
{
    const bool isPaused = m_layout.flags & UI_LAYFILE_PAUSED;
    if (s_pip.showsDebug)
        DBG_printAt(0, 0, "%s:%s[%d]", m_layout.GetPath(), isPaused ? "paused" : "running",
                    static_cast<int>(m_layout.GetFrames()));
    if (s_pip.isStepped && isPaused && KEYBOARD_isKeyDown(KEY_PAD_PLUS))
        m_layout.flags &= ~UI_LAYFILE_PAUSED;
}

// ---- All of them ----------------------------------------------------------------------------------------------------

namespace {

void runCommand(INIFILE_LINE_DATA* line)
{
    const HASHNAME word(line->GetKeyword());
    if (GAMECONSOLE_isUsageWanted(line)) {
        CONSOLE_printf(" pip debug = [bool] Displays information about the active pip.\n");
        CONSOLE_printf(" pip step = [bool]  Single step keyframes, continue by pressing the '+' key.\n");
        CONSOLE_printf("Useage:\n");
    } else if (word != "debug"_name && word != "step"_name) {
        line->ReportUnknown();
    } else if (line->HasValues(1)) {
        (word == "debug"_name ? s_pip.showsDebug : s_pip.isStepped) = line->GetBool(0);
    }
}

}  // namespace

void UI_PIP_forget(const UI* ui)
{
    if (ui == s_pip.pictures)
        s_pip.pictures = nullptr;
}

UI* UIManager::GetPIPScreen()
{
    if (!s_pip.pictures) {
        GAMECONSOLE_addCommand("pip", runCommand);
        s_pip.pictures = AddUI(new UI("PIPS"_name));
    }
    return s_pip.pictures;
}

HASHNAME UIManager::LoadPIP(const char* layoutFile)
{
    const UI_LAYFILE* layout = GetPIPScreen()->AddSlf(layoutFile, UI_SCREEN_PIP);
    return layout ? layout->name : HASHNAME();
}

UI_LAYFILE* UIManager::PlayPIP(HASHNAME name, UIManager::PIP_FINISHED finished, uintptr_t argument)
{
    UI_LAYFILE* layout = GetPIPScreen()->FindLayfile(name);
    if (!layout) {
        DEBUG_printf("%s(%d): UIManager::PlayPIP: WARNING: There is no such PIP\n", __FILE__, __LINE__);
        return nullptr;
    }
    if (IsPIPActive()) {
        DEBUG_printf("%s(%d): UIManager::PlayPIP: WARNING: Failed to start PIP because one is already active\n",
                     __FILE__, __LINE__);
        return nullptr;
    }
    s_pip.finished = finished;
    s_pip.argument = argument;
    MAIN_setPauseLocked(true);
    return s_pip.pictures->SetScreen(layout);
}

void UIManager::PausePIP(bool on)
{
    if (!IsPIPActive())
        return;
    uint32_t& flags = s_pip.pictures->GetLayfile()->flags;
    setBits(flags, UI_LAYFILE_PAUSED, on);
}

void UIManager::StopPIP()
{
    if (IsPIPActive())
        s_pip.pictures->SetScreen(nullptr);
}

void UIManager::ClosePIPScreen()
{
    StopPIP();
    DestroyUI(s_pip.pictures);
}

bool UIManager::IsPIPActive()
{
    return s_pip.pictures && s_pip.pictures->GetLayfile();
}
