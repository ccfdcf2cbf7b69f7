/// The programs of the graphics card. Each combination of vertex and pixel work is described by a key of small numbers;
/// its program is written and compiled when it first draws, and kept as long as the device.
#pragma once
#include "bytecode.h"
#include "uniforms.h"
#include <array>
#include <deque>
#include <mutex>
#include <string>
#include <type_traits>
#include <unordered_map>

namespace direct3d {

// ---- Keys: only what changes the text of a program ------------------------------------------------------------------

enum COORDINATE_SOURCE : uint8_t {
    SOURCE_VERTEX, SOURCE_NORMAL = SOURCE_VERTEX + 4, SOURCE_POSITION, SOURCE_REFLECTION,
};
struct COORDINATE_KEY {
    uint8_t source;  ///< COORDINATE_SOURCE; below SOURCE_NORMAL the vertex's set of that number.
    uint8_t isTransformed;

    bool operator==(const COORDINATE_KEY&) const = default;
};
struct VERTEX_KEY {
    uint32_t program;  ///< A translated program's number; 0: the fixed functions, to which the rest belongs.
    uint8_t isTransformed, isLit;
    uint8_t materialSources[4];  ///< D3DMATERIALCOLORSOURCE of diffuse, ambient, specular and emissive.
    uint8_t padding[2];
    COORDINATE_KEY coordinates[STAGE_COUNT];

    bool operator==(const VERTEX_KEY&) const = default;
};

enum TEXTURE_KIND : uint8_t { TEXTURE_NONE, TEXTURE_FLAT, TEXTURE_CUBE };
struct STAGE_KEY {
    uint8_t colourOperation, colourArguments[3];  ///< D3DTEXTUREOP, D3DTA; unused arguments are 0.
    uint8_t alphaOperation, alphaArguments[3];
    uint8_t isTemporary;  ///< The result goes into the temporary register.

    bool operator==(const STAGE_KEY&) const = default;
};
struct SAMPLE_KEY {
    uint8_t texture;  ///< TEXTURE_KIND
    uint8_t divisor;  ///< Which coordinate divides the others, 1 to 4; 0 for none.

    bool operator==(const SAMPLE_KEY&) const = default;
};
using STAGE_STATES = std::array<DWORD, D3DTSS_RESULTARG + 1>;  ///< By D3DTEXTURESTAGESTATETYPE.
bool isStageOperation(DWORD operation);
STAGE_KEY describeStage(const STAGE_STATES& states, bool hasTexture);

struct PIXEL_KEY {
    uint32_t program;  ///< As in VERTEX_KEY; 0: the texture stages.
    uint8_t hasFog, hasAlphaTest, hasSpecular, padding;
    SAMPLE_KEY samples[STAGE_COUNT];
    STAGE_KEY stages[STAGE_COUNT];

    bool operator==(const PIXEL_KEY&) const = default;
};

// ---- Programs in byte code ------------------------------------------------------------------------------------------

/// The same whenever the game runs.
uint32_t computeName(std::span<const uint32_t> words);

struct TRANSLATION {
    uint32_t number;
    uint32_t name;  ///< Of the tokens.
    std::vector<DWORD> tokens;
    std::string text;      ///< The body of the function main in GLSL.
    uint32_t coordinates;  ///< A pixel program's: a bit for each texture and set of coordinates that it reads.
};

std::string translateVertexProgram(const PROGRAM_CODE& code);
std::string translatePixelProgram(const PROGRAM_CODE& code);
std::string writeDefinitions(const PROGRAM_CODE& code);  ///< The program's own constants, before its functions.
/// The function that reads the constant of a computed number: one that was set, or one of a table of the program's own.
std::string writeAddressedConstants(const PROGRAM_CODE& code);
std::string translateOperations(const PROGRAM_CODE& code);
/// Copies the text, putting `values` in place of $0, $1 ..., `number` in place of $d, and the two before it in place of
/// $p and $q.
std::string fillIn(std::string_view text, std::span<const std::string> values, UINT number = 0);

/// The beginning of a shader with that text: each value declared costs time, so only those that it reads.
std::string declareUniforms(std::string_view text);
std::string writeVertexShader(const VERTEX_KEY& key, const TRANSLATION* program);
std::string writePixelShader(const PIXEL_KEY& key, const TRANSLATION* program);

/// A failure is told on the debugger output; what was made of it draws nothing.
uint32_t compileShader(uint32_t type, const std::string& text);
uint32_t linkProgram(uint32_t vertexShader, uint32_t pixelShader);
uint32_t makeProgram(const char* vertexText, const char* pixelText);  ///< One that has nothing in common with others.

// ---- The collection -------------------------------------------------------------------------------------------------

struct PROGRAM_KEY {
    VERTEX_KEY vertex;
    PIXEL_KEY pixel;

    bool operator==(const PROGRAM_KEY&) const = default;
};
template<class KEY>
struct HASH_OF_BYTES {
    static_assert(std::has_unique_object_representations_v<KEY>);
    size_t operator()(const KEY& key) const
    {
        return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), sizeof key});
    }
};
template<class KEY, class VALUE>
using KEY_MAP = std::unordered_map<KEY, VALUE, HASH_OF_BYTES<KEY>>;

struct PROGRAM {
    uint32_t name;
    uint32_t groups;  ///< A bit for each UNIFORM_GROUP that it reads.
    std::array<int32_t, GROUP_COUNT> locations;
    std::array<uint32_t, GROUP_COUNT> versions;  ///< Of the values that it has; see DEVICE::ApplyValues.
};

class PROGRAMS
{
public:
    PROGRAMS() = default;
    ~PROGRAMS();
    PROGRAMS(const PROGRAMS&) = delete;

    /// From any thread. Equal byte code gives the same translation again; null when the code is refused.
    const TRANSLATION* Translate(PROGRAM_KIND kind, const DWORD* tokens);
    /// From the device's thread.
    PROGRAM& Find(const PROGRAM_KEY& key);
    size_t GetCount() const { return m_programs.size(); }

    // Translations by name; 0 stands for itself.
    uint32_t GetName(uint32_t number) { return number ? GetTranslation(number)->name : 0; }
    bool FindNumber(uint32_t* program);  ///< Replaces the name. False: it is not loaded.

private:
    const TRANSLATION* GetTranslation(uint32_t number);
    PROGRAM Link(const PROGRAM_KEY& key);

    std::mutex m_mutex;
    std::deque<TRANSLATION> m_translations;  ///< Number n is at n - 1.
    KEY_MAP<VERTEX_KEY, uint32_t> m_vertexShaders;
    KEY_MAP<PIXEL_KEY, uint32_t> m_pixelShaders;
    KEY_MAP<PROGRAM_KEY, PROGRAM> m_programs;
};

}  // namespace direct3d
