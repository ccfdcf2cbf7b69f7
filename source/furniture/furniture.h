/// Stands in until the real thing is there: a piece only shows its model where it was placed, and doors jump.
/// Furniture: crates, chairs, lamps, doors, and weapons, whether they lie about or are held.
#pragma once
#include "collision/looseobject.h"
#include "scenery/decals.h"
#include "scenery/gamecontext.h"
#include "scenery/models.h"
#include "world/instance_file.h"

class ANIM;
class PARTICLESYS;
class PROC_MOTION;
struct FURNITURE_DEF;
struct FURNITURE_MODEL;

/// How damage reaches furniture.
enum FURNITURE_DAMAGE : int32_t {
    FURNITURE_DAMAGE_HIT = 1,     ///< Shots and blows: most furniture takes only a little of them.
    FURNITURE_DAMAGE_IMPACT = 2,  ///< When it falls, and what scripts do.
    FURNITURE_DAMAGE_BLAST = 3,
    FURNITURE_DAMAGE_SILENT = 4,
};

class FURNITURE;

/// What happens to a piece in each frame, before its body moves: a missile's fuse, a timed move.
class FURNITURE_MOVER
{
public:
    virtual ~FURNITURE_MOVER() = default;
    virtual bool Update(FURNITURE& piece, float seconds) = 0;  ///< False: it is over, and deleted.
};

/// Bits of ENTITY::flags.
enum FURNITURE_FLAG : uint32_t {
    FURNITURE_EXPLODED = 0x4000000,  ///< It has gone off, and is no longer seen.
};

/// A way at an even speed. What is left of it stays with whoever asked for it.
struct FURNITURE_MOVE {
    float secondsLeft;
    VEC3 velocity;
};

class FURNITURE : public LOOSE_OBJECT
{
public:
    static void LevelOpen();
    static void LevelClose();
    static FURNITURE* Find(HASHNAME name);     ///< Null: there is none.
    static FURNITURE* FindAny(HASHNAME name);  ///< Also a car or a pickup.
    /// Null, with a log line, when its model cannot be loaded. `model` takes the place of the one that is named.
    static FURNITURE* CreateInstance(CELL* cell, const INSTANCE& instance, FURNITURE_MODEL* model = nullptr);
    /// The path of a model's files, without extension. False: the level does not have it. For any thread.
    static bool FindModel(const char* model, char* path);

    FURNITURE(ENTITY_MANAGER& manager, const char* name, VQ_MODEL* model);
    ~FURNITURE() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override;
    void SetVisible(bool visible) override;

    // ---- Its place ----
    const MTX& GetMatrix() const;  ///< In the world.
    void SetMatrix(const MTX& matrix);
    void MoveTo(CELL* cell, const VEC3& position);
    void MoveBy(const VEC3& way);
    /// About the world's axes, in degrees. A piece without a body of its own gets this rotation, times the base's.
    void RotateBy(const VEC3& degrees, const MTX* base = nullptr);
    void StartMove(FURNITURE_MOVE* /*move*/) {}
    void UpdateCollision();       ///< After its model was moved.
    void SetHidden(bool hidden);  ///< Out of the game, until it is shown again.

    // ---- Damage, from 0 to 100 ----
    bool ApplyDamage(float amount, int32_t damageType) override
    {
        return LOOSE_OBJECT::ApplyDamage(amount, damageType);
    }
    float GetDamage() const { return 0; }
    void AttachEffect(PARTICLESYS*) {}  ///< It moves with the piece, if the definition says so.

    // ---- In somebody's hand ----
    void PickUp(CELLENTITY* itsHolder, ANIM* animation);
    void AttachToMount(float seconds, int32_t bone);  ///< By the holder, in each frame.
    void Drop(const VEC3& velocity, const VEC3& spin);

    /// In the world; only of what can be held.
    VEC3 GetFirePoint() const { return GetPosition(); }
    VEC3 GetEjectPoint() const { return GetPosition(); }

    FURNITURE_DEF* GetDefinition() const { return nullptr; }
    FURNITURE_MODEL* GetFurnitureModel() const { return nullptr; }  ///< That of its damage now.
    VQ_MODEL* GetModel() const { return m_renderModel.get(); }
    const PROC_MOTION* GetMotion() const { return nullptr; }  ///< Null: it does not move by itself.

    // ---- Doors, for their portal ----
    void MakeDoor(PORTAL* itsPortal) { portal = itsPortal; }
    void OpenDoor(float direction, float speed);
    void CloseDoor() { SetDoorAngle(0); }
    void SetDoorAngle(float degrees);
    float GetDoorAngle() const { return m_doorAngle; }

    std::unique_ptr<FURNITURE_MOVER> mover;
    DECAL_LIST decals;     ///< Marks, in its own axes.
    int32_t quantity = 1;  ///< Of grenades, cartridges and the like.

private:
    void MakeBox(const INSTANCE& instance);

    void FollowBody(float seconds);

    GAMECONTEXT_MODEL m_renderModel;
    VEC3 m_centre = {};  ///< Of gravity, in the model.
    bool m_isHidden = false;
    float m_doorAngle = 0;  ///< Degrees.

public:
    MODEL model;  ///< How it is lit. Goes before the render model does.
};
