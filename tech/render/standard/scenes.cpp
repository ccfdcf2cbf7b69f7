/*
 * Loads scenes into a context's fixed set of places and takes them out again. A place is free
 * while its model is null; a used one holds a reference to the model and owns a scene manager,
 * which the context also knows. Enabling and disabling flip a flag of that manager and leave
 * everything loaded.
 */
#include <algorithm>
#include <string>

#include "base/debug/debug.h"
#include "render/database/database.h"
#include "render/device/device.h"
#include "render/models/models.h"
#include "render/scenes/scenes.h"
#include "render/standard/standard_local.h"

static VQ_CONTEXT_STD_SCENE* VQ_CONTEXT_STD_findFreeScene(const VQ_CONTEXT* context)
{
    auto& scenes = VQ_CONTEXT_STD_getData(context)->scenes;
    VQ_CONTEXT_STD_SCENE* scene = std::ranges::find(scenes, nullptr, &VQ_CONTEXT_STD_SCENE::model);
    const bool isFound =
        DEBUG_expect(scene != std::ranges::end(scenes), "scene", "[VQ_CONTEXT_STD] Run out of allowed scenes\n");
    return isFound ? scene : nullptr;
}

VQ_CONTEXT_STD_SCENE* VQ_CONTEXT_STD_loadScene(VQ_CONTEXT* context, const char* name)
{
    if (!DEBUG_require(name, "pName", "Filename passed is NULL"))
        return nullptr;
    const VQ_DEVICE_SCOPE device;
    const VQ_VQD_INFO* file = VQ_DB::loadVQD(name, VQ_LOAD_SCENE);
    if (!file || !DEBUG_require(file->model->flags & VQ_MODEL_IS_REFERENCE, "refModel->isReference",
                                "Passed model must be a reference"))
        return nullptr;
    // The place is filled after both the place and the manager are there, so a failure leaves it
    // free.
    VQ_CONTEXT_STD_SCENE* scene = VQ_CONTEXT_STD_findFreeScene(context);
    VQ_SM* manager = scene ? VQ_SM_OCTREE_create() : nullptr;
    if (!scene || !DEBUG_require(manager, "scene->m_manager != NULL"))
        return nullptr;

    *scene = {file->model, manager};
    VQ_DB_addModelReference(scene->model);
    // The octree lies beside the model's name: "town" gives "town.smd".
    VQ_SM_OCTREE_load(manager, scene->model, (std::string(name) + ".smd").c_str());
    VQ_CONTEXT_addSceneManager(context, manager);
    return scene;
}

void VQ_CONTEXT_STD_unloadScene(VQ_CONTEXT* context, VQ_CONTEXT_STD_SCENE* scene)
{
    const VQ_DEVICE_SCOPE device;
    // Undoes the loading backwards: the context lets go of the manager before it is destroyed, and
    // the model it was loaded with goes last.
    VQ_CONTEXT_removeSceneManager(context, scene->m_manager);
    VQ_SM_destroy(scene->m_manager);
    VQ_DB_deleteModel(scene->model);
    *scene = {};
}

static bool setEnabled(VQ_SM* manager, bool on)
{
    const bool isChanged = on != static_cast<bool>(manager->flags & VQ_SM_ENABLED);
    if (isChanged)
        manager->flags ^= VQ_SM_ENABLED;
    // True if the state changed, false if it was so already.
    return isChanged;
}

bool VQ_CONTEXT_STD_enableScene(VQ_CONTEXT_STD_SCENE* scene)
{
    return setEnabled(scene->m_manager, true);
}

bool VQ_CONTEXT_STD_disableScene(VQ_CONTEXT_STD_SCENE* scene)
{
    return setEnabled(scene->m_manager, false);
}
