// With MISSING set: who stands or lies in plain sight has to be in the picture, too. A line for each who is not.
#include <cstdio>
#include <cstdlib>
#include <map>

#include "animation/bones.h"
#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "npcs/corpse.h"
#include "npcs/npc.h"
#include "render/cameras/cameras.h"
#include "render/cameras/distances.h"
#include "render/models/models.h"
#include "render/scenes/scenes.h"
#include "tools/pilot/pilot.h"

namespace {

/// Of his bones that are far from each other, at least two.
bool isInPlainSight(const ANIM& figure, const VQ_Camera& camera, CELL* cell)
{
    constexpr float SIZE = 0.1f;
    const VEC3 eye = MTX_getRow(camera.matrix, 3);
    int seen = 0;
    for (const int32_t bone : {ANIM_BONE_SKEL_HEAD, ANIM_BONE_SKEL_HIPS, ANIM_BONE_SKEL_LEFT_SHIN,
                               ANIM_BONE_SKEL_RIGHT_SHIN, ANIM_BONE_SKEL_LEFT_HAND, ANIM_BONE_SKEL_RIGHT_HAND}) {
        const VEC3 place = figure.GetBoneWorldPosition(bone);
        seen += VQ_CAMERA_testSphere(&place, &camera, SIZE) == VQ_INSIDE && COLLIS_isClear(eye, place, cell, SEEN_BY_ALL);
    }
    return seen >= 2;
}

const char* findReason(const VQ_MODEL& model, const VQ_Camera& camera)
{
    if (!VQ_MODEL_isEnabled(&model))
        return "is left out";
    for (const VQ_OBJECT* object : model.getObjects()) {
        const auto [centre, radius] = VQ_SM_TFC_worldSphere(object);
        if (camera.hidden.Hide(centre, radius))
            return "is taken for hidden";
        if (!VQ_SM_TFC_testObject(object, &camera))
            return "is taken for out of view";
    }
    return nullptr;
}

void check(const ENTITY& entity, const ANIM* figure)
{
    constexpr int SHORT = 4;  // he has come into view just now
    static std::map<const ENTITY*, int> frames;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const VQ_MODEL* const model = figure ? figure->model.GetRenderModel() : nullptr;
    if (!camera || !model || !camera->IsDrawn() || !camera->GetCell())
        return;
    const char* const reason = findReason(*model, *camera->GetRenderCamera());
    const bool isMissing = reason && isInPlainSight(*figure, *camera->GetRenderCamera(), camera->GetCell());
    int& count = frames[&entity];
    count = isMissing ? count + 1 : 0;
    if (count != SHORT)
        return;
    const VEC3 place = figure->GetPosition(), eye = camera->GetPosition();
    std::fprintf(stderr, "MISSING: %s at %.1f %.1f %.1f %s, seen from %.1f %.1f %.1f\n", entity.GetName(), place.x,
                 place.y, place.z, reason, eye.x, eye.y, eye.z);
}

void checkAll(HASHNAME manager, const ANIM* (*getFigure)(const ENTITY&))
{
    ENTITY_MANAGER* const people = ENTITY_MANAGER::FindManager(manager);
    if (!people)
        return;
    LINKEDLIST<ENTITY>::PASS pass(people->GetEntities());
    while (const ENTITY* const entity = pass.Next())
        check(*entity, getFigure(*entity));
}

}  // namespace

void PILOT::FindMissing()
{
    static const bool IS_WANTED = std::getenv("MISSING");
    if (!IS_WANTED)
        return;
    checkAll("NPCS"_name, [](const ENTITY& entity) -> const ANIM* {
        const auto& npc = static_cast<const NPC&>(entity);
        return npc.IsActive() ? npc.GetAnim() : nullptr;
    });
    checkAll("CORPSEs"_name,
             [](const ENTITY& entity) -> const ANIM* { return static_cast<const CORPSE&>(entity).rig.character; });
}
