/// Stands in until the real thing is there: parts follow their bones, and faces don't move.
#include "scenery/figures.h"

#include "animation/anim.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "scenery/gamecontext.h"

// Hangs further models on the bones of a body. AddModel makes them and m_parts owns them, Update
// copies the body's visibility, colour and lights to each, and the destructor takes each out of
// the world context before deleting it.
MODEL_CHAR::~MODEL_CHAR()
{
    for (const PART& part : m_parts) {
        GAMECONTEXT_removeModel(GAMECONTEXT_WORLD, part.model);
        VQ_DB_deleteModel(part.model);
    }
}

VQ_MODEL* MODEL_CHAR::AddModel(const char* name, int32_t bone, bool /*isHeadRig*/)
{
    constexpr size_t MOST_PARTS = 4;
    // Refuses before an instance is made, so nothing has to be freed: a negative bone, or a fifth
    // part.
    if (bone < 0 || m_parts.size() == MOST_PARTS || !VQ_DB::loadVQD(name, VQ_LOAD_MODEL))
        return nullptr;
    VQ_MODEL* const model = VQ_DB_createModelInstance(name);
    if (model)
        m_parts.push_back({model, bone});
    return model;
}

void MODEL_CHAR::Update(ANIM& anim, bool refresh)
{
    const VQ_MODEL* const body = GetRenderModel();
    for (const auto& [model, bone] : m_parts) {
        (VQ_MODEL_isEnabled(body) ? VQ_MODEL_enable : VQ_MODEL_disable)(model);
        VQ_MODEL_setColour(model, body->colour[0], body->colour[1], body->colour[2], 1);
        for (VQ_BaseLight* light : body->lights)
            if (light)
                VQ_MODEL_addLight(model, light);
        // Must precede the hierarchy update below, so that it works with the bone's present place.
        if (refresh)
            model->link.local = anim.GetBoneWorldMatrix(bone);
        VQ_MTXLINK_updateHierarchy(&model->link);
    }
}

void MODEL_CHAR::SetTalking(bool /*on*/) {}
