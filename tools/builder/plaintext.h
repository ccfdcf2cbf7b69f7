/// Texts that the program reads itself: ini files, and what films show. Sources are UTF-8, but the program knows a byte a
/// letter: "ä" becomes 0xE4.
#pragma once
#include <filesystem>
#include <string>

/// Says which letters are beyond U+00FF. Comments may hold them.
bool BUILD_plainText(const std::filesystem::path& source, std::string& image);

/// The same. What furniture.ini and armoury.ini name must be there.
bool BUILD_iniFile(const std::filesystem::path& source, std::string& image);
