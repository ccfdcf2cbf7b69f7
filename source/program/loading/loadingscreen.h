/// What is seen while a level loads: a picture that moves behind another one with openings, and a text.
#pragma once

struct FONT;
struct VQ_Texture;

class LEVEL_LOADING_SCREEN
{
public:
    LEVEL_LOADING_SCREEN();
    ~LEVEL_LOADING_SCREEN();
    LEVEL_LOADING_SCREEN(const LEVEL_LOADING_SCREEN&) = delete;
    LEVEL_LOADING_SCREEN& operator=(const LEVEL_LOADING_SCREEN&) = delete;

    void Draw(float seconds);  ///< Once a frame.

private:
    FONT* m_font;
    VQ_Texture *m_backgrounds[3], *m_logo;
    float m_offset = 110;  ///< Of the logo, which moves to the left.
};
