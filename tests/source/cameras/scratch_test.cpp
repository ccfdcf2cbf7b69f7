#include <cstdio>
#include "animation/bones.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "navigation/cover.h"
#include "navigation/node.h"
#include "tests/support/player_test.h"
#include "weapons/arsenal.h"
#include "world/portal.h"
namespace {
using enum CONTROL_ACTION;
struct LEVEL_PART { const char* path; int32_t section; };
class ScratchTest : public PlayerTest, public testing::WithParamInterface<LEVEL_PART>
{
protected:
    ScratchTest() : PlayerTest(GetParam().path, Device::KEYBOARD, GetParam().section)
    {
        ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
        while (ENTITY* const npc = people->GetEntities().GetFirst())
            npc->Destroy();
        for (PORTAL& portal : PORTAL::GetAll()) {
            portal.settings.closeTime = 1e6f;
            portal.Open(portal.cells[0], true, 1);
        }
        GetPlayer().SetImmortal(true);
        GetPlayer().GetArsenal()->AddWeapon("Beretta"_name, {.spare = 24, .rounds = AMMUNITION::FULL_CLIP});
        Tap(WEAPON_1);
        Step(2);
        frameTime = 1 / 30.0f;
    }
    static float Free(const VEC3& from, const VEC3& to)
    {
        SEGMENTCOLLIDER cast;
        const VEC3 way = to - from;
        const bool hit = cast.CollideSegment({.start = from, .end = to, .cell = CELL::FindByPosition(from),
                                       .kinds = 1 << CELLENTITY_FURNITURE, .seenBy = SEEN_BY_ALL | SEEN_BY_BULLETS});
        const VEC3 path = cast.hitPoint - from;
        return hit ? VEC3_length(&path) / VEC3_length(&way) : 1;
    }
};
TEST_P(ScratchTest, Crates)
{
    int seen = 0, blocked = 0, raised[8] = {}, sides[4] = {};
    const bool zoom = std::getenv("ZOOM");
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NAVNODE"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& node = static_cast<const NAVNODE&>(*entity);
        if (!node.cover || node.cover->standing)
            continue;
        for (float turn : {-40.f, -20.f, 0.f, 20.f, 40.f})
            for (float far : {4.f, 8.f}) {
                const VEC3 place = node.position + VEC3{0, 0, 1};
                const VEC3 target = place + ANGLE_getFacing(node.cover->angle + turn) * far + VEC3{0, 0, 0.2f};
                if (!CELL::FindByPosition(target)) continue;
                GetPlayer().SetPosition(place, node.cover->angle + turn);
                CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(node.cover->angle + turn);
                Step(0.4f);
                if (zoom) Tap(ZOOM);
                LookAt(target, 0.6f);
                if (!zoom) { Tap(ATTACK); Step(0.3f); }
                VEC3 aim;
                TARGET_getAimPoint(&aim, 0, 0);
                const VEC3 eye = CAMERAS::GetPlayerCamera()->GetPosition(), muzzle = GetPlayer().GetArsenal()->GetHandModel(Arsenal::RIGHT)->GetFirePoint();
                VEC3 a = target - eye, b = aim - eye;
                if (VEC3_length(&b) < VEC3_length(&a) - 0.3f) { if (zoom) Tap(ZOOM); continue; }
                ++seen;
                const float free = Free(muzzle, target);
                if (free < 0.98f) {
                    ++blocked;
                    std::printf("BLOCK %s %.2f %.2f cover %.0f turn %.0f far %.0f eye %.2f muzzle %.2f free %.2f m:", node.GetName(), place.x, place.y, node.cover->angle, turn, far, eye.z, muzzle.z, free * far);
                    for (int i = 0; i < 8; ++i) { bool f = Free(muzzle + VEC3{0, 0, 0.1f * i}, target) >= 0.98f; raised[i] += f; std::printf(" %d", f); }
                    const VEC3 left = MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 0);
                    for (int i = 0; i < 4; ++i) { bool f = Free(muzzle + left * (-0.2f * (i + 1)), target) >= 0.98f; sides[i] += f; std::printf(" s%d", f); }
                    std::printf("\n");
                }
                if (zoom) Tap(ZOOM);
            }
    }
    std::printf("SUM seen %d blocked %d raised %d %d %d %d %d %d %d %d sides %d %d %d %d\n", seen, blocked, raised[0], raised[1], raised[2], raised[3], raised[4], raised[5], raised[6], raised[7], sides[0], sides[1], sides[2], sides[3]);
}
TEST_P(ScratchTest, Cover)
{
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NAVNODE"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& node = static_cast<const NAVNODE&>(*entity);
        if (!node.cover || node.cover->standing)
            continue;
        for (const CONTROL_ACTION way : {LEFT, RIGHT}) {
        const VEC3 place = node.position + VEC3{0, 0, 1};
        GetPlayer().SetPosition(place + VEC3{0, 0, 0}, node.cover->angle);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(node.cover->angle);
        Step(0.5f);
        Tap(COVER);
        Step(2);
        if (!GetPlayer().IsBehindCover()) { std::printf("MOVE %s none\n", node.GetName()); continue; }
        Tap(ZOOM);
        Step(1);
        float last = 0, most = 0, lo = 9, hi = -9, covered = 0; std::string line;
        const auto head = [&] {
            const MTX& view = CAMERAS::GetPlayerCamera()->GetMatrix();
            const VEC3 w = GetPlayer().GetAnimation()->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) - MTX_getRow(view, 3);
            return VEC3{-dot(w, MTX_getRow(view, 0)), dot(w, MTX_getRow(view, 1)), dot(w, MTX_getRow(view, 2))};
        };
        last = head().x;
        for (int push = 0; push < 5; ++push) {
            Hold(way);
            for (int i = 0; i < 6; ++i) { StepFrame(); const VEC3 h = head(); most = std::max(most, std::abs(h.x - last)); last = h.x; lo = std::min(lo, h.x); hi = std::max(hi, h.x); covered += std::hypot(h.x, h.y) < 0.16f; }
            Release(way);
            for (int i = 0; i < 12; ++i) { StepFrame(); const VEC3 h = head(); most = std::max(most, std::abs(h.x - last)); last = h.x; lo = std::min(lo, h.x); hi = std::max(hi, h.x); covered += std::hypot(h.x, h.y) < 0.16f; }
            char t[40]; std::snprintf(t, sizeof t, " %.2f", last); line += t;
        }
        std::printf("MOVE %s %s at %.1f %.1f cover %.0f: covered %.0f from %.2f to %.2f step %.2f |%s\n", node.GetName(), way == LEFT ? "left" : "right", place.x, place.y, node.cover->angle, covered, lo, hi, most, line.c_str());
        Tap(ZOOM);
        Step(0.5f);
        Tap(COVER);
        Step(0.3f);
        }
    }
}
TEST_P(ScratchTest, Keep)
{
    float sum = 0, worst = 0; int n = 0;
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NAVNODE"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& node = static_cast<const NAVNODE&>(*entity);
        if (!node.cover || node.cover->standing)
            continue;
        for (bool cover : {false, true}) {
        GetPlayer().SetPosition(node.position + VEC3{0, 0, 1}, node.cover->angle);
        CAMERAS::GetPlayerCamera()->SetOrbitFromHeading(node.cover->angle);
        Step(0.5f);
        if (cover) { Tap(COVER); Step(2); if (!GetPlayer().IsBehindCover()) continue; }
        LookAt(node.position + ANGLE_getFacing(node.cover->angle + 10) * 7 + VEC3{0, 0, 1}, 0.6f);
        Step(0.3f);
        VEC3 a;
        TARGET_getAimPoint(&a, 0, 0);
        const auto angle = [&] {
            const VEC3 w = Unit(a - CAMERAS::GetPlayerCamera()->GetPosition());
            return std::acos(std::min(dot(w, MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2)), 1.0f)) * TO_DEGREES; };
        const VEC3 he = GetPlayer().GetPosition();
        const float far = std::sqrt(VEC3_distanceSq(&a, &he)), before = angle();
        float most = 0;
        Tap(ZOOM);
        for (int i = 0; i < 30; ++i) { StepFrame(); most = std::max(most, angle()); }
        const float out = angle();
        Tap(ZOOM);
        Step(1);
        std::printf("KEEP %s %s far %.1f: before %.2f, on the way %.2f, aiming %.2f, back %.2f\n", node.GetName(), cover ? "cover" : "open", far, before, most, out, angle());
        if (far > 2.5f) { sum += out; ++n; worst = std::max(worst, out); }
        if (cover) { Tap(COVER); Step(0.3f); }
        }
    }
    std::printf("KEEP SUM mean %.2f worst %.2f of %d\n", sum / n, worst, n);
}
INSTANTIATE_TEST_SUITE_P(SampleGame, ScratchTest, testing::Values(LEVEL_PART{"places/docks/m02", 3}, LEVEL_PART{"places/breakwater/m19", 2}));
}
