#include "tests/support/render_test.h"
#include "tests/support/sample_batch.h"

namespace {

class DamagedBatchTest : public RenderTest
{
protected:
    static bool Read(const std::string& file, uint32_t sectionSize)
    {
        VQ_PBATCH batch = {.m_parentObject = &g_sampleObject,
                           .m_primitiveType = VQ_PRIMITIVETYPE_D3DPT_INDEX16,
                           .subtype = D3DPT_TRIANGLELIST,
                           .primitiveCount = 1};
        const bool isRead = readSample(&batch, file, sectionSize);
        VQ_PBATCH_releaseBuffers(&batch);
        return isRead;
    }
};

const SAMPLE_FILE SOUND = {.vertices = {3, SAMPLE_VERTEX{}}, .indices = {0, 1, 2}};

}  // namespace

TEST_F(DamagedBatchTest, ValuesThatCannotBe)
{
    constexpr uint32_t HUGE_COUNT = 0x10000001;
    const struct { const char* fault; void (*damage)(SAMPLE_FILE& file); } cases[] = {
        {"the vertex streams are damaged",       [](SAMPLE_FILE& file) { file.streamCount = HUGE_COUNT; }},
        {"the vertex streams are damaged",       [](SAMPLE_FILE& file) { file.stream.elementCount = HUGE_COUNT; }},
        {"a vertex stream has no buffer",        [](SAMPLE_FILE& file) { file.stream.buffer = 1; }},
        {"a vertex buffer is damaged",           [](SAMPLE_FILE& file) { file.bufferCount = HUGE_COUNT; }},
        {"a vertex buffer is damaged",           [](SAMPLE_FILE& file) { file.stride = 0x80000000; }},
        {"a vertex buffer is damaged",           [](SAMPLE_FILE& file) { file.vertexCount = HUGE_COUNT; }},
        {"the indices are cut short",            [](SAMPLE_FILE& file) { file.indices.resize(1); }},
        {"an index lies outside the vertices",   [](SAMPLE_FILE& file) { file.indices[2] = 3; }},
    };
    const uint32_t sectionSize = SOUND.MakeSection().size();
    EXPECT_TRUE(Read(SOUND.MakeFile(), sectionSize));
    for (const auto& [fault, damage] : cases) {
        clearLog();
        SAMPLE_FILE file = SOUND;
        damage(file);
        EXPECT_FALSE(Read(file.MakeFile(), sectionSize)) << fault;
        EXPECT_THAT(log(), testing::HasSubstr(std::string("sample.vqd: WARNING: Can't load batch 'square': ") + fault));
    }
}

TEST_F(DamagedBatchTest, FilesThatAreCutShort)
{
    const std::string file = SOUND.MakeFile();
    const uint32_t sectionSize = SOUND.MakeSection().size();
    for (size_t size = 1; size < file.size() - 2; size += 5)
        EXPECT_FALSE(Read(file.substr(0, size), sectionSize)) << size;
    for (uint32_t size = 0; size < sectionSize; size += 5)
        EXPECT_FALSE(Read(file, size)) << size;
}
