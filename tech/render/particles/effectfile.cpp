// Effect files: a command and KEYWORD:VALUE items on each line.
//
//     group name:dust
//     newsystem name:cloud count:64
//     addpop type:pointemitters count:2 lifespan:30 velocity:(0,0,0.05)
//     addpop type:updatepos_vel
#include <algorithm>
#include <cstring>

#include "base/containers/hashname.h"
#include "base/files/files.h"
#include "render/particles/operators.h"

namespace {

/// What the lines that follow are about; null until a line makes it.
struct READING {
    uint32_t fileHash;
    VQPE_GROUP* group;
    VQPE_SYSTEM* system;
    bool isLackTold;  ///< That there is no system.

    bool HasSystem(const INIFILE_LINE_DATA& items)
    {
        // The lack is reported once for the whole file, so a long list of operators without a
        // system gives a single message.
        if (!system && !isLackTold)
            items.Report("there is no system for this line, nor for those behind it");
        isLackTold |= !system;
        return system;
    }
};

/// NAME:, ENABLED: and POSITION: of new systems and copies.
void readSystem(const INIFILE_LINE_DATA& items, VQPE_SYSTEM* system)
{
    const char* name;
    if (VQPE_getString(items, "NAME:", &name))
        VQPE_systemSetName(system, name);
    bool isEnabled = false;
    // ENABLED: can only switch on; a value of off leaves the flag as it was.
    if (VQPE_getSwitch(items, "ENABLED:", &isEnabled) && isEnabled)
        system->flags |= VQPE_RUNNING;
    VEC3 position;
    if (VQPE_getVector3(items, "POSITION:", &position))
        MTX_setPosition(&system->link.local, position);
}

// ---- The commands. False: the line says nothing, which has been told ----

bool readGroup(const INIFILE_LINE_DATA& items, READING& reading)
{
    const char* name;
    // Without a NAME: the group before stays current, and ENABLED: then applies to that one. The
    // current system is not touched either: operator lines go on to it until the next newsystem.
    if (VQPE_getString(items, "NAME:", &name))
        reading.group = VQPE_groupNew(reading.fileHash, HASHNAME(name));
    bool isEnabled = false;
    if (reading.group && VQPE_getSwitch(items, "ENABLED:", &isEnabled) && isEnabled)
        VQPE_groupActivate(reading.group);
    return true;
}

bool readNewSystem(const INIFILE_LINE_DATA& items, READING& reading)
{
    // The old system is let go before anything can fail, so that operators behind a faulty line do
    // not end up in the system before it. The lack counts as told from here on, since the failure
    // of this line is the message.
    reading.system = nullptr;
    reading.isLackTold = true;
    if (!reading.group) {
        items.Report("a system needs a group before it");
        return false;
    }
    int32_t count = 0;
    // The count is read as a signed number and checked before the cast, which would turn -1 into
    // 4294967295 particles.
    if (!VQPE_getInt(items, "COUNT:", &count) || count < 1) {
        items.Report("a system needs a COUNT: of particles");
        return false;
    }
    VQPE_SYSTEM* system = VQPE_systemCreate(reading.group, static_cast<uint32_t>(count));
    if (!system)
        return false;
    reading.system = system;
    readSystem(items, system);
    VQPE_getFloat(items, "WARMUP:", &system->warmUp);
    bool isSet = false;
    if (VQPE_getSwitch(items, "MATRIX:", &isSet) && isSet)
        system->flags |= VQPE_MATRIX_GIVEN;
    isSet = false;
    if (VQPE_getSwitch(items, "SINGLESHOT:", &isSet) && isSet)
        system->flags |= VQPE_SINGLE_SHOT;
    return true;
}

bool readSelfDestruct(const INIFILE_LINE_DATA& items, READING& reading)
{
    if (!reading.HasSystem(items))
        return false;
    reading.system->flags |= VQPE_SELF_DESTRUCT;
    // Zero is set first, so a line without TIME: leaves no time, whatever the field held before.
    reading.system->startTime = 0;
    VQPE_getFloat(items, "TIME:", &reading.system->startTime);
    reading.system->timeLeft = reading.system->startTime;
    return true;
}

bool readDuplicate(const INIFILE_LINE_DATA& items, READING& reading)
{
    if (!reading.HasSystem(items))
        return false;
    // The copy becomes the current system, so the lines that follow change it and not its source.
    // If copying fails there is no current system, and they are refused.
    reading.system = VQPE_systemDuplicate(reading.system);
    if (reading.system)
        readSystem(items, reading.system);
    return reading.system;
}

bool VQPE_parseOperator(const INIFILE_LINE_DATA& items, READING& reading)
{
    const char* name;
    const VQPE_OPTYPE* type = VQPE_getString(items, "TYPE:", &name) ? VQPE_findOperator(name) : nullptr;
    if (!type)
        items.Report("there is no such TYPE:");
    // The type is tested first: an unknown one is reported alone, and the check for a system,
    // which might add its own message, is not reached.
    VQPE_OPERATOR* node = type && reading.HasSystem(items) ? VQPE_operatorAdd(reading.system, *type) : nullptr;
    if (!node)
        return false;
    node->Read(items);
    node->Attach(*reading.system);
    int32_t enabled;
    // Only the lowest bit counts, so 1 and 3 enable the operator and 0 and 2 disable it. Without
    // the keyword the operator keeps its own setting.
    if (VQPE_getInt(items, "ENABLED:", &enabled))
        node->isEnabled = enabled & 1;
    float compensation;
    if (VQPE_getFloat(items, "FRAMECOMP:", &compensation))
        node->isFrameCompensated = compensation != 0;
    return true;
}

constexpr struct COMMAND {
    // The table is in lower case while the text has been raised to capitals, so finding a command
    // relies on HASHNAME treating both alike.
    HASHNAME keyword;
    bool (*read)(const INIFILE_LINE_DATA& items, READING& reading);
} COMMANDS[] = {
    {"group",           readGroup},
    {"newsystem",       readNewSystem},
    {"selfdestruct",    readSelfDestruct},
    {"duplicatesystem", readDuplicate},
    {"addpop",          VQPE_parseOperator},
};

/// Letters in any case, and a comma separates as a colon does.
char simplify(char character)
{
    return character == ','                       ? ':'
           : character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A')
                                                  : character;
}

}  // namespace

VQPE_GROUP* VQPE_loadFile(const char* fileName)
{
    uint32_t size = 0;
    const MEM_PTR<char> text(static_cast<char*>(FILE_loadEx(fileName, MEM_TOPDOWN | FILEFLAG_IGNOREASSERTS, &size, 0)));
    char path[FILE_MAX_FILENAME];
    if (!text || !FILE_getFilename(fileName, path))
        return nullptr;
    const char* const end = text.get() + size;
    std::transform(text.get(), text.get() + size, text.get(), simplify);

    READING reading = {.fileHash = HASHNAME(path)};
    INIFILE_LINE_DATA items;
    for (const char* position = text.get(); position < end;) {
        // The place is set before the line is read, so that reports made while reading it already
        // know where it stands.
        items.SetPlace(fileName, {text.get(), position});
        position = items.Read(position, end);
        if (items.IsEmpty())
            continue;
        const auto command = std::ranges::find(COMMANDS, HASHNAME(items.GetKeyword()), &COMMAND::keyword);
        // A line that fails does not stop the loading; the next one is read with whatever group
        // and system are then current.
        if (command != std::end(COMMANDS))
            VQPE_endLine(items, command->read(items, reading));
        else if (items.GetCount() && std::strchr(items.GetArg(0), ':'))  // others are remarks
            items.ReportUnknown();
    }
    // With several groups in a file this is the last one; without any it is null.
    return reading.group;
}
