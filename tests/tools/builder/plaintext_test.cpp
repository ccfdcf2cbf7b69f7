/*
 * Feeds small sources to BUILD_plainText and BUILD_iniFile and compares the returned flag, the
 * image and what is printed to stderr. The first test deals with letters and quotes alone. The
 * second writes three ini files that refer to each other, then misspells one entry at a time. The
 * files that names are looked up in must exist before the build starts.
 */
#include "tools/builder/plaintext.h"

#include "tests/support/platform_test.h"

using PlainTextTest = PlatformTest;

TEST_F(PlainTextTest, ALetterIsAByte)
{
    const struct { std::string_view source, image, fault; } cases[] = {
        {"[a]\r\nb = \"W\u00e4chter; \u00ff\"\n",    "[a]\r\nb = \"W\xe4\x63hter; \xff\"\n", ""},
        {"\ufeff[a]  ; \u2013 and \u00e4",            "[a]  ; ? and \xe4",                    ""},
        {"[a]\nb = 1 ; \"\nc = \"5 \u20ac\"\n",       "",                                     "line 3: the game knows only letters up to U+00FF"},
        {"[a]\nb = W\xe4\x63hter\n",                   "",                                     "line 2: this is no UTF-8 text"},
        {"[a]\nb = \"1\n2\"\nc = \"5\nd = 6\n",         "",                                     "line 4: a quote is missing"},
    };
    for (const auto& [source, expected, fault] : cases) {
        std::string image;
        testing::internal::CaptureStderr();
        EXPECT_EQ(BUILD_plainText(writeFile("a.txt", source), image), fault.empty());
        // An empty fault is found in any output, so this line asks nothing of the cases that
        // succeed.
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(fault));
        EXPECT_EQ(fault.empty() ? image : "", expected);
    }
}

TEST_F(PlainTextTest, WeaponsFurnitureAndPeopleNameWhatIsThere)
{
    // 31 letters, of which substr(1) leaves 30, the longest name allowed. The case "model = m"
    // puts one back and must fail.
    const std::string longName(31, 'm');
    const std::string armoury = "[projectile p9]\n[gun pistol]\nProjectileType = p9\nmodel = " + longName.substr(1) + "\n"
                                "[missile blast]\n[AmmoBox shells]\nWeapon = pistol\n";
    // Wood and box differ in case from [wood] and Box.model and must still be found. DEFAULT is
    // accepted although collis.ini does not list it.
    const std::string furniture = "[crate]\nmaterial = Wood\nexplosion = blast\nprojectile = p9\n[box crate]\nmaterial = DEFAULT\n"
                                  "[van]\npath = a/van\n[taxi van]\n";
    // The first match of word is replaced in each text that has it, so "= p9" changes two files.
    // The empty word changes none, and ^$ then demands silence.
    const struct { std::string_view word, other; const char* fault; } cases[] = {
        {"",             "",              "^$"},
        {"= p9",         "= p8",          "there is no projectile 'p8'"},
        {"= pistol",     "= pistl",       "armoury.ini, line 7: there is no weapon 'pistl'"},
        {"model = ",     "model = m",     "line 4: the name of a model has at most 30 letters"},
        {"= Wood",       "= Wod",         "furniture.ini, line 2: there is no material 'wod'"},
        {"= blast",      "= blats",       "there is no missile 'blats'"},
        {"[box",         "[bxo",          "line 5: there is no model 'bxo'"},
        {"a/body",       "a/bdoy",        "chars.ini, line 2: there is no 'chars/a/bdoy'"},
        {"= man",        "= mna",         "there is no bindpose 'mna'"},
    };
    writeFile("global/inis/collis.ini", "[wood]\n");
    writeFile("places/a/furn/Box.model", "");
    writeFile("chars/a/body.model", "");
    for (const auto& [word, other, fault] : cases) {
        const auto write = [&](const char* name, std::string text) {
            if (const size_t place = text.find(word); place != text.npos)
                text.replace(place, word.size(), other);
            return writeFile(name, text);
        };
        // These pointers are used after further calls of writeFile, so what it returns must
        // outlast the next call.
        const char* const weapons = write("global/inis/armoury.ini", armoury);
        const char* const things = write("places/a/furniture.ini", furniture);
        const char* const people = write("places/a/chars.ini", "[guard]\nbody = chars/a/body\nbindpose = man\n[bindposes]\nman = a\n");
        std::string image;
        testing::internal::CaptureStderr();
        // A single & builds all three files even if one fails, where && would stop and lose the
        // later messages.
        const bool isBuilt = BUILD_iniFile(weapons, image) & BUILD_iniFile(things, image) & BUILD_iniFile(people, image);
        const std::string said = testing::internal::GetCapturedStderr();
        EXPECT_EQ(isBuilt, said.empty() || word == "[box" || word == "a/body" || word == "= man") << "which the game can do without";
        EXPECT_THAT(said, testing::ContainsRegex(fault)) << word << " -> " << other;
    }
}
