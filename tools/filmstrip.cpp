// filmstrip SHEET.png PICTURE.png...
// Joins pictures of a driven run to a sheet, row by row, and writes the number of its frame into each: the digits at
// the end of its file's name. tools/film takes the pictures, too.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

#include "tools/builder/drawing.h"
#include "tools/builder/report.h"

namespace {

// Three bytes a pixel, row after row. The row is widened before it is multiplied, so that a large
// sheet does not overflow an int.
uint8_t* getPixel(DRAWING_PICTURE& picture, int x, int y)
{
    return &picture.rgb[(size_t(y) * picture.width + x) * 3];
}

/// Three dots wide and five high, a digit after the other; white on black.
void writeNumber(DRAWING_PICTURE& sheet, int left, int top, const std::string& digits)
{
    constexpr uint16_t DIGITS[] = {0x7b6f, 0x2c97, 0x73e7, 0x73cf, 0x5bc9, 0x79cf, 0x79ef, 0x7249, 0x7bef, 0x7bcf};
    constexpr int SCALE = 2;
    // Each digit is drawn with a black dot around it. The next begins four dots on and shares that
    // column, so three digits take 13 dots, or 26 pixels.
    for (size_t i = 0; i < digits.size(); ++i)
        for (int y = -1; y <= 5; ++y)
            for (int x = -1; x <= 3; ++x) {
                const bool isInside = x >= 0 && x < 3 && y >= 0 && y < 5;
                // Bit 14 is the dot at the top left, bit 12 the end of the first row and bit 0 the
                // bottom right.
                const bool isSet = isInside && DIGITS[digits[i] - '0'] >> (14 - y * 3 - x) & 1;
                for (int dot = 0; dot < SCALE * SCALE; ++dot) {
                    const int column = left + (static_cast<int>(i) * 4 + x + 1) * SCALE + dot % SCALE;
                    const int row = top + (y + 1) * SCALE + dot / SCALE;
                    // What would stick out of the sheet on the right or below is cut off.
                    if (column < sheet.width && row < sheet.height)
                        std::memset(getPixel(sheet, column, row), isSet ? 255 : 0, 3);
                }
            }
}

// "run_0120.png" gives "0120". A name without digits at its end gives an empty text, which sorts
// as 0 and draws nothing.
std::string getFrame(const std::string& file)
{
    const std::string name = std::filesystem::path(file).stem().string();
    const size_t last = name.find_last_not_of("0123456789");
    return last == std::string::npos ? name : name.substr(last + 1);
}

}  // namespace

int main(int count, char** words)
{
    // The minimum keeps the range valid when there are no words at all.
    std::vector<std::string> files(words + std::min(count, 2), words + count);
    if (files.empty()) {
        std::fprintf(stderr, "filmstrip SHEET.png PICTURE.png...\n");
        return 1;
    }
    // Sorted as numbers, 9 comes before 10; pictures with equal numbers keep the order in which
    // they were given.
    std::ranges::stable_sort(files, {}, [](const std::string& file) { return std::atoi(getFrame(file).c_str()); });

    DRAWING_PICTURE sheet, picture;
    // About as many columns as rows: 5 pictures make 3 columns and 2 rows.
    const int columns = static_cast<int>(std::ceil(std::sqrt(files.size())));
    const int rows = (static_cast<int>(files.size()) + columns - 1) / columns;
    for (int i = 0; const std::string& file : files) {
        if (!picture.Read(file))
            return 1;
        // The first picture sets the size of all cells; those left over at the end stay black.
        if (i == 0) {
            sheet = {picture.width * columns, picture.height * rows, {}};
            sheet.rgb.resize(size_t(sheet.width) * sheet.height * 3);
        }
        const int left = i % columns * picture.width, top = i / columns * picture.height;
        if (left + picture.width > sheet.width || top + picture.height > sheet.height) {
            BUILD_fail("%s has another size.", file.c_str());
            return 1;
        }
        // Goes row by row, because a row of the sheet is longer than one of the picture.
        for (int y = 0; y < picture.height; ++y)
            std::memcpy(getPixel(sheet, left, top + y), getPixel(picture, 0, y), size_t(picture.width) * 3);
        writeNumber(sheet, left, top, getFrame(file));
        ++i;
    }
    return sheet.Write(words[1]) ? 0 : 1;
}
