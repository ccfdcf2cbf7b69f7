/// Which lines of the game's texts name things, and what kind of things. Most of these names the program takes without a
/// word, and the thing is missing.
#pragma once
#include <span>

#include "tools/builder/names.h"

struct BUILD_REFERENCE {
    const char* section;  ///< "*": of every section.
    const char* key;      ///< "": the section's own name. "cell*": every key that begins so.
    size_t first, last;   ///< Words that are names; the key is word 0.
    const char* kinds;
    size_t most = 0;  ///< So many names fit into all such lines of a section. 0: any number.
};
extern const std::span<const BUILD_REFERENCE> REFERENCES_MAIN, REFERENCES_ENTITIES, REFERENCES_VISIBLE, REFERENCES_TIMERS,
    REFERENCES_FURNITURE, REFERENCES_ARMOURY;

/// Says what is misspelt, and false then.
bool BUILD_checkReferences(const std::vector<BUILD_SECTION>& text, std::span<const BUILD_REFERENCE> references,
                           const BUILD_NAMES& names);
