/// A battle round the player: here and there something explodes, near enough to be felt, far enough to be survived.
///
///     [warbubble shelling]              ; in entities.ini
///     pos            = 0, 15, 1
///     include_cell   = yard, quay       ; beside its own one
///     effect1        = 6, effects/blast.pea, blast, 3, GLOBAL_EFFECTS, BLAST     ; radius, effect, copies, sound
///     fixed_interval = 2                ; seconds between explosions,
///     rand_interval  = 3                ; and up to so many more
///     exclude_radius = 4                ; so far from the player, and from those who are named:
///     exclude_npc    = all
///     exclude_furn   = tower_door
///     active         = on
#pragma once
#include <vector>

#include "levels/entitylines.h"
#include "sounds/gameaudio.h"
#include "world/entity.h"

class INIFILE_LINE_DATA;
struct PARTICLE_EFFECT;

struct WarBubbleEffect {
    float radius;
    PARTICLE_EFFECT* effect;
    AUDIO_PARAMS sound;
};

struct WarBubbleSettings {
    ENTITY_TEXT name = "";
    VEC3 position = {};
    bool isActive = false, hasTracers = true;
    bool sparesAllPeople = false, sparesAllFurniture = false;
    float fixedInterval = 0.5f, randomInterval = 0.5f;
    float excludeRadius = 1;
    std::vector<HASHNAME> cells, people, furniture;
    std::vector<WarBubbleEffect> effects;

    static constexpr size_t MAXIMUM = 32;    ///< Of each list.
    void ReadLine(INIFILE_LINE_DATA* line);  ///< What is wrong in it is reported, and stores nothing.
};

class WarBubble : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void CreateFromSettings(const WarBubbleSettings& settings);
    static WarBubble* Find(HASHNAME name);  ///< Null: there is none.

    WarBubble(ENTITY_MANAGER& manager, const WarBubbleSettings& settings);
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_settings.position; }

    bool IsActive() const { return m_settings.isActive; }
    void SetActive(bool on) { m_settings.isActive = on; }

private:
    enum STATE { IDLE, STARTING, GROWING, FINISHED };

    bool StartExplosion();
    bool FindSpot(const CELL& where, float radius, VEC3* spot) const;
    bool IsSpared(const CELLENTITY& entity) const;
    void Show(const WarBubbleEffect& effect) const;
    void Gather(bool onlyCorpses);
    void Grow(float seconds);
    bool Hit(CELLENTITY& entity, float seconds);
    float GetDistance(const CELLENTITY& entity) const;  ///< In the plane.

    WarBubbleSettings m_settings;
    std::vector<CELL*> m_cells;
    float m_timer = 0;
    size_t m_lastCell = 0, m_lastEffect = 0;
    STATE m_state = IDLE;
    CELL* m_cell = nullptr;  ///< Of the explosion.
    VEC3 m_spot = {};
    float m_radius = 0;
    std::vector<CELLENTITY*> m_affected;
    bool m_hasKilled = false;  ///< Those who died of it lie near.
    int32_t m_stamp = 0;       ///< Of the last update.
};
