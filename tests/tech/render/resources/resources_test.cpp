/*
 * Tests an allocator for records of one type, which serves them from a block list of fixed size
 * and then, if allowed, from the general pool. The fixture opens the memory before it sets up the
 * type and destroys the type before it closes the memory. Expected reports are announced with
 * expectAssert before the call that raises them.
 */
#include "tests/support/platform_test.h"

#include "base/debug/debug.h"
#include "render/library/library.h"
#include "render/memory/memory.h"
#include "render/resources/resources.h"

using testing::ExitedWithCode;
using testing::HasSubstr;

namespace {

struct RECORD : VQ_BaseResource {
    // These 32 bytes leave 24 for the base in the 56 that the report shows.
    uint64_t words[4];
};

class ResourceTest : public PlatformTest
{
protected:
    ResourceTest()
    {
        vq.config = {.poolSize = 1 << 20};
        VQ_MEM_open();
        type.init<RECORD>(2, VQ_ID_CAMERA, "record");
    }
    ~ResourceTest() override
    {
        type.destroy();
        VQ_MEM_close();
    }

    std::string Report()
    {
        // Clears the log first, so that the exact comparisons see just the line printed here.
        clearLog();
        type.print();
        return log();
    }

    VQ_ResourceType type{};
};

}  // namespace

TEST_F(ResourceTest, TheThirdOfTwoComesFromThePool)
{
    RECORD* records[3];
    for (RECORD*& record : records) {
        record = type.New<RECORD>();
        EXPECT_EQ(record->getRef(), 1);
        EXPECT_EQ(record->typeId, VQ_ID_CAMERA);
        // Leaves a trace in the memory, so that a later record can be seen to begin with zeros.
        record->words[3] = 7;
    }
    EXPECT_EQ(records[1]->method, VQ_RESOURCE_BLOCKLIST);
    EXPECT_EQ(records[2]->method, VQ_RESOURCE_OVERFLOW);
    EXPECT_EQ(Report(), "record (56/8) : blist = 2/2 : overflow = 1 : total = 3 : peak = 3\n");

    // The order of the others stays when one leaves; its successor begins with zeros.
    type.freeResource(records[0]);
    EXPECT_EQ(type.first(), records[1]);
    EXPECT_EQ(records[1]->m_br_next, records[2]);
    records[0] = type.New<RECORD>();
    EXPECT_EQ(records[0]->words[3], 0u);
    // The new record goes to the end: the order is now 1, 2, 0.
    EXPECT_EQ(records[2]->m_br_next, records[0]);

    for (RECORD* record : records)
        type.freeResource(record);
    EXPECT_EQ(type.first(), nullptr);
    // Four records were made, but no more than three were out at once, so the peak stays at 3
    // while the other counts return to 0.
    EXPECT_EQ(Report(), "record (56/8) : blist = 0/2 : overflow = 0 : total = 0 : peak = 3\n");
}

TEST_F(ResourceTest, ARecordInUseStays)
{
    RECORD* record = type.New<RECORD>();
    // The count is now 2. The first free lowers it to 1, reports that and keeps the record; the
    // second reaches 0 and lets it go.
    record->addRef();
    expectAssert("[VQ] Reference count is not zero!");
    type.freeResource(record);
    EXPECT_EQ(type.first(), record);
    type.freeResource(record);
    EXPECT_EQ(type.first(), nullptr);

    expectAssert("Object pointer is NULL");
    type.freeResource(nullptr);
}

TEST_F(ResourceTest, CountsNeitherWrapNorGoBelowZero)
{
    RECORD record{};
    expectAssert("already at 0");
    record.release();
    EXPECT_EQ(record.getRef(), 0);
    // The greatest 16-bit value, so one more reference would wrap to 0.
    record.m_br_refCount = 0xFFFF;
    expectAssert("has wrapped during increment");
    record.addRef();
}

TEST_F(ResourceTest, WhatIsStillOutIsReportedAtTheEnd)
{
    VQ_ResourceType other{};
    other.init<RECORD>(2, VQ_ID_MATERIAL, "VQ_MATERIAL");
    other.allocResource();
    other.allocResource();
    expectAssert("[VQ] 2 blocklist VQ_MATERIALs are still allocated !");
    other.destroy();
}

TEST_F(ResourceTest, WithoutOverflowTheLastOneIsTheLast)
{
    VQ_ResourceType small{};
    small.init(sizeof(RECORD), 1, false, alignof(RECORD), VQ_ID_LIGHT, nullptr);
    VQ_BaseResource* only = small.allocResource();
    // The statement runs in a child process, which exits. Here the list still holds just the one
    // record, and it can be freed as usual.
    EXPECT_EXIT(small.allocResource(), ExitedWithCode(DEBUG_EXIT_CODE),
                "No more UNKNOWNs available from blocklist and overflow is disabled!");
    small.freeResource(only);
    small.destroy();
}
