/// Sound banks from WAV files and a text that says what to make of them:
///
///     [SHOT]                         ; the sound's name: scripts look for it in capitals
///     wave     shot1.wav shot2.wav   ; beside the text; one of them is picked each time
///     category 2
///     volume   -6                    ; decibels; 0 is the loudest
///     distance 2 40                  ; gives it a place: loudest up to the first, no softer from the second on
///     pitch    -60 60                ; varies by as many 1200ths
///     fade     0 500                 ; milliseconds, in and out
///     loop     yes
///
/// Only "wave" is needed.
#pragma once
#include <filesystem>
#include <string>

/// The images of NAME.wsb and NAME.wwb, from NAME.sounds.
bool BUILD_soundBank(const std::filesystem::path& source, std::string& sounds, std::string& waves);
