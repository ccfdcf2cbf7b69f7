/*
 * Turns the lines of a weapon's section in an ini file into the record of a gun, a melee weapon or
 * something that is thrown or explodes. ReadAttrib picks a keyword table, the common one or that
 * of the kind, and a row of it tells the type of the values and the offset of the field they fill;
 * where plain values are not enough, the row names one of the reader functions. Check belongs
 * after the last line: it logs what is missing, and for guns it also replaces speeds and times
 * that cannot be used. The textures of the crosshair are held by the record from the reader on
 * until its destructor.
 */
#include "weapons/weaponspec.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <utility>

#include "base/debug/debug.h"
#include "base/maths/random.h"
#include "base/strings/strings.h"
#include "render/textures/textures.h"
#include "scenery/effects.h"
#include "weapons/armoury.h"
#include "weapons/projectile.h"

namespace {

// ---- Words ----------------------------------------------------------------------------------------------------------

constexpr INIFILE_ENUM HANDS[] = {{"HoldAny", 0}, {"HoldBoth", 1}, {}};
constexpr INIFILE_ENUM HOLDS[] = {{"HoldSingleHanded", HOLD_SINGLE_HANDED},
                                  {"HoldBothHanded", HOLD_BOTH_HANDED},
                                  {"HoldBothHandedFixed", HOLD_FIXED},
                                  {}};
// The closing row holds 0, which is FIRE_MANUAL. GunSpec::Dump uses these values as indices, so a
// new mode needs a name there too.
constexpr INIFILE_ENUM FIRE_MODES[] = {{"manual", FIRE_MANUAL}, {"semi", FIRE_SEMI}, {"auto", FIRE_AUTO}, {}};
// Here the row without a word carries GUN_OTHER and not 0, because 0 is GUN_PISTOL, a real type.
constexpr INIFILE_ENUM GUN_TYPES[] = {
    {"pistol", GUN_PISTOL},
    {"DuelPistols", GUN_TWO_PISTOLS},
    {"Machinegun", GUN_MACHINE_GUN},
    {"Duelmachinegun", GUN_TWO_MACHINE_GUNS},
    {"Shotgun", GUN_SHOTGUN},
    {"Rifle", GUN_RIFLE},
    {"MachineGunAndGrenadeLauncher", GUN_GRENADE_LAUNCHER},
    {"Frankfurter", GUN_FRANKFURTER},
    {"m60", GUN_M60},
    {nullptr, GUN_OTHER},
};
// As with guns, the last row holds a value of its own: 0 would be MISSILE_THROWABLE. MISSILE_OTHER
// is also what a record has before any line is read.
constexpr INIFILE_ENUM MISSILE_TYPES[] = {{"throwable", MISSILE_THROWABLE},
                                          {"grenade", MISSILE_GRENADE},
                                          {"molotov", MISSILE_MOLOTOV},
                                          {"pipebomb", MISSILE_PIPEBOMB},
                                          {nullptr, MISSILE_OTHER}};

// ---- Readers of single lines ----------------------------------------------------------------------------------------

constexpr int32_t EFFECT_COPIES = 5;

void readModel(void* field, INIFILE_LINE_DATA* line)
{
    // The length is tested before the copy, so a name that is too long leaves the field as it was
    // and is not cut to the name of some other model. Up to 30 characters pass the test.
    if (line->HasValues(1) &&
        DEBUG_expect(std::strlen(line->GetArg(0)) < WeaponSpec::NAME_SIZE - 1, "len<WEAPONSPEC_MAX_FILENAME",
                      "WeaponSpec::ReadAttrib Model tooooo long\n"))
        STRING_copyBounded(static_cast<char*>(field), line->GetArg(0), WeaponSpec::NAME_SIZE);
}

void readSecondCopy(void* field, INIFILE_LINE_DATA* line)
{
    // The row without a word holds 1, the same as "true"; only "false" stands for 0.
    constexpr INIFILE_ENUM WORDS[] = {{"false", 0}, {"true", 1}, {nullptr, 1}};
    if (line->HasValues(1))
        *static_cast<int32_t*>(field) = line->GetEnum(0, WORDS);
}

/// Behind an effect's file stands the name of its group, which nobody needs.
void readMuzzle(void* field, INIFILE_LINE_DATA* line)
{
    // Only a line of exactly four values gives its own number of copies, as the last of them. With
    // one, two or three values the effect gets EFFECT_COPIES, which is 5.
    if (line->HasValues(1))
        *static_cast<PARTICLE_EFFECT**>(field) =
            PARTICLESYS::GetEffectReference(line->GetArg(0), line->GetCount() == 4 ? line->GetInt(3) : EFFECT_COPIES);
}

void readMuzzleVariants(void* field, INIFILE_LINE_DATA* line)
{
    constexpr uint32_t ITEMS = 3;
    // Each variant takes three values: file, group, copies. The division drops an incomplete group
    // at the end, and the minimum keeps the loop inside the array: 7 values give 2 variants, 12
    // give 3 and not 4. Slots beyond the count keep what they had.
    const uint32_t count = std::min(line->GetCount() / ITEMS, WeaponSpec::MUZZLE_VARIANTS);
    for (uint32_t i = 0; i < count; ++i)
        static_cast<PARTICLE_EFFECT**>(field)[i] =
            PARTICLESYS::GetEffectReference(line->GetArg(ITEMS * i), line->GetInt(ITEMS * i + 2));
}

void readTexture(void* field, INIFILE_LINE_DATA* line)
{
    // The new texture is fetched before the old one is released, so a repeated line neither loses
    // the old reference nor leaves the field pointing at a released texture. On the first line the
    // old value is null, and null is what the release gets.
    if (line->HasValues(1))
        VQ_TEXTURE_release(std::exchange(*static_cast<VQ_Texture**>(field), VQ_DB_getTexture(line->GetArg(0))));
}

void readCrosshair(void* field, INIFILE_LINE_DATA* line)
{
    auto& style = *static_cast<WeaponSpec::CROSSHAIR_STYLE*>(field);
    // The field of "crosshair" is the whole style, so the main texture goes through readTexture by
    // its own address. The inner one changes only if the line has exactly two values.
    readTexture(&style.main, line);
    if (line->GetCount() == 2)
        VQ_TEXTURE_release(std::exchange(style.inner, VQ_DB_getTexture(line->GetArg(1))));
}

void readSound(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        static_cast<AUDIO_PARAMS*>(field)->SetFromString(line->GetArg(0));
}

void readFireSounds(void* field, INIFILE_LINE_DATA* line)
{
    auto& sounds = *static_cast<GunSpec::FIRE_SOUNDS*>(field);
    // Starting from 0 lets a second FireSound line replace the list instead of adding to it. Names
    // after the fourth are ignored, as the list has no room for them.
    sounds.count = 0;
    for (uint32_t i = 0; i < line->GetCount() && sounds.count < GunSpec::FIRE_SOUNDS::MAXIMUM; ++i)
        sounds.list[sounds.count++].SetFromString(line->GetArg(i));
}

void readRateOfFire(void* field, INIFILE_LINE_DATA* line)
{
    constexpr float MINUTE = 60;
    // The file gives rounds a minute, the record keeps seconds a round: 600 becomes 60 / 600 =
    // 0.1. A missing, zero or negative rate becomes 0, which avoids the division and which
    // GunSpec::Check later finds and replaces.
    const float rate = line->HasValues(1) ? line->GetFloat(0) : 0;
    *static_cast<float*>(field) = rate > 0 ? MINUTE / rate : 0;
}

void readClipCapacity(void* record, INIFILE_LINE_DATA* line)
{
    constexpr INIFILE_ENUM WORDS[] = {{"single", 1}, {}};
    // The row has offset 0, so the pointer is the record itself and two fields can be filled from
    // one line. This holds because ReadAttrib hands over a WeaponSpec, which lies at the beginning
    // of a GunSpec.
    auto& gun = *static_cast<GunSpec*>(record);
    if (!line->HasValues(1))
        return;
    gun.clipCapacity = line->GetInt(0);
    // Assigned in either case: a line with the capacity alone sets it back to false, and so does a
    // second word other than "single" that matches no row.
    gun.isSingleLoad = line->GetCount() == 2 && line->GetEnum(1, WORDS);
}

void readRecoil(void* record, INIFILE_LINE_DATA* line)
{
    constexpr float DEFAULT_AMOUNT = 30;
    constexpr INIFILE_ENUM WORDS[] = {{"low", 0}, {"high", 1}, {nullptr, 1}};
    auto& gun = *static_cast<GunSpec*>(record);
    if (!line->HasValues(1))
        return;
    // One line fills two fields, so this row too has offset 0. "high" alone gives an amount of 30,
    // "high" with 12 gives 12. A gun without the line keeps a recoil of 0, not 30.
    gun.hasHighRecoil = line->GetEnum(0, WORDS);
    gun.recoil = line->GetCount() == 2 ? line->GetFloat(1) : DEFAULT_AMOUNT;
}

void readProjectile(void* field, INIFILE_LINE_DATA* line)
{
    // The name is looked up at once and only the pointer is kept, so the projectile must be known
    // before the gun's line is read. An unknown name leaves null, which GunSpec::Check reports.
    if (line->HasValues(1))
        *static_cast<const Projectile**>(field) = Armoury::FindProjectile(line->GetArg(0));
}

/// An effect's file, group and number of copies, then the bank and name of the blast's sound, and perhaps of another.
void readImpact(void* field, INIFILE_LINE_DATA* line)
{
    constexpr uint32_t VALUES = 5, VALUES_WITH_BOUNCE = 7;
    auto& impact = *static_cast<MissileSpec::IMPACT*>(field);
    // Nothing is touched by a line that is too short, so isGiven stays false and
    // MissileSpec::Check can tell that the effect is missing.
    if (!line->HasValues(VALUES))
        return;
    impact.isGiven = true;
    impact.effect = PARTICLESYS::GetEffectReference(line->GetArg(0), line->GetInt(2));
    impact.blastSound.SetUpper(line->GetArg(3), line->GetArg(4));
    // The bounce needs both a bank and a name. A line with six values is therefore treated like
    // one with five, and the sixth is ignored.
    if (line->GetCount() == VALUES_WITH_BOUNCE)
        impact.bounceSound.SetUpper(line->GetArg(5), line->GetArg(6));
}

// ---- Lines ----------------------------------------------------------------------------------------------------------

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"  // these classes have one base each, at their beginning

constexpr INIFILE_KEYWORD COMMON_KEYS[] = {
    {"hand",            INI_TYPE::Enum,     HANDS,              offsetof(WeaponSpec, isForBothHands)},
    {"hold",            INI_TYPE::Enum,     HOLDS,              offsetof(WeaponSpec, hold)},
    {"lift_time",       INI_TYPE::Float,    1,                  offsetof(WeaponSpec, liftTime)},
    {"muzzle",          INI_TYPE::Function, readMuzzle,         offsetof(WeaponSpec, muzzleEffect)},
    {"muzzle_variants", INI_TYPE::Function, readMuzzleVariants, offsetof(WeaponSpec, muzzleVariants)},
    {"second_copy",     INI_TYPE::Function, readSecondCopy,     offsetof(WeaponSpec, isPairable)},
    {"scale",           INI_TYPE::Float,    3,                  offsetof(WeaponSpec, scale)},
    {"audible",         INI_TYPE::Bool,     1,                  offsetof(WeaponSpec, isAudible)},
    {"crosshair",       INI_TYPE::Function, readCrosshair,      offsetof(WeaponSpec, crosshair)},
    {"crosshair_extra", INI_TYPE::Function, readTexture,        offsetof(WeaponSpec, crosshair.extra)},
    {"crosshair_size",  INI_TYPE::Float,    2,                  offsetof(WeaponSpec, crosshair.baseSize)},
    {"model",           INI_TYPE::Function, readModel,          offsetof(WeaponSpec, model)},
    {},
};
// For plain values the third column is how many there are, for words it is their table, for
// functions the reader. Several floats run on through neighbouring members: the five of "jolt"
// fill step, most, fall and both spares, the four of "zoom" fill offset and then fieldOfView.
// Changing the order of those members changes the meaning of the file.
constexpr INIFILE_KEYWORD GUN_KEYS[] = {
    {"FireMode",       INI_TYPE::Enum,     FIRE_MODES,       offsetof(GunSpec, fireMode)},
    {"type",           INI_TYPE::Enum,     GUN_TYPES,        offsetof(GunSpec, type)},
    {"EffectiveRange", INI_TYPE::Float,    1,                offsetof(GunSpec, effectiveRange)},
    {"MuzzleVelocity", INI_TYPE::Float,    1,                offsetof(GunSpec, muzzleVelocity)},
    {"RateOfFire",     INI_TYPE::Function, readRateOfFire,   offsetof(GunSpec, secondsPerRound)},
    {"ReloadTime",     INI_TYPE::Float,    1,                offsetof(GunSpec, reloadTime)},
    {"ClipCapacity",   INI_TYPE::Function, readClipCapacity, 0},
    {"MaxNumOfClips",  INI_TYPE::Int,      1,                offsetof(GunSpec, maxClips)},
    {"recoil",         INI_TYPE::Function, readRecoil,       0},
    {"default_clips",  INI_TYPE::Int,      1,                offsetof(GunSpec, defaultClips)},
    {"default_rounds", INI_TYPE::Int,      1,                offsetof(GunSpec, defaultRounds)},
    {"jolt",           INI_TYPE::Float,    5,                offsetof(GunSpec, jolt)},
    {"zoom",           INI_TYPE::Float,    4,                offsetof(GunSpec, zoom)},
    {"zoom_cover",     INI_TYPE::Float,    4,                offsetof(GunSpec, coverZoom)},
    {"FireSound",      INI_TYPE::Function, readFireSounds,   offsetof(GunSpec, fireSounds)},
    {"FireEmptySound", INI_TYPE::Function, readSound,        offsetof(GunSpec, emptySound)},
    {"ReloadSound",    INI_TYPE::Function, readSound,        offsetof(GunSpec, reloadSound)},
    {"CaseDropSound",  INI_TYPE::Function, readSound,        offsetof(GunSpec, caseDropSound)},
    {"ProjectileType", INI_TYPE::Function, readProjectile,   offsetof(GunSpec, projectile)},
    {},
};
constexpr INIFILE_KEYWORD MELEE_KEYS[] = {
    {"launchsound",      INI_TYPE::Function, readSound, offsetof(MeleeSpec, launchSound)},
    {"impactsound",      INI_TYPE::Function, readSound, offsetof(MeleeSpec, impactSound)},
    {"storable",         INI_TYPE::Bool,     1,         offsetof(MeleeSpec, isStorable)},
    {"damage",           INI_TYPE::Float,    1,         offsetof(MeleeSpec, damage)},
    {"blastfactor",      INI_TYPE::Float,    1,         offsetof(MeleeSpec, blastFactor)},
    {"strength",         INI_TYPE::Float,    1,         offsetof(MeleeSpec, strength)},
    {"damage_npc",       INI_TYPE::Float,    1,         offsetof(MeleeSpec, damageNpc)},
    {"damage_furniture", INI_TYPE::Float,    1,         offsetof(MeleeSpec, damageFurniture)},
    {},
};
// The four effects share one reader and differ only in the offset of their IMPACT. The two values
// of "shake" fill amount and then seconds, so those members must stay in this order.
constexpr INIFILE_KEYWORD MISSILE_KEYS[] = {
    {"storable",           INI_TYPE::Bool,     1,             offsetof(MissileSpec, isStorable)},
    {"damage",             INI_TYPE::Float,    1,             offsetof(MissileSpec, damage)},
    {"strength",           INI_TYPE::Float,    1,             offsetof(MissileSpec, strength)},
    {"type",               INI_TYPE::Enum,     MISSILE_TYPES, offsetof(MissileSpec, type)},
    {"trigger_timer",      INI_TYPE::Float,    1,             offsetof(MissileSpec, triggerTimer)},
    {"effective_radius",   INI_TYPE::Float,    1,             offsetof(MissileSpec, effectiveRadius)},
    {"extra_radius",       INI_TYPE::Float,    1,             offsetof(MissileSpec, extraRadius)},
    {"life_timer",         INI_TYPE::Float,    1,             offsetof(MissileSpec, lifeTimer)},
    {"explode_on_contact", INI_TYPE::Int,      1,             offsetof(MissileSpec, explodesOnContact)},
    {"set_on_fire",        INI_TYPE::Int,      1,             offsetof(MissileSpec, setsOnFire)},
    {"light_colour",       INI_TYPE::Float,    3,             offsetof(MissileSpec, lightColour)},
    {"light_time",         INI_TYPE::Float,    1,             offsetof(MissileSpec, lightTime)},
    {"light_intensity",    INI_TYPE::Float,    1,             offsetof(MissileSpec, lightIntensity)},
    {"shake",              INI_TYPE::Float,    2,             offsetof(MissileSpec, shake)},
    {"harms_player",       INI_TYPE::Bool,     1,             offsetof(MissileSpec, harmsPlayer)},
    {"deletes_furniture",  INI_TYPE::Bool,     1,             offsetof(MissileSpec, deletesFurniture)},
    {"default_ammo",       INI_TYPE::Int,      1,             offsetof(MissileSpec, defaultAmmo)},
    {"effect_attach",      INI_TYPE::Function, readImpact,    offsetof(MissileSpec, attach)},
    {"effect_solid",       INI_TYPE::Function, readImpact,    offsetof(MissileSpec, solid)},
    {"effect_mud",         INI_TYPE::Function, readImpact,    offsetof(MissileSpec, mud)},
    {"effect_water",       INI_TYPE::Function, readImpact,    offsetof(MissileSpec, water)},
    {},
};
#pragma GCC diagnostic pop

// ---- Names for the player -------------------------------------------------------------------------------------------

constexpr struct {
    // GetNameTextId compares the value of this hash, not letters. If two rows had the same one,
    // the first would win.
    HASHNAME name;
    int32_t text;
} NAME_TEXTS[] = {
    {"Beretta", 154}, {"silenced", 155}, {"DEAGLE", 246},  {"SW357", 284},    {"AK47", 285},    {"coltm16", 286},
    {"sniper", 293},  {"MAC10", 287},    {"UZI", 290},     {"mossberg", 291}, {"sawnoff", 292}, {"BKNIFE", 302},
    {"sword", 446},   {"baseball", 303}, {"crowbar", 304}, {"Grenade", 294},  {"Molotov", 296}, {"Pipebomb", 431},
};

}  // namespace

// ---- All weapons ----------------------------------------------------------------------------------------------------

WeaponSpec::WeaponSpec(const char* itsName, KIND itsKind)
    : nameHash(itsName), nameText(GetNameTextId(nameHash)), kind(itsKind)
{
    // The hash is taken from the whole name, while this copy ends at the size of the field. In the
    // header nameHash must stay in front of nameText, whose initialiser already reads it.
    STRING_copyBounded(name, itsName, sizeof name);
}

// Gives back what readTexture and readCrosshair have fetched. Slots no line has filled are still
// null and are passed on as such. Effects and thrownModel are not released here.
WeaponSpec::~WeaponSpec()
{
    for (VQ_Texture* const texture : {crosshair.main, crosshair.inner, crosshair.extra})
        VQ_TEXTURE_release(texture);
}

// A linear search over the table: "Beretta" gives 154, and a name without a row gives 6.
int32_t WeaponSpec::GetNameTextId(HASHNAME name)
{
    constexpr int32_t OTHER = 6;
    const auto row = std::ranges::find(NAME_TEXTS, name.value, [](const auto& text) { return text.name.value; });
    return row != std::end(NAME_TEXTS) ? row->text : OTHER;
}

void WeaponSpec::ReadAttrib(INIFILE_LINE_DATA* line)
{
    // The common table comes first, so a keyword that stood in both would never reach the row of
    // the kind. A keyword in neither goes to TryProcess with the table of the kind. Offsets count
    // from `this`, the beginning of the record.
    line->TryProcess(this, INIFILE_findRow(COMMON_KEYS, line->GetKeyword()) ? COMMON_KEYS : GetKeys());
}

void WeaponSpec::Dump() const
{
    DEBUG_printf("Name : %s\n", name);
    DEBUG_printf("Weapon Type %s\n", kind == Gun ? "Gun" : "Melee");
    DEBUG_printf("Weapon Hand %s\n", isForBothHands ? "Hold Both" : "HoldAny");
    DEBUG_printf("Weapon Hold %s\n", hold ? "BothHands" : "SingleHanded");
    DEBUG_printf("Lift Time %.3f\n", liftTime);
    DEBUG_printf("Model %s\n", model);
}

// Takes the condition that should hold, not the fault. It only writes to the log: the record stays
// as it is and loading goes on.
void WeaponSpec::Expect(bool isFine, const char* fault) const
{
    if (!isFine)
        DEBUG_printf("ARMOURY:WARNING: '%s' %s\n", name, fault);
}

void WeaponSpec::Check()
{
    // Guns come here through GunSpec::Check and melee weapons directly; MissileSpec::Check leaves
    // this test out.
    Expect(*model, "has no model: nobody can hold it");
}

FURNITURE* WeaponSpec::CreateModelInstance() const
{
    return *model ? Armoury::CreateFurnitureInstance(model, thrownModel, scale) : nullptr;
}

// ---- Guns -----------------------------------------------------------------------------------------------------------

GunSpec::GunSpec(const char* itsName) : WeaponSpec(itsName, Gun)
{
    // Set before any line is read, so a gun whose section lacks one of these sounds still has a
    // valid one. The list of fire sounds gets no such default and stays empty.
    for (AUDIO_PARAMS* sound : {&emptySound, &reloadSound, &caseDropSound})
        sound->SetFromString("global_effects::empty_click");
}

const INIFILE_KEYWORD* GunSpec::GetKeys() const
{
    return GUN_KEYS;
}

void GunSpec::Check()
{
    WeaponSpec::Check();
    const struct {
        const char* keyword;
        // A reference, so that the loop below repairs the field in the record and not a copy of
        // it.
        float& value;
        float standard;
    } needed[] = {
        {"MuzzleVelocity", muzzleVelocity, 300}, {"RateOfFire", secondsPerRound, 0.1f}, {"ReloadTime", reloadTime, 10}};
    // Written as "not above 0" so that NaN is caught as well. Infinity can come from
    // readRateOfFire, when a tiny rate such as 1e-40 divides 60. The standard for RateOfFire is in
    // seconds a round: 0.1 means 600 a minute. A ReloadTime of 10 makes a reload last 20 / 10 = 2
    // seconds.
    for (const auto& [keyword, value, standard] : needed)
        if (!(value > 0) || std::isinf(value)) {
            DEBUG_printf("ARMOURY:WARNING: Gun '%s' needs a %s above 0\n", name, keyword);
            value = standard;
        }
    // From here on values are reported but not replaced, so other code can still meet a range,
    // capacity or number of clips of 0, and a null projectile.
    Expect(effectiveRange > 0, "has no EffectiveRange: its bullets end at the muzzle");
    Expect(clipCapacity > 0, "needs a ClipCapacity above 0: it never fires");
    Expect(maxClips > 0, "needs a MaxNumOfClips above 0: nobody can load it again");
    Expect(projectile, "has no ProjectileType that stands before it: it does no harm");
}

int32_t GunSpec::GetRounds(int32_t clips) const
{
    // Multiplied in 64 bits, where two 32-bit numbers cannot overflow, and only then limited: 3
    // clips of 30 give 90, 100000 clips of 30000 give INT32_MAX instead of wrapping round, and a
    // negative product gives 0.
    return static_cast<int32_t>(std::clamp(int64_t{clips} * clipCapacity, int64_t{0}, int64_t{INT32_MAX}));
}

const AUDIO_PARAMS* GunSpec::PickFireSound() const
{
    // The test for an empty list also keeps the remainder from dividing by 0. The pointer leads
    // into this record and is valid only as long as the record is.
    return fireSounds.count ? &fireSounds.list[RAND_getInt() % fireSounds.count] : nullptr;
}

void GunSpec::Dump() const
{
    constexpr const char* MODES[] = {"Manual", "SemiAutomatic", "Automatic"};
    // Check reports a missing projectile but leaves it null, so the name must not be read without
    // this test.
    const char* projectileName = projectile ? projectile->name : "";
    WeaponSpec::Dump();
    DEBUG_printf("FireMode : %s\n", MODES[fireMode]);
    DEBUG_printf("EffectiveRange : %.3f\n", effectiveRange);
    DEBUG_printf("MuzzleVelocity : %.3f\n", muzzleVelocity);
    // Prints the seconds a round takes, not the rounds a minute of the file: 600 there appears as
    // 0.100 here.
    DEBUG_printf("RateOfFire: %.3f\n", secondsPerRound);
    DEBUG_printf("ReloadTime: %.3f\n", reloadTime);
    DEBUG_printf("ClipCapacity: %d\n", clipCapacity);
    DEBUG_printf("ProjectileType %s\n", projectileName);
    DEBUG_printf("Max Number Of Clips %d\n", maxClips);
    DEBUG_printf("ProjectileType %s\n", projectileName);
}

// ---- The others -----------------------------------------------------------------------------------------------------

const INIFILE_KEYWORD* MeleeSpec::GetKeys() const
{
    return MELEE_KEYS;
}

void MeleeSpec::Dump() const
{
    WeaponSpec::Dump();
    DEBUG_printf("\n");
}

const INIFILE_KEYWORD* MissileSpec::GetKeys() const
{
    return MISSILE_KEYS;
}

/// Without a model it goes off where furniture has burst.
void MissileSpec::Check()
{
    // MISSILE_OTHER is not among the thrown types, so it needs neither timer nor effect_solid. It
    // does count for the radius below: with a damage of 50 and no effective_radius it is reported.
    const bool isThrown = type == MISSILE_GRENADE || type == MISSILE_MOLOTOV || type == MISSILE_PIPEBOMB;
    const bool harmsAround = type != MISSILE_THROWABLE && damage > 0;  // smoke does not
    // Each of these reads "if the first, then the second": the negated part makes the test pass
    // for types the rule does not concern.
    Expect(!isThrown || triggerTimer > 0, "needs a trigger_timer above 0: it goes off beside the hand");
    Expect(!harmsAround || effectiveRadius > 0, "needs an effective_radius above 0: it does no harm");
    // Furniture that explodes may have an effect of its own.
    Expect(!isThrown || solid.isGiven, "has no effect_solid: nobody sees or hears it go off");
}

void MissileSpec::Dump() const
{
    WeaponSpec::Dump();
    DEBUG_printf("\n");
}
