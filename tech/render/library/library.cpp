/*
 * Starts and stops the render library, and keeps the frame counter and the clocks that its modules
 * read from `vq`. VQLIB_config stores the settings and registers the platform hooks. VQLIB_open
 * starts memory first and the device before the database, and VQLIB_close takes these down in the
 * opposite order. In between, each frame sync message counts a frame and reads the clocks, so code
 * that asks for the time within a frame gets the same answer until the next message.
 */
#include "render/library/library.h"

#include <span>

#include <mmsystem.h>

#include "base/debug/debug.h"
#include "base/debug/versions.h"
#include "base/maths/bits.h"
#include "base/messages/messages.h"
#include "base/startup/rendersystem.h"
#include "base/startup/startup.h"
#include "base/startup/videomode.h"
#include "render/bloom/bloom.h"
#include "render/cameras/cameras.h"
#include "render/database/database.h"
#include "render/debugdraw/plot.h"
#include "render/debugdraw/text.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/models.h"
#include "render/shaders/shaders.h"
#include "render/shadows/shadows.h"
#include "render/surfaces/surfaces.h"
#include "render/textures/textures.h"

// Constant-initialised, so it is ready before the constructor of any static object runs.
constinit VQ_STATE vq{};

namespace {

// The banner asks BLib for the version by this name, so the two strings must match.
const BLib s_version("VQLib", "2.1.3.2 - 23rd July 2004", 0x02010302, "Last OLK Release");

/// The device follows at the next frame.
intptr_t onVideoMode(void* argument)
{
    auto* mode = static_cast<VIDMODE*>(argument);
    // The fullscreen bit is derived as the opposite of the windowed bit, so the two cannot
    // disagree afterwards.
    setBits(mode->flags, VIDMODE_FULLSCREEN, !(mode->flags & VIDMODE_WINDOWED));
    return 1;
}

// The position in the table is the slot: the video mode is in slot 2, text in 3 and rectangles in
// 4. Slots without a handler stay null.
constexpr RENDSYS_HOOK VQ_RENDERER_HOOKS[RENDSYS_SLOTS] = {
    nullptr, nullptr, onVideoMode, VQ_CFG_debugText, VQ_CFG_debugRectangle, nullptr, nullptr,
};

void VQLIB_printBanner()
{
    constexpr char LINE[] = "***************************************************************************\n";
    DEBUG_printf("\n%s", LINE);
    DEBUG_printf("* Initialising VQ Libraries for %s : release version %s\n", "PC", BLib::GetVersion("VQLib"));
    DEBUG_printf("%s\n", LINE);
}

// The results of the checks are not used: a mismatch is reported, and this function itself does
// not stop the start.
void VQLIB_checkVideoMode()
{
    const auto isDepth = [](uint32_t bits) { return bits == 16 || bits == 32; };
    DEBUG_require(isDepth(VIDMODE_getFColorFormat()), "VIDMODE_getFColorFormat()==16 || VIDMODE_getFColorFormat()==32",
                  "[VQ] Front buffer color format can only be set to 16 or 32!");
    DEBUG_require(isDepth(VIDMODE_getBColorFormat()), "VIDMODE_getBColorFormat()==16 || VIDMODE_getBColorFormat()==32",
                  "[VQ] Back buffer color format can only be set to 16 or 32!");
    DEBUG_require(isDepth(VIDMODE_getBDepthFormat()), "VIDMODE_getBDepthFormat()==16 || VIDMODE_getBDepthFormat()==32",
                  "[VQ] Back buffer depth format can only be set to 16 or 32!");
    DEBUG_require(VIDMODE_getFWidth() == VIDMODE_getBWidth(), "VIDMODE_getFWidth()==VIDMODE_getBWidth()",
                  "[VQ] The front and back buffer widths have to match!\nREASON: The engine is currently using "
                  "front/back buffer flipping, so all details need to match.");
    DEBUG_require(VIDMODE_getFHeight() == VIDMODE_getBHeight(), "VIDMODE_getFHeight()==VIDMODE_getBHeight()",
                  "[VQ] The front and back buffer heights have to match!\nREASON: The engine is currently using "
                  "front/back buffer flipping, so all details need to match");
    DEBUG_require(VIDMODE_getFColorFormat() == VIDMODE_getBColorFormat(),
                  "VIDMODE_getFColorFormat()==VIDMODE_getBColorFormat()",
                  "[VQ] The front and back buffer color formats have to match!\nREASON: The engine is currently using "
                  "front/back buffer flipping, so all details need to match");
}

struct TYPE_SIZE {
    const char* name;
    size_t size, alignment;
};
// The name is given apart from the type because the two can differ, as with "MMTX" for MTX.
#define ROW(name, type) {name, sizeof(type), alignof(type)}
constexpr TYPE_SIZE EXTERNAL_TYPES[] = {ROW("MMTX", MTX), ROW("MQUAT", QUAT), ROW("MVEC3", VEC3), ROW("MVEC4", VEC4)};
constexpr TYPE_SIZE VQ_TYPES[] = {
    ROW("VQ_BaseResource", VQ_BaseResource),
    ROW("VQ_Camera", VQ_Camera),
    ROW("VQ_BaseLight", VQ_BaseLight),
    ROW("VQ_DirectionalLight", VQ_DirectionalLight),
    ROW("VQ_LIGHT", VQ_LIGHT),
    ROW("VQ_MATERIAL", VQ_MATERIAL),
    ROW("VQ_Texture", VQ_Texture),
    ROW("VQ_SURFACE", VQ_SURFACE),
    ROW("VQ_PBATCH", VQ_PBATCH),
    ROW("VQ_OBJECT", VQ_OBJECT),
    ROW("VQ_MODEL", VQ_MODEL),
    ROW("VQ_VQD_INFO", VQ_VQD_INFO),
    ROW("VQ_PShader", VQ_PShader),
    ROW("VQ_VSHADER", VQ_VSHADER),
};
#undef ROW

void VQLIB_printTypeSizes()
{
    // A span lets one printer take both tables, whose lengths differ.
    const auto print = [](std::span<const TYPE_SIZE> types) {
        for (const auto& [name, size, alignment] : types)
            DEBUG_printf("%4d / %2d : %s\n", static_cast<int>(size), static_cast<int>(alignment), name);
    };
    DEBUG_printf("Sizes/Alignments of External Types...\n");
    print(EXTERNAL_TYPES);
    DEBUG_printf("\nSizes/Alignments of VQ Types...\n");
    print(VQ_TYPES);
    DEBUG_printf("\n");
}

// Splits a time into whole seconds and the rest: 12345 ms gives 12 seconds and a fraction of
// 0.345. Taking the remainder before the conversion to float keeps the fraction precise however
// long the clock has run.
VQ_CLOCK makeClock(uint32_t milliseconds)
{
    return {milliseconds, milliseconds / 1000, static_cast<float>(milliseconds % 1000) * 0.001f};
}

// Asks for the finest timer period just for the reading. The count has 32 bits and wraps to zero
// after about 49.7 days, so compare times by unsigned subtraction.
uint32_t readSystemClock()
{
    TIMECAPS caps;
    timeGetDevCaps(&caps, sizeof caps);
    timeBeginPeriod(caps.wPeriodMin);
    const uint32_t milliseconds = timeGetTime();
    // Windows wants each timeBeginPeriod matched by a timeEndPeriod with the same value.
    timeEndPeriod(caps.wPeriodMin);
    return milliseconds;
}

// The three clocks are read together, so they belong to the same moment of the frame.
void readClocks()
{
    vq.clocks[VQ_TIMER_TYPE_RUNNING] = makeClock(SYS_getTime());
    vq.clocks[VQ_TIMER_TYPE_PAUSED] = makeClock(SYS_getTimeHeld());
    vq.clocks[VQ_TIMER_TYPE_CONSTANT] = makeClock(readSystemClock());
}

uint32_t VQLIB_onFrameSync(const MSG_HANDLE*)
{
    vq.frameCounter++;
    readClocks();
    return 0;
}

}  // namespace

const VQ_CLOCK& VQ_getClock(uint32_t timer)
{
    // Any index from VQ_TIMER_TYPES up gets the game clock, so a bad number in a file cannot read
    // past the array.
    return vq.clocks[timer < VQ_TIMER_TYPES ? timer : VQ_TIMER_TYPE_RUNNING];
}

bool VQLIB_config(const VQLIB_CONFIG* config)
{
    // The settings are copied, but `smallBlocks` is copied as a pointer: the block lists
    // themselves must outlive this call.
    vq.config = config ? *config : VQLIB_CONFIG{};
    return RENDSYS_register("Vellquen", VQ_RENDERER_HOOKS);
}

bool VQLIB_open()
{
    VQLIB_printBanner();
    VQLIB_checkVideoMode();
    if (!PLATFORM_openWindow())
        DEBUG_abortPrintf("VQLIB_open() Error creating PC Window!!!\n");
    VQ_MEM_open();
    VQLIB_printTypeSizes();
    // Nothing has been drawn yet, so VQLIB_close would have no frame to present.
    vq.framePresented = true;
    vqResources.init();
    VQ_TEXTURE_open();
    VQ_SHADER_open();
    if (!VQ_DEVICE_open())
        return false;
    VQ_DB_open();
    VQ_CAMERA_resetVisibilityIds();
    // When the pool has no record to give, the default camera stays null and opening goes on.
    if (auto* camera = vqResources.cameras.New<VQ_Camera>())
        vq.defaultCamera = VQ_CAMERA_init(camera, 1.0f, 0.0f, 0.0f, 1.0f, false);
    vq.frameCounter = 0;
    // The first sync message is still to come, and the clocks must hold real times until then.
    readClocks();
    MSG_addHandler(VQLIB_onFrameSync, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    // Needs the database, which was opened above.
    vq.whiteTexture = VQ_DB_getTexture("$(VQ)/white");
    VQ_SHADOWMAP_open();
    vq.opened = true;
    return true;
}

bool VQLIB_close()
{
    if (!vq.opened)
        return true;
    g_device.copyPass = false;
    // A frame that was drawn but not yet shown is presented while the device still exists.
    if (!vq.framePresented)
        VQ_RENDER_present();
    // From here on no sync message may touch the state that is being taken down.
    MSG_removeHandlerFn(VQLIB_onFrameSync, "SYSMSG_FRAMESYNC");
    VQ_FSBLOOM_close();
    VQ_SHADOWMAP_close();
    VQ_RENDER_releaseFrameBuffers();
    // The texture goes back while the database is still open, and the camera below while its pool
    // is.
    if (vq.whiteTexture)
        VQ_DB_deleteTexture(vq.whiteTexture);
    if (vq.defaultCamera) {
        VQ_CAMERA_destroy(vq.defaultCamera);
        vqResources.cameras.freeResource(vq.defaultCamera);
    }
    VQ_DB_close();
    VQ_SHADER_close();
    VQ_TEXTURE_close();
    vqResources.close();
    VQ_DEVICE_close();
    // Comes last of the modules, because the pool holds the memory of the others.
    VQ_MEM_close();
    // Everything but the settings returns to zero, so the library can be opened again without
    // another VQLIB_config.
    vq = {.config = vq.config};
    return true;
}
