// A screenshot for every frame of a movie, 1024 x 768. The aim: under 5 ms.
#include <cstdio>
#include <epoxy/gl.h>
#include <vector>

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "main/screenshot.h"

namespace {

constexpr int WIDTH = 1024, HEIGHT = 768;

void withScreenshot(benchmark::State& state)
{
    const RENDER_STAGE stage(WIDTH, HEIGHT);
    SCREENSHOT screenshot(".", "shot");
    screenshot.WriteBmp("shot.bmp");  // makes the surface, which is kept
    for (auto _ : state)
        screenshot.WriteBmp("shot.bmp");
}

void withOpenGl(benchmark::State& state)
{
    const RENDER_STAGE stage(WIDTH, HEIGHT);
    std::vector<char> pixels(size_t{3} * WIDTH * HEIGHT);
    glReadPixels(0, 0, WIDTH, HEIGHT, GL_BGR, GL_UNSIGNED_BYTE, pixels.data());
    for (auto _ : state) {
        glReadPixels(0, 0, WIDTH, HEIGHT, GL_BGR, GL_UNSIGNED_BYTE, pixels.data());
        std::FILE* file = std::fopen("shot.raw", "wb");
        std::fwrite(pixels.data(), 1, pixels.size(), file);
        std::fclose(file);
    }
}

const COMPARISON s_screenshot("write a screenshot",
                              {{"SCREENSHOT::WriteBmp", withScreenshot}, {"glReadPixels and fwrite", withOpenGl}});

}  // namespace
