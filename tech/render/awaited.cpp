// Bodies for the library's own calls until the shaders and modifiers are written. Only declarations work.

#include "render/awaited.h"
#include "render/device/device.h"
#include "render/memory/memory.h"

VQ_VSHADER* VQ_DB_getVertexShader(const char*, const D3DVERTEXELEMENT9* elements)
{
    auto* shader = VQ_MEM_new<VQ_VSHADER>();
    if (SUCCEEDED(g_device.d3d->CreateVertexDeclaration(elements, &shader->declaration)))
        return shader;
    MEM_free(shader);
    return nullptr;
}

void VQ_DB_deleteVertexShader(VQ_VSHADER* shader)
{
    shader->declaration->Release();
    MEM_free(shader);
}

void VQ_DB_freeVertexShaders(bool) {}
void VQ_DB_printVertexShaders() {}
void VQ_DB_setVertexShaderPath(const char*) {}
void VQ_DB_setPixelShaderPath(const char*) {}
VQ_PShader* VQ_DB_getPixelShader(const char*)
{
    return nullptr;
}

void VQ_MODIFIER_registerAll() {}
void VQ_MODIFIER_shutdownAll() {}
VQ_MODIFIER* VQ_MODIFIER_find(uint32_t)
{
    return nullptr;
}
