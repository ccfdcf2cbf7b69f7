/// The render library without a game, for tests and benchmarks.
#pragma once
#include <string>
#include <vector>

#include "base/startup/environment.h"
#include "base/startup/videomode.h"
#include "render/library/library.h"

/// A TGA file with 32 bits a pixel, row by row from the top; colours as 0xAARRGGBB.
inline std::string makeTga(uint16_t width, uint16_t height, const std::vector<uint32_t>& pixels)
{
    std::string file("\0\0\2\0\0\0\0\0\0\0\0\0", 12);
    for (const uint16_t side : {width, height})
        file.append({static_cast<char>(side), static_cast<char>(side >> 8)});
    file.append("\x20\x28");
    file.append(reinterpret_cast<const char*>(pixels.data()), pixels.size() * sizeof(uint32_t));
    return file;
}

/// In a window that nobody sees. The folder holds the library's own textures: white.tga and default.tga.
inline bool openRenderLibrary(const std::string& folder, int32_t width, int32_t height)
{
    const VQLIB_CONFIG config = {.poolSize = 16 << 20};
    static const bool s_configured = vq.config.poolSize || VQLIB_config(&config);  // the game has done it already
    ENV_addVar("VQ", folder.c_str());
    const VIDMODE mode = {.width = width, .height = height, .bpp = 32, .flags = VIDMODE_WINDOWED};
    VIDMODE_setCurrent(&mode);
    return s_configured && VQLIB_open();
}
