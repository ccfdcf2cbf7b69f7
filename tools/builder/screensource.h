/// What the text of a layout says, before it is checked and written.
#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

using SCREEN_KEYS = std::map<std::string, std::string>;

/// Every value that it has, with those of its style.
struct SCREEN_OBJECT {
    std::string name, style;
    SCREEN_KEYS keys;
    std::vector<SCREEN_KEYS> track;  ///< The keys that follow it, each as a whole, with "framenum".
    std::string place;               ///< File and line, for messages.

    std::string Get(const std::string& key) const;
    float GetNumber(const std::string& key) const;
};

/// Says what is wrong with a line.
bool BUILD_readScreen(const std::filesystem::path& source, std::vector<SCREEN_OBJECT>& objects);
/// Says what a player would see as a mistake.
bool BUILD_checkScreen(const std::filesystem::path& source, const std::vector<SCREEN_OBJECT>& objects);
