/// Shader programs from their texts.
#pragma once
#include <filesystem>
#include <string>

/// An archive of vertex programs. Most lines of the text are those of a program; the others are
///
///     program _S{1,2}_L0    the name of a program, and of one more for each other choice in braces
///     [S2 S3] add r0, r0, v1    only for programs that have one of these words between the lines of their names
///     let LIGHTS 13         from here on, LIGHTS stands for 13
///     include other.inc     the lines of another text in the same folder
bool BUILD_vertexPrograms(const std::filesystem::path& source, std::string& image);
bool BUILD_program(const std::filesystem::path& source, std::string& image);
