/// Morph maps, from "chars/morph_maps.ini", say how much of each bone comes from an overlay (anim.h): the arms from
/// the weapon's animation, the legs from the walk.
#pragma once
#include <cstdint>

#include "animation/bones.h"
#include "base/containers/hashname.h"

struct MORPH_MAP {
    HASHNAME name;
    float weights[ANIM_BONE_SKEL_TOTAL];
};

namespace MORPH_MAP_TABLE {
void Load(const char* fileName);  ///< Without the file there are none.
void Close();
const MORPH_MAP* Get(int32_t index);
const MORPH_MAP* Find(const char* name);
int32_t IndexOf(const MORPH_MAP* map);  ///< -1: not one of the table's.
}  // namespace MORPH_MAP_TABLE

/// Goes over from one map to another by and by.
class MORPH_STATE
{
public:
    void Start(const MORPH_MAP* map, float blendSeconds);  ///< Null does nothing. The first one is there at once.
    void Update(float seconds);

    const MORPH_MAP* GetTarget() const { return m_target; }  ///< Null until the first start.
    const float* GetWeights() const { return m_weights; }    ///< Those of now, a bone each.

private:
    const MORPH_MAP* m_target = nullptr;
    float m_time = 0, m_duration = 0;
    float m_start[ANIM_BONE_SKEL_TOTAL] = {}, m_weights[ANIM_BONE_SKEL_TOTAL] = {};
};
