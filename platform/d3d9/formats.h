/// The picture formats of the device and how OpenGL stores them.
#pragma once
#include <d3d9.h>
#include <epoxy/gl.h>

namespace direct3d {

struct PICTURE_FORMAT {
    D3DFORMAT format;
    GLenum storage;         ///< How the graphics card keeps it.
    GLenum layout, type;    ///< How the system's copy lies in memory; no type when it is made of blocks.
    UINT blockSide, bytes;  ///< Pixels along a block's side, and the bytes of a block.
    bool hasAlpha, isDepth;

    bool IsCompressed() const { return blockSide > 1; }
    UINT Pitch(UINT width) const { return (width + blockSide - 1) / blockSide * bytes; }
    UINT Size(UINT width, UINT height) const { return Pitch(width) * ((height + blockSide - 1) / blockSide); }
};

const PICTURE_FORMAT* findFormat(D3DFORMAT format);  ///< Null when the device cannot use it.
uint32_t getFormatNumber(const PICTURE_FORMAT& format);  ///< From 1 on.
const PICTURE_FORMAT& getFormat(uint32_t number);        ///< For a wrong number, some other format.

}  // namespace direct3d
