/// Pictures that the program took of itself: compared with each other, or with those that it should show.
#pragma once
#include <filesystem>
#include <ostream>

#include <gmock/gmock.h>

/// Passes when the colours differ by `tolerance` on average, which leaves room for the rounding of other drivers.
testing::AssertionResult showsSame(const std::filesystem::path& picture, const std::filesystem::path& reference,
                                   double tolerance = 1.5);

struct PICTURE_AREA {
    int left, top, right, bottom;  ///< Pixels; the last two are not part of it.

    bool IsEmpty() const { return left >= right; }
    bool IsInside(const PICTURE_AREA& other) const
    {
        return left >= other.left && top >= other.top && right <= other.right && bottom <= other.bottom;
    }
};
inline std::ostream& operator<<(std::ostream& out, const PICTURE_AREA& area)
{
    return out << area.left << "-" << area.right << ", " << area.top << "-" << area.bottom;
}
/// Where two pictures of the same size differ. Also reads BMP files.
PICTURE_AREA findDifference(const std::filesystem::path& a, const std::filesystem::path& b);
