// He stands at the walls and in the corners of a level's rooms, with back, side and face to them: what does the view show?
// PLAN=walls ROOM=3 takes pictures of one room, else of all.
#include <drive.h>

#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "frontend/leveltable.h"
#include "npcs/npc.h"
#include "npcs/npcinit.h"
#include "npcs/retort.h"
#include "levels/level.h"
#include "player/player.h"
#include "program/state.h"
#include "tests/support/pilot/pilot.h"
#include "world/cell.h"
#include "world/heading.h"
#include "world/portal.h"
#include <cstring>
#include "weapons/arsenal.h"

using namespace PILOT;

namespace {

VEC3 goToWall(const VEC3& from, const VEC3& way)
{
    constexpr float FAR = 12, RADIUS = 0.45f;
    SEGMENTCOLLIDER cast;
    const bool isHit = cast.CollideSegment({.start = from, .end = from + way * FAR, .cell = CELL::FindByPosition(from),
                                            .kinds = 1 << CELLENTITY_FURNITURE, .seenBy = SEEN_BY_ALL | SEEN_BY_CAMERAS});
    const VEC3 path = isHit ? cast.hitPoint - from : way * FAR;
    return from + way * std::max(VEC3_length(&path) - RADIUS, 0.0f);
}

void show(const VEC3& place, float heading, const char* name)
{
    MAIN_getPlayer()->SetPosition(place, heading);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
    Wait(1.0f);
    if (GetNumber("TURN", 0) != 0)
        for (int i = 0; i < 16; ++i) {
            for (int j = 0; j < 8; ++j) { MoveMouse(static_cast<int>(GetNumber("TURN", 0)), 0); Wait(0.0166f); }
            Picture(name);
        }
    if (GetNumber("COVER", 0) != 0) {
        Tap("space");
        Wait(2);
        if (!MAIN_getPlayer()->IsBehindCover())
            return;
        Picture(name);
        if (const char* const key = std::getenv("KEY")) {
            Hold(key); Wait(3); Release(key);
        }
    }
    if (GetNumber("AIM", 0) != 0) {
        Tap("mouse right");
        Wait(0.7f);
    }
    const VEC3 is = MAIN_getPlayer()->GetPosition();
    std::fprintf(stderr, "PILOT: %s %.2f %.2f %.2f heading %.0f: %.2f %.2f %.2f\n", name, place.x, place.y, place.z, heading, is.x, is.y, is.z);
    const MTX& view = CAMERAS::GetPlayerCamera()->GetMatrix();
    const VEC3 way = MAIN_getPlayer()->GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) - MTX_getRow(view, 3);
    std::fprintf(stderr, "PILOT: head %.2f %.2f %.2f, hidden %d\n", -dot(way, MTX_getRow(view, 0)), dot(way, MTX_getRow(view, 1)), dot(way, MTX_getRow(view, 2)),
                 (MAIN_getPlayer()->GetAnimation()->model.flags & MODEL_HIDDEN) != 0);
    Picture(name);
    if (GetNumber("AIM", 0) != 0) {
        Tap("mouse right");
        Wait(0.3f);
    }
    if (GetNumber("COVER", 0) != 0)
        Tap("space");
    Wait(0.3f);
}

void finish(const char* place, float x, float y, float heading)
{
    const VEC3 way = ANGLE_getFacing(heading);
    MAIN_getPlayer()->SetPosition({x + 9, y, 1}, heading);
    Wait(0.1f);
    MAIN_getPlayer()->SetPosition({x, y, 1}, heading);
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(heading);
    NPC_INIT::CreateFromIni("[npc man]\nmodel = guard\nvisible = on\ntake_damage = on\ndoubletap = on\naffiliation = enemy\npos = " + std::to_string(x + way.x * 1.1f) + " " + std::to_string(y + way.y * 1.1f) + " 0\n");
    Wait(0.5f);
    NPC::Find("man"_name)->ApplyDamage(1000);
    WaitUntil([] { return MAIN_getPlayer()->prompts.canHeadbutt; }, 15);
    Tap("b");
    for (int i = 0; i < 12; ++i) {
        const VEC3 he = MAIN_getPlayer()->GetPosition(), *points = CORPSE_getRetort().points;
        const CAMERA* const wumo = static_cast<CAMERA*>(CAMERAS::GetManager().FindEntity("WUMO"));
        const VEC3 eye = wumo->GetPosition(), to = wumo->GetDestination();
        std::fprintf(stderr, "PILOT: he %.2f %.2f %.2f heading %.0f hips %.2f %.2f %.2f neck %.2f %.2f %.2f eye %.2f %.2f %.2f to %.2f %.2f %.2f\n", he.x, he.y, he.z, MAIN_getPlayer()->GetHeading(),
            points[0].x, points[0].y, points[0].z, points[1].x, points[1].y, points[1].z, eye.x, eye.y, eye.z, to.x, to.y, to.z);
        if (getenv("MAINVIEW"))
            CAMERAS::GetPlayerCamera()->LookFromTo(eye, to);
        Wait(0.05f);
        Picture(place);
        Wait(0.1f);
    }
    Wait(3);
}

const PLAN finisher("finish", [] {
    WaitForControl();
    if (!GetNumber("DOCKS", 0)) {
        finish("a", -14, 4.1f, 0);
        if (!getenv("AZ")) finish("b", -15, 7, 0);
        if (!getenv("AZ")) finish("c", -16.6f, 3, 180);
    }
    else finish("d", -4, -23, 0);
});

const PLAN dying("dying", [] {
    WaitForControl();
    float x = 0, y = 0;
    std::sscanf(getenv("AT"), "%f %f", &x, &y);
    MAIN_getPlayer()->SetPosition({x, y, 1}, GetNumber("HEADING", 0));
    CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(GetNumber("HEADING", 0));
    Wait(1);
    MAIN_getPlayer()->TakeDamage(1000.0f);
    for (int i = 0; i < 20; ++i) {
        Picture("dead");
        Wait(0.2f);
    }
});

const PLAN walls("walls", [] {
    WaitForControl();
    if (const int section = static_cast<int>(GetNumber("SECTION", 0)); section > 0) {
        FE::StartLevelFromDetails(FE::FindLevelDetails(HASHNAME(std::getenv("LEVEL"))), section, LEVEL_RESTART);
        Wait(1);
        WaitForControl();
    }
    if (GetNumber("PEOPLE", 0) == 0)
        while (ENTITY* const npc = ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities().GetFirst())
            npc->Destroy();
    MAIN_getPlayer()->SetImmortal(true);
    MAIN_getPlayer()->GetArsenal()->AddWeapon("Beretta"_name, {.spare = 24, .rounds = AMMUNITION::FULL_CLIP});
    Tap("1");
    Wait(2);
    if (const char* const spots = std::getenv("SPOTS")) {
        float x, y, z, heading; int used;
        for (const char* at = spots; std::sscanf(at, "%f %f %f %f%n", &x, &y, &z, &heading, &used) == 4; at += used)
            show({x, y, z}, heading, "spot");
        return;
    }
    if (GetNumber("DOORS", 0) != 0) {
        for (PORTAL& portal : PORTAL::GetAll()) {
            portal.settings.closeTime = 1e6f;
            portal.Open(portal.cells[0], true, 1);
        }
        for (const PORTAL& portal : PORTAL::GetAll()) {
            if (std::getenv("DOOR") && !std::strstr(std::getenv("DOOR"), portal.name))
                continue;
            const CELL_BOX& box = portal.box;
            const bool isWide = box.extents.x > box.extents.y;
            std::fprintf(stderr, "PILOT: door %s\n", portal.name);
            for (const float side : {1.0f, -1.0f})
                for (const float beyond : {0.3f, 1.0f, 1.7f}) {
                    const VEC3 way = isWide ? VEC3{0, side, 0} : VEC3{side, 0, 0};
                    show(VEC3{box.centre.x, box.centre.y, box.minimum.z + 1} + way * beyond, ANGLE_headingFromVector(-way.x, -way.y), portal.name);
                }
        }
        return;
    }
    const int only = static_cast<int>(GetNumber("ROOM", -1));
    int number = 0;
    for (const CELL& cell : CELL::GetAll()) {
        const int i = number++;
        if (only >= 0 && i != only)
            continue;
        const VEC3 centre = {(cell.box.minimum.x + cell.box.maximum.x) / 2, (cell.box.minimum.y + cell.box.maximum.y) / 2, cell.box.minimum.z + 1};
        std::fprintf(stderr, "PILOT: room %d at %.1f %.1f\n", i, centre.x, centre.y);
        char name[32];
        std::snprintf(name, sizeof name, "room%02d", i);
        const VEC3 place = goToWall(centre, {0, 1, 0});
        for (float heading : {0.0f, 90.0f, 180.0f, 270.0f})
            show(place, heading, name);
        const VEC3 corner = goToWall(place, {1, 0, 0});
        for (float heading : {0.0f, 45.0f, 90.0f, 135.0f})
            show(corner, heading, name);
    }
});

}  // namespace
