/*
 * Drives the program from a script, frame by frame. The script is read once while the program
 * loads; then each DRIVE_frameSync counts a frame and sends the steps that are due through a table
 * of actions, which push SDL events, work a virtual pad or change the driver's own state. The time
 * handed out comes from the same counter and not from a clock. A player function may be set as
 * well; it runs after the script's steps and can send events as text, which take the same path.
 */
#include "platform/drive/measure.h"
#include "platform/drive/script.h"
#include "platform/window/window.h"

#include <SDL.h>
#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <drive.h>
#include <fstream>
#include <png.h>
#include <sstream>

namespace {

// Exists only while the program is driven: a null s_driver means ordinary use.
struct DRIVER {
    std::vector<DRIVE_STEP> steps;
    // The first step not yet sent. It only moves forward, which is enough because the reader sorts
    // the steps by frame.
    size_t next = 0;
    void (*play)() = nullptr;
    SDL_Joystick* pad = nullptr;
    bool isBlind = false, isPaced = false;
    std::vector<std::string> pictures;  ///< To be taken of the next frame that is shown.
};

// Zero until the first sync. It is atomic so that DRIVE_getTime may be called on another thread
// than the one that counts.
std::atomic<uint32_t> s_frame;

DRIVER* openScript(const char* file)
{
    if (!file || !*file)
        return nullptr;
    std::ifstream script(file);
    std::string error = script ? "" : std::string(file) + ": cannot be read";
    // A file that could not be opened yields no lines, and the reader leaves the error alone
    // unless a line is wrong, so the message set above survives. Either error ends the process
    // with code 2 before any step is played.
    const auto driver = new DRIVER{.steps = DRIVE_readScript(script, file, error)};
    if (!error.empty()) {
        OutputDebugStringA((error + "\n").c_str());
        ExitProcess(2);
    }
    return driver;
}

// Opened while the layer is loaded, because the program changes its working folder first of all.
DRIVER* s_driver = openScript(std::getenv("CORVATH_DRIVE"));

// ---- Steps ----------------------------------------------------------------------------------------------------------

void pushKey(const DRIVE_STEP& step)
{
    const auto key = static_cast<SDL_Scancode>(step.code);
    SDL_Event event = {.type = step.value ? Uint32{SDL_KEYDOWN} : Uint32{SDL_KEYUP}};
    event.key.state = step.value ? SDL_PRESSED : SDL_RELEASED;
    event.key.keysym = {.scancode = key, .sym = SDL_GetKeyFromScancode(key)};
    SDL_PushEvent(&event);
}

void pushText(const DRIVE_STEP& step)
{
    SDL_Event event = {.type = SDL_TEXTINPUT};
    SDL_strlcpy(event.text.text, step.text.c_str(), sizeof event.text.text);
    SDL_PushEvent(&event);
}

void pushMouseMove(const DRIVE_STEP& step)
{
    // MOUSE::move scales xrel and yrel from the shown size back to the picture's. So both ends are
    // converted first and then subtracted; a distance in picture pixels would be scaled twice.
    POINT cursor;
    GetCursorPos(&cursor);
    const auto [fromX, fromY] = WINDOW_fromPicture(cursor.x, cursor.y);
    const auto [x, y] = WINDOW_fromPicture(step.code, step.value);
    SDL_Event event = {.type = SDL_MOUSEMOTION};
    event.motion.x = x;
    event.motion.y = y;
    event.motion.xrel = x - fromX;
    event.motion.yrel = y - fromY;
    SDL_PushEvent(&event);
}

void pushMouseButton(const DRIVE_STEP& step)
{
    SDL_Event event = {.type = step.value ? Uint32{SDL_MOUSEBUTTONDOWN} : Uint32{SDL_MOUSEBUTTONUP}};
    event.button.button = static_cast<Uint8>(step.code);
    event.button.state = step.value ? SDL_PRESSED : SDL_RELEASED;
    SDL_PushEvent(&event);
}

void pushMouseWheel(const DRIVE_STEP& step)
{
    SDL_Event event = {.type = SDL_MOUSEWHEEL};
    event.wheel.y = step.value;
    SDL_PushEvent(&event);
}

// The pad is there if the script has a pad step or a player was set by the first counted frame.
// The code is the controller's button number, used directly as the virtual joystick's.
void changePadButton(const DRIVE_STEP& step)
{
    SDL_JoystickSetVirtualButton(s_driver->pad, step.code, static_cast<Uint8>(step.value));
    SDL_JoystickUpdate();  // Now, or a press that ends in the same frame would not be seen.
}

void changePadAxis(const DRIVE_STEP& step)
{
    // Seen at SDL's next joystick update: of two places set before it, only the last counts.
    SDL_JoystickSetVirtualAxis(s_driver->pad, step.code, static_cast<Sint16>(step.value));
}

void orderPicture(const DRIVE_STEP& step)
{
    s_driver->pictures.push_back(step.text);
}

void pushClose(const DRIVE_STEP&)
{
    SDL_Event event = {.type = SDL_QUIT};
    SDL_PushEvent(&event);
}

void startMeasuring(const DRIVE_STEP&)
{
    DRIVE_startMeasuring();
}

// A second such step brings the picture back.
void changeSight(const DRIVE_STEP&)
{
    s_driver->isBlind = !s_driver->isBlind;
}

void keepPace(const DRIVE_STEP&)
{
    s_driver->isPaced = true;
}

void dragBorder(const DRIVE_STEP& step)
{
    // SDL sends RESIZED when the size is changed from outside, not for this call, so the event is
    // pushed by hand.
    SDL_SetWindowSize(WINDOW_getSdl(), step.code, step.value);
    SDL_Event event = {.type = SDL_WINDOWEVENT};
    event.window.event = SDL_WINDOWEVENT_RESIZED;
    event.window.data1 = step.code;
    event.window.data2 = step.value;
    SDL_PushEvent(&event);
}

/// In the order of DRIVE_STEP::Kind.
constexpr void (*ACTIONS[])(const DRIVE_STEP& step) = {
    pushKey,         pushText,      pushMouseMove, pushMouseButton, pushMouseWheel,
    changePadButton, changePadAxis, orderPicture,  pushClose,       startMeasuring, changeSight,
    dragBorder,      keepPace,
};

void send(const DRIVE_STEP& step)
{
    ACTIONS[static_cast<int>(step.kind)](step);
}

// ---- Pad and pictures -----------------------------------------------------------------------------------------------

/// A pad that the script uses, or somebody might who plays, is there from the first frame on, so that the program finds it.
void plugPadIn()
{
    using Kind = DRIVE_STEP::Kind;
    const auto usesPad = [](const DRIVE_STEP& step) {
        return step.kind == Kind::PadButton || step.kind == Kind::PadAxis;
    };
    // A player may send pad events later that nobody can foresee, so the pad is plugged in for it
    // in any case.
    if (!s_driver->play && std::ranges::none_of(s_driver->steps, usesPad))
        return;
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
    SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER);
    // No hats, since the directions are buttons to a controller.
    const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX,
                                                SDL_CONTROLLER_BUTTON_MAX, 0);
    s_driver->pad = SDL_JoystickOpen(index);
    // A virtual axis starts at 0, the middle, which PAD would take for a pressed trigger.
    for (const int trigger : {SDL_CONTROLLER_AXIS_TRIGGERLEFT, SDL_CONTROLLER_AXIS_TRIGGERRIGHT})
        SDL_JoystickSetVirtualAxis(s_driver->pad, trigger, SDL_JOYSTICK_AXIS_MIN);
}

void writePicture(const std::string& file, const std::vector<uint8_t>& pixels, int width, int height)
{
    png_image image = {.version = PNG_IMAGE_VERSION,
                       .width = static_cast<png_uint_32>(width),
                       .height = static_cast<png_uint_32>(height),
                       .format = PNG_FORMAT_RGB};
    // The zero stride means rows without gaps, three bytes a pixel. A failure is only reported,
    // and the run goes on.
    if (!png_image_write_to_file(&image, file.c_str(), 0, pixels.data(), 0, nullptr))
        OutputDebugStringA((file + ": " + image.message + "\n").c_str());
}

/// A frame that no device has shown is a black window.
void finishPictures()
{
    // Orders still open at the next sync were not met by the frame before it.
    if (!DRIVE_wantsPicture())
        return;
    const auto [width, height] = WINDOW_getPictureSize();
    DRIVE_takePicture(std::vector<uint8_t>(size_t{4} * width * height).data(), width, height);
}

}  // namespace

bool DRIVE_isOn()
{
    return s_driver != nullptr;
}

bool DRIVE_isBlind()
{
    return s_driver && s_driver->isBlind;
}

// Ordinary use is paced; a driven program is not until its script asks for it.
bool DRIVE_isPaced()
{
    return !s_driver || s_driver->isPaced;
}

// Stands still within a frame: 1,000,000,000 before the first and 1,000,999,960 in frame 60.
int64_t DRIVE_getTime()
{
    constexpr int64_t START = 1'000'000'000, FRAME = 16'666;
    return START + s_frame * FRAME;
}

void DRIVE_frameSync()
{
    if (!s_driver)
        return;
    // Before the count goes up, because these orders belong to the frame that ends here.
    finishPictures();
    const uint32_t frame = ++s_frame;
    // Before the steps, since those of frame 1 may already use the pad.
    if (frame == 1)
        plugPadIn();
    // Also before the steps, so that a step which starts the measuring has its first frame counted
    // at the next sync.
    DRIVE_measureFrame(frame);
    const auto& steps = s_driver->steps;
    for (; s_driver->next < steps.size() && steps[s_driver->next].frame <= frame; ++s_driver->next)
        send(steps[s_driver->next]);
    if (s_driver->play)
        s_driver->play();
}

// Without a script, frames are counted only from here on, so the next sync is frame 1 and plugs
// the pad in.
void DRIVE_setPlayer(void (*play)())
{
    if (!s_driver)
        s_driver = new DRIVER;
    s_driver->play = play;
}

// The text is a script line without its frame: "key A tap" is read as "1 key A tap". The steps go
// out at once and in order, whatever frames the reader gave them. Events for the pad, pictures,
// sight and pace need a driver.
void DRIVE_send(const char* event)
{
    std::istringstream line(std::string("1 ") + event);
    std::string error;
    for (const DRIVE_STEP& step : DRIVE_readScript(line, event, error))
        send(step);
    if (!error.empty())
        OutputDebugStringA((error + "\n").c_str());
}

// To be asked before DRIVE_takePicture, which relies on there being a driver.
bool DRIVE_wantsPicture()
{
    return s_driver && !s_driver->pictures.empty();
}

void DRIVE_takePicture(const uint8_t* pixels, int width, int height)
{
    // Of four bytes a pixel the first three are kept, and they must be red, green and blue in that
    // order, as the PNG is written so.
    std::vector<uint8_t> colours;
    for (const uint8_t* pixel = pixels; pixel != pixels + size_t{4} * width * height; pixel += 4)
        colours.insert(colours.end(), pixel, pixel + 3);
    for (const std::string& file : s_driver->pictures)
        writePicture(file, colours, width, height);
    // Otherwise finishPictures would write the same files again in black.
    s_driver->pictures.clear();
}
