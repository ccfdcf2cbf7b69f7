/*
 * Feeds the rig loader text that is damaged on purpose, built with the helpers of rigtext.h,
 * written to a file and read back by a fresh CRig. The first test plants one fault at a time and
 * looks for its reason in the log, the second swaps words at random and then sends bones through
 * whatever was loaded, and the third gives more sections than the loader takes. A faulty element
 * costs only itself, while too many sections make the whole load fail.
 */
#include <random>
#include <vector>

#include "tests/support/platform_test.h"
#include "tests/tech/velomat/rigs/rigtext.h"
#include "velomat/rigs/rig.h"

using DamagedRigTest = PlatformTest;

TEST_F(DamagedRigTest, WhatCannotBeBuiltIsLeftOutWithTheReason)
{
    const BODY_TEXT chest = {.name = "Chest"};
    const struct {
        std::string text;
        const char* reason;
    } cases[] = {
        {BODY_TEXT{.name = "Bad", .shape = "cone"}.text(), "its shape is unknown"},
        {BODY_TEXT{.name = "Bad", .shape = "sphere", .size = "1 0 0"}.text(), "its sizes and density must be above 0"},
        {BODY_TEXT{.name = "Bad", .density = "-1"}.text(), "its sizes and density must be above 0"},
        {BODY_TEXT{.name = "Bad", .boneCount = "0"}.text(), "it needs bones from 0 to 19"},
        {BODY_TEXT{.name = "Bad", .boneCount = "9", .otherBones = "3 20"}.text(), "it needs bones from 0 to 19"},
        {BODY_TEXT{.name = "Bad", .orientationBones = "1 2 -7"}.text(), "its orientation needs bones from 0 to 19"},
        {BODY_TEXT{.name = "Bad", .parent = "Nobody"}.text(), "it hangs from nothing that has a place"},
        {BODY_TEXT{.name = "Bad", .parent = "Bad"}.text(), "it hangs from nothing that has a place"},
        {BODY_TEXT{.name = "Bad", .offset = "1e39 0 0"}.text(), "it is endlessly far away"},
        {hingeText("Bad", "Chest", "0 0 0", "Chest", "Nobody"), "one of its bodies is missing"},
        {BODY_TEXT{.name = "Off", .active = "0"}.text() + universalText("Bad", "Off", "0 0 0", "Chest", "Off"),
         "one of its bodies is not in use"},
    };
    for (const auto& [text, reason] : cases) {
        SCOPED_TRACE(reason);
        clearLog();
        CRig rig;
        // The faulty text stands before the chest, so the one body that remains also shows that
        // reading went on after the fault.
        EXPECT_TRUE(rig.Load(writeFile("rig.ini", text + chest.text())));
        EXPECT_EQ(rig.bodies.size(), 1u);
        EXPECT_TRUE(rig.hinges.empty() && rig.universals.empty());
        EXPECT_THAT(log(), testing::HasSubstr(std::string("rig.ini: \"Bad\" is left out: ") + reason));
    }
}

TEST_F(DamagedRigTest, AnyValuesAreSafe)
{
    const std::string good = BODY_TEXT{.name = "A", .boneCount = "5", .otherBones = "1 2 3 4 5"}.text() +
                             BODY_TEXT{.name = "B", .parent = "A"}.text() + hingeText("C", "A", "1 0 0", "A", "B") +
                             universalText("D", "B", "0 0 0", "B", "World");
    const std::vector<std::string> values = {"-1",    "0", "20", "2147483648", "-9e99",
                                             "World", "A", "D",  "\"\"",       "[body]", ""};
    // The fixed seed gives the same 400 texts in each run, so a failure can be repeated.
    std::mt19937 random(1);
    MTX bones[RIG_BONES] = {};
    for (int i = 0; i < 400; ++i) {
        std::string text = good;
        for (int change = 0; change < 4; ++change) {
            const size_t start = text.find(' ', random() % text.size());
            // No space follows when the random place lies behind the last one; that change is then
            // skipped.
            if (start != std::string::npos)
                text.replace(start + 1, text.find_first_of(" \n", start + 1) - start - 1,
                             values[random() % values.size()]);
        }
        // Cuts the text after a whole line. The text ends in a line break before and after the
        // cut, so both this search and the one for the end of a word find something.
        text.resize(text.find('\n', random() % text.size()) + 1);
        CRig rig;
        rig.Load(writeFile("rig.ini", text));
        rig.SetBodiesFromBones(bones);
        rig.WriteBoneMatrices(bones);
    }
}

TEST_F(DamagedRigTest, EndlessSectionsEnd)
{
    std::string text;
    for (int i = 0; i < 1000; ++i)
        text += "[body]\n";
    CRig rig;
    expectAssert("Too many sections");
    EXPECT_FALSE(rig.Load(writeFile("rig.ini", text)));
}
