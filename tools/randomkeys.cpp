// randomkeys SEED MINUTES [INPUT...]
// Prints a script (platform/include/drive.h) that plays at random, the same for the same seed: keys, mouse and pad,
// and every three minutes the level is completed, so that others come, and the window gets another size. Inputs, such as
// "key w" or "pad a", take the place of all that the game knows, but the mouse moves. tools/randomplay runs such a script.
#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <random>
#include <string>
#include <vector>

namespace {

// Counted in frames, 60 to the second, so a bout is 10800 of them. WIDTH and HEIGHT are the
// window's size until the first resize, the largest that a resize can choose, and the bounds for
// wandering mouse moves.
constexpr int MINUTE = 3600, BOUT = 3 * MINUTE, WIDTH = 320, HEIGHT = 240;

/// What menus and play know, but nothing that belongs to builders.
constexpr const char* INPUTS[] = {"key return",
                                  "key return",
                                  "key escape",
                                  "key up",
                                  "key down",
                                  "key left",
                                  "key right",
                                  "key delete",
                                  "key w",
                                  "key w",
                                  "key s",
                                  "key a",
                                  "key d",
                                  "key left shift",
                                  "key left ctrl",
                                  "key space",
                                  "key r",
                                  "key 1",
                                  "key 2",
                                  "key 3",
                                  "key x",
                                  "key h",
                                  "key g",
                                  "key v",
                                  "key b",
                                  "key q",
                                  "key e",
                                  "key f",
                                  "mouse left",
                                  "mouse left",
                                  "mouse right",
                                  "pad a",
                                  "pad a",
                                  "pad b",
                                  "pad x",
                                  "pad y",
                                  "pad start",
                                  "pad leftshoulder",
                                  "pad rightshoulder",
                                  "pad dpup",
                                  "pad dpdown",
                                  "pad dpleft",
                                  "pad dpright",
                                  "pad leftstick"};
constexpr const char* AXES[] = {"leftx", "lefty", "rightx", "righty", "lefttrigger", "righttrigger"};

// Every choice is drawn from one generator, so the seed and the order of draws settle the script:
// a draw added or moved changes all that follows it.
class PLAYER
{
public:
    PLAYER(uint32_t seed, std::vector<std::string> inputs)
        : m_random(seed), m_inputs(std::move(inputs)), m_heldUntil(m_inputs.size()), m_hasAll(m_inputs.empty())
    {
        // m_hasAll was set while the list was still as given, so it stays true after this fills
        // it.
        if (m_hasAll)
            m_inputs.assign(std::begin(INPUTS), std::end(INPUTS));
        m_heldUntil.resize(m_inputs.size());
    }

    /// All is let go at its end.
    void Play(int first, int last)
    {
        for (int frame = first; frame < last; ++frame) {
            // Releases come before presses, so an input that ends on this frame can go down again
            // on the same one, with "up" written first.
            for (size_t i = 0; i < m_inputs.size(); ++i)
                if (m_heldUntil[i] == frame)
                    Write(frame, m_inputs[i] + " up");
            if (m_hasAll && Choose(0, 120) == 0) {
                Answer(frame, last);
                // Skips Move, which could otherwise shift the pointer off the answer on the frame
                // of the click.
                continue;
            }
            if (Choose(0, 7) == 0)
                Press(frame, last, m_inputs[m_random() % m_inputs.size()]);  // some are there twice
            Move(frame);
        }
        // Press caps each release at last, a frame the loop doesn't reach, so what is still held
        // there gets its "up" here.
        for (size_t i = 0; i < m_inputs.size(); ++i)
            if (m_heldUntil[i] >= last)
                Write(last, m_inputs[i] + " up");
        std::ranges::fill(m_heldUntil, 0);
    }

    void ResizeWindow(int frame)
    {
        // From 64 x 48 to 320 x 240. The size is kept because Answer works out its click from it.
        m_width = Choose(WIDTH / 5, WIDTH);
        m_height = Choose(HEIGHT / 5, HEIGHT);
        Write(frame, "window " + std::to_string(m_width) + ' ' + std::to_string(m_height));
    }

    static void Write(int frame, const std::string& event) { std::cout << frame << ' ' << event << '\n'; }

private:
    // Both ends are included: Choose(0, 7) is 0 in one case of eight. It needs to >= from.
    int Choose(int from, int to) { return from + static_cast<int>(m_random() % (to - from + 1)); }

    /// For up to a second; several at once.
    void Press(int frame, int last, const std::string& wanted)
    {
        // Finds the first entry of that name, so one listed twice is likelier to be drawn but has
        // a single release time, and gets no second "down" while held. The name must be in the
        // list, or the index lies past its end; Answer may ask for "mouse left" because it runs
        // just with the full list.
        const size_t input = std::ranges::find(m_inputs, wanted) - m_inputs.begin();
        if (m_heldUntil[input] > frame)
            return;
        m_heldUntil[input] = std::min(frame + Choose(1, 60), last);
        Write(frame, m_inputs[input] + " down");
    }
    /// Nothing but a click into the last line of a question ends it: on the right, in the middle 640 x 480 of the window.
    void Answer(int frame, int last)
    {
        // At 320 x 240 the scale is 0.5, so x falls between 160 + 50 and 160 + 135, and y is 120 +
        // 25 = 145.
        const float scale = std::min(m_width / 640.0f, m_height / 480.0f);
        m_x = m_width / 2 + static_cast<int>(static_cast<float>(Choose(100, 270)) * scale);
        m_y = m_height / 2 + static_cast<int>(50 * scale);
        Write(frame, "mouse " + std::to_string(m_x) + ' ' + std::to_string(m_y));
        Press(frame, last, "mouse left");
    }
    void Move(int frame)
    {
        if (Choose(0, 3) == 0) {
            m_x = std::clamp(m_x + Choose(-40, 40), 0, WIDTH - 1);
            m_y = std::clamp(m_y + Choose(-20, 20), 0, HEIGHT - 1);
            Write(frame, "mouse " + std::to_string(m_x) + ' ' + std::to_string(m_y));
        }
        if (Choose(0, 60) == 0)
            Write(frame, std::string("mouse wheel ") + (Choose(0, 1) ? "1" : "-1"));
        // Values run from 0.0 to 0.9. With inputs given by the caller no axis moves, though the
        // pointer and the wheel still do.
        if (m_hasAll && Choose(0, 30) == 0)
            Write(frame,
                  std::string("pad ") + AXES[Choose(0, std::size(AXES) - 1)] + " 0." + std::to_string(Choose(0, 9)));
    }

    std::mt19937 m_random;
    std::vector<std::string> m_inputs;
    // Runs parallel to m_inputs: the frame at which each is released. 0 means not held, which
    // works because play starts at frame 60.
    std::vector<int> m_heldUntil;
    const bool m_hasAll;
    int m_x = WIDTH / 2, m_y = HEIGHT / 2, m_width = WIDTH, m_height = HEIGHT;
};

}  // namespace

int main(int count, char** words)
{
    if (count < 3) {
        // Goes to the error stream, since standard output carries the script.
        std::cerr << "randomkeys SEED MINUTES [INPUT...]\n";
        return 1;
    }
    // START leaves the first second without input. CONSOLE is the gap after a bout, and must stay
    // longer than the last offset used in it, 50.
    constexpr int START = 60, CONSOLE = 60;
    PLAYER player(std::atoi(words[1]), {words + 3, words + count});
    // Minutes may be fractions: 0.5 gives 60 + 1800 = 1860. At 0 the loop is skipped and just the
    // closing f12 is written.
    const int end = START + static_cast<int>(std::atof(words[2]) * MINUTE);
    for (int first = START; first < end; first += BOUT) {
        // The last bout is cut at the end and completes no level. With 4 minutes, end is 14460:
        // the first bout plays from 60 to 10800, the second from 10860 to 14460. Exactly 3 minutes
        // make a single bout.
        if (first + BOUT >= end) {
            player.Play(first, end);
            break;
        }
        const int last = first + BOUT - CONSOLE;
        player.Play(first, last);
        // Play has let go of all keys by now, so none of them mixes with the console line.
        player.Write(last + 2, "key ` tap");
        player.Write(last + 4, "type outcome section complete");
        player.Write(last + 40, "key return tap");
        player.Write(last + 44, "key ` tap");
        player.ResizeWindow(last + 50);
    }
    player.Write(end + 1, "key f12 tap");
}
