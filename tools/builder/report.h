/// How the builder reports what is wrong with the sources of the game.
#pragma once
#include "base/debug/debug.h"

/// Prints a sentence for the person who wrote the source, and returns false, with which the writer of a file then ends.
bool BUILD_fail(const char* format, ...) PRINTF_LIKE(1, 2);

/// Prints what the person may not have meant. The file is made all the same.
void BUILD_advise(const char* format, ...) PRINTF_LIKE(1, 2);
