// All people, and how one is made.
#include "animation/anim.h"
#include "animation/spine.h"
#include "base/maths/random.h"
#include "base/startup/title.h"
#include "developer/editor.h"
#include "developer/gameconsole.h"
#include "npcs/npc.h"
#include "npcs/npc_local.h"
#include "npcs/npcinit.h"
#include "player/player.h"
#include "scenery/effects.h"

namespace {

constexpr int32_t SOUNDS = 8;

struct PEOPLE {
    ENTITY_MANAGER manager{"NPCS", sizeof(NPC), 50, 10};
    AUDIO_PARAMS sounds[static_cast<size_t>(NPC_SOUND::COUNT)][SOUNDS];
    PARTICLE_EFFECT* fire = nullptr;
    NPC_LABELS labels{};
};
constinit PEOPLE* s_people = nullptr;

void bindSounds()
{
    constexpr const char* NAMES[][SOUNDS] = {
        {"QUICK_DEATH1", "QUICK_DEATH2", "QUICK_DEATH3", "QUICK_DEATH4", "QUICK_DEATH2", "QUICK_DEATH1", "QUICK_DEATH4",
         "QUICK_DEATH2"},
        {"FEM_DEATH", "FEM_DEATH", "FEM_DEATH", "FEM_DEATH", "FEM_DEATH", "FEM_DEATH", "FEM_DEATH", "FEM_DEATH"},
        {"BULLETHITFLESH", "BULLETHITFLESH2", "BULLETHITFLESH3", "BULLETHITFLESH", "BULLETHITFLESH2", "BULLETHITFLESH3",
         "BULLETHITFLESH", "BULLETHITFLESH2"},
    };
    for (size_t kind = 0; kind < std::size(NAMES); ++kind)
        for (int32_t i = 0; i < SOUNDS; ++i)
            s_people->sounds[kind][i].Set("GLOBAL_EFFECTS", NAMES[kind][i]);
}

}  // namespace

void NPC::LevelOpen()
{
    s_people = new PEOPLE;
    bindSounds();
    constexpr int32_t MOST_FIRES = 16;  // also those of the corpses, which ask for the effect later
    s_people->fire = PARTICLESYS::GetEffectReference("effects\\jfireperson.pea", MOST_FIRES);
    AI::LevelOpen();
}

void NPC::LevelClose()
{
    delete s_people;
    s_people = nullptr;
}

const AUDIO_PARAMS& NPC_pickSound(NPC_SOUND kind)
{
    return s_people->sounds[static_cast<size_t>(kind)][RAND_getInt() % SOUNDS];
}

PARTICLE_EFFECT* NPC_getFire()
{
    return s_people->fire;
}

const NPC_LABELS& NPC_getLabels()
{
    return s_people->labels;
}

NPC* NPC::Find(HASHNAME name)
{
    auto* const npc = s_people ? static_cast<NPC*>(s_people->manager.FindEntityByHash(name)) : nullptr;
    return npc && !npc->IsDying() ? npc : nullptr;
}

/// The player's settings hold it.
float NPC::GetWaterLevel()
{
    const PLAYER* const player = MAIN_getPlayer();
    return player ? player->waterLevel : -INFINITY;
}

/// Those who are in no cell and not global are in nobody else's list.
void NPC::UpdateAll(float seconds)
{
    if (!s_people)
        return;
    s_people->labels = {
        .isPaused = GAMECONSOLE_isDefinedHash("AI_PAUSE"_name) || QVN_EDITOR::IsPaused(),
        .showsState = GAMECONSOLE_isDefinedHash("SHOW_NPC_STATE"_name) != 0,
        .showsHealth = GAMECONSOLE_isDefinedHash("SHOW_NPC_HEALTH"_name) != 0,
        .showsCollision = GAMECONSOLE_isDefinedHash("SHOW_NPC_COLLISION"_name) != 0,
        .showsBones = GAMECONSOLE_isDefinedHash("SHOW_NPC_BONES"_name) != 0,
        .killsEnemies = GAMECONSOLE_isDefinedHash("ENEMY_SUICIDE"_name) != 0,
    };
    for (LINKEDLIST<ENTITY>::PASS pass(s_people->manager.GetEntities()); ENTITY* npc = pass.Next();)
        if (!npc->GetLocation() && !(npc->flags & ENTITY_FLAG_GLOBAL))
            npc->Pass(seconds, ENTITY_getStamp());
}

/// Alive.
template<class IS_MEANT>
static bool isAnybodyAt(const VEC3& place, float reach, IS_MEANT isMeant)
{
    if (!s_people)
        return false;
    for (LINKEDLIST<ENTITY>::PASS pass(s_people->manager.GetEntities()); ENTITY* entity = pass.Next();) {
        const NPC& npc = static_cast<NPC&>(*entity);
        const VEC3 way = npc.GetPosition() - place;
        if (isMeant(npc) && !npc.IsDead() && VEC3_length(&way) < reach)
            return true;
    }
    return false;
}

bool NPC::IsAnybodyAtMount(const VEC3& gun)
{
    return isAnybodyAt(gun, 1.5f, [](const NPC& npc) { return npc.m_isAtMount && npc.IsActive(); });
}

bool NPC::IsAnybodyInSeat(const VEC3& seat)
{
    return isAnybodyAt(seat, 0.3f, [](const NPC& npc) { return npc.movement.isAttached && npc.m_isActive; });
}

// ---- Making one -----------------------------------------------------------------------------------------------------

NPC* NPC::CreateFromInit(const NPC_INIT_RECORD& record)
{
    return s_people->manager.CreateEntity<NPC>(record);
}

NPC* NPC::CreateFromGenerator(const char* name, HASHNAME group, const NPC& pattern)
{
    return s_people->manager.CreateEntity<NPC>(name, group, pattern);
}

NPC* NPC::CreatePlayerDouble(PLAYER& player)
{
    player.StepOut();  // they share a body, which then walks away
    return s_people->manager.CreateEntity<NPC>(player);
}

/// Easy people wait longer between bursts, hard ones fire more and faster.
static void applyDifficulty(AI_FILE_INIT& traits)
{
    constexpr uint32_t EASY = 0, HARD = 2;
    if (REG_getDifficulty() == EASY)
        traits.secsBetweenBursts *= 1.2f;
    if (REG_getDifficulty() != HARD)
        return;
    traits.bulletsPerBurst += 2;
    traits.secsBetweenBursts *= 0.5f;
    traits.secsPerBullet *= 0.5f;
}

NPC::NPC(ENTITY_MANAGER& manager, const NPC_INIT_RECORD& record)
    : CELLENTITY(manager, record.name), NPC_PERSON(record.person), health(traits.health), brain(*this)
{
    applyDifficulty(traits);
    SetupModel(record.position, record.heading);
    TakeUpWeapon(record.weapon, Arsenal::RIGHT);
    TakeUpWeapon(record.item, Arsenal::LEFT);
    ClassifyWeapon();
    if (record.grenades > 0)
        GiveWeapon(record.grenadeKind, record.grenades);
    if (record.group)
        ENTITY_GROUP::JoinWithEntity(m_groupLink, this, record.group);
    if (record.looksAtPlayer)
        brain.look.at = AI::LOOK::PLAYER;
    SetActive(record.isVisible);
    // His first state may already move him, and everybody whom its triggers touch.
    brain.shooting.SetReactionTime(reactionTime);
    brain.InitFromFile(record.file, record.state, record.stateConfig);
    BeginCrouched();
}

/// The pattern may be dying, or burn: its copy is well.
NPC::NPC(ENTITY_MANAGER& manager, const char* name, HASHNAME group, const NPC& pattern)
    : CELLENTITY(manager, name), NPC_PERSON(pattern), health(traits.health), brain(*this)
{
    death.leavesNothing = false;
    isCrouched = pattern.stance.isCrouched;
    SetupModel(pattern.GetPosition() - VEC3{0, 0, pattern.GetHipHeight()}, pattern.GetHeading());
    CopyWeapons(pattern.m_arsenal);
    weaponry.kind = pattern.weaponry.kind;  // he may hold a gun from a mount, which has none
    if (group)
        ENTITY_GROUP::JoinWithEntity(m_groupLink, this, group);
    SetActive(pattern.m_isActive);
    brain.shooting.SetReactionTime(reactionTime);
    brain.InitFromTemplate(pattern.brain);
    BeginCrouched();
}

NPC::NPC(ENTITY_MANAGER& manager, PLAYER& player)
    : CELLENTITY(manager, "PLAYER"),
      NPC_PERSON{.traits = {100, AI::PLAYER_SIDE, 30, 90, 30, 0.1f, 4, 0.2f},
                 .model = "PLAYER"_name,
                 .speechGroup = "PLAYER"_name,
                 .navNodes = "PLAYER"_name,
                 .accuracy = 100,
                 .isAlwaysOn = true},
      health(traits.health),
      brain(*this)
{
    m_isPlayerDouble = true;
    floor.usesFurniture = true;  // as the player does
    m_anim = player.GetAnimation();
    m_spine = player.GetSpine();
    type = CELLENTITY_NPC;
    SetCell(player.cell);
    SetupCollider();
    collider.ignoredEntity = &player;
    if (player.GetCollider())
        collider.CopyState(*player.GetCollider());
    ClassifyWeapon();
    brain.shooting.SetReactionTime(0);
    brain.InitNone();
    SetActive(true);
}

NPC::~NPC()
{
    Cribs::ForgetOwner(*this);
    RemoveEffect();
    brain.StopSpeech();
    if (m_spine && !m_isPlayerDouble)
        m_spine->Detach();
    ENTITY_GROUP::Leave(m_groupLink);
}
