/// A box or a ball that nobody sees. When the player enters it, it runs the outcome list that bears its name, once.
#pragma once
#include "levels/entitylines.h"
#include "world/entity.h"

class TRIGGER : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void Create(const TRIGGER_LINES& lines);
    static TRIGGER* Find(HASHNAME name);  ///< Null: there is none.

    void Fire();
    void ClearFired();
    bool HasFired() const;
    void SetEnabled(bool on);
};
