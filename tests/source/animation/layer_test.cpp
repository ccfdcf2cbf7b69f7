#include <cmath>
#include <random>
#include <vector>

#include "tests/source/animation/anim_test.h"

class LayerTest : public AnimTest
{
protected:
    static int32_t Find(const char* label) { return ANIM_DB_findLabel(label); }
};

TEST_F(LayerTest, GoesOverAndRefusesWhatPlaysAlready)
{
    ANIM_LAYER& base = hero->base;
    EXPECT_TRUE(base.Play(Find("STAND")));
    Step();
    EXPECT_FALSE(base.Play(Find("STAND")));
    EXPECT_TRUE(base.Play(Find("WALK"), {.blendSeconds = 0.2f}));
    Step(0.1f);
    EXPECT_EQ(base.GetCurrent(), Find("STAND"));
    EXPECT_EQ(base.GetNext(), Find("WALK"));
    Step(0.15f);
    Step();
    EXPECT_EQ(base.GetCurrent(), Find("WALK"));
    EXPECT_EQ(base.GetNext(), -1);
}

TEST_F(LayerTest, OfThreeRequestsTheOldestGoes)
{
    ANIM_LAYER& base = hero->base;
    base.Play(Find("STAND"));
    Step();
    base.Play(Find("WALK"), {.blendSeconds = 0.1f});
    for (const char* label : {"RUN", "CROUCH", "PISTOL"})
        EXPECT_TRUE(base.Play(Find(label), {.blendSeconds = 0.1f})) << label;
    std::vector<int32_t> seen;
    for (int i = 0; i < 60; ++i) {
        Step();
        if (seen.empty() || seen.back() != base.GetCurrent())
            seen.push_back(base.GetCurrent());
    }
    EXPECT_EQ(seen.back(), Find("PISTOL"));
    EXPECT_EQ(std::ranges::count(seen, Find("CROUCH")), 1);
}

TEST_F(LayerTest, AMissingFileKeepsWhatPlays)
{
    hero->PlayLooped(Find("WALK"));
    Step();
    hero->base.Play(430, {.flags = ANIM_PLAY_RESTART});  // an animal's, which nobody loads
    Step();
    EXPECT_EQ(hero->base.GetCurrent(), Find("WALK"));
    EXPECT_THAT(log(), testing::HasSubstr("Animation 430 being ignored"));
}

/// Whatever is asked of them, people stay whole.
TEST_F(LayerTest, ACrowdDoesWhatItIsTold)
{
    constexpr int PEOPLE = 12, FRAMES = 6000, ANIMATIONS = 425, MAPS = 36;
    std::vector<std::unique_ptr<ANIM_LAYERED>> people;
    for (int i = 0; i < PEOPLE; ++i) {
        people.push_back(std::make_unique<ANIM_LAYERED>());
        CHARS_LoadModel(nullptr, *people.back(), nullptr, i % 2 ? "guard" : "DACE");
    }
    std::mt19937 random(7);
    const auto pick = [&](uint32_t count) { return static_cast<int32_t>(random() % count); };
    const ANM_TIME_SCOPE time(1 / 30.0f);
    for (int frame = 0; frame < FRAMES; ++frame) {
        for (const std::unique_ptr<ANIM_LAYERED>& one : people) {
            const ANIM_PLAY how = {.flags = static_cast<uint32_t>(random()) & 0x79, .blendSeconds = pick(4) * 0.1f};
            const int32_t animation = pick(ANIMATIONS), layer = pick(ANIM_TOTAL_LAYERS);
            switch (pick(60)) {
            case 0:
            case 1: one->base.Play(animation, how); break;
            case 2:
                one->morphs[layer].Start(MORPH_MAP_TABLE::Get(pick(MAPS)), pick(3) * 0.2f);
                one->overlays[layer].Play(animation, how);
                break;
            case 3: one->StopOverlay(layer); break;
            case 4: one->PlayWithOverlay(animation, pick(ANIMATIONS), pick(11) * 0.1f, pick(2), how); break;
            case 5: one->StartOverlayBlendPair(layer, animation, pick(ANIMATIONS), 10); break;
            case 6: one->SetFrame(static_cast<float>(pick(100))); break;
            case 7: one->SwitchKeepingFrames(animation, pick(ANIMATIONS), 0.1f); break;
            case 8: one->ReleaseOverlayHold(); break;
            case 9: one->SetLookTarget({pick(9) - 4.0f, pick(9) - 4.0f, 1}); break;
            default: break;
            }
            one->Update(nullptr);
            const VEC3 head = one->GetBoneWorldPosition(ANIM_BONE_SKEL_HEAD) - one->GetPosition();
            ASSERT_LT(VEC3_length(&head), 3) << "frame " << frame << ", animation " << one->base.GetCurrent();
        }
    }
}
