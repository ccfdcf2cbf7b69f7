/// Furniture that follows an animation: lifts, cranes, what falls. Each piece is a bone, with its places in the level:
///
///     clip  150 frames loops
///     piece 0
///     0     11 13 0.1   0 0 20       ; at this frame it is there, turned by so many degrees about x, y and z
///     60    11 13 2.4   0 0 20
///
/// A level's ini file names the file, and which piece each bone moves ("[animate lift]").
#pragma once
#include <filesystem>
#include <string>

bool BUILD_pieceMotion(const std::filesystem::path& source, std::string& image);
