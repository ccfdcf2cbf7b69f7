/*
 * Tests the manager for objects that move, which holds their spheres against the camera's frustum
 * and lists those in view. The fixture starts with all four objects behind the camera and their
 * model in the context; a test then places single objects and looks at the result for one sphere,
 * or at the whole list and the marks.
 */
#include "tests/tech/render/scenes/scenes_test.h"

using Listed = std::map<uint32_t, size_t>;

class DynamicObjectsTest : public ScenesTest
{
protected:
    DynamicObjectsTest()
    {
        VQ_CAMERA_setFogStart(&m_camera, 50);
        // The base class built the frustum before the fog had its start, so it is built again.
        VQ_FRUSTUM_build(&m_camera.matrix, &m_camera, &m_camera.projection, &m_camera.frustum);
        for (VQ_OBJECT& object : m_objects) {
            object.flags = VQ_OBJECT_FLAG_IS_DYNAMIC;
            Place(object, 0, 0, -20);
        }
        VQ_CONTEXT_addModel(m_context, &m_model);
        m_manager = VQ_SM_TFC_create();
        EXPECT_EQ(m_manager->flags, uint32_t{VQ_SM_ENABLED | VQ_SM_ACTIVE}) << "or no context would ask it";
    }
    ~DynamicObjectsTest() override { VQ_SM_destroy(m_manager); }

    /// The place is that of its sphere, which has a radius of 1 before the object is stretched.
    static void Place(VQ_OBJECT& object, float x, float y, float z, float scale = 1)
    {
        object.sphere = {{0, 0.5f, 0}, 1};
        MTX_scaling(&object.link.world, 1, scale, 1);
        object.link.world.m[3][0] = x;
        // The sphere's centre is 0.5 up in the object and is stretched with it. For y = 23 and a
        // scale of 3 the object is put at 21.5, and the centre lands at 21.5 + 1.5 = 23.
        object.link.world.m[3][1] = y - 0.5f * scale;
        object.link.world.m[3][2] = z;
    }

    VQ_SM* m_manager;
};

TEST_F(DynamicObjectsTest, TestsTheirSpheres)
{
    // The sides of the view are at x = ±z and y = ±z, the near plane at 1, the far one at 100. At
    // (0, 23, 20) the centre is 3 / √2, about 2.1, outside the upper side: too far for a radius of
    // 1, but not for one of 3.
    const struct {
        const char* what;
        VEC3 place;
        uint32_t seen;
        float scale = 1;
    } cases[] = {
        {"in view", {0, 0, 20}, VQ_SEEN},
        {"across a side", {20, 0, 20}, VQ_SEEN | VQ_SEEN_CROSSING},
        {"touching the near plane from inside", {0, 0, 2}, VQ_SEEN | VQ_SEEN_CROSSING},
        {"touching it from outside", {0, 0, 0}, VQ_SEEN | VQ_SEEN_CROSSING},
        {"before the near plane", {0, 0, -0.1f}, 0},
        {"where the fog begins", {0, 0, 49.5f}, VQ_SEEN | VQ_SEEN_IN_FOG},
        {"beyond the far plane", {0, 0, 102}, 0},
        {"beside the view", {0, 23, 20}, 0},
        {"beside the view, but stretched into it", {0, 23, 20}, VQ_SEEN | VQ_SEEN_CROSSING, 3},
    };
    for (const auto& [what, place, seen, scale] : cases) {
        Place(m_objects[0], place.x, place.y, place.z, scale);
        EXPECT_EQ(VQ_SM_TFC_testObject(m_objects, &m_camera), seen) << what;
    }
}

TEST_F(DynamicObjectsTest, ListsAndMarksWhatTheCameraSees)
{
    Place(m_objects[1], 0, 0, 20);
    Place(m_objects[2], 20, 0, 20);
    // Object 2 lies across the side, yet both its batches are listed, since its sphere is tested
    // as a whole.
    EXPECT_EQ(Process(m_manager), (Listed{{1, 2}, {2, 2}}));
    EXPECT_EQ(m_objects[1].visibility, 0u);

    m_manager->flags |= VQ_SM_UPDATE_VISIBILITY;
    // Bit 0 is this camera's and must go, as object 0 is out of view; 0x10 is another camera's and
    // must stay.
    m_objects[0].visibility = m_batches[0][1].visibility = 0x11;
    EXPECT_EQ(Process(m_manager), (Listed{{1, 2}, {2, 2}}));
    EXPECT_EQ(m_model.visibility, 3u) << "of all its objects";
    EXPECT_EQ(m_objects[0].visibility, 0x10u);
    EXPECT_EQ(m_batches[0][1].visibility, 0x10u);
    EXPECT_EQ(m_objects[1].visibility, 1u);
    EXPECT_EQ(m_batches[2][0].visibility, 3u);

    VQ_CAMERA_freeVisibilityId(m_camera.visibilityId);
    m_camera.visibilityId = VQ_VISIBILITY_ID_VOID;
    expectAssert("needs a valid visibility ID");
    // A camera without an ID is reported, but the list is complete all the same.
    EXPECT_EQ(Process(m_manager), (Listed{{1, 2}, {2, 2}}));

    m_model.flags = 0;
    m_manager->flags &= ~VQ_SM_UPDATE_VISIBILITY;
    EXPECT_EQ(Process(m_manager), Listed{});
    // The model is still disabled, and its static object is reported nevertheless.
    m_objects[3].flags = 0;
    expectAssert("Attempting to add a static object");
    Process(m_manager);
}
