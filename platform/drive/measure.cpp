#include "platform/drive/measure.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <drive.h>
#include <fstream>
#include <thread>
#include <unistd.h>
#include <utility>
#include <vector>
#include <windows.h>

namespace {

constexpr uint32_t MINUTE = 3600;
constexpr float SLOW = 50;

struct MEASURE {
    bool isBlind = false;
    double last = 0;
    std::vector<float> times;  ///< Of the frames since the last line, in milliseconds.
    float slowest = 0;
    uint32_t frame = 0, slowestFrame = 0;
    double main = 0, threads = 0;  ///< What the main thread, and all together, had worked at the last line.
    double mainBefore = 0;         ///< And the main thread at the last frame.
};
MEASURE* s_measure;

/// In milliseconds. Unlike time, the work of threads hardly depends on what else the machine does.
double getWork(clockid_t clock)
{
    timespec time;
    clock_gettime(clock, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

/// Without drawing only the program's own thread works, so that its work tells how long the frame would take.
double getTime()
{
    return getWork(DRIVE_isBlind() ? CLOCK_THREAD_CPUTIME_ID : CLOCK_MONOTONIC);
}

/// In megabytes.
long getResidentMemory()
{
    long total = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return resident * sysconf(_SC_PAGESIZE) >> 20;
}

float getShare(std::vector<float>& times, float share)
{
    const auto place = times.begin() + static_cast<long>(static_cast<float>(times.size() - 1) * share);
    std::ranges::nth_element(times, place);
    return *place;
}

void print(MEASURE& measure)
{
    if (measure.times.empty())
        return;
    const double main = getWork(CLOCK_THREAD_CPUTIME_ID), threads = getWork(CLOCK_PROCESS_CPUTIME_ID),
                 frames = static_cast<double>(measure.times.size());
    const auto slow = std::ranges::count_if(measure.times, [](float time) { return time > SLOW; });
    char line[240];
    std::snprintf(line, sizeof line,
                  "MEASURE: minute %u, %ld MB, frames of %.1f ms, 99 of 100 below %.1f, %ld above 50, slowest %.0f in "
                  "frame %u; the main thread worked %.1f ms a frame, all threads %.1f\n",
                  measure.frame / MINUTE, getResidentMemory(), getShare(measure.times, 0.5f),
                  getShare(measure.times, 0.99f), slow, measure.slowest, measure.slowestFrame,
                  (main - measure.main) / frames, (threads - measure.threads) / frames);
    OutputDebugStringA(line);
    measure.times.clear();
    measure.slowest = 0;
    measure.main = main;
    measure.threads = threads;
}

}  // namespace

void DRIVE_startMeasuring()
{
    if (s_measure)
        return print(*s_measure);
    s_measure = new MEASURE{.isBlind = DRIVE_isBlind(), .last = getTime()};
    s_measure->main = s_measure->mainBefore = getWork(CLOCK_THREAD_CPUTIME_ID);
    s_measure->threads = getWork(CLOCK_PROCESS_CPUTIME_ID);
}

void DRIVE_rest(std::chrono::steady_clock::time_point end)
{
    const double start = getTime();
    std::this_thread::sleep_until(end);
    if (s_measure)
        s_measure->last += getTime() - start;
}

void DRIVE_measureFrame(uint32_t frame)
{
    if (!s_measure)
        return;
    s_measure->frame = frame;
    const double now = getTime();
    const auto time = static_cast<float>(now - std::exchange(s_measure->last, now));
    const double main = getWork(CLOCK_THREAD_CPUTIME_ID), worked = main - std::exchange(s_measure->mainBefore, main);
    if (std::exchange(s_measure->isBlind, DRIVE_isBlind()) != DRIVE_isBlind())
        return;  // another clock
    s_measure->times.push_back(time);
    if (time > SLOW) {
        // Where it worked for less, it waited: for other threads, or because the machine was busy.
        char line[96];
        std::snprintf(line, sizeof line, "SLOW: frame %u took %.0f ms, of which the main thread worked %.0f\n", frame,
                      time, worked);
        OutputDebugStringA(line);
    }
    if (time > s_measure->slowest) {
        s_measure->slowest = time;
        s_measure->slowestFrame = frame;
    }
    if (frame % MINUTE == 0)
        print(*s_measure);
}
