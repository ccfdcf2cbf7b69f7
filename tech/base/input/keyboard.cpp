/*
 * Turns the stream of key reports into single presses with timed repeats, and remembers which keys
 * are down. KEYBOARD_handleEvent sends each event through KEYBOARD_filterEvent, which keeps timers
 * per key; what passes updates the key's state and the queue, then goes to the hook or, without
 * one, out as messages. The query functions read the same s_keyboard, but show nothing while a
 * hook is set. KEYBOARD_config must run first, since a zeroed state has no repeat times.
 */
#include <utility>

#include "base/input/input_local.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"

namespace {

constexpr uint32_t KEY_COUNT = 256, QUEUE_SIZE = 128;
constexpr uint32_t TIME_MASK = 0x7FFFFFFF, REPEATS = 0x80000000;  ///< The parts of a timer.
constexpr uint32_t MODIFIERS = KEYBOARD_CONTROL | KEYBOARD_SHIFT | KEYBOARD_ALT;
constexpr uint8_t HIT_LIFETIME = 255;  ///< Counted in key events.

// pressed is true only from the first report of a key until it is reported down again or goes up;
// held lasts until it goes up.
struct KEY {
    bool held, pressed;
    uint8_t hit;
    uint32_t timer, characterTimer;  ///< When it went down or repeated last; 0 while it is up.
};

struct KEYBOARD_STATE {
    KEY keys[KEY_COUNT];
    uint32_t queue[QUEUE_SIZE];
    uint32_t queueStart, queueCount;
    uint32_t lastModifiers, lastModifiedCharacter;
    bool autoRepeat;
    uint32_t repeatDelay, repeatInterval;
    INPUT_HANDLER hook;
};
constinit KEYBOARD_STATE s_keyboard{};

/// Null for a code that does not exist, and for game code while a hook has the keyboard.
KEY* visibleKey(uint32_t code)
{
    return code < KEY_COUNT && !s_keyboard.hook ? &s_keyboard.keys[code] : nullptr;
}

uint32_t popKey()
{
    if (s_keyboard.queueCount == 0)
        return 0;
    --s_keyboard.queueCount;
    return s_keyboard.queue[std::exchange(s_keyboard.queueStart, (s_keyboard.queueStart + 1) % QUEUE_SIZE)];
}

void pushKey(uint32_t code)
{
    // A full queue loses its oldest key. With start 5 and count 128, popKey leaves 6 and 127, and
    // the new code goes to slot (6 + 127) % 128 = 5.
    if (s_keyboard.queueCount == QUEUE_SIZE)
        popKey();
    s_keyboard.queue[(s_keyboard.queueStart + s_keyboard.queueCount++) % QUEUE_SIZE] = code;
}

// ---- The filter: devices report a held key every frame, handlers see it go down once and then repeat ----

/// Whether something that is already down counts again.
bool isRepeatDue(uint32_t& timer, uint32_t now)
{
    // The top bit tells whether a first repeat has passed. With 450 and 300 ms, a key down at 1000
    // repeats at 1451 at the earliest, then at 1752. The mask drops that bit from the difference
    // and keeps it right when the clock wraps.
    const uint32_t limit = timer & REPEATS ? s_keyboard.repeatInterval : s_keyboard.repeatDelay;
    if (s_keyboard.autoRepeat && ((now - timer) & TIME_MASK) <= limit)
        return false;
    timer = now | REPEATS;
    return true;
}

bool passKeyDown(KEY& key, uint32_t now)
{
    key.pressed = key.timer == 0;
    if (!key.pressed)
        return isRepeatDue(key.timer, now);
    key.timer = now;
    // Set by the first report only, so repeats do not renew a hit.
    key.hit = HIT_LIFETIME;
    return true;
}

bool passKeyUp(KEY& key)
{
    const bool wasDown = key.timer != 0;
    // Clears the timers and an unread hit too, so the next report counts as a new press.
    key = {};
    return wasDown;
}

/// Letting go of Shift does not type the held letter again.
bool passModifiers(const KEYBOARD_EVENT& event)
{
    const uint32_t modifiers = event.modifiers & MODIFIERS;
    const bool isUpper = event.key >= 'A' && event.key <= 'Z';
    const uint32_t character = isUpper ? event.key - 'A' + 'a' : event.key;
    const bool changed = modifiers != s_keyboard.lastModifiers;
    // Shift and A leave 'a' as the last character. When Shift goes up and 'a' arrives, the
    // modifiers have changed but the character has not, so it is held back.
    const bool passes = !changed || character != s_keyboard.lastModifiedCharacter;
    if (changed) {
        for (KEY& key : s_keyboard.keys)
            key.characterTimer = 0;
    }
    s_keyboard.lastModifiers = modifiers;
    s_keyboard.lastModifiedCharacter = modifiers ? character : 0;
    return passes;
}

bool passCharacter(const KEYBOARD_EVENT& event, uint32_t now)
{
    // Must run before the timer is read, because a change of modifiers zeroes it. The timer then
    // starts anew even for a character that is held back.
    const bool passes = passModifiers(event);
    uint32_t& timer = s_keyboard.keys[event.key].characterTimer;
    if (timer != 0)
        return isRepeatDue(timer, now);
    timer = now;
    return passes;
}

bool KEYBOARD_filterEvent(uint32_t type, const KEYBOARD_EVENT& event)
{
    const uint32_t now = TIMER_getMilliseconds() & TIME_MASK;
    // Every event ages all hits, even one that is filtered out; 255 events after its press a hit
    // is gone.
    for (KEY& key : s_keyboard.keys)
        key.hit -= key.hit > 0;
    KEY& key = s_keyboard.keys[event.key];
    switch (type) {
    case KEYBOARD_DOWN:
        return passKeyDown(key, now);
    case KEYBOARD_UP:
        return passKeyUp(key);
    case KEYBOARD_CHARACTER:
        return passCharacter(event, now);
    default:
        return true;
    }
}

}  // namespace

void KEYBOARD_config()
{
    s_keyboard = {};
    KEYBOARD_reset();
}

void KEYBOARD_setHook(INPUT_HANDLER hook)
{
    s_keyboard.hook = hook;
}

uint32_t KEYBOARD_handleEvent(uint32_t type, KEYBOARD_EVENT* event)
{
    // The range check must come first, as the filter uses the key as an index.
    if (event->key >= KEY_COUNT || !KEYBOARD_filterEvent(type, *event))
        return 0;
    if (type == KEYBOARD_DOWN) {
        // Repeats get here too, so a held key enters the queue again and again. Going up needs no
        // step here: passKeyUp has already cleared held.
        s_keyboard.keys[event->key].held = true;
        pushKey(event->key);
    }
    if (s_keyboard.hook)
        return s_keyboard.hook(MSG_find("KEYBOARD_INPUT"), type, event);
    const uint32_t result = MSG_send("KEYBOARD_INPUT", type, event);
    if (type == KEYBOARD_CHARACTER)
        MSG_send("KEYBOARD_ASCII", event->key);
    return result;
}

bool KEYBOARD_isKeyDown(uint32_t code)
{
    const KEY* key = visibleKey(code);
    return key && key->held;
}

bool KEYBOARD_isKeyPressed(uint32_t code)
{
    const KEY* key = visibleKey(code);
    return key && key->pressed;
}

bool KEYBOARD_isKeyHit(uint32_t code)
{
    KEY* key = visibleKey(code);
    // Asking uses the hit up, so a second call gives false. Under a hook the key is null and its
    // hit stays.
    return key && std::exchange(key->hit, 0) != 0;
}

void KEYBOARD_clearKey(uint32_t code)
{
    // Works under a hook as well. A key that is still down counts as newly pressed at its next
    // report.
    if (code < KEY_COUNT)
        s_keyboard.keys[code] = {};
}

uint32_t KEYBOARD_getKey()
{
    return s_keyboard.hook ? 0 : popKey();
}

void KEYBOARD_flushKeys()
{
    while (popKey() != 0) {
    }
}

void KEYBOARD_setAutoRepeat(bool on)
{
    s_keyboard.autoRepeat = on;
    KEYBOARD_flushKeys();
}

void KEYBOARD_setRepeatDelay(uint32_t milliseconds)
{
    s_keyboard.repeatDelay = milliseconds;
}

void KEYBOARD_setRepeatRate(uint32_t milliseconds)
{
    // An interval, not a frequency: larger values repeat more slowly.
    s_keyboard.repeatInterval = milliseconds;
}

void KEYBOARD_reset()
{
    // Also empties the queue, but leaves the keys' state and the hook alone.
    KEYBOARD_setAutoRepeat(true);
    KEYBOARD_setRepeatRate(300);
    KEYBOARD_setRepeatDelay(450);
}
