/*
 * Checks string hashes against fixed values, then two tables built on hashes. HASHNAME_TABLE maps
 * hashed names to pointers and grows by itself, which is compared with a std::map; HASH_TABLE
 * keeps string keys, has a fixed limit and is enlarged only by HASH_resize. Most effort goes into
 * removed entries, which must neither hide others nor use up the table.
 */
#include <map>
#include <random>
#include <string>
#include <vector>

#include "base/containers/hashname.h"
#include "base/memory/pools.h"
#include "base/containers/hashtable.h"
#include "tests/support/platform_test.h"

// These results are stored in files, so a change to any of them would make existing data
// unreadable by name.
TEST(HashString, GivesTheValuesThatFilesHold)
{
    const struct {
        std::string text;
        uint32_t initial, hash;
    } cases[] = {
        {"", 0, 0xBD49D10D},
        {"player", 0, 0xEAEDF26F},
        {"player", 7, 0xBCD8F91C},
        {"abcdefghijk", 0, 0xE52B8E4C},
        {"abcdefghijkl", 0, 0x0B1B3EA5},
        {"the quick brown fox jumps", 0, 0xB78C7C4D},
        {"\xE9t\xE9", 0, 0xC632356E},  // letters beyond ASCII count as negative numbers
    };
    for (const auto& [text, initial, hash] : cases)
        EXPECT_EQ(HASH_string(text.data(), text.size(), initial, 0), hash) << text;
    // With the flag, any mixture of cases gives the hash that HASH_hashString gives.
    EXPECT_EQ(HASH_string("pLayer", 6, 0, HASH_IGNORE_CASE), HASH_hashString("PLAYER"));
}

TEST(HashName, IgnoresCaseAndWhatIsBeyond255Characters)
{
    const std::string longName(300, 'x');
    EXPECT_EQ(HASHNAME("PLAYER"), "player"_name);
    // The first 255 characters decide: cutting 300 down to 255 changes nothing, cutting to 254
    // does.
    EXPECT_EQ(HASHNAME(longName.c_str()), HASHNAME(longName.substr(0, 255).c_str()));
    EXPECT_NE(HASHNAME(longName.c_str()), HASHNAME(longName.substr(0, 254).c_str()));
    // Only the first six characters are taken, so the rest of the text does not matter.
    EXPECT_EQ(HASHNAME_fromString("player one", 6), "player"_name);
    EXPECT_EQ(HASHNAME(static_cast<const char*>(nullptr)), HASHNAME(0u));

    const HASHNAME names[] = {"a", "b"};
    EXPECT_EQ(HASHNAME("b").FindIn(names, 2), 1);
    EXPECT_EQ(HASHNAME("c").FindIn(names, 2), -1);
}

using HashnameTableTest = PlatformTest;

// Few identifiers in many steps: collisions, deleted slots and growth all come up.
TEST_F(HashnameTableTest, AgreesWithAMap)
{
    HASHNAME_TABLE table;
    std::map<uint32_t, void*> model;
    // A fixed seed, so a failing step can be repeated.
    std::mt19937 random(1);
    char data[64];
    for (int step = 0; step < 50'000; ++step) {
        // Gives 1, 2, 65, 66 and so on up to 6338, 200 names in all. Their low six bits are 1 or
        // 2, which makes them collide, and none is 0.
        const HASHNAME name(random() % 100 * 64 + 1 + random() % 2);
        void* const value = &data[random() % std::size(data)];
        switch (random() % 3) {
        case 0:
            // Adding a name that exists must fail and keep the old value, as emplace does.
            ASSERT_EQ(table.Add(name, value), model.emplace(name, value).second) << step;
            break;
        case 1:
            // A table that has no slots yet answers true to Remove where the map erases nothing;
            // the exception for step 0 allows for that.
            ASSERT_EQ(table.Remove(name), model.erase(name) > 0 || step == 0) << step;
            break;
        default:
            // The map is indexed only if it has the name, since operator[] would insert it.
            ASSERT_EQ(table.Locate(name), model.contains(name) ? model[name] : nullptr) << step;
        }
    }
    std::vector<void*> expected, found;
    for (const auto& [name, value] : model)
        expected.push_back(value);
    HASHNAME_ITERATOR entries(table);
    while (void* value = entries.Next())
        found.push_back(value);
    // The iterator has its own order, and the same pointer may stand under several names, so only
    // the collection is compared.
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(expected));
}

TEST_F(HashnameTableTest, DoesNotGrowWhileEntriesOnlyComeAndGo)
{
    HASHNAME_TABLE table;
    char data;
    for (uint32_t name = 1; name <= 30; ++name)
        table.Add(HASHNAME(name), &data);
    MEM_INFO before, after;
    MEM_avail(&before);
    std::mt19937 random(1);
    // Each round leaves a deleted slot behind. If those counted as filled for good, the table
    // would have to grow and the used memory would rise.
    for (int i = 0; i < 10'000; ++i) {
        const HASHNAME name(100 + random());
        table.Add(name, &data);
        table.Remove(name);
    }
    MEM_avail(&after);
    EXPECT_EQ(after.used, before.used);
}

TEST_F(HashnameTableTest, WithoutSlotsHoldsNothing)
{
    HASHNAME_TABLE table;
    EXPECT_EQ(table.Locate("a"), nullptr);
    // Removing from a table without slots counts as done.
    EXPECT_TRUE(table.Remove("a"));
    EXPECT_EQ(HASHNAME_ITERATOR(table).Next(), nullptr);
    expectAssert("User data pointer cannot be NULL");
    EXPECT_FALSE(table.Add("a", nullptr));
    expectAssert("is too big!");
    table.Resize(1u << 30);
}

using HashTableTest = PlatformTest;

TEST_F(HashTableTest, RefusesTheSixteenthEntryOfTen)
{
    HASH_TABLE* table = HASH_create(10, 0);
    const std::string names = "abcdefghijklmnop";
    std::vector<std::string> keys;
    // All keys are made before the first insert, because the table stores their addresses and a
    // growing vector would move them.
    for (const char name : names)
        keys.emplace_back(1, name);
    for (size_t i = 0; i < keys.size(); ++i)
        EXPECT_EQ(HASH_insert(table, keys[i].c_str(), &keys[i]), i < 15 ? HASH_OK : HASH_FULL) << i;
    // "a" is already in the table, yet the answer is HASH_FULL and not HASH_EXISTS: a full table
    // refuses before it looks for the key.
    EXPECT_EQ(HASH_insert(table, "a", nullptr), HASH_FULL);

    // The result replaces the old pointer. The refused key then fits, and the fifteen others keep
    // their values.
    table = HASH_resize(100, table);
    EXPECT_EQ(HASH_insert(table, "p", &keys[15]), HASH_OK);
    for (std::string& key : keys)
        EXPECT_EQ(HASH_find(table, key.c_str())->value, &key);
    HASH_destroy(table);
}

TEST_F(HashTableTest, ComparesKeysAsItWasMadeTo)
{
    alignas(16) char memory[HASH_memorySize(16)];
    // Forty bytes are too few for a table, which gives null and no assertion.
    EXPECT_EQ(HASH_initInMemory(40, memory, 0), nullptr);
    for (const uint32_t flags : {0u, HASH_IGNORE_CASE}) {
        // The same memory serves both rounds, as HASH_destroy ends the first table in it.
        HASH_TABLE* table = HASH_initInMemory(sizeof(memory), memory, flags);
        EXPECT_EQ(HASH_insert(table, "NAME", memory), HASH_OK);
        EXPECT_EQ(HASH_find(table, "Name") != nullptr, flags == HASH_IGNORE_CASE);
        // The pair is a key of its own, so the plain "NAME" does not stand in its way.
        EXPECT_EQ(HASH_insertPair(table, "data", "NAME", memory), HASH_OK);  // another entry
        EXPECT_EQ(HASH_insertPair(table, "data", "NAME", memory), HASH_EXISTS);
        HASH_destroy(table);
    }
}

// A removed entry leaves a gap in front of others, which are still found and not stored twice.
TEST_F(HashTableTest, FindsEntriesBehindRemovedOnes)
{
    HASH_TABLE* table = HASH_create(100, 0);
    std::vector<std::string> keys;
    for (int i = 0; i < 100; ++i)
        keys.push_back("key " + std::to_string(i));
    for (const std::string& key : keys)
        HASH_insert(table, key.c_str(), nullptr);
    // Takes out the even keys. Inserting all again must then succeed for these and report the odd
    // ones as present.
    for (size_t i = 0; i < keys.size(); i += 2)
        HASH_remove(keys[i].c_str(), table);
    for (size_t i = 0; i < keys.size(); ++i)
        EXPECT_EQ(HASH_insert(table, keys[i].c_str(), nullptr), i % 2 ? HASH_EXISTS : HASH_OK) << keys[i];

    EXPECT_EQ(HASH_remove("missing", table), HASH_NOT_FOUND);
    EXPECT_THAT(log(), testing::HasSubstr("HASH: tried to delete entry not in table\n"));
    HASH_destroy(table);
}
