/// Textures from PNG pictures, in the program's own format, with all their levels.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_texture(const std::filesystem::path& source, std::string& image);
