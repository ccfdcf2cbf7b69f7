/// What modules share that read their sections of "entities.ini". What a section says is a record of its module, such as
/// TRIGGER_LINES, which begins with the entity's name; `KEYS` are its lines. loading/levelfiles.cpp lists all.
#pragma once
#include "base/containers/hashname.h"
#include "base/debug/reading.h"
#include "base/ini/ini.h"
#include "base/maths/maths.h"

constexpr uint32_t ENTITY_TEXT_SIZE = 128;
using ENTITY_TEXT = char[ENTITY_TEXT_SIZE];

struct ENTITY_NAMES {
    static constexpr uint32_t MAXIMUM = 8;
    bool Add(const INIFILE_LINE_DATA& line);  ///< All its values. False: only those that fit.

    HASHNAME list[MAXIMUM];
    uint32_t count;
};
void ENTITY_readName(void* field, INIFILE_LINE_DATA* line);  ///< For rows of keys: a HASHNAME.
