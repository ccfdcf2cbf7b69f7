// What would hide the others from the player, one sees through: himself, and things between him and the eye. Only walls keep
// the eye away.
#include <algorithm>
#include <cmath>
#include <optional>

#include "cameras/camera.h"
#include "collision/constraints.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "render/models/models.h"

namespace {

/// The way to him, that to the crosshair as far as he is away, and what is right before the eye.
class SIGHT
{
public:
    // Row 3 of the view matrix is the eye and row 2 the way it looks. The sphere has its centre
    // NEAR ahead and radius NEAR, so it begins at the eye and covers 0.6 before it. m_ahead is his
    // way projected on the look, so it is never longer than m_toHim before both are shortened.
    SIGHT(const MTX& view, const VEC3& him)
        : m_near(MTX_getRow(view, 3) + MTX_getRow(view, 2) * NEAR, NEAR, nullptr),
          m_toHim(MakeWay(MTX_getRow(view, 3), him - MTX_getRow(view, 3))),
          m_ahead(MakeWay(MTX_getRow(view, 3), MTX_getRow(view, 2) * dot(him - MTX_getRow(view, 3), MTX_getRow(view, 2))))
    {
    }
    bool IsHiddenBy(const FURNITURE& thing) const
    {
        // A cheap test first, so that the shapes of far things are not looked at. With a ball of
        // radius 1 and a way of 2.55 the reach is 1 + 0.3 + 2.55 + 0.15 = 4, and squares are
        // compared to spare the root.
        const BALL ball = thing.GetBoundingSphere();
        const float reach = ball.radius + NEAR + m_toHim.length + WIDTH;
        return VEC3_distanceSq(&ball.centre, &m_toHim.position) < reach * reach &&
               std::ranges::any_of(thing.shapes, [&](const LOOSE_OBJECT::SHAPE& shape) {
                   // One touch between one shape and one of the three parts is enough, and the
                   // search stops there.
                   return std::ranges::any_of(std::initializer_list<const CPrimitive*>{&m_near, &m_toHim, &m_ahead}, [&](const CPrimitive* part) {
                       return CONSTRAINTS::PrimitivesTouch(*part, *shape.primitive);
                   });
               });
    }
    /// Somebody between them.
    bool IsHiddenBy(const NPC& person) const
    {
        constexpr float STOUT = 0.2f;
        VEC3 head;
        // head is only good when the bone was found, so this has to come before it is used.
        if (!person.IsActive() || !person.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head))
            return false;
        const VEC3 hips = person.GetPosition(), way = head - hips;
        // A person counts as one capsule from hips to head; arms and legs do not hide anything.
        // Unlike for furniture, m_ahead is left out: somebody under the crosshair stays solid
        // unless he is also before the eye or on the way to the player.
        CCapsule body(hips, STOUT, VEC3_length(&way), nullptr);
        body.axis = Unit(way);
        return CONSTRAINTS::PrimitivesTouch(m_near, body) || CONSTRAINTS::PrimitivesTouch(m_toHim, body);
    }

private:
    static constexpr float NEAR = 0.3f, WIDTH = 0.15f, BEFORE_HIM = 0.45f;

    static CCapsule MakeWay(const VEC3& eye, const VEC3& way)
    {
        // The way stops BEFORE_HIM short, so that what he leans on or stands against does not
        // count: from 3 away it is 2.55 long. Nearer than 0.45 the length is held at 0, as a
        // negative one would make no capsule.
        CCapsule capsule(eye, WIDTH, std::max(VEC3_length(&way) - BEFORE_HIM, 0.0f), nullptr);
        capsule.axis = Unit(way);
        return capsule;
    }

    CSphere m_near;
    CCapsule m_toHim, m_ahead;
};

}  // namespace

void PLAYER::SetTransparency(float share)
{
    // Kept here even when there is no model, because ShowFigure takes its next step from this
    // value and not from the figure's.
    m_view.transparency = share;
    if (VQ_MODEL* const figure = m_anim.model.GetRenderModel())
        figure->transparency = share;
}

/// Somebody whom he fights.
bool PLAYER::HidesSomebody(const VEC3& eye) const
{
    constexpr float FARTHEST = 20;
    const auto isHidden = [&](const NPC& npc, const VEC3& point) {
        const VEC3 way = point - eye;
        HIT_RESULT hit;
        // Both must hold: his own bones lie between the eye and the point, and nothing else does.
        // Somebody behind a wall is not worth fading for. The clear line starts from the point, so
        // it is given the cell of the NPC and not that of the eye.
        return m_anim.HitTestBones(CLineSegment(eye, Unit(way), VEC3_length(&way)), &hit) != ANIM_PART_NONE &&
               COLLIS_isClear(point, eye, npc.cell, SEEN_BY_BULLETS);
    };
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& npc = static_cast<const NPC&>(*entity);
        const VEC3 hips = npc.GetPosition();
        VEC3 head;
        // The cheap questions come first, the casts last. Two points stand for the body: the head,
        // and the middle between head and hips, for example 1.35 high when they are at 1.7 and 1.
        if (npc.IsHostile() && npc.IsActive() && !npc.IsDead() && VEC3_distanceSq(&hips, &eye) < FARTHEST * FARTHEST &&
            npc.GetBonePosition(ANIM_BONE_SKEL_HEAD, &head) && (isHidden(npc, head) || isHidden(npc, (head + hips) * 0.5f)))
            return true;
    }
    return false;
}

/// Through a scope, behind a mounted gun, or with the eye in his head he is not in the picture, nor is what he holds. Close
/// before the eye one sees through him, as where he hides what he aims at.
void PLAYER::ShowFigure(const CAMERA& camera)
{
    constexpr float NEAR = 0.75f, NEAREST = 0.2f, WIDTH = 0.14f, WIDER = 0.2f, FAINT = 0.55f, NEARER = 0.6f, PACE = 5;
    const VEC3 forward = MTX_getRow(camera.GetMatrix(), 2), eye = camera.GetPosition() - forward * camera.GetStepBack(),
               way = m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) - eye;
    const float distance = VEC3_length(&way), ahead = dot(way, forward);
    // The distance of his head from the line of sight, by Pythagoras: 1.25 away and 1.24 ahead
    // gives about 0.158. Rounding can make the difference a little negative, and the root of that
    // would be no number, hence the 0.
    const float aside = std::sqrt(std::max(distance * distance - ahead * ahead, 0.0f)), step = PACE * m_realTime;
    // Two widths keep him from flickering at the edge. At 0.158 aside a solid figure stays solid,
    // but one that is already fading stays faint until he is 0.2 aside.
    const bool hidesCrosshair = (m_zoom.isOn || m_action.isReady) && ahead > 0 && aside < (m_view.transparency > 0 ? WIDER : WIDTH);
    const bool isInTheWay = distance < NEAR || hidesCrosshair || (m_zoom.isOn && HidesSomebody(eye));
    // The nearer, the fainter: 0.55 from 0.75 away and beyond, 0.85 at 0.25, and 1 at nothing.
    const float wanted = isInTheWay ? FAINT + std::max(NEAR - distance, 0.0f) * NEARER : 0;
    // Eased by at most step, so going from solid to 0.55 takes 0.11 seconds; the clamp also keeps
    // it from running past what is wanted.
    SetTransparency(m_view.transparency + std::clamp(wanted - m_view.transparency, -step, step));
    const bool isSeen = !m_zoom.isScopeShown && m_mode != PLAYER_MODE::MOUNTED && distance > NEAREST;
    // isSeen and hidden being equal means that the model is in the wrong state, so SetVisible is
    // called only on a change.
    if (isSeen == ((m_anim.model.flags & MODEL_HIDDEN) != 0))
        m_anim.model.SetVisible(isSeen);
}

/// Without a camera of his own, as in a film, all is solid again.
void PLAYER::ShowThrough(const CAMERA* camera)
{
    constexpr float MOST = 0.8f, PERSON = 0.6f, PACE = 5;
    // Empty without a camera. Then everything below wants 0, and what was faint comes back at the
    // usual pace rather than at once.
    std::optional<SIGHT> sight;
    if (camera)
        sight.emplace(camera->GetMatrix(), m_anim.GetBoneWorldPosition(ANIM_BONE_SKEL_NECK));
    const float step = PACE * m_realTime;
    const auto show = [&](VQ_MODEL* model, float wanted) {
        // Nothing is done for a thing without a model or one that is already there. Otherwise it
        // goes one step towards what is wanted: up to 0.8 in 0.16 seconds, and back as fast.
        if (model && wanted != model->transparency)
            model->transparency += std::clamp(wanted - model->transparency, -step, step);
    };
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("NPCS"_name)->GetEntities()); const ENTITY* entity = pass.Next();) {
        const auto& npc = static_cast<const NPC&>(*entity);
        // An NPC may share the player's own m_anim. That figure belongs to ShowFigure, and two
        // hands on one transparency would pull it to and fro.
        if (npc.GetAnim() && npc.GetAnim() != &m_anim)
            show(npc.GetAnim()->model.GetRenderModel(), sight && sight->IsHiddenBy(npc) ? PERSON : 0);
    }
    for (LINKEDLIST<ENTITY>::PASS pass(ENTITY_MANAGER::FindManager("Furniture"_name)->GetEntities()); ENTITY* entity = pass.Next();) {
        auto& thing = static_cast<FURNITURE&>(*entity);
        // What somebody holds is left alone. A closed door is still passed on, with 0 wanted, so
        // one that was faint while open turns solid again after it shuts.
        if (!thing.holder)
            show(thing.GetModel(), sight && !thing.IsClosedDoor() && sight->IsHiddenBy(thing) ? MOST : 0);
    }
}
