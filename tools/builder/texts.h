/// Text databases from one text file for each language, english.texts:
///
///     [menus]                ; becomes menus_english.tdb
///     12 Loading             ; a number, which no other text of the language has, and the text up to the line's end
///     13 First line\nSecond  ; "\n" begins a new line
///
/// The file is UTF-8.
#pragma once
#include <filesystem>
#include <vector>

#include "tools/builder/archive.h"

bool BUILD_texts(const std::filesystem::path& source, std::vector<BUILD_FILE>& databases);
