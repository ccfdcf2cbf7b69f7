/// Vertex and pixel programs from files, and vertex declarations. Each is made once and shared: by name and
/// declaration, or by the declaration alone. Main thread, or a loading thread that holds the device.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "render/resources/resources.h"

/// A vertex declaration, with or without a program.
struct VQ_VSHADER {
    char* name;  ///< The program's full path; null without one.
    uint16_t references;
    VQ_VSHADER* next;
    VQ_VSHADER* codeOwner;  ///< The record whose program this one shares; null: its own, or none.
    void* program;
    uint32_t elementCount;  ///< With the end mark.
    D3DVERTEXELEMENT9* elements;
    IDirect3DVertexDeclaration9* declaration;
    IDirect3DVertexShader9* shader;  ///< Null: only a declaration.
};

struct VQ_PShader : VQ_BaseResource {
    char* name;
    uint16_t references;
    VQ_PShader* next;
    IDirect3DPixelShader9* shader;

    IDirect3DPixelShader9* _getD3DHandle() const { return shader; }
};

// ---- Each `get` adds a reference, each `delete` drops one; the last one frees the record ----
/// The name may be null. Null when the device refuses the elements, which come from files.
VQ_VSHADER* VQ_DB_getVertexShader(const char* fileName, const D3DVERTEXELEMENT9* elements);
void VQ_DB_deleteVertexShader(VQ_VSHADER* shader);
VQ_PShader* VQ_DB_getPixelShader(const char* name);
void VQ_DB_deletePixelShader(VQ_PShader* shader);

// ---- Where programs lie ----
void VQ_DB_setVertexShaderPath(const char* folder);
const char* VQ_DB_getVertexShaderPath();
void VQ_DB_setPixelShaderPath(const char* folder);
const char* VQ_DB_getPixelShaderPath();

// ---- For the render database ----
void VQ_DB_freeVertexShaders(bool print);  ///< Those that nobody refers to.
void VQ_DB_printVertexShaders();
