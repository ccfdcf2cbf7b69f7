/// The files that the game is made from.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_readSource(const std::filesystem::path& file, std::string& content);

/// As the program finds files: in any letter case, behind either slash. Empty: there is none.
std::filesystem::path BUILD_find(const std::filesystem::path& folder, std::string path);
/// A file of the game that the source belongs to, by its path below the game's folder. Empty: there is none.
std::filesystem::path BUILD_findInGame(const std::filesystem::path& source, const char* path);

/// Names mean the same in any letter case.
std::string BUILD_lower(std::string name);
