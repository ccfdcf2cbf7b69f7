// The pixel half of a program: the texture stages by key, or a translated program; then alpha test and fog.
#include "programs.h"
#include <algorithm>
#include <array>

namespace direct3d {

static constexpr char DECLARATIONS[] = R"(
in vec4 diffuse, specular, coordinate0, coordinate1, coordinate2, coordinate3;
in vec4 coordinate4, coordinate5, coordinate6, coordinate7;
layout(location = 0) out vec4 result;
)";
/// They come with the vertices: Mesa's software renderer reads a uniform anew for each pixel, which takes three times as
/// long.
static constexpr char VALUE_NAMES[] = R"(
flat in vec4 textureFactor, fogColour, pixelValues;
#define fogEnd pixelValues.x
#define fogScale pixelValues.y
#define fogByDepth pixelValues.z
#define alphaReference pixelValues.w
)";

/// The function that reads a stage's texture.
static std::string writeSample(const SAMPLE_KEY& key, UINT stage)
{
    // The index is the key's divisor, and $d becomes the stage. The divisor is filled in first and
    // then put in place of $0: stage 2 with a flat texture and divisor 3 reads texture(texture2,
    // coordinate2.xy / coordinate2.z).
    static constexpr const char* DIVISORS[] = {"", " / coordinate$d.x", " / coordinate$d.y", " / coordinate$d.z",
                                               " / coordinate$d.w"};
    static constexpr const char* TEXTS[] = {
        "vec4 sample$d() { return vec4(0.0, 0.0, 0.0, 1.0); }\n",
        "layout(binding = $d) uniform sampler2D texture$d;\n"
        "vec4 sample$d() { return texture(texture$d, coordinate$d.xy$0); }\n",
        "layout(binding = $d) uniform samplerCube texture$d;\n"
        "vec4 sample$d() { return texture(texture$d, coordinate$d.xyz$0); }\n",
    };
    return fillIn(TEXTS[key.texture], std::array{fillIn(DIVISORS[key.divisor], {}, stage)}, stage);
}

// ---- Texture stages -------------------------------------------------------------------------------------------------

struct STAGE_OPERATION {
    DWORD operation;
    // Bit 0 stands for argument 0, so 0b110 reads arguments 1 and 2.
    int arguments;  ///< A bit for each of the three that it reads.
    bool readsTexture, mayOverflow;
    const char* expression;  ///< In GLSL: $0 to $2 are the arguments.
};
// Subtraction counts as overflowing too, since it can fall below 0. An operation without a row
// here is not supported.
static constexpr STAGE_OPERATION STAGE_OPERATIONS[] = {
    {D3DTOP_DISABLE,           0b000, false, false, nullptr},
    {D3DTOP_SELECTARG1,        0b010, false, false, "$1"},
    {D3DTOP_SELECTARG2,        0b100, false, false, "$2"},
    {D3DTOP_MODULATE,          0b110, false, false, "$1 * $2"},
    {D3DTOP_MODULATE2X,        0b110, false, true,  "$1 * $2 * 2.0"},
    {D3DTOP_ADD,               0b110, false, true,  "$1 + $2"},
    {D3DTOP_SUBTRACT,          0b110, false, true,  "$1 - $2"},
    {D3DTOP_BLENDTEXTUREALPHA, 0b110, true,  false, "mix($2, $1, texel.a)"},
    {D3DTOP_MULTIPLYADD,       0b111, false, true,  "$0 + $1 * $2"},
};

static const STAGE_OPERATION* findStageOperation(DWORD operation)
{
    const auto row = std::ranges::find(STAGE_OPERATIONS, operation, &STAGE_OPERATION::operation);
    return row == std::end(STAGE_OPERATIONS) ? nullptr : row;
}

// Only operations that pass here may get into the stage states and keys: describeOperation and
// writeStageExpression use the row without a check for null.
bool isStageOperation(DWORD operation)
{
    return findStageOperation(operation) != nullptr;
}

/// Leaves both out when the operation reads a texture that is not there: the current colour passes on.
static void describeOperation(DWORD operation, const std::array<DWORD, 3>& arguments, bool hasTexture,
                              uint8_t* operationKey, uint8_t argumentKeys[3])
{
    const STAGE_OPERATION& row = *findStageOperation(operation);
    bool readsTexture = row.readsTexture;
    // The shift binds first, so this tests bit i of the mask. The replicate flag is taken off,
    // because a texture's alpha needs the texture as well.
    for (int i = 0; i < 3; ++i)
        readsTexture |= row.arguments & 1 << i && (arguments[i] & ~D3DTA_ALPHAREPLICATE) == D3DTA_TEXTURE;
    // The key then keeps what describeStage put there: D3DTOP_DISABLE and arguments of 0.
    if (readsTexture && !hasTexture)
        return;
    *operationKey = operation;
    // Arguments that the operation ignores become 0, so that states which differ only in them give
    // the same key.
    for (int i = 0; i < 3; ++i)
        argumentKeys[i] = row.arguments & 1 << i ? arguments[i] : 0;
}

STAGE_KEY describeStage(const STAGE_STATES& states, bool hasTexture)
{
    // D3DTOP_DISABLE is 1, not 0, so a described stage differs from one left at zero, where
    // writeStages stops. The members not named here start at 0.
    STAGE_KEY key = {.colourOperation = D3DTOP_DISABLE, .alphaOperation = D3DTOP_DISABLE};
    describeOperation(states[D3DTSS_COLOROP],
                      {states[D3DTSS_COLORARG0], states[D3DTSS_COLORARG1], states[D3DTSS_COLORARG2]}, hasTexture,
                      &key.colourOperation, key.colourArguments);
    describeOperation(states[D3DTSS_ALPHAOP],
                      {states[D3DTSS_ALPHAARG0], states[D3DTSS_ALPHAARG1], states[D3DTSS_ALPHAARG2]}, hasTexture,
                      &key.alphaOperation, key.alphaArguments);
    key.isTemporary = states[D3DTSS_RESULTARG] == D3DTA_TEMP;
    return key;
}

static std::string writeStageExpression(uint8_t operation, const uint8_t arguments[3])
{
    // In the order of the D3DTA values, from D3DTA_DIFFUSE at 0 to D3DTA_TEMP at 5; without the
    // replicate flag, an argument must lie in that range.
    static constexpr const char* ARGUMENTS[] = {"diffuse",       "current",  "texel",
                                                "textureFactor", "specular", "temporary"};
    const STAGE_OPERATION& row = *findStageOperation(operation);
    if (!row.expression)
        return "current";
    std::array<std::string, 3> names;
    for (int i = 0; i < 3; ++i) {
        const bool isAlpha = arguments[i] & D3DTA_ALPHAREPLICATE;
        names[i] = std::string(ARGUMENTS[arguments[i] & ~D3DTA_ALPHAREPLICATE]) + (isAlpha ? ".aaaa" : "");
    }
    const std::string text = fillIn(row.expression, names);
    // The brackets let the caller append .rgb or .a to the whole expression. D3DTOP_MODULATE2X of
    // the texture and the current colour gives clamp(texel * current * 2.0, 0.0, 1.0).
    return row.mayOverflow ? "clamp(" + text + ", 0.0, 1.0)" : "(" + text + ")";
}

// Writes one assignment for each stage, up to the first that is all zero. Colour and alpha go into
// a single vec4, so both expressions read the values from before the stage. The function main
// stays open, for writePixelShader to add the tests and the end.
static std::string writeStages(const PIXEL_KEY& key)
{
    std::string text = "\nvoid main()\n{\n    vec4 current = diffuse, temporary = vec4(0.0), texel;\n";
    for (UINT i = 0; i < STAGE_COUNT; ++i) {
        const STAGE_KEY& stage = key.stages[i];
        if (!stage.colourOperation)
            break;
        text += "    texel = sample" + std::to_string(i) + "();\n";
        text += stage.isTemporary ? "    temporary = vec4(" : "    current = vec4(";
        text += writeStageExpression(stage.colourOperation, stage.colourArguments) + ".rgb, ";
        text += writeStageExpression(stage.alphaOperation, stage.alphaArguments) + ".a);\n";
    }
    if (key.hasSpecular)
        text += "    current.rgb = min(current.rgb + specular.rgb, 1.0);\n";
    return text;
}

// ---- Programs -------------------------------------------------------------------------------------------------------

static constexpr char PROGRAM_START[] = R"(
vec3 mirror(vec3 eye, vec3 normal) { return 2.0 * dot(normal, eye) / dot(normal, normal) * normal - eye; }
vec4 depth(float z, float w) { return vec4(w == 0.0 ? 1.0 : z / w); }

void main()
{
    vec4 r0, r1, r2, r3, r4, r5, r6, r7, r8, r9, r10, r11, oC0, oC1, oC2, oC3, oDepth0;
    vec4 v0 = diffuse, v1 = specular;
)";

/// Where a program reads a texture at other places than the stage's coordinates. Those that have no stage are black.
static std::string writeLook(TEXTURE_KIND texture, UINT number)
{
    // The functions use the samplers that writeSample declares, so they must follow its text, and
    // the kind must be the one in the same stage's key. The blur is the bias of the mipmap level.
    static constexpr const char* TEXTS[] = {
        "vec4 look$d(vec3 place, float blur) { return vec4(0.0, 0.0, 0.0, 1.0); }\n",
        "vec4 look$d(vec3 place, float blur) { return texture(texture$d, place.xy, blur); }\n",
        "vec4 look$d(vec3 place, float blur) { return texture(texture$d, place, blur); }\n",
    };
    return fillIn(TEXTS[texture], {}, number) +
           fillIn("vec4 look$d(vec3 place) { return look$d(place, 0.0); }\n", {}, number);
}

// True for the two instructions that set the depth by themselves, and for any other whose
// destination is the depth register.
static bool writesDepth(const OPERATION& operation)
{
    const WORD code = operation.instruction->code;
    return code == CODE_TEXDEPTH || code == CODE_TEXM3X2DEPTH ||
           (hasDestination(*operation.instruction) && operation.destination.range->file == FILE_PIXEL_DEPTH);
}

// Returns the definitions and a main that is still open and ends by declaring current, the same
// variable that writeStages leaves behind. What writePixelShader appends therefore works after
// either of them.
std::string translatePixelProgram(const PROGRAM_CODE& code)
{
    // In versions 1.1 to 1.3 the t registers start without a value; in the others they start as
    // the interpolated coordinates.
    const bool holdsCoordinates = !(code.version & PS_1_1_TO_1_3);
    std::string text = "\n" + writeDefinitions(code) + PROGRAM_START;
    for (UINT i = 0; i < 8; ++i)
        text += fillIn(holdsCoordinates ? "    vec4 t$d = coordinate$d;\n" : "    vec4 t$d;\n", {}, i);
    text += translateOperations(code);
    // An assignment to gl_FragDepth replaces the depth of the triangle, so it is written only for
    // programs that compute one.
    if (std::ranges::any_of(code.operations, writesDepth))
        text += "    gl_FragDepth = clamp(oDepth0.x, 0.0, 1.0);\n";
    return text + "    vec4 current = clamp(" + (code.version == PS_2_0 ? "oC0" : "r0") + ", 0.0, 1.0);\n";
}

// Joins the shader from the back: first the texture functions and the body of main, then alpha
// test and fog, and last the declarations in front, because which of them are needed depends on
// the finished text.
std::string writePixelShader(const PIXEL_KEY& key, const TRANSLATION* program)
{
    std::string text;
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage)
        text += writeSample(key.samples[stage], stage);
    constexpr UINT SAMPLER_COUNT = 16;
    // A search in the text decides whether the look functions are written. If so, all 16 are, and
    // those from STAGE_COUNT on return black.
    const bool looksElsewhere = program && program->text.find("look") != std::string::npos;
    for (UINT i = 0; looksElsewhere && i < SAMPLER_COUNT; ++i)
        text += writeLook(i < STAGE_COUNT ? static_cast<TEXTURE_KIND>(key.samples[i].texture) : TEXTURE_NONE, i);
    text += program ? program->text : writeStages(key);
    // The reference is on a scale of 0 to 255, and alpha is rounded to it: 0.5 becomes 128, which
    // passes a reference of 128 but not one of 129.
    if (key.hasAlphaTest)
        text += "    if (floor(current.a * 255.0 + 0.5) < alphaReference)\n        discard;\n";
    // The reciprocal of gl_FragCoord.w is the w of the vertex program's position. With fogEnd 100
    // and fogScale 0.02, a distance of 75 gives 0.5, half fog, and from 100 on the fog covers all.
    // Alpha stays as it is.
    if (key.hasFog)
        text += "    float far = fogByDepth != 0.0 ? gl_FragCoord.z : 1.0 / gl_FragCoord.w;\n"
                "    current.rgb = mix(fogColour.rgb, current.rgb, clamp((fogEnd - far) * fogScale, 0.0, 1.0));\n";
    // Has to look before VALUE_NAMES is put in front, as that text itself contains textureFactor.
    const bool readsValues = key.hasAlphaTest || key.hasFog || text.find("textureFactor") != std::string::npos;
    text = DECLARATIONS + (readsValues ? VALUE_NAMES + text : text) + "    result = current;\n}\n";
    return declareUniforms(text) + text;
}

}  // namespace direct3d
