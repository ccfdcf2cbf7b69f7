#include <algorithm>
#include <cstring>

#include "base/memory/pools.h"
#include "console/console.h"
#include "developer/dbg.h"
#include "developer/gameconsole.h"
#include "render/debugdraw/text.h"
#include "session/state.h"

namespace {

constexpr float MEGABYTE = 1 << 20;

/// debug text [RED [GREEN [BLUE [ALPHA]]]], each from 0 to 255.
void setTextColour(const INIFILE_LINE_DATA* line)
{
    float colour[4] = {1, 1, 1, 1};
    for (uint32_t i = 0; i < std::min(line->GetCount(), 4u); ++i)
        colour[i] = static_cast<float>(std::clamp(line->GetInt(i), 0, 255)) / 255;
    if (line->GetCount() == 1 || line->GetCount() == 2)
        line->Report("a colour has three values, and those that are missing count as 255");
    VQ_TEXT_setColour(colour[0], colour[1], colour[2], colour[3]);
}

void debugCommand(INIFILE_LINE_DATA* line)
{
    const HASHNAME word(line->GetKeyword());
    if (std::strcmp(line->GetKeyword(), "?") == 0) {
        CONSOLE_printf("  debug memtrack <filename>\n");
        CONSOLE_printf("  debug memdump <filename>\n");
        CONSOLE_printf("  debug text <r>,<g>,<b>,<a>\n");
        CONSOLE_printf("Usage:\n");
    } else if (word == "text"_name) {
        setTextColour(line);
    } else if (word == "memdump"_name && line->HasValues(1)) {
        MEM_dumpCsv(line->GetString(0), nullptr, true);
    } else if (word != "memdump"_name && word != "memtrack"_name && !line->IsEmpty()) {
        line->ReportUnknown();
    }
}

void drawMetrics(int32_t framesPerSecond)
{
    MEM_INFO memory{};
    MEM_POOL_INFO renderPool{};
    MEM_avail(&memory);
    MEM_availPool("VQ POOL", &renderPool);
    RENDSYS_printf(8, 4, "FPS=%2d", framesPerSecond);
    RENDSYS_printf(68, 4, "MemUsed=%.2fMb VqUsed=%.2fMb", memory.used / MEGABYTE, renderPool.used / MEGABYTE);
}

}  // namespace

void DBG_openOverlay()
{
    GAMECONSOLE_addCommand("debug", debugCommand);
}

void DBG_drawOverlay()
{
    // Frames of no length have an endless rate.
    const auto framesPerSecond = static_cast<int32_t>(std::min(MAIN_getAverageFrameRate(), 9999.0f));
    if (GAMECONSOLE_isDefinedHash("MAIN_METRICS"_name))
        drawMetrics(framesPerSecond);
    if (GAMECONSOLE_isDefinedHash("SHOW_FPS"_name))
        DBG_printAt(0, 0, "FPS=%2d", framesPerSecond);
}
