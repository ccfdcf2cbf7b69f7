/*
 * Loads vertex programs that are cut short or have one wrong word. A cut program must be reported
 * and leave its record without a shader; for a wrong word it is enough that loading ends in an
 * orderly way.
 */
#include "tests/tech/render/shaders/shaders_test.h"

#include <cstring>

using DamagedShaderTest = RenderTest;

/// Values in a constant may look like the end of the program.
TEST_F(DamagedShaderTest, ProgramsWithoutEnd)
{
    std::string code = assemble("vs_1_1\ndef c0, 1, 2, 3, 4\ndcl_position v0\nmov oPos, v0");
    // Offset 12 is behind the version, the instruction and its register, at the first value of c0.
    // The fourth byte copied is the literal's own closing zero.
    std::memcpy(&code[12], "\xFF\xFF\0", 4);
    const auto isRefused = [&](const std::string& program) {
        VQ_VSHADER* shader = VQ_DB_getVertexShader(writeFile("cut.vso", program), PLAIN);
        const bool refused = !shader->shader;
        // The file name is the same each time, so the record has to go before the next program can
        // be read.
        VQ_DB_deleteVertexShader(shader);
        return refused;
    };
    EXPECT_FALSE(isRefused(code));
    // One report for each length from 1 to size - 1.
    expectAssert("Failed to create D3D Vertex Shader", static_cast<int>(code.size()) - 1);
    for (size_t size = 1; size < code.size(); ++size)
        EXPECT_TRUE(isRefused(code.substr(0, size))) << size;
}

/// Whatever a word says, nothing is read behind the end.
TEST_F(DamagedShaderTest, ProgramsWithAWrongWord)
{
    const std::string code = assemble("vs_2_0\ndefi i0, 2, 6, 1, 0\ndefb b0, 1\ndcl_position v0\nloop aL, i0\n"
                                      "add r0, r0, c[aL + 1]\nendloop\nif b0\nm4x4 oPos, v0, c36\nendif");
    // Some changed words still leave a valid program, so the number of reports is open.
    expectAssert("Failed to create D3D Vertex Shader", ANY_NUMBER);
    // Starts behind the version word, which stays as it is.
    for (size_t place = sizeof(DWORD); place < code.size(); place += sizeof(DWORD)) {
        for (const DWORD word : {0x0u, 0x1Eu, 0x51u, 0x7FFFFFFEu, 0x80000000u, 0xFFFFFFFFu}) {
            std::string damaged = code;
            std::memcpy(&damaged[place], &word, sizeof word);
            VQ_DB_deleteVertexShader(VQ_DB_getVertexShader(writeFile("word.vso", damaged), PLAIN));
        }
    }
}
