#include "bench/support/comparison.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>
#include <windows.h>

namespace {

struct TIME {
    std::string contender;
    double nanoseconds;
};

struct RESULT {
    std::string title;
    std::vector<TIME> times;
};

constexpr std::string_view SEPARATOR = " by ";  // between title and contender in a benchmark's name

/// Keeps the fastest of a benchmark's repetitions: whatever slowed the others was not the code.
class RATIO_REPORTER : public benchmark::BenchmarkReporter
{
public:
    bool ReportContext(const Context&) override { return true; }

    void ReportRuns(const std::vector<Run>& runs) override
    {
        for (const Run& run : runs) {
            if (run.run_type == Run::RT_Iteration)
                keep(run);
        }
    }

    void Finalize() override
    {
        for (const auto& [title, times] : m_results) {
            const TIME& ours = times.front();
            std::printf("%s: %s %.1f ns", title.c_str(), ours.contender.c_str(), ours.nanoseconds);
            for (size_t i = 1; i < times.size(); ++i)
                std::printf(" = %.2f x %s (%.1f ns)", ours.nanoseconds / times[i].nanoseconds,
                            times[i].contender.c_str(), times[i].nanoseconds);
            std::printf("\n");
        }
    }

private:
    void keep(const Run& run)
    {
        const std::string& name = run.run_name.function_name;
        const size_t separator = name.find(SEPARATOR);
        std::string title = name.substr(0, separator), contender = name.substr(separator + SEPARATOR.size());
        if (run.run_name.args != "0")
            title += " " + run.run_name.args;

        auto result = std::ranges::find(m_results, title, &RESULT::title);
        if (result == m_results.end())
            result = m_results.insert(result, {title, {}});
        // What works in other threads measures its time itself.
        const double nanoseconds = run.run_name.time_type.empty() ? run.GetAdjustedCPUTime() : run.GetAdjustedRealTime();
        auto time = std::ranges::find(result->times, contender, &TIME::contender);
        if (time == result->times.end())
            time = result->times.insert(time, {contender, nanoseconds});
        time->nanoseconds = std::min(time->nanoseconds, nanoseconds);
    }

    std::vector<RESULT> m_results;
};

}  // namespace

COMPARISON::COMPARISON(const char* title, std::initializer_list<CONTENDER> contenders,
                       std::initializer_list<int64_t> sizes)
{
    for (const int64_t size : sizes) {
        for (const auto& [name, run] : contenders) {
            if (run)
                benchmark::RegisterBenchmark(std::string(title).append(SEPARATOR).append(name).c_str(), run)
                    ->Arg(size)
                    ->Repetitions(5)
                    ->MinTime(0.05);
        }
    }
}

int main(int argumentCount, char** arguments)
{
    std::string filter = argumentCount > 1 ? std::string("--benchmark_filter=") + arguments[1] : "";
    char* options[] = {arguments[0], filter.data(), nullptr};
    int optionCount = argumentCount > 1 ? 2 : 1;
    benchmark::Initialize(&optionCount, options);

    RATIO_REPORTER reporter;
    benchmark::RunSpecifiedBenchmarks(&reporter);
    ExitProcess(0);
}
