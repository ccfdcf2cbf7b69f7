// How a level makes the player and sets him up.
//
//     [player]
//     position   = -7, 1.5, 1      ; of his hips, 1 above the floor
//     angle      = 212             ; 0 looks south, 90 west
//     model      = DACE            ; as without this line
//     weapon_add = Beretta, 24     ; with rounds
#include <cstddef>

#include "animation/characters.h"
#include "base/debug/debug.h"
#include "cameras/camera.h"
#include "controls/control.h"
#include "developer/gameconsole.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "player/player.h"
#include "program/game.h"
#include "program/state.h"
#include "scenery/gamecontext.h"
#include "weapons/arsenal.h"
#include "world/cell_section.h"

namespace {

// Made in LevelOpen and deleted in LevelClose; null outside a level, which Find and the deletes
// rely on.
constinit ENTITY_MANAGER* s_players = nullptr;

}  // namespace

class PLAYER_READER : public INIFILE_READER
{
public:
    // The first section makes the player, named "player1" when it gives no name. If there is one
    // already, m_player becomes null and OnLine passes over the lines of this section, so he keeps
    // what he has. LevelOpen must have made s_players before.
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        const char* name = line->GetArg(0);
        m_player = MAIN_getPlayer() ? nullptr : s_players->CreateEntity<PLAYER>(name ? name : "player1", 0);
    }
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    PLAYER* m_player = nullptr;  ///< Null: there was a player before this section.
};

void PLAYER_READER::OnLine(INIFILE_LINE_DATA* line)
{
    using LINE = INIFILE_LINE_DATA;
    // One key of the section: how many values it must have, and what to do with them. The readers
    // capture nothing, so they are plain function pointers and the table can be constant.
    struct ROW {
        HASHNAME key;
        uint32_t values;
        void (*read)(PLAYER& player, LINE* line);
    };
    constexpr ROW ROWS[] = {
        {"position",     3, [](PLAYER& player, LINE* from) {
             // Reads three values, which is why the row asks for three; the number in a row must
             // cover every index that its reader uses.
             player.Place({from->GetFloat(0), from->GetFloat(1), from->GetFloat(2)}); }},
        {"angle",        1, [](PLAYER& player, LINE* from) { player.SetHeading(from->GetFloat(0)); }},
        {"model",        1, [](PLAYER& player, LINE* from) { player.BuildModel(from->GetString(0)); }},
        {"health_start", 1, [](PLAYER& player, LINE* from) { player.m_healthStart = from->GetFloat(0); }},
        {"armour_start", 1, [](PLAYER& player, LINE* from) { player.m_armourStart = from->GetFloat(0); }},
        {"crouch_start", 1, [](PLAYER& player, LINE* from) { player.m_startsCrouched = from->GetInt(0) != 0; }},
        {"kill_rack_multiplier", 1, [](PLAYER& player, LINE* from) { player.killRackMultiplier = from->GetFloat(0); }},
    };
    const HASHNAME key = line->GetKeyword();
    // A line whose key is not in the table, or which lacks its values, goes by without a word.
    for (const ROW& row : ROWS)
        if (m_player && row.key == key && line->HasValues(row.values))
            row.read(*m_player, line);
}

void PLAYER::LevelOpen()
{
    // The program's pointer to the player goes before the manager does, so that nobody finds him
    // half deleted. The new manager must stand before the handler is added, as the reader makes
    // the player with it.
    MAIN_forgetPlayer();
    delete s_players;
    s_players = new ENTITY_MANAGER("Players", sizeof(PLAYER), 1, 32);
    LEVEL::GetIni()->AddSectionHandler("player", std::make_unique<PLAYER_READER>(), true);
}

PLAYER* PLAYER::Find(const char* name)
{
    // Null between levels too, so callers have to test it.
    return s_players ? static_cast<PLAYER*>(s_players->FindEntity(name)) : nullptr;
}

PLAYER::PLAYER(ENTITY_MANAGER& manager, const char* name, int32_t controlIndex)
    : CELLENTITY(manager, name), m_controlIndex(controlIndex), m_arsenal(new Arsenal)
{
    constexpr float LENGTH = 0.95f;
    type = CELLENTITY_PLAYER;
    m_anim.flags |= ANIM_FOOT_EFFECTS | ANIM_FOOT_SOUNDS;
    // A pointer into this very object: a player must not be copied or moved to another place in
    // memory.
    m_anim.floor = &m_ground;
    m_collider.capsule.length = LENGTH;
    m_collider.box.halfExtents = {0.4f, 0.4f, 0.6f};
    m_collider.shapeOffset = {0, 0, 0.2f};
    // Writes the starting m_radius into the collider, which does not take it by itself.
    SetRadius(m_radius);
    SetMode(PLAYER_MODE::STANDARD);
    ResetLocomotion();
    // Undone in the destructor; the two calls belong together.
    LEVEL::AddGlobalEntity(this);
}

PLAYER::~PLAYER()
{
    LEVEL::RemoveGlobalEntity(this);
    // Done here because m_anim still lives: members are destroyed only after this body.
    m_spine.Detach();
    MAIN_forgetPlayer();
}

void PLAYER::SetRadius(float radius)
{
    // Sphere and capsule share one radius; change it through here or they drift apart.
    m_collider.sphere.radius = m_collider.capsule.radius = radius;
}

void PLAYER::BuildModel(const char* name)
{
    // An unknown name leaves m_character null, and LevelStart then builds DACE instead. So a wrong
    // model line costs a message, not the player.
    m_character = CHARS_Find(name);
    if (!m_character) {
        DEBUG_printf("PLAYER -> There is no character '%s'\n", name);
        return;
    }
    CHARS_BuildModel(this, m_anim, m_arsenal.get(), *m_character);
    VQ_MODEL* const figure = m_anim.model.GetRenderModel();
    if (!figure)
        return;
    m_anim.model.SetShadowFlags(true, true);
    GAMECONTEXT_addModel(GAMECONTEXT_WORLD, figure);
    // The figure is put at m_start and posed once by PlayIdle and Update before the spine is
    // attached to it; keep this order.
    m_anim.SetPosition(m_start);
    PlayIdle(0);
    m_anim.Update(nullptr);
    m_spine.Attach(m_anim);
    m_spine.SetSplit(60);
    m_anim.flags |= ANIM_MAY_LOOK | ANIM_FORGETS_TARGET;
}

void PLAYER::PlaceAtStart(const CELL_SECTION& section)
{
    SetHeading(section.GetStartAngle());
    Place(section.GetStartPosition());
}

void PLAYER::LevelStart()
{
    // Static, as the level may have no player at all; then there is nothing to start.
    PLAYER* const player = MAIN_getPlayer();
    if (!player)
        return;
    if (!player->m_character)
        player->BuildModel("DACE");
    const VEC3 position = player->m_start;
    player->SetCell(CELL::FindByPosition(position));
    // A start at exactly 0, 0, 0 counts as none given, so no cell is demanded for it. Any other
    // place must lie in a cell.
    if (position.x != 0 || position.y != 0 || position.z != 0)
        DEBUG_require(player->cell, "pPlayer->GetCell()", "PLAYER -> Initial player position is not in a cell.\n");
    // health_start and armour_start are shares, not amounts: 100 health with 0.5 gives 50. They
    // are multiplied in, so running this twice would give 25.
    player->health.SetHealth(player->health.GetHealth() * player->m_healthStart);
    player->health.SetArmour(player->health.GetArmour() * player->m_armourStart);
    if (CAMERA* camera = CAMERAS::GetPlayerCamera()) {
        constexpr VEC3 TO_THE_RIGHT = {-0.27f, 0, 0};  // so he stands left of the crosshair
        camera->SetOrbitFromHeading(player->GetHeading());
        camera->source.sideOffset = camera->destination.sideOffset = TO_THE_RIGHT;
    }
    player->m_crosshair.LoadResponse(CONTROL_getCurrent());
    player->m_crosshair.isVisible = true;
    player->SelectAnimations();
    // Only the first section begins crouched. ToggleCrouch flips the state, so this counts on him
    // standing until now.
    if (player->m_startsCrouched && CELL_SECTION::GetCurrent() == CELL_SECTION::FindSection(1))
        player->ToggleCrouch();
    player->PlayIdle(0.1333333f);
    player->StartMorphMap(1, MORPH_REST, 0.01f);
}

void PLAYER::LevelClose()
{
    PLAYER* const player = MAIN_getPlayer();
    // Before the delete, since slowMotion is part of the player. Abort puts the pitch of the
    // sounds and the glow back, and unlike End it plays nothing into the closing level.
    if (player && player->slowMotion.IsActive())
        player->slowMotion.Abort();
    delete s_players;
    // Without this Find would search a deleted manager, and the next LevelOpen would delete it
    // again.
    s_players = nullptr;
    MAIN_forgetPlayer();
}
