/// The program without hands: CORVATH_DRIVE names a text file that presses keys, moves the mouse and takes pictures.
/// Each line is a frame number and an event, or a comment that begins with "#":
///
///     120 key w down          a key by its SDL scancode name; also up, and tap for a press within one frame
///     130 mouse 320 240       cursor position; also "mouse left down", "mouse left up" and "mouse wheel 1"
///     140 pad a down          a game controller's button, also up and tap; "pad leftx 0.5" moves an axis
///     150 type undef show_fps text typed on the keyboard, a character a frame
///     155 window 800 600      its border is dragged
///     160 shot room.png       the picture as presented in this frame
///     170 close               the window's close box
///     180 measure             from here on the terminal shows, each minute, memory and how long the frames really take;
///                             another such line shows it at once
///     185 paced               from here on frames come as in play, 60 a second; what they rest is not measured
///     190 blind               from here on nothing is drawn, so that long runs are quick; the next one opens the eyes
///
/// Each frame then takes exactly 16,666 microseconds of the program's clocks, which stand still in between: wait with
/// Sleep or for an event, not by reading them. Message boxes answer themselves, so an empty file serves any run that
/// nobody watches.
#pragma once
#include <chrono>
#include <cstdint>

/// SYS_frameSync calls this before anything else, nested calls too: it counts the frame, steps the clocks and sends the
/// frame's events. Does nothing in normal play.
void DRIVE_frameSync();

/// For programs that play by themselves (tools/pilot): the function is called once a frame, and sends events
/// such as "key w down". Before the program starts; each frame takes the same time then, too.
void DRIVE_setPlayer(void (*play)());
void DRIVE_send(const char* event);

// ---- For the rest of the layer ----
bool DRIVE_isBlind();     ///< Draws can be left out.
bool DRIVE_isOn();        ///< Nobody watches.
bool DRIVE_isPaced();     ///< Frames have to wait for the real clock.
void DRIVE_rest(std::chrono::steady_clock::time_point end);  ///< For a frame's turn, or a level: not measured.
int64_t DRIVE_getTime();  ///< The stepped clock, in microseconds.

/// For pictures by script: the device asks before it shows a frame, and hands over its rows, top row first, four bytes
/// a pixel: red, green, blue and one that is not used.
bool DRIVE_wantsPicture();
void DRIVE_takePicture(const uint8_t* pixels, int width, int height);
