/*
 * Keeps the registered messages, their handlers and the module's state. MSG_open must come before
 * any registration; it sets up block lists for the records and a hash table that finds messages by
 * name. A handler added under an unknown name hangs on a placeholder until the message is
 * registered. Removal has two steps, because a dispatch may still stand on a record: it first
 * leaves its chain or the table for a removed list, and MSG_freeRemovedHandlers gives it back when
 * no dispatch runs. MSG_Close drops everything at once and raises g_msg_generation, which tells
 * running dispatches to stop.
 */
#include <algorithm>
#include <cstring>
#include <memory>

#include "base/debug/debug.h"
#include "base/messages/messages_local.h"

constinit MSG_STATE g_msg{};
// Kept outside g_msg because it must survive clearState: a dispatch compares it with the value it
// started with.
constinit std::atomic<uint32_t> g_msg_generation{0};

namespace {

constexpr int32_t MESSAGE_COUNT = 128, HANDLER_COUNT = 128, BUFFER_COUNT = 64;
constexpr uint32_t TABLE_SIZE = 64;

/// The module opens before the memory manager, so its first records lie here.
struct FIRST_MEMORY {
    // Block lists and table place their records straight into these areas, so each area is aligned
    // by itself.
    alignas(16) char messages[BLOCKLIST_memorySize(MESSAGE_COUNT, sizeof(MSG_MESSAGE))];
    alignas(16) char handlers[BLOCKLIST_memorySize(HANDLER_COUNT, sizeof(MSG_HANDLER))];
    alignas(16) char buffers[BLOCKLIST_memorySize(BUFFER_COUNT, sizeof(MSG_BUFFER))];
    alignas(16) char table[HASH_memorySize(TABLE_SIZE)];
};
constinit FIRST_MEMORY s_firstMemory{};

bool isUntouched()
{
    return !g_msg.lock && !g_msg.table && !g_msg.messages && !g_msg.handlers && !g_msg.buffers;
}

void clearState()
{
    g_msg.~MSG_STATE();
    new (&g_msg) MSG_STATE{};
}

bool insertIntoTable(MSG_MESSAGE* message)
{
    HASH_RESULT result = HASH_insert(g_msg.table, message->name, message);
    if (result == HASH_FULL) {
        // A full table grows by 64 places and the insertion is tried once more. The result may be
        // another table, so the pointer is replaced; if growing fails, the old one stays in use.
        HASH_TABLE* larger = HASH_resize(HASH_capacity(g_msg.table) + 64, g_msg.table);
        if (!DEBUG_require(larger, "err == HASH_OK"))
            return false;
        g_msg.table = larger;
        result = HASH_insert(g_msg.table, message->name, message);
    }
    return result == HASH_OK;
}

void freeMessage(MSG_MESSAGE* message)
{
    // The block list only takes back raw memory, so the destructor must run first to release a
    // long name.
    std::destroy_at(message);
    BLOCKLIST_free(g_msg.messages, message);
}

// The caller must have made sure that the name is not registered. Returns null, with the status
// set, when there is no room for the record, its name or its entry in the table.
MSG_MESSAGE* makeMessage(const char* name)
{
    void* memory = BLOCKLIST_alloc(g_msg.messages);
    if (!memory) {
        MSG_setStatus(MSG_NO_MEMORY);
        return nullptr;
    }
    auto* message = new (memory) MSG_MESSAGE{};
    message->flags = MSG_IN_USE;
    const size_t size = std::strlen(name) + 1;
    // Short names lie in the record itself. Only one that does not fit, with its terminator, needs
    // the memory manager.
    if (size > sizeof message->text)
        message->longText.reset(static_cast<char*>(MEM_doAlloc(size, 0)));
    char* const text = size > sizeof message->text ? message->longText.get() : message->text;
    message->name = text;
    if (text)
        std::memcpy(text, name, size);
    if (!text || !insertIntoTable(message)) {
        MSG_setStatus(MSG_NO_MEMORY);
        freeMessage(message);
        return nullptr;
    }
    return message;
}

// Kinds must stand together at the front: Int, Int, None, None passes, while Int, None, Int, None
// does not. A value above Handle is refused as well.
bool hasNoGap(const MSG_KIND (&kinds)[4])
{
    bool ended = false;
    for (const MSG_KIND kind : kinds) {
        if (kind > MSG_KIND::Handle || (ended && kind != MSG_KIND::None))
            return false;
        ended = kind == MSG_KIND::None;
    }
    return true;
}

/// A first handler goes before everything, a last one behind. Any other goes behind the first handlers, and behind one
/// more when there are none.
void insertHandler(MSG_MESSAGE* message, MSG_HANDLER* handler)
{
    MSG_HANDLER** place = &message->handlers;
    if (handler->flags & MSG_LAST) {
        while (*place)
            place = &(*place)->next;
    } else if (!(handler->flags & MSG_FIRST) && *place) {
        // With plain handlers only, adding A, B and C gives the chain A C B: the newest goes
        // second. Behind a first handler F, adding A and then B gives F B A.
        if (!((*place)->flags & (MSG_FIRST | MSG_LAST)))
            place = &(*place)->next;
        while (*place && (*place)->flags & MSG_FIRST)
            place = &(*place)->next;
    }
    handler->next = *place;
    *place = handler;
}

/// The links of a removed handler stay: a dispatch may be standing on it.
void detach(MSG_MESSAGE* message, MSG_HANDLER* handler)
{
    MSG_HANDLER** place = &message->handlers;
    // The handler must be in this message's chain, for the search has no other end.
    while (*place != handler)
        place = &(*place)->next;
    *place = handler->next;
    handler->attached = false;
    // The removed list has a link of its own, which leaves `next` intact for a dispatch that goes
    // on from here.
    handler->nextRemoved = g_msg.removedHandlers;
    g_msg.removedHandlers = handler;
}

void removeMessage(MSG_MESSAGE* message)
{
    while (message->handlers)
        detach(message, message->handlers);
    // The table is searched by name, so this must happen before the name is cleared.
    HASH_remove(message->name, g_msg.table);
    MSG_dropQueued(message);
    // Tells MSG_flushQueue, which may already have taken buffers of this message, not to run them.
    // The text itself stays until the record is freed.
    message->name = nullptr;
    message->nextRemoved = g_msg.removedMessages;
    g_msg.removedMessages = message;
}

MSG_MESSAGE* findUserMessage()
{
    for (HASH_BUCKET* bucket = HASH_next(g_msg.table, nullptr); bucket; bucket = HASH_next(g_msg.table, bucket)) {
        auto* message = static_cast<MSG_MESSAGE*>(bucket->value);
        if (!(message->flags & MSG_SYSTEM))
            return message;
    }
    return nullptr;
}

// Always returns 1, so that a removal can pass its failure on in one statement.
uint32_t failRemoval(MSG_STATUS status)
{
    MSG_setStatus(status);
    (void)DEBUG_require(status == MSG_OK, "status == MSG_OK");
    return 1;
}

}  // namespace

void MSG_config()
{
    if (DEBUG_require(isUntouched(), "MSG_config: already initialised"))
        clearState();
}

void MSG_open()
{
    if (!DEBUG_require(isUntouched(), "MSG_open: already initialised"))
        return;
    // Clears what an earlier opening may have left in this memory.
    s_firstMemory = {};
    // Needed before the registration below, as a failure there sets the status under this lock.
    g_msg.lock = MUTEX_alloc();
    g_msg.messages = BLOCKLIST_init(s_firstMemory.messages, MESSAGE_COUNT, sizeof(MSG_MESSAGE), MSG_IN_USE,
                                    MESSAGE_COUNT, 0, "MSG_MESSAGE");
    g_msg.handlers = BLOCKLIST_init(s_firstMemory.handlers, HANDLER_COUNT, sizeof(MSG_HANDLER), MSG_IN_USE,
                                    HANDLER_COUNT, 0, "MSG_HANDLER");
    g_msg.buffers = BLOCKLIST_init(s_firstMemory.buffers, BUFFER_COUNT, sizeof(MSG_BUFFER), MSG_IN_USE, BUFFER_COUNT, 0,
                                   "MSG_BUFFER");
    g_msg.table = HASH_initInMemory(sizeof s_firstMemory.table, s_firstMemory.table, 0);

    MSG_register(MSG_IMMEDIATE, "message", nullptr, {MSG_KIND::Pointer, MSG_KIND::Pointer, MSG_KIND::Pointer});
    MSG_addHandler(MSG_debugCommand, "message");
}

void MSG_Close()
{
    if (!DEBUG_require(g_msg.table && g_msg.messages && g_msg.handlers && g_msg.buffers, "MSG_Close: not initialised"))
        return;
    // Raised before anything is destroyed. A handler may be making this call, and the dispatch
    // below it on the stack must see the change.
    ++g_msg_generation;
    // Kept aside because g_msg.lock is cleared while the mutex is still held.
    MUTEX* lock = g_msg.lock;
    {
        const MUTEX_LOCK guard(lock);
        // From here on MSG_sendSlots and MSG_flushQueue return 1 without doing anything.
        g_msg.lock = nullptr;
        // Each free moves another record to index 0, until none is left. Removed messages that
        // were still waiting are in the block list too, so their long names are released here as
        // well.
        while (void* message = BLOCKLIST_getAddrFromIndex(g_msg.messages, 0))
            freeMessage(static_cast<MSG_MESSAGE*>(message));
        BLOCKLIST_destroy(g_msg.messages);
        BLOCKLIST_destroy(g_msg.handlers);
        BLOCKLIST_destroy(g_msg.buffers);
        HASH_destroy(g_msg.table);
    }
    // Only after the scope has ended, since the guard still has to unlock it.
    MUTEX_free(lock);
    clearState();
}

MSG_HANDLE* MSG_register(uint32_t flags, const char* name, const char* parent, std::initializer_list<MSG_KIND> kinds)
{
    MSG_MESSAGE* message = MSG_lookUp(name);
    // A name can be registered once; only a placeholder may be taken over.
    if (message && !(message->flags & MSG_PLACEHOLDER)) {
        MSG_setStatus(MSG_EXISTS);
        (void)DEBUG_require(false, "message->flags & MSG_PLACEHOLDER");
        return nullptr;
    }
    if (!message)
        message = makeMessage(name);
    if (!message)
        return nullptr;

    // Everything but the name and the handlers is set anew. This also drops MSG_PLACEHOLDER,
    // unless the caller passes it.
    message->flags = flags | MSG_IN_USE;
    message->userValue = 0;
    message->userData = nullptr;
    message->parentName = nullptr;
    message->parent = nullptr;
    std::ranges::fill(message->kinds, MSG_KIND::None);
    std::copy_n(kinds.begin(), std::min<size_t>(kinds.size(), 4), message->kinds);
    message->callable = hasNoGap(message->kinds);

    if (parent && *parent) {
        // The parent must be known before its children, though a placeholder is enough.
        message->parent = MSG_lookUp(parent);
        if (!message->parent) {
            MSG_setStatus(MSG_NO_PARENT);
            (void)DEBUG_require(false, "message->parent");
            return nullptr;
        }
        message->parentName = message->parent->name;
    }
    return message;
}

MSG_HANDLER* MSG_addCall(void* function, MSG_CALL call, const char* name, uint32_t flags)
{
    if (!function)
        return nullptr;
    MSG_MESSAGE* message = MSG_lookUpOrMake(name);
    if (!DEBUG_require(message, "bkt != 0"))
        return nullptr;
    void* memory = BLOCKLIST_alloc(g_msg.handlers);
    if (!memory) {
        MSG_setStatus(MSG_NO_MEMORY);
        return nullptr;
    }
    auto* handler = new (memory) MSG_HANDLER{};
    handler->flags = flags | MSG_IN_USE;
    handler->attached = true;
    handler->function = function;
    handler->call = call;
    handler->message = message;
    // Comes after the flags are set, because they decide the position in the chain.
    insertHandler(message, handler);
    return handler;
}

void MSG_setTag(MSG_HANDLER* handler, uint32_t tag)
{
    handler->tag = tag;
}

// Finds the handler either by its record or by message name and function, and with `matchTag` the
// tag must agree as well. Only the first match goes: if a function was added with tags 1 and 2,
// asking for tag 2 leaves the other in place.
uint32_t MSG_removeHandler(MSG_HANDLER* handler, const char* name, void* function, bool matchTag, uint32_t tag)
{
    MSG_MESSAGE* message = handler ? handler->message : MSG_lookUp(name);
    if (!message)
        return failRemoval(MSG_UNKNOWN);
    for (MSG_HANDLER* candidate = message->handlers; candidate; candidate = candidate->next) {
        const bool isMeant = candidate == handler || (function && candidate->function == function);
        if (isMeant && (!matchTag || candidate->tag == tag)) {
            detach(message, candidate);
            return 0;
        }
    }
    return failRemoval(MSG_NO_HANDLER);
}

uint32_t MSG_removeHandlerByHandle(MSG_HANDLER* handler)
{
    return MSG_removeHandler(handler, nullptr, nullptr, false, 0);
}

void MSG_freeRemovedHandlers()
{
    // A running dispatch may still hold pointers to removed records, so they wait for a later
    // call.
    if (g_msg.dispatches > 0)
        return;
    while (MSG_HANDLER* handler = g_msg.removedHandlers) {
        g_msg.removedHandlers = handler->nextRemoved;
        BLOCKLIST_free(g_msg.handlers, handler);
    }
    while (MSG_MESSAGE* message = g_msg.removedMessages) {
        g_msg.removedMessages = message->nextRemoved;
        freeMessage(message);
    }
}

void MSG_removeUserMessages()
{
    // Searches from the start each time, as a removal changes the table that an iteration would be
    // standing in.
    while (MSG_MESSAGE* message = findUserMessage())
        removeMessage(message);
    MSG_freeRemovedHandlers();
}

MSG_MESSAGE* MSG_lookUp(const char* name)
{
    // Without a table, before opening or after closing, every name is unknown.
    const HASH_BUCKET* bucket = name && g_msg.table ? HASH_find(g_msg.table, name) : nullptr;
    return bucket ? static_cast<MSG_MESSAGE*>(bucket->value) : nullptr;
}

/// An unknown name becomes a placeholder, which keeps its handlers when it is registered later.
MSG_MESSAGE* MSG_lookUpOrMake(const char* name)
{
    if (MSG_MESSAGE* message = MSG_lookUp(name))
        return message;
    MSG_setStatus(MSG_UNKNOWN);
    // A placeholder is immediate, so what is sent to it is not queued, and it declares no kinds,
    // so its handlers get empty arguments.
    return static_cast<MSG_MESSAGE*>(MSG_register(MSG_IMMEDIATE | MSG_PLACEHOLDER, name, nullptr));
}

MSG_HANDLE* MSG_find(const char* name)
{
    return MSG_lookUp(name);
}

// Null means either an unknown message or one without a parent.
MSG_HANDLE* MSG_getParent(const char* name)
{
    const MSG_MESSAGE* message = MSG_lookUp(name);
    return message ? message->parent : nullptr;
}

MSG_KIND MSG_getArgKind(const MSG_HANDLE* message, uint32_t slot)
{
    return DEBUG_require(message, "m != 0") && slot < 4 ? message->kinds[slot] : MSG_KIND::None;
}

void MSG_setStatus(MSG_STATUS status)
{
    // Callers must not hold the lock already, which is why enqueue sets the field itself.
    const MUTEX_LOCK guard(g_msg.lock);
    g_msg.status = status;
}

// Gives the last status that was set. The calls above do not reset it when they succeed, so it
// says nothing about the latest call alone.
MSG_STATUS MSG_getStatus()
{
    return g_msg.status;
}
