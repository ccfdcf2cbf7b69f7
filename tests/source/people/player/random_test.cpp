// Random keys through all levels, with deaths and restarts. MINUTES=60 in the environment makes it an hour.
#include <cmath>
#include <cstdio>

#include "base/maths/random.h"
#include "base/memory/pools.h"
#include "tests/support/player_test.h"
#include "tests/support/wishes.h"
#include "world/cell.h"

namespace {

using enum CONTROL_ACTION;

class RandomTest : public PlayerTest
{
protected:
    /// Up to four keys at once, for up to two seconds each.
    void PressSomething()
    {
        constexpr CONTROL_ACTION LAST = CROUCH;
        for (auto& [action, frames] : m_keys)
            if (frames > 0 && --frames == 0)
                Release(action);
        auto& [action, frames] = m_keys[RAND_getInt() % std::size(m_keys)];
        if (frames == 0 && RAND_getInt() % 4 == 0) {
            do
                action = static_cast<CONTROL_ACTION>(static_cast<int32_t>(FORWARD) +
                                                     RAND_getInt() %
                                                         (static_cast<int32_t>(LAST) - static_cast<int32_t>(FORWARD) + 1));
            while (!IsBound(action) || IsPressed(action));
            frames = 1 + static_cast<int32_t>(RAND_getInt() % 120);
            Hold(action);
        }
        if (RAND_getInt() % 3 == 0)
            MoveMouse(static_cast<int32_t>(RAND_getInt() % 121) - 60, static_cast<int32_t>(RAND_getInt() % 41) - 20);
    }
    void ReleaseAll()
    {
        for (auto& [action, frames] : m_keys)
            if (std::exchange(frames, 0) > 0)
                Release(action);
    }
    static bool IsBound(CONTROL_ACTION action)
    {
        return CONTROL_getCurrent().bindings[static_cast<int32_t>(action)].count > 0;
    }
    bool IsPressed(CONTROL_ACTION action) const
    {
        return std::ranges::any_of(m_keys, [&](const KEY& key) { return key.frames > 0 && key.action == action; });
    }

    static void CheckPlace()
    {
        const VEC3 place = GetPlayer().GetPosition(), eye = CAMERAS::GetPlayerCamera()->GetPosition();
        ASSERT_TRUE(std::isfinite(place.x + place.y + place.z + eye.x + eye.y + eye.z));
        ASSERT_TRUE(GetPlayer().cell);
        EXPECT_TRUE(GetPlayer().portal || CELL::FindByPosition(place))
            << "outside at " << place.x << " " << place.y << " " << place.z;
    }
    /// False: he died, and the level has begun again.
    bool Play(float seconds)
    {
        bool isSame = true;
        for (; seconds > 0; seconds -= frameTime) {
            StepFrame();
            if (!LEVEL::IsOpen()) {
                ReleaseAll();
                WaitForLevel();
                isSame = false;
            }
        }
        return isSame;
    }
    /// Whoever lets everything go for a while can go on.
    void CheckFreedom()
    {
        constexpr float ENOUGH = 0.15f;
        ReleaseAll();
        Play(4);
        if (GetPlayer().GetMode() == PLAYER_MODE::MOUNTED)
            Tap(ACTION);
        if (GetPlayer().IsBehindCover())
            Tap(COVER);
        Play(1);
        const VEC3 start = GetPlayer().GetPosition();
        float farthest = 0;
        for (const CONTROL_ACTION way : {FORWARD, LEFT, BACKWARD, RIGHT}) {
            Hold(way);
            for (int i = 0; i < 10; ++i) {
                if (!Play(0.05f))
                    return Release(way);
                const VEC3 gone = GetPlayer().GetPosition() - start;
                farthest = std::max(farthest, std::hypot(gone.x, gone.y));
            }
            Release(way);
        }
        const bool shouldGo = GetPlayer().GetMode() == PLAYER_MODE::STANDARD;
        EXPECT_TRUE(!shouldGo || farthest > ENOUGH) << "stuck at " << start.x << " " << start.y << " " << start.z;
    }

private:
    struct KEY {
        CONTROL_ACTION action;
        int32_t frames;
    };
    KEY m_keys[4] = {};
};

TEST_F(RandomTest, PlaysAllLevels)
{
    constexpr const char* LEVELS[] = {"places/test", "places/docks/m02", "places/breakwater/m19"};
    const float minutes = GetNumber("MINUTES", 0);
    constexpr float BETWEEN_CHECKS = 10;
    constexpr uint32_t FRAMES_OF_A_LIFE = 900;
    const float length = minutes > 0 ? 40.0f : 11.0f;
    const int rounds =
        minutes > 0 ? std::max(static_cast<int>(minutes * 60 / length), 1) : static_cast<int>(std::size(LEVELS));
    RAND_seed(static_cast<uint32_t>(GetNumber("SEED", 5)));
    for (int round = 0; round < rounds && !HasFailure(); ++round) {
        const char* const level = LEVELS[round % std::size(LEVELS)];
        SCOPED_TRACE(std::string(level) + ", round " + std::to_string(round));
        LEVEL::Close();
        ASSERT_TRUE(LEVEL::SetLevel(level, 1, LEVEL_NORMAL));
        WaitForLevel();
        int deaths = 0;
        float nextCheck = BETWEEN_CHECKS;
        for (float played = 0; played < length && !HasFailure(); played += frameTime) {
            PressSomething();
            const bool wasDown = GetPlayer().GetMode() == PLAYER_MODE::DOWN;
            if (RAND_getInt() % FRAMES_OF_A_LIFE == 0)
                GetPlayer().TakeDamage(1000);
            Play(frameTime);
            deaths += !wasDown && GetPlayer().GetMode() == PLAYER_MODE::DOWN;
            CheckPlace();
            if (played > nextCheck) {
                nextCheck += BETWEEN_CHECKS;
                CheckFreedom();
            }
        }
        ReleaseAll();
        LEVEL::Close();
        MEM_INFO memory;
        MEM_avail(&memory);
        if (minutes)
            std::fprintf(stderr, "round %d, %s: %d deaths; %u kB in use behind it\n", round, level, deaths,
                         memory.used / 1024);
    }
}

}  // namespace
