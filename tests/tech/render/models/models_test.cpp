/*
 * Loads rows of simple objects as reference models, makes instances of them and checks what an
 * instance owns and what it shares. An instance has its own links, objects, lights and texture
 * slots, but uses the bones and vertex streams of its reference. Each instance is given back with
 * VQ_DB_deleteModel. The last tests draw through a camera, where world matrices have to be updated
 * before anything is drawn.
 */
#include "render/models/models.h"

#include "base/containers/hashname.h"
#include "render/cameras/cameras.h"
#include "render/lights/lights.h"
#include "render/state/devicestate.h"
#include "skeletons/skeleton.h"
#include "tests/support/model_test.h"

namespace {

class ModelsTest : public ModelTest
{
protected:
    /// Objects of one unit's distance, along x.
    VQ_MODEL* LoadRow(const std::string& name, uint32_t count)
    {
        BUILD_MODEL model = makeSampleModel();
        model.localTextures = {"face", "shirt"};
        model.bones = {VQ_IDENTITY, VQ_IDENTITY};
        // A copy, since growing the vector below may move the objects and would leave a reference
        // dangling.
        const MODEL_OBJECT object = model.objects[0];
        for (uint32_t i = 0; i < count; ++i) {
            model.objects.resize(i + 1, object);
            model.objects[i].name = std::to_string(i);
            model.objects[i].matrix.m[3][0] = static_cast<float>(i);
        }
        return Load(name, model);
    }
};

}  // namespace

TEST_F(ModelsTest, InstancesHaveTheirOwnPlacesAndShareTheRest)
{
    VQ_MODEL* reference = LoadRow("row", 3);
    ASSERT_TRUE(reference);
    VQ_MODEL* model = VQ_MODEL_createInstance(reference);
    EXPECT_FALSE(VQ_MODEL_isEnabled(model));
    EXPECT_EQ(model->parent, reference);
    EXPECT_EQ(model->bones, reference->bones);
    ASSERT_EQ(model->objectCount, 3u);

    // Objects hang below the link of their model. The shift of 5 reaches the third one, which
    // keeps its own x of 2.
    VQ_MODEL_getMtxLink(model)->local.m[3][1] = 5;
    VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(model));
    const VQ_OBJECT* last = model->objects[2];
    EXPECT_EQ(last->parentModel, model);
    EXPECT_EQ(VQ_OBJECT_getMatrix(last)->m[3][0], 2);
    EXPECT_EQ(VQ_OBJECT_getMatrix(last)->m[3][1], 5);
    EXPECT_EQ(last->batches[0].streams, reference->objects[2]->batches[0].streams);
    // The batches themselves are copied, so each must point to the object of its own instance,
    // even though the streams are shared.
    EXPECT_EQ(last->batches[0].m_parentObject, last);
    EXPECT_EQ(last->nameHash, HASHNAME("2"));

    // What hangs on a model outlives it.
    VQ_MTXLINK effect;
    VQ_MTXLINK_init(&effect);
    VQ_MTXLINK_setParent(&effect, VQ_MODEL_getMtxLink(model));
    // Deleting the model has to detach links that are not its own, or effect would keep a pointer
    // to freed memory.
    VQ_DB_deleteModel(model);
    EXPECT_EQ(effect.parent, nullptr);
    EXPECT_EQ(reference->references, 0u);
    expectAssert("Trying to create an instance from a non-reference model!");
    // A zeroed model is not marked as a reference, so after the assert there is no instance.
    VQ_MODEL other = {};
    EXPECT_EQ(VQ_MODEL_createInstance(&other), nullptr);
}

TEST_F(ModelsTest, EachInstanceHoldsItsLocalTextures)
{
    VQ_MODEL* reference = LoadRow("dressed", 1);
    // The slot is the index in the list of local textures, or -1 for a name that is not there.
    const int32_t slot = VQ_MODEL_findLocalTexture(reference, HASHNAME("shirt"));
    EXPECT_EQ(slot, 1);
    EXPECT_EQ(VQ_MODEL_findLocalTexture(reference, HASHNAME("hat")), -1);
    VQ_Texture* texture = VQ_DB_getTexture("$(VQ)/default");
    const int references = texture->references;
    VQ_MODEL_setLocalTexture(reference, slot, texture);
    VQ_MODEL* model = VQ_MODEL_createInstance(reference);
    // The slot of the reference holds one, and the new instance takes another for its copy of the
    // slot.
    EXPECT_EQ(texture->references, references + 2);
    VQ_MODEL_setLocalTexture(model, slot, nullptr);
    EXPECT_EQ(texture->references, references + 1);
    expectAssert("[VQ] Local texture index is to big for this model!");
    // With two local textures, 2 is the first index out of range. The count must not change, as
    // the comparison after the cleanup shows.
    VQ_MODEL_setLocalTexture(model, 2, texture);
    VQ_DB_deleteModel(model);
    VQ_DB_cleanup(false);
    EXPECT_EQ(texture->references, references);
    // Gives back the reference that VQ_DB_getTexture took above.
    VQ_TEXTURE_release(texture);
}

TEST_F(ModelsTest, HoldsFourLights)
{
    VQ_MODEL* model = VQ_MODEL_createInstance(LoadRow("lit", 1));
    VQ_DirectionalLight lights[5] = {};
    for (VQ_DirectionalLight& light : std::span(lights).first(4))
        VQ_MODEL_addLight(model, &light);
    // A light that is already there is not added again.
    VQ_MODEL_addLight(model, &lights[0]);
    EXPECT_EQ(model->lightCount, 4u);
    // The slots fill from the last to the first, so the first light is in slot 3 and the third in
    // slot 1. That slot is the one that becomes free below.
    EXPECT_EQ(model->lights[3], &lights[0]);
    expectAssert("[VQ] Failed to find free light slot");
    VQ_MODEL_addLight(model, &lights[4]);
    VQ_MODEL_removeLight(model, &lights[2]);
    VQ_MODEL_addLight(model, &lights[4]);
    EXPECT_EQ(model->lights[1], &lights[4]);

    VQ_MODEL_setColour(model, 1, 0.5f, 0, 1);
    expectAssert("[VQ] Colour element G out of range!");
    VQ_MODEL_setColour(model, 0, 1.5f, 0, 1);
    // A colour with one bad element is refused as a whole: red keeps its 1 although the 0 was in
    // range.
    EXPECT_EQ(model->colour[0], 1);
    VQ_DB_deleteModel(model);
}

TEST_F(ModelsTest, ObjectsFollowTheSkeleton)
{
    VQ_MODEL* model = VQ_MODEL_createInstance(LoadRow("puppet", 3));
    VQ_MODEL_initSkeleton(model, 7);
    ASSERT_TRUE(model->skeleton);
    // The skeleton has a matrix for each of the 3 objects, followed by the 2 bones of the model.
    EXPECT_EQ(model->skeleton->m_num_bones, 5);
    model->skeleton->bones[0][1].m[3][2] = 4;
    VQ_MODEL_setObjectsFromSkeleton(model);
    EXPECT_EQ(model->objects[1]->link.local.m[3][2], 4);
    // The matrix from the skeleton replaces the local one, so the x of 2 from the file is gone.
    EXPECT_EQ(model->objects[2]->link.local.m[3][0], 0);
    VQ_MODEL_initSkeleton(model, 0);
    VQ_DB_deleteModel(model);

    model = VQ_MODEL_createInstance(LoadRow("crowd", 19));
    // 19 objects and 2 bones make 21, one more than there is room for. The model stays without a
    // skeleton, and setting its objects then reports each of the 19.
    expectAssert("ERROR: Attempting to create skeleton with too many bones (21 when current max is 20)");
    VQ_MODEL_initSkeleton(model, 0);
    expectAssert("Invalid input parameters", 19);
    VQ_MODEL_setObjectsFromSkeleton(model);
    VQ_DB_deleteModel(model);
}

TEST_F(ModelsTest, BoundsCoverAllObjects)
{
    const VQ_SPHERE left = {{0, 0, 0}, 1}, right = {{10, 0, 0}, 1}, around = {{1, 0, 0}, 20};
    const VQ_SPHERE both = VQ_mergeSpheres(left, right);
    // Along x the spheres reach from -1 to 11, which makes a diameter of 12 around 5. A sphere
    // that encloses the other is returned as it is, whatever the order.
    EXPECT_EQ(both.radius, 6);
    EXPECT_EQ(both.centre.x, 5);
    EXPECT_EQ(VQ_mergeSpheres(left, around).radius, 20);
    EXPECT_EQ(VQ_mergeSpheres(around, left).centre.x, 1);

    VQ_MODEL* model = VQ_MODEL_createInstance(LoadRow("bounds", 5));
    VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(model));
    const VQ_SPHERE sphere = VQ_MODEL_computeBoundingSphere(model);
    EXPECT_FLOAT_EQ(sphere.centre.x, 2);
    // The centres run from 0 to 4, and each object has a radius of the square root of 2, which is
    // added at both ends.
    EXPECT_FLOAT_EQ(sphere.radius, 2 + std::sqrt(2.0f));
    VQ_DB_deleteModel(model);
}

/// Draws a model as it stands, seen along z.
class DrawnModelsTest : public ModelsTest
{
protected:
    ~DrawnModelsTest() override
    {
        // The camera must be destroyed while its memory still belongs to it; only then does its
        // place go back to the resources.
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
    }
    void Draw(VQ_MODEL* model, float z)
    {
        VQ_MODEL_getMtxLink(model)->local.m[3][2] = z;
        VQ_MTXLINK_updateHierarchy(VQ_MODEL_getMtxLink(model));
        VQ_CAMERA_update(m_camera);
        _D3D_VQ_RENDER_resetState();
        VQ_RENDER_beginCamera(m_camera);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_MODEL_draw(model, m_camera);
    }
    // Fills in the alpha, so that a pixel can be compared with the opaque colours.
    uint32_t GetPixel(int x, int y) { return ReadFrame()[y * WIDTH + x] | BLACK; }

    VQ_Camera* m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0.1f, 100, true);
};

TEST_F(DrawnModelsTest, OnlyWhatTheCameraSeesIsDrawn)
{
    VQ_MODEL* model = VQ_MODEL_createInstance(LoadRow("drawn", 1));
    Draw(model, 4);
    EXPECT_EQ(GetPixel(WIDTH / 2, HEIGHT / 2), WHITE);
    EXPECT_TRUE(model->visibility);
    // The camera looks towards positive z, so the model is now behind it. Drawing it also clears
    // the visibility flag.
    Draw(model, -4);
    EXPECT_EQ(GetPixel(WIDTH / 2, HEIGHT / 2), BLACK);
    EXPECT_FALSE(model->visibility);
    VQ_DB_deleteModel(model);
}

TEST_F(DrawnModelsTest, SkinFollowsTheBones)
{
    // The list of archives ends with a null.
    const char* const archives[] = {"global/vertex shaders skinning.mfs", nullptr};
    VQ_DB_init(archives, "vertex shaders", "$(GLOBAL)/pixel shaders");
    VQ_MODEL* reference = Load("skinned", makeSkinnedModel());
    ASSERT_TRUE(reference);
    VQ_MODEL* model = VQ_MODEL_createInstance(reference);
    VQ_MODEL_initSkeleton(model, 0);
    constexpr int LOW = HEIGHT / 2 - 5, HIGH = HEIGHT / 2 - 20;
    // The bones come after the matrices of the objects, so this is the height of the second bone.
    float& height = model->skeleton->bones[0][model->objectCount + 1].m[3][1];
    // Raised by 1, the skin reaches the pixel 20 rows above the middle. At 0 it covers only the
    // one 5 rows above.
    height = 1;
    Draw(model, 4);
    EXPECT_EQ(GetPixel(WIDTH / 2, HIGH), WHITE);
    height = 0;
    Draw(model, 4);
    EXPECT_EQ(GetPixel(WIDTH / 2, HIGH), BLACK);
    EXPECT_EQ(GetPixel(WIDTH / 2, LOW), WHITE);
    VQ_DB_deleteModel(model);
}
