// A crowd: 50 figures of 20 bones, each of which mixes three clips into its bone matrices.
#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <vector>

#include "base/startup/startup.h"
#include "bench/support/comparison.h"
#include "skeletons/players.h"
#if __has_include(<cal3d/cal3d.h>)
#include <cal3d/cal3d.h>
#include <cal3d/corekeyframe.h>
#include <cal3d/coretrack.h>
#define HAS_CAL3D
#endif

namespace {

// Times a crowd of skeletons that mix three clips, once with the anm_ classes and once with Cal3D.
// withOurs makes one controller per clip file and shares it among the figures; each FIGURE wires
// its own players into a blend and an overlay, which is the root of its skeleton. withCal3d shares
// one core model built in code by makeModel. Both use a step of FRAME in each round. Without the
// Cal3D header, withCal3d is a null pointer.
constexpr int FIGURES = 50;
constexpr float FRAME = 1 / 60.0f;
// The order counts: FIGURE blends the first two and lays the third over them.
constexpr const char* CLIPS[] = {"walk", "run", "aim_pistol"};

/// Of the sample game, which lies beside the folder of the benchmarks.
std::string readClip(const char* name)
{
    // The link leads to the running program, so the folder does not depend on where it was
    // started. The first parent_path drops the file name, the second goes one folder up.
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::ifstream in(folder / "game/chars/people" / (std::string(name) + ".ani"), std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

struct FIGURE {
    explicit FIGURE(const std::array<anm_FileController*, 3>& files)
        : skeleton(anm_System::Instance()->CreateSkeleton(ANIM_MAX_BONES, 0))
    {
        for (size_t i = 0; i < files.size(); ++i) {
            players[i].Init(files[i], skeleton);
            players[i].SetFlags(ANM_LOOPS);
        }
        std::fill(std::begin(map), std::end(map), 0.5f);
        blend.Init(players[0], players[1], {0.5f, 0.5f, 0});
        overlay.Init(blend, players[2], {0, 0, 0}, map);
        // Points into this object, so a FIGURE must not move; withOurs holds each by unique_ptr
        // while its vector grows.
        skeleton->root = &overlay;
    }
    ~FIGURE() { anm_System::Instance()->FreeSkeleton(skeleton); }

    anm_Skeleton* skeleton;
    anm_Player players[3];
    anm_Blend blend;
    anm_MappedOverlay overlay;
    float map[ANIM_MAX_BONES];
};

void withOurs(benchmark::State& state)
{
    PLATFORM_openAll();
    // The controllers get only a pointer and a size, so the bytes are kept here until the
    // benchmark ends.
    std::string images[3];
    std::array<anm_FileController*, 3> files;
    for (size_t i = 0; i < files.size(); ++i) {
        images[i] = readClip(CLIPS[i]);
        files[i] = anm_System::Instance()->CreateFileController(images[i].data(), images[i].size(), CLIPS[i]);
        if (!files[i])
            return state.SkipWithError("build the sample game first");
    }
    std::vector<std::unique_ptr<FIGURE>> figures;
    for (int i = 0; i < FIGURES; ++i)
        figures.push_back(std::make_unique<FIGURE>(files));
    const ANM_TIME_SCOPE time(FRAME);
    for (auto _ : state) {
        for (const std::unique_ptr<FIGURE>& figure : figures) {
            figure->skeleton->AdvanceRoot();
            figure->skeleton->Update();
        }
        benchmark::ClobberMemory();
    }
}

#ifdef HAS_CAL3D
/// The same bones in a chain, with as many keys.
std::unique_ptr<CalCoreModel> makeModel()
{
    constexpr int KEYS = 30;
    auto model = std::make_unique<CalCoreModel>("figure");
    // Cal3D's core objects pass to the one they are added to, which releases them, so nothing is
    // deleted here.
    auto* const skeleton = new CalCoreSkeleton;
    for (int i = 0; i < ANIM_MAX_BONES; ++i) {
        auto* const bone = new CalCoreBone("bone" + std::to_string(i));
        // Bone 0 gets -1, which marks a root; each later bone hangs on the one before.
        bone->setParentId(i - 1);
        bone->setTranslation(CalVector(0, 0, 0.1f));
        skeleton->addCoreBone(bone);
        if (i)
            skeleton->getCoreBone(i - 1)->addChildId(i);
    }
    model->setCoreSkeleton(skeleton);
    for (size_t clip = 0; clip < std::size(CLIPS); ++clip) {
        auto* const animation = new CalCoreAnimation;
        animation->setDuration(1);
        for (int i = 0; i < ANIM_MAX_BONES; ++i) {
            auto* const track = new CalCoreTrack;
            track->setCoreBoneId(i);
            for (int key = 0; key < KEYS; ++key) {
                auto* const frame = new CalCoreKeyframe;
                // Spreads the 30 keys evenly from 0 to 1, the duration: key 29 falls exactly on
                // the end.
                frame->setTime(key / float(KEYS - 1));
                // Differs from key to key, so there is something to interpolate; sine and cosine
                // make a unit quaternion.
                const float angle = 0.01f * static_cast<float>(key + i);
                frame->setRotation(CalQuaternion(std::sin(angle), 0, 0, std::cos(angle)));
                frame->setTranslation(CalVector(0, 0, 0.1f));
                track->addCoreKeyframe(frame);
            }
            animation->addCoreTrack(track);
        }
        model->addCoreAnimation(animation);
    }
    return model;
}

void withCal3d(benchmark::State& state)
{
    const std::unique_ptr<CalCoreModel> core = makeModel();
    std::vector<std::unique_ptr<CalModel>> figures;
    for (int i = 0; i < FIGURES; ++i) {
        figures.push_back(std::make_unique<CalModel>(core.get()));
        // Equal weights and no fade-in, so all three clips take part from the first update. The
        // ids follow the order in which makeModel added the clips.
        for (size_t clip = 0; clip < std::size(CLIPS); ++clip)
            figures.back()->getMixer()->blendCycle(static_cast<int>(clip), 0.33f, 0);
    }
    for (auto _ : state) {
        for (const std::unique_ptr<CalModel>& figure : figures) {
            figure->getMixer()->updateAnimation(FRAME);
            figure->getMixer()->updateSkeleton();
        }
        benchmark::ClobberMemory();
    }
}
#else
constexpr void (*withCal3d)(benchmark::State&) = nullptr;
#endif

const COMPARISON s_crowd("mix three clips for 50 figures", {{"anm_Skeleton", withOurs}, {"Cal3D", withCal3d}});

}  // namespace
