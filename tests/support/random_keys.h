/// A script (drive.h) that presses random keys, the same for the same seed: for hunting what nobody planned.
#pragma once
#include <algorithm>
#include <random>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct RANDOM_KEYS {
    std::span<const std::string_view> keys;  ///< By their names in scripts.
    int firstFrame, lastFrame;
    bool usesMouse = true;
};

/// Each key is held for up to a second, and several at once. All are up in the last frame.
inline std::string makeRandomKeys(uint32_t seed, const RANDOM_KEYS& options)
{
    std::mt19937 random(seed);
    const auto choose = [&](int from, int to) { return from + static_cast<int>(random() % (to - from + 1)); };
    std::string script;
    std::vector<int> heldUntil(options.keys.size(), 0);
    int x = 320, y = 240;
    for (int frame = options.firstFrame; frame < options.lastFrame; ++frame) {
        const std::string number = std::to_string(frame);
        for (size_t i = 0; i < options.keys.size(); ++i)
            if (heldUntil[i] == frame)
                script += number + " key " + std::string(options.keys[i]) + " up\n";
        const size_t key = random() % options.keys.size();
        if (choose(0, 7) == 0 && heldUntil[key] <= frame) {
            heldUntil[key] = std::min(frame + choose(1, 60), options.lastFrame);
            script += number + " key " + std::string(options.keys[key]) + " down\n";
        }
        if (options.usesMouse && choose(0, 3) == 0) {
            x = std::clamp(x + choose(-60, 60), 0, 639);
            y = std::clamp(y + choose(-20, 20), 0, 479);
            script += number + " mouse " + std::to_string(x) + " " + std::to_string(y) + "\n";
        }
        if (options.usesMouse && choose(0, 40) == 0)
            script += number + " mouse left down\n" + std::to_string(frame) + " mouse left up\n";
    }
    for (size_t i = 0; i < options.keys.size(); ++i)
        if (heldUntil[i] == options.lastFrame)
            script += std::to_string(options.lastFrame) + " key " + std::string(options.keys[i]) + " up\n";
    return script;
}
