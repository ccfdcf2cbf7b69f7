#include "npcs/npc.h"

#include <algorithm>
#include <cmath>

#include "ai/thrownweapons.h"
#include "animation/anim.h"
#include "animation/characters.h"
#include "animation/spine.h"
#include "base/maths/random.h"
#include "base/startup/title.h"
#include "cameras/camera.h"
#include "developer/dbg.h"
#include "developer/editor.h"
#include "developer/gameconsole.h"
#include "furniture/furniture.h"
#include "interface/hud.h"
#include "levels/level.h"
#include "npcs/npc_local.h"
#include "npcs/npcinit.h"
#include "player/player.h"
#include "program/state.h"
#include "scenery/effects.h"
#include "scenery/figures.h"
#include "scenery/gamecontext.h"
#include "skeletons/skeleton.h"
#include "world/heading.h"

// ---- All people -----------------------------------------------------------------------------------------------------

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
        {"TALK1", "TALK2", "TALK3", "TALK4", "TALK5", "TALK6", "TALK7", "TALK8"},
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

void NPC::ForgetNode(const NAVNODE& node)
{
    if (!s_people)
        return;
    for (LINKEDLIST<ENTITY>::PASS pass(s_people->manager.GetEntities()); ENTITY* npc = pass.Next();)
        static_cast<NPC*>(npc)->brain.ForgetNode(node);
}

// ---- Making one -----------------------------------------------------------------------------------------------------

void NPC::Create(const NPC_INIT_RECORD& record)
{
    s_people->manager.CreateEntity<NPC>(record);
}

NPC* NPC::CreateFromGenerator(const char* name, HASHNAME group, const NPC& pattern)
{
    return s_people->manager.CreateEntity<NPC>(name, group, pattern);
}

NPC* NPC::CreatePlayerDouble(PLAYER& player)
{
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
    : CELLENTITY(manager, record.name),
      traits(record.traits),
      health(record.traits.health),
      accuracy(record.accuracy),
      memoryTimeout(record.memoryTimeout),
      helmetSeparation(record.helmetSeparation),
      reactionTime(record.reactionTime),
      navNodes(record.navNodes),
      speechGroup(record.speech),
      model(record.model),
      critter(static_cast<CRITTER>(record.critter)),
      isInvestigator(record.isInvestigator),
      prefersRunning(record.prefersRunning),
      isFemale(record.isFemale),
      isFloater(record.isFloater),
      seesEnemyAlways(record.seesEnemyAlways),
      takesDamage(record.takesDamage),
      isMuted(record.isMuted),
      brain(*this)
{
    applyDifficulty(traits);
    weaponry.droppedRounds = record.droppedRounds;
    movement.cannotFall = record.cannotFall;
    floor.usesFurniture = record.standsOnFurniture;
    m_isGlobal = record.isAlwaysOn;
    death.clip = record.deathClip;
    death.strength = record.deathStrength;
    VEC3_normalise(&record.deathPush, &death.push);
    death.head = static_cast<DEATH_WAY::HEAD>(record.head);
    death.alwaysFallsLimp = record.alwaysFallsLimp;
    death.speaksOnce = record.speaksOnce;

    SetupBody(record.position, record.heading, record.castsShadow);
    TakeUpWeapon(record.weapon, Arsenal::RIGHT);
    TakeUpWeapon(record.item, Arsenal::LEFT);
    ClassifyWeapon();
    if (record.grenades > 0)
        GiveWeapon(record.grenadeKind, record.grenades);
    if (record.group)
        ENTITY_GROUP::Join(m_groupLink, this, record.group);
    if (record.looksAtPlayer)
        brain.look.at = AI::LOOK::PLAYER;
    SetActive(record.isVisible);
    // His first state may already move him, and everybody whom its triggers touch.
    brain.shooting.SetReactionTime(reactionTime);
    brain.Init(record.file, record.state, record.stateConfig);
    stance.isCrouched |= record.isCrouched != 0;
    SetGunAway(MayPutGunAway());
}

/// The pattern may be dying, or burn: its copy is well.
NPC::NPC(ENTITY_MANAGER& manager, const char* name, HASHNAME group, const NPC& pattern)
    : CELLENTITY(manager, name),
      traits(pattern.traits),
      health(pattern.traits.health),
      accuracy(pattern.accuracy),
      memoryTimeout(pattern.memoryTimeout),
      helmetSeparation(pattern.helmetSeparation),
      reactionTime(pattern.reactionTime),
      navNodes(pattern.navNodes),
      speechGroup(pattern.speechGroup),
      model(pattern.model),
      critter(pattern.critter),
      isInvestigator(pattern.isInvestigator),
      prefersRunning(pattern.prefersRunning),
      isFemale(pattern.isFemale),
      isFloater(pattern.isFloater),
      seesEnemyAlways(pattern.seesEnemyAlways),
      takesDamage(pattern.takesDamage),
      isMuted(pattern.isMuted),
      isHeld(pattern.isHeld),
      ignoresFlinches(pattern.ignoresFlinches),
      death(pattern.death),
      brain(*this)
{
    death.leavesNothing = false;
    movement.cannotFall = pattern.movement.cannotFall;
    weaponry.droppedRounds = pattern.weaponry.droppedRounds;
    floor.usesFurniture = pattern.floor.usesFurniture;
    m_isGlobal = pattern.m_isGlobal;
    SetupBody(pattern.GetPosition() - VEC3{0, 0, pattern.GetHipHeight()}, pattern.GetHeading(), pattern.m_castsShadow);
    CopyWeapons(pattern.m_arsenal);
    weaponry.kind = pattern.weaponry.kind;  // he may hold a gun from a mount, which has none
    if (group)
        ENTITY_GROUP::Join(m_groupLink, this, group);
    SetActive(pattern.m_isActive);
    brain.shooting.SetReactionTime(reactionTime);
    brain.InitFromTemplate(pattern.brain);
    SetGunAway(MayPutGunAway());
}

NPC::NPC(ENTITY_MANAGER& manager, PLAYER& player)
    : CELLENTITY(manager, "PLAYER"),
      traits{100, AI::PLAYER_SIDE, 30, 90, 30, 0.1f, 4, 0.2f},
      health(traits.health),
      accuracy(100),
      memoryTimeout(4),
      navNodes("PLAYER"_name),
      speechGroup("PLAYER"_name),
      model("PLAYER"_name),
      takesDamage(false),
      brain(*this)
{
    m_isPlayerDouble = m_isGlobal = true;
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
    brain.Init(nullptr, AI_STATE_ID::NONE, AI_FILE::NO_CONFIG);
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

// ---- His body -------------------------------------------------------------------------------------------------------

/// He is in nobody's way until he is active.
void NPC::SetupCollider()
{
    collider.shapeOffset = {0, 0, 0.2f};
    collider.sphere.radius = collider.capsule.radius = 0.35f;
    collider.capsule.length = 0.7f;
    collider.isActive = false;
}

/// `place` is on the floor.
void NPC::SetupBody(const VEC3& place, float heading, bool castsShadow)
{
    type = CELLENTITY_NPC;
    m_ownAnim = std::make_unique<ANIM_LAYERED>();
    m_ownSpine = std::make_unique<ANIM_SPINE>();
    m_anim = m_ownAnim.get();
    m_spine = m_ownSpine.get();
    m_anim->flags |= ANIM_MOVES_ALWAYS | ANIM_FOOT_EFFECTS | ANIM_FOOT_SOUNDS;
    m_anim->floor = &floor;
    CHARS_LoadModel(this, *m_anim, &m_arsenal, model);
    if (VQ_MODEL* const figure = m_anim->model.GetRenderModel())
        GAMECONTEXT_addModel(GAMECONTEXT_WORLD, figure);
    m_castsShadow = castsShadow;
    m_anim->model.SetShadowFlags(castsShadow && REG_getDetailLevel() > 0, false);
    m_anim->PlayLooped(GetAnimation(NPC_ACTION::STAND));
    {
        const ANM_TIME_SCOPE atOnce(1);
        m_anim->Update(nullptr);
    }
    m_anim->base.FinishBlend();
    m_spine->Attach(*m_anim);

    SetupCollider();
    if (critter == CRITTER::ALLIGATOR) {
        collider.shapeOffset = {0, 0.5f, 0.2f};
        collider.capsule.length = 1.5f;
    }
    if (critter != CRITTER::NONE)
        death.clip = GetAnimation(NPC_ACTION::CRITTER_DEATH);
    SetHeading(heading);
    m_anim->turnLag = 0;
    EnterFirstCell(place);
}

void NPC::EnterFirstCell(const VEC3& place)
{
    constexpr float FLOOR_TOLERANCE = 0.5f;
    CELL* itsCell = nullptr;
    float height = place.z;
    if (movement.cannotFall)
        itsCell = CELL::FindByPosition(place);
    else
        height = CELL::GetFloorHeight(place, FLOOR_TOLERANCE, nullptr, &itsCell);
    if (!itsCell) {
        DEBUG_printf("[NPC] : ERROR '%s' is not in a CELL and will be deleted next update!\n", GetName());
        height = place.z;
        flags |= ENTITY_FLAG_DELETE;
    }
    m_anim->SetPosition({place.x, place.y, height + GetHipHeight()});
    floor.height = height;
    m_lastPosition = m_anim->GetPosition();
    SetCell(itsCell);
}

MODEL_CHAR* NPC::GetModel() const
{
    return m_anim ? &m_anim->model : nullptr;
}

float NPC::GetHipHeight() const
{
    return m_anim ? m_anim->GetHipHeight() : 1;
}

static WEAPON_CLASS getWeaponClass(const WeaponSpec& spec)
{
    if (spec.kind == WeaponSpec::Melee)
        return spec.nameHash == "bknife"_name ? WEAPON_CLASS::KNIFE : WEAPON_CLASS::CLUB;
    if (spec.kind != WeaponSpec::Gun)
        return WEAPON_CLASS::UNARMED;
    switch (static_cast<const GunSpec&>(spec).type) {
    case GUN_PISTOL:
    case GUN_TWO_PISTOLS: return WEAPON_CLASS::PISTOL;
    case GUN_MACHINE_GUN:
    case GUN_TWO_MACHINE_GUNS:
    case GUN_GRENADE_LAUNCHER:
        return spec.hold == HOLD_BOTH_HANDED ? WEAPON_CLASS::MACHINE_GUN : WEAPON_CLASS::PISTOL;
    case GUN_SHOTGUN: return WEAPON_CLASS::SHOTGUN;
    case GUN_RIFLE: return WEAPON_CLASS::RIFLE;
    default: return WEAPON_CLASS::UNARMED;
    }
}

/// Without one that people can use the level cannot go on.
void NPC::ClassifyWeapon()
{
    const Weapon* const weapon = GetArsenal().GetCurrentWeapon(Arsenal::RIGHT);
    weaponry.kind = weapon ? getWeaponClass(weapon->GetSpec()) : WEAPON_CLASS::UNARMED;
    if (!weapon || weaponry.kind != WEAPON_CLASS::UNARMED || m_isPlayerDouble)
        return;
    DEBUG_printf("[NPC] : '%s' cannot use a '%s'\n", GetName(), weapon->GetSpec().name);
    DEBUG_abortPrintf("ERROR: NPC has unknown weapon type\n");
}

void NPC::TakeUpWeapon(HASHNAME weapon, Arsenal::HAND hand)
{
    if (!weapon)
        return;
    m_arsenal.AddWeapon(weapon);
    m_arsenal.SelectWeapon(weapon, hand);
    m_arsenal.AttachHandModel(hand, *this, m_anim);
    if (FURNITURE* const model = m_arsenal.GetHandModel(hand))
        model->SetHidden(!m_isActive);
    if (hand == Arsenal::RIGHT)
        m_arsenal.SetInfiniteAmmo(true);
}

void NPC::EmptyLeftHand()
{
    FURNITURE* const model = m_arsenal.GetHandModel(Arsenal::LEFT);
    if (!model || m_arsenal.GetCurrentWeaponType(Arsenal::LEFT) != WeaponSpec::Melee)
        return;
    if (m_carriesLoad)
        DropLoad();
    model->SetHidden(true);
}

void NPC::CopyWeapons(const Arsenal& pattern)
{
    for (const Arsenal::HAND hand : {Arsenal::RIGHT, Arsenal::LEFT})
        if (const Weapon* const weapon = pattern.GetCurrentWeapon(hand))
            TakeUpWeapon(weapon->GetSpec().nameHash, hand);
    for (const HASHNAME name : AI_THROWN_WEAPONS) {
        const MissileWeapon* const thrown = pattern.GetMissileWeapon(pattern.FindSlot(name));
        if (thrown && thrown->count > 0) {
            m_arsenal.AddWeapon(name, {.rounds = thrown->count});
            weaponry.hasThrown = true;
        }
    }
}

Arsenal& NPC::GetArsenal()
{
    Arsenal* const player = m_isPlayerDouble && MAIN_getPlayer() ? MAIN_getPlayer()->GetArsenal() : nullptr;
    return player ? *player : m_arsenal;
}

// ---- What scripts do with him ---------------------------------------------------------------------------------------

bool NPC::SetActive(bool on)
{
    if (on == m_isActive || IsDying())
        return m_isActive;
    m_isActive = collider.isActive = on;
    if (on && m_isGlobal)
        LEVEL::AddGlobalEntity(this);
    if (!on)
        LEVEL::RemoveGlobalEntity(this);
    for (const Arsenal::HAND hand : {Arsenal::LEFT, Arsenal::RIGHT})
        if (FURNITURE* const weapon = m_arsenal.GetHandModel(hand))
            weapon->SetHidden(!on);
    return on;
}

void NPC::Delete()
{
    SetVisible(false);
    flags |= ENTITY_FLAG_DELETE;
}

/// Also for who has fallen out of the world: here he begins anew.
void NPC::MoveTo(const VEC3& position)
{
    if (!m_anim)
        return;
    CELL* const itsCell = CELL::FindByPosition(position);
    if (!itsCell)
        return DEBUG_printf("ERROR: Moving NPC %s to position not in a cell %f,%f,%f\n", GetName(),
                            static_cast<double>(position.x), static_cast<double>(position.y), static_cast<double>(position.z));
    m_anim->SetPosition(position);
    m_lastPosition = position;
    portal = nullptr;
    SetCell(itsCell);
    const bool isFixed = movement.cannotFall || movement.keepsHeight;
    floor = {.height = isFixed ? position.z - GetHipHeight() : FLOOR_PROBE::UNKNOWN,
             .usesFurniture = floor.usesFurniture};
    collider.Reset();
    collider.ownerVerticalSpeed = 0;
    movement.fallSeconds = 0;
    death.leavesNothing = m_isLossLogged = false;
    brain.path.Clear();
}

void NPC::PlaceAt(const VEC3& place)
{
    constexpr float STEP = 2;
    VEC3 position = {place.x, place.y, GetPosition().z};
    // Somebody had carried him elsewhere, perhaps to another room.
    if (const VEC3 before = GetPosition(); std::hypot(before.x - place.x, before.y - place.y) > STEP)
        return MoveTo({place.x, place.y, place.z + GetHipHeight()});
    if (movement.keepsHeight) {
        position.z = place.z + GetHipHeight();
        floor.height = place.z;
        floor.isLost = false;
    }
    if (m_anim)
        m_anim->SetPosition(position);
}

/// Or bends so low that his clip may take him further from his place.
bool NPC::Sits() const
{
    constexpr float HIGHEST = 0.85f;
    return m_anim && !stance.isFighting && GetHipHeight() < HIGHEST * m_anim->scale;
}

float NPC::GetReach() const
{
    constexpr float STANDING = 0.32f, UPRIGHT = 0.9f, SHARE = 1.6f;
    return STANDING + SHARE * std::max(UPRIGHT * m_anim->scale - GetHipHeight(), 0.0f);
}

void NPC::StandAt(const VEC3& place)
{
    constexpr float FORGETS = 8;
    PlaceAt(place);
    if (!m_anim)
        return;
    const float farthest = GetReach();
    const VEC3 way = m_anim->GetRootWay();
    const auto add = [=](const VEC3& from) {
        return VEC3{std::clamp(from.x + way.x, -farthest, farthest), std::clamp(from.y + way.y, -farthest, farthest), 0};
    };
    const VEC3 sway = add(m_anim->sway);
    m_anim->SwayBy({sway.x - m_anim->sway.x, sway.y - m_anim->sway.y, 0});
    // Clips begin at his place: while one goes over to the next, that is forgotten.
    if (m_anim->base.GetNext() >= 0)
        m_leaning *= std::exp(-FORGETS * anm_System::Instance()->frameTime);
    m_leaning = add(m_leaning);
    m_standsAtPlace = true;
}

void NPC::GlideTo(const VEC3& place)
{
    m_glide = {place, true};
}

void NPC::SetVisible(bool visible)
{
    if (MODEL_CHAR* const figure = GetModel())
        figure->SetVisible(visible && !FillsPicture());
}

/// He stands in the eye that follows the player, or so close before it that one would see nothing but his back.
bool NPC::FillsPicture() const
{
    constexpr float GOES = 0.5f, COMES = 0.6f, AHEAD = 0.6f, HEIGHT = 2.1f;
    const CAMERA* const camera = MAIN_getPlayer() && !m_isPlayerDouble ? CAMERAS::GetPlayerCamera() : nullptr;
    if (!camera || !camera->IsDrawn() || camera->GetControl() != CAMERA_CONTROL::NORMAL)
        return false;
    const VEC3 eye = camera->GetPosition(), way = MAIN_getPlayer()->GetPosition() - eye, there = GetPosition() - eye;
    if (there.z > 0 || there.z < -HEIGHT)
        return false;
    const float distance = std::hypot(way.x, way.y);
    const float ahead = distance > 0 ? (there.x * way.x + there.y * way.y) / distance : 0;
    const float along = std::clamp(ahead, 0.0f, std::clamp(distance - COMES, 0.0f, AHEAD)) / std::max(distance, COMES);
    return std::hypot(there.x - way.x * along, there.y - way.y * along) < (m_anim->model.flags & MODEL_HIDDEN ? COMES : GOES);
}

VEC3 NPC::GetPosition() const
{
    return m_anim ? m_anim->GetPosition() : m_lastPosition;
}

bool NPC::GetBonePosition(int32_t bone, VEC3* position) const
{
    return m_anim && m_anim->GetBonePosition(bone, position);
}

/// At once, but his body follows in its own time: in a curve that he walks soon, in a sharp turn later.
void NPC::SetHeading(float degrees)
{
    constexpr float CURVE = 8, LEFT_BEHIND = 0.2f;  // a frame
    if (!m_anim)
        return;
    const float heading = ANGLE_wrap(degrees), turn = std::remainder(m_anim->angles.z - heading, 360.0f);
    const bool isCurve = std::fabs(turn) < CURVE && IsWalking();
    if (!m_isPlayerDouble)
        m_anim->turnLag = std::remainder(m_anim->turnLag + turn * (isCurve ? LEFT_BEHIND : 1), 360.0f);
    m_anim->angles.z = heading;
}

float NPC::GetHeading() const
{
    return m_anim ? m_anim->angles.z : 0;
}

void NPC::SetSight(float distance, float degrees)
{
    traits.sightDistance = distance;
    traits.sightAngle = degrees;
}

void NPC::SetAccuracy(float percent)
{
    accuracy = percent;
    brain.shooting.SetLimitPercent(percent, true);
}

/// He carries one kind at a time.
void NPC::GiveWeapon(int32_t kind, int32_t count)
{
    if (!DEBUG_require(kind >= 0 && kind < static_cast<int32_t>(std::size(AI_THROWN_WEAPONS)), "kind"))
        return;
    const HASHNAME old = THROWNWEAPONS_findFirst(m_arsenal), name = AI_THROWN_WEAPONS[kind];
    if (old && old != name)
        m_arsenal.Remove(old);
    weaponry.hasThrown = true;
    m_arsenal.AddWeapon(name, {.rounds = count});
}

void NPC::SetLookTarget(const NPC_LOOK& look)
{
    AI::LOOK& its = brain.look;
    switch (look.kind) {
    case NPC_LOOK::CLEAR:
        its = {};
        if (m_anim)
            m_anim->flags &= ~ANIM_HAS_LOOK_TARGET;
        break;
    case NPC_LOOK::AT_PLAYER: its.at = AI::LOOK::PLAYER; break;
    case NPC_LOOK::AT_NPC: its.at = AI::LOOK::NPC; break;
    case NPC_LOOK::AT_FURNITURE: its.at = AI::LOOK::FURNITURE; break;
    case NPC_LOOK::AT_POINT:
        its.at = AI::LOOK::POINT;
        its.point = look.point;
        break;
    case NPC_LOOK::TARGET_ON: its.followsTarget = true; return;
    case NPC_LOOK::TARGET_OFF: its.followsTarget = false; return;
    }
    its.entity = look.entity;
}

void NPC::SetHudDisplay(bool show, bool killsPlayer, const char16_t* label)
{
    m_isTracked = show;
    death.killsPlayer = killsPlayer;
    if (show)
        HUD::ShowTracker(label);
    else
        HUD::HideTracker();
}

void NPC::PlayVoice(const AUDIO_PARAMS& sound)
{
    m_voice.Stop();
    static_cast<AUDIO_PARAMS&>(m_voice) = sound;
    m_voice.PlayAtEntityKeep(this);
}

void NPC::Scream()
{
    PlayVoice(NPC_pickSound(isFemale ? NPC_SOUND::FEMALE_SCREAM : NPC_SOUND::SCREAM));
}

/// Each man has one of two voices.
void NPC::Murmur()
{
    constexpr uint32_t LINES = SOUNDS / 2;
    PlayVoice(s_people->sounds[static_cast<size_t>(NPC_SOUND::TALK)][GetNameHash() % 2 * LINES + RAND_getInt() % LINES]);
}

void NPC::SetSpineAim(float degrees, float holdSeconds)
{
    m_spineAim = degrees;
    m_spineHold = holdSeconds;
}
