/// Short movies of title cards. Each line of the source is a card: how many seconds it is shown, and its text. With each
/// card a tone begins, so that one can see and hear whether picture and sound keep step.
///
///     picture night.svg#two          ; behind this card and the next ones; of a drawing perhaps the part of that name
///     sound   ../audio/lamp1.wav     ; with this card
///     1.5 Seven lamps
///
/// Any other Bink, AVI or Matroska file plays as well, under the name of a movie. Its picture is stretched to 4:3.
#pragma once
#include <filesystem>
#include <string>

bool BUILD_movie(const std::filesystem::path& source, std::string& image);
