/*
 * Turns shader byte code and keys of render state into linked OpenGL programs and keeps them until
 * the collection is destroyed. Translate decodes byte code and files its GLSL under a number,
 * which the keys carry; Find looks a key up, and for a new one Link compiles the shaders not yet
 * made and links them. The mutex guards the translations alone: the maps of shaders and programs
 * have no lock and belong to the one thread that has the OpenGL context.
 */
#include "programs.h"
#include <algorithm>
#include <bit>
#include <epoxy/gl.h>

namespace direct3d {

PROGRAMS::~PROGRAMS()
{
    for (const auto& [key, program] : m_programs)
        glDeleteProgram(program.name);
    for (const auto& [key, shader] : m_vertexShaders)
        glDeleteShader(shader);
    for (const auto& [key, shader] : m_pixelShaders)
        glDeleteShader(shader);
}

// Bit n stands for texture, coordinates or sampler n: a program that names t0 and s2 gives 1 | 4 =
// 5.
static uint32_t listCoordinates(const PROGRAM_CODE& code)
{
    uint32_t coordinates = 0;
    const auto add = [&](const OPERAND& operand) {
        if (operand.range->file == FILE_ADDRESS_OR_TEXTURE || operand.range->file == FILE_SAMPLER)
            coordinates |= 1u << operand.number;
    };
    for (const OPERATION& operation : code.operations) {
        const INSTRUCTION& instruction = *operation.instruction;
        if (hasDestination(instruction))
            add(operation.destination);
        // Here the destination is a temporary register, which `add` passes over, but its number
        // also chooses the texture.
        if (code.version == PS_1_4 && instruction.code == CODE_TEX)
            coordinates |= 1u << operation.destination.number;
        for (UINT i = 0; i < instruction.sources; ++i)
            add(operation.sources[i]);
    }
    return coordinates;
}

uint32_t computeName(std::span<const uint32_t> words)
{
    uint32_t name = 0x811C9DC5;
    // The rotation makes the order of the words count. Any change here gives other names, and
    // FindNumber no longer finds those kept from before.
    for (const uint32_t word : words)
        name = std::rotl(name ^ word, 5) * 0x01000193;
    return name;
}

const TRANSLATION* PROGRAMS::Translate(PROGRAM_KIND kind, const DWORD* program)
{
    PROGRAM_CODE code;
    const std::span<const DWORD> tokens = decodeProgram(kind, program, &code);
    if (tokens.empty())
        return nullptr;

    const std::scoped_lock lock(m_mutex);
    // Compares the tokens themselves, as different code can have the same name.
    const auto known = std::ranges::find_if(
        m_translations, [&](const TRANSLATION& translation) { return std::ranges::equal(translation.tokens, tokens); });
    if (known != m_translations.end())
        return &*known;
    // The number is taken before the entry is added, so the first is 1 and 0 stays free for no
    // program. A deque does not move its elements when it grows at the end, so pointers given out
    // stay valid.
    m_translations.push_back({
        .number = static_cast<uint32_t>(m_translations.size() + 1),
        .name = computeName(tokens),
        .tokens = {tokens.begin(), tokens.end()},
        .text = kind == VERTEX_PROGRAM ? translateVertexProgram(code) : translatePixelProgram(code),
        .coordinates = kind == PIXEL_PROGRAM ? listCoordinates(code) : 0,
    });
    return &m_translations.back();
}

const TRANSLATION* PROGRAMS::GetTranslation(uint32_t number)
{
    const std::scoped_lock lock(m_mutex);
    return number ? &m_translations[number - 1] : nullptr;
}

bool PROGRAMS::FindNumber(uint32_t* program)
{
    if (!*program)
        return true;
    const std::scoped_lock lock(m_mutex);
    const auto known = std::ranges::find(m_translations, *program, &TRANSLATION::name);
    if (known == m_translations.end())
        return false;
    *program = known->number;
    return true;
}

PROGRAM& PROGRAMS::Find(const PROGRAM_KEY& key)
{
    const auto known = m_programs.find(key);
    // Growing the map does not move its elements, so the reference stays valid after later calls.
    return known != m_programs.end() ? known->second : m_programs.emplace(key, Link(key)).first->second;
}

std::string declareUniforms(std::string_view text)
{
    std::string uniforms = "#version 450 core\n";
    for (const auto& [name, rows] : UNIFORM_ARRAYS) {
        // The bracket keeps a name from matching a longer one that begins with it.
        if (text.find(std::string(name) + "[") != text.npos)
            uniforms += "uniform vec4 " + std::string(name) + "[" + std::to_string(rows) + "];\n";
    }
    return uniforms;
}

static void report(const char* what, const char* log, const std::string& text)
{
    OutputDebugStringA(("Direct3D: " + std::string(what) + ":\n" + log + "\n" + text + "\n").c_str());
}

uint32_t compileShader(uint32_t type, const std::string& text)
{
    const GLuint shader = glCreateShader(type);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint isCompiled = GL_FALSE;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) {
        char log[1024] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        report("The driver refuses a shader", log, text);
    }
    // A refused shader is returned as well: Link keeps it, and so does not compile and report it
    // again at each use.
    return shader;
}

uint32_t linkProgram(uint32_t vertexShader, uint32_t pixelShader)
{
    const GLuint program = glCreateProgram();
    glAttachShader(program, vertexShader);
    glAttachShader(program, pixelShader);
    glLinkProgram(program);
    GLint isLinked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        char log[1024] = "";
        glGetProgramInfoLog(program, sizeof log, nullptr, log);
        report("The driver refuses a program", log, "");
    }
    return program;
}

uint32_t makeProgram(const char* vertexText, const char* pixelText)
{
    const GLuint vertexShader = compileShader(GL_VERTEX_SHADER, vertexText);
    const GLuint pixelShader = compileShader(GL_FRAGMENT_SHADER, pixelText);
    const GLuint program = linkProgram(vertexShader, pixelShader);
    // While attached, the shaders are just marked; they go when the program is deleted.
    glDeleteShader(vertexShader);
    glDeleteShader(pixelShader);
    return program;
}

PROGRAM PROGRAMS::Link(const PROGRAM_KEY& key)
{
    const TRANSLATION* vertexProgram = GetTranslation(key.vertex.program);
    const TRANSLATION* pixelProgram = GetTranslation(key.pixel.program);
    // A new key gets 0, which means not compiled yet. Programs share shaders: 2 vertex and 3 pixel
    // keys can make 6 programs from 5 shaders.
    uint32_t& vertexShader = m_vertexShaders[key.vertex];
    uint32_t& pixelShader = m_pixelShaders[key.pixel];
    if (!vertexShader)
        vertexShader = compileShader(GL_VERTEX_SHADER, writeVertexShader(key.vertex, vertexProgram));
    if (!pixelShader)
        pixelShader = compileShader(GL_FRAGMENT_SHADER, writePixelShader(key.pixel, pixelProgram));

    PROGRAM program = {.name = linkProgram(vertexShader, pixelShader)};
    for (uint32_t group = 0; group < GROUP_COUNT; ++group) {
        // An array that the program does not use has location -1 and leaves its bit clear:
        // locations 4, -1, 0 give groups 1 | 4 = 5.
        program.locations[group] = glGetUniformLocation(program.name, UNIFORM_ARRAYS[group].name);
        program.groups |= (program.locations[group] >= 0 ? 1u : 0u) << group;
    }
    return program;
}

}  // namespace direct3d
