// How the pilot fights.
#include <cmath>

#include "animation/bones.h"
#include "base/maths/random.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "render/cameras/cameras.h"
#include "tools/pilot/pilot.h"

void PILOT::RemovePeople()
{
    ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
    while (ENTITY* const npc = people ? people->GetEntities().GetFirst() : nullptr)
        npc->Destroy();
}

bool PILOT::IsSomebody(const char* name)
{
    const NPC* const npc = NPC::Find(HASHNAME(name));
    return npc && npc->IsActive() && !npc->IsDead();
}

namespace {

bool sees(const VEC3& point)
{
    const PLAYER& player = *MAIN_getPlayer();
    VEC3 eyes = player.GetPosition();
    eyes.z += 0.5f;
    return !COLLIS_isWallBetween(eyes, point, player.cell, SEEN_BY_BULLETS);
}

/// The head, or whatever of him can be hit. False: nothing.
bool findTarget(const NPC& npc, VEC3* point)
{
    for (const int32_t bone : {ANIM_BONE_SKEL_HEAD, ANIM_BONE_SKEL_UPPER_SPINE, ANIM_BONE_SKEL_HIPS})
        if (npc.GetBonePosition(bone, point) && sees(*point))
            return true;
    return false;
}

}  // namespace

NPC* PILOT::FindEnemy(float distance)
{
    ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager("NPCS"_name);
    NPC* nearest = nullptr;
    float best = distance * distance;
    if (!people || !MAIN_getPlayer())
        return nullptr;
    LINKEDLIST<ENTITY>::PASS pass(people->GetEntities());
    while (ENTITY* const entity = pass.Next()) {
        NPC& npc = static_cast<NPC&>(*entity);
        const VEC3 place = npc.GetPosition(), here = GetPlace();
        const float away = VEC3_distanceSq(&place, &here);
        VEC3 target;
        if (away >= best || !npc.IsActive() || npc.IsDead() || !npc.IsHostile() || !findTarget(npc, &target))
            continue;
        best = away;
        nearest = &npc;
    }
    return nearest;
}

static bool isAiming()
{
    const VQ_Camera* const view = CAMERAS::GetPlayerRenderCamera();
    return view && MAIN_getPlayer() && VQ_CAMERA_getFovX(view) < CAMERA_getFovRadians() * 0.99f;
}

/// One press begins it, the next one ends it; while he loads neither counts.
static void aim()
{
    if (!isAiming())
        PILOT::Tap("mouse right");
}

static void endAiming()
{
    for (int i = 0; i < 4 && isAiming(); ++i) {
        PILOT::Tap("mouse right");
        PILOT::WaitUntil([] { return !isAiming(); }, 1);
    }
}

namespace {

/// How far he aims past them. With CLUMSY=2 he is as good as most: up to so many degrees, and 0.4 s late for each new one.
class HAND
{
public:
    PILOT::TURN GetError(const NPC& enemy)
    {
        constexpr float STEADY = 0.5f, LATE = 0.4f;
        m_left -= PILOT::FRAME;
        if (const HASHNAME name = enemy.GetNameHash(); name != m_enemy) {
            m_enemy = name;
            m_late = m_clumsy > 0 ? LATE : 0;
        }
        m_late -= PILOT::FRAME;
        if (m_left < 0) {
            m_left = STEADY;
            m_error = {RAND_getFloat(-m_clumsy, m_clumsy), RAND_getFloat(-m_clumsy, m_clumsy)};
        }
        return m_error;
    }
    bool IsReady() const { return m_late <= 0; }

private:
    const float m_clumsy = GetNumber("CLUMSY", 0);
    HASHNAME m_enemy;
    float m_left = 0, m_late = 0;
    PILOT::TURN m_error = {};
};

}  // namespace

void PILOT::Fight(float seconds, float distance)
{
    constexpr float CALM = 4, SHOT_EVERY = 0.25f, NEAR = 1, ELBOW = 1.3f;
    float calm = 0, sinceShot = 0;
    HAND hand;
    aim();
    for (; seconds > 0 && calm < CALM && MAIN_getPlayer() && !HasDied(); seconds -= FRAME) {
        const NPC* const enemy = FindEnemy(distance);
        calm = enemy ? 0 : calm + FRAME;
        sinceShot += FRAME;
        if (enemy) {
            VEC3 target;
            findTarget(*enemy, &target);
            const TURN error = hand.GetError(*enemy), exact = FindTurn(target);
            const TURN left = {exact.heading + error.heading, exact.pitch + error.pitch};
            TurnBy(left);
            const VEC3 way = enemy->GetPosition() - GetPlace();
            if (sinceShot > SHOT_EVERY && std::hypot(way.x, way.y) < ELBOW) {
                Tap("v", 0.3f);
                sinceShot = 0;
            } else if (hand.IsReady() && sinceShot > SHOT_EVERY && std::abs(left.heading) < NEAR &&
                       std::abs(left.pitch) < NEAR) {
                Tap("mouse left", 3 * FRAME);
                sinceShot = 0;
            }
        }
        Wait(FRAME);
    }
    endAiming();
}

/// Keys crouch while one holds them, the pad until the next press.
static void crouch(bool on)
{
    if (PILOT::HasPad())
        PILOT::Tap("left ctrl");
    else
        on ? PILOT::Hold("left ctrl") : PILOT::Release("left ctrl");
}

bool PILOT::StrikeFromBehind(const char* name, float seconds)
{
    constexpr float REACH = 1.1f;
    crouch(true);
    Hold("w");
    for (; seconds > 0 && IsSomebody(name) && !HasDied(); seconds -= FRAME) {
        const NPC& man = *NPC::Find(HASHNAME(name));
        const VEC3 place = man.GetPosition();
        TurnBy(FindTurn({place.x, place.y, GetPlace().z + 0.2f}));
        if (std::hypot(place.x - GetPlace().x, place.y - GetPlace().y) < REACH)
            Tap("v", 0.3f);
        Wait(FRAME);
    }
    Release("w");
    crouch(false);
    return !IsSomebody(name);
}

/// What lies there, some metres away. The list is no longer looked through when he goes: a death would delete it.
static bool findGun(VEC3* place)
{
    constexpr float FAR = 4;
    ENTITY_MANAGER* const things = ENTITY_MANAGER::FindManager("FURNITURE"_name);
    const VEC3 here = PILOT::GetPlace();
    float best = FAR * FAR;
    if (!things)
        return false;
    LINKEDLIST<ENTITY>::PASS pass(things->GetEntities());
    while (ENTITY* const entity = pass.Next()) {
        const FURNITURE& piece = static_cast<FURNITURE&>(*entity);
        const VEC3 there = piece.GetPosition();
        const float away = VEC3_distanceSq(&there, &here);
        if (piece.type == CELLENTITY_WEAPON && !(piece.flags & FURNITURE_HIDDEN) && away < best)
            best = away, *place = there;
    }
    return best < FAR * FAR;
}

void PILOT::TakeGun()
{
    VEC3 gun = {};
    if (MAIN_getPlayer()->GetArsenal()->GetCurrentGun(Arsenal::RIGHT) || !findGun(&gun))
        return;
    TryToGo(gun.x, gun.y, 8, 0.6f);
    Tap("f");
    Wait(0.7f);
}
