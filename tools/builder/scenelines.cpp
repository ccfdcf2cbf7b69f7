/*
 * Reads the lines of a scene or model and turns what they say into materials and projectors. Read
 * is called once for each line and collects objects, bones, lights and material properties;
 * properties are kept by material name, so they may stand before or after the sides that use them.
 * When all lines are read, AdviseOnMaterials compares the names, and AddMaterials and
 * AddProjectors fill the BUILD_MODEL with passes, textures and lights.
 */
#include "tools/builder/scenelines.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <string_view>
#include <utility>

#include "base/maths/angles.h"
#include "render/state/renderstate.h"
#include "render/texcoords/texcoords.h"
#include "tools/builder/lines.h"
#include "tools/builder/mesh.h"
#include "tools/builder/person.h"
#include "tools/builder/report.h"
#include "tools/builder/values.h"

namespace {

// Turns about the z axis first and moves then, so the object turns about its own origin: at 90
// degrees the point 1 0 0 becomes 0 1 0 before the position is added. Normals turn but do not
// move.
void place(MODEL_OBJECT& object, const VEC3& position, float degrees, const float (&picture)[2])
{
    const float angle = degrees * TO_RADIANS, sine = std::sin(angle), cosine = std::cos(angle);
    const auto turn = [&](const VEC3& v) { return VEC3{v.x * cosine - v.y * sine, v.x * sine + v.y * cosine, v.z}; };
    for (MODEL_BATCH& batch : object.batches) {
        for (MODEL_VERTEX& vertex : batch.vertices) {
            vertex.position = turn(vertex.position) + position;
            vertex.normal = turn(vertex.normal);
            vertex.u += picture[0];
            vertex.v += picture[1];
        }
    }
}

constexpr size_t LONGEST_NAME = 30;  ///< Of a projector, to the program.

bool contains(const std::vector<std::string>& names, const std::string& name)
{
    return std::ranges::find(names, name) != names.end();
}

}  // namespace

bool SCENE_LINES::ReadMesh(std::istringstream& values)
{
    std::string file;
    VEC3 position{};
    float degrees = 0;
    // Behind the file stands either nothing, which leaves the mesh at the origin, or the position
    // and the angle together; "barrel.obj 3 1" is refused.
    if (!(values >> file) || (!(values >> std::ws).eof() && !BUILD_read(values, position, degrees)))
        return false;
    std::vector<MODEL_OBJECT> parts;
    if (!BUILD_readObj(m_folder / m_meshes / file, parts))
        return false;
    for (MODEL_OBJECT& part : parts) {
        // Lines such as "hinge" find a part by its name, so names must differ. A second "barrel"
        // read when there are 5 objects becomes "barrel5".
        if (std::ranges::find(objects, part.name, &MODEL_OBJECT::name) != objects.end())
            part.name += std::to_string(objects.size());  // the same mesh stands in several places
        place(part, position, degrees, m_picture);
        objects.push_back(std::move(part));
    }
    return true;
}

bool SCENE_LINES::ReadHinge(std::istringstream& values)
{
    std::string name;
    VEC3 point;
    if (!BUILD_read(values, name, point))
        return false;
    const auto part = std::ranges::find(objects, name, &MODEL_OBJECT::name);
    if (part == objects.end())
        return BUILD_fail("There is no part \"%s\" before its hinge.", name.c_str());
    // The vertices move back by the point and the matrix moves them forward again, so the part
    // stays where it was but turns about the hinge. With a hinge at 0 0.3 0.4, a vertex at 0 0.5
    // 0.4 is stored as 0 0.2 0.
    place(*part, -point, 0, {});
    MTX_setPosition(&part->matrix, point);
    return true;
}

bool SCENE_LINES::ReadBone(std::istringstream& values)
{
    BUILD_BONE& bone = bones.emplace_back();
    if (!BUILD_read(values, bone.name, bone.joint, bone.end))
        return false;
    // Takes a point of the mesh into the space of the bone, whose origin is the joint. Matrices
    // and bones are added in step, as they belong together by index.
    MTX_translation(&boneMatrices.emplace_back(), -bone.joint.x, -bone.joint.y, -bone.joint.z);
    return bones.size() <= BUILD_MAX_BONES;
}

bool SCENE_LINES::ReadPersonBones(std::istringstream& values)
{
    std::string file;
    PERSON_BONES person;
    if (!(values >> file) || !person.Read(m_folder / file))
        return false;
    // Replaces the bones read so far, whereas "bone" lines behind this one add to those of the
    // person.
    bones = person.meshBones;
    boneMatrices = person.GetInverseMatrices();
    return true;
}

bool SCENE_LINES::ReadBlend(std::istringstream& values)
{
    constexpr struct {
        std::string_view word;
        uint32_t mode;
    } MODES[] = {
        {"alpha", VQ_BLEND_ALPHA},
        {"add", VQ_BLEND_ADD},
        {"glow", VQ_BLEND_SATURATION},
        {"multiply", VQ_BLEND_MULTIPLY},
    };
    BLEND& blend = m_blends.emplace_back();
    std::string word;
    values >> blend.material >> word;
    // A missing word leaves the string empty, which fits no row, so this one test also catches an
    // incomplete line.
    const auto* row = std::ranges::find(MODES, word, [](const auto& mode) { return mode.word; });
    if (row == std::end(MODES))
        return false;
    blend.mode = row->mode;
    return true;
}

bool SCENE_LINES::ReadProjector(std::istringstream& values)
{
    std::string name;
    VEC3 place{}, direction{};
    float degrees = 0, reach = 0;
    // Added before the line is checked. A refused line leaves it in the list, but then the build
    // fails as a whole.
    PROJECTOR& projector = m_projectors.emplace_back();
    if (!BUILD_read(values, name, place, direction, degrees, reach, projector.texture) || name.size() > LONGEST_NAME)
        return false;
    vqd_light& light = projector.light = {.enabled = 1,
                                          .isProjector = 1,
                                          .type = VQD_LIGHT_SPOT,
                                          .colour = {1, 1, 1},
                                          .angle = degrees * TO_RADIANS,
                                          .nearDistance = 1,
                                          .farDistance = reach,
                                          .onScenes = 1,
                                          .onObjects = 1,
                                          .attenuationTexture = -1,
                                          .additive = 1,
                                          .aspect = 1,
                                          .staticScale = 1,
                                          .dynamicScale = 1};
    // This copy writes no terminating zero. The zeros from the initialisation above end the name,
    // as long as the field is longer than LONGEST_NAME.
    name.copy(light.name, LONGEST_NAME);
    MTX_lookAlong(&light.matrix, place, -direction);  // lights look against their third axis
    // Remembers how many objects stood before this line, by which AddProjectors assigns it. One
    // that stands before all objects counts as belonging to the first.
    projector.objectCount = std::max(objects.size(), size_t{1});
    const auto isSame = [&](const PROJECTOR& other) { return name == other.light.name; };
    // The reach must exceed the near distance of 1 set above. The projector itself is already in
    // the list, so a count of 1 means that its name is new.
    return degrees > 0 && degrees < 180 && reach > 1 && std::ranges::count_if(m_projectors, isSame) == 1;
}

bool SCENE_LINES::Read(const std::string& keyword, std::istringstream& values)
{
    // Used only when all lines are read, so the last such line holds for the whole text. "meshes"
    // and "picture" affect just the lines behind them.
    if (keyword == "textures")
        return BUILD_read(values, m_textures);
    if (keyword == "meshes")
        return BUILD_read(values, m_meshes);
    if (keyword == "blend")
        return ReadBlend(values);
    if (keyword == "scroll") {
        SCROLL& scroll = m_scrolls.emplace_back();
        return BUILD_read(values, scroll.material, scroll.u, scroll.v);
    }
    if (keyword == "receives")
        return BUILD_read(values, m_receivers.emplace_back());
    if (keyword == "bright")
        return BUILD_read(values, m_brightMaterials.emplace_back());
    if (keyword == "projector")
        return ReadProjector(values);
    if (keyword == "mesh")
        return ReadMesh(values);
    if (keyword == "picture")
        return BUILD_read(values, m_picture[0], m_picture[1]);
    if (keyword == "rooms") {
        std::string file;
        // The file is read with a ROOM_LINES of its own, so the box that m_rooms is working on
        // stays the current one.
        return values >> file && BUILD_readRooms(m_folder / file, objects);
    }
    if (keyword == "hinge")
        return ReadHinge(values);
    if (keyword == "slot")
        return BUILD_read(values, m_slots.emplace_back());
    if (keyword == "bone")
        return ReadBone(values);
    if (keyword == "person")
        return ReadPersonBones(values);
    if (keyword == "ambient")
        return BUILD_read(values, lights.ambient);
    if (keyword == "sky")
        return BUILD_read(values, lights.sky);
    if (keyword == "sun") {
        const bool isRead = BUILD_read(values, lights.sunDirection, lights.sun);
        // Only the direction counts, so the text may give it in any length. The result of the
        // reading is kept because this step comes before the return.
        VEC3_normalise(&lights.sunDirection, &lights.sunDirection);
        return isRead;
    }
    if (keyword == "lamp") {
        BUILD_LAMP& lamp = lights.lamps.emplace_back();
        return BUILD_read(values, lamp.position, lamp.colour, lamp.reach) && lamp.reach > 0;
    }
    // What is left can only be a box, a side or "again". m_rooms keeps the index of its box
    // between calls, so objects may be appended to the list here but not removed or reordered.
    return m_rooms.Read(keyword, values, objects);
}

uint32_t SCENE_LINES::GetBlendMode(const std::string& material) const
{
    // If a material has several "blend" lines, the first counts; the same holds for "scroll".
    const auto blend = std::ranges::find(m_blends, material, &BLEND::material);
    return blend == m_blends.end() ? uint32_t{VQ_BLEND_OFF} : blend->mode;
}

/// The commands that move a material's texture; none for most.
std::vector<uint32_t> SCENE_LINES::MakeMovement(const std::string& material) const
{
    const auto scroll = std::ranges::find(m_scrolls, material, &SCROLL::material);
    if (scroll == m_scrolls.end())
        return {};
    // The command list consists of 32-bit words, so the two speeds are stored as the bit patterns
    // of their floats.
    return {VQ_TCMOD_CMD_SCROLL, std::bit_cast<uint32_t>(scroll->u), std::bit_cast<uint32_t>(scroll->v),
            VQ_TCMOD_CMD_END};
}

/// To the program, materials of one name and texture are the same even where blending or movement differ.
std::string SCENE_LINES::MakeMaterialName(const std::string& texture) const
{
    // An opaque material at rest keeps the plain name of its texture. Otherwise a space and the
    // number of the blend mode follow, and "~" if it moves.
    const uint32_t blendMode = GetBlendMode(texture);
    return texture + (blendMode == VQ_BLEND_OFF ? "" : " " + std::to_string(blendMode)) +
           (MakeMovement(texture).empty() ? "" : "~");
}

MODEL_MATERIAL SCENE_LINES::MakeMaterial(const std::string& texture, uint32_t textureNumber) const
{
    const uint32_t blendMode = GetBlendMode(texture);
    const bool isBright = contains(m_brightMaterials, texture);
    const std::vector<uint32_t> movement = MakeMovement(texture);
    // Only opaque materials write depth, so that a blended one does not hide what is drawn behind
    // it later. A bright one takes neither light nor fog, and REPLACE shows its texture without
    // the vertex colours.
    const MODEL_PASS pass = {.states = {.cullMode = VQ_CULL_CW,
                                        .blendMode = blendMode,
                                        .depthTest = 1,
                                        .depthWrite = blendMode == VQ_BLEND_OFF,
                                        .unlit = isBright,
                                        .fog = !isBright},
                             .stages = {{.texture = textureNumber,
                                         .minFilter = VQ_MIN_ANISOTROPIC,
                                         .magFilter = VQ_MAG_LINEAR,
                                         .blend = isBright ? VQ_TEX_BLEND_REPLACE : VQ_TEX_BLEND_MODULATE,
                                         .dataOffset = movement.empty() ? -1 : 0}}};
    MODEL_MATERIAL material = {.name = MakeMaterialName(texture), .data = movement, .passes = {pass}};
    // A receiver is drawn a second time with the same states and texture; the modifier alone tells
    // the second pass from the first.
    if (contains(m_receivers, texture)) {
        material.passes.push_back(pass);
        material.passes.back().modifier = "PROJRCVR_0_D3D";
    }
    return material;
}

bool SCENE_LINES::AddMaterials(BUILD_MODEL& model) const
{
    constexpr size_t LONGEST = 24;  // leaves room for what is added
    for (MODEL_OBJECT& object : model.objects) {
        for (MODEL_BATCH& batch : object.batches) {
            // The new name is made before the exchange, so the batch gets the full name and
            // texture keeps the plain one, by which slots and properties are found.
            const std::string texture = std::exchange(batch.material, MakeMaterialName(batch.material));
            // Materials are shared across all objects of the model, so a texture is listed once
            // however many batches use it.
            if (std::ranges::find(model.materials, batch.material, &MODEL_MATERIAL::name) != model.materials.end())
                continue;
            if (texture.size() > LONGEST)
                return BUILD_fail("The material \"%s\" needs a name of at most %zu characters.", texture.c_str(),
                                  LONGEST);
            const bool isSlot = contains(m_slots, texture);
            std::vector<std::string>& textures = isSlot ? model.localTextures : model.textures;
            // The size before the push is the index of the new entry. Slots are numbered in their
            // own list, and the flag tells the program which list is meant.
            const auto number = static_cast<uint32_t>(textures.size()) | (isSlot ? VQD_LOCAL_TEXTURE : 0);
            model.materials.push_back(MakeMaterial(texture, number));
            textures.push_back(isSlot ? texture : m_textures + "/" + texture);
        }
    }
    return true;
}

void SCENE_LINES::AddProjectors(BUILD_MODEL& model, size_t first, size_t last) const
{
    for (const PROJECTOR& projector : m_projectors) {
        // Takes the numbers above first, up to and including last, so neighbouring ranges share no
        // projector: 0 to 5 takes one that stands behind the fifth object, and 5 to 9 begins with
        // the sixth.
        if (projector.objectCount <= first || projector.objectCount > last)
            continue;
        model.lights.push_back(projector.light);
        model.lights.back().texture = static_cast<int32_t>(model.textures.size());
        model.textures.push_back(m_textures + "/" + projector.texture);
    }
}

std::vector<std::string> SCENE_LINES::GetProjectorNames() const
{
    std::vector<std::string> names;
    for (const PROJECTOR& projector : m_projectors)
        names.emplace_back(projector.light.name);
    return names;
}

std::vector<std::string> SCENE_LINES::FindUnusedMaterials() const
{
    // Gathers every material that some line gives a property, then strikes out those found on a
    // batch. This needs the plain names and the objects still in place, so it must run before they
    // are moved into a model.
    std::set<std::string> names(m_receivers.begin(), m_receivers.end());
    names.insert(m_brightMaterials.begin(), m_brightMaterials.end());
    names.insert(m_slots.begin(), m_slots.end());
    for (const BLEND& blend : m_blends)
        names.insert(blend.material);
    for (const SCROLL& scroll : m_scrolls)
        names.insert(scroll.material);
    for (const MODEL_OBJECT& object : objects)
        for (const MODEL_BATCH& batch : object.batches)
            names.erase(batch.material);
    return {names.begin(), names.end()};
}

std::set<std::string> SCENE_LINES::FindMaterials(const std::string& place) const
{
    std::set<std::string> names;
    // All parts of one "mesh" line carry the place of that line, which the reader sets right after
    // it. So the place leads from the line to its materials.
    for (const MODEL_OBJECT& object : objects)
        if (object.place == place)
            for (const MODEL_BATCH& batch : object.batches)
                names.insert(batch.material);
    return names;
}

void SCENE_LINES::AdviseOnMaterials(const std::filesystem::path& source) const
{
    constexpr std::string_view GLOBAL = "$(GLOBAL)/";
    const std::vector<std::string> unused = FindUnusedMaterials();
    // The text is read a second time, so that each piece of advice can name the line it is about.
    LINE_READER in(source, ';');
    std::filesystem::path pictures;  // none as long as the program alone knows where they lie
    std::string keyword, name;
    // A line with no word behind its keyword would leave name as it was, and the previous line's
    // name would be judged again; hence the clear.
    for (std::istringstream values; in.Next(keyword, values); name.clear()) {
        values >> name;
        const bool isSide = std::ranges::any_of(BOX_SIDES, [&](const BOX_SIDE& side) { return side.IsMeant(keyword); });
        // Until such a line comes, pictures is empty and no picture is looked for, so sides
        // described above it are not checked.
        if (keyword == "textures" && name.starts_with(GLOBAL))
            pictures = BUILD_findInGame(source, ("global/" + name.substr(GLOBAL.size())).c_str());
        std::set<std::string> shown;
        if (isSide)
            shown = {name};
        if (keyword == "mesh")
            shown = FindMaterials(in.GetPlace());
        // A slot has no picture of its own, as each person or thing chooses one. Either of the two
        // formats is enough.
        for (const std::string& material : shown)
            if (material != BUILD_BARRIER && !contains(m_slots, material) && !pictures.empty() &&
                BUILD_find(pictures, material + ".png").empty() && BUILD_find(pictures, material + ".svg").empty())
                BUILD_advise("%sthere is no picture '%s'.", in.GetPlace().c_str(), material.c_str());
        // Only lines that give a material a property are meant. A block may be called "lamp"
        // without being made of it, and a side line is itself a use.
        if (!isSide && keyword != "cell" && keyword != "block" && std::ranges::count(unused, name))
            BUILD_advise("%snothing is made of '%s'.", in.GetPlace().c_str(), name.c_str());
    }
}
