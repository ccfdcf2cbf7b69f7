/// Models are what the game places in the world. Each model file gives one reference model; any number of instances
/// share its buffers. A model consists of objects: static ones, or dynamic ones with a matrix of their own.
///
///     VQ_MODEL* model = VQ_DB_createModelInstance("models/crate");   // disabled at first
///     VQ_MODEL_getMtxLink(model)->local = place;
///     VQ_MODEL_enable(model);
///     VQ_DB_deleteModel(model);
///
/// Main thread, but for what loading threads do while they hold the device.
#pragma once
#include <atomic>
#include <bit>
#include <cstdint>
#include <span>

#include "base/maths/maths.h"
#include "render/batches/batches.h"
#include "render/links/links.h"

struct anm_Skeleton;
struct VQ_BaseLight;
struct VQ_Camera;
struct VQ_MODEL;
struct VQ_Texture;

struct VQ_SPHERE {
    VEC3 centre;
    float radius;
};

/// How many refer to a record, from any thread. A copy of the record begins at 0.
class VQ_REFERENCES
{
public:
    VQ_REFERENCES() = default;
    VQ_REFERENCES(const VQ_REFERENCES&) {}
    VQ_REFERENCES& operator=(const VQ_REFERENCES&)
    {
        m_count = 0;
        return *this;
    }
    void Add() { ++m_count; }
    bool Drop();  ///< False when there was none.
    operator uint32_t() const { return m_count; }

private:
    std::atomic<uint32_t> m_count = 0;
};

enum VQ_OBJECT_FLAG : uint32_t { VQ_OBJECT_FLAG_IS_REFERENCE = 1, VQ_OBJECT_FLAG_IS_DYNAMIC = 2 };

struct VQ_OBJECT {
    uint32_t nameHash;  ///< Of an object without a name, its number in the file.
    uint32_t flags;
    uint64_t visibility;  ///< For each camera, the bits that its scene manager set.
    uint32_t batchCount;
    VQ_PBATCH* batches;
    VQ_OBJECT* parent;  ///< The reference object; null for one.
    VQ_MODEL* parentModel;
    VQ_MTXLINK link;           ///< Of a dynamic object.
    VQ_SPHERE sphere;          ///< Of a dynamic object, in object space: it grows with the matrix.
    VQ_REFERENCES references;  ///< Of a reference object: its instances.
};

constexpr uint32_t VQ_MODEL_MAGIC_ID = 0x4D4F445F;  // 'MOD_'
constexpr uint32_t VQ_MODEL_LIGHTS = 4, MAX_LOCAL_TEXTURE_NAMES = 4;

enum VQ_MODEL_FLAG : uint32_t {
    VQ_MODEL_ENABLED = 1,
    VQ_MODEL_IS_REFERENCE = 2,
    VQ_MODEL_FACES_CAMERA = 4,
    VQ_MODEL_KEEP = 8,            ///< Stays loaded although nobody refers to it.
    VQ_MODEL_LIGHT_CHANGED = 16,  ///< Its colour, its lights or their directions.
};

/// A texture that each instance chooses for itself.
struct VQ_LOCAL_TEXTURE {
    uint32_t nameHash;
    VQ_Texture* texture;
};

struct VQ_MODEL {
    uint32_t nameHash;  ///< Of the file.
    uint32_t magic;
    uint32_t flags;
    uint64_t visibility;
    float colour[4];           ///< Red, green, blue, alpha.
    VQ_REFERENCES references;  ///< Of a reference model: instances and others.
    VQ_MODEL* parent;          ///< The reference model; null for one.
    uint32_t lightCount;
    VQ_BaseLight* lights[VQ_MODEL_LIGHTS];
    const VQ_Camera* lightsCamera;  ///< Whose view the lights' directions were made for.
    uint32_t localTextureCount;
    VQ_LOCAL_TEXTURE m_localTextures[MAX_LOCAL_TEXTURE_NAMES];
    VQ_MTXLINK link;  ///< Its place in the world.
    uint32_t objectCount;
    VQ_OBJECT** objects;
    uint32_t boneCount;
    const MTX* bones;  ///< Inverse bind poses; instances share them.
    anm_Skeleton* skeleton;
    VEC3 boxMinimum, boxMaximum;
    VQ_SPHERE sphere;    ///< Radius 0: not known.
    VEC3 contextVector;  ///< For whoever draws the model.

    std::span<VQ_OBJECT* const> getObjects() const { return {objects, objectCount}; }
};

void VQ_MODEL_enable(VQ_MODEL* model);
void VQ_MODEL_disable(VQ_MODEL* model);
bool VQ_MODEL_isEnabled(const VQ_MODEL* model);
VQ_MTXLINK* VQ_MODEL_getMtxLink(VQ_MODEL* model);
const MTX* VQ_OBJECT_getMatrix(const VQ_OBJECT* object);  ///< Of a dynamic object, in the world.

// ---- Looks ----
void VQ_MODEL_setColour(VQ_MODEL* model, float r, float g, float b, float a);
void VQ_MODEL_addLight(VQ_MODEL* model, VQ_BaseLight* light);  ///< The light's owner removes it before it is deleted.
void VQ_MODEL_removeLight(VQ_MODEL* model, VQ_BaseLight* light);
void VQ_MODEL_setLocalTexture(VQ_MODEL* model, int32_t slot, VQ_Texture* texture);  ///< Null: no texture.
int32_t VQ_MODEL_findLocalTexture(const VQ_MODEL* model, uint32_t nameHash);        ///< The slot, or -1.

void VQ_MODEL_setContextVector(VQ_MODEL* model, float x, float y, float z);

// ---- Skeletons ----
void VQ_MODEL_initSkeleton(VQ_MODEL* model, uint32_t options);
void VQ_MODEL_setObjectsFromSkeleton(VQ_MODEL* model);

// ---- Drawing and bounds ----
void VQ_MODEL_draw(VQ_MODEL* model, VQ_Camera* camera);  ///< At once; all objects are dynamic.
void VQ_MODEL_updateLightDirections(const VQ_Camera* camera, VQ_MODEL* model);
VQ_SPHERE VQ_MODEL_computeBoundingSphere(const VQ_MODEL* model);
VQ_SPHERE VQ_mergeSpheres(const VQ_SPHERE& a, const VQ_SPHERE& b);

// ---- Sizes ----
constexpr bool VQ_isPowerOfTwo(uint32_t value)  ///< So is 0.
{
    return (value & (value - 1)) == 0;
}
constexpr uint32_t VQ_nextPowerOfTwo(uint32_t value)  ///< The value itself, if it is one.
{
    return value ? std::bit_ceil(value) : 0;
}
constexpr uint32_t VQ_roundUpToMultiple(uint32_t value, uint32_t step)
{
    return (value + step - 1) / step * step;
}

// ---- For the render database ----
VQ_MODEL* VQ_MODEL_create(uint32_t nameHash);
VQ_MODEL* VQ_MODEL_createInstance(VQ_MODEL* reference);  ///< Null for an instance, or without memory.
void VQ_MODEL_destroy(VQ_MODEL* model);                  ///< Of a reference model, no instance is left.
