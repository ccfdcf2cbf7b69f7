#pragma once
#include <type_traits>
#include <utility>

#include "render/device/device.h"
#include "render/library/library.h"
#include "render/state/devicestate.h"

/// Keeps the value in the mirror; true when it is news for the device.
template<class T>
bool VQ_RS_update(T& mirror, std::type_identity_t<T> value)
{
    return std::exchange(mirror, value) != value;
}

VQ_RS_TEXSTAGE* VQ_RS_findStage(uint32_t stage);  ///< Null, after an assertion, when there is no such stage.
bool VQ_RS_isUVChannel(uint32_t channel);         ///< Or an assertion.
VQ_Texture* VQ_RS_getShown(VQ_Texture* texture);  ///< Of an animation, the current frame.

/// The device's matrices have the layout of ours.
static_assert(sizeof(MTX) == sizeof(D3DMATRIX));
inline void VQ_RS_setTransform(D3DTRANSFORMSTATETYPE type, const MTX& matrix)
{
    g_device.d3d->SetTransform(type, reinterpret_cast<const D3DMATRIX*>(&matrix));
}
inline MTX VQ_RS_getTransform(D3DTRANSFORMSTATETYPE type)
{
    MTX matrix;
    g_device.d3d->GetTransform(type, reinterpret_cast<D3DMATRIX*>(&matrix));
    return matrix;
}
