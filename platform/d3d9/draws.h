/// Kinds of draws: what a draw consists of, without its pictures, vertices and values. See D3DDRAWS_setList in d3d9.h.
#pragma once
#include "programs.h"
#include "vertices.h"
#include <cstring>
#include <optional>
#include <string_view>
#include <unordered_set>

namespace direct3d {

struct DRAW_KIND {
    PROGRAM_KEY program;
    uint32_t primitive;                             ///< Of OpenGL.
    uint32_t depth, blending, surfaces, writeMask;  ///< As in CARD_STATE.
    uint32_t target, depthTarget;                   ///< Traits of pictures; 0: none.
    std::array<uint32_t, STAGE_COUNT> textures, samplers;
    VERTEX_LAYOUT::ELEMENTS elements;
    VERTEX_LAYOUT::STRIDES strides;

    bool operator==(const DRAW_KIND& other) const { return !std::memcmp(this, &other, sizeof other); }
};

/// Those that the driver has met, and those that it will meet.
class DRAWS
{
public:
    DRAWS(PROGRAMS& programs, std::string_view list);

    void Note(const DRAW_KIND& kind);  ///< It is drawn now.
    /// The next one that was not drawn yet, and whose programs are there; none: they are all done.
    std::optional<DRAW_KIND> Take();
    size_t GetUnlistedCount() const { return m_unlistedCount; }

private:
    PROGRAMS& m_programs;
    std::unordered_set<DRAW_KIND, HASH_OF_BYTES<DRAW_KIND>> m_known;
    std::vector<DRAW_KIND> m_listed;  ///< What is left. In place of its programs' numbers it has their names.
    size_t m_unlistedCount = 0;
};

}  // namespace direct3d
