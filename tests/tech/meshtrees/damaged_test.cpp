/*
 * Checks how world collision files with damage are loaded. The fixture builds a good file from a
 * scattered mesh and keeps it as 32-bit words; the tests change or cut a copy and pass it to Load.
 * Load reads model and mesh from one reader, joins them, runs two colliders on the outcome and
 * sums it up as a RESULT. The offsets in the fixture take the leaf count from m_good, so they
 * describe the undamaged file.
 */
#include "base/files/bytereader.h"
#include "meshtrees/colliders.h"
#include "meshtrees/savedmodel.h"
#include "tests/support/platform_test.h"
#include "tests/tech/meshtrees/samplemesh.h"

class DamagedModelTest : public PlatformTest
{
protected:
    DamagedModelTest()
    {
        const SAMPLE_MESH mesh = scatterTriangles(TRIANGLES);
        HybridModel model;
        EXPECT_TRUE(model.Build(mesh));
        m_good = toWords(model.Save() + mesh.Save(std::vector<uint16_t>(TRIANGLES)));
    }

    enum RESULT { REFUSED, WITHOUT_TREE, FINE };

    /// Loads a world collision file as the game does, and asks what it holds.
    RESULT Load(const std::vector<uint32_t>& words)
    {
        // Otherwise a message from an earlier load could satisfy the check of this one.
        clearLog();
        ByteReader in(words.data(), words.size() * sizeof(uint32_t));
        HybridModel model;
        QVNMeshInterface mesh;
        const bool isLoaded =
            model.Load(in, "hall.wcd") && mesh.Load(in, "hall.wcd") && model.SetMesh(&mesh, "hall.wcd");
        HitFaceList hits;
        VolumeCache cache;
        HybridRayCollider ray;
        HybridSphereCollider sphere;
        ray.destination = &hits;
        for (const bool closestHit : {true, false}) {
            ray.closestHit = closestHit;
            // The colliders run on a refused model as well and must then answer false; a model
            // that merely lost its tree still has to answer true.
            EXPECT_EQ(ray.Collide({{-20, 0, 0}, {1, 0, 0}}, &model), isLoaded);
        }
        EXPECT_EQ(sphere.Collide(cache, {{}, 9, nullptr}, &model), isLoaded);
        return !isLoaded ? REFUSED : model.GetTree() ? FINE : WITHOUT_TREE;
    }

    static constexpr uint32_t TRIANGLES = 40;
    // Where the parts of the file begin, in words.
    static constexpr uint32_t LIST = 2, LEAVES = LIST + TRIANGLES + 1;
    // A list has its count in the word before it. Nodes take eight words and are one fewer than
    // the leaves: with 10 leaves the flags are word 53, the nodes begin at 55 and the vertices at
    // 55 + 72 + 1 = 128.
    uint32_t GetLeafCount() const { return m_good[LEAVES - 1]; }
    uint32_t GetFlags() const { return LEAVES + GetLeafCount(); }
    uint32_t GetNodes() const { return GetFlags() + 2; }
    uint32_t GetVertices() const { return GetNodes() + (GetLeafCount() - 1) * 8 + 1; }
    uint32_t GetTriangles() const { return GetVertices() + TRIANGLES * 9 + 1; }

    std::vector<uint32_t> m_good;
};

TEST_F(DamagedModelTest, IsRefusedWithTheReason)
{
    constexpr uint32_t NAN_BITS = 0x7FC00000, HUGE_COUNT = 0x40000001;  // times 4 is 4 again in 32 bits
    expectAssert("TAG_OPC_HYBRIDMODEL==tag");
    expectAssert("mTriangles");
    expectAssert("mTree");
    // 40 triangles have the numbers 0 to 39 and vertices 0 to 119, so 40 and 120 are the first
    // wrong ones. Word 6 of a node is its first link: an even link is the byte offset of a node of
    // 32 bytes, an odd one names leaf link / 2, so 2 * count + 1 is one leaf past the last.
    const struct { uint32_t word, value; RESULT result; std::string reason; } cases[] = {
        {0, 0, REFUSED, "model is not used: it does not begin with its tag"},
        {LIST - 1, HUGE_COUNT, REFUSED, "model is not used: it ends too early"},
        {LEAVES - 1, HUGE_COUNT, REFUSED, "model is not used: it ends too early"},
        {LEAVES - 1, 0, REFUSED, "model is not used: it has no leaves"},
        {GetFlags(), 0, REFUSED, "model is not used: trees whose leaves are nodes have no saved form"},
        {GetFlags() + 1, 1, REFUSED, "model is not used: it has too many or too few nodes for its leaves"},
        {GetVertices() - 1, HUGE_COUNT, REFUSED, "mesh is not used: it ends too early"},
        {GetVertices(), NAN_BITS, REFUSED, "mesh is not used: a vertex lies nowhere"},
        {GetTriangles(), TRIANGLES * 3, REFUSED, "mesh is not used: a triangle has a vertex that does not exist"},
        {LIST, TRIANGLES, WITHOUT_TREE, "tree is not used"},
        {LIST, m_good[LIST + 1], WITHOUT_TREE, "tree is not used"},  // one triangle twice, another nowhere
        {LEAVES, 0xFFFFFFFF, WITHOUT_TREE, "tree is not used"},
        {GetNodes() + 6, 0, WITHOUT_TREE, "tree is not used"},  // the root below itself
        {GetNodes() + 6, 4, WITHOUT_TREE, "tree is not used"},  // not where a node begins
        {GetNodes() + 6, 32 * GetLeafCount(), WITHOUT_TREE, "tree is not used"},
        {GetNodes() + 6, 2 * GetLeafCount() + 1, WITHOUT_TREE, "tree is not used"},
        {GetNodes(), NAN_BITS, FINE, ""},  // boxes are made anew
    };
    ASSERT_EQ(Load(m_good), FINE);
    for (const auto& [word, value, result, reason] : cases) {
        SCOPED_TRACE(reason);
        std::vector<uint32_t> words = m_good;
        words[word] = value;
        EXPECT_EQ(Load(words), result);
        EXPECT_THAT(log(), testing::HasSubstr(reason.empty() ? "" : "hall.wcd: its collision " + reason));
    }
}

TEST_F(DamagedModelTest, ACellMayHaveNothingToCollideWith)
{
    // No triangles in the list, one leaf, then a mesh without vertices or triangles: this yields
    // no model but is not damage, hence the empty log.
    EXPECT_EQ(Load({TAG_OPC_HYBRIDMODEL, 0, 1, MODEL_SINGLE_NODE, 0, 0}), REFUSED);
    EXPECT_EQ(log(), "");
}

TEST_F(DamagedModelTest, AnyFileIsSafe)
{
    for (const char* expression : {"TAG_OPC_HYBRIDMODEL==tag", "mTriangles", "mTree"})
        expectAssert(expression, ANY_NUMBER);
    for (size_t size = 0; size < m_good.size(); ++size)
        EXPECT_EQ(Load({m_good.begin(), m_good.begin() + size}), REFUSED) << size;
    // The result is not compared, as it depends on the word; the collider checks inside Load still
    // apply. As a link, 32 means the second node and 77 means leaf 38.
    for (size_t word = 0; word < m_good.size(); ++word)
        for (const uint32_t value : {0u, 1u, 32u, 77u, 0x7F7FFFFFu, 0xFFFFFFFFu}) {
            std::vector<uint32_t> words = m_good;
            words[word] = value;
            Load(words);
        }
}
