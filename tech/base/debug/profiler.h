/// Times named sections of each frame and draws their share as bars.
/// Each frame: PROFILER_frameStart, then Start and Stop around the sections, then PROFILER_frameEnd.
#pragma once
#include <cstdint>

constexpr uint32_t PROFILER_ENABLED = 1, PROFILER_DRAW = 2, PROFILER_TIME_BAR = 4, PROFILER_COUNTS = 8,
                   PROFILER_TARGET_BAR = 0x10, PROFILER_AVERAGE_BAR = 0x20, PROFILER_LONG_TERM_BAR = 0x40,
                   PROFILER_LOG = 0x80;

class PROFILER
{
public:
    constexpr PROFILER() = default;
    ~PROFILER();
    PROFILER(const PROFILER&) = delete;
    PROFILER& operator=(const PROFILER&) = delete;

    /// Joins the frame's list.
    void Init(int32_t x, int32_t y, int32_t barWidth, int32_t barHeight, float targetSeconds);
    void SetTarget(float seconds);
    int32_t Start();
    int64_t Stop();  ///< Only the outermost of nested pairs counts. Returns the time.
    void ClearFrame();
    void Update();
    void Draw();

    PROFILER* next = nullptr;
    PROFILER* parent = nullptr;
    struct BFILE* file = nullptr;  ///< Receives a line of values a frame.
    int32_t m_exec_count = 0;
    int64_t totalTime = 0;
    uint32_t totalCalls = 0;
    int64_t peakTime = 0;
    int32_t peakShare = 0;
    int64_t frameTime = 0;
    uint32_t frameCalls = 0;
    int32_t share = 0;  ///< Of the last frame, in percent.
    int64_t startTime = 0;
    uint32_t flags = PROFILER_ENABLED | PROFILER_TIME_BAR | PROFILER_TARGET_BAR | PROFILER_LONG_TERM_BAR;
    const char* name = nullptr;
    int32_t x = -1, y = -1;  ///< Both -1: stacked upwards from the bottom of the screen.
    int32_t barWidth = 320, barHeight = 3;
    int32_t target = 8;  ///< Milliseconds.
    uint32_t mostCalls = 0;
};

void PROFILER_frameStart();
void PROFILER_frameEnd();
void PROFILER_setSummaryFile(struct BFILE* file);  ///< Receives a line of all shares a frame. Stays the caller's.
void PROFILER_closeAll();  ///< For the platform's close: later destructors have nothing left to do.
