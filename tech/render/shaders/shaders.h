/// Vertex and pixel programs from files, and vertex declarations. Each is made once and shared: by name and
/// declaration, or by the declaration alone. A file that is missing or damaged is reported once; what is drawn with it
/// takes the fixed functions.
/// Life cycle: VQ_SHADER_open and VQ_SHADER_close belong to the library. Any thread, if it holds the device while it
/// loads.
#pragma once
#include <cstdint>
#include <d3d9.h>

#include "render/resources/resources.h"

/// A vertex declaration, with or without a program.
struct VQ_VSHADER {
    char* name;  ///< The program's full path; null without one.
    uint32_t nameHash;
    uint32_t references;
    VQ_VSHADER* next;
    uint32_t elementCount;  ///< With the end mark.
    D3DVERTEXELEMENT9* elements;
    IDirect3DVertexDeclaration9* declaration;
    IDirect3DVertexShader9* shader;  ///< Shared by all declarations for it; null without a program.
};

struct VQ_PShader : VQ_BaseResource {
    char* name;
    VQ_PShader* next;
    IDirect3DPixelShader9* shader;

    IDirect3DPixelShader9* _getD3DHandle() const { return shader; }
};

void VQ_SHADER_open();
void VQ_SHADER_close();

// ---- Where programs lie ----
void VQ_DB_setVertexShaderPath(const char* folder);
const char* VQ_DB_getVertexShaderPath();
void VQ_DB_setPixelShaderPath(const char* folder);
const char* VQ_DB_getPixelShaderPath();

// ---- Each `get` adds a reference, each `delete` drops one; the last one frees the record ----
/// The name may be null. Null when the device refuses the elements, which come from files.
VQ_VSHADER* VQ_DB_getVertexShader(const char* fileName, const D3DVERTEXELEMENT9* elements);
void VQ_DB_deleteVertexShader(VQ_VSHADER* shader);
VQ_PShader* VQ_DB_getPixelShader(const char* name);  ///< Without folder and extension.
void VQ_DB_deletePixelShader(VQ_PShader* shader);
void VQ_DB_printVertexShaders();
void VQ_DB_freeVertexShaders(bool print);  ///< Those without a reference.
/// Makes what the device holds of a record anew, from the record's own elements and file. False: it stays as it was.
bool VQ_DB_recreateVertexShader(VQ_VSHADER* shader, const D3DVERTEXELEMENT9* elements, const char* name);

/// A pixel program of the library's own, from its text; it is the caller's. A wrong one stops the program.
IDirect3DPixelShader9* VQ_SHADER_assemble(const char* text, const char* error);
