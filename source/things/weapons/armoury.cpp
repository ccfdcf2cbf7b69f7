#include "weapons/armoury.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <memory>
#include <set>
#include <vector>

#include "base/debug/debug.h"
#include "base/strings/strings.h"
#include "developer/constants.h"
#include "developer/gameconsole.h"
#include "furniture/furniture.h"
#include "furniture/furniture_model.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "render/textures/textures.h"
#include "scenery/effects.h"
#include "weapons/projectile.h"
#include "weapons/weapon.h"

namespace {

template<class KIND>
using LIST = std::vector<std::unique_ptr<KIND>>;

struct ARMOURY {
    LIST<Projectile> projectiles;
    LIST<WeaponSpec> specs;
    LIST<Weapon> weapons;
    LIST<AmmoBoxSpec> ammoBoxes;
    LIST<HealthBoxSpec> healthBoxes;
    LIST<ArmourBoxSpec> armourBoxes;
    LIST<GameBoxSpec> gameBoxes;
    float furnitureUnit = 1000;
};
constinit ARMOURY* s_armoury = nullptr;

/// The first one of that name.
template<class KIND>
KIND* find(LIST<KIND> ARMOURY::*list, HASHNAME name)
{
    if (s_armoury)
        for (const auto& entry : s_armoury->*list)
            if (entry->nameHash == name)
                return entry.get();
    return nullptr;
}

// ---- Reading single lines -------------------------------------------------------------------------------------------

void readFurnitureUnit(void*, INIFILE_LINE_DATA* line)
{
    const float unit = line->HasValues(1) ? line->GetFloat(0) : 0;
    if (unit > 0)
        s_armoury->furnitureUnit = unit;
    else
        line->Report("it stays as it is");
}

void readName(void* field, INIFILE_LINE_DATA* line)
{
    *static_cast<HASHNAME*>(field) = HASHNAME(line->GetArg(0));
}

void readWeaponName(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        readName(field, line);
}

void readSound(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        static_cast<AUDIO_PARAMS*>(field)->SetFromString(line->GetArg(0));
}

void readPoints(void* field, INIFILE_LINE_DATA* line, float small, float big)
{
    if (line->HasValues(1))
        *static_cast<int32_t*>(field) = static_cast<int32_t>(line->GetInt(0) == 0 ? small : big);
}

void readHealthPoints(void* field, INIFILE_LINE_DATA* line)
{
    readPoints(field, line, g_constants.health.smallHealthPickup, g_constants.health.bigHealthPickup);
}

void readArmourPoints(void* field, INIFILE_LINE_DATA* line)
{
    readPoints(field, line, g_constants.health.smallArmourPickup, g_constants.health.bigArmourPickup);
}

void preloadModel(void*, INIFILE_LINE_DATA* line)
{
    if (!line->HasValues(1))
        return;
    const VQ_VQD_INFO* file = VQ_DB::loadVQD(line->GetArg(0), VQ_LOAD_MODEL);
    if (file)
        file->model->flags |= VQ_MODEL_KEEP;
    else
        line->Report("names no model that can be loaded");
}

void preloadTexture(void*, INIFILE_LINE_DATA* line)
{
    if (!line->HasValues(1))
        return;
    VQ_Texture* const texture = VQ_DB_getTexture(line->GetArg(0));
    if (texture && texture == VQ_DB_findTexture(line->GetArg(0)))
        texture->flags |= VQ_TEXTURE_KEEP;
    else
        line->Report("names no texture that can be loaded");
    VQ_TEXTURE_release(texture);  // it stays without a reference
}

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"  // boxes have one base each, at their beginning

constexpr INIFILE_KEYWORD PROJECTILE_KEYS[] = {
    {"mass",           INI_TYPE::Float,    1,                 offsetof(Projectile, mass)},
    {"blast",          INI_TYPE::Float,    1,                 offsetof(Projectile, blast)},
    {"damage",         INI_TYPE::Float,    1,                 offsetof(Projectile, damage)},
    {"damage_min",     INI_TYPE::Float,    1,                 offsetof(Projectile, damageMin)},
    {"head_multiply",  INI_TYPE::Float,    1,                 offsetof(Projectile, headMultiply)},
    {"limb_multiply",  INI_TYPE::Float,    1,                 offsetof(Projectile, limbMultiply)},
    {"ricochet",       INI_TYPE::Bool,     1,                 offsetof(Projectile, ricochets)},
    {"furniture_unit", INI_TYPE::Function, readFurnitureUnit, 0},
    {},
};
constexpr INIFILE_KEYWORD AMMO_KEYS[] = {
    {"Sample",   INI_TYPE::Function, readSound,      offsetof(AmmoBoxSpec, sound)},
    {"NumClips", INI_TYPE::Int,      1,              offsetof(AmmoBoxSpec, clips)},
    {"Weapon",   INI_TYPE::Function, readWeaponName, offsetof(AmmoBoxSpec, weapon)},
    {},
};
constexpr INIFILE_KEYWORD HEALTH_KEYS[] = {
    {"Sample", INI_TYPE::Function, readSound,        offsetof(HealthBoxSpec, sound)},
    {"type",   INI_TYPE::Function, readHealthPoints, offsetof(HealthBoxSpec, points)},
    {},
};
constexpr INIFILE_KEYWORD ARMOUR_KEYS[] = {
    {"Sample", INI_TYPE::Function, readSound,        offsetof(ArmourBoxSpec, sound)},
    {"type",   INI_TYPE::Function, readArmourPoints, offsetof(ArmourBoxSpec, points)},
    {},
};
constexpr INIFILE_KEYWORD GAME_KEYS[] = {
    {"Sample", INI_TYPE::Function, readSound, offsetof(GameBoxSpec, sound)},
    {"type",   INI_TYPE::Int,      1,         offsetof(GameBoxSpec, type)},
    {"time",   INI_TYPE::Float,    1,         offsetof(GameBoxSpec, time)},
    {"pickup", INI_TYPE::Function, readName,  offsetof(GameBoxSpec, pickup)},
    {},
};
constexpr INIFILE_KEYWORD PRELOAD_KEYS[] = {
    {"model",   INI_TYPE::Function, preloadModel,   0},
    {"texture", INI_TYPE::Function, preloadTexture, 0},
    {},
};
#pragma GCC diagnostic pop

// ---- Reading the file -----------------------------------------------------------------------------------------------

struct SECTION {
    const char* word;
    void (*begin)(class ARMOURY_READER& reader, const char* name);
};

class ARMOURY_READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_weapon)
            m_weapon->ReadAttrib(line);
        else if (m_keys)
            line->TryProcess(m_record, m_keys);
    }

    void BeginWeapon(WeaponSpec* spec)
    {
        s_armoury->specs.emplace_back(spec);
        m_weapon = spec;
    }
    template<class RECORD>
    void Begin(LIST<RECORD>& list, const char* name, const INIFILE_KEYWORD* keys)
    {
        m_record = list.emplace_back(new RECORD(name)).get();
        m_keys = keys;
    }
    void BeginPreload() { m_keys = PRELOAD_KEYS; }

private:
    std::set<std::pair<const SECTION*, uint32_t>> m_names;
    WeaponSpec* m_weapon = nullptr;  ///< Who takes the section's lines, or else
    void* m_record = nullptr;        ///< this one, by these keys.
    const INIFILE_KEYWORD* m_keys = nullptr;
};

constexpr SECTION SECTIONS[] = {
    {"gun", [](auto& reader, auto name) { reader.BeginWeapon(new GunSpec(name)); }},
    {"melee", [](auto& reader, auto name) { reader.BeginWeapon(new MeleeSpec(name)); }},
    {"missile", [](auto& reader, auto name) { reader.BeginWeapon(new MissileSpec(name)); }},
    {"projectile", [](auto& reader, auto name) { reader.Begin(s_armoury->projectiles, name, PROJECTILE_KEYS); }},
    {"AmmoBox", [](auto& reader, auto name) { reader.Begin(s_armoury->ammoBoxes, name, AMMO_KEYS); }},
    {"HealthBox", [](auto& reader, auto name) { reader.Begin(s_armoury->healthBoxes, name, HEALTH_KEYS); }},
    {"ArmourBox", [](auto& reader, auto name) { reader.Begin(s_armoury->armourBoxes, name, ARMOUR_KEYS); }},
    {"GameBox", [](auto& reader, auto name) { reader.Begin(s_armoury->gameBoxes, name, GAME_KEYS); }},
    {"preload", [](auto& reader, auto) { reader.BeginPreload(); }},
};

/// A section of an unknown kind changes nothing: its lines belong to the one before.
void ARMOURY_READER::OnSection(INIFILE_LINE_DATA* line)
{
    const auto section = std::ranges::find_if(
        SECTIONS, [line](const SECTION& row) { return STRING_isSame(row.word, line->GetKeyword()); });
    if (section == std::end(SECTIONS))
        return line->Report("there is no such section: its lines count for the one before");
    m_weapon = nullptr;
    m_keys = nullptr;
    if (STRING_isSame(section->word, "preload"))
        return section->begin(*this, nullptr);
    if (!line->HasValues(1))
        return;
    if (!m_names.insert({section, HASHNAME(line->GetArg(0))}).second)
        line->Report("another one of that name stands above, and counts");
    section->begin(*this, line->GetArg(0));
}

// ---- The log --------------------------------------------------------------------------------------------------------

void dump(const Projectile& projectile)
{
    DEBUG_printf("Name : %s\n", projectile.name);
    DEBUG_printf("Mass : %.3f\n", projectile.mass);
    DEBUG_printf("Blast : %.3f\n", projectile.blast);
    DEBUG_printf("Damage : %.3f\n\n", projectile.damage);
}

void dump(const AmmoBoxSpec& box)
{
    DEBUG_printf("Name : %s\nNumClips : %d\n", box.name, box.clips);
}

void dump(const auto& pointBox)
{
    DEBUG_printf("Name : %s\nNumPoints : %d\n", pointBox.name, pointBox.points);
}

void dump(const WeaponSpec& spec)
{
    spec.Dump();
}

void dump(const Weapon& weapon)
{
    weapon.Dump();
}

template<class KIND>
void dumpList(const char* title, const LIST<KIND>& list)
{
    DEBUG_printf("Num %s = %d\n", title, static_cast<int32_t>(list.size()));
    for (const auto& entry : list)
        dump(*entry);
}

}  // namespace

BoxSpec::BoxSpec(const char* itsName) : nameHash(itsName)
{
    STRING_copyBounded(name, itsName, sizeof name);
    sound.SetFromString("global_effects::reload");
}

void Armoury::Open(const char* fileName)
{
    if (s_armoury)
        return;
    s_armoury = new ARMOURY;
    const PARTICLESYS_GLOBAL_LOAD keepsEffects;
    ARMOURY_READER reader;
    INIFILE(fileName).Process(reader);
    for (const auto& spec : s_armoury->specs)
        spec->Check();
    for (const auto& projectile : s_armoury->projectiles)
        if (projectile->damage <= 0)
            DEBUG_printf("ARMOURY:WARNING: Projectile '%s' needs a damage above 0: it does no harm\n", projectile->name);
    for (const auto& box : s_armoury->ammoBoxes)
        if (!FindWeaponSpec(box->weapon))
            DEBUG_printf("ARMOURY:WARNING: AmmoBox '%s' is for no weapon: nobody can take it\n", box->name);
    GAMECONSOLE_addCommand("Armoury", [](INIFILE_LINE_DATA*) {});
}

void Armoury::Close()
{
    delete std::exchange(s_armoury, nullptr);
}

WeaponSpec* Armoury::FindWeaponSpec(HASHNAME name)
{
    return find(&ARMOURY::specs, name);
}

const Projectile* Armoury::FindProjectile(const char* name)
{
    return find(&ARMOURY::projectiles, name);
}

const AmmoBoxSpec* Armoury::FindAmmoBoxSpec(HASHNAME name)
{
    return find(&ARMOURY::ammoBoxes, name);
}

const HealthBoxSpec* Armoury::FindHealthBoxSpec(HASHNAME name)
{
    return find(&ARMOURY::healthBoxes, name);
}

const ArmourBoxSpec* Armoury::FindArmourBoxSpec(HASHNAME name)
{
    return find(&ARMOURY::armourBoxes, name);
}

const GameBoxSpec* Armoury::FindGameBoxSpec(HASHNAME name)
{
    return find(&ARMOURY::gameBoxes, name);
}

float Armoury::GetFurnitureUnit()
{
    return s_armoury ? s_armoury->furnitureUnit : ARMOURY{}.furnitureUnit;
}

Weapon* Armoury::CreateWeapon(HASHNAME name, const AMMUNITION& ammunition)
{
    const WeaponSpec* spec = FindWeaponSpec(name);
    // Cheats ask for weapons that other armouries have.
    if (!DEBUG_expect(spec, "pSpec", "ARMOURY: Attemping to create none existant weapon (not in ARMOURY.INI)\n"))
        return nullptr;
    return s_armoury->weapons.emplace_back(Weapon::Create(*spec, ammunition)).get();
}

void Armoury::DestroyWeapon(Weapon* weapon)
{
    if (!s_armoury)
        return;
    const auto found = std::ranges::find(s_armoury->weapons, weapon, &std::unique_ptr<Weapon>::get);
    if (DEBUG_require(found != s_armoury->weapons.end(), "pEntry->GetNextEntry()",
                      "SimpleList1::Remove: Cannot find entry\n"))
        s_armoury->weapons.erase(found);
}

Weapon* Armoury::FindWeapon(HASHNAME spec)
{
    if (s_armoury)
        for (const auto& weapon : s_armoury->weapons)
            if (weapon->GetSpec().nameHash == spec)
                return weapon.get();
    return nullptr;
}

FURNITURE* Armoury::CreateFurnitureInstance(const char* name, FURNITURE_MODEL* model, const VEC3& scale)
{
    constexpr float FAR_AWAY = 10'000'000;
    if (!DEBUG_expect(std::strlen(name) < WeaponSpec::NAME_SIZE, "len<WEAPONSPEC_MAX_FILENAME",
                      "Armoury::CreateFurnitureInstance pName to bloody long\n"))
        return nullptr;
    return FURNITURE::CreateInstance(
        nullptr, {.name = name, .model = name, .position = {FAR_AWAY, FAR_AWAY, FAR_AWAY}, .scale = scale}, model);
}

/// While the level opens: in play, no file is read.
void Armoury::LevelOpen()
{
    if (!s_armoury)
        return;
    for (const auto& spec : s_armoury->specs) {
        const FURNITURE_MODEL* model = *spec->model ? FURNITURE_MODEL::FindOrLoad(spec->model) : nullptr;
        if (!model && *spec->model)
            DEBUG_printf(">> Armoury > Could not load weapon model %s \n", spec->model);
        else if (model && spec->kind == WeaponSpec::Gun && VEC3_lengthSq(&model->firePoint) == 0)
            DEBUG_printf(">> Armoury > %s has no point ':fire', so its shots begin at its grip\n", spec->model);
        if (model && model->definition.pickupType == PICKUP_NONE)
            DEBUG_printf(">> Armoury > %s is no weapon in furniture.ini: nobody can take it up\n", spec->model);
    }
}

void Armoury::LevelClose()
{
    if (s_armoury)
        for (const auto& spec : s_armoury->specs)
            spec->thrownModel = nullptr;
}

void Armoury::Dump()
{
    if (!s_armoury)
        return;
    DEBUG_printf("\n\nCURRENT ARMOURY\n===============\n\n");
    dumpList("Projectiles", s_armoury->projectiles);
    dumpList("WeaponSpecs", s_armoury->specs);
    dumpList("Weapons", s_armoury->weapons);
    dumpList("AmmoBoxSpecs", s_armoury->ammoBoxes);
    dumpList("HealthBoxSpecs", s_armoury->healthBoxes);
    dumpList("ArmourBoxSpecs", s_armoury->armourBoxes);
    DEBUG_printf("\n\n");
}
