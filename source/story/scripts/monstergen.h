/// Places from which people come in waves: copies of people who stand in the level. The next wave waits until nobody is
/// left of the last one.
///
///     [monster_generator gate]      ; in entities.ini
///     pos           = 0, 15, 1
///     npc           = guard, runner ; who comes, in turn
///     num_spawns    = 3             ; waves
///     num_per_spawn = 2
///     spawn_delay   = 4             ; seconds before each wave
///     active        = on
#pragma once
#include "levels/entitylines.h"
#include "world/entity.h"

struct MONSTERGEN_LINES {
    static const INIFILE_KEYWORD KEYS[];

    ENTITY_TEXT name;
    VEC3 position;
    int32_t isActive, isOnScreen, isRandom;
    int32_t waves, countPerWave;
    float delay;
    ENTITY_NAMES templates;
};

class MONSTERGEN : public CELLENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void Create(const MONSTERGEN_LINES& lines);
    static MONSTERGEN* Find(HASHNAME name);  ///< Null: there is none.
    static bool SetActiveByName(HASHNAME name, bool on);  ///< False: there is none.

    MONSTERGEN(ENTITY_MANAGER& manager, const MONSTERGEN_LINES& lines);
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }
    void PlaceByEditor(const VEC3& position) override { m_position = position; }

    void SetActive(bool on) { m_isActive = on; }
    bool IsFinished() const { return m_isFinished; }
    ENTITY_GROUP* GetGroup() const { return ENTITY_GROUP::FindByHash(m_group, false); }  ///< Null before the first wave.

private:
    class NPC* FindTemplate();
    void ReleaseWave();

    uint32_t m_number;  ///< The first one of a level has 1.
    HASHNAME m_group;
    VEC3 m_position;
    bool m_isActive, m_isFinished = false, m_wasReleased = false;
    int32_t m_wavesLeft, m_countPerWave;
    float m_delay, m_waited = 0;
    uint32_t m_next = 0;
    ENTITY_NAMES m_templates;
};
