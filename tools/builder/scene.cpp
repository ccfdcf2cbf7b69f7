/*
 * Builds the files of scenes and models from their text. Both functions let read fill a
 * SCENE_LINES, move its objects into a BUILD_MODEL, add the materials and write the image. A scene
 * is also lit, cut and given an octree and projectors, while a model gets its bones.
 */
#include "tools/builder/scene.h"

#include "skeletons/skeleton.h"
#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"
#include "tools/builder/octree.h"
#include "tools/builder/scenelines.h"
#include "tools/builder/shapes.h"

namespace {

bool read(const std::filesystem::path& source, SCENE_LINES& scene)
{
    LINE_READER in(source, ';');
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        // Lines about solid shapes are passed over here, so that they are not reported as unknown.
        if (!BUILD_isShape(keyword) && !scene.Read(keyword, values))
            in.Fail("this says nothing about a scene, or lacks a value.");
        BUILD_setPlace(scene.objects, in.GetPlace());
    }
    for (const MODEL_OBJECT& object : scene.objects)
        if (object.batches.empty())
            in.Fail(object.place, "this has no sides.");
    // Needs the objects as they were read: the callers move them out of the scene afterwards.
    scene.AdviseOnMaterials(source);
    return in.IsFine();
}

}  // namespace

bool BUILD_scene(const std::filesystem::path& source, std::string& modelImage, std::string& octreeImage)
{
    SCENE_LINES scene(source);
    if (!read(source, scene) || !BUILD_light(scene.objects, scene.lights))
        return false;
    BUILD_cut(scene.objects);
    BUILD_MODEL model = {.objectFlags = VQD_OBJECTS_NAMED, .objects = std::move(scene.objects)};
    if (!scene.AddMaterials(model))
        return false;
    scene.AddProjectors(model, 0, model.objects.size());
    modelImage = BUILD_modelFile(model);
    return BUILD_octree(model.objects, octreeImage) || BUILD_fail("%s cannot be built.", source.c_str());
}

bool BUILD_model(const std::filesystem::path& source, std::string& modelImage)
{
    SCENE_LINES scene(source);
    if (!read(source, scene))
        return false;
    BUILD_MODEL model = {.bones = scene.boneMatrices,
                         .objectFlags = VQD_OBJECTS_NAMED | VQD_OBJECTS_DYNAMIC | VQD_OBJECTS_LOCAL_SPHERES,
                         .objects = std::move(scene.objects)};
    if (!scene.bones.empty()) {
        // The limit covers meshes and bones as a sum, and is tested only for a model that has
        // bones.
        if (model.objects.size() + scene.bones.size() > ANIM_MAX_BONES)
            return BUILD_fail("%s: bones and meshes together may be %d.", source.c_str(), ANIM_MAX_BONES);
        BUILD_skin(model, scene.bones);
    }
    if (!scene.AddMaterials(model))
        return false;
    modelImage = BUILD_modelFile(model);
    return true;
}
