/*
 * Measures sections of a frame with microsecond timers and turns each timer's total into a
 * percentage of the frame, which is then drawn, written out or both. Timers sit in one linked list
 * in s_list, which Init joins and the destructor leaves. Start and Stop add to a timer's frame
 * totals between PROFILER_frameStart, which clears them, and PROFILER_frameEnd, which measures the
 * frame. PROFILER_frameEnd calls Update before Draw, because drawing uses the share that Update
 * computes from the frame's length.
 */
#include "base/debug/profiler.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/threads/threads.h"

namespace {
constexpr int32_t DRAW_BOTTOM = 440, LABEL_HEIGHT = 16;
constexpr uint32_t BACKGROUND_COLOUR = 0xFF000000, SHARE_COLOUR = 0xC0FFFFFF, PARENT_COLOUR = 0x800000FF,
                   CALL_COLOUR = 0x80007F00, LONG_TERM_COLOUR = 0x807F0000, MARK_COLOUR = 0xB40000C8;

struct PROFILER_LIST {
    PROFILER* first;
    int64_t frameStart, frameLength;
    int32_t drawCursor;  ///< Where the next automatically placed node goes.
    BFILE* summary;
};
constinit PROFILER_LIST s_list;

void writeText(BFILE* file, const char* text)
{
    FILE_write(file, text, static_cast<uint32_t>(std::strlen(text)));
}

// Walks with the address of the pointer that leads to the node, so the first node needs no case of
// its own. A node outside the list just gets its next pointer cleared.
void unlink(PROFILER* node)
{
    PROFILER** link = &s_list.first;
    while (*link && *link != node)
        link = &(*link)->next;
    if (*link)
        *link = node->next;
    node->next = nullptr;
}

int64_t average(int64_t time, uint32_t calls)
{
    return calls ? time / calls : 0;
}

/// The part of the bar that the time fills when the target fills it all.
int32_t lengthForTarget(const PROFILER& node, int64_t time)
{
    // The target is in milliseconds and the time in microseconds. With a width of 320 and a target
    // of 8, 4000 us gives 320 * 4000 / 8000 = 160 pixels. A target of 0 gives no bar instead of a
    // division by zero.
    return node.target > 0 ? static_cast<int32_t>(node.barWidth * time / (int64_t{node.target} * 1000)) : 0;
}

void appendToSummary(const PROFILER& node)
{
    char text[256];
    std::snprintf(text, sizeof text, "%d%%-%s,", node.share, node.name ? node.name : "UNKNOWN");
    writeText(s_list.summary, text);
}

// Returns the row where the bars begin: below the text, or y itself when there is nothing to
// print.
int32_t drawLabel(const PROFILER& node, int32_t x, int32_t y)
{
    if (node.flags & PROFILER_COUNTS)
        RENDSYS_printf(x, y, "%s: count=%d (total=%d)", node.name ? node.name : "PROFILE", node.frameCalls,
                       node.totalCalls);
    else if (node.name && *node.name)
        RENDSYS_printf(x, y, "%s", node.name);
    else
        return y;
    return y + LABEL_HEIGHT;
}

int32_t drawTimeBar(const PROFILER& node, int32_t x, int32_t y)
{
    RENDSYS_drawRect(x, y, node.barWidth, node.barHeight, BACKGROUND_COLOUR);
    // A share of 25 fills 80 of 320 pixels.
    RENDSYS_drawRect(x, y, node.barWidth * node.share / 100, node.barHeight, SHARE_COLOUR);
    if (const PROFILER* parent = node.parent) {
        const int64_t later = parent->startTime - node.startTime;
        RENDSYS_drawRect(x + static_cast<int32_t>(node.barWidth * later / s_list.frameLength), y,
                         node.barWidth * parent->share / 100, node.barHeight, PARENT_COLOUR);
    }
    return y + node.barHeight + 1;
}
}  // namespace

PROFILER::~PROFILER()
{
    // The list holds plain pointers, so a node must leave it before its memory goes.
    unlink(this);
    if (file)
        FILE_close(file);
}

void PROFILER::Init(int32_t newX, int32_t newY, int32_t newBarWidth, int32_t newBarHeight, float targetSeconds)
{
    // Leaving the list first lets Init be called again: appending a node that is still linked
    // could close the list into a ring.
    unlink(this);
    x = newX;
    y = newY;
    barWidth = newBarWidth;
    barHeight = newBarHeight;
    SetTarget(targetSeconds);
    // This replaces flags set earlier, so other bars have to be chosen after Init. Name, parent
    // and file are kept.
    flags = PROFILER_ENABLED | PROFILER_DRAW | PROFILER_LONG_TERM_BAR;
    m_exec_count = 0;
    totalTime = peakTime = startTime = 0;
    totalCalls = mostCalls = 0;
    peakShare = share = 0;
    ClearFrame();

    PROFILER** end = &s_list.first;
    while (*end)
        end = &(*end)->next;
    *end = this;
}

void PROFILER::SetTarget(float seconds)
{
    // Fractions of a millisecond are dropped: 0.0166 seconds becomes 16.
    target = static_cast<int32_t>(seconds * 1000);
}

int32_t PROFILER::Start()
{
    if (!(flags & PROFILER_ENABLED))
        return 1;
    // Nested calls leave the start time of the outermost one alone. The result is its low 32 bits,
    // or 1 when the timer is disabled.
    if (m_exec_count++ == 0)
        startTime = TIMER_getMicroseconds();
    return static_cast<int32_t>(startTime);
}

// After Start, Start, Stop, Stop, the first Stop returns 0 and the second adds the whole span as
// one call.
int64_t PROFILER::Stop()
{
    if (!(flags & PROFILER_ENABLED))
        return 0;
    --m_exec_count;
    if (!DEBUG_require(m_exec_count >= 0, "m_exec_count>=0", "PROFILER > Profiler 'Stop()' is unbalanced\n") ||
        m_exec_count > 0)
        return 0;
    const int64_t elapsed = TIMER_getMicroseconds() - startTime;
    frameTime += elapsed;
    ++frameCalls;
    totalTime += elapsed;
    ++totalCalls;
    return elapsed;
}

void PROFILER::ClearFrame()
{
    frameTime = 0;
    frameCalls = 0;
}

void PROFILER::Update()
{
    // 4000 us of a 16000 us frame give 25. A frame length of 0 leaves the previous share.
    if (s_list.frameLength)
        share = static_cast<int32_t>(frameTime * 100 / s_list.frameLength);
    mostCalls = std::max(mostCalls, frameCalls);
    if (frameTime > peakTime) {
        peakTime = frameTime;
        // The share in the frame with the longest time, which need not be the highest share seen.
        peakShare = share;
    }
    if (frameCalls == 0 || !(file || (flags & PROFILER_LOG)))
        return;

    char text[256];
    std::snprintf(text, sizeof text, "%f,%f,%d,%d,%f,%d,%d\n", TIMER_toSeconds(average(frameTime, frameCalls)),
                  TIMER_toSeconds(frameTime), frameCalls, share, TIMER_toSeconds(peakTime), mostCalls, peakShare);
    if (file)
        writeText(file, text);
    if (flags & PROFILER_LOG)
        DEBUG_printf("%s", text);
}

void PROFILER::Draw()
{
    const bool automatic = x == -1 && y == -1;
    const int32_t left = automatic ? 0 : x;
    const int32_t top = automatic ? s_list.drawCursor : y;
    const int32_t firstBar = drawLabel(*this, left, top);
    int32_t row = firstBar;
    if ((flags & PROFILER_TIME_BAR) && s_list.frameLength)
        row = drawTimeBar(*this, left, row);

    const struct { uint32_t flag; int64_t time; uint32_t colour; } targetBars[] = {
        {PROFILER_TARGET_BAR,    frameTime,                      CALL_COLOUR},
        {PROFILER_AVERAGE_BAR,   average(frameTime, frameCalls), CALL_COLOUR},
        {PROFILER_LONG_TERM_BAR, average(totalTime, totalCalls), LONG_TERM_COLOUR},
    };
    for (const auto& bar : targetBars) {
        if (!(flags & bar.flag))
            continue;
        // The bar isn't clipped: 12 ms against a target of 8 draws 480 pixels for a width of 320,
        // past the last mark.
        RENDSYS_drawRect(left, row, lengthForTarget(*this, bar.time), barHeight, bar.colour);
        row += barHeight + 1;
    }
    // Five marks, at 0, 80, 160, 240 and 320 for a width of 320, span the rows drawn above.
    for (int32_t quarter = 0; quarter <= 4; ++quarter)
        RENDSYS_drawRect(left + barWidth * quarter / 4, firstBar - 1, 1, row - firstBar, MARK_COLOUR);
    // Moves the cursor up by the height used and one pixel more. An unlabelled node with one bar
    // of height 3 takes it from 440 to 435.
    if (automatic)
        s_list.drawCursor -= row - top + 1;
}

void PROFILER_frameStart()
{
    for (PROFILER* node = s_list.first; node; node = node->next) {
        if (node->flags & PROFILER_ENABLED)
            node->ClearFrame();
    }
    s_list.frameStart = TIMER_getMicroseconds();
}

void PROFILER_frameEnd()
{
    // Comes before the loop, since Update and Draw divide by this length.
    s_list.frameLength = TIMER_getMicroseconds() - s_list.frameStart;
    s_list.drawCursor = DRAW_BOTTOM;
    for (PROFILER* node = s_list.first; node; node = node->next) {
        if (!(node->flags & PROFILER_ENABLED))
            continue;
        node->Update();
        if (node->flags & PROFILER_DRAW)
            node->Draw();
        if (s_list.summary)
            appendToSummary(*node);
    }
    if (s_list.summary)
        writeText(s_list.summary, "\n");
}

void PROFILER_setSummaryFile(BFILE* file)
{
    s_list.summary = file;
}

void PROFILER_closeAll()
{
    // Takes the first node until none is left. Clearing its file keeps the destructor from closing
    // it a second time.
    while (PROFILER* node = s_list.first) {
        unlink(node);
        if (node->file)
            FILE_close(node->file);
        node->file = nullptr;
    }
    // Also forgets the summary file without closing it, as it belongs to the caller.
    s_list = {};
}
