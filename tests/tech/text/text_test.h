/// A screen of 16 x 9 characters: each glyph of the test's font is a square of its own colour, 4 x 5 pixels with the gaps
/// around it, so that what was printed can be read from the frame.
#pragma once
#include <cstring>
#include "render/cameras/cameras.h"
#include "render/contexts/contexts.h"
#include "render/immediate/immediate.h"
#include "tests/support/render_test.h"
#include "tests/tech/render/textures/wimfile.h"
#include "text/fontfile.h"
#include "text/fonts.h"
#include "text/text.h"

// The text goes through a real font, context and camera and comes back as a string. GLYPHS is the
// key that both ends share: MakeFontFile paints each square in its letter's colour, and FindLetter
// turns a sampled pixel back into the letter. A test prints first and then calls ReadScreen, which
// draws and reads the frame.
class TextTest : public RenderTest
{
protected:
    static constexpr int CELL_WIDTH = 4, CELL_HEIGHT = 5;
    static constexpr uint8_t SIDE = 3;
    // The colours must differ, since FindLetter returns the first match. A space has colour 0, so
    // its texels are the same as the empty gaps.
    static constexpr struct { char letter; uint32_t colour; } GLYPHS[] = {
        {'c', BLUE}, {'a', RED}, {'.', WHITE}, {' ', 0}, {'b', GREEN}};

    TextTest()
    {
        VQ_IMMEDIATE_open({.handles = 100, .temporaryBytes = 1 << 20, .persistentBytes = 0}, {}, 100);
        VQ_CONTEXT_openChain();
        TEXT_config(VQ_CONTEXT_create("Interface"));
        TEXT_open();
        m_font = FONT_get(WriteFont("letters").c_str());
        TEXT_setFont(m_font);
        m_camera = VQ_CAMERA_init(vqResources.cameras.New<VQ_Camera>(), 1, 0, 0, 10, false);
        m_camera->mode |= VQ_CAMERA_ORTHO;
        VQ_CAMERA_setOrthoSize(m_camera, WIDTH / 2.0f, HEIGHT / 2.0f);
        m_camera->matrix = {{{-1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 1, 0}, {WIDTH / 2.0f, HEIGHT / 2.0f, -1, 1}}};
    }
    // Undoes the constructor in reverse: the font is released while the text system is still open,
    // and the contexts close before the immediate renderer.
    ~TextTest() override
    {
        VQ_CAMERA_destroy(m_camera);
        vqResources.cameras.freeResource(m_camera);
        FONT_release(m_font);
        TEXT_close();
        VQ_CONTEXT_closeAll();
        VQ_IMMEDIATE_close();
    }

    /// With the glyphs out of order. Returns the name to load it by.
    std::string WriteFont(const std::string& name)
    {
        const std::string file = writeFile(name + ".wff", MakeFontFile());
        return file.substr(0, file.rfind('.'));
    }
    static std::string MakeFontFile()
    {
        // Five glyphs of 4 columns give a strip 20 texels wide and 3 high, which is 240 bytes at 4
        // bytes a texel.
        const uint16_t count = std::size(GLYPHS), width = count * CELL_WIDTH;
        std::string texels(width * SIDE * 4, '\0'), glyphs;
        for (uint16_t i = 0; i < count; ++i) {
            const uint16_t x = i * CELL_WIDTH;
            append<FONT_GLYPH_RECORD>(glyphs, {.code = static_cast<char16_t>(GLYPHS[i].letter),
                                        .x = x,
                                        .width = SIDE,
                                        .height = SIDE,
                                        .unused = 7,
                                        .yOffset = -1,
                                        .advanceEdge = SIDE});
            // Texel 5 of the second glyph is in row 1, column 2, so it goes to byte (20 + 4 + 2) *
            // 4 = 104. The fourth column of a cell is not written and stays a gap.
            for (int texel = 0; texel < SIDE * SIDE; ++texel)
                std::memcpy(&texels[(texel / SIDE * width + x + texel % SIDE) * 4], &GLYPHS[i].colour, 4);
        }
        std::string file = makeFont(count, {.width = width, .height = SIDE, .texels = texels});
        file[8] = 3, file[9] = CELL_HEIGHT - 3;
        // Replaces as many bytes as the records take, so whatever follows them keeps its place.
        return file.replace(32, glyphs.size(), glyphs);
    }

    /// Draws what was printed, and forgets it. Rows end with '/'; what is dark at the end of rows and screen is left out.
    std::string ReadScreen()
    {
        VQ_RENDER_beginFrame();
        VQ_RENDER_beginCamera(nullptr);
        VQ_RENDER_clear(0, 0, 0, 1, 1, 1);
        VQ_CAMERA_update(m_camera);
        VQ_IMMEDIATE_sort(VQ_CONTEXT_find(0), m_camera);
        VQ_IMMEDIATE_renderSorted(VQ_MATERIAL_PRIORITY_DRAWFIRST, VQ_MATERIAL_PRIORITY_DRAWLAST);
        VQ_IMMEDIATE_newFrame();
        const std::vector<uint32_t> frame = ReadFrame();
        std::string screen;
        for (int y = CELL_HEIGHT / 2; y < HEIGHT; y += CELL_HEIGHT) {
            for (int x = 1; x < WIDTH; x += CELL_WIDTH)
                screen += FindLetter(frame[y * WIDTH + x]);
            // The search stops at the '/' of the row before, so earlier rows stay whole. If the
            // first row is blank nothing is found, and npos + 1 wraps to 0, which erases it.
            screen.erase(screen.find_last_not_of(' ') + 1);
            screen += '/';
        }
        // The same wrap makes a dark screen an empty string.
        return screen.substr(0, screen.find_last_not_of('/') + 1);
    }

    FONT* m_font;
    VQ_Camera* m_camera;

private:
    static char FindLetter(uint32_t colour)
    {
        for (const auto& glyph : GLYPHS)
            if (glyph.colour == colour)
                return glyph.letter;
        // A question mark makes a pixel of an unexpected colour visible in the compared string.
        return colour == BLACK ? ' ' : '?';
    }
};
