/// Named messages: a module registers one with the kinds of its arguments and perhaps a parent, others attach handlers,
/// and a send calls them now or at the end of the frame. A parent's handlers see every child too.
/// Life cycle: MSG_config, MSG_open, MSG_Close.
///
///     MSG_register(MSG_IMMEDIATE, "DOOR_OPENED", nullptr, {MSG_KIND::Int, MSG_KIND::Pointer});
///     MSG_addHandler(onDoorOpened, "DOOR_OPENED");   // uint32_t onDoorOpened(const MSG_HANDLE*, int32_t, void*)
///     MSG_send("DOOR_OPENED", 3, door);
#pragma once
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <type_traits>
#include <utility>

enum class MSG_KIND : uint8_t {
    None,
    Int,
    Float,
    Pointer,  ///< Or any other value.
    Memory,   ///< A block of MEM_doAlloc that is freed after the dispatch.
    Handle,   ///< Of the system, or a function: nobody can type one.
};

constexpr uint32_t MSG_IMMEDIATE = 1, MSG_URGENT = 2, MSG_APPEND = 4, MSG_PLACEHOLDER = 8, MSG_SYSTEM = 0x40;
constexpr uint32_t MSG_FIRST = 8, MSG_LAST = 16, MSG_MESSAGE_ONLY = 0x20, MSG_RAW = 0x40;  ///< Handler flags.
constexpr uint32_t MSG_MODE_NOW = 0x80;

enum MSG_STATUS : uint32_t {
    MSG_OK = 0,
    MSG_BAD_SIGNATURE = 1,
    MSG_NO_MEMORY = 2,
    MSG_UNKNOWN = 3,
    MSG_NO_PARENT = 4,
    MSG_NO_HANDLER = 5,
    MSG_EXISTS = 7
};

/// What handlers see of a message.
struct MSG_HANDLE {
    uint32_t flags;
    const char* name;
    const char* parentName;
    uintptr_t userValue;  ///< Free for whoever registered it.
    void* userData;
    MSG_KIND kinds[4];
};

/// One argument on its way, wide enough for a pointer. Words typed on the console are Text, whatever the kinds say.
struct MSG_SLOT {
    enum class Type : uint8_t { Value, Float, Text } type = Type::Value;
    union {
        intptr_t value = 0;
        double number;
    };

    constexpr MSG_SLOT() = default;
    template<class T>
    MSG_SLOT(T argument)
    {
        if constexpr (std::is_floating_point_v<T>) {
            type = Type::Float;
            number = argument;
        } else if constexpr (std::is_pointer_v<T>) {
            value = reinterpret_cast<intptr_t>(argument);
        } else if constexpr (!std::is_same_v<T, std::nullptr_t>) {
            value = static_cast<intptr_t>(argument);
        }
    }
    static MSG_SLOT text(const char* word)
    {
        MSG_SLOT slot(word);
        slot.type = Type::Text;
        return slot;
    }
};

struct MSG_HANDLER;
/// Unpacks the slots for one handler function; made by MSG_addHandler.
using MSG_CALL = uint32_t (*)(void* function, const MSG_HANDLE* message, const MSG_SLOT* slots);

void MSG_config();
void MSG_open();
void MSG_Close();

MSG_HANDLE* MSG_register(uint32_t flags, const char* name, const char* parent,
                         std::initializer_list<MSG_KIND> kinds = {});

/// A handler takes (const MSG_HANDLE*) and then the message's arguments; with MSG_MESSAGE_ONLY the handle alone, with
/// MSG_RAW (const MSG_HANDLE*, MSG_HANDLER*, const MSG_SLOT*). Those that are neither first nor last run in between.
template<class... Arguments>
MSG_HANDLER* MSG_addHandler(uint32_t (*function)(const MSG_HANDLE*, Arguments...), const char* name,
                            uint32_t flags = 0);
void MSG_setTag(MSG_HANDLER* handler, uint32_t tag);  ///< For MSG_removeHandler, where a function is attached twice.

/// All three return 0 when the handler is detached, else 1. Legal inside the handler.
uint32_t MSG_removeHandler(MSG_HANDLER* handler, const char* name, void* function, bool matchTag, uint32_t tag);
uint32_t MSG_removeHandlerByHandle(MSG_HANDLER* handler);
template<class Function>
uint32_t MSG_removeHandlerFn(Function* function, const char* name)
{
    return MSG_removeHandler(nullptr, name, reinterpret_cast<void*>(function), false, 0);
}

/// Calls the handlers of an immediate message and returns their results, ORed; puts any other message into the queue.
template<class... Arguments>
uint32_t MSG_send(const char* name, Arguments... arguments);
template<class... Arguments>
uint32_t MSG_sendMode(const char* name, uint32_t mode, Arguments... arguments);
uint32_t MSG_sendSlots(const char* name, uint32_t mode, const MSG_SLOT* slots, uint32_t count);

uint32_t MSG_flushQueue();       ///< Once a frame: delivers what is in the queue.
void MSG_freeRemovedHandlers();  ///< At the end of a frame.
void MSG_removeUserMessages();   ///< All but those with MSG_SYSTEM.

MSG_HANDLE* MSG_find(const char* name);
MSG_HANDLE* MSG_getParent(const char* name);
MSG_KIND MSG_getArgKind(const MSG_HANDLE* message, uint32_t slot);
MSG_STATUS MSG_getStatus();

// ---- How arguments travel ----

template<class... Arguments>
uint32_t MSG_sendMode(const char* name, uint32_t mode, Arguments... arguments)
{
    static_assert(sizeof...(Arguments) <= 4);
    const MSG_SLOT slots[sizeof...(Arguments) + 1] = {MSG_SLOT(arguments)...};
    return MSG_sendSlots(name, mode, slots, sizeof...(Arguments));
}

template<class... Arguments>
uint32_t MSG_send(const char* name, Arguments... arguments)
{
    return MSG_sendMode(name, 0, arguments...);
}

template<class T>
T MSG_unpack(const MSG_SLOT& slot)
{
    const bool isNumber = slot.type == MSG_SLOT::Type::Float;
    if constexpr (std::is_pointer_v<T>)
        return reinterpret_cast<T>(slot.value);
    else
        return isNumber ? static_cast<T>(slot.number) : static_cast<T>(slot.value);
}

MSG_HANDLER* MSG_addCall(void* function, MSG_CALL call, const char* name, uint32_t flags);

template<class... Arguments>
MSG_HANDLER* MSG_addHandler(uint32_t (*function)(const MSG_HANDLE*, Arguments...), const char* name, uint32_t flags)
{
    const MSG_CALL call = [](void* address, const MSG_HANDLE* message, [[maybe_unused]] const MSG_SLOT* slots) {
        const auto typed = reinterpret_cast<uint32_t (*)(const MSG_HANDLE*, Arguments...)>(address);
        return [&]<size_t... Index>(std::index_sequence<Index...>) {
            return typed(message, MSG_unpack<Arguments>(slots[Index])...);
        }(std::index_sequence_for<Arguments...>{});
    };
    return MSG_addCall(reinterpret_cast<void*>(function), call, name, flags);
}
