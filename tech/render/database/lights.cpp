// Projector lights, which model files hold and which are found by name.
#include <algorithm>
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/maths/angles.h"
#include "base/threads/threads.h"
#include "render/database/database_local.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/resources/resources.h"
#include "render/textures/textures.h"

namespace {

// Each row ties a field of the record to one bit of projectorFlags. A field counts as on when it
// is not 0, so 1 and 2 in a file give the same light. A new switch needs only a row here, as
// setRecord walks the whole table.
constexpr struct { uint32_t vqd_light::*isOn; uint32_t flag; } SWITCHES[] = {
    {&vqd_light::enabled,     VQ_LIGHT_PROJECTOR_ON},
    {&vqd_light::isProjector, VQ_LIGHT_PROJECTS},
    {&vqd_light::onScenes,    VQ_LIGHT_ON_SCENES},
    {&vqd_light::onObjects,   VQ_LIGHT_ON_OBJECTS},
    {&vqd_light::flag5,       VQ_LIGHT_FLAG_5},
    {&vqd_light::additive,    VQ_LIGHT_ADDITIVE},
    {&vqd_light::flag9,       VQ_LIGHT_FLAG_9},
};

void setRecord(VQ_LIGHT* light, const vqd_light& record)
{
    // The hash runs to the end mark of the name, which checkProjector has made sure of.
    // VQ_DB_findLight compares this value alone.
    light->nameHash = HASHNAME(record.name);
    // Copies as many bytes as the light's own array has, so that array must not be longer than the
    // 64 bytes in the record.
    std::memcpy(light->name, record.name, sizeof light->name);
    light->flags = record.enabled & VQ_LIGHT_ENABLED;
    light->projectorFlags = 0;
    for (const auto& [isOn, flag] : SWITCHES)
        light->projectorFlags |= record.*isOn ? flag : 0;
    light->link.local = light->link.world = record.matrix;
    light->diffuse[0] = record.colour.x;
    light->diffuse[1] = record.colour.y;
    light->diffuse[2] = record.colour.z;
    // A near distance below 1 is raised to 1: 0.25 becomes 1, while 5 stays. The far distance is
    // taken as it stands.
    light->nearDistance = std::max(record.nearDistance, 1.0f);
    light->farDistance = record.farDistance;
    light->aspect = record.aspect;
}

void setProjection(VQ_LIGHT* light, const vqd_light& record)
{
    // For a directional light the angle stands for half the width, once turned from radians into
    // degrees. The height follows from the aspect: a width of 60 with an aspect of 1.5 gives 40.
    const float width = 2 * record.angle * TO_DEGREES;
    if (record.type == VQD_LIGHT_SPOT)
        VQ_LIGHT_setPerspectiveProjector(light, record.angle, record.aspect);
    else
        VQ_LIGHT_setOrthoProjector(light, width, width / record.aspect);
    VQ_LIGHT_setProjectorScales(light, record.dynamicScale, record.staticScale);
}

VQ_Texture* getTexture(const VQD_FILE& file, int32_t index, const char* otherName)
{
    // An index of -1, or one past the textures that the file listed, gives the shared texture
    // instead: with 3 textures, 0 to 2 are taken from the file and 3 is not.
    if (index < 0 || static_cast<uint32_t>(index) >= file.textureCount)
        return VQ_DB_getTexture(otherName);
    // The light needs a reference of its own, because VQ_loadVQD releases those of the file's
    // table when it ends.
    VQ_TEXTURE_addReference(file.textures[index]);
    return file.textures[index];
}

void setMaps(VQ_LIGHT* light, const VQD_FILE& file, const vqd_light& record)
{
    constexpr int32_t NO_TEXTURE = -1;
    const bool hasTexture = record.texture != NO_TEXTURE;
    // Looks only among the materials of this same file, so they must have been read before the
    // lights.
    VQ_MATERIAL* material =
        *record.material ? VQ_MATERIAL_find(HASHNAME(record.material), file.info->nameHash) : nullptr;
    // Only reports. With both given, the material wins if it is found; if it is not, the texture
    // is used.
    DEBUG_require(!hasTexture || !*record.material, "texture == -1",
                  "Cannot have both texture and material for projector");
    if (material)
        VQ_LIGHT_createProceduralMap(light, material, record.mapWidth, record.mapHeight);
    else if (hasTexture)
        light->map = getTexture(file, record.texture, "$(VQ)/default");
    if (light->map && VQ_TEXTURE_hasBlackEdge(*light->map))
        light->projectorFlags |= VQ_LIGHT_BORDER;
    light->attenuationMap = getTexture(file, record.attenuationTexture, "$(VQ)\\attenuation");
}

bool checkProjector(const VQD_FILE& file, const vqd_light& record)
{
    // Types 3 and 4 pass the first test and fail the second, which gives them a report of their
    // own; 0 and 5 already fail the first. The map's size matters only when a material is named,
    // and then each side must be 1 to 4096.
    constexpr uint32_t KNOWN_TYPES = 4;
    const auto isSide = [](int32_t side) { return side > 0 && side <= 4096; };
    return file.IsName(record.name) && file.IsName(record.material) &&
           DEBUG_require(record.type >= 1 && record.type <= KNOWN_TYPES, "type",
                         "[VQ] Error while loading VQD: Light type not recognised! (type = 0x%08x)", record.type) &&
           DEBUG_require(record.type == VQD_LIGHT_SPOT || record.type == VQD_LIGHT_DIRECTIONAL, "type",
                         " [VQ]Projectors can only be directional or spot! (type = 0x%08x)", record.type) &&
           (!*record.material || (isSide(record.mapWidth) && isSide(record.mapHeight)) ||
            file.Refuse("A projector's map has a size that cannot be."));
}

void addProjector(const VQD_FILE& file, const vqd_light& record)
{
    // Written as "not greater than 0" so that a NaN is caught too. Such a light is left out with a
    // warning, and the file still loads; a zero aspect would otherwise become a divisor in
    // setProjection.
    if (!(record.angle > 0) || !(record.aspect > 0)) {
        DEBUG_printf("[VQ] VQD WARNING: \"%s\"\nProjector %s has no size.\n", file.path, record.name);
        return;
    }
    auto* light = vqResources.lights.New<VQ_LIGHT>();
    if (!light)
        return;
    VQ_LIGHT_init(light);
    setRecord(light, record);
    setProjection(light, record);
    setMaps(light, file, record);
    // On success the list holds the light. If the name is taken, the light was never listed, so it
    // is undone here and not through VQ_DB_deleteLight, which would search for it in vain.
    if (VQ_DB_addLight(light))
        return;
    VQ_LIGHT_delete(light);
    vqResources.lights.freeResource(light);
}

bool areSound(const VQD_FILE& file, ByteReader lights, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i) {
        // The reader came by value, so this pass leaves the caller's position alone and the
        // records can be read again.
        const auto record = lights.read<vqd_light>();
        if (record.isProjector && !checkProjector(file, record))
            return false;
    }
    return true;
}

}  // namespace

bool VQ_DB_readLights(VQD_FILE& file)
{
    // VQ_LOAD_SCENE (14) contains the bit 2, VQ_LOAD_MODEL (12) does not. Leaving the block unread
    // does no harm, since lights are the last block.
    if (!(file.info->loadFlags & VQ_LOAD_PROJECTORS))
        return true;
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_LIGHT_INFO))
        return false;
    const uint32_t count = file.in.read<vqd_h_light>().lightCount;
    ByteReader lights = file.in;
    // The product is made in 64 bits. In 32 bits, 14128182 records of 304 bytes would wrap to 32
    // and seem to fit.
    file.in.skip(uint64_t{count} * sizeof(vqd_light));
    // A file that is refused leaves no light behind.
    if (!file.IsWhole() || !areSound(file, lights, count))
        return false;
    for (uint32_t i = 0; i < count; ++i) {
        const auto record = lights.read<vqd_light>();
        if (record.isProjector)
            addProjector(file, record);
    }
    return true;
}

VQ_LIGHT* VQ_DB_firstLight()
{
    return g_database.lights;
}

VQ_LIGHT* VQ_DB_findLight(uint32_t nameHash)
{
    const MUTEX_LOCK lock(g_database.mutex);
    VQ_LIGHT* light = g_database.lights;
    while (light && light->nameHash != nameHash)
        light = light->next;
    return light;
}

bool VQ_DB_addLight(VQ_LIGHT* light)
{
    const MUTEX_LOCK lock(g_database.mutex);
    // VQ_DB_findLight takes the same mutex again, so it must be one that its holder can lock
    // twice. Search and insertion share one lock, or two threads could both add the same name.
    if (!DEBUG_require(!VQ_DB_findLight(light->nameHash), "light",
                       "[VQ] Projector name clashes with one that is already loaded (%s)", light->name))
        return false;
    light->next = g_database.lights;
    g_database.lights = light;
    return true;
}

void VQ_DB_deleteLight(VQ_LIGHT* light)
{
    if (!DEBUG_require(light, "light", "Trying to delete NULL light"))
        return;
    {
        const MUTEX_LOCK lock(g_database.mutex);
        // Walks the links rather than the lights, so that the first light is taken out like any
        // other: `place` is then the list head itself.
        VQ_LIGHT** place = &g_database.lights;
        while (*place && *place != light)
            place = &(*place)->next;
        if (!DEBUG_require(*place, "light", "Could not find light to delete!"))
            return;
        *place = light->next;
    }
    // The light is off the list by now, so it is freed without holding the mutex.
    VQ_LIGHT_delete(light);
    vqResources.lights.freeResource(light);
}
