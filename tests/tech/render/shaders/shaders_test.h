/*
 * Assembles shader text into the bytes of a program, and gives two vertex layouts, position alone
 * and position with colour, both in stream 0.
 */
#pragma once
#include <string>

#include <d3dx9.h>

#include "render/shaders/shaders.h"
#include "tests/support/render_test.h"

inline std::string assemble(const std::string& text)
{
    ID3DXBuffer *program = nullptr, *errors = nullptr;
    D3DXAssembleShader(text.data(), static_cast<UINT>(text.size()), nullptr, nullptr, 0, &program, &errors);
    EXPECT_TRUE(program) << static_cast<const char*>(errors->GetBufferPointer());
    const std::string code(static_cast<const char*>(program->GetBufferPointer()), program->GetBufferSize());
    program->Release();
    return code;
}

constexpr D3DVERTEXELEMENT9 POSITION = {0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0};
/* The colour begins at byte 12, after the three floats of the position. */
constexpr D3DVERTEXELEMENT9 COLOUR = {0, 12, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0};
constexpr D3DVERTEXELEMENT9 PLAIN[] = {POSITION, D3DDECL_END()}, COLOURED[] = {POSITION, COLOUR, D3DDECL_END()};
