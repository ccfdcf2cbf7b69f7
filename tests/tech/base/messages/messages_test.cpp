/*
 * Checks the message system by what its handlers leave in s_calls: each adds a letter or a number,
 * so the string shows who was called, in which order and with what. Messages registered with
 * MSG_IMMEDIATE are delivered within the send, the others wait for MSG_flushQueue. Messages stay
 * registered from one case to the next, so the cases use names of their own, and the case that
 * removes user messages stands at the end.
 */
#include "base/messages/messages.h"

#include "base/memory/pools.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;

namespace {

/// What the handlers below were called with, one letter a call.
std::string s_calls;

// Each letter makes a function with an address of its own, so handlers can be told apart and
// removed one by one.
template<char NAME>
uint32_t note(const MSG_HANDLE*)
{
    s_calls += NAME;
    return 0;
}

// The result has the bit of the number set, so combined results still show which numbers arrived.
uint32_t noteNumber(const MSG_HANDLE*, int32_t number)
{
    s_calls += std::to_string(number);
    return 1u << number;
}

class MessagesTest : public PlatformTest
{
protected:
    // The string outlives each test, so the calls of the one before have to be cleared.
    MessagesTest() { s_calls.clear(); }
};

TEST_F(MessagesTest, CallsFirstHandlersThenNormalThenLastWithParentsInEachRound)
{
    // The parent comes first, because registering a child with an unknown parent is an error.
    MSG_register(MSG_IMMEDIATE, "FAMILY", nullptr);
    MSG_register(MSG_IMMEDIATE, "CHILD", "FAMILY");
    MSG_addHandler(note<'l'>, "CHILD", MSG_LAST);
    MSG_addHandler(note<'m'>, "CHILD", MSG_LAST);
    MSG_addHandler(note<'a'>, "CHILD");
    MSG_addHandler(note<'b'>, "CHILD");
    MSG_addHandler(note<'c'>, "CHILD");
    MSG_addHandler(note<'f'>, "CHILD", MSG_FIRST);
    MSG_addHandler(note<'g'>, "CHILD", MSG_FIRST);
    MSG_addHandler(note<'F'>, "FAMILY", MSG_FIRST);
    MSG_addHandler(note<'N'>, "FAMILY");
    MSG_addHandler(note<'L'>, "FAMILY", MSG_LAST);

    MSG_send("CHILD");
    // Within a round the child's handlers run before the parent's. New first handlers go to the
    // front, so f, g gives gf. New normal ones go in right behind the oldest, so a, b, c gives
    // acb. Last ones are appended, so l, m stays lm.
    EXPECT_EQ(s_calls, "gfF" "acbN" "lmL");
    EXPECT_EQ(MSG_getParent("CHILD"), MSG_find("FAMILY"));
}

uint32_t noteArguments(const MSG_HANDLE* message, int32_t number, float fraction, const char* text)
{
    // Assigns instead of appending, so each send leaves just its own arguments.
    s_calls = std::string(message->name) + " " + std::to_string(number) + " " + std::to_string(fraction) + " " +
              (text ? text : "none");
    return 8;
}

// Gets the slots as they were sent and removes itself while it is being called, so it shows up in
// the first send and not in later ones. The added 100 would be visible in the send's result if
// that counted.
uint32_t noteRaw(const MSG_HANDLE*, MSG_HANDLER* handler, const MSG_SLOT* slots)
{
    s_calls += " raw " + std::to_string(slots[0].value);
    return MSG_removeHandlerByHandle(handler) + 100;
}

TEST_F(MessagesTest, HandsOverArgumentsByKindAlsoWhenTheyWereTyped)
{
    MSG_register(MSG_IMMEDIATE, "ARGUMENTS", nullptr, {MSG_KIND::Int, MSG_KIND::Float, MSG_KIND::Pointer});
    MSG_addHandler(noteArguments, "ARGUMENTS", MSG_FIRST);
    MSG_addHandler(noteRaw, "ARGUMENTS", MSG_RAW);

    EXPECT_EQ(MSG_send("ARGUMENTS", 7, 0.5f, "word"), 8u) << "a raw handler's result does not count";
    EXPECT_EQ(s_calls, "ARGUMENTS 7 0.500000 word raw 7");

    // Arguments given as text are converted to the registered kinds: "-12" to an integer, "+2.25"
    // to a float. For the pointer, the text "3" itself is handed over.
    const MSG_SLOT words[] = {MSG_SLOT::text("-12"), MSG_SLOT::text("+2.25"), MSG_SLOT::text("3")};
    MSG_sendSlots("ARGUMENTS", MSG_MODE_NOW, words, 3);
    EXPECT_EQ(s_calls, "ARGUMENTS -12 2.250000 3");

    // 2147483647 is the largest int32_t and would be rounded on a detour through float. "nan"
    // becomes 0, and the third argument, which is not given, arrives as null.
    const MSG_SLOT largest[] = {MSG_SLOT::text("2147483647"), MSG_SLOT::text("nan")};
    MSG_sendSlots("ARGUMENTS", MSG_MODE_NOW, largest, 2);
    EXPECT_EQ(s_calls, "ARGUMENTS 2147483647 0.000000 none");

    // Text that is no number and a null text both turn into zero.
    const MSG_SLOT senseless[] = {MSG_SLOT::text("door"), MSG_SLOT::text(nullptr)};
    MSG_sendSlots("ARGUMENTS", MSG_MODE_NOW, senseless, 2);
    EXPECT_EQ(s_calls, "ARGUMENTS 0 0.000000 none");
}

TEST_F(MessagesTest, RefusesToCallWithAGapInTheKinds)
{
    // An integer after an empty kind leaves no valid list of arguments, so the send returns 1 and
    // the handler is not reached.
    MSG_register(MSG_IMMEDIATE, "GAP", nullptr, {MSG_KIND::None, MSG_KIND::Int});
    MSG_addHandler(note<'x'>, "GAP");
    EXPECT_EQ(MSG_send("GAP"), 1u);
    EXPECT_EQ(MSG_getStatus(), MSG_BAD_SIGNATURE);
    EXPECT_EQ(s_calls, "");
}

TEST_F(MessagesTest, KeepsHandlersOfANameThatIsRegisteredLater)
{
    std::string name = "LATER";
    // Adding a handler to an unknown name creates a placeholder that knows no kinds. The 5 sent to
    // it therefore arrives as 0; after the registration the same handler gets the 5.
    MSG_addHandler(noteNumber, name.c_str());
    MSG_send(name.c_str(), 5);
    name = "other";  // The module does not rely on the caller's text.
    MSG_register(MSG_IMMEDIATE, "LATER", nullptr, {MSG_KIND::Int});
    MSG_send("LATER", 5);
    EXPECT_EQ(s_calls, "05") << "a placeholder has no arguments";
}

// Sends from inside a flush, to show that the new message is not delivered in the same one.
uint32_t postAgain(const MSG_HANDLE*)
{
    s_calls += '!';
    MSG_send("QUEUED", 9);
    return 0;
}

TEST_F(MessagesTest, DeliversTheQueueNewestFirstAfterUrgentMessages)
{
    MSG_register(0, "QUEUED", nullptr, {MSG_KIND::Int});
    MSG_register(MSG_URGENT, "URGENT", nullptr, {MSG_KIND::Int});
    MSG_register(MSG_APPEND, "APPENDED", nullptr, {MSG_KIND::Int});
    MSG_register(0, "AGAIN", nullptr);
    for (const char* name : {"QUEUED", "URGENT", "APPENDED"})
        MSG_addHandler(noteNumber, name);
    MSG_addHandler(postAgain, "AGAIN");

    // Sent first and delivered last: an appended message goes behind those that are put at the
    // front later.
    MSG_send("APPENDED", 0);
    MSG_send("QUEUED", 1);
    MSG_send("QUEUED", 2);
    MSG_send("URGENT", 3);
    MSG_send("QUEUED", 4);
    MSG_send("AGAIN");
    // MSG_MODE_NOW goes past the queue, so the 5 is noted before the flush begins.
    MSG_sendMode("QUEUED", MSG_MODE_NOW, 5);
    EXPECT_EQ(s_calls, "5");
    // Numbers 0 to 4 set the five lowest bits, combined over all the messages of this flush;
    // postAgain adds 0.
    EXPECT_EQ(MSG_flushQueue(), 0b11111u);
    EXPECT_EQ(s_calls, "5" "3!4210");
    MSG_flushQueue();
    EXPECT_EQ(s_calls, "5" "3!4210" "9") << "what a handler posts waits for the next flush";
}

// Removes itself and a handler that is still to come, then frees removed handlers in the middle of
// the dispatch. The loop that called it must survive that.
uint32_t removeNeighbours(const MSG_HANDLE*)
{
    s_calls += 'r';
    MSG_removeHandlerFn(removeNeighbours, "REMOVAL");
    MSG_removeHandlerFn(note<'n'>, "REMOVAL");
    MSG_freeRemovedHandlers();  // As a nested frame does.
    return 0;
}

TEST_F(MessagesTest, SkipsHandlersThatWereRemovedDuringTheDispatch)
{
    // The newest first handler runs first, so the order is removeNeighbours, n, z. The first send
    // gives r, skips n and gives z; the second gives z alone.
    MSG_addHandler(note<'z'>, "REMOVAL", MSG_FIRST);
    MSG_addHandler(note<'n'>, "REMOVAL", MSG_FIRST);
    MSG_addHandler(removeNeighbours, "REMOVAL", MSG_FIRST);
    MSG_send("REMOVAL");
    MSG_send("REMOVAL");
    EXPECT_EQ(s_calls, "rzz");
}

TEST_F(MessagesTest, RemovesOneOfTwoEqualHandlersByItsTag)
{
    // Both entries have the same function, so the tag is all that tells them apart.
    MSG_setTag(MSG_addHandler(note<'1'>, "TAGS"), 1);
    MSG_setTag(MSG_addHandler(note<'1'>, "TAGS"), 2);
    const auto function = reinterpret_cast<void*>(note<'1'>);
    EXPECT_EQ(MSG_removeHandler(nullptr, "TAGS", function, true, 2), 0u);
    expectAssert("status == MSG_OK");
    // The entry with tag 2 is gone, and the one with tag 1 must not be taken in its place; the
    // single 1 below shows that it is still there.
    EXPECT_EQ(MSG_removeHandler(nullptr, "TAGS", function, true, 2), 1u);
    EXPECT_EQ(MSG_getStatus(), MSG_NO_HANDLER);
    MSG_send("TAGS");
    EXPECT_EQ(s_calls, "1");
}

TEST_F(MessagesTest, NamesHaveAnyLength)
{
    // The names have 500 and 501 characters and differ in the last one alone, so cutting them at a
    // fixed length would mix them up.
    const std::string first(500, 'n'), second = first + "2";
    MSG_register(MSG_IMMEDIATE, first.c_str(), nullptr);
    MSG_addHandler(note<'1'>, first.c_str());
    MSG_addHandler(note<'2'>, second.c_str());
    MSG_send(second.c_str());
    MSG_send(first.c_str());
    EXPECT_EQ(s_calls, "21");
}

TEST_F(MessagesTest, ReportsDoubleNamesAndUnknownParents)
{
    MSG_register(MSG_IMMEDIATE, "DOUBLE", nullptr);
    expectAssert("MSG_PLACEHOLDER");
    EXPECT_EQ(MSG_register(MSG_IMMEDIATE, "DOUBLE", nullptr), nullptr);
    EXPECT_EQ(MSG_getStatus(), MSG_EXISTS);
    expectAssert("message->parent");
    EXPECT_EQ(MSG_register(MSG_IMMEDIATE, "ORPHAN", "NOBODY"), nullptr);
    EXPECT_EQ(MSG_getStatus(), MSG_NO_PARENT);
    // The call reported the missing parent and returned null, yet the message is registered.
    EXPECT_NE(MSG_find("ORPHAN"), nullptr);
}

uint32_t countBlocks()
{
    MEM_INFO info;
    MEM_avail(&info);
    return info.usedBlocks;
}

TEST_F(MessagesTest, FreesMemoryArgumentsAfterTheDispatch)
{
    MSG_register(0, "MEMORY", nullptr, {MSG_KIND::Memory});
    // Counted after the registration, so that just the argument's block makes a difference.
    const uint32_t before = countBlocks();
    MSG_send("MEMORY", MEM_doAlloc(100, 0));
    EXPECT_EQ(countBlocks(), before + 1);
    // No handler was added, so the dispatch itself frees the argument.
    MSG_flushQueue();
    EXPECT_EQ(countBlocks(), before);
}

TEST_F(MessagesTest, ListsTheTree)
{
    MSG_register(MSG_IMMEDIATE, "ROOT", nullptr);
    MSG_register(MSG_IMMEDIATE, "LEAF", "ROOT");
    // The system's own "message" command; null fills the arguments that are not used.
    MSG_send("message", "help", "all", nullptr);
    // A child is listed above its parent, with a dash for its depth.
    EXPECT_THAT(log(), HasSubstr("-LEAF\nROOT\n"));
    EXPECT_THAT(log(), HasSubstr("-SYSMSG_FRAMESYNC\n"));

    // The next comparison is with the whole log, so the listing has to go first.
    clearLog();
    MSG_send("message", "DOOR", "help", nullptr);
    EXPECT_EQ(log(), "DOOR not found.\n Use 'message help all' for a full listing\n");
    MSG_send("message", nullptr, nullptr, nullptr);
}

// Removes the messages of the tests above too, and so comes last.
TEST_F(MessagesTest, RemovesAllButSystemMessagesHoweverMany)
{
    for (int i = 0; i < 500; ++i)
        MSG_register(0, ("MANY" + std::to_string(i)).c_str(), nullptr, {MSG_KIND::Memory});
    MSG_addHandler(note<'x'>, "MANY499");
    // Queued, not delivered, so the message still waits when its registration is removed. The
    // flush must then drop it without calling the handler.
    MSG_send("MANY499", nullptr);
    MSG_removeUserMessages();
    MSG_flushQueue();
    EXPECT_EQ(s_calls, "");
    EXPECT_EQ(MSG_find("MANY499"), nullptr);
    EXPECT_NE(MSG_find("SYSMSG_ASSERT"), nullptr);
}

}  // namespace
