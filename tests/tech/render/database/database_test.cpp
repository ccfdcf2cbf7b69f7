/*
 * Checks how the model database finds files by name, counts references, frees what a file brought,
 * mounts archives and turns projectors into lights. The tests write files built in memory and load
 * them through the fixture. Reference counts decide how long things live: loading alone adds none,
 * while fetching a model by name and creating an instance add one each, and a cleanup leaves a
 * model that still has references or carries the keep flag.
 */
#include "tests/support/model_test.h"

#include <cstring>

#include "base/containers/hashname.h"
#include "base/files/archives.h"
#include "base/files/files.h"
#include "base/maths/angles.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"

using testing::HasSubstr;
using testing::Not;

using DatabaseTest = ModelTest;

TEST_F(DatabaseTest, LoadsAFileOnceWhateverItsNameLooksLike)
{
    std::string name = Write("once", BUILD_modelFile(makeSampleModel()));
    const VQ_VQD_INFO* info = VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL);
    ASSERT_TRUE(info);
    // Other slashes and capitals must lead to the same entry, so the second load returns the same
    // pointer and makes no new model.
    std::ranges::replace(name, '/', '\\');
    std::ranges::transform(name, name.begin(), toupper);
    EXPECT_EQ(VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL), info);
    EXPECT_EQ(VQ_DB_getVQD(name.c_str(), false), info->model);
    // Neither the two loads nor the lookup with false counts as a reference.
    EXPECT_EQ(info->model->references, 0u);
}

TEST_F(DatabaseTest, ReadsFilesWithTheLongestNames)
{
    const std::string image = BUILD_modelFile(makeSampleModel());
    char path[FILE_MAX_FILENAME];
    ASSERT_TRUE(FILE_getFilename(Write("a", image).c_str(), path));
    // The measured path already counts its one "a". Swapping that for this name gives
    // FILE_MAX_FILENAME - 5 characters, so four more for ".vqd" still leave one for the
    // terminator.
    const std::string name(FILE_MAX_FILENAME - std::strlen(path) - std::strlen(".vqd"), 'a');
    EXPECT_TRUE(VQ_DB::loadVQD(Write(name, image).c_str(), VQ_LOAD_MODEL));
}

TEST_F(DatabaseTest, AModelStaysWhileSomebodyRefersToIt)
{
    const std::string name = Write("kept", BUILD_modelFile(makeSampleModel()));
    EXPECT_EQ(VQ_DB_createModelInstance(name.c_str()), nullptr) << "not loaded yet";
    ASSERT_TRUE(VQ_DB::loadVQD(name.c_str(), VQ_LOAD_MODEL));

    VQ_MODEL* reference = VQ_DB_getVQDByName(name.c_str());
    VQ_MODEL* instance = VQ_DB_createModelInstance(name.c_str());
    EXPECT_EQ(reference->references, 2u);
    // Takes the count from 2 to 1, so the cleanup that follows must leave the model alone.
    VQ_DB_deleteModel(reference);
    VQ_DB_cleanup(false);
    EXPECT_EQ(VQ_DB_getVQD(name.c_str(), false), reference);
    VQ_DB_deleteModel(instance);
    EXPECT_EQ(reference->references, 0u);

    VQ_OBJECT* const object = reference->objects[0];
    // Finding an object adds a reference to it, which the first VQ_DB_deleteObject gives back.
    EXPECT_EQ(VQ_DB_findObject(object->nameHash, reference->nameHash), object);
    VQ_DB_deleteObject(object);
    EXPECT_EQ(object->references, 0u);
    const uint32_t count = reference->objectCount;
    // With no references left, the same call takes the object out of its model. The pointer must
    // not be used after this.
    VQ_DB_deleteObject(object);
    EXPECT_EQ(reference->objectCount, count - 1);

    // The flag protects a model without references from the cleanup, but not from
    // VQ_DB_deleteModel, which removes it at once.
    reference->flags |= VQ_MODEL_KEEP;
    VQ_DB_cleanup(false);
    EXPECT_EQ(VQ_DB_getVQD(name.c_str(), false), reference);
    VQ_DB_deleteModel(reference);
    EXPECT_EQ(VQ_DB_getVQD(name.c_str(), false), nullptr);
}

TEST_F(DatabaseTest, CleaningUpFreesAllThatAFileBrought)
{
    BUILD_MODEL model = makeSampleModel();
    const std::string texture = writeFile("brought.tga", makeTga(1, 1, {GREEN}));
    // Cuts off the four characters of ".tga", as textures are looked up without their extension.
    const std::string textureName = texture.substr(0, texture.size() - 4);
    model.textures = {textureName};
    model.objects.push_back(model.objects[0]);  // a twin, with the same name
    VQ_MODEL* reference = Load("brought", model);
    // Copied now because the cleanup frees the model that reference points to.
    const uint32_t owner = reference->nameHash, paint = HASHNAME("paint");
    EXPECT_EQ(VQ_DB_findTexture(textureName.c_str())->references, 1) << "by the material's stage";

    clearLog();
    VQ_DB_cleanup(true);
    EXPECT_THAT(log(), HasSubstr("= VQ_DB_cleanup() ="));
    EXPECT_THAT(log(), HasSubstr("Material: paint"));
    EXPECT_EQ(VQ_MATERIAL_find(paint, owner), nullptr);
    EXPECT_EQ(VQ_DB_findTexture(textureName.c_str()), nullptr);
    // Cleared again so that only the listing printed next is searched for models.
    clearLog();
    VQ_DB_print();
    EXPECT_THAT(log(), Not(HasSubstr("Model:")));
}

TEST_F(DatabaseTest, MountsEightArchives)
{
    // One name more than the eight that can be mounted, so each VQ_DB_init asserts once. If the
    // second call did not start afresh, all nine of its names would be too many.
    std::vector<const char*> names(9, "global/vertex shaders bumpmap.mfs");
    names.push_back(nullptr);
    expectAssert("[VQ] Tried to open too many MFS files!", 2);
    VQ_DB_init(names.data(), "vertex shaders", "$(GLOBAL)/pixel shaders");
    VQ_DB_init(names.data(), "vertex shaders", "$(GLOBAL)/pixel shaders");
    EXPECT_TRUE(MFS_isActive());
    // A list that holds nothing but its terminator leaves no archive mounted.
    const char* const none = nullptr;
    VQ_DB_init(&none, "vertex shaders", "$(GLOBAL)/pixel shaders");
    EXPECT_FALSE(MFS_isActive());
}

TEST_F(DatabaseTest, ReadsProjectors)
{
    vqd_light projector = {.name = "lamp",
                           .matrix = VQ_IDENTITY,
                           .enabled = 1,
                           .isProjector = 1,
                           .type = VQD_LIGHT_DIRECTIONAL,
                           .colour = {1, 0.5f, 0},
                           .angle = 2 * TO_RADIANS,
                           .nearDistance = 0.25f,
                           .farDistance = 10,
                           .onObjects = 1,
                           .texture = 0,
                           .attenuationTexture = 0,
                           .aspect = 2,
                           .staticScale = 3,
                           .dynamicScale = 1};
    projector.matrix.m[3][0] = 5;
    // Of the three only the projector named "lamp" may become a light: "flat" has an angle of
    // zero, and "bulb" is not marked as a projector.
    vqd_light flat = projector, lamp = projector;
    flat.angle = 0;
    strcpy(flat.name, "flat");
    lamp.isProjector = 0;
    strcpy(lamp.name, "bulb");
    BUILD_MODEL model = makeSampleModel();
    model.lights = {flat, lamp, projector};

    // Loading as a model leaves the lights out; the same contents loaded as a scene create them.
    Load("lights_model", model, VQ_LOAD_MODEL);
    EXPECT_EQ(VQ_DB_firstLight(), nullptr);
    EXPECT_TRUE(Load("lights_scene", model, VQ_LOAD_SCENE));
    VQ_LIGHT* light = VQ_DB_findLight(HASHNAME("lamp"));
    ASSERT_TRUE(light);
    EXPECT_EQ(light, VQ_DB_firstLight());
    EXPECT_EQ(light->next, nullptr);
    EXPECT_EQ(light->flags, uint32_t{VQ_LIGHT_ENABLED});
    EXPECT_EQ(light->projectorFlags, VQ_LIGHT_PROJECTOR_ON | VQ_LIGHT_PROJECTS | VQ_LIGHT_ON_OBJECTS);
    EXPECT_EQ(light->kind, VQ_LIGHT_ORTHO_PROJECTOR);
    // The file says 0.25, which is raised to 1.
    EXPECT_EQ(light->nearDistance, 1);
    EXPECT_EQ(light->link.world.m[3][0], 5);
    EXPECT_EQ(light->map, VQ_DB_findTexture("$(VQ)/white"));
    // The aspect of 2 halves the horizontal scale against the vertical one, 0.5 / 2 = 0.25, and
    // the static projection is staticScale times as large, 3 * 0.25 = 0.75.
    EXPECT_FLOAT_EQ(light->projection.m[0][0], 0.25f);
    EXPECT_FLOAT_EQ(light->projection.m[1][1], -0.5f);
    EXPECT_FLOAT_EQ(light->staticProjection.m[0][0], 0.75f);

    // The second scene still loads, but its "lamp" is dropped and the first one stays. Deleting
    // that one light therefore empties the list.
    expectAssert("Projector name clashes with one that is already loaded (lamp)");
    EXPECT_TRUE(Load("lights_again", model, VQ_LOAD_SCENE));
    EXPECT_EQ(VQ_DB_findLight(HASHNAME("lamp")), light);
    VQ_DB_deleteLight(light);
    EXPECT_EQ(VQ_DB_firstLight(), nullptr);
}

TEST_F(DatabaseTest, HoldsMoreFilesThanItShould)
{
    const std::string image = BUILD_modelFile({});  // a file with nothing in it is a model too
    // Each file needs a name of its own, since a known name would return the entry that is already
    // there.
    for (uint32_t i = 0; i < VQ_DB_MAX_VQD_FILES; ++i)
        ASSERT_TRUE(VQ_DB::loadVQD(Write("many" + std::to_string(i), image).c_str(), VQ_LOAD_MODEL));
    expectAssert("Maximum number of VQD files exceeded! (MAX=512)");
    // One file beyond the limit asserts, yet it is loaded all the same.
    EXPECT_TRUE(VQ_DB::loadVQD(Write("toomany", image).c_str(), VQ_LOAD_MODEL));
}
