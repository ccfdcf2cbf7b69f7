#include "levels/loadingscreen.h"

#include <iterator>

#include "render/immediate/immediate.h"
#include "render/textures/textures.h"
#include "scenery/screenquads.h"
#include "text/fonts.h"
#include "text/language.h"
#include "text/text.h"

namespace {

constexpr float SCREEN_WIDTH = 640, LOGO_WIDTH = 420;
constexpr VQ_RECTANGLE SCREEN = {0, 0, SCREEN_WIDTH, 480};
constexpr VQ_RECTANGLE BACKGROUNDS[] = {{0, 176, 256, 304}, {256, 176, 512, 304}, {512, 176, SCREEN_WIDTH, 304}};

/// From the back to the front.
enum LAYER : int32_t { LAYER_BLACK, LAYER_LOGO, LAYER_BACKGROUNDS, LAYER_TEXT };

/// Without a texture it is black.
void draw(LAYER layer, const VQ_RECTANGLE& place, VQ_Texture* texture)
{
    constexpr D3DCOLOR BLACK = 0xFF000000, WHITE = 0xFFFFFFFF;
    SCREEN_drawQuad(place, texture, texture ? WHITE : BLACK, layer);
}

}  // namespace

LEVEL_LOADING_SCREEN::LEVEL_LOADING_SCREEN()
    : m_font(FONT_get("UI\\FONTS\\impact")),
      m_backgrounds{VQ_DB_getTexture("ui\\textures\\loading_bgd0"), VQ_DB_getTexture("ui\\textures\\loading_bgd1"),
                    VQ_DB_getTexture("ui\\textures\\loading_bgd2")},
      m_logo(VQ_DB_getTexture("ui\\textures\\loading_logo"))
{
}

LEVEL_LOADING_SCREEN::~LEVEL_LOADING_SCREEN()
{
    for (VQ_Texture* texture : m_backgrounds)
        VQ_DB_deleteTexture(texture);
    VQ_DB_deleteTexture(m_logo);
    FONT_release(m_font);
}

void LEVEL_LOADING_SCREEN::Draw(float seconds)
{
    constexpr float SPEED = 75;
    constexpr int32_t LOADING = 12;
    draw(LAYER_BLACK, SCREEN, nullptr);
    for (const float left : {m_offset, m_offset + SCREEN_WIDTH})
        draw(LAYER_LOGO, {left, 135, left + LOGO_WIDTH, 345}, m_logo);
    for (size_t i = 0; i < std::size(BACKGROUNDS); ++i)
        draw(LAYER_BACKGROUNDS, BACKGROUNDS[i], m_backgrounds[i]);
    m_offset -= seconds * SPEED;
    if (m_offset < -LOGO_WIDTH)
        m_offset += SCREEN_WIDTH;

    TEXT_setState({.font = m_font,
                   .colour = {1, 1, 1, 1},
                   .flags = TEXT_CENTRE,
                   .wrap = true,
                   .boxMode = true,
                   .x = 192,
                   .y = 370,
                   .width = 256,
                   .height = 20,
                   .scale = 1,
                   .layer = LAYER_TEXT});
    TEXT_print(192, 370, LANGUAGE_getString(LOADING));
}
