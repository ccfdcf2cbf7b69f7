#include "tests/tech/render/shaders/shaders_test.h"

#include <cstring>

using DamagedShaderTest = RenderTest;

/// Values in a constant may look like the end of the program.
TEST_F(DamagedShaderTest, ProgramsWithoutEnd)
{
    std::string code = assemble("vs_1_1\ndef c0, 1, 2, 3, 4\ndcl_position v0\nmov oPos, v0");
    std::memcpy(&code[12], "\xFF\xFF\0", 4);
    const auto isRefused = [&](const std::string& program) {
        VQ_VSHADER* shader = VQ_DB_getVertexShader(writeFile("cut.vso", program), PLAIN);
        const bool refused = !shader->shader;
        VQ_DB_deleteVertexShader(shader);
        return refused;
    };
    EXPECT_FALSE(isRefused(code));
    expectAssert("Failed to create D3D Vertex Shader", static_cast<int>(code.size()) - 1);
    for (size_t size = 1; size < code.size(); ++size)
        EXPECT_TRUE(isRefused(code.substr(0, size))) << size;
}
