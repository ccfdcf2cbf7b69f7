// The list of commands and labels that players and builders read knows all that the game asks for.
#include <filesystem>
#include <regex>
#include <set>

#include <gmock/gmock.h>

#include "tests/support/read_file.h"

TEST(CommandListTest, NamesEveryCommandAndLabel)
{
    const std::string list = readFile("CmdLineOptions.txt");
    const std::regex name("(DefinedHash|isDefined|drawIf|addCommand)\\(\"(\\w+)\"");
    std::set<std::string> missing;
    for (const auto& file : std::filesystem::recursive_directory_iterator("../../source")) {
        if (file.path().extension() != ".cpp")
            continue;
        const std::string text = readFile(file.path());
        for (std::sregex_iterator found(text.begin(), text.end(), name), end; found != end; ++found)
            if (!std::regex_search(list, std::regex("\\b" + found->str(2) + "\\b", std::regex::icase)))
                missing.insert(found->str(2));
    }
    EXPECT_THAT(missing, testing::IsEmpty()) << "is missing in data/CmdLineOptions.txt";
}
