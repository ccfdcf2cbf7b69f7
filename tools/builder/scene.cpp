#include "tools/builder/scene.h"

#include <algorithm>
#include <cmath>

#include "render/state/renderstate.h"
#include "tools/builder/lighting.h"
#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"
#include "tools/builder/octree.h"

namespace {

class SCENE_READER
{
public:
    explicit SCENE_READER(const std::filesystem::path& source) : m_in(source, ';'), m_folder(source.parent_path()) {}
    bool Read();

    std::vector<MODEL_OBJECT> objects;
    BUILD_LIGHTS lights;

    /// One pass with one texture for each material of the objects.
    void AddMaterials(MODEL& model, bool isLit) const;

private:
    struct BLEND { std::string material; uint32_t mode; };

    bool ReadLine(const std::string& keyword, std::istringstream& values);
    bool ReadMesh(std::istringstream& values);
    bool ReadBlend(std::istringstream& values);
    uint32_t GetBlendMode(const std::string& material) const;
    bool IsBright(const std::string& material) const;

    LINE_READER m_in;
    const std::filesystem::path m_folder;
    std::string m_textures;
    std::vector<BLEND> m_blends;
    std::vector<std::string> m_brightMaterials;
};

bool read(std::istringstream& values, VEC3& vector)
{
    return static_cast<bool>(values >> vector.x >> vector.y >> vector.z);
}

void place(MODEL_OBJECT& object, const VEC3& position, float degrees)
{
    const float angle = degrees * MATH_PI / 180, sine = std::sin(angle), cosine = std::cos(angle);
    const auto turn = [&](const VEC3& v) { return VEC3{v.x * cosine - v.y * sine, v.x * sine + v.y * cosine, v.z}; };
    for (MODEL_BATCH& batch : object.batches) {
        for (MODEL_VERTEX& vertex : batch.vertices) {
            vertex.position = turn(vertex.position) + position;
            vertex.normal = turn(vertex.normal);
        }
    }
}

bool SCENE_READER::ReadMesh(std::istringstream& values)
{
    std::string file;
    VEC3 position{};
    float degrees = 0;
    if (!(values >> file))
        return false;
    read(values, position) && values >> degrees;
    const size_t first = objects.size();
    if (!BUILD_readObj(m_folder / file, objects))
        return false;
    for (size_t i = first; i < objects.size(); ++i) {
        objects[i].name += std::to_string(i);  // the same mesh may stand in several places
        place(objects[i], position, degrees);
    }
    return true;
}

bool SCENE_READER::ReadBlend(std::istringstream& values)
{
    constexpr struct { std::string_view word; uint32_t mode; } MODES[] = {
        {"alpha", VQ_BLEND_ALPHA}, {"add", VQ_BLEND_ADD}, {"multiply", VQ_BLEND_MULTIPLY},
    };
    BLEND& blend = m_blends.emplace_back();
    std::string word;
    values >> blend.material >> word;
    const auto* row = std::ranges::find(MODES, word, [](const auto& mode) { return mode.word; });
    if (row == std::end(MODES))
        return false;
    blend.mode = row->mode;
    return true;
}

bool SCENE_READER::ReadLine(const std::string& keyword, std::istringstream& values)
{
    if (keyword == "textures")
        return static_cast<bool>(values >> m_textures);
    if (keyword == "blend")
        return ReadBlend(values);
    if (keyword == "bright")
        return static_cast<bool>(values >> m_brightMaterials.emplace_back());
    if (keyword == "mesh")
        return ReadMesh(values);
    if (keyword == "rooms") {
        std::string file;
        return values >> file && BUILD_readRooms(m_folder / file, objects);
    }
    if (keyword == "ambient")
        return read(values, lights.ambient);
    if (keyword == "sky")
        return read(values, lights.sky);
    if (keyword == "sun") {
        const bool isRead = read(values, lights.sunDirection) && read(values, lights.sun);
        VEC3_normalise(&lights.sunDirection, &lights.sunDirection);
        return isRead;
    }
    if (keyword == "lamp") {
        BUILD_LAMP& lamp = lights.lamps.emplace_back();
        return read(values, lamp.position) && read(values, lamp.colour) && values >> lamp.reach;
    }
    return false;
}

bool SCENE_READER::Read()
{
    std::string keyword;
    std::istringstream values;
    while (m_in.Next(keyword, values))
        if (!ReadLine(keyword, values))
            m_in.Fail("this says nothing about a scene, or lacks a value.");
    return m_in.IsFine();
}

bool SCENE_READER::IsBright(const std::string& material) const
{
    return std::ranges::find(m_brightMaterials, material) != m_brightMaterials.end();
}

uint32_t SCENE_READER::GetBlendMode(const std::string& material) const
{
    const auto blend = std::ranges::find(m_blends, material, &BLEND::material);
    return blend == m_blends.end() ? uint32_t{VQ_BLEND_OFF} : blend->mode;
}

void SCENE_READER::AddMaterials(MODEL& model, bool isLit) const
{
    for (const MODEL_OBJECT& object : model.objects) {
        for (const MODEL_BATCH& batch : object.batches) {
            if (std::ranges::find(model.materials, batch.material, &MODEL_MATERIAL::name) != model.materials.end())
                continue;
            const uint32_t blendMode = GetBlendMode(batch.material);
            const bool isBright = IsBright(batch.material);
            const auto texture = static_cast<uint32_t>(model.textures.size());
            const MODEL_PASS pass = {
                .states = {.cullMode = VQ_CULL_CW, .blendMode = blendMode, .depthTest = 1,
                           .depthWrite = blendMode == VQ_BLEND_OFF, .unlit = isBright || !isLit},
                .stages = {{.texture = texture, .minFilter = VQ_MIN_ANISOTROPIC, .magFilter = VQ_MAG_LINEAR,
                            .blend = isBright ? VQ_TEX_BLEND_REPLACE : VQ_TEX_BLEND_MODULATE, .dataOffset = -1}}};
            model.textures.push_back(m_textures + "/" + batch.material);
            model.materials.push_back({.name = batch.material, .passes = {pass}});
        }
    }
}

}  // namespace

bool BUILD_scene(const std::filesystem::path& source, std::string& modelImage, std::string& octreeImage)
{
    SCENE_READER reader(source);
    if (!reader.Read())
        return false;
    BUILD_light(reader.objects, reader.lights);
    MODEL model = {.objectFlags = VQD_OBJECTS_NAMED, .objects = std::move(reader.objects)};
    reader.AddMaterials(model, false);
    modelImage = BUILD_modelFile(model);
    return BUILD_octree(model.objects, octreeImage);
}

bool BUILD_model(const std::filesystem::path& source, std::string& modelImage)
{
    SCENE_READER reader(source);
    if (!reader.Read())
        return false;
    MODEL model = {.objectFlags = VQD_OBJECTS_NAMED | VQD_OBJECTS_DYNAMIC, .objects = std::move(reader.objects)};
    reader.AddMaterials(model, true);
    modelImage = BUILD_modelFile(model);
    return true;
}
