/*
 * Checks how a table shares loaded assets by name and counts their references. The fixture creates
 * the table, load fetches files through it, and the tests follow each asset through
 * DATABASE_release until the table no longer knows it. They have to release what they loaded,
 * because the destructor removes the table and asserts if assets are left.
 */
#include "base/containers/database.h"
#include "base/memory/memory.h"
#include "tests/support/platform_test.h"

namespace {

class DatabaseTest : public PlatformTest
{
protected:
    DatabaseTest() { DATABASE_create(&m_table, "TEST", 2, 2); }
    ~DatabaseTest() override { DATABASE_remove(&m_table); }

    DATABASE_ASSET* load(const char* name, uint32_t flags = 0)
    {
        return DATABASE_load(&m_table, name, flags, 0, &m_size, 0);
    }

    DATABASE m_table;
    // Filled by load with the size of the file.
    uint32_t m_size = 0;
};

}  // namespace

TEST_F(DatabaseTest, SharesAFileBetweenItsSpellings)
{
    const std::string name = writeFile("shared.txt", "text");
    DATABASE_ASSET* asset = load(name.c_str());
    ASSERT_NE(asset, nullptr);
    EXPECT_EQ(m_size, 4u);
    std::string other = name;
    // The path with backslashes must lead to the same asset, so the second load only adds a
    // reference.
    std::ranges::replace(other, '/', '\\');
    EXPECT_EQ(load(other.c_str()), asset);
    EXPECT_EQ(asset->references, 2u);

    DATABASE_release(asset);
    EXPECT_EQ(DATABASE_locate(&m_table, name.c_str()), asset);
    DATABASE_release(asset);
    // A value the file does not have, to show that a failed search leaves the size alone.
    m_size = 99;
    EXPECT_EQ(DATABASE_find(&m_table, name.c_str(), &m_size), nullptr);
    EXPECT_EQ(m_size, 99u);
}

TEST_F(DatabaseTest, KeepsUniqueAssetsToTheirOwner)
{
    const std::string name = writeFile("unique.txt", "text");
    DATABASE_ASSET *shared = load(name.c_str()), *first = load(name.c_str(), DATABASE_ASSET_UNIQUE),
                   *second = load(name.c_str(), DATABASE_ASSET_UNIQUE);
    // Each unique load has data of its own, and releasing it must leave the shared asset findable
    // under the same name.
    EXPECT_NE(first->data, second->data);
    DATABASE_release(first);
    DATABASE_release(second);
    EXPECT_EQ(DATABASE_locate(&m_table, name.c_str()), shared);
    DATABASE_release(shared);
}

// The second asset of a name is not in the table, and its end must not take the first out of it.
TEST_F(DatabaseTest, ReleasesOnlyItsOwnName)
{
    char data[2];
    DATABASE_ASSET *first = DATABASE_add(&m_table, 0, "name", &data[0], 1),
                   *second = DATABASE_add(&m_table, 0, "name", &data[1], 1);
    DATABASE_release(second);
    EXPECT_EQ(DATABASE_locate(&m_table, "name"), first);
    DATABASE_release(first);
    EXPECT_EQ(DATABASE_locate(&m_table, "name"), nullptr);
}

TEST_F(DatabaseTest, KeepsPermanentAssets)
{
    char data;
    DATABASE_ASSET* asset = DATABASE_add(&m_table, DATABASE_ASSET_PERMANENT, "kept", &data, 1);
    // The count falls to 0, but a permanent asset stays in the table. The next release would go
    // below 0 and is logged.
    DATABASE_release(asset);
    EXPECT_EQ(DATABASE_locate(&m_table, "kept"), asset);
    DATABASE_release(asset);
    EXPECT_THAT(log(), testing::HasSubstr("DATABASE ERROR: asset ref count < 0\n"));
    // Raised only after this body, when the destructor removes the table with the asset still in
    // it.
    expectAssert("Attempting to destroy populated BlockLists!");
}
