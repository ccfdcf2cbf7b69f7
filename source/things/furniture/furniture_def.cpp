#include "furniture/furniture_def.h"

#include <cmath>
#include <memory>
#include <vector>

#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/maths/angles.h"
#include "base/maths/bits.h"
#include "base/strings/strings.h"
#include "collision/collismaterial.h"
#include "scenery/effects.h"
#include "weapons/armoury.h"
#include "weapons/weaponspec.h"

namespace {

struct DEFINITIONS {
    std::vector<std::unique_ptr<FURNITURE_DEF>> list;
    HASHNAME_TABLE names{256};
    FURNITURE_DEF* usual = nullptr;  ///< "default"
};
constinit DEFINITIONS* s_definitions = nullptr;  ///< While a level is open.

// ---- Lines that hold more than values -------------------------------------------------------------------------------

/// "frame = DAMAGE on", a line for each look; the first is that of an undamaged piece.
void readFrame(void* record, INIFILE_LINE_DATA* line)
{
    auto& definition = *static_cast<FURNITURE_DEF*>(record);
    int32_t& count = definition.frameCount;
    if (!line->HasValues(1))
        return;
    if (count == 0) {
        std::ranges::fill(definition.frameDamage, 100.0f);
        std::ranges::fill(definition.frameTakesDecals, 0);
    }
    if (!DEBUG_expect(count < FURNITURE_MAX_DAMAGE_FRAMES, "model->m_damage_frames_count<FURNITURE_MAX_DAMAGE_FRAMES",
                      "FURNITURE_MODEL > Too many damage frames (limit is %d).\n", FURNITURE_MAX_DAMAGE_FRAMES))
        return;
    definition.frameDamage[count] = line->GetFloat(0);
    definition.frameTakesDecals[count] = line->GetArg(1) && line->GetBool(1);
    if (count > 1 && definition.frameDamage[count] < definition.frameDamage[count - 1])
        line->Report("it needs less damage than the frame above, which is never seen");
    ++count;
}

void readDecal(void* record, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        std::ranges::fill(static_cast<FURNITURE_DEF*>(record)->frameTakesDecals, line->GetBool(0));
}

/// "FILE EFFECT COPIES BANK SOUND"; the copies or the sound may be missing.
void readEffect(void* slot, INIFILE_LINE_DATA* line)
{
    constexpr int32_t USUAL_COPIES = 5;
    auto& [effect, sound] = *static_cast<FURNITURE_DEF::EFFECT_SLOT*>(slot);
    const uint32_t count = line->GetCount();
    if (!line->HasValues(2))
        return;
    const bool hasCopies = count == 3 || count == 5;
    effect = PARTICLESYS::GetEffectReference(line->GetArg(0), hasCopies ? line->GetInt(2) : USUAL_COPIES);
    if (count >= 4)
        sound.SetUpper(line->GetArg(hasCopies ? 3 : 2), line->GetArg(hasCopies ? 4 : 3));
}

/// "DAMAGE FILE EFFECT COPIES"
void readFixedEffect(void* record, INIFILE_LINE_DATA* line)
{
    constexpr int32_t USUAL_COPIES = 5;
    auto& definition = *static_cast<FURNITURE_DEF*>(record);
    if (!line->HasValues(3))
        return;
    definition.fixedEffectLimit = line->GetFloat(0);
    definition.fixedEffect =
        PARTICLESYS::GetEffectReference(line->GetArg(1), line->GetCount() == 4 ? line->GetInt(3) : USUAL_COPIES);
    setBits(definition.flags, DEF_PARTICLES_FIXED, definition.fixedEffect);
}

void readMaterial(void* field, INIFILE_LINE_DATA* line)
{
    if (!line->HasValues(1))
        return;
    const COLLISMATERIAL* const known = COLLISMATERIAL::Find(HASHNAME(line->GetArg(0)));
    if (!known)
        line->Report("there is no such material, so it is DEFAULT");
    *static_cast<const COLLISMATERIAL**>(field) = known ? known : COLLISMATERIAL::GetByIndex(UINT32_MAX);
}

void readExplosion(void* record, INIFILE_LINE_DATA* line)
{
    auto& definition = *static_cast<FURNITURE_DEF*>(record);
    definition.hasExplosion = true;
    definition.explosion = line->GetArg(0);
    const WeaponSpec* const missile = Armoury::FindWeaponSpec(definition.explosion);
    if (!missile || missile->kind != WeaponSpec::Missile)
        line->Report("the armoury has no such missile, so nothing explodes");
}

void readProjectile(void* field, INIFILE_LINE_DATA* line)
{
    const char* const name = line->GetArg(0);
    *static_cast<HASHNAME*>(field) = name;
    if (name && !Armoury::FindProjectile(name))
        line->Report("the armoury has no such projectile, so nothing does harm");
}

// ---- The keys -------------------------------------------------------------------------------------------------------

constexpr INIFILE_ENUM ENTITY_TYPES[] = {{"furniture", CELLENTITY_FURNITURE}, {"npc", CELLENTITY_NPC},
                                         {"corpse", CELLENTITY_CORPSE},       {"car", CELLENTITY_CAR},
                                         {"weapon", CELLENTITY_WEAPON},       {"pickup", CELLENTITY_PICKUP}, {}};
constexpr INIFILE_ENUM PICKUP_TYPES[] = {{"none", PICKUP_NONE},     {"furniture", PICKUP_FURNITURE},
                                         {"weapon", PICKUP_WEAPON}, {"weapon_fixed", PICKUP_WEAPON_FIXED},
                                         {"health", PICKUP_HEALTH}, {"armour", PICKUP_ARMOUR},
                                         {"ammo", PICKUP_AMMO},     {"game", PICKUP_GAME}, {}};

#define AT(FIELD) offsetof(FURNITURE_DEF, FIELD)
constexpr INIFILE_KEYWORD KEYS[] = {
    {"path",               INI_TYPE::Text,     64,                     AT(path)},
    {"cellentity_type",    INI_TYPE::Enum,     ENTITY_TYPES,           AT(entityType)},
    {"damage",             INI_TYPE::Float,    1,                      AT(damage)},
    {"weight",             INI_TYPE::Float,    1,                      AT(weight)},
    {"bounce",             INI_TYPE::Float,    1,                      AT(bounce)},
    {"rotation_damping",   INI_TYPE::Float,    1,                      AT(rotationDamping)},
    {"velocity_damping",   INI_TYPE::Float,    1,                      AT(velocityDamping)},
    {"num_joints",         INI_TYPE::Int,      1,                      AT(joints)},
    {"num_hinges",         INI_TYPE::Int,      1,                      AT(hinges)},
    {"num_universals",     INI_TYPE::Int,      1,                      AT(universals)},
    {"wakeup_impulse",     INI_TYPE::Float,    1,                      AT(wakeupImpulse)},
    {"sleep_speed",        INI_TYPE::Float,    1,                      AT(sleepSpeed)},
    {"sleep_timer",        INI_TYPE::Float,    1,                      AT(sleepTimer)},
    {"pickup_type",        INI_TYPE::Enum,     PICKUP_TYPES,           AT(pickupType)},
    {"pickup_offset",      INI_TYPE::Float,    3,                      AT(pickupOffset)},
    {"pickup_rotation",    INI_TYPE::Float,    3,                      AT(pickupRotation)},
    {"frame",              INI_TYPE::Function, readFrame,              0},
    {"decal",              INI_TYPE::Function, readDecal,              0},
    {"particles_parented", INI_TYPE::Bits,     DEF_PARTICLES_PARENTED, AT(flags)},
    {"particles_fixed",    INI_TYPE::Function, readFixedEffect,        0},
    {"material",           INI_TYPE::Function, readMaterial,           AT(material)},
    {"explode",            INI_TYPE::Function, readEffect,             AT(effects[FURNITURE_DEF::EXPLODE])},
    {"degrade",            INI_TYPE::Function, readEffect,             AT(effects[FURNITURE_DEF::DEGRADE])},
    {"degrade_final",      INI_TYPE::Function, readEffect,             AT(effects[FURNITURE_DEF::DEGRADE_FINAL])},
    {"explosion",          INI_TYPE::Function, readExplosion,          0},
    {"projectile",         INI_TYPE::Function, readProjectile,         AT(projectile)},
    {"simulate",           INI_TYPE::Bits,     DEF_SIMULATE,           AT(flags)},
    {"simulate_on_damage", INI_TYPE::Float,    1,                      AT(simulateOnDamage)},
    {"target",             INI_TYPE::Bits,     DEF_TARGET,             AT(flags)},
    {"rimlight",           INI_TYPE::Bits,     DEF_RIMLIGHT,           AT(flags)},
    {"pushable",           INI_TYPE::Bits,     DEF_PUSHABLE,           AT(flags)},
    {"billboard",          INI_TYPE::Bits,     DEF_BILLBOARD,          AT(flags)},
    {"lightset2",          INI_TYPE::Bits,     DEF_LIGHTSET2,          AT(flags)},
    {"ignore_melee",       INI_TYPE::Bits,     DEF_IGNORE_MELEE,       AT(flags)},
    {"vertex",             INI_TYPE::Float,    3,                      AT(vertex)},
    {"diffuse",            INI_TYPE::Float,    3,                      AT(diffuse)},
    {"hibernate",          INI_TYPE::Bits,     DEF_HIBERNATE,          AT(flags)},
    {"friction",           INI_TYPE::Float,    1,                      AT(friction)},
    {"explode_on_impact",  INI_TYPE::Float,    1,                      AT(explodeOnImpact)},
    {},
};
#undef AT

// ---- Reading --------------------------------------------------------------------------------------------------------

FURNITURE_DEF& create(const char* name)
{
    FURNITURE_DEF*& usual = s_definitions->usual;
    auto& definition = *s_definitions->list.emplace_back(std::make_unique<FURNITURE_DEF>());
    if (usual) {
        definition = *usual;
        *definition.path = '\0';
    } else {
        definition.material = COLLISMATERIAL::GetByIndex(UINT32_MAX);
        if (STRING_isSame(name, "default"))
            usual = &definition;
    }
    definition.name = name;
    s_definitions->names.Add(definition.name, &definition);
    return definition;
}

class READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA* line) override;
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (!m_definition)
            return;
        line->TryProcess(m_definition, KEYS);
        if (STRING_isSame(line->GetKeyword(), "weight") && m_definition->weight <= 0)
            line->Report("what weighs nothing cannot be moved");
    }

private:
    FURNITURE_DEF* m_definition = nullptr;
};

/// A section that is there already goes on, and lists its frames anew.
void READER::OnSection(INIFILE_LINE_DATA* line)
{
    const char *const name = line->GetKeyword(), *const source = line->GetArg(0);
    m_definition = FURNITURE_DEF::FindByName(name);
    if (!m_definition) {
        m_definition = &create(name);
        const FURNITURE_DEF* const copied = source ? FURNITURE_DEF::FindByName(source) : nullptr;
        if (copied)
            *m_definition = *copied;
        else if (source)
            line->Log("FURN:WARNING: Copying furniture settings from unknown source (%s=%s)", name, source);
        m_definition->name = name;
    }
    m_definition->frameCount = 0;
}

}  // namespace

void FURNITURE_DEF::ReadFile(const char* fileName)
{
    if (!FILE_exists(fileName))
        return;
    READER reader;
    INIFILE(fileName, MEM_TOPDOWN).Process(reader);
}

void FURNITURE_DEF::Open(const char* levelFolder)
{
    s_definitions = new DEFINITIONS;
    constexpr char SHARED[] = "places\\global\\furniture.ini";
    if (!FILE_exists(SHARED))
        DEBUG_printf("There is no '%s', so all furniture is alike, also doors and weapons\n", SHARED);
    ReadFile(SHARED);
    ReadFile((std::string(levelFolder) + "\\furniture.ini").c_str());
    if (!s_definitions->usual)
        create("default");
    for (const auto& definition : s_definitions->list)
        for (float VEC3::*axis : {&VEC3::x, &VEC3::y, &VEC3::z})
            definition->pickupRotation.*axis = std::fmod(definition->pickupRotation.*axis, 360.0f) * TO_RADIANS;
}

void FURNITURE_DEF::Close()
{
    delete s_definitions;
    s_definitions = nullptr;
}

// ---- Asking ---------------------------------------------------------------------------------------------------------

FURNITURE_DEF* FURNITURE_DEF::Find(HASHNAME name)
{
    return s_definitions ? static_cast<FURNITURE_DEF*>(s_definitions->names.Locate(name)) : nullptr;
}

FURNITURE_DEF* FURNITURE_DEF::GetDefault()
{
    return s_definitions ? s_definitions->usual : nullptr;
}

int32_t FURNITURE_DEF::GetCount()
{
    return s_definitions ? static_cast<int32_t>(s_definitions->list.size()) : 0;
}

int32_t FURNITURE_DEF::GetDamageFrame(float amount, int32_t count) const
{
    int32_t frame = 0;
    while (frame + 1 < count && frameDamage[frame + 1] <= amount)
        ++frame;
    return frame;
}

void FURNITURE_DEF::Dump(const char* title) const
{
    const struct { const char* name; float value; int32_t decimals; } VALUES[] = {
        {"entity_type     ", static_cast<float>(entityType), 0},
        {"weight          ", weight, 2},
        {"bounce          ", bounce, 2},
        {"friction        ", friction, 2},
        {"rotation_damping", rotationDamping * weight * 0.01f, 4},
        {"velocity_damping", velocityDamping, 4},
        {"num_joints      ", static_cast<float>(joints), 0},
        {"num_hinges      ", static_cast<float>(hinges), 0},
        {"num_universals  ", static_cast<float>(universals), 0},
        {"wakeup_impulse  ", wakeupImpulse, 2},
        {"sleep_speed     ", sleepSpeed, 2},
        {"sleep_timer     ", sleepTimer, 2},
        {"damage          ", damage, 0},
    };
    if (title)
        DEBUG_printf("\n[%s]\n", title);
    else
        DEBUG_printf("\n[%08x]\n", static_cast<uint32_t>(name));
    for (const auto& [key, value, decimals] : VALUES)
        DEBUG_printf("%s = %.*f\n", key, decimals, value);
    constexpr float NOTHING = 0.01f;
    for (int32_t i = 0; frameDamage[1] > NOTHING && i < FURNITURE_MAX_DAMAGE_FRAMES; ++i)
        if (i == 0 || frameDamage[i] > 0)
            DEBUG_printf("frame            = %.0f\n", i == 0 ? 0 : frameDamage[i]);
    DEBUG_printf("pickup_type      = %d\n", pickupType);
    DEBUG_printf("pickup_offset    = %.2f, %.2f, %.2f\n", pickupOffset.x, pickupOffset.y, pickupOffset.z);
    DEBUG_printf("pickup_rotation  = %.2f, %.2f, %.2f\n", pickupRotation.x, pickupRotation.y, pickupRotation.z);
    if (*path)
        DEBUG_printf("path             = %s\n", path);
}

void FURNITURE_DEF::DumpAll()
{
    for (size_t i = 0; s_definitions && i < s_definitions->list.size(); ++i)
        s_definitions->list[i]->Dump(nullptr);
}
