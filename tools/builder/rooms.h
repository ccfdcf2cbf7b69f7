/// Boxes seen from inside or outside, as mesh.h describes them.
#pragma once
#include <map>
#include <span>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "tools/builder/model.h"

struct BOX_SIDE {
    std::string_view name;
    bool isWall;
    VEC3 outward;
    VEC3 right, up;  ///< On the side, seen from outside.

    bool IsMeant(std::string_view keyword) const { return name == keyword || (isWall && keyword == "walls"); }
};
extern const std::span<const BOX_SIDE> BOX_SIDES;

struct BOX_MATERIAL {
    std::string name;
    float size = 1;  ///< How many metres the texture is long.
};
bool BUILD_readMaterial(std::istringstream& values, BOX_MATERIAL& material);

/// Adds one side of a box to its object. A room is seen from inside.
void BUILD_addSide(MODEL_OBJECT& object, const MODEL_BOX& box, bool isRoom, const BOX_SIDE& side,
                   const BOX_MATERIAL& material);

/// Those that have no place yet are described by that line.
void BUILD_setPlace(std::vector<MODEL_OBJECT>& objects, const std::string& place);

/// The lines that describe rooms and blocks, each an object of its own.
class ROOM_LINES
{
public:
    /// False for a line that is none of them, or lacks a value.
    bool Read(const std::string& keyword, std::istringstream& values, std::vector<MODEL_OBJECT>& objects);

private:
    bool Repeat(std::istringstream& values, std::vector<MODEL_OBJECT>& objects);

    MODEL_BOX m_box = {};
    bool m_isRoom = false;
    size_t m_object = 0;  ///< Its number + 1, or 0 before the first.
    std::map<const BOX_SIDE*, BOX_MATERIAL> m_sides;  ///< That it has by now.
};
