#include "Base/render.h"

#include "Base/interface.h"
#include "Base/showcase.h"
#include "base/debug/debug.h"
#include "render/contexts/contexts.h"
#include "render/debugdraw/plot.h"
#include "render/debugdraw/text.h"
#include "render/device/device.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"

bool MAIN_openRender()
{
    if (!VQLIB_open())
        return false;
    DEBUG_setTextOffset(8, 8);
    VQ_D3D_setGamma(0.5f);
    VQ_setBloomAllowed(false);
    VQ_setScreenSurfaces(false);
    VQ_setTextureDetail(0);
    VQ_IMMEDIATE_open({.handles = 180, .temporaryBytes = 0xA0000, .persistentBytes = 0x40000},
                      {.handles = 5000, .temporaryBytes = 614400, .persistentBytes = 0xA0000}, 128);
    VQ_IMMEDIATE_newFrame();
    VQ_CONTEXT_openChain();
    VQ_PLOT_open(1000, 12000, 4000);
    VQ_TEXT_open("$(VQ)/arial", {}, 2048, 16384);
    SHOWCASE_open();
    INTERFACE_open();
    return true;
}

void MAIN_closeRender()
{
    INTERFACE_close();
    SHOWCASE_close();
    VQ_CONTEXT_closeAll();
    VQ_TEXT_close();
    VQ_PLOT_close();
    VQ_IMMEDIATE_close();
    VQLIB_close();
}
