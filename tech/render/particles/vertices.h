/// What the operators that draw particles share.
#pragma once
#include "render/immediate/immediate.h"
#include "render/particles/operators.h"

struct VQPE_TEXCOORD { float u, v; };

/// Only the low 8 bits of each channel count.
inline D3DCOLOR VQPE_packColour(const VEC4& colour)
{
    const auto pack = [](float channel) { return static_cast<uint32_t>(VQPE_toInt(channel)) & 0xFF; };
    return pack(colour.w) << 24 | pack(colour.x) << 16 | pack(colour.y) << 8 | pack(colour.z);
}

inline VQ_IMMEDIATE_VERTEX VQPE_makeVertex(const VEC3& position, D3DCOLOR colour, const VQPE_TEXCOORD& uv)
{
    return {position, colour, uv.u, uv.v};
}

/// For the engine's camera alone: each one that shows the particles has batches of its own.
inline bool VQPE_beginBatch(uint32_t kind, uint64_t vertices, int32_t priority)
{
    return vertices <= UINT32_MAX && VQ_IMMEDIATE_beginTemporary(kind, false, static_cast<uint32_t>(vertices), 1,
                                                                 nullptr, priority, 0, peEngine->camera, false);
}
