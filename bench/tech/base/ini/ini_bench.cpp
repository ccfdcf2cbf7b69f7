// A data file of 1 MB, as large as they get, read line by line.
#include "base/ini/ini.h"
#include "base/startup/startup.h"
#include "bench/support/comparison.h"

#if __has_include(<ini.h>)
#include <ini.h>
#endif

namespace {

/// Keywords, numbers and notes, as level authors write them.
std::string makeText()
{
    std::string text;
    // The size is tested between sections, so the text ends with a whole section and runs a little
    // over 1,048,576 bytes.
    for (int section = 0; text.size() < 1 << 20; ++section) {
        text += "[entity" + std::to_string(section) + "]\n";
        for (int line = 0; line < 12; ++line)
            text += "position" + std::to_string(line) + " = 12.5, 0.25, " + std::to_string(section) + " ; metres\n";
    }
    return text;
}

// Takes something from each parsed line, so that the callbacks have work that depends on the data.
// It grows through all runs, and its value is not reported.
int s_lines;

void readWithClass(benchmark::State& state)
{
    PLATFORM_openAll();
    const std::string text = makeText();
    struct : INIFILE_READER {
        // Section headers go through the same test as other lines, so both kinds of callback cost
        // the same.
        void OnSection(INIFILE_LINE_DATA* line) override { OnLine(line); }
        void OnLine(INIFILE_LINE_DATA* line) override { s_lines += line->GetCount() == 3; }
    } counter;
    for (auto _ : state)
        INIFILE(std::string_view(text)).Process(counter);
}

void readWithOlder(benchmark::State& state)
{
    PLATFORM_openAll();
    const std::string text = makeText();
    const auto countLine = [](INIFILE_LINE* line) {
        // Each line made above has three values, as "12.5, 0.25, 7" in section 7.
        s_lines += line->data_count == 3;
        return 0;
    };
    for (auto _ : state)
        INIFILE_read(text.data(), static_cast<uint32_t>(text.size()), countLine, countLine);
}

#if __has_include(<ini.h>)
void readWithInih(benchmark::State& state)
{
    const std::string text = makeText();
    const auto countLine = [](void*, const char*, const char*, const char* value) {
        // inih hands over the value as one string and does not split it at the commas, so there is
        // no count to test here.
        s_lines += value[0] != 0;
        // For inih, 0 from the handler means an error, so a handled line must return something
        // else.
        return 1;
    };
    for (auto _ : state)
        ini_parse_string(text.c_str(), countLine, nullptr);
}
#endif

const COMPARISON s_reading("read an ini file of 1 MB", {
    {"INIFILE", readWithClass}, {"INIFILE_read", readWithOlder},
#if __has_include(<ini.h>)
        {"inih", readWithInih},
#endif
});

}  // namespace
