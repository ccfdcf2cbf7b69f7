/*
 * Feeds shortened and altered animation files to the animation system, in both forms that the
 * builder writes. One lambda takes each image: it finds the file's name in the log, or plays the
 * file in a blend with root motion if it has bone maps. The two counts show at the end that
 * neither outcome was rare.
 */
#include <random>

#include "tests/tech/skeletons/skeleton_test.h"

/// Cut, or with wrong bytes: a file is refused with its name, or it plays.
TEST_F(SkeletonTest, DamagedFilesDoNoHarm)
{
    BUILD_ANIMATION walk = MakeWalk(6, 10, 0.1f);
    walk.events = {{1, 1}, {4, 2}};
    anm_Blend blend;
    int refused = 0, played = 0;
    const auto play = [&](const std::string& image) {
        clearLog();
        // A vector has no terminator behind its bytes as a string has, so a read past the end is
        // not hidden.
        const std::vector<char> exact(image.begin(), image.end());
        anm_System* const system = anm_System::Instance();
        anm_FileController* file =
            system->CreateFileController(exact.data(), static_cast<uint32_t>(exact.size()), "x.ani");
        if (!file) {
            EXPECT_THAT(log(), testing::HasSubstr("x.ani: "));
            ++refused;
            return;
        }
        ++played;
        if (file->HasBoneMaps()) {
            // Both players end with this block, before the file they use is freed.
            anm_Player player(file, skeleton), other(file, skeleton);
            player.SetFlags(ANM_LOOPS);
            blend.Init(player, other, {1, 0, 20});
            skeleton->root = &blend;
            skeleton->SetRootMotion(*file, 15);
            for (int i = 0; i < 12; ++i)
                Step(skeleton, 0.1f);
            EXPECT_TRUE(std::isfinite(skeleton->GetBoneMatrixPtr(TOP)->m[3][1]));
        }
        system->FreeFileController(file);
    };
    // The fixed seed makes the same damage on each run.
    std::minstd_rand random(1);
    for (const std::string& good : {BUILD_packedAnimation(walk), BUILD_chunkedAnimation(walk)}) {
        for (size_t size = 0; size < good.size(); size += 3)
            play(good.substr(0, size));
        for (size_t place = 0; place < good.size(); ++place) {
            std::string bad = good;
            bad[place] = static_cast<char>(random());
            play(bad);
            bad[random() % good.size()] = '\xFF';
            play(bad);
        }
    }
    EXPECT_GT(refused, 500);
    EXPECT_GT(played, 500);
}
