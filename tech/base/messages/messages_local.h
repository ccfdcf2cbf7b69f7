/// What the files of the message module share: its records and its state.
#pragma once
#include <atomic>

#include "base/containers/blocklist.h"
#include "base/containers/hashtable.h"
#include "base/memory/memory.h"
#include "base/messages/messages.h"
#include "base/threads/threads.h"

constexpr uint32_t MSG_IN_USE = 0x80000000;  ///< In the first word of every record below.

struct MSG_HANDLER {
    uint32_t flags;
    bool attached;  ///< A removed handler stays in place until no dispatch can stand on it.
    uint32_t tag;
    void* function;
    MSG_CALL call;
    struct MSG_MESSAGE* message;
    MSG_HANDLER *next, *nextRemoved;
};

struct MSG_MESSAGE : MSG_HANDLE {
    MSG_MESSAGE* parent;
    MSG_HANDLER* handlers;  ///< First, normal, last.
    MSG_MESSAGE* nextRemoved;
    bool callable;  ///< Its kinds are known and without a gap.
    char text[64];  ///< Its name,
    MEM_PTR<char> longText;  ///< or this is, if it is longer.
};

/// A message that waits in the queue.
struct MSG_BUFFER {
    uint32_t flags;
    MSG_MESSAGE* message;
    MSG_BUFFER* next;
    MSG_SLOT slots[4];
};

struct MSG_STATE {
    MUTEX* lock;  ///< Guards the queue and the status; null while the module is closed.
    HASH_TABLE* table;
    BLOCKLIST *messages, *handlers, *buffers;
    MSG_BUFFER* queue;
    MSG_HANDLER* removedHandlers;
    MSG_MESSAGE* removedMessages;
    MSG_STATUS status;
    std::atomic<int32_t> dispatches;  ///< Running now, one inside the other or on several threads.
};
extern MSG_STATE g_msg;
/// Counts the closings. A dispatch that finds it changed must leave: its records are gone.
extern std::atomic<uint32_t> g_msg_generation;

MSG_MESSAGE* MSG_lookUp(const char* name);
MSG_MESSAGE* MSG_lookUpOrMake(const char* name);
void MSG_setStatus(MSG_STATUS status);
void MSG_dropQueued(const MSG_MESSAGE* message);
uint32_t MSG_debugCommand(const MSG_HANDLE* message, const char* name, const char* command, const char* option);
