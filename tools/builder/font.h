/// Fonts with their glyph table. The source is one line: a font file of the system, and the height of a line on the
/// interface's screen, which is 480 high. "80 4" is for texts that are shown at a quarter of that (textscalex).
#pragma once
#include <filesystem>
#include <string>

bool BUILD_font(const std::filesystem::path& source, std::string& image);
bool BUILD_isInFonts(char16_t letter);  ///< They all have the same ones.
