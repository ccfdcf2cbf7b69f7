/// Pictures of the game as 24-bit BMP files: one when the player presses the key, and, for making movies, one of every
/// frame while the sequence mode is on. They show the frame that was drawn last and never replace older files.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "base/files/files.h"

class SCREENSHOT
{
public:
    SCREENSHOT(const char* folder, const char* baseName) : m_folder(folder), m_baseName(baseName) {}
    ~SCREENSHOT() { ReleaseSurface(); }
    SCREENSHOT(const SCREENSHOT&) = delete;

    void Update();  ///< Once a frame.
    bool IsSequence() const { return m_isSequence; }
    /// However long its files take, each frame of a sequence lasts so long for the screens, and so long for the game.
    static constexpr float SEQUENCE_SECONDS = 1.0f / 15, SEQUENCE_GAME_SECONDS = 1.0f / 30;
    void SetSequence(bool on);
    bool WriteBmp(const char* fileName);  ///< False, with a log line and without a file, when there is no picture.
    void ReleaseSurface();

private:
    void TakeShot();
    bool SkipFiles(char (&name)[FILE_MAX_FILENAME]);
    void TakeSequenceFrame();
    bool captureImage();
    bool PrepareSurface(const D3DSURFACE_DESC& frame);

    const char* const m_folder;
    const char* const m_baseName;
    uint32_t m_shot = 0;
    bool m_isSequence = false;
    uint32_t m_sequence = 0, m_sequenceFrame = 0;
    IDirect3DSurface9* m_surface = nullptr;  ///< Receives the picture; kept between shots.
    D3DSURFACE_DESC m_description{};         ///< Of the surface.
};

void SCREENSHOT_open();
SCREENSHOT* SCREENSHOT_get();  ///< Null while the module is closed.
void SCREENSHOT_close();
