// The vertex half of a program: the fixed functions by key, or a translated program.
#include "programs.h"
#include "vertices.h"
#include <algorithm>
#include <array>

namespace direct3d {

/// Pixel centres lie on whole numbers in Direct3D and between them in OpenGL. A little less than half a pixel keeps
/// edges off the centres, where graphics cards break ties each in their own way, and still copies pictures exactly.
/// Pictures are stored with row 0 at the top, so everything is drawn upside down.
static constexpr char DECLARATIONS[] = R"(
layout(location = 0) in vec4 inputPosition;
layout(location = 1) in vec4 inputNormal;
layout(location = 2) in vec4 inputDiffuse;
layout(location = 3) in vec4 inputSpecular;
layout(location = 4) in vec4 inputCoordinates0;
layout(location = 5) in vec4 inputCoordinates1;
layout(location = 6) in vec4 inputCoordinates2;
layout(location = 7) in vec4 inputCoordinates3;
layout(location = 8) in vec4 inputWeights;
layout(location = 9) in vec4 inputBones;

out vec4 diffuse, specular, coordinate0, coordinate1, coordinate2, coordinate3;
out vec4 coordinate4, coordinate5, coordinate6, coordinate7;  // only programs have them
flat out vec4 textureFactor, fogColour, pixelValues;
invariant gl_Position;

void show(vec4 place)
{
    const float SHIFT = 0.5 - 1.0 / 1024.0;
    place.x += SHIFT * 2.0 / viewport[0].z * place.w;
    place.y -= SHIFT * 2.0 / viewport[0].w * place.w;
    gl_Position = vec4(place.x, -place.y, place.zw);
    textureFactor = pixel[0];
    fogColour = pixel[1];
    pixelValues = pixel[2];
    coordinate4 = coordinate5 = coordinate6 = coordinate7 = vec4(0.0, 0.0, 0.0, 1.0);
}
)";

// ---- The fixed functions --------------------------------------------------------------------------------------------

static constexpr char LIGHTING[] = R"(
const int MATERIAL_DIFFUSE = 0, MATERIAL_AMBIENT = 1, MATERIAL_SPECULAR = 2, MATERIAL_EMISSIVE = 3;

void shine(vec3 place, vec3 normal, vec4 diffuseColour, vec4 ambientColour, vec4 specularColour, vec4 emissiveColour)
{
    vec3 diffuseLight = vec3(0.0), ambientLight = lighting[4].rgb, specularLight = vec3(0.0);
    float power = lighting[5].x, lightCount = lighting[5].y;
    vec3 toEye = normalize(-place);
    for (int i = 0; i < int(lightCount); ++i) {
        int row = 6 + 5 * i;
        vec4 lightDiffuse = lighting[row], lightSpecular = lighting[row + 1], lightAmbient = lighting[row + 2];
        vec4 lightPlace = lighting[row + 3], fading = lighting[row + 4];
        vec3 toLight = lightPlace.xyz - place * lightPlace.w;
        float far = length(toLight);
        float strength = far > fading.w ? 0.0 : 1.0 / max(fading.x + far * (fading.y + far * fading.z), 1e-6);
        toLight /= max(far, 1e-6);
        float facing = dot(normal, toLight);
        ambientLight += strength * lightAmbient.rgb;
        if (facing > 0.0) {
            diffuseLight += strength * facing * lightDiffuse.rgb;
            float mirrored = max(dot(normal, normalize(toLight + toEye)), 1e-6);
            specularLight += strength * pow(mirrored, power) * lightSpecular.rgb;
        }
    }
    vec3 sum = emissiveColour.rgb + ambientColour.rgb * ambientLight + diffuseColour.rgb * diffuseLight;
    diffuse = clamp(vec4(sum, diffuseColour.a), 0.0, 1.0);
    specular = vec4(clamp(specularColour.rgb * specularLight, 0.0, 1.0), 0.0);
}
)";

// Each row of projection gives one component of the clip position, and the vertex counts as having
// a w of 1. The local place declared here is read again by PLACE_IN_CAMERA_SPACE, so this text has
// to stand before that one.
static constexpr char PLACE_PROJECTED[] = R"(
    vec4 place = vec4(inputPosition.xyz, 1.0);
    show(vec4(dot(place, projection[0]), dot(place, projection[1]), dot(place, projection[2]),
              dot(place, projection[3])));
)";
// Needs the local place from PLACE_PROJECTED; PLACE_FROM_PIXELS declares none, so a key with pixel
// positions must ask for neither lighting nor generated coordinates. The normal stands left of the
// matrix, so camera[3] to camera[5], its columns, are each dotted with the normal and act as rows.
// The normal keeps whatever length that gives.
static constexpr char PLACE_IN_CAMERA_SPACE[] = R"(
    vec3 cameraPlace = vec3(dot(place, camera[0]), dot(place, camera[1]), dot(place, camera[2]));
    vec3 cameraNormal = inputNormal.xyz * mat3(camera[3].xyz, camera[4].xyz, camera[5].xyz);
)";
// The vertex brings 1 / w in its fourth component, and 0 there counts as w = 1. Multiplying by w
// undoes the later division by it, so the pixel place survives while the other outputs are still
// interpolated in perspective. In a viewport of 640 by 480 at 0, 0 the pixel 480, 120 has the
// corner 1.5, 0.5 and lands at 0.5, 0.5 after the division.
static constexpr char PLACE_FROM_PIXELS[] = R"(
    float w = inputPosition.w == 0.0 ? 1.0 : 1.0 / inputPosition.w;
    vec2 corner = (inputPosition.xy - viewport[0].xy) * 2.0 / viewport[0].zw;
    show(vec4((corner.x - 1.0) * w, (1.0 - corner.y) * w, inputPosition.z * w, w));
)";

// Writes the call of shine from LIGHTING. The order of materialSources has to be that of shine's
// last four parameters: diffuse, ambient, specular, emissive.
static std::string writeLighting(const VERTEX_KEY& key)
{
    static constexpr const char* MATERIAL[] = {"lighting[MATERIAL_DIFFUSE]", "lighting[MATERIAL_AMBIENT]",
                                               "lighting[MATERIAL_SPECULAR]", "lighting[MATERIAL_EMISSIVE]"};
    std::string text = "    shine(cameraPlace, cameraNormal";
    for (int i = 0; i < 4; ++i) {
        const uint8_t source = key.materialSources[i];
        text += ", ";
        // A source that is neither the material nor the first colour is taken as the second
        // colour.
        text += source == D3DMCS_MATERIAL ? MATERIAL[i] : source == D3DMCS_COLOR1 ? "inputDiffuse" : "inputSpecular";
    }
    return text + ");\n";
}

/// Coordinates from the vertex enter a matrix as u, v, 1; generated ones are points.
static std::string writeCoordinates(const COORDINATE_KEY& key, UINT stage)
{
    // The index is the distance from SOURCE_NORMAL, so the sources from there on must keep this
    // order: normal, place, reflection. The texts use cameraNormal and cameraPlace, which main has
    // only when writeFixedFunctions put PLACE_IN_CAMERA_SPACE in front.
    static constexpr const char* GENERATED[] = {
        "vec4(cameraNormal, 1.0)", "vec4(cameraPlace, 1.0)",
        "vec4(reflect(normalize(cameraPlace), cameraNormal), 1.0)",
    };
    std::string source;
    // Below SOURCE_NORMAL the source is itself the number of a coordinate set of the vertex.
    if (key.source >= SOURCE_NORMAL)
        source = GENERATED[key.source - SOURCE_NORMAL];
    else
        source =
            fillIn(key.isTransformed ? "vec4(inputCoordinates$d.xy, 1.0, 0.0)" : "inputCoordinates$d", {}, key.source);
    // The constructor takes the four rows as columns, so the product is a sum of rows weighted by
    // the components: u times the first, v times the second and the third as it is. The 0 in the
    // last place keeps the fourth row out for coordinates from the vertex. Stage 2 reads
    // coordinates[8] to coordinates[11].
    if (key.isTransformed)
        source = fillIn("mat4(coordinates[$0], coordinates[$1], coordinates[$2], coordinates[$3]) * $4",
                        std::array{std::to_string(4 * stage), std::to_string(4 * stage + 1),
                                   std::to_string(4 * stage + 2), std::to_string(4 * stage + 3), source});
    return fillIn("    coordinate$d = $0;\n", std::array{source}, stage);
}

static std::string writeFixedFunctions(const VERTEX_KEY& key)
{
    // One stage with generated coordinates is enough to need the camera space locals, even without
    // lighting.
    const bool isGenerated = std::ranges::any_of(
        key.coordinates, [](const COORDINATE_KEY& coordinates) { return coordinates.source >= SOURCE_NORMAL; });
    // GLSL wants a function declared before its call, so shine goes in front of main.
    std::string text = key.isLit ? LIGHTING : "";
    text += "\nvoid main()\n{";
    text += key.isTransformed ? PLACE_FROM_PIXELS : PLACE_PROJECTED;
    // Comes after the position, whose local it reads, and before the lighting and the coordinates,
    // which read cameraPlace and cameraNormal.
    if (key.isLit || isGenerated)
        text += PLACE_IN_CAMERA_SPACE;
    text += key.isLit ? writeLighting(key) : "    diffuse = inputDiffuse;\n    specular = inputSpecular;\n";
    for (UINT stage = 0; stage < STAGE_COUNT; ++stage)
        text += writeCoordinates(key.coordinates[stage], stage);
    return text + "}\n";
}

// ---- Translated programs --------------------------------------------------------------------------------------------

static constexpr char PROGRAM_START[] = R"(
vec4 lit(vec4 v)
{
    float shine = v.x > 0.0 && v.y > 0.0 ? pow(v.y, clamp(v.w, -127.9961, 127.9961)) : 0.0;
    return vec4(1.0, max(v.x, 0.0), shine, 1.0);
}

vec4 logp(float x)
{
    float power = floor(log2(abs(x)));
    return vec4(power, abs(x) / exp2(power), log2(abs(x)), 1.0);
}

void main()
{
    vec4 r0, r1, r2, r3, r4, r5, r6, r7, r8, r9, r10, r11, a0, oPos0, oPos1, oPos2;
    int aL0 = 0;
    vec4 oD0 = vec4(1.0), oD1 = vec4(0.0);
    vec4 oT0 = vec4(0.0, 0.0, 0.0, 1.0), oT1 = oT0, oT2 = oT0, oT3 = oT0, oT4 = oT0, oT5 = oT0, oT6 = oT0, oT7 = oT0;
)";
// show has to run before the coordinates are copied: it sets coordinate4 to coordinate7 to a
// default, which would otherwise overwrite what the program computed.
static constexpr char PROGRAM_END[] = R"(
    show(oPos0);
    diffuse = clamp(oD0, 0.0, 1.0);
    specular = clamp(oD1, 0.0, 1.0);
    coordinate0 = oT0;
    coordinate1 = oT1;
    coordinate2 = oT2;
    coordinate3 = oT3;
    coordinate4 = oT4;
    coordinate5 = oT5;
    coordinate6 = oT6;
    coordinate7 = oT7;
}
)";

// Makes the registers v0 to v15 locals of main, each starting with the input that a dcl
// instruction gave it. After "dcl_texcoord1 v3" findInput returns INPUT_COORDINATES + 1, which is
// 5, and the line reads "vec4 v3 = inputCoordinates1;". NAMES must therefore follow the order of
// VERTEX_INPUT.
static std::string declareInputs(const PROGRAM_CODE& code)
{
    static constexpr const char* NAMES[] = {
        "inputPosition", "inputNormal", "inputDiffuse", "inputSpecular", "inputCoordinates0", "inputCoordinates1",
        "inputCoordinates2", "inputCoordinates3", "inputWeights", "inputBones", "vec4(0.0, 0.0, 0.0, 1.0)",
    };
    // INPUT_COUNT picks the last of the NAMES, the constant, so a register without a declaration,
    // or with a usage that findInput does not know, still has a defined value.
    std::array<VERTEX_INPUT, 16> inputs;
    inputs.fill(INPUT_COUNT);
    for (const OPERATION& operation : code.operations) {
        if (operation.instruction->code == CODE_DCL)
            inputs[operation.destination.number] = findInput(operation.usage, operation.usageIndex);
    }
    std::string text;
    for (size_t i = 0; i < inputs.size(); ++i)
        text += "    vec4 v" + std::to_string(i) + " = " + NAMES[inputs[i]] + ";\n";
    return text;
}

// Definitions and addressed constants stand outside main, which PROGRAM_START opens and
// PROGRAM_END closes. The inputs and the operations lie between them because they use the
// registers declared as locals there. The result lacks DECLARATIONS, which writeVertexShader puts
// in front.
std::string translateVertexProgram(const PROGRAM_CODE& code)
{
    return "\n" + writeDefinitions(code) + writeAddressedConstants(code) + PROGRAM_START + declareInputs(code) +
           translateOperations(code) + PROGRAM_END;
}

// With a program the key has no influence on the text; without one it decides everything behind
// DECLARATIONS.
std::string writeVertexShader(const VERTEX_KEY& key, const TRANSLATION* program)
{
    const std::string text = DECLARATIONS + (program ? program->text : writeFixedFunctions(key));
    // The uniforms are worked out from the finished text but go before it, since GLSL wants names
    // such as viewport and pixel declared before show uses them.
    return declareUniforms(text) + text;
}

}  // namespace direct3d
