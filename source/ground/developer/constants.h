/// The numbers that tune the game: "global\inis\constants.ini", and console commands that change them while it runs.
#pragma once

struct GAMECONSOLE_CONSTANTS {
    struct {
        float healthInitial, armourInitial, smallHealthPickup, bigHealthPickup, smallArmourPickup, bigArmourPickup,
            armourPercent, timeSpawn, combatDamageNpc, combatDamageFurniture;
    } health;
    struct {
        float fullCount, secondaryCount, primaryTimer, secondaryTimer, bulletKill, bulletHeadKill, meleeKill, unarmedKill,
            stealthKill, sniperKill, sniperHeadKill, friendly, retort;
    } killrack;
    struct {
        float modelColour[3], modelIntensity, modelTime[2], cellColour[3], cellIntensity, cellTime;
    } muzzleflash;
    struct {
        float length, width[3], alpha;
    } bullet;
    struct {
        float speed, width[3], alphaScale, diff[2], yCap;
    } bullettrail;
};
extern GAMECONSOLE_CONSTANTS g_constants;

void GAMECONSOLE_loadConstants();  ///< Also adds the commands.
