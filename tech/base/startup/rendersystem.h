/// The slot into which a renderer registers what the platform calls.
#pragma once
#include <cstdint>

enum RENDSYS_SLOT : uint32_t { RENDSYS_VIDEO_MODE = 2, RENDSYS_TEXT = 3, RENDSYS_RECT = 4, RENDSYS_SLOTS = 7 };
using RENDSYS_HOOK = intptr_t (*)(void* argument);

struct RENDSYS_TEXT_ARGUMENT {
    int32_t x, y;
    const char* text;
};
struct RENDSYS_RECT_ARGUMENT {
    int32_t x, y, width, height;
    uint32_t colour;
};

void RENDSYS_config();
void RENDSYS_open();
void RENDSYS_close();
bool RENDSYS_register(const char* name, const RENDSYS_HOOK hooks[RENDSYS_SLOTS]);
intptr_t RENDSYS_call(uint32_t slot, void* argument);  ///< 0 without a renderer.
