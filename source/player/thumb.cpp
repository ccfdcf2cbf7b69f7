// A thumb is no mouse: with the pad the view turns slower over somebody whom he can hit, and goes a little way with him.
#include <algorithm>
#include <cmath>

#include "base/maths/angles.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "npcs/npc.h"
#include "player/player.h"

namespace {

/// Somebody beside the crosshair. Closeness 1: it is on him.
struct TARGET_NEAR { const NPC* npc = nullptr; float closeness = 0, distance = 0; };

TARGET_NEAR measure(const NPC& npc, const MTX& view, bool hasScope)
{
    constexpr float NEAREST = 3.5f, WHOLE = 7, FARTHEST = 60, BODY = 0.15f, BESIDE = 0.3f, SHARE = 0.02f, IN_SCOPE = 0.004f;
    // From here all is measured from the eye; the distance is that along the look, so somebody
    // behind has a negative one and drops out.
    const VEC3 eye = MTX_getRow(view, 3), hips = npc.GetPosition() - eye;
    const float distance = dot(hips, MTX_getRow(view, 2));
    VEC3 head;
    if (distance < NEAREST || distance > FARTHEST || !npc.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head))
        return {};
    head -= eye;
    // Leaves out the depth: what remains is how far something lies beside the crosshair, which is
    // at 0, 0.
    const auto getAside = [&](const VEC3& way) { return VEC3{dot(way, MTX_getRow(view, 0)), dot(way, MTX_getRow(view, 1)), 0}; };
    const VEC3 from = getAside(hips), back = getAside(head) - from;
    // The point of the line from hips to head that is nearest the crosshair, held between its
    // ends. The tolerance keeps a line seen end on from dividing by zero.
    const float share = std::clamp(-dot(from, back) / std::max(dot(back, back), MATH_TOLERANCE), 0.0f, 1.0f);
    const VEC3 nearest = from + back * share;
    // The allowance grows with distance. At 10 without a scope it is 0.3 + 0.2 = 0.5, so somebody
    // 0.4 aside gets 1 - 0.25 / 0.5 = 0.5.
    const float closeness = 1 - (VEC3_length(&nearest) - BODY) / (BESIDE + distance * (hasScope ? IN_SCOPE : SHARE));
    // The cast is made only for those near enough to the crosshair.
    const bool isSeen = closeness > 0 && COLLIS_isClear(eye + head, eye, npc.cell, SEEN_BY_BULLETS);
    // Who is near is wide enough: there the stick would seem to stick.
    return {&npc, isSeen ? std::min({closeness, 1.0f, (distance - NEAREST) / (WHOLE - NEAREST)}) : 0, distance};
}

TARGET_NEAR findTarget(const MTX& view, bool hasScope)
{
    TARGET_NEAR best;
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& npc = static_cast<const NPC&>(*entity);
        if (!npc.IsActive() || npc.IsDead() || !npc.IsHostile())
            continue;
        // Best begins at 0, so somebody hidden or too far aside is never chosen, and npc stays
        // null if nobody is.
        if (const TARGET_NEAR found = measure(npc, view, hasScope); found.closeness > best.closeness)
            best = found;
    }
    return best;
}

}  // namespace

void PLAYER::HelpThumb(const CAMERA& camera, LOOK_STEP& look)
{
    constexpr float SLOWER = 0.65f, ALONG = 0.8f, JUMP = 0.3f;
    const MTX& view = camera.GetMatrix();
    const TARGET_NEAR target = GetGun() && CanShootFromHere() ? findTarget(view, IsScopeShown()) : TARGET_NEAR{};
    auto& [name, place] = m_look.target;
    const VEC3 before = place;
    // Compared before name is overwritten on the next line.
    const bool isSame = target.npc && name == target.npc->GetNameHash();
    name = target.npc ? target.npc->GetNameHash() : HASHNAME();
    // Kept relative to the view's target, so it changes by his steps against the player's. It is
    // stored even when no help follows, so that the next difference spans one step only.
    place = target.npc ? target.npc->GetPosition() - m_view.target : VEC3{};
    // With the stick at rest and no zoom the view does not move by itself.
    if (!target.npc || (look.x == 0 && look.y == 0 && !m_zoom.isOn))
        return;
    look = {look.x * (1 - SLOWER * target.closeness), look.y * (1 - SLOWER * target.closeness)};
    const VEC3 way = place - before;
    // A leap of 0.3 or more in one step is not followed. Otherwise, 0.1 aside at a distance of 10
    // is 0.57 degrees, of which the view goes 0.46 at closeness 1.
    if (isSame && VEC3_length(&way) < JUMP)
        look.x -= dot(way, MTX_getRow(view, 0)) / target.distance * TO_DEGREES * ALONG * target.closeness;
}
