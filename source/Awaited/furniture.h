/// Furniture: not built yet. Until then a piece only shows its model where it was placed, and doors stand still.
#pragma once
#include "Game/Engine/entity.h"
#include "Util/Pipelines/instance_file.h"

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

    void MakeDoor(PORTAL*) {}
    void OpenDoor(float /*direction*/, float /*speed*/) {}
    void CloseDoor() {}
    void SetDoorAngle(float) {}

private:
    VQ_MODEL* m_model;
    bool m_isHidden = false;
};
