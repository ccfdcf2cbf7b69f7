#include "main/screenshot.h"

#include <cstdio>
#include <cstring>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "controls/control.h"
#include "render/device/device.h"
#include "render/drawing/drawing.h"

namespace {

constinit SCREENSHOT* s_screenshot = nullptr;

#pragma pack(push, 1)
struct BMP_HEADER {
    char signature[2] = {'B', 'M'};
    uint32_t fileSize = 0;
    uint32_t reserved = 0;
    uint32_t pixelOffset = sizeof(BMP_HEADER);
    uint32_t informationSize = 40;
    uint32_t width, height;
    uint16_t planes = 1, bitsPerPixel = 24;
    uint32_t unused[6] = {};
};
#pragma pack(pop)
static_assert(sizeof(BMP_HEADER) == 54);

bool check(HRESULT result, const char* text)
{
    return DEBUG_require(SUCCEEDED(result), "hr==D3D_OK", "%s", text);
}

/// Rows of whole words, the lowest first.
void copyPixels(const D3DSURFACE_DESC& description, const D3DLOCKED_RECT& locked, char* destination)
{
    const uint32_t padding = description.Width % 4;  // the bytes that 3 x width lacks
    for (uint32_t row = description.Height; row-- > 0;) {
        const auto* pixel = static_cast<const char*>(locked.pBits) + size_t{row} * locked.Pitch;
        for (uint32_t column = 0; column < description.Width; ++column, pixel += 4, destination += 3)
            std::memcpy(destination, pixel, 3);
        std::memset(destination, 0, padding);
        destination += padding;
    }
}

void removeFile(const char* name)
{
    if (FILE_exists(name))
        FILE_delete(name);
}

bool writeFile(const char* name, const void* image, uint32_t size)
{
    removeFile(name);  // writing keeps what a file holds
    FILE_PTR file(FILE_open(name, FILEFLAG_WRITE | FILEFLAG_IGNOREASSERTS));
    const bool isWritten = file && FILE_write(file.get(), image, size) == size;
    file.reset();
    if (!isWritten) {
        removeFile(name);
        DEBUG_printf("SCREENSHOT: Cannot write '%s'\n", name);
    }
    return isWritten;
}

}  // namespace

void SCREENSHOT_open()
{
    s_screenshot = new SCREENSHOT("SCREENSHOT", "screen");
}

SCREENSHOT* SCREENSHOT_get()
{
    return s_screenshot;
}

void SCREENSHOT_close()
{
    delete s_screenshot;
    s_screenshot = nullptr;
}

void SCREENSHOT::Update()
{
    if (CONTROL_readAction(CONTROL_getCurrent(), CONTROL_ACTION::SCREENSHOT, CONTROL_PRESSED))
        TakeShot();
    if (m_isSequence)
        TakeSequenceFrame();
}

void SCREENSHOT::TakeShot()
{
    char name[FILE_MAX_FILENAME];
    for (;; ++m_shot) {
        std::snprintf(name, sizeof name, "%s\\%s_%04u.bmp", m_folder, m_baseName, m_shot);
        if (!FILE_exists(name))
            break;
    }
    m_shot += WriteBmp(name);
}

/// Moves on to the first frame of the sequence that there is no file for; false when that is the one.
bool SCREENSHOT::SkipFiles(char (&name)[FILE_MAX_FILENAME])
{
    for (const uint32_t first = m_sequenceFrame;; ++m_sequenceFrame) {
        std::snprintf(name, sizeof name, "%s\\%s__%04u_%06u.bmp", m_folder, m_baseName, m_sequence, m_sequenceFrame);
        if (!FILE_exists(name))
            return m_sequenceFrame != first;
    }
}

void SCREENSHOT::TakeSequenceFrame()
{
    char name[FILE_MAX_FILENAME];
    SkipFiles(name);
    m_sequenceFrame += WriteBmp(name);
}

void SCREENSHOT::SetSequence(bool on)
{
    if (m_isSequence && !on)
        ++m_sequence;
    // Those of earlier runs follow each other: each begins with the frame after the last one's.
    char name[FILE_MAX_FILENAME];
    while (!m_isSequence && on && SkipFiles(name))
        ++m_sequence;
    m_isSequence = on;
}

bool SCREENSHOT::WriteBmp(const char* fileName)
{
    if (!captureImage())
        return false;
    const BMP_HEADER header{.width = m_description.Width, .height = m_description.Height};
    const size_t rowSize = (size_t{3} * header.width + 3) / 4 * 4;
    const size_t size = sizeof header + rowSize * header.height;
    const MEM_PTR<char> file(static_cast<char*>(MEM_doAlloc(size, MEM_TOPDOWN)));
    D3DLOCKED_RECT locked;
    if (!file || !check(m_surface->LockRect(&locked, nullptr, D3DLOCK_READONLY),
                        "SCREENSHOT::captureImage -> Cannot lock temporary surface for direct access\n"))
        return false;
    std::memcpy(file.get(), &header, sizeof header);
    copyPixels(m_description, locked, file.get() + sizeof header);
    check(m_surface->UnlockRect(), "SCREENSHOT::captureImage -> Cannot unlock temporary surface\n");

    if (!DIR_exists(m_folder))
        DIR_create(m_folder);
    return writeFile(fileName, file.get(), static_cast<uint32_t>(size));
}

/// Copies the last frame into the surface.
bool SCREENSHOT::captureImage()
{
    IDirect3DSurface9* frame = VQ_RENDER_getFrameColour();
    D3DSURFACE_DESC description;
    frame->GetDesc(&description);
    if (description.Format != D3DFMT_A8R8G8B8 && description.Format != D3DFMT_X8R8G8B8) {
        DEBUG_printf("SCREENSHOT::captureImage -> Unsupported video mode (only supports 32bit modes)\n");
        return false;
    }
    return PrepareSurface(description) && check(g_device.d3d->GetRenderTargetData(frame, m_surface),
                                                "SCREENSHOT::captureImage -> Cannot copy screen image\n");
}

bool SCREENSHOT::PrepareSurface(const D3DSURFACE_DESC& frame)
{
    if (m_surface && m_description.Width == frame.Width && m_description.Height == frame.Height &&
        m_description.Format == frame.Format)
        return true;
    ReleaseSurface();
    m_description = frame;
    return check(g_device.d3d->CreateOffscreenPlainSurface(frame.Width, frame.Height, frame.Format, D3DPOOL_SYSTEMMEM,
                                                           &m_surface, nullptr),
                 "SCREENSHOT::captureImage -> Cannot create surface\n");
}

void SCREENSHOT::ReleaseSurface()
{
    if (m_surface)
        m_surface->Release();
    m_surface = nullptr;
}
