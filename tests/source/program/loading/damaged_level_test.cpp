// Whole levels, in this process: built from a text, opened, streamed and closed.
#include <filesystem>
#include <fstream>
#include <optional>

#include "base/messages/messages.h"
#include "developer/gameconsole.h"
#include "furniture/furniture.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "loading/loading.h"
#include "render/device/device.h"
#include "sections/async.h"
#include "sections/section.h"
#include "tests/support/read_file.h"
#include "tests/support/sample_model.h"
#include "tests/support/whole_game_test.h"
#include "tools/builder/level.h"
#include "world/cells.h"
#include "world/portal.h"

namespace fs = std::filesystem;

namespace {

constexpr int ROOMS = 5;

/// In a row, with a doorway between each and the next.
std::string describeRooms()
{
    std::string text = "textures $(VQ)\nambient 1 1 1\n";
    for (int i = 0; i < ROOMS; ++i) {
        const auto number = [](int value) { return std::to_string(value) + " "; };
        text += "cell room" + number(i) + number(4 * i) + "0 0 " + number(4 * i + 4) + "4 3\n";
        text += "walls white\nbottom white\n";
        if (i > 0)
            text += "door door" + number(i) + "room" + number(i - 1) + "room" + number(i) + "2 1.5 2\n";
    }
    return text;
}

/// A section for each room.
std::string describeSections()
{
    std::string text;
    for (int i = 0; i < ROOMS; ++i) {
        const std::string room = "room" + std::to_string(i);
        text += "[section " + std::to_string(i + 1) + "]\ncell " + room + "\nload " + room + "\n";
    }
    return text;
}

class OpenLevelTest : public WholeGameTest
{
protected:
    OpenLevelTest()
    {
        std::vector<BUILD_FILE> files;
        EXPECT_TRUE(BUILD_level(writeFile("rooms.level", describeRooms()), files));
        for (const BUILD_FILE& file : files)
            m_files.push_back(writeFile("rooms/" + file.name, file.data));
        const std::string ini = writeFile("rooms/setup.ini", describeSections());
        m_folder = ini.substr(0, ini.rfind('/'));
    }

    bool Open(int32_t section) { return OpenLevel(m_folder.c_str(), section); }
    /// A letter for each room: present, or gone.
    static std::string Describe()
    {
        std::string text;
        for (const CELL& cell : CELL::GetAll())
            text += cell.flags & CELL_PRESENT && cell.scene ? 'P' : cell.scene ? '?' : '.';
        return text;
    }

    std::string m_folder;
    std::vector<std::string> m_files;
};

TEST_F(OpenLevelTest, SectionsEndAsAFreshStartWhateverCameBefore)
{
    writeFile("rooms/furniture.ini", "[barrel]\npath = places/global/furn\n");
    writeFile("rooms/entities.ini", "[furniture tub]\nrefname = barrel\npos = 2 2 0\n");
    ASSERT_TRUE(Open(2));
    EXPECT_EQ(Describe(), ".P...");
    // Changes come while cells are still on their way in and out.
    const auto changeSections = [](int32_t times) {
        for (int32_t step = 0; step < times; ++step) {
            CELL_SECTION::ChangeSection(1 + step * 7 % ROOMS, true, true);
            for (int32_t frame = 0; frame < step % 6; ++frame)
                LEVEL::Update(0.01f);
        }
        CELL_SECTION::ChangeSection(3, true, true);
        CELL_SECTION::Settle();
    };
    changeSections(30);  // now everybody has what he needs
    const uint32_t memory = CELL_getUsedMemory();
    changeSections(200);
    EXPECT_EQ(Describe(), "..PP.");
    EXPECT_EQ(CELL_getUsedMemory(), memory);
    CELL_SECTION::ChangeSection(99, true, true);
    CELL_SECTION::Settle();
    EXPECT_EQ(Describe(), "..PP.") << "there is no such section";
    CELL_SECTION::ChangeSection(0, true, true);
    CELL_SECTION::Settle();
    EXPECT_EQ(Describe(), ".....");
    EXPECT_TRUE(FURNITURE::Find("tub")) << "it has to be there when one comes back";
    CELL_SECTION::ChangeSection(2, true, true);
    for (int frame = 0; frame < 100 && ASync::IsIdle(); ++frame)
        CELL_SECTION::Update();
    LEVEL::Close();  // while the loader is at work
    GAMECONSOLE_execute("section set 1");
}

TEST_F(OpenLevelTest, ASectionThatIsGoneBeginsAtTheFirst)
{
    ASSERT_TRUE(Open(99));
    EXPECT_EQ(Describe(), "P....");
}

TEST_F(OpenLevelTest, TheConsoleWaitsWhileALevelLoads)
{
    static std::optional<VQ_DEVICE_SCOPE> s_device;  // The loading cannot end before the line was typed.
    static bool s_wasDefined;
    static int32_t s_lines;
    const auto typeLine = [](const MSG_HANDLE*) -> uint32_t {
        if (!s_lines && !LEVEL::IsLoading())
            return 0;
        GAMECONSOLE_execute(("define TYPED " + std::to_string(++s_lines)).c_str());
        if (s_device)
            s_wasDefined = GAMECONSOLE_isDefined("TYPED");
        s_device.reset();
        return 0;
    };
    s_device.emplace();
    MSG_addHandler(+typeLine, "SYSMSG_FRAMESYNC");
    ASSERT_TRUE(Open(1));
    MSG_removeHandlerFn(+typeLine, "SYSMSG_FRAMESYNC");
    EXPECT_FALSE(s_device || s_wasDefined);
    EXPECT_EQ(GAMECONSOLE_isDefined("TYPED"), s_lines) << "the last line comes last";
}

TEST_F(OpenLevelTest, ItsIniFileSetsPortals)
{
    writeFile("rooms/setup.ini", describeSections() + "[folders]\nfurn cells\n[portal DOOR1]\ndoordir out\nopen 270\n"
                                                      "[portal cellar]\nopen 9\n");
    ASSERT_TRUE(Open(1));
    PORTAL* const portal = PORTAL::FindByName("door1");
    EXPECT_EQ(portal->GetSettings(), "[portal door1]\ndoordir = out\n");

    writeFile("rooms/cells/leaf.vqd", BUILD_modelFile(makeSampleModel()));
    FURNITURE* const door = FURNITURE::CreateInstance(nullptr, {"leaf", "leaf"});
    ASSERT_TRUE(door);
    door->MakeDoor(portal);
    portal->doors[portal->doorCount++] = door;
    LEVEL::GetIni()->ReadSections();
    EXPECT_EQ(door->GetDoorAngle(), -90);
}

void write(const std::string& name, const std::string& content)
{
    std::ofstream(name, std::ios::binary) << content;
}

TEST_F(OpenLevelTest, FilesThatWereCutAreNamed)
{
    for (const char* name : {"room0.vqd", "room0.smd", "room0.wcd", "CELLPORT.BIN"}) {
        expectAssertsBehind(name);
        const std::string path = m_folder + "/cells/" + (*name == 'C' ? "cellport.bin" : name), whole = readFile(path);
        ASSERT_FALSE(whole.empty()) << path;
        for (const size_t size : {size_t{0}, size_t{5}, whole.size() / 2, whole.size() - 1}) {
            write(path, whole.substr(0, size));
            clearLog();
            Open(1);
            EXPECT_NE(log().find(name), std::string::npos) << name << " of " << size << " bytes";
            LEVEL::Close();
        }
        write(path, whole);
    }
}

/// All but CELLPORT.BIN: a changed name in it ends the program, which then tells what it looked for.
TEST_F(OpenLevelTest, ChangedFilesAreSafe)
{
    expectAssertsBehind("\\cells\\");
    std::erase_if(m_files, [](const std::string& name) { return name.ends_with(".bin"); });
    std::vector<std::string> originals;
    for (const std::string& name : m_files)
        originals.push_back(readFile(name));
    for (size_t round = 0; round < 20; ++round) {
        for (size_t i = 0; i < m_files.size(); ++i) {
            // The heads of files hold what readers rely on most.
            std::string changed = originals[i];
            const size_t place = round * (round < 10 ? 4 : changed.size() / 20) / 4 * 4;
            if (place + 4 <= changed.size())
                changed.replace(place, 4, round % 2 ? "\xFF\xFF\xFF\x7F" : "\x01\x00\x00\x80", 4);
            write(m_files[i], changed);
        }
        clearLog();
        Open(1);
        for (int32_t section = 2; section <= ROOMS; ++section) {
            CELL_SECTION::ChangeSection(section, true, true);
            CELL_SECTION::Settle();
            LEVEL::Update(0.01f);
        }
        LEVEL::Close();
    }
}

}  // namespace
