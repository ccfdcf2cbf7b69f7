/// The files that the game is made from.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_readSource(const std::filesystem::path& file, std::string& content);
