/// Textures from pictures, PNG or SVG, in the program's own format, with all their levels.
#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

class ByteWriter;

struct BUILD_PICTURE {
    uint32_t width, height;
    std::vector<uint8_t> pixels;  ///< Blue, green, red and alpha.
};
bool BUILD_readPicture(const std::filesystem::path& source, BUILD_PICTURE& picture);
void BUILD_writeLevels(BUILD_PICTURE picture, ByteWriter& out);  ///< As they lie in textures and fonts.

bool BUILD_texture(const std::filesystem::path& source, std::string& image);
bool BUILD_icon(const std::filesystem::path& source, std::string& image);  ///< The window's, of an SVG file.
