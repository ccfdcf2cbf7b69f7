#include "session/settings.h"

#include "base/startup/environment.h"
#include "developer/gameconsole.h"
#include "tests/support/platform_test.h"

using testing::HasSubstr;
using testing::Not;

namespace {

class SettingsTest : public PlatformTest
{
protected:
    void load(const char* name, std::string_view text) { m_settings.Load(writeFile(name, text)); }

    MAIN_SETTINGS m_settings;
};

TEST_F(SettingsTest, ReadsTheFileAndThenTheCommandLine)
{
    m_settings.Load("no such file.ini");
    EXPECT_THAT(log(), HasSubstr("LEVELINI::ProcessIni -> Warning .INI file not found no such file.ini\n"));
    EXPECT_EQ(m_settings.videoMode.width, 1024);
    load("empty.ini", "");

    load("settings.ini", "[other]\nwidth = 1\n[PC]\nWidth = 800\nheight = 600\nspeed 3\neditor off\n"
                         "[options]\nlevel places/a\nmusicvol 40\n[registration]\nterritory KOREA\nname \"Night watch\"\n");
    EXPECT_EQ(m_settings.videoMode.width, 800);
    EXPECT_EQ(m_settings.videoMode.height, 600);
    EXPECT_EQ(m_settings.editor, 0);
    EXPECT_STREQ(m_settings.level, "places/a");
    EXPECT_EQ(m_settings.musicVolume, 40);
    EXPECT_EQ(m_settings.GetTitle().territory, 2u);
    EXPECT_STREQ(m_settings.GetTitle().titleName, "Night watch");

    m_settings.ParseCommandLine("speed 5 level \"places/b c\" width 640 name x editor yes windowed");
    EXPECT_STREQ(m_settings.level, "places/b c");
    EXPECT_EQ(m_settings.videoMode.width, 640);
    EXPECT_EQ(m_settings.videoMode.height, 600);
    EXPECT_STREQ(m_settings.name, "Night watch") << "only the file sets it";
    EXPECT_EQ(m_settings.editor, 1);
    EXPECT_EQ(m_settings.windowed, 1) << "alone, it says yes";
}

TEST_F(SettingsTest, NamesWrongValues)
{
    const std::string longName(32, 'n');
    const struct { std::string section, line, report; } cases[] = {
        {"pc",      "width wide",               "width cannot be 'wide'"},
        {"pc",      "height 0",                 "height cannot be '0'"},
        {"pc",      "width 99999",              "width cannot be '99999'"},
        {"pc",      "depth 24",                 "depth cannot be '24'"},
        {"pc",      "width",                    "width cannot be ''"},
        {"pc",      "editor",                   "editor needs 1 value"},
        {"options", "audio loud",               "loud is none of the words"},
        {"options", "sfxvol loud",              "sfxvol cannot be 'loud'"},
        {"options", "musicvol 1000",            "musicvol cannot be '1000'"},
        {"options", "define",                   "define needs a name"},
        {"options", "define NIGHT dark",        "NIGHT cannot be 'dark'"},
        {"optoins", "audio no",                 "there is no such word here: 'optoins'"},
        {"env",     "set ONE",                  "SYS:WARNING: Incorrect format for environmental variable"},
        {"env",     "set " + longName + " x",   "ENV"},
    };
    for (const auto& [section, line, report] : cases) {
        clearLog();
        load("wrong.ini", "[" + section + "]\n" + line + "\n");
        EXPECT_THAT(log(), HasSubstr(report)) << line;
        EXPECT_THAT(log(), Not(HasSubstr("Setting"))) << line;
    }
    EXPECT_EQ(m_settings.videoMode.width, 1024);
    EXPECT_EQ(m_settings.videoMode.height, 768);
    EXPECT_EQ(m_settings.videoMode.bpp, 32u);
    EXPECT_EQ(m_settings.editor, 1);
    EXPECT_EQ(m_settings.audio, 0) << "so does any word but yes";
    EXPECT_EQ(m_settings.musicVolume, 100);
}

TEST_F(SettingsTest, SetsLabelsAndPathVariables)
{
    load("more.ini", "[env]\nset DATA other/folder\n[options]\ndefine FIRST\ndefine SECOND 5\ndefine SECOND 6\n");
    EXPECT_THAT(log(), HasSubstr("MAIN_SETTINGS::EnvCallback -> Setting DATA = other/folder\n"));
    EXPECT_THAT(log(), HasSubstr("GAMECONSOLE_define: Redefining SECOND\n"));
    EXPECT_STREQ(ENV_getVar("DATA"), "other/folder");
    m_settings.ParseCommandLine("windowed no define THIRD");
    EXPECT_EQ(GAMECONSOLE_isDefined("first"), 1);
    EXPECT_EQ(GAMECONSOLE_isDefined("SECOND"), 5);
    EXPECT_EQ(GAMECONSOLE_isDefined("THIRD"), 1);
}

}  // namespace
