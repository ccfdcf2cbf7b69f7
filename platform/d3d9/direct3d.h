/// What every device can do.
#pragma once
#include <d3d9.h>

namespace direct3d {

constexpr UINT MAX_TEXTURE_SIDE = 16384;  ///< OpenGL 4.5 promises as much.

D3DCAPS9 describeCaps();

}  // namespace direct3d
