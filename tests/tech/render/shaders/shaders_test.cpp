/*
 * Tests how vertex and pixel shaders are shared and released. A vertex shader's record belongs to
 * a file name and a declaration, while its program belongs to the file alone; a pixel shader is
 * found by name. Every get has to be matched by one delete, also where the program could not be
 * loaded.
 */
#include "tests/tech/render/shaders/shaders_test.h"

#include <filesystem>

using ShaderTest = RenderTest;

TEST_F(ShaderTest, DeclarationsOfOneFileShareItsProgram)
{
    const std::string name = writeFile("one.vso", assemble("vs_1_1\nmov oPos, v0"));
    VQ_VSHADER* plain = VQ_DB_getVertexShader(name.c_str(), PLAIN);
    // With the file gone, the second declaration can get its program just from what is already
    // loaded.
    std::filesystem::remove(name);
    VQ_VSHADER* coloured = VQ_DB_getVertexShader(name.c_str(), COLOURED);
    EXPECT_NE(plain, coloured);
    EXPECT_TRUE(plain->shader);
    EXPECT_EQ(plain->shader, coloured->shader);

    std::string capitals = name;
    std::ranges::transform(capitals, capitals.begin(), toupper);
    // Names match in any letter case, so this is a second reference to plain and no new record.
    EXPECT_EQ(VQ_DB_getVertexShader(capitals.c_str(), PLAIN), plain);
    EXPECT_EQ(plain->references, 2u);
    VQ_DB_printVertexShaders();
    EXPECT_THAT(log(), testing::HasSubstr("one.vso (2)"));
    // Recreating needs a file again. plain gets the new program, and coloured keeps the old one.
    writeFile("one.vso", assemble("vs_2_0\nmov oPos, v0"));
    EXPECT_TRUE(VQ_DB_recreateVertexShader(plain, plain->elements, plain->name));
    EXPECT_NE(plain->shader, coloured->shader) << "read anew";
    EXPECT_EQ(plain->references, 2u);
    // plain was asked for twice, coloured once.
    for (VQ_VSHADER* shader : {plain, plain, coloured})
        VQ_DB_deleteVertexShader(shader);
}

TEST_F(ShaderTest, EqualDeclarationsAreShared)
{
    // Without a name the record is a mere declaration with no program, and equal elements lead to
    // the same one.
    VQ_VSHADER *first = VQ_DB_getVertexShader(nullptr, PLAIN), *second = VQ_DB_getVertexShader(nullptr, PLAIN);
    EXPECT_EQ(first, second);
    EXPECT_FALSE(first->shader);
    VQ_DB_deleteVertexShader(first);
    VQ_DB_deleteVertexShader(second);
    expectAssert("Could not find vertex shader to delete!");
    // Two deletes have used up both references, so the record is no longer found.
    VQ_DB_deleteVertexShader(second);
}

TEST_F(ShaderTest, PixelShadersAreFoundByName)
{
    const std::string file = writeFile("glow_pc.pso", assemble("ps_1_1\nmov r0, v0"));
    VQ_DB_setPixelShaderPath(file.substr(0, file.rfind('/')).c_str());
    // The lookup puts the path before the name and "_pc.pso" behind it.
    VQ_PShader* shader = VQ_DB_getPixelShader("glow");
    EXPECT_TRUE(shader->shader);
    EXPECT_EQ(VQ_DB_getPixelShader("GLOW"), shader);
    VQ_DB_deletePixelShader(shader);
    VQ_DB_deletePixelShader(shader);
}

/// Whoever asks gets a record all the same, and only the first one a report.
TEST_F(ShaderTest, ProgramsThatAreMissing)
{
    expectAssert("Cannot find vertex shader file");
    VQ_VSHADER *plain = VQ_DB_getVertexShader("none.vso", PLAIN), *coloured = VQ_DB_getVertexShader("none.vso", COLOURED);
    EXPECT_FALSE(plain->shader);
    // A record whose program is missing still has a usable declaration.
    EXPECT_TRUE(coloured->declaration);
    VQ_DB_deleteVertexShader(plain);
    VQ_DB_deleteVertexShader(coloured);

    VQ_DB_setPixelShaderPath("ten_letter");
    // The ten letters of the path, a slash, 240 times x and "_pc.pso" make 258 characters, which
    // is too long for the buffer; "none" fits, but has no file.
    for (const std::string& name : {std::string("none"), std::string(240, 'x')}) {
        expectAssert(name.size() < 10 ? "\" does not exist!" : "too long for construction buffer!");
        VQ_PShader* shader = VQ_DB_getPixelShader(name.c_str());
        // The failed record is kept under its name, so the second request finds it and reports
        // nothing.
        EXPECT_EQ(VQ_DB_getPixelShader(name.c_str()), shader);
        EXPECT_FALSE(shader->shader);
        VQ_DB_deletePixelShader(shader);
        VQ_DB_deletePixelShader(shader);
    }
}
