// Compiled vertex and pixel programs, and their mixtures with the fixed functions.
#include "device_test.h"

#include <cstring>
#include <d3dx9.h>

// Programs are written as assembler text, assembled when the test runs, and bound to the device.
// They stay bound until another one or null is set, so one test can mix them with the fixed
// functions.
class ProgramTest : public DeviceTest
{
protected:
    // Returns a buffer that the caller must release. If the text has an error, the test fails with
    // the text and the assembler's message.
    static ID3DXBuffer* Assemble(const char* text)
    {
        ID3DXBuffer *program = nullptr, *errors = nullptr;
        D3DXAssembleShader(text, std::strlen(text), nullptr, nullptr, 0, &program, &errors);
        // The message is put together only when the check fails, so `errors` is not touched after
        // a success, when it is null.
        EXPECT_TRUE(program) << text << static_cast<const char*>(errors->GetBufferPointer());
        return program;
    }

    void SetVertexProgram(const char* text)
    {
        ID3DXBuffer* program = Assemble(text);
        IDirect3DVertexShader9* shader = nullptr;
        ASSERT_EQ(device->CreateVertexShader(static_cast<DWORD*>(program->GetBufferPointer()), &shader), D3D_OK);
        device->SetVertexShader(shader);
        // The device keeps its own reference to the bound program, so ours can go at once.
        shader->Release();
        program->Release();
    }

    void SetPixelProgram(const char* text)
    {
        ID3DXBuffer* program = Assemble(text);
        IDirect3DPixelShader9* shader = nullptr;
        ASSERT_EQ(device->CreatePixelShader(static_cast<DWORD*>(program->GetBufferPointer()), &shader), D3D_OK);
        device->SetPixelShader(shader);
        shader->Release();
        program->Release();
    }

    /// Draws with a vertex program that computes oD0 from v1 = (0.25, 0.5, -0.75, 1) and c1 = (0.5, 2, 0, 3).
    D3DCOLOR RunVertexProgram(const std::string& lines, const std::string& version = "vs_1_1")
    {
        // The lines of a case stand between the declarations and the write of the position. They
        // may use several instructions and temporary registers, but must leave their result in
        // oD0.
        SetVertexProgram((version + "\ndcl_position v0\ndcl_normal v1\n" + lines + "\nmov oPos, v0\n").c_str());
        const float constants[] = {0.5f, 2, 0, 3};
        // Sets c1 alone. A case that needs other constants defines them in its own text.
        device->SetVertexShaderConstantF(1, constants, 1);
        struct VERTEX {
            D3DVECTOR place, normal;
        };
        // One triangle covers the whole picture and its corners have the same normal, so
        // interpolation cannot change the result at the pixel that is read.
        const VERTEX corners[] = {{{-1, 3, 0}, {0.25f, 0.5f, -0.75f}},
                                  {{3, -1, 0}, {0.25f, 0.5f, -0.75f}},
                                  {{-1, -1, 0}, {0.25f, 0.5f, -0.75f}}};
        device->SetFVF(D3DFVF_XYZ | D3DFVF_NORMAL);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof *corners), D3D_OK);
        return ReadBackBuffer().at(8, 8);
    }
};

TEST_F(ProgramTest, VertexInstructions)
{
    // Results are ARGB, with each channel cut to 0 to 1 and scaled to 255. For "mad oD0, v1, c1,
    // v1.x", x is 0.25 * 0.5 + 0.25 = 0.375, or 0x60; y is 0.5 * 2 + 0.25, which is cut to 0xFF; z
    // is 0 + 0.25, or 0x40; w is 3.25, again 0xFF. In the last case the address is -3, and -3 + 1
    // lies before the first constant, which reads as 0.
    const struct { const char* lines; D3DCOLOR result; } cases[] = {
        {"mov oD0, v1", 0xFF408000},                         // What lacks reads 0, 0, 0, 1; colours end at 0 and 1.
        {"mov oD0, -v1.zxyw", 0x00BF0000},
        {"mov oD0, c1\nmov oD0.xw, v1.y", 0x8080FF00},
        {"add oD0, v1, c1.x", 0xFFBFFF00},
        {"sub oD0, c1.x, v1", 0x004000FF},
        {"mul oD0, v1, c1", 0xFF20FF00},
        {"mad oD0, v1, c1, v1.x", 0xFF60FF40},
        {"rcp oD0, c1.y", 0x80808080},
        {"rsq oD0.xyz, c1.y\nmov oD0.w, v1.w", 0xFFB4B4B4},
        {"dp3 oD0, v1, v1", 0xDFDFDFDF},
        {"dp4 oD0, v1, c1.x", 0x80808080},
        {"min oD0, v1, c1.x", 0x80408000},
        {"max oD0, v1, c1.x", 0xFF808080},
        {"slt oD0, v1, c1.x", 0x00FF00FF},
        {"sge oD0, v1, c1.x", 0xFF00FF00},
        {"exp oD0, v1.z", 0x98989898},
        {"log oD0, v1.y\nadd oD0, c1.y, -c1.x", 0xFFFFFFFF},
        {"expp r0, v1.x\nmul oD0, r0, c1.x", 0x80802098},
        {"logp r0, c1.w\nmul oD0, r0, c1.x", 0x8080BFCA},    // 3 = 1.5 x 2
        {"frc r0.xy, -v1\nmov oD0, c1.z\nmov oD0.xy, r0", 0x00BF8000},
        {"lit oD0, v1.xyyw", 0xFFFF4080},
        {"dst oD0, v1, v1", 0xFFFF4000},
        {"def c7, 0.5, 0, 0, 1\ndef c8, 0, 0.5, 0, 0\ndef c9, 1, 0, 0, 0\nmov r0, c1.z\nmov r0.w, v1.w\n"
         "m3x3 r0.xyz, v1, c7\nmov oD0, r0", 0xFF204040},
        {"mov a0.x, c1.x\nmov oD0, c[a0.x]", 0xFF80FF00},    // 0.5 is nearer to 1.
        {"mov a0.x, -c1.w\nmov oD0, c[a0.x + 1]\nmov oD0.w, v1.w", 0xFF000000},
    };
    for (const auto& [lines, result] : cases)
        EXPECT_TRUE(isNear(RunVertexProgram(lines), result, 1)) << lines;
}

TEST_F(ProgramTest, InstructionsOfTheSecondVertexVersion)
{
    // The loop case starts aL at 6 and runs twice in steps of 1, so c[aL + 1] is c7 and then c8,
    // which add up to (0.25, 0.5, 0, 1). In the case with "call", b0 has not been set and counts
    // as false; l1 runs twice and gives 2 * 0.25 = 0.5. That case writes oPos itself, because the
    // line that is appended to the text lands behind its label.
    const struct {
        const char* lines;
        D3DCOLOR result;
    } cases[] = {
        {"abs oD0, v1", 0xFF4080BF},
        {"pow oD0, v1.x, c1.x", 0x80808080},
        {"lrp oD0, c1.x, v1, c1", 0xFF60FF00},
        {"crs r0.xyz, v1, c1\nmov r0.w, v1.w\nmov oD0, r0", 0xFFFF0040},
        {"nrm r0, v1\nmov oD0, r0", 0xFF448800},
        {"sgn oD0, v1, r0, r1", 0xFFFFFF00},
        {"def c7, 0, 0, 0, 0\nsincos r0.xy, c1.z, c7, c7\nmov r0.zw, v1.w\nmov oD0, r0", 0xFFFF00FF},
        {"logp oD0, c1.y", 0xFFFFFFFF},
        {"expp oD0, -c1.y", 0x40404040},
        {"mova a0.yw, c1.x\nmov oD0, c[a0.w]", 0xFF80FF00},
        {"defi i0, 3, 0, 0, 0\nmov r0, c1.z\nrep i0\nadd r0, r0, v1.x\nendrep\nmov oD0, r0", 0xBFBFBFBF},
        {"defi i0, 2, 6, 1, 0\ndef c7, 0.25, 0, 0, 0\ndef c8, 0, 0.5, 0, 1\nmov r0, c1.z\n"
         "loop aL, i0\nadd r0, r0, c[aL + 1]\nendloop\nmov oD0, r0",
         0xFF408000},
        {"defb b3, 1\nif b3\nmov oD0, c1.x\nelse\nmov oD0, c1.z\nendif", 0x80808080},
        {"defb b3, 1\nif !b3\nmov oD0, c1.x\nelse\nmov oD0, c1.z\nendif", 0},
        {"mov r0, c1.z\ncall l1\ncallnz l1, b0\ncall l1\nmov oD0, r0\nmov oPos, v0\nret\n"
         "label l1\nadd r0, r0, v1.x",
         0x80808080},
    };
    for (const auto& [lines, result] : cases)
        EXPECT_TRUE(isNear(RunVertexProgram(lines, "vs_2_0"), result, 1)) << lines;
}

/// Texture 0 is 0x80C04020; the others are four texels, by whose red one sees where they were read.
TEST_F(ProgramTest, PixelVersions)
{
    // With two texels each way, a coordinate below 0.5 reads left or top, and one above reads
    // right or bottom. "texreg2ar" takes alpha as u and red as v: 0x80 is 0.502 and 0xC0 is 0.753,
    // hence the right bottom texel. "texreg2gb" takes 0x40 and 0x20, which are 0.25 and 0.13,
    // hence the left top one.
    constexpr D3DCOLOR LEFT_TOP = 0xFF110000, RIGHT_TOP = 0xFF220000, LEFT_BOTTOM = 0xFF330000, RIGHT_BOTTOM = 0xFF440000;
    const struct {
        const char* program;
        D3DCOLOR result;
    } cases[] = {
        {"ps_1_1\ntex t0\ntexreg2ar t1, t0\nmov r0, t1", RIGHT_BOTTOM},
        {"ps_1_1\ntex t0\ntexreg2gb t1, t0\nmov r0, t1", LEFT_TOP},
        {"ps_1_1\ntex t0\ntexbem t1, t0\nmov r0, t1", RIGHT_BOTTOM},
        {"ps_1_1\ntex t0\ntexbeml t1, t0\nmov r0, t1", 0},
        {"ps_1_1\ntex t0\ntexm3x2pad t1, t0\ntexm3x2tex t2, t0_bx2\nmov r0, t2", RIGHT_TOP},
        {"ps_1_1\ntex t0\ntexm3x3pad t1, t0_bx2\ntexm3x3pad t2, t0\ntexm3x3tex t3, t0\nmov r0, t3", LEFT_BOTTOM},
        {"ps_1_1\ndef c0, 0, 0, 1, 0\ntex t0\ntexm3x3pad t1, t0\ntexm3x3pad t2, t0\ntexm3x3spec t3, t0, c0\n"
         "mov r0, t3",
         RIGHT_BOTTOM},
        {"ps_1_1\ntex t0\ntexm3x3pad t1, t0\ntexm3x3pad t2, t0\ntexm3x3vspec t3, t0\nmov r0, t3.a", WHITE},
        {"ps_1_2\ntex t0\ntexreg2rgb t1, t0\nmov r0, t1", RIGHT_TOP},
        {"ps_1_2\ntex t0\ntexdp3 t1, t0\nmov r0, t1", 0x80808080},
        {"ps_1_2\ntex t0\ntexdp3tex t1, t0\nmov r0, t1", RIGHT_TOP},
        {"ps_1_2\ntex t0\ntexm3x3pad t1, t0\ntexm3x3pad t2, t0\ntexm3x3 t3, t0\nmov r0, t3", 0xFF808080},
        {"ps_1_2\ntex t0\ncmp r0, t0_bx2, t0, v0", 0x80C04010},
        {"ps_1_3\ntex t0\ndp4 r0, t0, t0", 0xE4E4E4E4},
        {"ps_1_3\ntex t0\ntexm3x2pad t1, t0\ntexm3x2depth t2, t0\nmov r0, t0", 0x80C04020},
        {"ps_1_4\ntexld r0, t0\nphase\ntexld r1, r0\nmov r0, r1", RIGHT_TOP},
        {"ps_1_4\ntexcrd r1.rgb, t0\nmov_d4 r0.rgb, r1\n+mov_x8 r0.a, c0.a", 0x00202000},
        {"ps_1_4\ntexld r1, t0_dw\nmov r0, r1", RIGHT_BOTTOM},
        {"ps_1_4\ndef c1, 1, 0.25, 0.75, 1\ncnd r0, c1, v0, c1_x2", 0xC0608010},
        {"ps_1_4\ntexld r5, t0\nphase\ntexdepth r5\nbem r0.rg, v0, v0\nmov r0.ba, v0", 0xC0604010},
        {"ps_2_0\ndcl t0.xy\ndcl_2d s0\ntexld r0, t0, s0\nmov oC0, r0", 0x80C04020},
        {"ps_2_0\ndcl t0.xy\ndcl_2d s0\ndcl_2d s1\ntexld r0, t0, s0\ntexld r11, r0, s1\nmov oC0, r11", RIGHT_TOP},
        {"ps_2_0\ndef c0, 1, 1, 0, 4\ndcl_2d s1\nmov r0, c0\ntexldp r1, r0, s1\nmov oC0, r1", LEFT_TOP},
        {"ps_2_0\ndef c0, 0.25, 0.75, 0, 4\ndcl_2d s1\nmov r0, c0\ntexldb r1, r0, s1\nmov oC0, r1", LEFT_BOTTOM},
        {"ps_2_0\ndcl_2d s9\ntexld r0, t0, s9\nmov oC0, r0", 0xFF000000},
        {"ps_2_0\ndef c31, 4, 0.25, 0, 1\nrcp r0.xyz, c31.x\nmov r0.w, c31.w\nmov oC0, r0\nmov oDepth, r0.x", 0xFF404040},
        {"ps_2_0\ndef c0, 0.5, 0.25, 0, 1\ndp2add oC0, c0, c0, c0.y", 0x90909090},
        {"ps_2_0\ndcl v0\nmov r0, -v0\ntexkill r0\nmov oC0, v0", 0xFF000000},
    };
    IDirect3DTexture9* const textures[] = {MakeTexture(1, 1, {0x80C04020}),
                                           MakeTexture(2, 2, {LEFT_TOP, RIGHT_TOP, LEFT_BOTTOM, RIGHT_BOTTOM})};
    // Stage 0 gets the single texel and the stages 1 to 3 share the four texels. Higher samplers
    // stay empty, which the case with s9 relies on: it expects opaque black.
    for (UINT stage = 0; stage < 4; ++stage) {
        device->SetTexture(stage, textures[std::min(stage, 1u)]);
        // All four stages read the first set of coordinates, which is (0.5, 0.5) at the pixel
        // looked at. "texdp3" thus gives 0.5 * 0.753 + 0.5 * 0.251 = 0.502, or 0x80.
        device->SetTextureStageState(stage, D3DTSS_TEXCOORDINDEX, 0);
    }
    for (const auto& [program, result] : cases) {
        SetPixelProgram(program);
        // The case with "texkill" writes no pixel, so it must find the cleared colour there and
        // not the result of the case before it.
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF000000, 1, 0);
        EXPECT_TRUE(isNear(DrawColour(0xC0604010), result, 2)) << program;
    }
    for (IDirect3DTexture9* texture : textures)
        texture->Release();
}

TEST_F(ProgramTest, PixelInstructions)
{
    // t0 = 0x80C04020, v0 = 0xC0604010, c0 = (0.25, 0.5, -1, 0.5); what a program does not write stays black.
    const struct { const char* lines; D3DCOLOR result; } cases[] = {
        {"mov r0, t0", 0x80C04020},
        {"mul r0, t0, v0", 0x60481002},
        {"add_sat r0, t0, v0", 0xFFFF8030},
        {"sub r0, t0, v0", 0x00600010},
        {"mad r0, t0, v0, c0", 0xE0888F00},
        {"mul_x2 r0, t0, c0", 0x80604000},
        {"mov_x4 r0, v0", 0xFFFFFF40},
        {"mov_d2 r0, t0", 0x40602010},
        {"lrp r0, c0, t0, v0", 0xA0784000},
        {"dp3 r0, t0_bx2, v0", 0x05050505},
        {"dp3 r0, t0, v0", 0x5A5A5A5A},
        {"mov r0, 1-t0", 0x7F3FBFDF},
        {"mov r0, t0_bias", 0x00400000},
        {"mov r0, -t0_bx2", 0x00007FBF},
        {"mov r0, t0.a", 0x80808080},
        {"mov r0, t0.b", 0x20202020},
        {"mov r0, v0\ncnd r0, r0.a, t0, c0", 0x80C04020},
        {"mov r0, t0\nmov r0.rgb, r0.a\n+mov r0.a, r0.b", 0x20808080},  // Both read r0 as it was.
    };
    IDirect3DTexture9* texture = MakeTexture(1, 1, {0x80C04020});
    device->SetTexture(0, texture);
    for (const auto& [lines, result] : cases) {
        // The third value of c0 is written as -1.5, but constants of this version reach only from
        // -1 to 1, so the programs work with -1.
        SetPixelProgram(("ps_1_1\ndef c0, 0.25, 0.5, -1.5, 0.5\ntex t0\n" + std::string(lines)).c_str());
        EXPECT_TRUE(isNear(DrawColour(0xC0604010), result, 2)) << lines;
    }
    SetPixelProgram("ps_1_1\ntexcoord t1\nmov r0, t1");
    // Nothing is given for the second set, so it must read exactly 0, 0, 0, 1; hence no tolerance.
    EXPECT_TRUE(isNear(DrawColour(WHITE), 0xFF000000, 0)) << "coordinates that the vertices lack";
    SetPixelProgram("ps_1_1\ntexcoord t0\nmov r0, t0");
    EXPECT_TRUE(isNear(DrawColour(WHITE), 0xFF808000, 1)) << "the middle of the rectangle";
    texture->Release();
}

/// Fixed functions and programs for either half, with two textures and specular light.
TEST_F(ProgramTest, AllMixtures)
{
    // Transforms the position with the four rows in c36 to c39 and passes on colour and
    // coordinates. The specular colour comes from c0 and not from the vertices, so it shows which
    // pixel half makes use of it.
    static constexpr char VERTICES[] = "vs_1_1\ndcl_position v0\ndcl_color v1\ndcl_texcoord v2\ndp4 oPos.x, v0, c36\n"
                                       "dp4 oPos.y, v0, c37\ndp4 oPos.z, v0, c38\ndp4 oPos.w, v0, c39\nmov oD0, v1\n"
                                       "mov oD1, c0\nmov oT0, v2\nmov oT1, v2";
    static constexpr char PIXELS[] = "ps_1_1\ntex t0\ntex t1\nmul r0, t0, v0\nadd r0, r0, t1";
    // Textures of one texel give the same colour at any coordinate. The first one halves the
    // vertex colour, and the second adds 0x10 to red and nothing to alpha.
    IDirect3DTexture9* textures[] = {MakeTexture(1, 1, {0xFF808080}), MakeTexture(1, 1, {0x00100000})};
    const float specular[] = {0, 0, 0.125f, 0};
    device->SetVertexShaderConstantF(0, specular, 1);
    // The identity equals its own transpose, so it can be passed as it is. Other matrices must be
    // transposed first for these dot products.
    device->SetVertexShaderConstantF(36, &IDENTITY.m[0][0], 4);
    device->SetTexture(0, textures[0]);
    device->SetTexture(1, textures[1]);
    device->SetTextureStageState(1, D3DTSS_TEXCOORDINDEX, 0);
    device->SetRenderState(D3DRS_SPECULARENABLE, TRUE);
    SetStage(0, D3DTOP_MODULATE, D3DTA_TEXTURE, D3DTA_CURRENT);
    SetStage(1, D3DTOP_ADD, D3DTA_TEXTURE, D3DTA_CURRENT);
    // From 0x804020, halving gives 0x402010 and the second texture makes it 0x502010. The specular
    // 0.125 is 0x20 and raises blue to 0x30, but only when the vertex program supplies it and the
    // texture stages do the pixels. PIXELS does not read it.
    const struct { const char *vertices, *pixels; D3DCOLOR result; } cases[] = {
        {nullptr, nullptr, 0xFF502010},
        {VERTICES, nullptr, 0xFF502030},  // Only the texture stages add the specular colour.
        {nullptr, PIXELS, 0xFF502010},
        {VERTICES, PIXELS, 0xFF502010},
    };
    for (const auto& [vertices, pixels, result] : cases) {
        // Both branches of the conditional must have the same type. SetVertexProgram returns
        // nothing, so the result of the other call is cast away.
        vertices ? SetVertexProgram(vertices) : (void)device->SetVertexShader(nullptr);
        pixels ? SetPixelProgram(pixels) : (void)device->SetPixelShader(nullptr);
        DrawSolid(-1, -1, 1, 1, 0xFF804020);
        EXPECT_TRUE(isNear(ReadBackBuffer().at(8, 8), result, 1)) << !!vertices << !!pixels;
    }
    for (IDirect3DTexture9* texture : textures)
        texture->Release();
}

/// Later passes of a material draw over the first where the depth is equal, whichever way they compute it.
TEST_F(ProgramTest, ProgramsReachTheDepthOfTheFixedFunctions)
{
    // Uneven numbers make nearly every product round, so that a different order of multiplying
    // would show up in the depth.
    const D3DMATRIX world = {
        {{0.31f, 0.7f, -0.2f, 0}, {-0.9f, 0.23f, 0.17f, 0}, {0.1f, 0.33f, 1.1f, 0}, {0.01f, 0.1f, 7.3f, 1}}};
    const D3DMATRIX view = {{{-0.8f, 0, 0.6f, 0}, {0, 1, 0, 0}, {0.6f, 0, 0.8f, 0}, {-4.1f, 0, 0.3f, 1}}};
    const D3DMATRIX projection = {{{1.3f, 0, 0, 0}, {0, 1.7f, 0, 0}, {0, 0, 1.0003f, 1}, {0, 0, -0.10003f, 0}}};
    D3DMATRIX combined;
    D3DXMatrixMultiply(&combined, &world, &view);
    D3DXMatrixMultiply(&combined, &combined, &projection);
    // Direct3D multiplies a row vector by the matrix, while "m4x4" takes the dot product with each
    // constant. The columns must therefore become rows.
    D3DXMatrixTranspose(&combined, &combined);
    device->SetTransform(D3DTS_WORLD, &world);
    device->SetTransform(D3DTS_VIEW, &view);
    device->SetTransform(D3DTS_PROJECTION, &projection);
    device->SetVertexShaderConstantF(36, &combined.m[0][0], 4);
    device->SetRenderState(D3DRS_ZENABLE, TRUE);
    DrawSolid(-9, -9, 9, 9, RED, 0.123f);
    const PICTURE_OF_TEST before = ReadBackBuffer();
    // The output takes w, which is 1, so this pass is white although the vertices are red. The
    // depth buffer is not cleared in between: where the program computes even a slightly greater
    // depth, red remains and the counts differ.
    SetVertexProgram("vs_1_1\ndcl_position v0\nm4x4 oPos, v0, c36\nmov oD0, v0.w");
    DrawSolid(-9, -9, 9, 9, RED, 0.123f);
    const PICTURE_OF_TEST after = ReadBackBuffer();
    EXPECT_EQ(std::ranges::count(before.pixels, RED), std::ranges::count(after.pixels, WHITE));
    // Keeps the comparison from passing with two counts of zero, should the square leave the
    // picture.
    EXPECT_GT(std::ranges::count(after.pixels, WHITE), 50);
}

TEST_F(ProgramTest, EqualProgramsAreCompiledOnce)
{
    // Each round assembles the text again and creates a new shader object. Equal programs must
    // therefore be recognised by their contents, not by the object.
    const auto drawBoth = [&] {
        SetPixelProgram("ps_1_1\nmov r0, v0");
        DrawColour(WHITE);
        device->SetPixelShader(nullptr);
        DrawColour(WHITE);
    };
    drawBoth();
    const size_t count = D3DTEST_getProgramCount(device);
    // One program for the pixel shader and one for the fixed functions, although the draws
    // themselves look alike.
    EXPECT_EQ(count, 2u);
    for (int frame = 0; frame < 3; ++frame) {
        device->Present(nullptr, nullptr, nullptr, nullptr);
        drawBoth();
    }
    // States that do not reach the program's text need no other one.
    device->SetTextureStageState(2, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    device->SetRenderState(D3DRS_ALPHAREF, 7);
    drawBoth();
    EXPECT_EQ(D3DTEST_getProgramCount(device), count);
}

TEST_F(ProgramTest, RefusesOtherByteCode)
{
    // Rows that are shorter than four tokens are filled up with zeros. The row with r12 and the
    // one with i0 have no end token, so the register itself must lead to the refusal.
    const DWORD cases[][4] = {
        {D3DVS_VERSION(3, 0), 0xFFFF},
        {D3DPS_VERSION(1, 1), 0xFFFF},                        // Not a vertex program.
        {D3DVS_VERSION(1, 1), 0x42, 0xB00F0000, 0xFFFF},      // "tex" in a vertex program.
        {D3DVS_VERSION(1, 1), 0x01, 0x800F000C, 0x90E40000},  // r12
        {D3DVS_VERSION(1, 1), 0x8001FFFE, 0, 0xFFFF},         // No comment: its top bit is set.
        {D3DVS_VERSION(2, 0), 0x01, 0xC00F0000, 0xF0E40000},  // "mov oPos, i0"
        {D3DVS_VERSION(2, 0), 0x2B, 0xFFFF},                  // "endif" without "if"
    };
    for (const auto& tokens : cases) {
        IDirect3DVertexShader9* shader = nullptr;
        EXPECT_EQ(device->CreateVertexShader(tokens, &shader), D3DERR_INVALIDCALL) << std::hex << tokens[0];
        // A refusal must leave the caller's pointer null, so that there is nothing to release.
        EXPECT_EQ(shader, nullptr);
    }
}
