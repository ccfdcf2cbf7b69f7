/*
 * Writes a one-triangle batch file into memory, spoils one thing at a time, and checks that the
 * batch reader refuses it with the expected assertion. Every test starts from the constant SOUND
 * and passes the file text and a section size to Read(). One test puts impossible values into the
 * fields, the other shortens the file or the stated size.
 */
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
        // Runs after a refused read too, so the reader must leave the batch in a state that can be
        // released.
        VQ_PBATCH_releaseBuffers(&batch);
        return isRead;
    }
};

const SAMPLE_FILE SOUND = {.vertices = {3, SAMPLE_VERTEX{}}, .indices = {0, 1, 2}};

}  // namespace

TEST_F(DamagedBatchTest, ValuesThatCannotBe)
{
    // In 32 bits, 16 times this count wraps round to 16, so a huge count can look like a small
    // size.
    constexpr uint32_t HUGE_COUNT = 0x10000001;
    const struct { const char* fault; void (*damage)(SAMPLE_FILE& file); } cases[] = {
        {"Didn't use correct amount of memory", [](SAMPLE_FILE& file) { file.streamCount = HUGE_COUNT; }},
        {"Didn't use correct amount of memory", [](SAMPLE_FILE& file) { file.stream.elementCount = HUGE_COUNT; }},
        {"A vertex stream has no buffer",       [](SAMPLE_FILE& file) { file.stream.buffer = 1; }},
        {"A vertex buffer is damaged",          [](SAMPLE_FILE& file) { file.bufferCount = HUGE_COUNT; }},
        {"A vertex buffer is damaged",          [](SAMPLE_FILE& file) { file.stride = 0x80000000; }},
        {"A vertex buffer is damaged",          [](SAMPLE_FILE& file) { file.vertexCount = HUGE_COUNT; }},
        {"The indices are cut short",           [](SAMPLE_FILE& file) { file.indices.resize(1); }},
        {"An index lies outside the vertices",  [](SAMPLE_FILE& file) { file.indices[2] = 3; }},
    };
    const uint32_t sectionSize = SOUND.MakeSection().size();
    // The undamaged file must load first, or the refusals below would prove nothing.
    EXPECT_TRUE(Read(SOUND.MakeFile(), sectionSize));
    for (const auto& [fault, damage] : cases) {
        SAMPLE_FILE file = SOUND;
        damage(file);
        expectAssert(fault);
        EXPECT_FALSE(Read(file.MakeFile(), sectionSize)) << fault;
    }
}

TEST_F(DamagedBatchTest, FilesThatAreCutShort)
{
    const std::string file = SOUND.MakeFile();
    const uint32_t sectionSize = SOUND.MakeSection().size();
    const auto expectRefusal = [&](const std::string& damaged, uint32_t size) {
        expectAssert("[VQ] VQD ERROR: \"sample.vqd\"");
        EXPECT_FALSE(Read(damaged, size)) << damaged.size() << " " << size;
    };
    for (size_t size = 1; size < file.size(); size += 11)
        expectRefusal(file.substr(0, size), sectionSize);
    // Here the file is whole and only the stated section size is too small, starting from zero.
    for (uint32_t size = 0; size < sectionSize; size += 11)
        expectRefusal(file, size);
}
