/*
 * Brings messages to their handlers, at once or by way of a queue. MSG_sendSlots fits the
 * arguments to the kinds the message declares, then either runs the handlers of the message and
 * its parents or puts a copy into g_msg.queue, which MSG_flushQueue takes whole and works through
 * without holding the lock. Memory arguments are freed once the handlers have run or the queued
 * entry is dropped. Since a handler may close the module, DISPATCH_SCOPE must be asked after the
 * handlers before g_msg or any record is touched again.
 */
#include <algorithm>

#include "base/debug/debug.h"
#include "base/ini/ini.h"
#include "base/memory/memory.h"
#include "base/messages/messages_local.h"

namespace {

constexpr MSG_SLOT NO_SLOTS[4];

/// Keeps removed records alive while handlers run. Does nothing more once a handler has closed the module.
class DISPATCH_SCOPE
{
public:
    DISPATCH_SCOPE() { ++g_msg.dispatches; }
    ~DISPATCH_SCOPE()
    {
        // After a close, g_msg has been built anew and its count knows nothing of this scope.
        if (!isOver())
            --g_msg.dispatches;
    }
    bool isOver() const { return g_msg_generation != m_generation; }

private:
    const uint32_t m_generation = g_msg_generation;
};

uint32_t callHandler(MSG_HANDLER* handler, const MSG_MESSAGE* message, const MSG_SLOT* slots)
{
    if (handler->flags & MSG_MESSAGE_ONLY) {
        handler->call(handler->function, message, NO_SLOTS);
        return 0;
    }
    if (handler->flags & MSG_RAW) {
        // A raw handler gets its own record and the address of the argument array in place of the
        // arguments.
        const MSG_SLOT raw[4] = {handler, slots};
        handler->call(handler->function, message, raw);
        return 0;
    }
    // MSG_register clears this when the declared kinds have a gap, which leaves no plain argument
    // list to call with.
    if (!message->callable) {
        MSG_setStatus(MSG_BAD_SIGNATURE);
        return 1;
    }
    return handler->call(handler->function, message, slots);
}

/// The first handlers of the message and of all its parents come before any normal one, the last ones after.
uint32_t dispatch(const DISPATCH_SCOPE& scope, const MSG_MESSAGE* message, const MSG_SLOT* slots)
{
    uint32_t result = 0;
    for (const uint32_t rank : {MSG_FIRST, 0u, MSG_LAST})
        for (const MSG_MESSAGE* owner = message; owner; owner = owner->parent)
            for (MSG_HANDLER* handler = owner->handlers; handler; handler = handler->next) {
                // A handler removed by an earlier one is passed over, but its link still leads on
                // along the chain.
                if ((handler->flags & (MSG_FIRST | MSG_LAST)) != rank || !handler->attached)
                    continue;
                // Results are joined bit by bit: 1 and 2 give 3.
                result |= callHandler(handler, message, slots);
                // The records are gone after a close, so neither the next handler nor the parent
                // may be read.
                if (scope.isOver())
                    return result;
            }
    return result;
}

void freeMemoryArguments(const MSG_MESSAGE* message, const MSG_SLOT* slots)
{
    for (int i = 0; i < 4; ++i)
        if (message->kinds[i] == MSG_KIND::Memory && slots[i].value)
            MEM_free(reinterpret_cast<void*>(slots[i].value));
}

uint32_t enqueue(MSG_MESSAGE* message, const MSG_SLOT* slots)
{
    const MUTEX_LOCK guard(g_msg.lock);
    void* memory = BLOCKLIST_alloc(g_msg.buffers);
    if (!memory) {
        // Written directly, for the lock that MSG_setStatus takes is already held here.
        g_msg.status = MSG_NO_MEMORY;
        return 1;
    }
    auto* buffer = new (memory) MSG_BUFFER{};
    buffer->flags = MSG_IN_USE;
    buffer->message = message;
    std::copy_n(slots, 4, buffer->slots);

    // An urgent message goes to the front, an appended one to the end, any other before those that are not urgent.
    MSG_BUFFER** place = &g_msg.queue;
    // With U urgent and N plain in the queue, a second urgent message gives U2 U N, a plain one U
    // N2 N, and an appended one U N N2.
    if (!(message->flags & MSG_URGENT))
        while (*place && (message->flags & MSG_APPEND || (*place)->message->flags & MSG_URGENT))
            place = &(*place)->next;
    buffer->next = *place;
    *place = buffer;
    return 0;
}

/// A word typed on the console is a text whatever the message wants.
MSG_SLOT convertWord(const MSG_SLOT& slot, MSG_KIND kind)
{
    const char* word = reinterpret_cast<const char*>(slot.value);
    if (kind == MSG_KIND::Memory)
        return {};  // It would be freed.
    if (kind != MSG_KIND::Int && kind != MSG_KIND::Float)
        return MSG_SLOT(word);
    const double number = word ? INIFILE_readNumber(word) : 0;
    // Converting a double beyond the range of int64_t is undefined, and 1e18 lies well within it.
    return kind == MSG_KIND::Float ? MSG_SLOT(number) : MSG_SLOT(static_cast<int64_t>(std::clamp(number, -1e18, 1e18)));
}

}  // namespace

uint32_t MSG_sendSlots(const char* name, uint32_t mode, const MSG_SLOT* given, uint32_t count)
{
    if (!g_msg.lock)
        return 1;
    MSG_MESSAGE* message = MSG_lookUpOrMake(name);
    if (!DEBUG_require(message, "list != 0"))
        return 1;

    MSG_SLOT slots[4];
    // Arguments beyond the fourth are ignored, and those for which the message declares no kind
    // stay empty.
    for (uint32_t i = 0; i < std::min(count, 4u); ++i)
        if (message->kinds[i] != MSG_KIND::None)
            slots[i] = given[i].type == MSG_SLOT::Type::Text ? convertWord(given[i], message->kinds[i]) : given[i];

    if (!(message->flags & MSG_IMMEDIATE) && !(mode & MSG_MODE_NOW))
        return enqueue(message, slots);

    const DISPATCH_SCOPE scope;
    const uint32_t result = dispatch(scope, message, slots);
    if (!scope.isOver())
        freeMemoryArguments(message, slots);
    return result;
}

uint32_t MSG_flushQueue()
{
    if (!g_msg.lock)
        return 1;
    // Opened before the queue is taken, because the taken buffers point at messages that a handler
    // may remove, and MSG_dropQueued no longer finds these buffers.
    const DISPATCH_SCOPE scope;
    MSG_BUFFER* next;
    {
        const MUTEX_LOCK guard(g_msg.lock);
        next = std::exchange(g_msg.queue, nullptr);  // What these handlers post waits for the next flush.
    }
    uint32_t result = 0;
    while (MSG_BUFFER* buffer = next) {
        next = buffer->next;
        const MSG_MESSAGE* message = buffer->message;
        // A null name means that the message was removed after it was queued. Its handlers are
        // skipped, but its memory is still freed below.
        if (message->name && !(message->flags & MSG_IMMEDIATE))
            result |= dispatch(scope, message, buffer->slots);
        // Closing has destroyed the buffers too, so even the rest of the list must be left alone.
        if (scope.isOver())
            return result;
        freeMemoryArguments(message, buffer->slots);
        const MUTEX_LOCK guard(g_msg.lock);
        BLOCKLIST_free(g_msg.buffers, buffer);
    }
    return result;
}

// Discards the waiting entries of one message without calling handlers. The record must still be
// alive, as its kinds tell which arguments to free.
void MSG_dropQueued(const MSG_MESSAGE* message)
{
    const MUTEX_LOCK guard(g_msg.lock);
    MSG_BUFFER** place = &g_msg.queue;
    while (MSG_BUFFER* buffer = *place) {
        if (buffer->message != message) {
            place = &buffer->next;
            continue;
        }
        *place = buffer->next;
        freeMemoryArguments(message, buffer->slots);
        BLOCKLIST_free(g_msg.buffers, buffer);
    }
}
