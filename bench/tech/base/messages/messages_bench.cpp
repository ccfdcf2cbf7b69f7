// What a named message costs beside a plain loop over function pointers and beside a signal library, and what a whole
// frame sync costs when nothing happens. The aims: 200 ns a message, 10 microseconds a frame.
#include <algorithm>
#include <string>

#include "base/messages/messages.h"
#include "base/startup/startup_local.h"
#include "bench/support/comparison.h"

#if __has_include(<boost/signals2.hpp>)
#include <boost/signals2.hpp>
#endif

namespace {

uint32_t s_sum;

uint32_t receive(const MSG_HANDLE*, int32_t number)
{
    // The sum is unsigned and may wrap around in a long run without harm.
    return s_sum += number;
}

void sendMessage(benchmark::State& state)
{
    PLATFORM_openAll();
    // The count is part of the name, so the runs with 1 and with 10 receivers have a message each:
    // RECEIVERS1 and RECEIVERS10.
    const std::string name = "RECEIVERS" + std::to_string(state.range(0));
    // The message outlives this function, which may be called again for the same count. Without
    // this test each call would add its receivers once more, and 10 would become 20.
    if (!MSG_find(name.c_str())) {
        MSG_register(MSG_IMMEDIATE, name.c_str(), nullptr, {MSG_KIND::Int});
        for (int64_t i = 0; i < state.range(0); ++i)
            MSG_addHandler(receive, name.c_str());
    }
    for (auto _ : state)
        MSG_send(name.c_str(), 1);
}

void callFunctions(benchmark::State& state)
{
    // Room for ten, so the counts given to s_messages must not go above 10.
    uint32_t (*functions[10])(const MSG_HANDLE*, int32_t);
    std::ranges::fill(functions, receive);
    // Hides from the compiler what the array holds. It could otherwise see that each entry is
    // receive and put the sum in place of the calls.
    benchmark::DoNotOptimize(functions);
    for (auto _ : state)
        for (int64_t i = 0; i < state.range(0); ++i)
            functions[i](nullptr, 1);
}

#if __has_include(<boost/signals2.hpp>)
void sendSignal(benchmark::State& state)
{
    // The signal is local, so its receivers go with it and need no test as in sendMessage.
    boost::signals2::signal<uint32_t(const MSG_HANDLE*, int32_t)> signal;
    for (int64_t i = 0; i < state.range(0); ++i)
        signal.connect(receive);
    for (auto _ : state)
        signal(nullptr, 1);
}
#endif

void syncFrame(benchmark::State& state)
{
    PLATFORM_openAll();
    // An open window shows that an earlier call has been here. The pump is then registered
    // already, and a second one would double its work in each frame.
    if (!PLATFORM_getWindow()) {
        PLATFORM_openWindow();
        MSG_addHandler(PLATFORM_pumpMessages, "SYSMSG_FRAMESYNC", MSG_MESSAGE_ONLY);
    }
    for (auto _ : state)
        SYS_frameSync();
}

const COMPARISON s_messages("call receivers,",
                            {
                                {"MSG_send", sendMessage}, {"function pointers", callFunctions},
#if __has_include(<boost/signals2.hpp>)
                                    {"Boost.Signals2", sendSignal},
#endif
                            },
                            {1, 10});
const COMPARISON s_frame("frame without events", {{"SYS_frameSync", syncFrame}});

}  // namespace
