/// randomkeys SEED FRAMES KEY...
/// Prints a script that drives the program with random keys, to its end by F12.
#include <cstdio>
#include <cstdlib>

#include "tests/support/random_keys.h"

int main(int count, char** words)
{
    constexpr int FIRST_FRAME = 60;  // when a level is there
    if (count < 4) {
        std::fprintf(stderr, "randomkeys SEED FRAMES KEY...\n");
        return 1;
    }
    const std::vector<std::string_view> keys(words + 3, words + count);
    const int lastFrame = FIRST_FRAME + std::atoi(words[2]);
    std::fputs(makeRandomKeys(std::atoi(words[1]), {keys, FIRST_FRAME, lastFrame}).c_str(), stdout);
    std::printf("%d key f12 tap\n", lastFrame + 1);
}
