/// Turns a render pass's vertex format into the elements of a Direct3D vertex declaration.
#pragma once
#include <cstdint>
#include <d3d9.h>
#include <span>

struct VQ_MATERIAL_RPASS;

constexpr uint32_t DECLARATION_SIZE = 128;  ///< Elements of every `out`, with the end mark.

void VQ_VTXFORMAT_buildFixedDecl(const VQ_MATERIAL_RPASS* pass, D3DVERTEXELEMENT9* out);
void VQ_VTXFORMAT_buildFixedSkinDecl(const VQ_MATERIAL_RPASS* pass, int32_t weights, D3DVERTEXELEMENT9* out);
/// From a table that says what each element of the format is. Its offsets run on through all streams; what has the type
/// 0xFF is left out.
void VQ_VTXFORMAT_buildShaderDecl(const VQ_MATERIAL_RPASS* pass, std::span<const D3DVERTEXELEMENT9> table,
                                  D3DVERTEXELEMENT9* out);
void VQ_VTXFORMAT_buildShaderSkinDecl(const VQ_MATERIAL_RPASS* pass, std::span<const D3DVERTEXELEMENT9> table,
                                      int32_t weights, D3DVERTEXELEMENT9* out);
