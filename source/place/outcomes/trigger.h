/// A box or a ball that nobody sees. When the player enters it, it runs the outcome list that bears its name, once.
///
///     [trigger alarm]                    ; in entities.ini
///     pos       = 0, 15, 1
///     primitive = box                    ; without it: a sphere, and radius = 2
///     size      = 2, 2, 1                ; half sizes
///     enabled   = on
///     outcome1  = portal gate close      ; up to outcome9 and outcomeA; the last one runs first
///
/// The console command "trigger" shows, switches and fires them.
#pragma once
#include <memory>

#include "levels/entitylines.h"
#include "velomat/collision/primitives.h"
#include "world/entity.h"

struct TRIGGER_LINES {
    static constexpr uint32_t OUTCOMES = 10, OUTCOME_SIZE = 127;
    static const INIFILE_KEYWORD KEYS[];
    void ReadOutcome(const INIFILE_LINE_DATA* line);  ///< A line that is none of those.

    ENTITY_TEXT name;
    VEC3 position;
    int32_t isBox;
    VEC3 size;
    float radius;
    int32_t isEnabled;
    char outcomes[OUTCOMES][OUTCOME_SIZE];  ///< "O,command,value"
    DEBUG_PLACE places[OUTCOMES];           ///< Where they stand.
};

class TRIGGER : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void Create(const TRIGGER_LINES& lines);
    static TRIGGER* Find(HASHNAME name);  ///< Null: there is none.

    TRIGGER(ENTITY_MANAGER& manager, const TRIGGER_LINES& lines);
    ~TRIGGER() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_shape->position; }
    void PlaceByEditor(const VEC3& position) override { m_shape->PlaceUpright(position, 2); }

    void Fire();
    void ClearFired() { m_isOccupied = false; }  ///< The player counts as outside. It does not fire again.
    bool HasFired() const { return m_hasFired; }
    void SetEnabled(bool on) { m_isEnabled = on; }

private:
    static void RunCommand(INIFILE_LINE_DATA* line);
    void Console(const char* verb);
    bool Touches(const VEC3& player) const;
    bool IsNearPlayer() const;
    void Draw(bool isInside) const;

    HASHNAME m_list;
    std::unique_ptr<CPrimitive> m_shape;
    bool m_isEnabled, m_isOccupied = false, m_hasFired = false;
};
