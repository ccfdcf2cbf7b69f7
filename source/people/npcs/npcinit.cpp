#include "npcs/npcinit.h"

#include "animation/characters.h"
#include "animation/database.h"
#include "base/debug/reading.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "developer/editor.h"
#include "levels/entitylines.h"
#include "levels/level.h"
#include "navigation/node.h"
#include "npcs/npc.h"
#include "weapons/thrownweapons.h"

namespace {

constexpr int32_t NPC_INIT_NUM_NPCS = 175;

// ---- Lines that hold more than values -------------------------------------------------------------------------------

/// "none": his hand is empty.
void readHeld(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1) && !STRING_isSame(line->GetArg(0), "none"))
        ENTITY_readName(field, line);
}

void readAffiliation(void* field, INIFILE_LINE_DATA* line)
{
    const char* const word = line->GetArg(0);
    if (word && !STRING_isSame(word, "-1"))
        *static_cast<int32_t*>(field) = AI::ReadAffiliation(*line);
    line->ReportBeyond(1);
}

/// COUNT [grenade | molotov | pipebomb]
void readGrenades(void* record, INIFILE_LINE_DATA* line)
{
    auto& npc = *static_cast<NPC_INIT_RECORD*>(record);
    npc.grenades = line->HasValues(1) ? line->GetInt(0) : 0;
    npc.grenadeKind = THROWNWEAPONS_findKind(line->GetArg(1));
    line->ReportBeyond(2);
}

void readClip(void* field, INIFILE_LINE_DATA* line)
{
    const int32_t clip = *static_cast<int32_t*>(field) = ANIM_DB_findIndex(line->GetArg(0));
    if (clip < 0)
        line->Report("there is no such clip");
    line->ReportBeyond(1);
}

/// STATE [words]
void readState(void* record, INIFILE_LINE_DATA* line)
{
    auto& npc = *static_cast<NPC_INIT_RECORD*>(record);
    if (!line->HasValues(1))
        return;
    npc.state = AI_STATE::GetStateId(line->GetArg(0));
    if (npc.state == AI_STATE_ID::NONE)
        return line->Report("there is no such state");
    line->Shift(2);
    npc.stateConfig = AI_FILE::PoolConfig(AI_STATE::CreateConfig(npc.state, line));
}

void readPlatform(void* field, INIFILE_LINE_DATA* line)
{
    const char* const word = line->GetArg(0);
    *static_cast<bool*>(field) = word && !STRING_isSame(word, "all") && !STRING_isSame(word, "pc");
}

constexpr INIFILE_ENUM CRITTERS[] = {
    {"dog", static_cast<int32_t>(CRITTER::DOG)}, {"alligator", static_cast<int32_t>(CRITTER::ALLIGATOR)}, {}};
constexpr INIFILE_ENUM HEADS[] = {
    {"never", NPC::DEATH_WAY::NEVER}, {"no_helmet", NPC::DEATH_WAY::WITHOUT_HELMET}, {"always", 0}, {}};

#define FIELD(name) offsetof(NPC_INIT_RECORD, name)
#define PERSON(name) offsetof(NPC_INIT_RECORD, person.name)
constexpr INIFILE_KEYWORD KEYS[] = {
    {"group",               INI_TYPE::Function, ENTITY_readName,  FIELD(group)},
    {"speech",              INI_TYPE::Function, ENTITY_readName,  PERSON(speechGroup)},
    {"model",               INI_TYPE::Function, ENTITY_readName,  PERSON(model)},
    {"navnodes",            INI_TYPE::Function, ENTITY_readName,  PERSON(navNodes)},
    {"weapon",              INI_TYPE::Function, readHeld,         FIELD(weapon)},
    {"item",                INI_TYPE::Function, readHeld,         FIELD(item)},
    {"pos",                 INI_TYPE::Float,    3,                FIELD(position)},
    {"rot",                 INI_TYPE::Float,    1,                FIELD(heading)},
    {"state",               INI_TYPE::Function, readState,        0},
    {"settings",            INI_TYPE::Text,     ENTITY_TEXT_SIZE, FIELD(settings)},
    {"logic",               INI_TYPE::Text,     ENTITY_TEXT_SIZE, FIELD(logic)},
    {"logic_ovr",           INI_TYPE::Text,     ENTITY_TEXT_SIZE, FIELD(logicOverride)},
    {"visible",             INI_TYPE::Bool,     1,                FIELD(isVisible)},
    {"grenades",            INI_TYPE::Function, readGrenades,     0},
    {"ammo",                INI_TYPE::Int,      1,                PERSON(droppedRounds)},
    {"always_on",           INI_TYPE::Bool,     1,                PERSON(isAlwaysOn)},
    {"halt_speech_com",     INI_TYPE::Bool,     1,                PERSON(isMuted)},
    {"look_at_dace",        INI_TYPE::Bool,     1,                FIELD(looksAtPlayer)},
    {"take_damage",         INI_TYPE::Bool,     1,                PERSON(takesDamage)},
    {"crouched",            INI_TYPE::Bool,     1,                PERSON(isCrouched)},
    {"health",              INI_TYPE::Float,    1,                PERSON(traits.health)},
    {"affiliation",         INI_TYPE::Function, readAffiliation,  PERSON(traits.affiliation)},
    {"reaction_time",       INI_TYPE::Float,    1,                PERSON(reactionTime)},
    {"sight",               INI_TYPE::Float,    2,                PERSON(traits.sightDistance)},
    {"hearing",             INI_TYPE::Float,    1,                PERSON(traits.hearing)},
    {"secs_per_bullet",     INI_TYPE::Float,    1,                PERSON(traits.secsPerBullet)},
    {"bullets_per_burst",   INI_TYPE::Float,    1,                PERSON(traits.bulletsPerBurst)},
    {"secs_between_bursts", INI_TYPE::Float,    1,                PERSON(traits.secsBetweenBursts)},
    {"always_cribs",        INI_TYPE::Bool,     1,                PERSON(death.alwaysFallsLimp)},
    {"doubletap",           INI_TYPE::Bool,     1,                PERSON(death.speaksOnce)},
    {"deathanim",           INI_TYPE::Function, readClip,         PERSON(death.clip)},
    {"deathcribsdir",       INI_TYPE::Float,    3,                PERSON(death.push)},
    {"deathcribsstrength",  INI_TYPE::Float,    1,                PERSON(death.strength)},
    {"critter",             INI_TYPE::Enum,     CRITTERS,         PERSON(critter)},
    {"floater",             INI_TYPE::Bool,     1,                PERSON(isFloater)},
    {"stand_on_furn",       INI_TYPE::Bool,     1,                PERSON(standsOnFurniture)},
    {"cannot_fall",         INI_TYPE::Bool,     1,                PERSON(cannotFall)},
    {"prefer_run",          INI_TYPE::Bool,     1,                PERSON(prefersRunning)},
    {"investigator",        INI_TYPE::Bool,     1,                PERSON(isInvestigator)},
    {"female",              INI_TYPE::Bool,     1,                PERSON(isFemale)},
    {"shadow",              INI_TYPE::Bool,     1,                PERSON(castsShadow)},
    {"memory_timeout",      INI_TYPE::Float,    1,                PERSON(memoryTimeout)},
    {"helmet_separation",   INI_TYPE::Float,    1,                PERSON(helmetSeparation)},
    {"accuracy",            INI_TYPE::Float,    1,                PERSON(accuracy)},
    {"headshot",            INI_TYPE::Enum,     HEADS,            PERSON(death.head)},
    {"force_see_enemy",     INI_TYPE::Bool,     1,                PERSON(seesEnemyAlways)},
    {"platform",            INI_TYPE::Function, readPlatform,     FIELD(isForOtherPlatform)},
    {},
};
#undef FIELD
#undef PERSON

// ---- Sections -------------------------------------------------------------------------------------------------------

/// What the section does not say comes from the AI file. Both values of the sight go together.
void completeTraits(AI_FILE_INIT& its, const AI_FILE_INIT& file)
{
    const auto complete = [](auto& value, auto fromFile) { value = value < 0 ? fromFile : value; };
    if (its.sightDistance < 0)
        its.sightAngle = file.sightAngle;
    complete(its.sightDistance, file.sightDistance);
    complete(its.health, file.health);
    complete(its.affiliation, file.affiliation);
    complete(its.hearing, file.hearing);
    complete(its.secsPerBullet, file.secsPerBullet);
    complete(its.bulletsPerBurst, file.bulletsPerBurst);
    complete(its.secsBetweenBursts, file.secsBetweenBursts);
}

struct NPC_READER : INIFILE_READER {
    explicit NPC_READER(int32_t itsMaximum) : maximum(itsMaximum) {}
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        CreatePending();
        isOpen = STRING_isSame(line->GetKeyword(), "npc");
        place = line->GetPlace();
        record = {};
        if (const char* const name = line->GetArg(0))
            STRING_copyBounded(record.name, name, ENTITY::NAME_SIZE);
    }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (isOpen)
            line->TryProcess(&record, KEYS);
    }

    void CreatePending()
    {
        if (!std::exchange(isOpen, false) || record.isForOtherPlatform)
            return;
        const DEBUG_READING reading(place);
        // Of a text of its own only the first section counts.
        if (count == maximum) {
            DEBUG_expect(maximum < NPC_INIT_NUM_NPCS, "s_ascii.m_num_npcs<NPC_INIT_NUM_NPCS",
                         "ERROR: NPC initialising too many\n[NPC] : '%s' is left out\n", record.name);
            return;
        }
        ++count;
        NPC_PERSON& person = record.person;
        if (!CHARS_Find(person.model) && !QVN_EDITOR::IsActive())
            return Report("his model is not in chars.ini: he is left out");
        const auto orNull = [](const char* name) { return *name ? name : nullptr; };
        if (person.navNodes && !NAVNODE::SetExists(person.navNodes))
            Report("there are no such navnodes");
        record.file = AI_FILE::FindOrLoad(orNull(record.settings), orNull(record.logic), orNull(record.logicOverride));
        completeTraits(person.traits, record.file->init);
        VEC3_normalise(&person.death.push, &person.death.push);
        if (!NPC::CreateFromInit(record)->cell)
            Report("he stands in no room: he is left out");
    }
    void Report(const char* fault) const
    {
        DEBUG_printf("%s (%d): npc '%s': %s\n", place.file, place.line, record.name, fault);
    }

    const int32_t maximum;
    int32_t count = 0;
    bool isOpen = false;  ///< A section of a man is being read.
    DEBUG_PLACE place = {};  ///< Where it begins.
    NPC_INIT_RECORD record;
};

void process(INIFILE&& file, int32_t maximum)
{
    NPC_READER reader(maximum);
    file.Process(reader);
    reader.CreatePending();
}

}  // namespace

void NPC_INIT::LevelOpen()
{
    AI_FILE::LevelOpen();
    const LEVEL_FILE file("entities.ini");
    if (FILE_exists(file.path))
        process(INIFILE(file.path), NPC_INIT_NUM_NPCS);
}

void NPC_INIT::LevelClose()
{
    AI_FILE::LevelClose();
}

void NPC_INIT::CreateFromIni(std::string_view text)
{
    process(INIFILE(text), 1);
}
