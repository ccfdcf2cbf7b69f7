#include "tests/support/platform_test.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "base/debug/debug.h"
#include "base/messages/messages.h"
#include "base/startup/startup.h"

namespace {

/// Text of fixed size: lines and assertions come from any thread, also from inside the memory manager.
template<size_t SIZE>
struct Text {
    char characters[SIZE];
    size_t length;

    std::string_view view() const { return {characters, length}; }
    void append(std::string_view text)
    {
        const size_t count = std::min(text.size(), SIZE - length);
        std::memcpy(characters + length, text.data(), count);
        length += count;
    }
};

struct ExpectedAssert {
    Text<256> text;
    int left;
};

std::recursive_mutex s_lock;
Text<1 << 20> s_log;
Text<1 << 12> s_unexpected;
ExpectedAssert s_expected[32];
int s_expectedCount;
Text<256> s_logged;  ///< Without a text, nothing is expected behind it.

void keepLine(const char* text)
{
    const std::scoped_lock lock(s_lock);
    s_log.append(text);
}

bool isExpected(const DEBUG_ASSERT_INFO& info)
{
    if (s_logged.length > 0 && s_log.view().find(s_logged.view()) != std::string_view::npos)
        return true;
    for (int i = 0; i < s_expectedCount; ++i) {
        ExpectedAssert& expected = s_expected[i];
        const auto names = [&](std::string_view text) { return text.find(expected.text.view()) != text.npos; };
        if (expected.left != 0 && (names(info.message) || names(info.expression))) {
            expected.left -= expected.left > 0;
            return true;
        }
    }
    return false;
}

uint32_t onAssert(const MSG_HANDLE*, DEBUG_ASSERT_INFO* info)
{
    const std::scoped_lock lock(s_lock);
    info->ignore = 1;
    if (!isExpected(*info)) {
        char line[1024];
        std::snprintf(line, sizeof line, "%s:%d: %s (%s)\n", info->file, info->line, info->message, info->expression);
        s_unexpected.append(line);
    }
    return 0;
}

void openPlatform()
{
    PLATFORM_openAll();
    MSG_addHandler(onAssert, "SYSMSG_ASSERT");
}

}  // namespace

PlatformTest::PlatformTest()
{
    static std::once_flag s_opened;
    std::call_once(s_opened, openPlatform);
    watchLog();
    clearLog();
}

void PlatformTest::watchLog()
{
    DEBUG_setLogHook(keepLine);
}

PlatformTest::~PlatformTest()
{
    const std::scoped_lock lock(s_lock);
    if (s_unexpected.length > 0)
        ADD_FAILURE() << "unexpected assertions:\n" << s_unexpected.view();
    for (int i = 0; i < s_expectedCount; ++i)
        EXPECT_LE(s_expected[i].left, 0) << "assertions that never came: " << s_expected[i].text.view();
    s_unexpected.length = s_logged.length = 0;
    s_expectedCount = 0;
}

void PlatformTest::expectAssert(std::string_view text, int times)
{
    const std::scoped_lock lock(s_lock);
    ASSERT_LT(s_expectedCount, std::ssize(s_expected));
    ExpectedAssert& expected = s_expected[s_expectedCount++];
    expected = {.text = {}, .left = times};
    expected.text.append(text);
}

void PlatformTest::expectAssertsBehind(std::string_view logged)
{
    const std::scoped_lock lock(s_lock);
    s_logged.length = 0;
    s_logged.append(logged);
}

std::string PlatformTest::log() const
{
    const std::scoped_lock lock(s_lock);
    return std::string(s_log.view());
}

void PlatformTest::clearLog()
{
    const std::scoped_lock lock(s_lock);
    s_log.length = 0;
}

const char* PlatformTest::writeFile(std::string_view name, std::string_view content)
{
    const char* const part = std::getenv("GTEST_SHARD_INDEX");  // of a program whose tests run side by side
    std::string& path = m_files.emplace_back("scratch/");
    path.append(program_invocation_short_name).append(part ? part : "").append("/").append(name);

    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    std::ofstream(path, std::ios::binary) << content;
    return path.c_str();
}
