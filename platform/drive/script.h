/// The text of a drive script, taken apart. Its form: platform/include/drive.h.
#pragma once
#include <cstdint>
#include <istream>
#include <string>
#include <vector>

struct DRIVE_STEP {
    enum class Kind {
        Key, Text, MouseMove, MouseButton, MouseWheel, PadButton, PadAxis, Shot, Close, Measure, Blind, Window, Paced
    };

    uint32_t frame = 0;
    Kind kind = Kind::Close;
    int code = 0;      ///< Of a key, button or axis; x of a place.
    int value = 0;     ///< 1 pressed, 0 released; y of a place, an axis from -32768 to 32767, or steps of the wheel.
    std::string text;  ///< Typed, or a picture's file.
};

/// The steps in the order of their frames. A line that makes no sense ends the reading: `error` then names the file,
/// the line and what is wrong.
std::vector<DRIVE_STEP> DRIVE_readScript(std::istream& script, const std::string& file, std::string& error);
