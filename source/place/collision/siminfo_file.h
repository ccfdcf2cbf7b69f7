/// Reads the solver's options from a text file: 22 lines "key value" in a fixed order, with empty lines and comments
/// (";") between them. The game itself runs on options of its own.
#pragma once

struct SimInfo;

/// A key out of place leaves the options half read, with an assertion. The file must exist.
void SIMINFO_load(const char* file, SimInfo* options);
