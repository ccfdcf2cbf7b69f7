#include <cstring>

#include "render/library/library.h"
#include "render/state/devicestate.h"

void _D3D_VQ_RENDER_resync()
{
    // Bytes that no setter is ever given: each of them calls the device once.
    std::memset(static_cast<void*>(&vq.rs), 0xFF, sizeof vq.rs);
    _D3D_VQ_RENDER_resetState();
}
