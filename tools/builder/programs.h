/// Shader programs from their texts.
#pragma once
#include <filesystem>
#include <string>

/// An archive of vertex programs. The text says which: see "data/global/vertex shaders skinning.vsh".
bool BUILD_vertexPrograms(const std::filesystem::path& source, std::string& image);
bool BUILD_program(const std::filesystem::path& source, std::string& image);
