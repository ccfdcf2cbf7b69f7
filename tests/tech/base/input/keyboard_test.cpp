/*
 * Sends hand-made keyboard events through INPUT_messageHandler, then checks which of them reach a
 * handler and what the KEYBOARD_ queries answer. The fixture registers keep(), which adds each
 * event that gets through to s_seen, so a gap there means the input code held an event back. Both
 * s_seen and the key states outlive a single test, hence the clearing before and after each one.
 */
#include "base/input/keyboard.h"

#include "base/input/input.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"
#include "tests/support/platform_test.h"

using testing::ElementsAre;
using testing::FieldsAre;
using testing::IsEmpty;

namespace {

struct SEEN {
    uint32_t type, key;
};
std::vector<SEEN> s_seen;

uint32_t keep(const MSG_HANDLE*, uint32_t type, void* record)
{
    // Copies the key out, since the record is a local variable of send() and is gone once that
    // returns.
    s_seen.push_back({type, static_cast<KEYBOARD_EVENT*>(record)->key});
    return 0;
}

class KeyboardTest : public PlatformTest
{
protected:
    KeyboardTest()
    {
        KEYBOARD_reset();
        INPUT_addDeviceHandler(INPUT_KEYBOARD, keep);
        s_seen.clear();
    }
    ~KeyboardTest() override
    {
        // Without the removal and the cleared keys, a 'w' left down by one test would count as
        // held in the next.
        INPUT_removeDeviceHandler(INPUT_KEYBOARD, keep);
        for (uint32_t key = 0; key < 256; ++key)
            KEYBOARD_clearKey(key);
    }

    static void send(uint32_t type, uint32_t key, uint32_t modifiers = 0)
    {
        KEYBOARD_EVENT event = {key, modifiers};
        INPUT_messageHandler(type, &event);
    }
};

}  // namespace

TEST_F(KeyboardTest, AHeldKeyRepeatsAfterTheDelay)
{
    KEYBOARD_setRepeatDelay(40);
    KEYBOARD_setRepeatRate(15);
    // The clock before and after each that came through: a slow machine only makes the time between them longer.
    std::vector<std::pair<uint32_t, uint32_t>> times;
    while (times.size() < 4) {
        // Read before the send, while the partner time is read after it. The span from one pair's
        // first to the next pair's second thus covers the whole real gap and can't come out
        // shorter than it.
        const uint32_t before = TIMER_getMilliseconds();
        send(KEYBOARD_DOWN, 'w');
        // s_seen grows only when the event came through, so held-back repeats add no pair.
        if (s_seen.size() > times.size())
            times.emplace_back(before, TIMER_getMilliseconds());
        THREAD_sleep(1);
    }
    EXPECT_GT(times[1].second - times[0].first, 40u);
    EXPECT_GT(times[2].second - times[1].first, 15u);
    EXPECT_GT(times[3].second - times[2].first, 15u);

    s_seen.clear();
    // With automatic repeat off nothing is held back: two sends in a row give two events, though
    // the key never went up.
    KEYBOARD_setAutoRepeat(false);
    send(KEYBOARD_DOWN, 'w');
    send(KEYBOARD_DOWN, 'w');
    EXPECT_EQ(s_seen.size(), 2u);
}

TEST_F(KeyboardTest, APressIsSeenOnce)
{
    send(KEYBOARD_UP, 'w');
    EXPECT_THAT(s_seen, IsEmpty());  // it was not down

    send(KEYBOARD_DOWN, 'w');
    EXPECT_TRUE(KEYBOARD_isKeyDown('w') && KEYBOARD_isKeyPressed('w'));
    // Asking uses the hit up, so the same question right after is answered with false.
    EXPECT_TRUE(KEYBOARD_isKeyHit('w'));
    EXPECT_FALSE(KEYBOARD_isKeyHit('w'));
    send(KEYBOARD_DOWN, 'w');  // the next frame
    EXPECT_TRUE(KEYBOARD_isKeyDown('w'));
    EXPECT_FALSE(KEYBOARD_isKeyPressed('w'));
    send(KEYBOARD_UP, 'w');
    EXPECT_FALSE(KEYBOARD_isKeyDown('w'));
    // Two downs were sent but one is listed, as the second came before the repeat delay had
    // passed.
    EXPECT_THAT(s_seen, ElementsAre(FieldsAre(KEYBOARD_DOWN, 'w'), FieldsAre(KEYBOARD_UP, 'w')));
}

TEST_F(KeyboardTest, LettingGoOfShiftDoesNotTypeTheLetterAgain)
{
    // The same letter with and without shift counts as one held character, so only the first of
    // these three gets through.
    send(KEYBOARD_CHARACTER, 'a', KEYBOARD_SHIFT);
    send(KEYBOARD_CHARACTER, 'a');
    send(KEYBOARD_CHARACTER, 'a');
    EXPECT_EQ(s_seen.size(), 1u);
    send(KEYBOARD_CHARACTER, 'b');
    EXPECT_EQ(s_seen.size(), 2u);
}

TEST_F(KeyboardTest, TheQueueKeepsTheLast128Keys)
{
    // One key more than fits: key 1 is pushed out and 2 to 129 come back in order. After them 0
    // stands for an empty queue.
    for (uint32_t key = 1; key <= 129; ++key)
        send(KEYBOARD_DOWN, key);
    for (uint32_t key = 2; key <= 129; ++key)
        ASSERT_EQ(KEYBOARD_getKey(), key);
    EXPECT_EQ(KEYBOARD_getKey(), 0u);
}

TEST_F(KeyboardTest, AHookHasTheKeyboardForItself)
{
    // Static, so that the lambda can use it without a capture and still convert to a plain
    // function pointer.
    static int s_hooked;
    s_hooked = 0;
    INPUT_setDeviceHook(INPUT_KEYBOARD, [](const MSG_HANDLE*, uint32_t, void*) -> uint32_t { return ++s_hooked; });
    send(KEYBOARD_DOWN, 'w');
    EXPECT_EQ(s_hooked, 1);
    EXPECT_THAT(s_seen, IsEmpty());
    EXPECT_FALSE(KEYBOARD_isKeyDown('w'));
    EXPECT_EQ(KEYBOARD_getKey(), 0u);

    // The key was recorded behind the hook all along; the queries merely hid it. Once the hook is
    // gone, both the state and the queue show 'w'.
    INPUT_clearDeviceHook(INPUT_KEYBOARD);
    EXPECT_TRUE(KEYBOARD_isKeyDown('w'));
    EXPECT_EQ(KEYBOARD_getKey(), uint32_t{'w'});
}

TEST_F(KeyboardTest, CodesThatNoKeyHasAreIgnored)
{
    send(KEYBOARD_CHARACTER, 256);
    EXPECT_THAT(s_seen, IsEmpty());
    EXPECT_FALSE(KEYBOARD_isKeyDown(100000));
    KEYBOARD_clearKey(100000);
    EXPECT_FALSE(INPUT_addDeviceHandler(3, keep));
}
