/// Turns a render pass's vertex format into the elements of a Direct3D vertex declaration.
#pragma once
#include <cstdint>
#include <d3d9.h>

struct VQ_MATERIAL_RPASS;

constexpr uint32_t DECLARATION_SIZE = 128;  ///< Elements of every `out`, with the end mark.

void VQ_VTXFORMAT_buildFixedDecl(const VQ_MATERIAL_RPASS* pass, D3DVERTEXELEMENT9* out);
void VQ_VTXFORMAT_buildFixedSkinDecl(const VQ_MATERIAL_RPASS* pass, int32_t weights, D3DVERTEXELEMENT9* out);
