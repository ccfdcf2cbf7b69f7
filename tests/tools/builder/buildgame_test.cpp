#include <cstdlib>
#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>

#include "tools/builder/drawing.h"

namespace fs = std::filesystem;

namespace {

int build()
{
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
    for (const char* name : {".kept.txt.swp", "kept.txt~", "#kept.txt#"})
        std::ofstream(sources / "ui" / name) << "of an editor";
    ASSERT_EQ(build(), 0);
    EXPECT_TRUE(fs::exists(game / "ui/gone.txt"));

    fs::remove(sources / "ui/gone.txt");
    std::ofstream(sources / "fault.xyz") << "text";
    EXPECT_NE(build(), 0);
    EXPECT_TRUE(fs::exists(game / "ui/gone.txt")) << "a build that fails takes nothing away";

    fs::remove(sources / "fault.xyz");
    ASSERT_EQ(build(), 0);
    EXPECT_FALSE(fs::exists(game / "ui/gone.txt"));
    EXPECT_TRUE(fs::exists(game / "ui/kept.txt"));
    EXPECT_TRUE(fs::exists(game / "ui/keys_of_the_player.bin"));
}

TEST(BuildGame, TwoSourcesOfOneFileAreAFault)
{
    const fs::path root = "scratch/buildgame", sources = root / "sources";
    fs::remove_all(root);
    fs::create_directories(sources);
    std::ofstream(sources / "sky.svg") << "<svg xmlns='http://www.w3.org/2000/svg' width='4' height='4'/>";
    EXPECT_EQ(build(), 0);
    ASSERT_TRUE((DRAWING_PICTURE{4, 4, std::vector<uint8_t>(4 * 4 * 3)}.Write(sources / "sky.png")));
    EXPECT_NE(build(), 0);
}

TEST(BuildGame, ASourceMayBeALink)
{
    const fs::path root = "scratch/buildgame";
    fs::remove_all(root);
    fs::create_directories(root / "sources");
    fs::create_directories(root / "elsewhere");
    std::ofstream(root / "elsewhere/shared.txt") << "text";
    fs::create_symlink("../elsewhere/shared.txt", root / "sources/shared.txt");
    ASSERT_EQ(build(), 0);
    EXPECT_EQ(fs::file_size(root / "game/shared.txt"), 4u);
    EXPECT_EQ(fs::file_size(root / "elsewhere/shared.txt"), 4u);
}
