/// The player's own keys. He chooses them on a screen of the options, and "ui\redefine.bin" keeps them: pairs of a
/// row's name and an input. Texts show them in place of the characters U+E100 to U+E111.
#pragma once
#include <cstdint>
#include <span>

/// As it lies in the file.
struct KEY_PAIR {
    uint32_t row, code;
};

namespace FE_ControlRedefine {
bool Load();                 ///< Puts them in place of those of the control file. False: there are none.
void Restore();              ///< Those saved last, or else those of the control file.
bool Save();                 ///< Only those of keyboard and mouse. False: they hold until the program ends.
void RefreshKeyGlyphs();     ///< After other keys or other texts.
int32_t FindPressedInput();  ///< The code of what went down in this frame, or 0.
bool ApplyPairs(std::span<const KEY_PAIR> pairs);  ///< Up to a row 0. False: some make no sense, and change nothing.
}  // namespace FE_ControlRedefine
