/// Actions such as "forward" or "ACCEPT" in place of keys and buttons: "control.ini" says which inputs stand for each.
/// Life cycle: CONTROL_mainOpen; CONTROL_update once a frame, before anybody reads; CONTROL_mainClose. Main thread.
///
///     if (CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::RELOAD, CONTROL_PRESSED)) ...
#pragma once
#include <cstdint>

struct VQ_Texture;

constexpr int32_t CONTROL_RECORDS = 4;  ///< One a pad; the first also has keyboard and mouse.

/// The places of the bindings in a record. Key screens count them from FORWARD on.
enum class CONTROL_ACTION : int32_t {
    FREE_LOOK_CAM = 6,
    PAUSE = 8,
    SCREENSHOT = 22,
    // ---- Menus ----
    CURSOR_UP = 24, CURSOR_DOWN, CURSOR_LEFT, CURSOR_RIGHT, REMOVE, ACCEPT, CANCEL,
    // ---- The player ----
    FORWARD, BACKWARD, LEFT, RIGHT, LOOK_UP, LOOK_DOWN, LOOK_LEFT, LOOK_RIGHT, NEXT_WEAPON, PREVIOUS_WEAPON,
    DUAL_WEAPON, HOLSTER_WEAPON, WEAPON_1, WEAPON_2, WEAPON_3, INVINCIBLE, RELOAD, RETORT_KILL, MELEE, WALK, ACTION,
    ZOOM, COVER, BULLET_TIME, ATTACK, THROW_ITEM, THROW_CAM_LEFT, THROW_CAM_RIGHT, PICKUP, CROUCH,
    COUNT
};

enum class CONTROL_KIND : uint8_t { PAD, KEY, MOUSE };
enum class CONTROL_RULE : uint8_t { ANY, ALL, WITHOUT };  ///< WITHOUT: the first input while no other is active.

struct CONTROL_BINDING {
    static constexpr int32_t INPUTS = 16, NAME_SIZE = 20;
    int32_t count;
    int32_t codes[INPUTS];
    CONTROL_KIND kinds[INPUTS];
    CONTROL_RULE rule;
    char name[NAME_SIZE];  ///< For the player, in place of the inputs' own names. May be empty.
};

/// How the look controls answer to a stick: aimresponse.h.
struct CONTROL_RESPONSE {
    float breakpoints[4], slopes[5];
    float speed, time, acceleration, verticalScale;
};

/// What the devices of one player do in this frame, and what it means.
struct CONTROL_RECORD {
    CONTROL_RESPONSE response;
    float deadZone, saturation;
    int32_t invertsLeftStick, invertsLook;  ///< The second one also holds for the mouse.
    int32_t buttonCount;                    ///< Of the pad. 0 until the control file says anything of sticks.
    CONTROL_BINDING bindings[static_cast<int32_t>(CONTROL_ACTION::COUNT)];

    uint32_t padPressed, padHeld;      ///< PAD_BUTTON
    struct { float x, y; } sticks[2];  ///< Left, right; y upwards.
    // Keyboard and mouse belong to the first record.
    uint32_t typedCharacter;           ///< 0: none.
    uint32_t mousePressed, mouseHeld;  ///< Bit 0 the left button, 1 the right one, 2 the middle one.
    float mouseX, mouseY;              ///< Movement, y downwards.
    int32_t wheel;
};

void CONTROL_mainOpen(const char* file);
void CONTROL_mainClose();
void CONTROL_levelOpen();  ///< Textures that the HUD and the crosshair need.
void CONTROL_levelClose();
void CONTROL_update();

CONTROL_RECORD& CONTROL_getCurrent();  ///< The player's.
void CONTROL_setCurrent(int32_t index);
CONTROL_RECORD& CONTROL_getRecord(int32_t index);

enum CONTROL_MODE : int32_t { CONTROL_PRESSED = 1, CONTROL_HELD = 2 };  ///< Went down in this frame; is down.
/// 0: idle. A button gives 1, a stick or the mouse how far it is moved.
float CONTROL_readAction(const CONTROL_RECORD& record, CONTROL_ACTION action, CONTROL_MODE mode);
float CONTROL_readActionAny(CONTROL_ACTION action, CONTROL_MODE mode);  ///< On any pad, as menus read.
float CONTROL_readInput(const CONTROL_RECORD& record, int32_t code, CONTROL_KIND kind, CONTROL_MODE mode);
void CONTROL_clearPads();  ///< Nothing is pressed until the next frame.
void CONTROL_enablePad(int32_t index);
void CONTROL_disablePad(int32_t index);

bool CONTROL_isKeyboardPlay();          ///< From the start on. Or else the pad's bindings are in use.
bool CONTROL_isKeyDown();               ///< Any key.
void CONTROL_setMouseSensitivity(float sensitivity);  ///< 0 to 1.
float CONTROL_getMouseSensitivity();
void CONTROL_setInvertY(bool on);
bool CONTROL_getInvertY();
void CONTROL_toggleInvertY();

const char16_t* CONTROL_bindingToText(const CONTROL_BINDING& binding);  ///< Until the next call.

VQ_Texture* CONTROL_getCrosshairTexture();  ///< While a level is open.
void CONTROL_enableCursor(bool on);  ///< The menus' pointer.
void CONTROL_drawCursor();           ///< In a frame that shows it.
