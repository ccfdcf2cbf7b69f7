/// Stands in until the real thing is there.
#include "furniture/furniture.h"

#include <algorithm>
#include <cstring>

#include "base/strings/strings.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "render/database/database.h"
#include "render/models/models.h"
#include "scenery/gamecontext.h"
#include "world/cell.h"
#include "world/portal.h"

namespace {

constexpr float TO_RADIANS = MATH_PI / 180;

constinit ENTITY_MANAGER* s_furniture = nullptr;

MTX makeMatrix(const INSTANCE_RECORD& record)
{
    const VEC3 turn = INSTANCE_FILE::GetRotation(record) * TO_RADIANS;
    MTX rotation, scaling, matrix;
    MTX_fromEuler(&rotation, turn.x, turn.y, turn.z);
    MTX_scaling(&scaling, record.scale.x, record.scale.y, record.scale.z);
    MTX_mul(&scaling, &rotation, &matrix);
    MTX_setPosition(&matrix, record.position);
    return matrix;
}

}  // namespace

void FURNITURE::LevelOpen()
{
    s_furniture = new ENTITY_MANAGER("Furniture", sizeof(FURNITURE), 100, 100);
}

void FURNITURE::LevelClose()
{
    delete s_furniture;
    s_furniture = nullptr;
}

bool FURNITURE::FindModel(const INSTANCE_RECORD& record, const void* base, char* path)
{
    const char* name = INSTANCE_FILE::GetModel(record, base);
    if (!LEVEL::GetIni()->FindInFolders("furn", LEVEL::GetFolder(), name, ".vqd", path))
        return false;
    std::strcat(path, name);  // FindInFolders has seen that it fits
    return true;
}

FURNITURE* FURNITURE::CreateInstance(CELL* cell, const void* base, const INSTANCE_RECORD& record)
{
    char path[FILE_MAX_FILENAME], name[ENTITY::NAME_SIZE];
    const bool isLoaded = FindModel(record, base, path) && VQ_DB::loadVQD(path, VQ_LOAD_MODEL);
    VQ_MODEL* const model = isLoaded ? VQ_DB_createModelInstance(path) : nullptr;
    if (!model) {
        DEBUG_printf("FURNITURE > Could not load furniture model %s (%s) from %s\n",
                     INSTANCE_FILE::GetModel(record, base), INSTANCE_FILE::GetName(record, base),
                     cell ? cell->name : "a PORTAL");
        return nullptr;
    }
    STRING_copyBounded(name, INSTANCE_FILE::GetName(record, base), sizeof name);
    name[std::strcspn(name, ":")] = '\0';
    auto* const piece = s_furniture->CreateEntity<FURNITURE>(name, model);
    VQ_MODEL_getMtxLink(model)->local = makeMatrix(record);
    VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(model));
    piece->SetCell(cell);
    CELL_COLOURS colours;
    if (cell && cell->SampleColourMap(record.position, &colours))
        piece->SetColour(colours.diffuse);
    piece->SetVisible(cell && cell->flags & CELL_DRAWN);
    return piece;
}

FURNITURE::FURNITURE(ENTITY_MANAGER& manager, const char* name, VQ_MODEL* model)
    : CELLENTITY(manager, name), m_model(model)
{
    type = CELLENTITY_FURNITURE;
    GAMECONTEXT_addModel(GAMECONTEXT_WORLD, model);
}

FURNITURE::~FURNITURE()
{
    GAMECONTEXT_removeModel(GAMECONTEXT_WORLD, m_model);
    VQ_DB_deleteModel(m_model);
}

VEC3 FURNITURE::GetPosition() const
{
    return MTX_getRow(VQ_MODEL_getMtxLink(m_model)->local, 3);
}

void FURNITURE::SetVisible(bool visible)
{
    if (visible && !m_isHidden)
        VQ_MODEL_enable(m_model);
    else
        VQ_MODEL_disable(m_model);
}

void FURNITURE::SetHidden(bool hidden)
{
    m_isHidden = hidden;
    SetVisible(!hidden);
}

void FURNITURE::SetColour(const VEC3& colour)
{
    const auto limit = [](float share) { return std::clamp(share, 0.0f, 1.0f); };
    VQ_MODEL_setColour(m_model, limit(colour.x), limit(colour.y), limit(colour.z), 1);
}

void FURNITURE::OpenDoor(float direction, float /*speed*/)
{
    SetDoorAngle(direction * portal->settings.limit);
}

void FURNITURE::SetDoorAngle(float degrees)
{
    constexpr uint32_t OPEN = PORTAL_OPEN | PORTAL_FULLY_OPEN;
    MTX& place = VQ_MODEL_getMtxLink(m_model)->local;
    const VEC3 position = GetPosition();
    MTX_rotateZ(&place, &place, (degrees - m_doorAngle) * TO_RADIANS);
    MTX_setPosition(&place, position);
    VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(m_model));
    m_doorAngle = degrees;
    portal->flags = degrees != 0 ? portal->flags | OPEN : portal->flags & ~OPEN;
}
