#include "animation/morphs.h"

#include <algorithm>
#include <vector>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/ini/ini.h"

namespace {

constinit std::vector<MORPH_MAP>* s_maps = nullptr;  ///< Others point into it.

/// A line for each bone, from the second on: only their order counts.
class MAP_READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        constexpr size_t MOST_MAPS = 256;
        m_bone = NO_MAP;
        const HASHNAME word = line->GetKeyword();
        if (word != "palette"_name && word != "config"_name)
            return line->ReportUnknown();
        if (word == "config"_name || !line->HasValues(1))
            return;
        if (s_maps->size() == MOST_MAPS)
            return line->Report("There are too many morph maps");
        s_maps->push_back({.name = line->GetString(0)});
        m_bone = 1;
    }
    void OnLine(INIFILE_LINE_DATA* line) override
    {
        if (m_bone == NO_MAP)
            return;
        const int32_t bone = m_bone++;
        if (bone >= ANIM_BONE_SKEL_TOTAL)
            DEBUG_printf("Bone %s not in skeleton\n", line->GetKeyword());
        else if (line->HasValues(1))
            s_maps->back().weights[bone] = line->GetFloat(0);
    }

private:
    static constexpr int32_t NO_MAP = 0;
    int32_t m_bone = NO_MAP;  ///< That the next line is about.
};

}  // namespace

void MORPH_MAP_TABLE::Load(const char* fileName)
{
    Close();
    s_maps = new std::vector<MORPH_MAP>;
    if (!FILE_exists(fileName))
        return DEBUG_printf("There is no '%s', so nobody raises a gun\n", fileName);
    MAP_READER reader;
    INIFILE(fileName).Process(reader);
}

void MORPH_MAP_TABLE::Close()
{
    delete s_maps;
    s_maps = nullptr;
}

const MORPH_MAP* MORPH_MAP_TABLE::Get(int32_t index)
{
    const bool exists = s_maps && index >= 0 && static_cast<size_t>(index) < s_maps->size();
    return exists ? &(*s_maps)[index] : nullptr;
}

const MORPH_MAP* MORPH_MAP_TABLE::Find(const char* name)
{
    for (int32_t i = 0; const MORPH_MAP* map = Get(i); ++i)
        if (map->name == HASHNAME(name))
            return map;
    return nullptr;
}

int32_t MORPH_MAP_TABLE::IndexOf(const MORPH_MAP* map)
{
    for (int32_t i = 0; const MORPH_MAP* known = Get(i); ++i)
        if (known == map)
            return i;
    return -1;
}

// ---- From one map to another ----------------------------------------------------------------------------------------

void MORPH_STATE::Start(const MORPH_MAP* map, float blendSeconds)
{
    if (!map || map == m_target)
        return;
    std::ranges::copy(m_target && blendSeconds > 0 ? m_weights : map->weights, m_start);
    m_target = map;
    m_time = 0;
    m_duration = blendSeconds;
    Update(0);
}

void MORPH_STATE::Update(float seconds)
{
    if (!m_target)
        return;
    m_time = std::min(m_time + seconds, m_duration);
    const float share = m_duration > 0 ? m_time / m_duration : 1;
    for (int32_t bone = 0; bone < ANIM_BONE_SKEL_TOTAL; ++bone)
        m_weights[bone] = m_start[bone] + (m_target->weights[bone] - m_start[bone]) * share;
}
