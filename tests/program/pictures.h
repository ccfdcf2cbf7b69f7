/// Pictures that the program took of itself, beside those that it should show.
#pragma once
#include <filesystem>

#include <gmock/gmock.h>

/// Passes when the colours differ by `tolerance` on average, which leaves room for the rounding of other drivers.
testing::AssertionResult showsSame(const std::filesystem::path& picture, const std::filesystem::path& reference,
                                   double tolerance = 1.5);
