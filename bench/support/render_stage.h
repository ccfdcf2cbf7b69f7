/// The render library, open in a small window, with its OpenGL context.
#pragma once
#include <fstream>

#include "base/startup/startup.h"
#include "render/textures/textures.h"
#include "tests/support/render_library.h"

struct RENDER_STAGE {
    explicit RENDER_STAGE(int32_t width = 256, int32_t height = 256)
    {
        PLATFORM_openAll();
        for (const char* name : {"white.tga", "default.tga", "arial.tga"})
            std::ofstream(name, std::ios::binary) << makeTga(4, 4, std::vector(16, ~0u));
        openRenderLibrary(".", width, height);
    }
    ~RENDER_STAGE() { VQLIB_close(); }
    RENDER_STAGE(const RENDER_STAGE&) = delete;
};

/// A texture of its own for each number. Of a font, so that it is not compressed.
inline VQ_Texture* loadTexture(int number)
{
    const std::string name = "./arial" + std::to_string(number);
    std::ofstream(name + ".tga", std::ios::binary) << makeTga(4, 4, std::vector(16, ~0u));
    return VQ_DB_getTexture(name.c_str());
}
