/*
 * Builds model files around one material or a few, loads them and looks at the VQ_MATERIAL that
 * comes out. The tests follow the translation of passes, stages and vertex streams, then the
 * sharing of equal materials, then the refusal of what does not fit. Materials are looked up by
 * name, and an equal one is reused across files, so a test that wants a fresh material needs a new
 * name or a real difference.
 */
#include "render/materials/materials.h"

#include "base/containers/hashname.h"
#include "render/state/renderstate.h"
#include "render/texcoords/texcoords.h"
#include "tests/support/model_test.h"

using testing::HasSubstr;

namespace {

class MaterialsTest : public ModelTest
{
protected:
    /// The material as a model file that holds it makes it; null when the file is refused.
    VQ_MATERIAL* Read(const std::string& fileName, const MODEL_MATERIAL& source)
    {
        BUILD_MODEL model = makeSampleModel();
        model.materials = {source};
        // A batch whose material is not found is dropped on loading. This one must bear the name
        // of the source, or there would be no batches[0] to take the material from.
        model.objects[0].batches[0].material = source.name;
        const VQ_MODEL* loaded = Load(fileName, model);
        return loaded ? loaded->objects[0]->batches[0].material : nullptr;
    }
};

}  // namespace

TEST_F(MaterialsTest, ReadsStatesAndStages)
{
    MODEL_MATERIAL source = makeMaterial("paint", 0);
    source.sortPriority = -2;
    // Three words, or 12 bytes. The stages below point into them with offsets in bytes: 4 is the
    // second word, 12 is just past the end, and 1 is not the start of a word. Only the first of
    // these gives a parameter.
    source.data = {VQ_TCMOD_CMD_END, VQ_TCMOD_CMD_SCALE, 0x40000000};
    source.passes.push_back(source.passes[0]);
    // The first pass stays as makeMaterial made it; only the second gets these states. The top two
    // bits of a texture word tell its kind, so 0x40000002 is number 2 of the local textures.
    source.passes[1] = {.states = {.cullMode = VQ_CULL_CW,
                                   .blendMode = VQ_BLEND_ADD,
                                   .depthTest = 1,
                                   .alphaTest = 7,
                                   .alphaReference = 0.5f,
                                   .fog = 1},
                        .stages = {{.texture = 0x40000002, .uvChannel = 1, .addressV = 2, .dataOffset = 4},
                                   {.texture = 0xFFFFFFFB, .blend = 3, .dataOffset = 12},
                                   {.texture = VQD_DEFAULT_TEXTURE, .dataOffset = 1}}};
    const VQ_MATERIAL* material = Read("states", source);
    ASSERT_TRUE(material);
    // The priority of the file is moved down by 10000 here: -2 becomes -10002.
    EXPECT_EQ(material->sortPriority, -10002);
    EXPECT_EQ(material->flags, uint32_t{VQ_MATERIAL_CREATED}) << "the first pass does not blend";
    ASSERT_EQ(material->n_passes, 2u);

    const VQ_MATERIAL_RPASS& pass = *material->passes[1];
    EXPECT_EQ(pass.flags, VQ_RPASS_ZTEST | VQ_RPASS_ALPHATEST | VQ_RPASS_FOG);
    EXPECT_EQ(pass.cullMode, VQ_CULL_CW);
    EXPECT_EQ(pass.blendMode, VQ_BLEND_ADD);
    // 0.5 of 255 is 127.5, and the fraction is cut off.
    EXPECT_EQ(pass.alphaRef, 127);
    ASSERT_EQ(pass.stageCount, 3u);
    const auto defaultTexture = reinterpret_cast<uintptr_t>(VQ_DB_findTexture("$(VQ)/default"));
    // The field holds the address of a texture or, for a local one, a small number in its place,
    // since each model instance has its own local textures.
    EXPECT_EQ(pass.stages[0].texture, 9u) << "the local texture 2";
    EXPECT_EQ(pass.stages[0].uvGenParameter, material->data + 1);
    EXPECT_EQ(pass.stages[0].addressV, 2u);
    EXPECT_EQ(pass.stages[1].texture, defaultTexture);
    EXPECT_EQ(pass.stages[1].uvGenParameter, nullptr) << "behind the data";
    EXPECT_EQ(pass.stages[1].blend, 3);
    EXPECT_EQ(pass.stages[2].texture, defaultTexture);
    EXPECT_EQ(pass.stages[2].uvGenParameter, nullptr) << "between words";
    EXPECT_EQ(pass.streamCount, 1u);
    EXPECT_EQ(pass.vtxFormat->elementCount, 4u);
}

TEST_F(MaterialsTest, ABlendModeWithoutAFogColourGoesWithoutFog)
{
    MODEL_MATERIAL source = makeMaterial("misty", 0);
    source.passes[0].states.fog = 1;
    // The file asks for fog both times. Alpha blending keeps the flag, while mode 9 has no fog
    // colour and loses it.
    for (const auto& [mode, flag] : {std::pair{VQ_BLEND_ALPHA, uint32_t{VQ_RPASS_FOG}}, {VQ_BLEND{9}, 0u}}) {
        source.passes[0].states.blendMode = mode;
        // A longer name each round, "misty!" and then "misty!!", keeps the second material from
        // being shared with the first.
        source.name += "!";
        const VQ_MATERIAL* material = Read(source.name, source);
        ASSERT_TRUE(material);
        EXPECT_EQ(material->passes[0]->flags & VQ_RPASS_FOG, flag) << mode;
    }
}

/// Those of the material itself: nobody uses them, but they must be there.
TEST_F(MaterialsTest, VertexStreamsEndInDifferentWays)
{
    const BUILD_MODEL model = {.materials = {makeMaterial("streams", VQD_DEFAULT_TEXTURE)}};
    const std::string image = BUILD_modelFile(model);
    // The name is taken as the start of the material's record, so the first "streams" in the image
    // has to be the one in the record.
    const size_t record = image.find("streams"), end = record + sizeof(vqd_material);
    const auto load = [&](uint32_t trailing) {
        constexpr uint32_t STREAMS = 2, ELEMENTS = 1;
        // The section starts with two words, the first being the number of streams. Each stream
        // follows with a word for its element count, one zeroed element and the trailing bytes
        // under test.
        std::string section(2 * sizeof(uint32_t), '\0');
        section[0] = STREAMS;
        for (uint32_t i = 0; i < STREAMS; ++i) {
            section += static_cast<char>(ELEMENTS);
            section.append(sizeof(uint32_t) - 1 + ELEMENTS * sizeof(VQ_VTX_ELEMENT) + trailing, '\0');
        }
        std::string file = image.substr(0, end) + section + image.substr(end);
        // Only the lowest byte of the size is written, so the section must stay below 256 bytes.
        // The record lies ahead of the inserted section, which leaves its offset valid.
        file[record + offsetof(vqd_material, vertexStreamSize)] = static_cast<char>(section.size());
        return VQ_DB::loadVQD(Write("streams" + std::to_string(trailing), file).c_str(), VQ_LOAD_MODEL);
    };
    // Up to two spare words after a stream are accepted; a third makes the loading fail.
    for (const uint32_t trailing : {0, 4, 8})
        EXPECT_TRUE(load(trailing)) << trailing;
    expectAssert("Didn't use correct amount of memory in vertex stream data!");
    EXPECT_FALSE(load(12));
}

TEST_F(MaterialsTest, EqualOnesOfANameAreShared)
{
    // The copies are made before opaque gets its blend mode. They start without blending, and
    // those that need a mode get their own below.
    MODEL_MATERIAL opaque = makeMaterial("shared", 0), glowing = opaque, clear = opaque, other = opaque, shady = opaque;
    opaque.passes[0].states.blendMode = VQ_BLEND_ALPHA;
    glowing.passes[0].states.blendMode = VQ_BLEND_ADD;
    other.passes[0].stages[0].uvChannel = 1;
    shady.passes[0].states.blendMode = VQ_BLEND_ALPHA;
    shady.passes[0].modifier = "PROJRCVR_2_D3D";
    VQ_MATERIAL* first = Read("first", opaque);
    const uint32_t firstOwner = first->owner;
    EXPECT_EQ(Read("second", glowing), first) << "blend modes do not count";
    // The shared material passes to the file loaded last, while its references count the users
    // from both files.
    EXPECT_NE(first->owner, firstOwner);
    EXPECT_EQ(first->references, 2u);
    EXPECT_NE(Read("third", clear), first) << "unless one does not blend";
    EXPECT_NE(Read("fourth", other), first);
    expectAssertsBehind("fifth.vqd");  // the archives with its programs are closed
    EXPECT_NE(Read("fifth", shady), first) << "or one shows shadows";

    // The first one heads the list of its name.
    VQ_DB_cleanup(false);
    // The change of owner must not keep the cleanup from finding the material: neither its name
    // nor the list of materials may hold anything afterwards.
    EXPECT_EQ(VQ_MATERIAL_find(HASHNAME("shared"), firstOwner), nullptr);
    EXPECT_EQ(vqResources.materials.first(), nullptr);
}

TEST_F(MaterialsTest, PassesThatReadOtherVerticesAreNotShared)
{
    const auto asBytes = [](const std::array<uint32_t, 4>& element) {
        return std::string(reinterpret_cast<const char*>(element.data()), sizeof element);
    };
    // The vertex element is found by its four words in the finished file. Its replacement has the
    // same length, so all offsets in the file stay right.
    const std::string image = BUILD_modelFile(makeSampleModel()), firstUv = asBytes({6, 1, 0, 0});
    std::string other = image;
    other.replace(image.find(firstUv), firstUv.size(), asBytes({7, 1, 0, 0}));
    const auto load = [&](const char* name, const std::string& file) {
        return VQ_DB::loadVQD(Write(name, file).c_str(), VQ_LOAD_MODEL)->model->objects[0]->batches[0].material;
    };
    const VQ_MATERIAL* first = load("uv", image);
    EXPECT_NE(load("uv_other", other), first);
    // The search goes through all materials of the name: the first is found again although a
    // different one has been loaded since.
    EXPECT_EQ(load("uv_again", image), first);
}

TEST_F(MaterialsTest, ABatchWithoutItsMaterialIsNotKept)
{
    BUILD_MODEL model = makeSampleModel();
    // The bad batch goes in front, so the good one has to move down to index 0.
    model.objects[0].batches.insert(model.objects[0].batches.begin(), makeTriangle("missing"));
    const VQ_MODEL* loaded = Load("missing", model);
    EXPECT_THAT(log(), HasSubstr("WARNING: Can't find material 'missing' for model"));
    ASSERT_EQ(loaded->objects[0]->batchCount, 1u);
    EXPECT_STREQ(loaded->objects[0]->batches[0].material->name, "paint");
}

TEST_F(MaterialsTest, RefusesWhatItHasNoRoomFor)
{
    MODEL_MATERIAL stages = makeMaterial("stages", 0), passes = stages, textures = stages, special = stages;
    // Each copy breaks one limit or code only, so that each refusal comes from its own check.
    stages.passes[0].stages.resize(5);
    passes.passes.resize(9);
    textures.passes[0].stages[0].texture = 0x80000000;
    // The top two bits mark a special value here, but 1 is not a known one. In 0x80000000 the kind
    // itself is unknown.
    special.passes[0].stages[0].texture = 0xC0000001;
    const struct { const MODEL_MATERIAL& material; const char* message; } cases[] = {
        {stages,   "vqd_m_rp.rstageCount > VQ_RS_MAX_STAGES"},
        {passes,   "[VQ] vqd_material.rpassCount >= VQ_RS_MAX_PASSES"},
        {textures, "unknown/unsupported texture type code(0x80000000)"},
        {special,  "unknown/unsupported special texture value (0xc0000001)"},
    };
    for (const auto& [material, message] : cases) {
        expectAssert(message);
        EXPECT_EQ(Read("refused", material), nullptr) << message;
        // A refused file must not leave its half-read material in the list.
        EXPECT_EQ(vqResources.materials.first(), nullptr);
    }
}
