// "message help all" and "message NAME help" list the registered messages.
#include <cstring>

#include "base/debug/debug.h"
#include "base/messages/messages_local.h"

// Goes through the whole table for every message it prints, looking for those whose parent is the
// given one. The recursion comes before the print, so children stand above their parent. A null
// parent selects the messages at the top.
static void MSG_printTree(const MSG_MESSAGE* parent, int32_t depth)
{
    static constexpr char DASHES[] = "--------------------------------";
    for (HASH_BUCKET* bucket = HASH_next(g_msg.table, nullptr); bucket; bucket = HASH_next(g_msg.table, bucket)) {
        const auto* message = static_cast<const MSG_MESSAGE*>(bucket->value);
        if (message->parent != parent)
            continue;
        MSG_printTree(message, depth + 1);
        // The precision takes that many dashes from the string: depth 2 gives "--" before the
        // name.
        DEBUG_printf("%.*s%s\n", depth, DASHES, message->name);
    }
}

uint32_t MSG_debugCommand(const MSG_HANDLE*, const char* name, const char* command, const char*)
{
    const auto equal = [](const char* word, const char* text) { return std::strcmp(word ? word : "", text) == 0; };
    if (equal(name, "help") && equal(command, "all")) {
        MSG_printTree(nullptr, 0);
    } else if (equal(command, "help")) {
        if (const MSG_MESSAGE* root = MSG_lookUp(name))
            MSG_printTree(root, 0);
        else
            DEBUG_printf("%s not found.\n Use 'message help all' for a full listing\n", name ? name : "");
    }
    return 0;
}
