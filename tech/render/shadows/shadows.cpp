/*
 * Keeps the list of shadows for the coming frame and leads each from the game's request to a map
 * that scenes can receive. VQ_SHADOWMAP_add fills the list; VQ_SHADOWMAP_process gives out slots,
 * places the lights, has the chosen shadows rendered, links the lights whose maps are ready and
 * empties the list. VQ_SHADOWMAP_finishFrame then copies what the frame before rendered into the
 * maps of the slots, and this frame's choice takes its place. A frame counter tells whether a
 * shadow still owns its slot.
 */
#include "render/shadows/shadows.h"

#include <algorithm>
#include <bitset>
#include <span>
#include <utility>

#include "base/maths/bits.h"
#include "render/lights/lights.h"
#include "render/projectors/projectors.h"
#include "render/shadows/shadows_local.h"
#include "render/textures/textures.h"

namespace {

// Not a limit: new slots may exceed it, and shadows with VQ_SHADOWMAP_ALWAYS come on top. It is
// the number up to which old shadows get a turn.
constexpr uint32_t DRAWN_PER_FRAME = 4;

/// Some of the list; null for one that was deleted.
struct SHADOW_CHOICE {
    // The position is also the number of the shadow's tile on the sheet, so a deleted one leaves a
    // gap instead of moving the rest.
    VQ_SHADOWMAP* maps[VQ_SHADOWMAP_SLOTS];
    uint32_t count;
};
struct SHADOW_LIST {
    VQ_SHADOWMAP* maps[VQ_SHADOWMAP_SLOTS];
    uint32_t count;
    uint32_t frame;
    SHADOW_CHOICE drawn, drawnBefore;  ///< In this frame, and in the last one.
};
constinit SHADOW_LIST s_list{};

std::span<VQ_SHADOWMAP*> listed()
{
    return {s_list.maps, s_list.count};
}

// ---- Slots ----------------------------------------------------------------------------------------------------------

/// A shadow that keeps its slot comes in over ten frames.
void keepSlots(std::bitset<VQ_SHADOWMAP_SLOTS>* taken)
{
    constexpr float STEP = 0.1f;
    for (VQ_SHADOWMAP* map : listed()) {
        map->frame = s_list.frame;
        if (map->slot < 0)
            continue;
        map->flags &= ~VQ_SHADOWMAP_DUE;
        // The darkness is rendered into the map, so the new value shows after the shadow's next
        // drawing.
        map->fade = std::min(map->fade + STEP, 1.0f);
        taken->set(static_cast<size_t>(map->slot));
    }
}

/// Returns how many shadows must be drawn because their slot is new.
uint32_t giveSlots(std::bitset<VQ_SHADOWMAP_SLOTS>* taken)
{
    uint32_t given = 0;
    for (VQ_SHADOWMAP* map : listed()) {
        if (map->slot >= 0)
            continue;
        map->slot = 0;
        // Takes the lowest free slot: with 0, 1 and 3 kept, the next shadow gets 2. This needs the
        // complete set from keepSlots.
        while (taken->test(static_cast<size_t>(map->slot)))
            map->slot++;  // there are as many slots as places in the list
        taken->set(static_cast<size_t>(map->slot));
        // The slot's maps may still show a former owner, so the shadow stays hidden until
        // VQ_SHADOWMAP_finishFrame sets VQ_SHADOWMAP_DRAWN again.
        map->flags = (map->flags | VQ_SHADOWMAP_DUE) & ~VQ_SHADOWMAP_DRAWN;
        map->fade = 0;
        ++given;
    }
    return given;
}

void VQ_SHADOWMAP_assignSlots()
{
    std::bitset<VQ_SHADOWMAP_SLOTS> taken;
    keepSlots(&taken);
    uint32_t due = giveSlots(&taken);
    // The others take turns.
    for (uint32_t i = 0; i < s_list.count && due < DRAWN_PER_FRAME; ++i) {
        // With eight shadows that kept their slots, frame 10 takes places 2 to 5 and frame 11
        // places 3 to 6. One that is due already costs no turn.
        VQ_SHADOWMAP* map = s_list.maps[(s_list.frame + i) % s_list.count];
        due += !(map->flags & VQ_SHADOWMAP_DUE);
        map->flags |= VQ_SHADOWMAP_DUE;
    }
}

// ---- The light's view -----------------------------------------------------------------------------------------------

/// The third axis points towards the light.
MTX VQ_SHADOWMAP_lookAt(const VEC3& direction, const VEC3& position)
{
    constexpr float PARALLEL = 0.00001f;
    // The direction must have unit length, as z takes it unscaled. When it is almost vertical the
    // cross product vanishes, and fixed axes are used instead.
    VEC3 x = cross(direction, {0, 0, 1}), y, z = -direction;
    if (VEC3_normalise(&x, &x) < PARALLEL) {
        x = {1, 0, 0};
        y = {0, 1, 0};
        z = {0, 0, direction.z >= 0 ? -1.0f : 1.0f};
    } else {
        y = cross(direction, x);
        VEC3_normalise(&y, &y);
    }
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {position.x, position.y, position.z, 1}}};
}

/// False when no camera can see the shadow.
bool VQ_SHADOWMAP_setupView(const VQ_SHADOWMAP& map, const VQ_CONTEXT* context)
{
    VQ_LIGHT* light = map.light;
    // The light is null if VQ_SHADOWMAP_init could not get one. Written this way, the test turns
    // away a radius that is not a number, too.
    if (!light || !(map.radius > 0))
        return false;
    light->nearDistance = map.nearDistance;
    light->farDistance = map.farDistance;
    // Back from the centre, against the light: centre (0, 0, 0), direction (0, 0, -1) and distance
    // 2 give the position (0, 0, 2).
    light->link.world = VQ_SHADOWMAP_lookAt(map.direction, map.centre - map.direction * map.distance);
    VQ_LIGHT_setOrthoProjector(light, 2 * map.radius, 2 * map.radius);
    return VQ_PROJECTOR_isInView(context, light);
}

void setFlag(VQ_SHADOWMAP* map, uint32_t flag, bool on)
{
    setBits(map->flags, flag, on);
}

}  // namespace

// ---- For the game ---------------------------------------------------------------------------------------------------

VQ_SHADOWMAP* VQ_SHADOWMAP_init(VQ_SHADOWMAP* map)
{
    *map = {.direction = {0, 0, -1},
            .radius = 1,
            .strengthA = 1,
            .strengthB = 1,
            .nearDistance = 1,
            .farDistance = 4,
            .slot = -1,
            .frame = s_list.frame - 1};
    auto* light = vqResources.lights.New<VQ_LIGHT>();
    if (!light)
        return map;
    VQ_LIGHT_init(light);
    light->flags |= VQ_LIGHT_IN_USE;
    light->projectorFlags = VQ_LIGHT_PROJECTS | VQ_LIGHT_BORDER | VQ_LIGHT_ON_SCENES;
    std::ranges::fill(light->diffuse, 1.0f);
    light->attenuationMap = VQ_DB_getTexture("$(VQ)\\attenuation");
    map->light = light;
    return map;
}

// Both choices are searched as well as the list, because VQ_SHADOWMAP_finishFrame still reads them
// after the list was emptied.
void VQ_SHADOWMAP_delete(VQ_SHADOWMAP* map)
{
    const auto rest = std::ranges::remove(listed(), map);
    s_list.count -= static_cast<uint32_t>(rest.size());
    std::ranges::replace(s_list.drawn.maps, map, nullptr);
    std::ranges::replace(s_list.drawnBefore.maps, map, nullptr);
    VQ_LIGHT* light = std::exchange(map->light, nullptr);
    if (!light)
        return;
    light->map = nullptr;  // it belongs to the slot
    VQ_LIGHT_delete(light);
    vqResources.lights.freeResource(light);
}

bool VQ_SHADOWMAP_add(VQ_SHADOWMAP* map)
{
    // The game may go on for some frames without its world being drawn.
    if (std::ranges::find(listed(), map) != listed().end())
        return true;
    if (s_list.count == VQ_SHADOWMAP_SLOTS)
        return false;
    // VQ_SHADOWMAP_process stamps the listed shadows with its frame. One stamped 7 keeps its slot
    // if it is added before frame 8 is processed; if it misses that frame, the counter stands at 8
    // and the shadow starts anew.
    if (map->frame != s_list.frame)
        map->slot = -1;  // somebody else may have it by now
    s_list.maps[s_list.count++] = map;
    return true;
}

void VQ_SHADOWMAP_forgetModel(const VQ_MODEL* model)
{
    for (VQ_SHADOWMAP* map : listed()) {
        const auto rest = std::ranges::remove(std::span(map->models, map->m_num_models), model);
        map->m_num_models -= static_cast<uint32_t>(rest.size());
    }
}

// ---- Every frame ----------------------------------------------------------------------------------------------------

void VQ_SHADOWMAP_process(VQ_CONTEXT* context)
{
    constexpr uint32_t WANTED = VQ_SHADOWMAP_ALWAYS | VQ_SHADOWMAP_DUE;
    // Counted even when the list is empty, so that the slots of shadows that stay away lapse.
    s_list.frame++;
    if (!s_list.count)
        return;
    VQ_SHADOWMAP_assignSlots();
    s_list.drawn.count = 0;
    for (VQ_SHADOWMAP* map : listed()) {
        const bool isInView = VQ_SHADOWMAP_setupView(*map, context);
        // A shadow out of view is not drawn, though it has used up its turn.
        if (isInView && map->flags & WANTED)
            s_list.drawn.maps[s_list.drawn.count++] = map;
        setFlag(map, VQ_SHADOWMAP_ACTIVE, isInView && map->flags & VQ_SHADOWMAP_DRAWN);
    }
    VQ_SHADOWMAP_render({s_list.drawn.maps, s_list.drawn.count});
    for (const VQ_SHADOWMAP* map : listed())
        if (map->flags & VQ_SHADOWMAP_ACTIVE)
            VQ_PROJECTOR_link(context, map->light);
    s_list.count = 0;
}

void VQ_SHADOWMAP_finishFrame()
{
    for (size_t i = 0; i < s_list.drawnBefore.count; ++i) {
        VQ_SHADOWMAP* const map = s_list.drawnBefore.maps[i];
        // Deleted since it was drawn, or added again after a pause and still without a slot.
        if (!map || map->slot < 0)
            continue;
        VQ_SHADOWMAP_blur(*map, i);
        map->flags |= VQ_SHADOWMAP_DRAWN;
    }
    s_list.drawnBefore = std::exchange(s_list.drawn, {});
    // Comes after the blur, which reads the older sheet; that sheet is then free for the next
    // frame. It changes even if nothing was drawn, in step with the choices.
    VQ_SHADOWMAP_changeSheet();
}
