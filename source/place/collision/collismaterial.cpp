#include "collision/collismaterial.h"

#include <algorithm>
#include <cstddef>
#include <cstdio>
#include <span>
#include <vector>

#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/maths/random.h"
#include "base/strings/strings.h"
#include "scenery/decals.h"
#include "scenery/effects.h"

namespace {

constexpr COLLISMATERIAL DEFAULT;
constinit std::vector<COLLISMATERIAL>* s_materials = nullptr;  ///< Null without a file. Others point into it.

constexpr int32_t NO_WORD = -1;
constexpr INIFILE_ENUM TYPES[] = {
    {"solid", COLLISMATERIAL::SOLID}, {"soft", COLLISMATERIAL::SOFT}, {"water", COLLISMATERIAL::WATER},
    {nullptr, NO_WORD}};
constexpr INIFILE_ENUM RICOCHETS[] = {{"none", COLLISMATERIAL::RICOCHET_NONE},
                                      {"reflect", COLLISMATERIAL::RICOCHET_REFLECT},
                                      {"through", COLLISMATERIAL::RICOCHET_THROUGH},
                                      {"glance", COLLISMATERIAL::RICOCHET_GLANCE},
                                      {nullptr, NO_WORD}};
constexpr INIFILE_ENUM FLAGS[] = {
    {"camera", MATERIAL_ONLY_CAMERAS}, {"no_camera", MATERIAL_NO_CAMERAS}, {"cover", MATERIAL_ONLY_COVER},
    {"no_cover", MATERIAL_NO_COVER},   {"bullet", MATERIAL_ONLY_BULLETS},  {"no_bullet", MATERIAL_NO_BULLETS},
    {"player", MATERIAL_ONLY_PLAYER},  {"no_sight", MATERIAL_NO_SIGHT},    {}};

/// Other words leave what was there.
template<const auto& WORDS>
void readKind(void* field, INIFILE_LINE_DATA* line)
{
    const int32_t kind = line->HasValues(1) ? line->GetEnum(0, WORDS) : NO_WORD;
    if (kind != NO_WORD)
        *static_cast<int32_t*>(field) = kind;
}

void readFlags(void* field, INIFILE_LINE_DATA* line)
{
    if (!line->HasValues(1))
        return;
    auto& flags = *static_cast<uint32_t*>(field);
    flags = 0;
    for (uint32_t i = 0; i < line->GetCount(); ++i)
        flags |= static_cast<uint32_t>(line->GetEnum(i, FLAGS));
}

void readEffect(void* field, INIFILE_LINE_DATA* line)
{
    constexpr int32_t COPIES = 10;
    if (line->HasValues(2))
        *static_cast<PARTICLE_EFFECT**>(field) =
            PARTICLESYS::GetEffectReference(line->GetString(0), line->GetCount() > 2 ? line->GetInt(2) : COPIES);
}

void readDecal(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(1))
        *static_cast<VQ_Texture**>(field) = DECAL_TEXTURE::Load(line->GetString(0));
}

void readSound(void* field, INIFILE_LINE_DATA* line)
{
    if (line->HasValues(2))
        static_cast<AUDIO_PARAMS*>(field)->Set(line->GetString(0), line->GetString(1));
}

void readHitSounds(void* record, INIFILE_LINE_DATA* line)
{
    auto& material = *static_cast<COLLISMATERIAL*>(record);
    if (!line->HasValues(2))
        return;
    if (line->GetCount() > 1 + std::size(material.hitSounds))
        return line->Report("names too many sounds");
    material.hitSoundCount = static_cast<int32_t>(line->GetCount()) - 1;
    for (int32_t i = 0; i < material.hitSoundCount; ++i)
        material.hitSounds[i].Set(line->GetString(0), line->GetString(static_cast<uint32_t>(i) + 1));
}

constexpr INIFILE_KEYWORD KEYS[] = {
    {"type", INI_TYPE::Function, readKind<TYPES>, offsetof(COLLISMATERIAL, type)},
    {"ricochet", INI_TYPE::Function, readKind<RICOCHETS>, offsetof(COLLISMATERIAL, ricochet)},
    {"ricochet_chance", INI_TYPE::Int, 1, offsetof(COLLISMATERIAL, ricochetChance)},
    {"chance", INI_TYPE::Int, 1, offsetof(COLLISMATERIAL, chance)},
    {"flags", INI_TYPE::Function, readFlags, offsetof(COLLISMATERIAL, flags)},
    {"scale1", INI_TYPE::Float, 1, offsetof(COLLISMATERIAL, scale1)},
    {"scale2", INI_TYPE::Float, 1, offsetof(COLLISMATERIAL, scale2)},
    {"fraction", INI_TYPE::Float, 1, offsetof(COLLISMATERIAL, fraction)},
    {"hit_effect", INI_TYPE::Function, readEffect, offsetof(COLLISMATERIAL, hitEffect)},
    {"hit_decal", INI_TYPE::Function, readDecal, offsetof(COLLISMATERIAL, hitDecal)},
    {"hit_sounds", INI_TYPE::Function, readHitSounds, 0},
    {"step_effect", INI_TYPE::Function, readEffect, offsetof(COLLISMATERIAL, stepEffect)},
    {"step_sound", INI_TYPE::Function, readSound, offsetof(COLLISMATERIAL, stepSound)},
    {},
};

class MATERIAL_READER : public INIFILE_READER
{
public:
    explicit MATERIAL_READER(std::vector<COLLISMATERIAL>& materials) : m_materials(materials) {}

    void OnSection(INIFILE_LINE_DATA* line) override
    {
        COLLISMATERIAL material;
        if (!m_materials.empty()) {
            material.type = m_materials.back().type;
            material.ricochet = m_materials.back().ricochet;
            material.ricochetChance = m_materials.back().ricochetChance;
        }
        material.name = line->GetKeyword();
        STRING_copyBounded(material.text, line->GetKeyword(), sizeof material.text);
        m_materials.push_back(material);
    }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_materials.empty())
            line->Report("stands in no section");
        else
            line->TryProcess(&m_materials.back(), KEYS);
    }

private:
    std::vector<COLLISMATERIAL>& m_materials;
};

std::span<const COLLISMATERIAL> getAll()
{
    return s_materials ? std::span<const COLLISMATERIAL>(*s_materials) : std::span<const COLLISMATERIAL>();
}

}  // namespace

void COLLISMATERIAL::Open(const char* folder)
{
    char path[FILE_MAX_FILENAME];
    std::snprintf(path, sizeof path, "%s/collis.ini", folder);
    if (!DEBUG_expect(FILE_exists(path), "FILE_exists (filename)",
                      "COLLISMATERIAL > Cannot find global collis file %s", path))
        return;
    s_materials = new std::vector<COLLISMATERIAL>;
    const PARTICLESYS_GLOBAL_LOAD keepsEffects;
    MATERIAL_READER reader(*s_materials);
    INIFILE(path).Process(reader);
}

void COLLISMATERIAL::Close()
{
    delete s_materials;
    s_materials = nullptr;
}

const COLLISMATERIAL* COLLISMATERIAL::Find(HASHNAME name)
{
    const auto material = std::ranges::find(getAll(), name, &COLLISMATERIAL::name);
    return material == getAll().end() ? nullptr : &*material;
}

const COLLISMATERIAL* COLLISMATERIAL::GetByIndex(uint32_t index)
{
    return index < getAll().size() ? &getAll()[index] : &DEFAULT;
}

uint32_t COLLISMATERIAL::GetIndex() const
{
    return static_cast<uint32_t>(this == &DEFAULT ? getAll().size() : this - getAll().data());
}

bool COLLISMATERIAL::RollChance() const
{
    return chance >= 100 || (chance > 0 && static_cast<int32_t>(RAND_getInt() % 100) < chance);
}

const AUDIO_PARAMS& COLLISMATERIAL::PickEntry(int32_t index) const
{
    if (index == -1)
        index = hitSoundCount ? static_cast<int32_t>(RAND_getInt() % static_cast<uint32_t>(hitSoundCount)) : 0;
    return hitSounds[index];
}

bool COLLISMATERIAL::IsSeenBy(uint32_t seenBy, uint32_t ignoredFlags) const
{
    constexpr struct {
        uint32_t asked, only, never;
    } PAIRS[] = {
        {SEEN_BY_CAMERAS, MATERIAL_ONLY_CAMERAS, MATERIAL_NO_CAMERAS},
        {SEEN_BY_COVER, MATERIAL_ONLY_COVER, MATERIAL_NO_COVER},
        {SEEN_BY_BULLETS, MATERIAL_ONLY_BULLETS, MATERIAL_NO_BULLETS},
    };
    const uint32_t own = flags & ~ignoredFlags;
    bool isSeen = seenBy & SEEN_BY_ALL || (!(seenBy & SEEN_BY_NONE) && (!(seenBy & SEEN_BY_CHANCE) || RollChance()));
    for (const auto& [asked, only, never] : PAIRS) {
        if (own & only)
            isSeen = seenBy & asked;
        else if (own & never && seenBy & asked)
            isSeen = false;
    }
    return isSeen && !(own & MATERIAL_NO_SIGHT && seenBy & SEEN_BY_EYES);
}
