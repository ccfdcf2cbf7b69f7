/// A scene manager finds what one camera sees of a render context, and lists it below the camera's link: a link for
/// each object, and below that one for each of its primitive batches. There are two kinds: the octree of a scene, whose
/// objects never move, and the manager of the dynamic objects that were added to the context.
/// Main thread; a scene may be loaded on another one.
#pragma once
#include <cstdint>

#include "render/models/models.h"

struct VQ_Camera;
struct VQ_CONTEXT;
struct VQ_CONTEXT_ELEMENT_LINK;
struct VQ_OCTREE;

enum VQ_SM_KIND : uint32_t { VQ_SM_KIND_OCTREE, VQ_SM_KIND_TFC };
enum VQ_SM_FLAG : uint32_t {
    VQ_SM_ENABLED = 1,
    VQ_SM_ACTIVE = 2,             ///< It has something to show. Contexts ask managers that are enabled and active.
    VQ_SM_UPDATE_VISIBILITY = 4,  ///< Keep in objects and batches which cameras see them.
};

struct VQ_SM {
    VQ_SM_KIND kind;
    uint32_t flags;
    uint32_t materialFilter;  ///< Of an octree: list only batches whose material has one of these flags. 0: all.
    VQ_OCTREE* octree;
    void (*process)(VQ_SM* manager, VQ_CONTEXT* context, VQ_CONTEXT_ELEMENT_LINK* cameraLink);
    void (*objectRemoved)(VQ_SM* manager, VQ_CONTEXT* context, VQ_OBJECT* object);  ///< May be null.
};

VQ_SM* VQ_SM_OCTREE_create();
VQ_SM* VQ_SM_TFC_create();  ///< Enabled and active at once.
void VQ_SM_destroy(VQ_SM* manager);

// ---- All managers of a context ----
/// Lists the context's cameras in `cameraList`, and below each what its managers see.
void VQ_SM_processAll(VQ_CONTEXT* context);
void VQ_SM_destroyAll(VQ_CONTEXT* context);

/// Reads the octree of a scene's reference model. False, with a report, when the file is missing or damaged.
bool VQ_SM_OCTREE_load(VQ_SM* manager, VQ_MODEL* model, const char* fileName);
void VQ_SM_OCTREE_unload(VQ_SM* manager);

/// What a camera sees of a dynamic object: 0 for nothing, else VQ_SEEN and perhaps the others. Each camera has these
/// bits in the visibility of models, objects and batches, shifted by its visibility ID.
enum VQ_SEEN_BITS : uint32_t { VQ_SEEN = 1, VQ_SEEN_CROSSING = 2, VQ_SEEN_IN_FOG = 8 };
uint32_t VQ_SM_TFC_testObject(const VQ_OBJECT* object, const VQ_Camera* camera);
VQ_SPHERE VQ_SM_TFC_worldSphere(const VQ_OBJECT* object);
