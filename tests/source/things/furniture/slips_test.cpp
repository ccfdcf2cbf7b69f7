// A level whose texts misspell what they name: it opens, and the log tells each line.

#include "tests/support/whole_game_test.h"
#include "tools/builder/level.h"

namespace {

using SlipsTest = WholeGameTest;

TEST_F(SlipsTest, AreToldAndLeftOut)
{
    std::vector<BUILD_FILE> files;
    ASSERT_TRUE(BUILD_level(writeFile("rooms.level", "textures $(VQ)\ncell room 0 0 0 9 9 3\nbottom white\n"), files));
    for (const BUILD_FILE& file : files)
        writeFile("slips/" + file.name, file.data);
    std::string setup = "[furniture bxo]\ntransform = rz 5\n[furniture box]\ntransfrom = rz 5\n";
    for (int i = 0; i < 11; ++i)
        setup += "[projector beam" + std::to_string(i) + "]\nenabel = 1\nsync = bxo\n";
    setup += "[skybox]\nmodel = no/sky\n[bloom]\nfadespeed = -1\n";
    writeFile("slips/furniture.ini", "[feather]\nweight = 0\nframe = 0\nframe = 60\nframe = 30\n");
    writeFile("slips/chars.ini", "[odd]\nbindpose = persn\n");
    writeFile("slips/audio.ini", "[default]\nreverb = hall\n[room room]\nreverb = hall\n[default]\nreverp = hall\n"
                                 "[cell romo]\n");
    writeFile("slips/entities.ini", "[sound wind]\nbank = STREAMS\nsound_name = FIRE\ncell1 = romo\n"
                                    "[furniture far]\nrefname = crate\npos = 99 0 0\n"
                                    "[furniture box]\nrefname = crate\npos = 1 1 0\n"
                                    "[furniture tub]\nrefname = tbu\npos = 2 2 0\n"
                                    "[trigger hall]\npos = 3 3 1\nprimitive = box\nsize = 2 -2 1\n"
                                    "[warbubble war]\npos = 3 3 1\n");
    const std::string ini = writeFile("slips/setup.ini", "[folders]\n" + setup);

    expectAssert("unknown section 'room'");
    expectAssert("'default' section must be first");
    expectAssert("WarBubble war has no effect");
    ASSERT_TRUE(OpenLevel(ini.substr(0, ini.rfind('/')).c_str(), 1));
    for (const char* told :
         {"setup.ini (2): there is no such furniture", "setup.ini (5): there is no such word here",
          "setup.ini (6): no room has a light of that name", "setup.ini (7): there is no such word here",
          "setup.ini (8): no furniture of that name moves", "setup.ini (36): this projector is left out",
          "setup.ini (40):\nSKYBOX: There is no model 'no/sky'", "chars.ini: there is no bindpose 'persn'",
          "audio.ini (6): there is no such word here", "audio.ini (7): there is no such cell",
          "entities.ini (4): there is no such cell", "entities.ini (5):\nENTITIES: 'far' stands outside of all rooms",
          "entities.ini (11):\nFURNITURE > Could not load furniture model tbu",
          "entities.ini (14):\nTrigger hall has a size below 0", "entities.ini (18):\nWarBubble war has no effect",
          "setup.ini (42): a time below 0 counts as 0", "furniture.ini (2): what weighs nothing cannot be moved",
          "furniture.ini (5): it needs less damage than the frame above"})
        EXPECT_THAT(log(), testing::HasSubstr(told));
}

}  // namespace
