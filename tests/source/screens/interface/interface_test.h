/// Tests of the interface derive from InterfaceTest: its contexts, texts and sets of screens are open, in a window
/// whose pixels are 10 units wide and high.
#pragma once
#include "controls/control.h"
#include "interface/layout.h"
#include "interface/screens.h"
#include "session/settings.h"
#include "session/state.h"
#include "tests/support/game_test.h"
#include "text/language.h"
#include "text/text.h"

class InterfaceTest : public GameTest
{
protected:
    InterfaceTest()
    {
        g_settings.keyboard = true;
        LANGUAGE_config();
        LANGUAGE_open();
        TEXT_config(GAMECONTEXT_getId(GAMECONTEXT_INTERFACE));
        TEXT_open();
        UIManager::Create("");
        MAIN_setGameUI(UIManager::AddUI(new UI("GAMEUI"_name)));
    }
    ~InterfaceTest() override
    {
        MAIN_setGameUI(nullptr);
        UIManager::Destroy();
        TEXT_close();
        LANGUAGE_close();
    }

    /// Reads a layout that the test writes.
    std::unique_ptr<UI_LAYFILE> Load(const std::string& text)
    {
        const char* const file = writeFile("test.slf", text);
        auto layout = std::make_unique<UI_LAYFILE>(file, "test"_name, "UI");
        layout->Load(file);
        return layout;
    }

    /// A frame with what was drawn since the last one, on black.
    std::vector<uint32_t> Draw()
    {
        GAMECONTEXT_render();
        VQ_IMMEDIATE_newFrame();
        return ReadFrame();
    }
    static uint32_t GetPixel(const std::vector<uint32_t>& frame, int x, int y) { return frame[y * WIDTH + x] | BLACK; }
};
