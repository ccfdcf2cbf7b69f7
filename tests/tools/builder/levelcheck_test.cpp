// What the builder says of the texts of a level: of people and their ways, things, cut scenes and scripts.
#include <filesystem>
#include <fstream>

#include "tests/support/platform_test.h"
#include "tools/builder/level.h"

namespace fs = std::filesystem;

namespace {

// Writes a small but complete level to disk, changes one word of it, and returns what BUILD_level
// prints about the result. A case therefore needs just the word, its replacement and a piece of
// the expected message. The unchanged level has to build in silence, for otherwise a message could
// not be put down to the change.
class LevelCheckTest : public PlatformTest
{
protected:
    // The body runs before m_folder is destroyed, so the path still holds here. It runs after a
    // failed test as well, and remove_all does not mind a folder that was never made.
    ~LevelCheckTest() override { fs::remove_all(m_folder); }

    /// What is said about a level that is fine but for one word. Low and high walls stand before two covers.
    std::string Build(const std::string& word, const std::string& other, bool isPossible)
    {
        // The texts fit each other by number. Node west kneels at 1.4 5.2 before the low wall,
        // which spans x 1 to 3 from y 6 and is 1.1 high. Node east stands at 7.4 5.2 before the
        // high one, x 7 to 9 and 2 high. Both have 0.8 m to the wall and 0.4 m to its end.
        // Messages name lines of these texts, so a line put in here moves the numbers in the
        // tables below. C_Watch.ini, Leaf and SHELLS differ in case from what they name, and must
        // be found all the same.
        const struct { const char* name; std::string text; } files[] = {
            {"global/inis/armoury.ini", "[gun pistol]\ntype = pistol\n[gun M60]\ntype = m60\n[missile grenade]\n[AmmoBox shells]\n"},
            {"chars/anim_db.animations", "class global\n0 STAND stand LOOP\n1-2 LOOK look\n"},
            {"ai/common/c_watch.ini", "[init]\nhealth 100\n"},
            {"places/global/furn/leaf.model", ""},
            {"places/a/audio.ini", "[default]\n[cell yard]\n"},
            {"ai/default/d_watch.ini", "[state_patrol]\nstate event_see_enemy state_attack yard lock\n"
                                       "state event_hear_noise state_anim LOOK_1 look_2 ; twice\n"
                                       "[state_anim]\nstate event_force state_patrol round run navigate yard\n"},
            {"places/global/chars.ini", "[guard]\nscale = 1\n"},
            {"places/a/speech.ini", "[event shot]\nguards BANK SOUND\n"},
            {"places/a/entities.ini",
             "[npc watch]\nweapon = pistol\npos = 1 1 0\nnavnodes = yard\nspeech = guards\nsettings = C_Watch.ini\nlogic = d_watch.ini\n"
             "state = state_patrol round delay\nmodel = guard\n"
             "[waypoint r1]\ngroup = round\npos = 2 2 0\n[waypoint r2]\ngroup = round\npos = 8 2 0\norder = 1\n[waypoint film1]\ngroup = film\npos = 2 2 2.5\n[waypoint film2]\ngroup = film\norder = 2\n"
             "[navnode west]\nset = yard\npos = 1.4 5.2 0\nlink1 = east\ncover_kneel_left = on\ncover_angle = 180\n"
             "cover_range_minus = -60\ncover_range_plus = 60\n"
             "[navnode east]\nset = yard\npos = 7.4 5.2 0\nlink1 = west\ncover_stand_left = on\ncover_angle = 180\n"
             "cover_range_minus = -60\ncover_range_plus = 60\n"
             "[furniture box1]\nname = crate\nrefname = Leaf\npos = 1, 2, 0\n[furniture car]\nalways_on = 1\npos = 1, 2, 50\n"
             "[pickup box]\nspecname = SHELLS\npos = 1 2 0\n[monster_generator more]\nnpc = watch\n"
             "[sound sea]\nactive = on\ncell1 = yard, gate\n[trigger hall]\noutcome1 = npc player move 1 1 1\n"
             "[warbubble war]\nactive = on\ninclude_cell = street yard\nexclude_npc = all\n[waypoint r3]\ngroup = film\norder = 3\nwaittrigger = hall\n"},
            {"places/a/rooms.level", "cell yard 0 0 0  10 10 5\nbottom stone\nwalls brick\n"
                                     "block low 1 6 0  3 7 1.1\nwalls wood\ntop wood\n"
                                     "block high 7 6 0  9 7 2\nwalls wood\ntop wood\n"
                                     "cell street 10 0 0  14 10 5\nbottom stone\nwalls brick\ndoor gate yard street 2  1.6 2.2 leaf\n"
                                     "projector lamp 1 1 4 0 0 -1 40 6 glow\n"},
            {"global/inis/collis.ini", "[net]\nflags = no_camera, no_bullet\n"},
            {"places/a/hill.obj", "v 3 1 0\nv 3 3 0\nv 5 1 0.9\nv 5 3 0.9\nv 7 1 0\nv 7 3 0\nf 1 3 4 2\nf 3 5 6 4\n"},
            {"places/a/setup.ini",
             "[portal gate]\nlocked = on\n[FOLDERS]\ncutscene = Films\\\n[FILES]\ntimers = timers.ini\nspeech = speech.ini\n"
             "visible = visible.ini\nobjectives = goals.ini\n"
             "[player]\nposition = 1, 1, 1\nweapon_add = grenade, 2\nweapon_add = pistol\nweapon_start = 0\n"
             "[projector lamp]\nenable = 1\n[furniture crate]\n[animate lift]\nbone = 0 crate\nframe = 3 portal gate open\n"
             "[fog]\ncells = yard\nscreenfog = mist\n[screenfog mist]\n"},
            {"places/a/other.ini", "[section 1]\ncell = yard 1 1 1\nload = yard\nobjective = goal\ncheckpoint = false\n"
                                   "[section 2]\nload = street\n"},
            {"places/a/visible.ini", "[yard]\non = street\nprojectors = lamp\n"},
            {"places/a/goals.ini", "[objective goal]\ntype = kills_1 more external_1 x\n"},
            {"places/a/timers.ini", "[timer late]\noutcome = timer disable late\noutcome = npc shooting off\n"
                                    "outcome = npc watch spawn\noutcome1 = portal gate open\n"},
            {"places/a/films/hello.ini", "[0]\nPlayerPause\n[FRAME 9]\nPlayerResume ; at last\n"},
        };
        // Each entry is copied, because the array is const and the text gets changed. The word is
        // sought in every text, but replaced only where it first stands in each: 'portal gate
        // open' changes both setup.ini and timers.ini, while 'pos = 1 1 0' moves nobody but the
        // npc. File names stay as they are. An empty word is found at 0 and, with an empty
        // replacement, changes nothing. A word found nowhere changes nothing either, so a new case
        // must spell it exactly as the texts do, with case and spaces.
        for (auto [name, text] : files) {
            if (const size_t place = text.find(word); place != text.npos)
                text.replace(place, word.size(), other);
            // A path such as places/a/films/hello.ini needs its folders first, as ofstream makes
            // none. Folders left by an earlier call are no error.
            fs::create_directories((m_folder / name).parent_path());
            // The stream is a temporary and closes at the end of this statement, so the text is
            // written out before BUILD_level reads it. Opening it also drops the text of the call
            // before, and with it the change made then. leaf.model has no text and is still
            // created, which is enough for the names that refer to it.
            std::ofstream(m_folder / name) << text;
        }
        // BUILD_level needs somewhere to put its files. They are not looked at here: the tests
        // judge its result and its messages.
        std::vector<BUILD_FILE> built;
        // GoogleTest allows one capture of stderr at a time, so the function must not return
        // between here and GetCapturedStderr.
        testing::internal::CaptureStderr();
        const bool isBuilt = BUILD_level(m_folder / "places/a/rooms.level", built);
        const std::string said = testing::internal::GetCapturedStderr();
        // A wrong result is noted together with the messages, and the text still goes back for the
        // caller's own check. ASSERT_EQ could not stand here, since it returns without a value and
        // this function owes a string.
        EXPECT_EQ(isBuilt, isPossible) << said;
        return said;
    }

    // Made absolute at once, so that a later change of the current directory does not move it.
    // Tests of this fixture that start in the same directory share the folder and have to take
    // turns.
    const fs::path m_folder = fs::absolute("scratch/people");
};

}  // namespace

// Every change here must make the build fail, so Build gets false, and the message must also name
// the right fault. Names may come back in small letters: M60 is reported as 'm60' and
// PlayerResumes as 'playerresumes'. M60 also shows that a [gun] section in armoury.ini is not
// enough for a weapon that people can carry.
TEST_F(LevelCheckTest, SaysWhatTheProgramWouldTakeWithoutAWord)
{
    const struct { const char *word, *other, *fault; } cases[] = {
        {"= C_Watch.ini",          "= c_wtach.ini",              "entities.ini, line 6: there is no file 'ai/common/c_wtach.ini'"},
        {"= C_Watch.ini",          "= watch.ini",                "there is no file 'watch.ini'; those below data/ai have names that begin with c"},
        {"model = guard",          "model = gard",               "entities.ini, line 9: there is no person 'gard'"},
        {"model = guard",          "",                           "entities.ini, line 1: he has no model"},
        {"weapon = pistol",        "weapon = pistols",           "line 2: there is no weapon for people 'pistols'"},
        {"weapon = pistol",        "weapon = M60",               "there is no weapon for people 'm60'"},
        {"weapon = pistol",        "weapon = grenade",           "there is no weapon for people 'grenade'"},
        {"[state_patrol]",         "[state_petrol]",             "d_watch.ini, line 1: there is no state 'state_petrol'"},
        {"state_attack",           "state_atack",                "line 2: there is no state 'state_atack'"},
        {"event_see_enemy",        "event_sees_enemy",           "line 2: there is no event 'event_sees_enemy'"},
        {"yard lock",              "yard lokc",                  "state_attack knows no 'lokc'"},
        {"yard lock",              "yrad",                       "state_attack knows no 'yrad'"},
        {"look_2",                 "look_3",                     "state_anim knows no 'look_3'"},
        {"navigate yard",          "navigate round",             "'round' is no set"},
        {"navigate yard",          "navigate",                   "'' is no set"},
        {"round delay",            "ruond delay",                "state_patrol knows no 'ruond'"},
        {"speech = guards",        "speech = geese",             "there is no speech 'geese'"},
        {"navnodes = yard",        "navnodes = ship",            "there is no set 'ship'"},
        {"link1 = west",           "link1 = wets",               "there is no node 'wets'"},
        {"PlayerResume",           "PlayerResumes",              "hello.ini, line 4: cut scenes have no event 'playerresumes'"},
        {"PlayerPause",            "CameraCutTo 2 yrad",         "hello.ini, line 2: there is no camera 'yrad'"},
        {"npc watch spawn",        "npc wacht spawn",            "timers.ini, line 4: there is no npc 'wacht'"},
        {"portal gate open",       "portal gaet open",           "setup.ini, line 20: there is no portal 'gaet'"},
        {"timer disable late",     "timer disable lat",          "there is no timer 'lat'"},
        {"kills_1 more",           "kills_1 mroe",               "goals.ini, line 2: there is no group 'mroe'"},
        {"[objective goal]",       "[objective goal]\nsection = 3", "goals.ini, line 2: there is no section '3'"},
        {"timers.ini",             "timer.ini",                  "there is no text 'timer.ini'"},
        {"[portal gate]",          "[portal gat]",               "setup.ini, line 1: there is no portal 'gat'"},
        {"[projector lamp]",       "[projector lam]",            "there is no light 'lam'"},
        {"projectors = lamp",      "projectors = lam",           "visible.ini, line 3: there is no light 'lam'"},
        {"[furniture crate]\n[an", "[furniture crat]\n[an",      "there is no furniture 'crat'"},
        {"bone = 0 crate",         "bone = 0 crat",              "there is no furniture 'crat'"},
        {"cells = yard",           "cells = yrad",               "there is no cell 'yrad'"},
        {"screenfog = mist",       "screenfog = must",           "there is no screenfog 'must'"},
        {"[yard]",                 "[yrad]",                     "visible.ini, line 1: there is no cell 'yrad'"},
        {"on = street",            "on = steet",                 "there is no cell 'steet'"},
        {"objective = goal\n",     "objective = gaol\n",         "other.ini, line 4: there is no objective 'gaol'"},
        {"checkpoint = false",     "checkpoint = flase",         "there is no truth value 'flase'"},
        {"npc = watch",            "npc = wacht",                "there is no npc 'wacht'"},
        {"npc = watch",            "npc = watch watch watch watch watch watch watch watch watch", "more than 8 names"},
        {"include_cell = street",  "include_cell = steet",       "there is no cell 'steet'"},
        {"cell1 = yard, gate",     "cell1 = yrad, gate",         "there is no cell 'yrad'"},
        {"cell1 = yard, gate",     "cell1 = yard, gaet",         "there is no portal 'gaet'"},
        {"waittrigger = hall",     "waittrigger = hal",          "there is no trigger 'hal'"},
        {"2.2 leaf",               "2.2 laef",                   "rooms.level, line 13: there is no model 'laef'"},
        {"refname = Leaf",         "refname = Loaf",             "there is no model 'loaf'"},
        {"specname = SHELLS",      "specname = shell",           "there is no box 'shell'"},
        {"SHELLS\npos = 1 2 0",    "SHELLS\npos = 1 -2 0",       "it lies outside all rooms"},
        {"position = 1, 1, 1",     "position = 1, -1, 1",        "setup.ini, line 11: the player begins outside all rooms"},
        {"weapon_start = 0",       "weapon_start = 1",           "setup.ini, line 14: the lines above put no weapon"},
        {"weapon_add = pistol",    "weapon_add = pistl",         "there is no weapon 'pistl'(.|\n)*line 14: the lines above put no weapon"},
    };
    // The level as it is written, about which not one word may be said. Without this check a case
    // below could pass on a message that the level gives anyway.
    EXPECT_EQ(Build("", "", true), "");
    std::string projectors, people;
    // Ten more lamps and the one already in setup.ini make 11, one above the limit.
    for (int i = 0; i < 10; ++i)
        projectors += "[projector lamp]\n";
    // With the watch these make 176, one above the limit. They get a model because a person
    // without one is a fault of its own.
    for (int i = 0; i < 175; ++i)
        people += "[npc one]\nmodel = guard\npos = 1 1 0\n";
    // The replacement ends with the word itself, so the level's own section follows the new ones
    // unharmed. HasSubstr takes the brackets as they are, whereas in a regular expression
    // '[projector]' would stand for a single letter out of that set.
    EXPECT_THAT(Build("[projector", projectors + "[projector", false), testing::HasSubstr("at most 10 of [projector]"));
    EXPECT_THAT(Build("[npc", people + "[npc", false), testing::HasSubstr("at most 175 of [npc]"));
    // A failed case does not stop the others, and the text after it tells which change was made.
    // Build writes all the texts anew, so no case sees the change of another.
    for (const auto& [word, other, fault] : cases)
        EXPECT_THAT(Build(word, other, false), testing::ContainsRegex(fault)) << word << " -> " << other;
}

// These changes leave a level that can still be built, so Build gets true: a doubt must be
// printed, but must not turn into a fault.
TEST_F(LevelCheckTest, SaysWhatMayNotBeMeant)
{
    std::string awake;
    for (int i = 0; i < 30; ++i)
        awake += "[npc n" + std::to_string(i) + "]\nmodel = guard\npos = 1 1 0\nvisible = on\nalways_on = on\n";
    const struct { const char* word; std::string other; const char* doubt; } cases[] = {
        {"look_2",                 "",                           "^$"},  // one clip, and then the event that follows it
        {"model = guard",          "model = guard\ncritter = dog", "line 3: 'look_1' is a clip of people: 'watch'"},
        {"pos = 1 1 0",            "pos = 1 1 0.3",              "line 1: it does not stand on a floor"},
        {"pos = 1 1 0",            "pos = 2 6.5 0",              "line 1: it does not stand on a floor"},
        {"state = state_patrol",   "rot = 1\nrot = 2 ;",         "line 1: without a state(.|\n)*line 9: 'rot' stands here twice"},
        {"[waypoint r2]",          "[waypoint r1]",              "line 13: another .waypoint r1. stands above"},
        {"[timer late]",           "[timer late]\nactive = on\n[timer late]", "timers.ini, line 3: another .timer late. stands above"},
        {"order = 1",              "",                           "line 13: its order is that of 'r1'"},
        {"order = 3",              "order = 2",                  "its order is that of 'film2'"},
        {"order = 1",              "order = 1\nlooped = on",     "line 13: 'looped' counts only at the first"},
        {"group = film\npos",      "pos",                        "it belongs to no group, and nothing names it"},
        {"[state_anim]",           "state event_see_enemy none\n[state_anim]", "line 4: a line above says what he does then"},
        {"pos = 1 1 0",            "pos = 1 1 9\nfloater = on",  "line 1: he is outside all rooms"},
        {"SHELLS\npos = 1 2 0",    "SHELLS",                     "without 'pos' it lies at 0 0 0"},
        {"pos = 2 2 0",            "pos = 2 12 0",               "line 10: it does not stand on a floor"},
        {"pos = 8 2 0",            "pos = 2 8 0",                "the way to 'r2' goes through a wall"},
        {"pos = 8 2 0",            "pos = 12 2 0",               "the way to 'r2' goes through 'gate', which is locked"},
        {"pos = 7.4 5.2 0",        "pos = 99999999999 5.2 0",    "it does not stand on a floor"},  // and that at once
        {"link1 = west",           "",                           "no link leads back from 'east'"},
        {"block low 1 6",          "block low 1 5.4",            "passes a wall too closely"},
        {"block low 1 6",          "block low 1 5.4",            "nobody comes so near to a wall"},
        {"block low 1 6 0  3 7",   "block low 4 4 0  5 7",       "the way to 'east' goes through a wall"},
        {"block low 1 6 0",        "block low 1 6.5 0",          "there is no wall before this cover"},
        {"3 7 1.1",                "3 7 1.6",                    "who kneels behind a wall needs one of 0.9 to 1.4 m"},
        {"9 7 2",                  "9 7 1.7",                    "who stands behind a wall needs one of 1.9 m"},
        {"pos = 7.4 5.2 0",        "pos = 8 5.2 0",              "who leans out needs the wall's end within 0.5 m"},
        {"cover_kneel_left = on",  "",                           "this is no cover: it does not say how one fires"},
        {"cover_kneel_left = on",  "cover_kneel_left = on\ncover_width = 9", "is not as wide as cover_width says"},
        {"set = yard\npos = 1.4",  "pos = 1.4",                  "this cover belongs to no set"},
        {"cover_kneel_left = on",  "cover_kneel_left = on\nfixed_gun = on\nfurn_object = car", "its gun points elsewhere"},
        {"plus = 60",              "plus = 60\nfixed_gun = on",  "a mounted gun turns by 45 degrees"},
        {"minus = -60",            "minus = 60",                 "the range of this cover protects against nothing"},
        {"group = round\npos = 8", "group = ruond\npos = 8",     "nothing else names 'ruond'"},
        {"waittrigger = hall",     "",                           "without .enabled = on. it sleeps"},
        {"[FRAME 9]",              "[FARME 9]",                  "hello.ini, line 3: 'farme' is no moment"},
        {"PlayerResume",           "StopAllSounds",              "hello.ini, line 2: without PlayerResume he stands still"},
        {"health 100",             "healt 100",                  "c_watch.ini, line 2: nobody reads 'healt'"},
        {"health 100",             "health",                     "nobody reads 'health' without a value"},
        {"[pickup box]",           "[pickup the_masters_own_little_box]", "this one is 'the_masters_own_little_'"},
        {"guards BANK SOUND",      "guards BANK SOUND\ngards BANK SOUND", "speech.ini, line 3: nobody's speech is 'gards'"},
        {"[cell yard]",            "[cell yrad]",                "audio.ini, line 2: there is no cell 'yrad'"},
        {"block high 7 6 0  9 7 2", "block high 11 6 0  13 7 2", "line 7: this lies in 'street', and belongs to 'yard'"},
        {"cell yard 0 0 0",        "cell cave 0 0 20  9 9 25\nblock cave 0 20 0  9 25 9\nwalls stone\ncell yard 0 0 0",
                                                                 "line 2: 'cave' is empty"},
        {"cell yard 0 0 0",        "cell cave 0 0 20  9 9 25\nblock cave 0 0 20  9 9 25\nwalls stone\ncell yard 0 0 0",
                                                                 "line 2: its faces look outwards"},
        {"block low",              "piece a leaf 1 1 0 0\npiece b leaf 1 1 0 90\nblock low", "line 5: 'a' stands in the same place"},
        {"locked = on",            "limit = 0",                  "setup.ini, line 2: this door opens by 0 degrees"},
        {"locked = on",            "hinge = slidex",             "setup.ini, line 1: this door opens by 90 metres"},
        {"[npc watch]",            awake + "[npc watch]",        "line 146: only 29 people can be always on"},
        {"[objective goal]",       "[objective goal]\n[objetcive win]", "line 2: nobody reads .objetcive."},
        {"cell yard 0 0 0",        "\xEF\xBB\xBF" "cell yard 0 0 0", "^$"},  // as some editors begin a text
        {"cell yard 0 0 0",        "bright brik\ncell yard 0 0 0", "line 1: nothing is made of 'brik'"},
        {"cell yard 0 0 0",        "textures $(GLOBAL)/inis\ncell yard 0 0 0", "line 3: there is no picture 'stone'"},
        {"block low",              "textures $(GLOBAL)/inis\nmesh hill.obj\nblock low", "there is no picture ''"},
        {"load = street",          "load = yard",                "line 1: it does not load 'street', which is seen from 'yard'"},
        {"top wood\nblock high",   "top net\nblock high",        "line 4: the flags of 'net' have no effect"},
        {"block low",              "mesh hill.obj\nblock low",   "^$"},  // he walks over it
        {"block low",              "block a 3 1 0 7 3 0.2\ntop x\nwalls x\nblock b 3.4 1 0 6.6 3 0.4\ntop x\nwalls x\n"
                                   "block c 3.8 1 0 6.2 3 0.6\ntop x\nwalls x\nblock low", "^$"},  // and over stairs
    };
    // The numbers follow from the level. East moved to x 8 is 1 m from the wall's end at 7, where
    // 0.5 is allowed. The low wall begun at y 5.4 leaves west 0.2 m, and begun at 6.5 it is 1.3 m
    // away and no longer his cover. The way from r1 to r2 keeps to y 2, so at x 12 it must pass
    // the gate that setup.ini locks. It also crosses hill.obj, which slopes up to 0.9, and the
    // three blocks, each 0.2 above the last; both have to pass in silence.
    for (const auto& [word, other, doubt] : cases)
        EXPECT_THAT(Build(word, other, true), testing::ContainsRegex(doubt)) << word << " -> " << other;
}
