/// Stands in for screens and menus: there is no layer to show, only a camera through which texts are seen.
#pragma once
#include <cstdint>

class UI
{
public:
    static void GotoScreen(UI*, int32_t) {}
    static void HideScreens(UI*) {}
    static int32_t GetScreen(const UI*) { return -1; }
};
void UI_SYSTEM_open(const char*);
inline UI* UI_SYSTEM_getLayer(const char*, const char*)
{
    return nullptr;
}
inline void UI_SYSTEM_update(float) {}
void UI_SYSTEM_close();
