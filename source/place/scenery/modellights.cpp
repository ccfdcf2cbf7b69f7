#include "scenery/modellights.h"

#include <algorithm>
#include <bit>
#include <iterator>

#include "base/maths/bits.h"
#include "render/debugdraw/plot.h"
#include "render/models/models.h"
#include "scenery/lights_local.h"
#include "world/cell.h"

namespace {

bool isSame(const VEC3& a, const VEC3& b)
{
    return a.x == b.x && a.y == b.y && a.z == b.z;
}

/// How strongly a point light shines on a place: 1 beside it, 0 out of its reach, and in its very centre.
float getStrength(const MODEL_LIGHT_PNT& light, const VEC3& position)
{
    const VEC3 way = position - light.GetPosition();
    const float squaredDistance = dot(way, way), squaredRadius = light.GetRadiusSq();
    return squaredDistance > 0 && squaredDistance < squaredRadius ? 1 - squaredDistance / squaredRadius : 0;
}

const MODEL_LIGHT_DIR& findRecord(const CELL* cell, int32_t cellLight, int32_t levelLight)
{
    return cell && cell->lights[cellLight].isValid ? cell->lights[cellLight] : MODEL_getLevelLight(levelLight);
}

struct SHINE {
    VEC3 colour, direction;
    bool isLocked;
};

}  // namespace

MODEL_LIGHT_MANAGER::MODEL_LIGHT_MANAGER() : m_lights{}
{
    for (VQ_DirectionalLight& light : m_lights) {
        light.typeId = VQ_ID_DIRECTIONAL_LIGHT;
        light.flags = VQ_LIGHT_ENABLED;
        light.direction = {0, 0, 1};
        light.colour[3] = 1;
    }
    Reset();
}

void MODEL_LIGHT_MANAGER::Reset()
{
    for (int32_t i = 0; i < MODEL_MAX_LIGHTS; ++i)
        m_slots[i] = {.index = i, .weight = 1, .isFree = false, .isFadingOut = false};
    std::ranges::fill(m_points, POINT_LIGHT{});
    m_borrowedCount = 0;
    m_isSteady = false;
}

void MODEL_LIGHT_MANAGER::AddTo(VQ_MODEL* model)
{
    for (VQ_DirectionalLight& light : m_lights)
        VQ_MODEL_addLight(model, &light);
}

void MODEL_LIGHT_MANAGER::RemoveFrom(VQ_MODEL* model)
{
    for (VQ_DirectionalLight& light : m_lights)
        VQ_MODEL_removeLight(model, &light);
}

// ---- Which lights ---------------------------------------------------------------------------------------------------

MODEL_LIGHT_MANAGER::CANDIDATES MODEL_LIGHT_MANAGER::FindCandidates(const PLACE& place)
{
    constexpr float WEAKEST_LIGHT = 0.0625f;
    CANDIDATES found = {};
    const auto end = found.lights + g_modelLights.claimCount;
    const ENTITY* entity = place.cell ? place.cell->pointLights.GetFirst() : nullptr;
    for (; entity; entity = entity->GetNextInLocation()) {
        const auto* const light = static_cast<const MODEL_LIGHT_PNT*>(entity);
        const float weight = getStrength(*light, place.position);
        if (weight <= WEAKEST_LIGHT)
            continue;
        const auto next =
            std::find_if(found.lights, end, [&](const POINT_LIGHT& other) { return weight > other.weight; });
        if (next == end)
            continue;
        std::move_backward(next, end - 1, end);
        *next = {light, weight};
    }
    return found;
}

MODEL_LIGHT_MANAGER::POINT_LIGHT MODEL_LIGHT_MANAGER::FindFlash(const VEC3& position)
{
    constexpr float WEAKEST_FLASH = 0.1f;
    for (LINKEDLIST<MODEL_LIGHT_PNT>::PASS pass(g_modelLights.flashes); const MODEL_LIGHT_PNT* flash = pass.Next();)
        if (const float weight = getStrength(*flash, position); weight > WEAKEST_FLASH)
            return {flash, weight};
    return {};
}

/// Frees the slot that has this light.
void MODEL_LIGHT_MANAGER::Release(int32_t index, bool immediate)
{
    const auto slot = std::ranges::find(m_slots, index, &SLOT::index);
    if (slot == std::end(m_slots))
        return;
    slot->index = NONE;
    slot->isFree = immediate;
    slot->isFadingOut = !immediate;
    if (immediate)
        slot->weight = 0;
    m_isSteady = false;
}

/// Gives the first free slot to a light. False when there is none.
bool MODEL_LIGHT_MANAGER::Take(int32_t index, bool immediate)
{
    const auto slot = std::ranges::find(m_slots, true, &SLOT::isFree);
    if (slot == std::end(m_slots))
        return false;
    *slot = {.index = index, .weight = immediate ? 1.0f : 0.0f, .isFree = false, .isFadingOut = false};
    m_isSteady = false;
    return true;
}

/// What still shines keeps its place; what does not, loses it. Returns a bit for each place that was free before.
uint32_t MODEL_LIGHT_MANAGER::KeepPlaced(CANDIDATES& candidates, bool immediate)
{
    uint32_t freePoints = 0;
    for (int32_t i = 0; i < g_modelLights.claimCount; ++i) {
        POINT_LIGHT& point = m_points[i];
        const auto candidate = std::ranges::find(candidates.lights, point.light, &POINT_LIGHT::light);
        if (point.light && candidate != std::end(candidates.lights)) {
            point.weight = candidate->weight;
            candidates.isPlaced[candidate - candidates.lights] = true;
            continue;
        }
        if (point.light)
            Release(POINTS + i, immediate);
        else
            freePoints |= 1u << i;
        point = {};
    }
    return freePoints;
}

void MODEL_LIGHT_MANAGER::PlaceNew(const POINT_LIGHT& point, uint32_t* freePoints, bool immediate)
{
    const auto isOpen = [](const SLOT& slot) { return slot.isFree || slot.isFadingOut; };
    if (std::ranges::none_of(m_slots, isOpen) && m_borrowedCount < g_modelLights.claimCount)
        Release(g_modelLights.claimed[m_borrowedCount++], immediate);
    const int32_t last = std::bit_width(*freePoints) - 1;
    if (last < 0 || !Take(POINTS + last, immediate))
        return;
    m_points[last] = point;
    *freePoints &= ~(1u << last);
}

/// One in each update.
void MODEL_LIGHT_MANAGER::GiveBackLevelLight(bool immediate)
{
    if (m_borrowedCount > 0 && Take(g_modelLights.claimed[m_borrowedCount - 1], immediate))
        --m_borrowedCount;
}

void MODEL_LIGHT_MANAGER::AssignPointLights(const PLACE& place, bool immediate)
{
    m_points[FLASH] = FindFlash(place.position);
    if (g_modelLights.claimCount == 0)
        return;
    CANDIDATES candidates = FindCandidates(place);
    uint32_t freePoints = KeepPlaced(candidates, immediate);
    for (int32_t i = 0; i < g_modelLights.claimCount && candidates.lights[i].light; ++i)
        if (!candidates.isPlaced[i])
            PlaceNew(candidates.lights[i], &freePoints, immediate);
    GiveBackLevelLight(immediate);
}

// ---- How they shine -------------------------------------------------------------------------------------------------

void MODEL_LIGHT_MANAGER::Fade(SLOT& slot, float time)
{
    constexpr float FADE_PER_SECOND = 10;
    const float before = slot.weight;
    if (slot.isFadingOut) {
        slot.weight = std::max(slot.weight - time * FADE_PER_SECOND, 0.0f);
        slot.isFree = slot.weight == 0;
        slot.isFadingOut = !slot.isFree;
    } else if (!slot.isFree) {
        slot.weight = std::min(slot.weight + time * FADE_PER_SECOND, 1.0f);
    }
    m_isSteady &= slot.weight == before;
}

bool MODEL_LIGHT_MANAGER::IsLitFor(const PLACE& place) const
{
    const PLACE& old = m_litFor.place;
    return m_isSteady && !m_points[FLASH].light && g_modelLights.flashes.GetCount() == 0 &&
           m_litFor.changes == g_modelLights.changes && old.cell == place.cell &&
           isSame(old.position, place.position) && old.usesSecondSet == place.usesSecondSet &&
           old.ignoresLocked == place.ignoresLocked;
}

static SHINE shineFromPoint(const MODEL_LIGHT_PNT& light, float weight, const MODEL_LIGHT_MANAGER::PLACE& place)
{
    const MODEL_LIGHT_DIR& record = findRecord(place.cell, CELL::POINT_LIGHT, LIGHT_POINT);
    const VEC3 colour = record.Evaluate(light.colour * weight, place.diffuseColour), from = light.GetPosition();
    VEC3 direction = place.position - from;
    VEC3_normalise(&direction, &direction);
    if (g_modelLights.showsPoints)
        VQ_PLOT_lineColoured({from, place.position}, {colour.x, colour.y, colour.z, 1});
    return {.colour = colour, .direction = direction, .isLocked = false};
}

static SHINE shineFromLevel(int32_t index, const MODEL_LIGHT_MANAGER::PLACE& place)
{
    const int32_t cellLight = place.usesSecondSet ? CELL::SECOND_LIGHTS + index : index;
    const int32_t levelLight = place.usesSecondSet ? MODEL_MAX_LIGHTS + index : index;
    const MODEL_LIGHT_DIR& record = findRecord(place.cell, cellLight, levelLight);
    if (record.isLocked && place.ignoresLocked)
        return {.colour = {}, .direction = {0, 0, 1}, .isLocked = false};
    return {.colour = record.Evaluate(place.vertexColour, place.diffuseColour),
            .direction = record.direction,
            .isLocked = record.isLocked};
}

static void shine(VQ_DirectionalLight& light, const SHINE& shine, float weight)
{
    const auto& [x, y, z] = light.direction = shine.direction;
    setBits(light.flags, VQ_LIGHT_LOCKED, shine.isLocked);
    if (shine.isLocked)
        light.lockedDirection = {x, -z, -y};
    const VEC3 colour = shine.colour * weight;
    std::ranges::copy(std::initializer_list{colour.x, colour.y, colour.z, 1.0f}, light.colour);
}

/// A flash has the place of the last level light.
MODEL_LIGHT_MANAGER::POINT_LIGHT MODEL_LIGHT_MANAGER::FindPoint(const SLOT& slot) const
{
    if (slot.index >= POINTS)
        return m_points[slot.index - POINTS];
    return slot.index == POINTS - 1 ? m_points[FLASH] : POINT_LIGHT{};
}

bool MODEL_LIGHT_MANAGER::Update(const PLACE& place, float fadeTime)
{
    if (IsLitFor(place))
        return false;
    m_isSteady = !g_modelLights.showsPoints;
    m_litFor = {place, g_modelLights.changes};
    AssignPointLights(place, true);
    const bool isAnyFree = std::ranges::any_of(m_slots, &SLOT::isFree);
    for (int32_t i = 0; i < MODEL_MAX_LIGHTS; ++i) {
        SLOT& slot = m_slots[i];
        if (slot.index == NONE && isAnyFree)
            continue;  // it goes on as it was until somebody takes it
        Fade(slot, fadeTime);
        if (slot.index == NONE)
            std::ranges::transform(m_lights[i].colour, m_lights[i].colour, [&](float c) { return c * slot.weight; });
        else if (const auto [light, weight] = FindPoint(slot); light)
            shine(m_lights[i], shineFromPoint(*light, weight, place), slot.weight);
        else if (slot.index < POINTS)
            shine(m_lights[i], shineFromLevel(slot.index, place), slot.weight);
    }
    return true;
}

VEC3 MODEL_LIGHT_MANAGER::GetShadowDirection() const
{
    float sum = 0;
    VEC3 points = {};
    for (int32_t i = 0; i < MODEL_MAX_LIGHTS; ++i) {
        if (m_slots[i].index < POINTS)
            continue;
        const float weight = m_points[m_slots[i].index - POINTS].weight;
        sum += weight;
        points += m_lights[i].direction * weight;
    }
    const VEC3& sunlight = MODEL_getLevelLight(0).direction;
    if (sum <= MATH_TOLERANCE)
        return sunlight;
    VEC3 direction = sunlight * (1 - sum) + points;
    VEC3_normalise(&direction, &direction);
    return direction;
}
