/// Stands in until the real thing is there.
#include "furniture/furniture.h"

#include <cstring>

#include "base/strings/strings.h"
#include "collision/constraints.h"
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

MTX makeRotation(const VEC3& degrees)
{
    const VEC3 turn = degrees * TO_RADIANS;
    MTX rotation;
    MTX_fromEuler(&rotation, turn.x, turn.y, turn.z);
    return rotation;
}

MTX makeMatrix(const INSTANCE& instance)
{
    const MTX rotation = makeRotation(instance.rotation);
    MTX scaling, matrix;
    MTX_scaling(&scaling, instance.scale.x, instance.scale.y, instance.scale.z);
    MTX_mul(&scaling, &rotation, &matrix);
    MTX_setPosition(&matrix, instance.position);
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

FURNITURE* FURNITURE::Find(HASHNAME name)
{
    return s_furniture ? static_cast<FURNITURE*>(s_furniture->FindEntityByHash(name)) : nullptr;
}

FURNITURE* FURNITURE::FindAny(HASHNAME name)
{
    return Find(name);
}

bool FURNITURE::FindModel(const char* model, char* path)
{
    if (!LEVEL::GetIni()->FindInFolders("furn", LEVEL::GetFolder(), model, ".vqd", path))
        return false;
    std::strcat(path, model);  // FindInFolders has seen that it fits
    return true;
}

FURNITURE* FURNITURE::CreateInstance(CELL* cell, const INSTANCE& instance, FURNITURE_MODEL*)
{
    char path[FILE_MAX_FILENAME], name[ENTITY::NAME_SIZE];
    const bool isLoaded = FindModel(instance.model, path) && VQ_DB::loadVQD(path, VQ_LOAD_MODEL);
    VQ_MODEL* const model = isLoaded ? VQ_DB_createModelInstance(path) : nullptr;
    if (!model) {
        DEBUG_printf("FURNITURE > Could not load furniture model %s (%s) from %s\n", instance.model, instance.name,
                     cell ? cell->name : "a PORTAL");
        return nullptr;
    }
    STRING_copyBounded(name, instance.name, sizeof name);
    name[std::strcspn(name, ":")] = '\0';
    auto* const piece = s_furniture->CreateEntity<FURNITURE>(name, model);
    piece->SetMatrix(makeMatrix(instance));
    piece->SetCell(cell);
    piece->MakeBox(instance);
    piece->SetVisible(cell && cell->flags & CELL_DRAWN);
    return piece;
}

FURNITURE::FURNITURE(ENTITY_MANAGER& manager, const char* name, VQ_MODEL* renderModel)
    : LOOSE_OBJECT(manager, name), m_renderModel(renderModel)
{
    type = CELLENTITY_FURNITURE;
    model.SetRenderModel(renderModel, 1);
    GAMECONTEXT_addModel(GAMECONTEXT_WORLD, renderModel);
}

FURNITURE::~FURNITURE() = default;

VEC3 FURNITURE::GetPosition() const
{
    return MTX_getRow(GetMatrix(), 3);
}

const MTX& FURNITURE::GetMatrix() const
{
    return m_renderModel->link.local;
}

void FURNITURE::SetMatrix(const MTX& matrix)
{
    m_renderModel->link.local = matrix;
    VQ_MTXLINK_updateHierarchy(&m_renderModel->link);
}

void FURNITURE::MoveTo(CELL* itsCell, const VEC3& position)
{
    MTX matrix = GetMatrix();
    MTX_setPosition(&matrix, position);
    SetMatrix(matrix);
    Deactivate();
    UpdateCollision();
    SetCell(itsCell);
}

void FURNITURE::MoveBy(const VEC3& way)
{
    MoveTo(cell, GetPosition() + way);
}

void FURNITURE::RotateBy(const VEC3& degrees, const MTX* base)
{
    MTX matrix = makeRotation(degrees);
    if (base)
        MTX_mul(&matrix, base, &matrix);
    MTX_setPosition(&matrix, GetPosition());
    SetMatrix(matrix);
    UpdateCollision();
}

/// One box round the model, and a body of 20 kg, until shapes and masses come from files. Doors have no body.
void FURNITURE::MakeBox(const INSTANCE& instance)
{
    constexpr float MASS = 20, FRICTION = 0.7f;
    const VEC3 low = m_renderModel->boxMinimum, size = m_renderModel->boxMaximum - low;
    if (const COLLISMATERIAL* known = COLLISMATERIAL::Find(instance.model))
        material = known;
    auto box = std::make_unique<CBox>(VEC3{}, size);
    g_pConstraints->CheckPrimitiveSize(*box, true);
    box->coefficientB = FRICTION;
    if (cell) {
        const VEC3 square = {size.x * size.x, size.y * size.y, size.z * size.z};
        const VEC3 inertia = {square.y + square.z, square.x + square.z, square.x + square.y};
        body = std::make_unique<CRigidBody>();
        body->SetMassProperties({0, 0, -9.81f}, inertia * (MASS / 12), MASS, false);
        box->body = body.get();
        flags |= LOOSE_PHYSICAL;
        isPushable = true;
    }
    m_centre = low + size * 0.5f;
    shapes.push_back({std::move(box), {}, kIdentityMatrix33});
    UpdateCollision();
}

void FURNITURE::Update(float seconds)
{
    if (mover && !mover->Update(*this, seconds))
        mover.reset();
    FollowBody(seconds);
    model.Update(cell, nullptr, true);
}

void FURNITURE::FollowBody(float seconds)
{
    if (seconds == 0 || !IsDynamic())
        return;
    contacts = 0;
    SyncFromBody(seconds);
    if (!IsAwake())
        return;
    MTX place = body->GetTransform();
    MTX_setPosition(&place, body->position - ToWorld(body->rotation, m_centre));
    SetMatrix(place);
    if (cell)
        UpdateCell(body->position);
}

void FURNITURE::UpdateCollision()
{
    const MTX& place = GetMatrix();
    CMatrix33 axes = {{MTX_getRow(place, 0), MTX_getRow(place, 1), MTX_getRow(place, 2)}};
    CRigidBody pose;
    CRigidBody& on = body ? *body : pose;
    on.SetPosition(GetPosition() + ToWorld(axes, m_centre));
    on.SetOrientation(axes);
    on.Refresh();
    PlaceShapes(on);
}

void FURNITURE::PickUp(CELLENTITY* itsHolder, ANIM*)
{
    holder = itsHolder;
}

void FURNITURE::AttachToMount(float, int32_t)
{
    if (holder)
        MoveTo(holder->cell, holder->GetPosition());
}

void FURNITURE::Drop(const VEC3&, const VEC3&)
{
    holder = nullptr;
}

void FURNITURE::SetVisible(bool visible)
{
    model.SetVisible(visible && !m_isHidden);
}

void FURNITURE::SetHidden(bool hidden)
{
    m_isHidden = hidden;
    SetVisible(!hidden);
}

void FURNITURE::OpenDoor(float direction, float /*speed*/)
{
    SetDoorAngle(direction * portal->settings.limit);
}

void FURNITURE::SetDoorAngle(float degrees)
{
    constexpr uint32_t OPEN = PORTAL_OPEN | PORTAL_FULLY_OPEN;
    MTX place = GetMatrix();
    MTX_rotateZ(&place, &place, (degrees - m_doorAngle) * TO_RADIANS);
    MTX_setPosition(&place, GetPosition());
    SetMatrix(place);
    UpdateCollision();
    m_doorAngle = degrees;
    portal->flags = degrees != 0 ? portal->flags | OPEN : portal->flags & ~OPEN;
}
