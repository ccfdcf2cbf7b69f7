// Text: a page on the screen, and a text by its number.
#include <unordered_map>

#include "bench/support/comparison.h"
#include "bench/support/render_stage.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "tests/tech/render/textures/wimfile.h"
#include "tests/tech/text/database_file.h"
#include "text/fontfile.h"
#include "text/fonts.h"
#include "text/language.h"
#include "text/text.h"

#if __has_include(<imgui.h>)
#include <imgui.h>
#endif

namespace {

constexpr int PAGE_LENGTH = 1000;
constexpr float PAGE_WIDTH = 600;

/// Words of one to nine letters.
std::u16string makePage()
{
    // The square of i leaves 4 when divided by 7 exactly where i % 7 is 2 or 5, so spaces fall at
    // 2, 5, 9, 12 and so on. The page is therefore the same in each run and has regular places to
    // wrap.
    std::u16string page;
    for (int i = 0; i < PAGE_LENGTH; ++i)
        page += i * i % 7 == 4 ? u' ' : static_cast<char16_t>('a' + i % 26);
    return page;
}

// ---- A page of 1000 glyphs, wrapped ---------------------------------------------------------------------------------

std::string makeFontFile()
{
    // Codes 32 to 126 make 95 records. The counter is unsigned but stops at 31, so it cannot wrap
    // below zero.
    constexpr uint16_t FIRST = 32, LAST = 126;
    std::string glyphs;
    for (uint16_t code = LAST; code >= FIRST; --code)
        append<FONT_GLYPH_RECORD>(glyphs, {.code = code, .x = code, .width = 8, .height = 13, .advanceEdge = 7});
    // The records overwrite as many bytes as they hold, from offset 32, so the string keeps its
    // length if makeFont returned at least that much.
    return makeFont(LAST - FIRST + 1, {.width = 256, .height = 64}).replace(32, glyphs.size(), glyphs);
}

struct TEXT_STAGE : RENDER_STAGE {
    TEXT_STAGE()
    {
        VQ_IMMEDIATE_open({.handles = 100, .temporaryBytes = 1 << 20, .persistentBytes = 0}, {}, 100);
        VQ_CONTEXT_openChain();
        TEXT_config(VQ_CONTEXT_create("Interface"));
        TEXT_open();
        // The temporary stream is destroyed at the end of this statement, which flushes and closes
        // the file before FONT_get is called.
        std::ofstream("page.wff", std::ios::binary) << makeFontFile();
        font = FONT_get("page");
        TEXT_setFont(font);
    }
    // Undoes the constructor in reverse: the font first, the immediate buffers last.
    ~TEXT_STAGE()
    {
        FONT_release(font);
        TEXT_close();
        VQ_CONTEXT_closeAll();
        VQ_IMMEDIATE_close();
    }
    FONT* font;
};

void printPage(benchmark::State& state)
{
    const TEXT_STAGE stage;
    const std::u16string page = makePage();
    TEXT_setBoxMode(true);
    TEXT_setWrap(true);
    TEXT_setBox(0, 0, PAGE_WIDTH, 400);
    for (auto _ : state) {
        // The new frame is inside the timed loop, so its cost counts, as the reset of the draw
        // list does for ImGui.
        VQ_IMMEDIATE_newFrame();
        TEXT_print(0, 0, page.c_str());
    }
}

#if __has_include(<imgui.h>)
void printImguiPage(benchmark::State& state)
{
    ImGui::CreateContext();
    ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    const ImFont* font = atlas.AddFontDefault();
    atlas.Build();
    const std::u16string wide = makePage();
    // Narrowing to char loses nothing, because makePage yields only spaces and the letters a to z.
    const std::string page(wide.begin(), wide.end());
    ImDrawList list(ImGui::GetDrawListSharedData());
    for (auto _ : state) {
        // Without the reset the vertices of each round would pile up. It also clears the texture
        // and clip stacks, so both are pushed again before the text.
        list._ResetForNewFrame();
        list.PushTextureID(atlas.TexID);
        list.PushClipRect({0, 0}, {PAGE_WIDTH, 400});
        list.AddText(font, 13, {0, 0}, 0xFFFFFFFF, page.data(), page.data() + page.size(), PAGE_WIDTH);
        benchmark::DoNotOptimize(list.VtxBuffer.Data);
    }
    state.SetItemsProcessed(list.VtxBuffer.Size);
}
#else
// Without the header the name is a null pointer, so the table below compiles unchanged.
constexpr void (*printImguiPage)(benchmark::State&) = nullptr;
#endif

const COMPARISON s_printing("print a page of 1000 glyphs", {{"TEXT_print", printPage}, {"Dear ImGui", printImguiPage}});

// ---- One of 15 databases' texts -------------------------------------------------------------------------------------

constexpr uint32_t DATABASES = 15, TEXTS = 60;  // In each.

uint32_t chooseText(uint32_t turn)
{
    // The product wraps at 32 bits and the remainder lies in 0 to 899, so it is always a loaded
    // number. Turn 0 gives 0, turn 1 gives 61 (database 1, row 1) and turn 2 gives 226 (database
    // 3, row 46).
    return turn * 2654435761u % (DATABASES * TEXTS);
}

void findText(benchmark::State& state)
{
    LANGUAGE_config();
    LANGUAGE_open();
    // Database d holds the numbers from 60 * d to 60 * d + 59, so no number occurs in two files.
    for (uint32_t database = 0; database < DATABASES; ++database) {
        std::vector<TEXT_ROW> rows;
        for (uint32_t i = 0; i < TEXTS; ++i)
            rows.push_back({database * TEXTS + i, u"text"});
        const std::string name = "texts" + std::to_string(database) + ".tdb";
        std::ofstream(name, std::ios::binary) << makeDatabase(rows);
        LANGUAGE_loadDatabase(name.c_str(), database == 0);
    }
    uint32_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(LANGUAGE_getString(chooseText(turn++)));
    LANGUAGE_close();
}

void findInMap(benchmark::State& state)
{
    std::unordered_map<uint32_t, const char16_t*> texts;
    for (uint32_t i = 0; i < DATABASES * TEXTS; ++i)
        texts[i] = u"text";
    uint32_t turn = 0;
    // The result of find is used unchecked, which holds because each number chooseText can return
    // was inserted above.
    for (auto _ : state)
        benchmark::DoNotOptimize(texts.find(chooseText(turn++))->second);
}

const COMPARISON s_finding("find a text", {{"LANGUAGE_getString", findText}, {"std::unordered_map", findInMap}});

}  // namespace
