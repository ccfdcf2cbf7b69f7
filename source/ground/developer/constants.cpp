#include "developer/constants.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>

#include "base/debug/debug.h"
#include "console/console.h"
#include "developer/dbg_local.h"
#include "developer/gameconsole.h"
#include "levels/levelini.h"

constinit GAMECONSOLE_CONSTANTS g_constants{};

namespace {

constexpr char FILE_NAME[] = "global\\inis\\constants.ini";

#define FLOATS(field) INI_TYPE::Float, sizeof g_constants.field / sizeof(float), offsetof(GAMECONSOLE_CONSTANTS, field)
constexpr INIFILE_KEYWORD HEALTH_ROWS[] = {
    {"health_initial",          FLOATS(health.healthInitial)},
    {"armour_initial",          FLOATS(health.armourInitial)},
    {"small_health_pickup",     FLOATS(health.smallHealthPickup)},
    {"big_health_pickup",       FLOATS(health.bigHealthPickup)},
    {"small_armour_pickup",     FLOATS(health.smallArmourPickup)},
    {"big_armour_pickup",       FLOATS(health.bigArmourPickup)},
    {"armour_percent",          FLOATS(health.armourPercent)},
    {"time_spawn",              FLOATS(health.timeSpawn)},
    {"combat_damage_npc",       FLOATS(health.combatDamageNpc)},
    {"combat_damage_furniture", FLOATS(health.combatDamageFurniture)},
    {},
};
constexpr INIFILE_KEYWORD KILLRACK_ROWS[] = {
    {"full_count",       FLOATS(killrack.fullCount)},
    {"secondary_count",  FLOATS(killrack.secondaryCount)},
    {"primary_timer",    FLOATS(killrack.primaryTimer)},
    {"secondary_timer",  FLOATS(killrack.secondaryTimer)},
    {"bullet_kill",      FLOATS(killrack.bulletKill)},
    {"bullet_head_kill", FLOATS(killrack.bulletHeadKill)},
    {"melee_kill",       FLOATS(killrack.meleeKill)},
    {"unarmeed_kill",    FLOATS(killrack.unarmedKill)},  // data files spell it so
    {"stealth_kill",     FLOATS(killrack.stealthKill)},
    {"sniper_kill",      FLOATS(killrack.sniperKill)},
    {"sniper_head_kill", FLOATS(killrack.sniperHeadKill)},
    {"friendly",         FLOATS(killrack.friendly)},
    {"retort",           FLOATS(killrack.retort)},
    {},
};
constexpr INIFILE_KEYWORD MUZZLEFLASH_ROWS[] = {
    {"model_colour",    FLOATS(muzzleflash.modelColour)},
    {"model_intensity", FLOATS(muzzleflash.modelIntensity)},
    {"model_time",      FLOATS(muzzleflash.modelTime)},
    {"cell_colour",     FLOATS(muzzleflash.cellColour)},
    {"cell_intensity",  FLOATS(muzzleflash.cellIntensity)},
    {"cell_time",       FLOATS(muzzleflash.cellTime)},
    {},
};
constexpr INIFILE_KEYWORD BULLET_ROWS[] = {
    {"length", FLOATS(bullet.length)},
    {"width",  FLOATS(bullet.width)},
    {"alpha",  FLOATS(bullet.alpha)},
    {},
};
constexpr INIFILE_KEYWORD BULLETTRAIL_ROWS[] = {
    {"speed",       FLOATS(bullettrail.speed)},
    {"width",       FLOATS(bullettrail.width)},
    {"alpha_scale", FLOATS(bullettrail.alphaScale)},
    {"diff",        FLOATS(bullettrail.diff)},
    {"y_cap",       FLOATS(bullettrail.yCap)},
    {},
};
#undef FLOATS
constexpr LEVELINI_KEYWORDS SECTIONS[] = {
    {"health", HEALTH_ROWS},
    {"killrack", KILLRACK_ROWS},
    {"muzzleflash", MUZZLEFLASH_ROWS},
    {"bullet", BULLET_ROWS},
    {"bullettrail", BULLETTRAIL_ROWS},
    {},
};

void readFile()
{
    std::fill_n(reinterpret_cast<float*>(&g_constants), sizeof g_constants / sizeof(float), NAN);
    LEVELINI::ProcessIni(FILE_NAME, SECTIONS, &g_constants);
    for (const LEVELINI_KEYWORDS& section : SECTIONS) {
        for (const INIFILE_KEYWORD* row = section.rows; row && row->keyword; ++row) {
            auto* const values = reinterpret_cast<float*>(reinterpret_cast<char*>(&g_constants) + row->offset);
            if (!std::isnan(*values))
                continue;
            std::fill_n(values, row->parameter.value, 0.0f);
            DEBUG_printf("%s: [%s] has no %s, so it is 0\n", FILE_NAME, section.section, row->keyword);
        }
    }
}

// ---- Commands -------------------------------------------------------------------------------------------------------

/// On the console and in the log. Values are printed as they stand in the file.
PRINTF_LIKE(1, 2) void print(const char* format, ...)
{
    FORMAT_TEXT(format);
    CONSOLE_printf("%s", text.characters);
    DEBUG_printf("%s", text.characters);
}

void printHealth()
{
    print("health_initial = %.2f\n", g_constants.health.healthInitial);
    print("armour_initial = %.2f\n", g_constants.health.armourInitial);
    print("time_spawn = %.2f\n", g_constants.health.timeSpawn);
}

void printMuzzleflash()
{
    const auto& [modelColour, modelIntensity, modelTime, cellColour, cellIntensity, cellTime] = g_constants.muzzleflash;
    print("model_colour = %.2f,%.2f,%.2f\n", modelColour[0], modelColour[1], modelColour[2]);
    print("model_intensity = %.2f\n", modelIntensity);
    print("model_time = %.2f, %.2f\n", modelTime[0], modelTime[1]);
    print("cell_colour = %.2f,%.2f,%.2f\n", cellColour[0], cellColour[1], cellColour[2]);
    print("cell_intensity = %.2f\n", cellIntensity);
    print("cell_time = %.2f\n", cellTime);
}

void printBullet()
{
    const auto& [length, width, alpha] = g_constants.bullet;
    print("length = %.2f\n", length);
    print("width = %.2f, %.2f, %.2f\n", width[0], width[1], width[2]);
    print("alpha = %.2f\n", alpha);
}

void printBullettrail()
{
    const auto& [speed, width, alphaScale, diff, yCap] = g_constants.bullettrail;
    print("speed = %.2f\n", speed);
    print("width = %.2f, %.2f, %.2f\n", width[0], width[1], width[2]);
    print("alpha_scale = %.2f\n", alphaScale);
    print("diff = %.2f, %.2f\n", diff[0], diff[1]);
    print("y_cap = %.2f\n", yCap);
}

void tune(INIFILE_LINE_DATA* line, const char* name, const INIFILE_KEYWORD* rows, void (*printValues)())
{
    if (GAMECONSOLE_isUsageWanted(line)) {
        CONSOLE_printf("  %s <var>=<value>\n", name);
        CONSOLE_printf("  %s #\n", name);
        CONSOLE_printf("Useage:\n");
    } else if (std::strcmp(line->GetKeyword(), "#") == 0) {
        print("[%s]\n", name);
        printValues();
    } else {
        line->TryProcess(&g_constants, rows);
    }
}

void tuneHealth(INIFILE_LINE_DATA* line)
{
    tune(line, "health", HEALTH_ROWS, printHealth);
}

void tuneMuzzleflash(INIFILE_LINE_DATA* line)
{
    tune(line, "muzzleflash", MUZZLEFLASH_ROWS, printMuzzleflash);
}

void tuneBullet(INIFILE_LINE_DATA* line)
{
    tune(line, "bullet", BULLET_ROWS, printBullet);
}

void tuneBullettrail(INIFILE_LINE_DATA* line)
{
    tune(line, "bullettrail", BULLETTRAIL_ROWS, printBullettrail);
}

void printConstantUsage(INIFILE_LINE_DATA* line)
{
    if (!GAMECONSOLE_isUsageWanted(line))
        return;
    CONSOLE_printf("  constants #\n");
    CONSOLE_printf("Useage:\n");
}

}  // namespace

void GAMECONSOLE_loadConstants()
{
    if (DEBUG_expect(FILE_exists(FILE_NAME), "m_text", "INIFILE -> File not loaded '%s'\n", FILE_NAME))
        readFile();
    GAMECONSOLE_addCommand("constant", printConstantUsage);
    GAMECONSOLE_addCommand("health", tuneHealth);
    GAMECONSOLE_addCommand("muzzleflash", tuneMuzzleflash);
    GAMECONSOLE_addCommand("bullet", tuneBullet);
    GAMECONSOLE_addCommand("bullettrail", tuneBullettrail);
}
