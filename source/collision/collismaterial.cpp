/// Stands in for the materials that things are made of: there is only DEFAULT.
#include "collision/collismaterial.h"

static constexpr COLLISMATERIAL DEFAULT;

void COLLISMATERIAL::Open() {}
void COLLISMATERIAL::Close() {}

const COLLISMATERIAL* COLLISMATERIAL::Find(HASHNAME)
{
    return nullptr;
}

const COLLISMATERIAL* COLLISMATERIAL::GetByIndex(uint32_t)
{
    // One static object serves every number, so the result is never null and callers may keep it.
    return &DEFAULT;
}

bool COLLISMATERIAL::RollChance() const
{
    return true;
}

const AUDIO_PARAMS* COLLISMATERIAL::PickEntry(int32_t) const
{
    return nullptr;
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
    // The general answer, before the material's flags have their say. A chance is rolled only if
    // neither SEEN_BY_ALL nor SEEN_BY_NONE has settled it.
    bool isSeen = seenBy & SEEN_BY_ALL || (!(seenBy & SEEN_BY_NONE) && (!(seenBy & SEEN_BY_CHANCE) || RollChance()));
    for (const auto& [asked, only, never] : PAIRS) {
        // Outranks the general answer both ways: a material only for cameras is noticed with
        // SEEN_BY_NONE and SEEN_BY_CAMERAS, but not with SEEN_BY_ALL alone.
        if (own & only)
            isSeen = seenBy & asked;
        else if (own & never && seenBy & asked)
            isSeen = false;
    }
    // Applied last, so eyes miss such a material whatever came out above.
    return isSeen && !(own & MATERIAL_NO_SIGHT && seenBy & SEEN_BY_EYES);
}
