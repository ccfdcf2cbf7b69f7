// Loading a level logs thousands of lines. Each is in the file and on the standard error when the call returns.
#include "base/debug/debug.h"

#include <filesystem>

#include "base/startup/startup.h"
#include "bench/support/comparison.h"

#if __has_include(<spdlog/spdlog.h>)
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>
#endif

namespace {

void logLines(benchmark::State& state)
{
    // The benchmark library may call this function several times to settle on a number of
    // iterations, so the file is set up and removed within each call.
    PLATFORM_openAll();
    DEBUG_setFile("bench.log");
    for (auto _ : state)
        DEBUG_printf("CELL > '%s' has loaded %d objects in %f seconds\n", "hall", 120, 0.25);
    DEBUG_setFile(nullptr);
    std::filesystem::remove("bench.log");
}

#if __has_include(<spdlog/spdlog.h>)
void logWithSpdlog(benchmark::State& state)
{
    // The second argument empties an older file of that name.
    const auto file = std::make_shared<spdlog::sinks::basic_file_sink_mt>("bench.log", true);
    spdlog::logger log("bench", {file, std::make_shared<spdlog::sinks::stderr_sink_mt>()});
    // Writes the bare message, without the time, name and level that spdlog puts before it by
    // default.
    log.set_pattern("%v");
    // Flushes after each line of this level or above. Otherwise lines would wait in a buffer, and
    // the call would return before they are in the file.
    log.flush_on(spdlog::level::info);
    for (auto _ : state)
        log.info("CELL > '{}' has loaded {} objects in {} seconds", "hall", 120, 0.25);
    std::filesystem::remove("bench.log");
}
#endif

const COMPARISON s_logging("write a line to the log", {
    {"DEBUG_printf", logLines},
#if __has_include(<spdlog/spdlog.h>)
    {"spdlog", logWithSpdlog},
#endif
});

}  // namespace
