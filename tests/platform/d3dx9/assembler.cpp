/*
 * Checks D3DXAssembleShader against literal token streams and literal error reports. One helper
 * runs the assembler, insists that success brings a program without a report and failure a report
 * without a program, and copies the tokens into a vector, so an empty vector stands for failure.
 * The first test pairs good shaders with their tokens, the second pairs broken ones with the exact
 * text of the report.
 */
#include <cstring>
#include <d3dx9.h>
#include <gtest/gtest.h>
#include <string>
#include <vector>

// Leave errors null where the text has to assemble: a report then fails the test and prints
// itself.
static std::vector<DWORD> assemble(const std::string& text, std::string* errors = nullptr)
{
    ID3DXBuffer *program = nullptr, *report = nullptr;
    const HRESULT result = D3DXAssembleShader(text.data(), text.size(), nullptr, nullptr, 0, &program, &report);
    EXPECT_EQ(SUCCEEDED(result), program != nullptr);
    EXPECT_EQ(SUCCEEDED(result), report == nullptr);
    std::vector<DWORD> tokens;
    if (program) {
        tokens.resize(program->GetBufferSize() / sizeof(DWORD));
        std::memcpy(tokens.data(), program->GetBufferPointer(), program->GetBufferSize());
        // Release returns the references that are left, so zero shows that nobody else holds the
        // buffer.
        EXPECT_EQ(program->Release(), 0u);
    }
    if (report) {
        EXPECT_TRUE(errors) << static_cast<const char*>(report->GetBufferPointer());
        if (errors)
            *errors = static_cast<const char*>(report->GetBufferPointer());
        EXPECT_EQ(report->Release(), 0u);
    }
    return tokens;
}

TEST(Assembler, WritesTheByteCodeOfDirect3D)
{
    // In 0x81170000, the destination of mul_x2_sat r0.rgb, 1 in bits 24 to 27 is the doubling,
    // 0x00100000 the saturation and 7 the mask of r, g and b. The plus before mad sets 0x40000000
    // in its instruction token.
    EXPECT_EQ(assemble("ps_1_1\n"
                       "def c0, 0.25, 0.25f, -1, 0.00  ; a note\n"
                       "\n"
                       "tex t0 // another\r\n"
                       "mul_x2_sat r0.rgb, t0, 1-c0\n"
                       "+mad r0.a, -t1_bx2.b, v0.a, r0\n"),
              (std::vector<DWORD>{0xFFFF0101, 0x51, 0xA00F0000, 0x3E800000, 0x3E800000, 0xBF800000, 0, 0x42, 0xB00F0000,
                                  0x05, 0x81170000, 0xB0E40000, 0xA6E40000, 0x40000004, 0x80080000, 0xB5AA0001,
                                  0x90FF0000, 0x80E40000, 0xFFFF}));
    // A short swizzle repeats its last letter: .yx means y, x, x, x, which is the 01 in
    // 0xA001005F. In 0xA0E42028, 0x2000 marks the address register and 0x28 is the offset 40.
    EXPECT_EQ(
        assemble("vs.1.1\n"
                 "dcl_texcoord1 v7\n"
                 "mov a0.x, v3.x\n"
                 "m4x4 oPos, v0, c[a0.x + 40]\n"
                 "add oT1.xy, c95.yx, c[2]\n"),
        (std::vector<DWORD>{0xFFFE0101, 0x1F, 0x80010005, 0x900F0007, 0x01, 0xB0010000, 0x90000003, 0x14, 0xC00F0000,
                            0x90E40000, 0xA0E42028, 0x02, 0xE0030001, 0xA001005F, 0xA0E40002, 0xFFFF}));
}

TEST(Assembler, SaysWhichLineIsWrong)
{
    // The case with t4 and rcp shows that assembly goes on after an error and reports both lines.
    // m4x4 reads four registers, so c93 would also need c96, one past the last.
    const struct { const char *text, *errors;
    } cases[] = {
        {"", "(1): there is no program\n"},
        {"ps_3_0\nmov r0, c0", "(1): neither vs_1_1 nor ps_1_1 nor a later version: \"ps_3_0\"\n"},
        {"ps_1_1\ntex t0\ntexm3x2tex t0, t0", "(3): the matrix has too few rows\n"},
        {"ps_1_1\ntex t4\nrcp r0, c0\nmov r0, c0", "(2): there is no such register\n(3): unknown instruction \"rcp\"\n"},
        {"ps_1_1\nmov v0, r0", "(2): this register cannot be written\n"},
        {"ps_1_1\nmul r0, r1", "(2): an operand is missing\n"},
        {"ps_1_1\nmov r0, r1, r0", "(2): too much: \"r0\"\n"},
        {"vs_1_1\nm4x4 oPos, v0, c93", "(2): there is no such register\n"},
        {"vs_1_1\nmov r0, c[a0.x", "(2): unknown register \"c[a0.x\"\n"},
        {"vs_1_1\ndef c0, 1, 2, x, 4", "(2): not a number: \"x\"\n"},
        {"vs_1_1\nadd_x3 r0, r0, r0", "(2): unknown instruction \"add_x3\"\n"},
    };
    for (const auto& [text, expected] : cases) {
        std::string errors;
        EXPECT_TRUE(assemble(text, &errors).empty()) << text;
        EXPECT_EQ(errors, expected) << text;
    }
}
