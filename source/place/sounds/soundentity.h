/// Sounds that have a place in the level: a fire, a clock, voices behind a door. They are heard near their place, and as
/// far as walls and doors allow.
///
///     [sound s_fire]                  ; in entities.ini
///     pos        = 3, 18, 1
///     bank       = STREAMS            ; a loop, or it is heard once
///     sound_name = FIRE
///     distance   = 14                 ; 5 without
///     type       = cell+
///     cell1      = yard, gate         ; also from there, while the portal is open
///     active     = on
///
/// "cell": only in its own cell. "cell+": also in the cells that are listed, while none of the portals behind them is
/// closed. "cell-": everywhere but in the cells that are listed, while all their portals are closed. "world": everywhere.
#pragma once
#include "levels/entitylines.h"
#include "sounds/gameaudio.h"
#include "world/entity.h"

struct SOUND_LINES {
    static constexpr uint32_t GROUPS = 4, PORTALS = 4, NAME_SIZE = 32;
    enum TYPE : int32_t { CELL, CELL_PLUS, CELL_MINUS, WORLD };
    struct GROUP {
        HASHNAME cell;
        HASHNAME portals[PORTALS];
    };
    static const INIFILE_KEYWORD KEYS[];
    void ReadCell(const INIFILE_LINE_DATA* line);  ///< A line that is none of those.

    ENTITY_TEXT name;
    char bank[NAME_SIZE], sound[NAME_SIZE];
    VEC3 position;
    int32_t type, isActive;
    float distance;
    GROUP groups[GROUPS];
};

class SOUND_ENTITY : public ENTITY
{
public:
    static void LevelOpen();
    static void LevelClose();
    static void UpdateAll(float seconds);  ///< Once a step.
    static void SilenceAll();              ///< Until the cut scene is over.
    static void Create(const SOUND_LINES& lines);
    static bool SetOnByName(HASHNAME name, bool on);  ///< False: there is none.

    SOUND_ENTITY(ENTITY_MANAGER& manager, const SOUND_LINES& lines);
    ~SOUND_ENTITY() override;
    void Update(float seconds) override;
    VEC3 GetPosition() const override { return m_position; }
    void PlaceByEditor(const VEC3& position) override { m_position = position; }
    void SetOn(bool on);

private:
    struct GROUP {
        CELL* cell;
        PORTAL* portals[SOUND_LINES::PORTALS];
        bool IsOpen() const;
        bool IsShut() const;
    };
    bool IsHeardFrom(const CELL* listener) const;
    void Apply();

    CELL* m_cell;
    VEC3 m_position;
    AUDIO_VOICED_PARAMS m_sound;
    float m_squaredRange;
    float m_secondsAway = 10000;
    SOUND_LINES::TYPE m_type;
    bool m_isAudible = false, m_isPlaying = false, m_isSilenced = false;
    GROUP m_groups[SOUND_LINES::GROUPS];
};
