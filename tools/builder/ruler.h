/// How much room texts take in a font of the game, in units of the interface.
#pragma once
#include <filesystem>
#include <map>
#include <string>

class BUILD_RULER
{
public:
    explicit BUILD_RULER(const std::filesystem::path& font);  ///< Its source.

    struct SIZE {
        float width, height;
    };
    SIZE Measure(const std::u16string& text, float scale) const;  ///< Of the longest line, and of all.
    SIZE MeasureWrapped(const std::u16string& text, float scale, float width) const;  ///< In a box of that width.

private:
    float GetAdvance(char16_t character) const;

    float m_height = 0;
    std::map<char16_t, float> m_advances;
};
