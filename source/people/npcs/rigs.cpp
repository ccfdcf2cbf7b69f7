#include "npcs/rigs.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>

#include "animation/anim.h"
#include "base/startup/title.h"
#include "developer/gameconsole.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "npcs/crib.h"
#include "sounds/gameaudio.h"
#include "weapons/projectile.h"
#include "world/entity.h"

namespace {

/// In the order of the rig's file: how much of a push each body takes.
constexpr float PUSH_FACTORS[] = {
    100,      // chest
    90,       // pelvis
    80,       // head
    30,  30,  // upper arms, the right one first, as below
    10,  10,  // forearms
    30,  30,  // upper legs
    10,  10,  // lower legs
};
static_assert(std::size(PUSH_FACTORS) == CRIB::PARTS);
constexpr int32_t MAX_POSSIBLE_CRIBS = 4;

struct CRIBS {
    CRIB slots[MAX_POSSIBLE_CRIBS];
    int32_t limit = 0;  ///< Slots from here on are in reserve.
    AUDIO_PARAMS fallSound;
};
constinit CRIBS* s_cribs = nullptr;

/// Null, also when the rig's file is not complete: who falls plays a clip.
CRIB* getCrib(const CRIB_HANDLE& handle)
{
    return s_cribs && handle.state == CRIB_RAGDOLL ? &s_cribs->slots[handle.slot] : nullptr;
}

void pushPart(const CRIB_HANDLE& handle, const Cribs::PUSH& push, const VEC3& flight, float strength, float velocity)
{
    CRIB* const crib = getCrib(handle);
    const int32_t part = crib ? crib->FindPartNearLine(push.point, push.direction) : CRIB::NO_PART;
    if (part != CRIB::NO_PART)
        crib->Push(push.direction, flight, part, PUSH_FACTORS[part] * strength, velocity);
}

// ---- Who gets a rig -------------------------------------------------------------------------------------------------

void readLimit()
{
    const int32_t limit = GAMECONSOLE_isDefinedHash("MAX_CRIBS"_name);
    if (!limit)
        return;
    DEBUG_expect(limit >= 0 && limit <= MAX_POSSIBLE_CRIBS, "NewMax >= 0 && NewMax <= MAX_POSSIBLE_CRIBS");
    s_cribs->limit = std::clamp(limit, 0, MAX_POSSIBLE_CRIBS);
}

/// The number of a free slot, or -1.
int32_t findSlot(CRIB_REQUEST request)
{
    const auto isFree = [](int32_t slot) { return s_cribs->slots[slot].IsFree(); };
    if (request == CRIB_NEVER)
        return -1;
    for (int32_t slot = 0; slot < s_cribs->limit; ++slot)
        if (isFree(slot))
            return slot;
    for (int32_t slot = MAX_POSSIBLE_CRIBS - 1; request == CRIB_PRIORITY && slot >= s_cribs->limit; --slot)
        if (isFree(slot))
            return slot;
    return -1;
}

void playDeath(CRIB_HANDLE& handle, ANIM& character, int32_t clip)
{
    handle.state = handle.fall = CRIB_ANIMATION;
    handle.character = &character;
    character.base.Play(clip, {.flags = ANIM_PLAY_RESTART, .blendSeconds = 0.1f});
}

}  // namespace

void Cribs::LevelOpen()
{
    constexpr int32_t LIMITS[] = {1, 2, 2};  ///< By the machine's detail level.
    LevelClose();
    LEVEL::GetIni()->AddSectionHandler("cribs", std::make_unique<INIFILE_READER>(), true);
    s_cribs = new CRIBS;
    s_cribs->limit = LIMITS[std::min(REG_getDetailLevel(), 2u)];
    s_cribs->fallSound.Set("GLOBAL_EFFECTS", "BODYFALL");
    CRIB* const slots = s_cribs->slots;
    constexpr char FILE_NAME[] = "chars/global/cribs.ini";
    if (!slots[0].rig.Load(FILE_NAME)) {
        DEBUG_printf("CRIBS > Cannot load file %s\n", FILE_NAME);
        DEBUG_expect(false, "res");
    }
    for (int32_t slot = 1; slot < MAX_POSSIBLE_CRIBS; ++slot)
        slots[slot].rig.Copy(slots[slot - 1].rig);
    if (slots[0].rig.bodies.size() != CRIB::PARTS) {
        DEBUG_printf("CRIBS > %s has %d bodies instead of %d: who dies plays a clip\n", FILE_NAME,
                     static_cast<int32_t>(slots[0].rig.bodies.size()), CRIB::PARTS);
        delete std::exchange(s_cribs, nullptr);
    }
}

void Cribs::LevelClose()
{
    delete std::exchange(s_cribs, nullptr);
}

void Cribs::Activate(CRIB_HANDLE& handle, CELLENTITY& owner, ANIM& character, const FALL& fall)
{
    constexpr float PLAYER_SECONDS = 25, SECONDS = 5;
    if (s_cribs)
        readLimit();
    const int32_t slot = s_cribs ? findSlot(fall.request) : -1;
    if (slot < 0 && fall.clip == FALL::IS_LIMP)
        return;
    handle.centre = owner.GetPosition();
    handle.character = &character;
    handle.timer = owner.type == CELLENTITY_PLAYER ? PLAYER_SECONDS : SECONDS;
    if (slot < 0)
        return playDeath(handle, character, fall.clip);
    handle.slot = slot;
    handle.state = handle.fall = CRIB_RAGDOLL;
    s_cribs->slots[slot].Begin(handle, owner, fall);
}

void Cribs::StartDeathAnimation(CRIB_HANDLE& handle, ANIM& character, int32_t clip)
{
    handle.timer = 5;
    playDeath(handle, character, clip);
}

void Cribs::Release(CRIB_HANDLE& handle)
{
    if (CRIB* crib = getCrib(handle)) {
        crib->End();
        handle.slot = -1;
    }
    handle.state = CRIB_IDLE;
}

void Cribs::ForgetOwner(const CELLENTITY& owner)
{
    for (int32_t slot = 0; s_cribs && slot < MAX_POSSIBLE_CRIBS; ++slot)
        if (s_cribs->slots[slot].GetOwner() == &owner)
            s_cribs->slots[slot].End();
}

/// In few steps of a fixed length, so that a slow frame shows less of the fall.
void Cribs::Update(float seconds)
{
    constexpr int32_t MOST_STEPS = 3;
    constexpr float SHORTEST = 0.01f, LONGEST = 1.0f / 90, LEAST_LEFT = 0.0055555f;
    if (!s_cribs || seconds == 0)
        return;
    float left = seconds;
    for (int32_t count = 0; count < MOST_STEPS && (count == 0 || left > LEAST_LEFT); ++count) {
        const float step = std::clamp(left, SHORTEST, LONGEST);
        for (CRIB& crib : s_cribs->slots) {
            if (crib.IsFree() || crib.GetOwner()->IsDying())
                continue;
            crib.Step(step);
            if (crib.Lands())
                s_cribs->fallSound.PlayAtEntity(crib.GetOwner());
            CRIB_HANDLE& handle = crib.GetHandle();
            handle.timer -= step;
            if (handle.timer <= 0)
                Release(handle);
        }
        left -= step;
    }
}

// ---- Pushes ---------------------------------------------------------------------------------------------------------

void Cribs::ApplyImpulse(const CRIB_HANDLE& handle, const PUSH& push, float strength, float velocity)
{
    pushPart(handle, push, push.direction, strength, velocity);
}

constexpr float HIT_STRENGTH = 0.15f, HIT_VELOCITY = 0.5f;

void Cribs::ApplyHitImpulse(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile, float scale)
{
    pushPart(handle, push, push.direction, projectile.mass * HIT_STRENGTH, projectile.blast * scale * HIT_VELOCITY);
}

void Cribs::ApplyHitImpulseDir(const CRIB_HANDLE& handle, const PUSH& push, const Projectile& projectile,
                               const VEC3& flight, float velocity, float scale)
{
    pushPart(handle, push, flight, projectile.mass * HIT_STRENGTH, velocity * scale * HIT_VELOCITY);
}

void Cribs::ApplyExplosion(const VEC3& centre, float radius, float strength)
{
    for (int32_t slot = 0; s_cribs && slot < MAX_POSSIBLE_CRIBS; ++slot)
        if (CRIB& crib = s_cribs->slots[slot]; !crib.IsFree() && !crib.GetOwner()->IsDying())
            crib.PushFromPoint(centre, radius, strength);
}

bool Cribs::HitTest(const CRIB_HANDLE& handle, const VEC3& start, const VEC3& end, VEC3* point)
{
    const CRIB* const crib = getCrib(handle);
    if (!crib)
        return false;
    const VEC3 way = end - start;
    const BALL ball = crib->GetBoundingSphere();
    const int32_t part = CSphere(ball.centre, ball.radius, nullptr).Overlaps(CLineSegment(start, way, 1))
                             ? crib->FindPartNearLine(start, way)
                             : CRIB::NO_PART;
    if (part == CRIB::NO_PART)
        return false;
    *point = crib->rig.bodies[part].position;
    return true;
}

void Cribs::ApplyShot(CRIB_HANDLE& handle, const PUSH& shot, const Projectile& projectile)
{
    constexpr float SHORT_TIME = 2;
    CRIB* const crib = getCrib(handle);
    const int32_t part = crib ? crib->FindPartNearLine(shot.point, shot.direction) : CRIB::NO_PART;
    if (part == CRIB::NO_PART)
        return;
    crib->rig.bodies[part].AddForce(Unit(shot.direction) * (PUSH_FACTORS[part] * HIT_STRENGTH * projectile.mass));
    if (handle.timer < SHORT_TIME)
        handle.timer += SHORT_TIME;
}
