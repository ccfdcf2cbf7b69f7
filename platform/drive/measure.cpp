#include "platform/drive/measure.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <drive.h>
#include <fstream>
#include <unistd.h>
#include <utility>
#include <vector>
#include <windows.h>

namespace {

constexpr uint32_t MINUTE = 3600;
constexpr float SLOW = 50;

/// In milliseconds. Without drawing only the program's own thread works, and what others do on the machine does not count.
double getTime()
{
    timespec time;
    clock_gettime(DRIVE_isBlind() ? CLOCK_THREAD_CPUTIME_ID : CLOCK_MONOTONIC, &time);
    return static_cast<double>(time.tv_sec) * 1000 + static_cast<double>(time.tv_nsec) / 1'000'000;
}

struct MEASURE {
    bool isBlind = DRIVE_isBlind();
    double last = getTime();
    std::vector<float> times;  ///< Of the frames since the last line, in milliseconds.
    float slowest = 0;
    uint32_t slowestFrame = 0;
};
MEASURE* s_measure;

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

void print(MEASURE& measure, uint32_t frame)
{
    const auto slow = std::ranges::count_if(measure.times, [](float time) { return time > SLOW; });
    char line[160];
    std::snprintf(line, sizeof line,
                  "MEASURE: minute %u, %ld MB, frames of %.1f ms, 99 of 100 below %.1f, %ld above 50, slowest %.0f in "
                  "frame %u\n",
                  frame / MINUTE, getResidentMemory(), getShare(measure.times, 0.5f), getShare(measure.times, 0.99f),
                  slow, measure.slowest, measure.slowestFrame);
    OutputDebugStringA(line);
    measure.times.clear();
    measure.slowest = 0;
}

}  // namespace

void DRIVE_startMeasuring()
{
    if (!s_measure)
        s_measure = new MEASURE;
}

void DRIVE_measureFrame(uint32_t frame)
{
    if (!s_measure)
        return;
    const double now = getTime();
    const auto time = static_cast<float>(now - std::exchange(s_measure->last, now));
    if (std::exchange(s_measure->isBlind, DRIVE_isBlind()) != DRIVE_isBlind())
        return;  // another clock
    s_measure->times.push_back(time);
    if (time > SLOW) {
        char line[64];
        std::snprintf(line, sizeof line, "SLOW: frame %u took %.0f ms\n", frame, time);
        OutputDebugStringA(line);
    }
    if (time > s_measure->slowest) {
        s_measure->slowest = time;
        s_measure->slowestFrame = frame;
    }
    if (frame % MINUTE == 0)
        print(*s_measure, frame);
}
