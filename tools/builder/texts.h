/// Text databases from one text file for each language, english.texts:
///
///     [menus]                ; becomes menus_english.tdb
///     12 Loading             ; a number, which no other text of the language has, and the text up to the line's end
///     13 First line\nSecond  ; "\n" begins a new line
///     14 {E101} walk        ; a character by its number: the sign of a key
///
/// The file is UTF-8. What another language lacks, it says in English.
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "tools/builder/archive.h"

using BUILD_LANGUAGE = std::map<uint32_t, std::u16string>;  ///< All texts of a file, by their numbers.
bool BUILD_readTexts(const std::filesystem::path& source, BUILD_LANGUAGE& language);
bool BUILD_texts(const std::filesystem::path& source, std::vector<BUILD_FILE>& databases);
