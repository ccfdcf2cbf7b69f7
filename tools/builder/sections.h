/// Texts that the program reads itself, for checks: lines in sections, "[navnode w_01]".
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "base/maths/maths.h"

/// Words are in lower case.
struct BUILD_TEXT_LINE {
    std::string place;  ///< File and line, for messages.
    std::vector<std::string> words;

    std::string Get(size_t word) const;  ///< Empty behind the last one.
    float GetNumber(size_t word) const;
};
/// What it lacks is empty, or 0.
struct BUILD_SECTION {
    BUILD_TEXT_LINE head;
    std::vector<BUILD_TEXT_LINE> lines;

    bool Is(const char* kind) const { return head.words[0] == kind; }
    std::string GetName() const { return head.Get(1); }
    const BUILD_TEXT_LINE* Find(const std::string& key) const;  ///< The last one counts. Null: there is none.
    std::string Get(const std::string& key) const;
    float GetNumber(const std::string& key) const;
    VEC3 GetPoint(const std::string& key) const;
    bool IsOn(const std::string& key) const;  ///< "on", or another word for it.
};
std::vector<BUILD_SECTION> BUILD_readSections(const std::filesystem::path& file);
