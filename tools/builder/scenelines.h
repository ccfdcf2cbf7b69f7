/// The lines that texts of scenes and of levels have in common: see scene.h.
#pragma once
#include <filesystem>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "tools/builder/lighting.h"
#include "tools/builder/rooms.h"
#include "tools/builder/skin.h"

constexpr std::string_view BUILD_BARRIER = "barrier";  ///< A material that holds people, and that nobody sees.

class SCENE_LINES
{
public:
    explicit SCENE_LINES(const std::filesystem::path& source) : m_folder(source.parent_path()) {}

    /// False for a line that says nothing about a scene, or lacks a value.
    bool Read(const std::string& keyword, std::istringstream& values);
    /// Gives the model each material of its objects, with a texture of the same name.
    bool AddMaterials(BUILD_MODEL& model) const;
    /// Those that were read when there were more than `first` objects, and `last` at most. Add the materials before.
    void AddProjectors(BUILD_MODEL& model, size_t first, size_t last) const;

    std::vector<std::string> GetProjectorNames() const;
    /// Of those in the text that nothing is made of, or that have no picture: most are misspelt.
    void AdviseOnMaterials(const std::filesystem::path& source) const;

    std::vector<MODEL_OBJECT> objects;
    std::vector<BUILD_BONE> bones;
    std::vector<MTX> boneMatrices;  ///< From the mesh to each bone.
    BUILD_LIGHTS lights;

private:
    struct BLEND {
        std::string material;
        uint32_t mode;
    };
    struct SCROLL {
        std::string material;
        float u, v;
    };

    struct PROJECTOR {
        vqd_light light;
        std::string texture;
        size_t objectCount;  ///< When it was read.
    };

    std::vector<std::string> FindUnusedMaterials() const;  ///< Lines speak of them, and no object shows them.
    std::set<std::string> FindMaterials(const std::string& place) const;  ///< Of what that line describes.
    bool ReadMesh(std::istringstream& values);
    bool ReadHinge(std::istringstream& values);
    bool ReadBone(std::istringstream& values);
    bool ReadPersonBones(std::istringstream& values);
    bool ReadBlend(std::istringstream& values);
    bool ReadProjector(std::istringstream& values);
    uint32_t GetBlendMode(const std::string& material) const;
    std::vector<uint32_t> MakeMovement(const std::string& material) const;
    std::string MakeMaterialName(const std::string& texture) const;
    MODEL_MATERIAL MakeMaterial(const std::string& texture, uint32_t textureNumber) const;

    const std::filesystem::path m_folder;
    ROOM_LINES m_rooms;
    std::string m_textures, m_meshes;
    float m_picture[2] = {};  ///< Where it begins in the textures of the next meshes.
    std::vector<BLEND> m_blends;
    std::vector<SCROLL> m_scrolls;
    std::vector<PROJECTOR> m_projectors;
    std::vector<std::string> m_brightMaterials, m_receivers, m_slots;
};
