/*
 * Runs the real build program on small source folders and looks at what it leaves in the game
 * folder. The tests share one scratch folder, so each clears it first and two of them cannot run
 * at the same time. Several build more than once, because much of what they check is what a build
 * does with the results of the one before.
 */
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>

#include "tools/builder/drawing.h"

namespace fs = std::filesystem;

namespace {

int build()
{
    // The paths count from the working directory of the tests. The result is 0 only if the program
    // ran and succeeded; its complaints are thrown away.
    return std::system("../bin/buildgame scratch/buildgame/sources scratch/buildgame/game 2>/dev/null");
}

}  // namespace

TEST(BuildGame, WhatHasNoSourceAnyMoreGoes)
{
    const fs::path root = "scratch/buildgame", sources = root / "sources", game = root / "game";
    fs::remove_all(root);
    fs::create_directories(sources / "ui");
    fs::create_directories(game / "ui");
    for (const fs::path& file : {sources / "ui/kept.txt", sources / "ui/gone.txt", game / "ui/keys_of_the_player.bin"})
        std::ofstream(file) << "text";
    // A build that took these leftovers for sources could fail or put them into the game.
    for (const char* name : {".kept.txt.swp", "kept.txt~", "#kept.txt#"})
        std::ofstream(sources / "ui" / name) << "of an editor";
    ASSERT_EQ(build(), 0);
    EXPECT_TRUE(fs::exists(game / "ui/gone.txt"));

    fs::remove(sources / "ui/gone.txt");
    // The first name has an ending that the build does not know, which makes it fail; the second
    // is a good source that may be built before that.
    for (const char* name : {"fault.xyz", "tried.txt"})
        std::ofstream(sources / name) << "text";
    EXPECT_NE(build(), 0);
    EXPECT_TRUE(fs::exists(game / "ui/gone.txt")) << "a build that fails takes nothing away";

    for (const char* name : {"fault.xyz", "tried.txt"})
        fs::remove(sources / name);
    ASSERT_EQ(build(), 0);
    EXPECT_FALSE(fs::exists(game / "ui/gone.txt"));
    EXPECT_FALSE(fs::exists(game / "tried.txt")) << "only the build that failed has made it";
    EXPECT_TRUE(fs::exists(game / "ui/kept.txt"));
    // The file was put into the game folder by hand. Having no source is not enough to be removed;
    // a file must also come from a build.
    EXPECT_TRUE(fs::exists(game / "ui/keys_of_the_player.bin"));
}

TEST(BuildGame, TwoSourcesOfOneFileAreAFault)
{
    const fs::path root = "scratch/buildgame", sources = root / "sources";
    fs::remove_all(root);
    fs::create_directories(sources);
    std::ofstream(sources / "sky.svg") << "<svg xmlns='http://www.w3.org/2000/svg' width='4' height='4'/>";
    EXPECT_EQ(build(), 0);
    // Now both pictures lead to the same game file. The extra parentheses keep the commas between
    // the braces from splitting the macro's argument.
    ASSERT_TRUE((DRAWING_PICTURE{4, 4, std::vector<uint8_t>(4 * 4 * 3)}.Write(sources / "sky.png")));
    EXPECT_NE(build(), 0);
}

/// Levels that are alike share their light. The next build takes what it finds, unless that is damaged.
TEST(BuildGame, LightIsKept)
{
    const fs::path root = "scratch/buildgame", store = root / "game/buildgame.light";
    fs::remove_all(root);
    for (const char* level : {"a", "b"}) {
        fs::create_directories(root / "sources" / level);
        std::ofstream(root / "sources" / level / "rooms.level") << "cell hall 0 0 0 2 2 2\nbottom stone\nlamp 1 1 1 1 1 1 5\n";
    }
    // Counts the entries of the store.
    const auto getLight = [&] { return std::distance(fs::directory_iterator(store), fs::directory_iterator()); };
    const auto readModel = [&] {
        std::ifstream in(root / "game/a/cells/hall.vqd", std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(in), {});
    };
    ASSERT_EQ(build(), 0);
    ASSERT_EQ(getLight(), 1);
    const std::string model = readModel();
    // Takes the first entry, which is the only one, as checked above.
    const fs::path light = fs::directory_iterator(store)->path();
    // Both sizes are worked out before the first round: the file is left whole once and then cut
    // in half. The model has to come out the same, whether the light is taken from the store or
    // made again.
    for (const uintmax_t size : {fs::file_size(light), fs::file_size(light) / 2}) {
        fs::resize_file(light, size);
        ASSERT_EQ(build(), 0);
        EXPECT_EQ(readModel(), model) << size;
    }
    fs::remove_all(root / "sources/a");
    // The room is larger and has no lamp, so the stored light fits no level any more and a new one
    // takes its place.
    std::ofstream(root / "sources/b/rooms.level") << "cell hall 0 0 0 2 2 3\nbottom stone\n";
    ASSERT_EQ(build(), 0);
    EXPECT_EQ(getLight(), 1) << "the old one is gone";
}

TEST(BuildGame, ASourceMayBeALink)
{
    const fs::path root = "scratch/buildgame";
    fs::remove_all(root);
    fs::create_directories(root / "sources");
    fs::create_directories(root / "elsewhere");
    std::ofstream(root / "elsewhere/shared.txt") << "text";
    // A relative link counts from the folder it lies in, here "sources".
    fs::create_symlink("../elsewhere/shared.txt", root / "sources/shared.txt");
    ASSERT_EQ(build(), 0);
    EXPECT_EQ(fs::file_size(root / "game/shared.txt"), 4u);
    // The build must not write through the link into the file it points to.
    EXPECT_EQ(fs::file_size(root / "elsewhere/shared.txt"), 4u);
}
