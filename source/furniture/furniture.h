/// Stands in for furniture: a piece only shows its model where it was placed, and doors jump open and shut.
#pragma once
#include "world/entity.h"
#include "world/instance_file.h"

struct VQ_MODEL;

class FURNITURE : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    /// Null, with a log line, when its model cannot be loaded. `base` is that of the record's names.
    static FURNITURE* CreateInstance(CELL* cell, const void* base, const INSTANCE_RECORD& record);
    /// The path of the model that a record names, without extension, and whether the level has it.
    static bool FindModel(const INSTANCE_RECORD& record, const void* base, char* path);

    FURNITURE(ENTITY_MANAGER& manager, const char* name, VQ_MODEL* model);
    ~FURNITURE() override;
    void Update(float) override {}
    VEC3 GetPosition() const override;
    void SetVisible(bool visible) override;
    void SetHidden(bool hidden);
    void SetColour(const VEC3& colour);  ///< That of the light around it.
    VQ_MODEL* GetModel() const { return m_model; }

    void MakeDoor(PORTAL* itsPortal) { portal = itsPortal; }
    void OpenDoor(float direction, float speed);
    void CloseDoor() { SetDoorAngle(0); }
    void SetDoorAngle(float degrees);
    float GetDoorAngle() const { return m_doorAngle; }

private:
    VQ_MODEL* m_model;
    bool m_isHidden = false;
    float m_doorAngle = 0;  ///< Degrees.
};
