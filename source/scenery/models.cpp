/// Stands in until the real thing is there.
#include "scenery/models.h"

#include "render/database/database.h"
#include "render/models/models.h"
#include "world/cell.h"

// Joins a render model to the visibility and colour of its owner. LoadModel makes an instance and
// owns it, SetRenderModel only borrows one, and the ownership flag decides whether the destructor
// deletes it. Update then settles each time whether it shows, in which colour, and where.
MODEL::~MODEL()
{
    if (flags & MODEL_OWNS_RENDER_MODEL)
        VQ_DB_deleteModel(m_model);
}

void MODEL::SetRenderModel(VQ_MODEL* model, float /*scale*/)
{
    if (!model)
        return;
    m_model = model;
    // LoadModel sets the flag again after this call, so the order there matters.
    flags &= ~MODEL_OWNS_RENDER_MODEL;
}

bool MODEL::LoadModel(const char* name, float scale)
{
    VQ_MODEL* const model = VQ_DB::loadVQD(name, VQ_LOAD_MODEL) ? VQ_DB_createModelInstance(name) : nullptr;
    // When loading fails this gets null and leaves the former model in place.
    SetRenderModel(model, scale);
    if (model)
        flags |= MODEL_OWNS_RENDER_MODEL;
    return model;
}

void MODEL::SetBoundingSphere(const VEC3& /*centre*/, float /*radius*/) {}

void MODEL::SetVisible(bool visible)
{
    flags = visible ? flags & ~MODEL_HIDDEN : flags | MODEL_HIDDEN;
    if (m_model)
        (visible ? VQ_MODEL_enable : VQ_MODEL_disable)(m_model);
}

void MODEL::SetShadowFlags(bool /*casts*/, bool /*always*/) {}

static void setColour(uint32_t& flags, uint32_t flag, VEC3& own, bool on, const VEC3* colour)
{
    flags = on ? flags | flag : flags & ~flag;
    // The colour is stored even when the override is switched off; null keeps the old one.
    if (colour)
        own = *colour;
}

void MODEL::OverrideColourA(bool on, const VEC3* colour)
{
    setColour(flags, MODEL_COLOUR_A_GIVEN, m_colourA, on, colour);
}

void MODEL::OverrideColourB(bool on, const VEC3* colour)
{
    setColour(flags, MODEL_COLOUR_B_GIVEN, m_colourB, on, colour);
}

void MODEL::OverrideColourC(bool on, const VEC3* colour)
{
    setColour(flags, MODEL_COLOUR_C_GIVEN, m_colourC, on, colour);
}

void MODEL::Update(const CELL* cell, const Arsenal* /*hands*/, bool refresh)
{
    if (!m_model)
        return;
    // Without a cell, only the hidden flag counts.
    const bool isShown = !(flags & MODEL_HIDDEN) && !(cell && !(cell->flags & CELL_DRAWN));
    (isShown ? VQ_MODEL_enable : VQ_MODEL_disable)(m_model);
    CELL_COLOURS colours;
    // Samples lie on a scale that 255 stretches and the next call divides out again: 0.5 becomes
    // 127.5, then 0.5. Without a sample the last colour stays.
    if (cell && cell->SampleColourMap(MTX_getRow(m_model->link.world, 3), &colours) && !(flags & MODEL_COLOUR_A_GIVEN))
        m_colourA = colours.diffuse * 255;
    VQ_MODEL_setColour(m_model, m_colourA.x / 255, m_colourA.y / 255, m_colourA.z / 255, 1);
    if (refresh) {
        VQ_MODEL_setObjectsFromSkeleton(m_model);
        VQ_MTXLINK_updateHierarchy(&m_model->link);
    }
}
