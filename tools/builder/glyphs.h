/// The picture of a debug font: 10 x 10 cells with the characters from 33 on, white in a dark outline that keeps them
/// readable on any ground. The source names a font file of the system.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_glyphs(const std::filesystem::path& source, std::string& image);
