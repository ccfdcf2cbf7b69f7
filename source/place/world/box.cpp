#include "world/box.h"

#include <algorithm>
#include <utility>

void CELL_BOX::SetupBox()
{
    const float angles[] = {rotation.x, rotation.y, rotation.z};
    const auto isRight = [](float angle) { return angle == 0 || angle == 90 || angle == 180 || angle == 270; };
    if (std::ranges::all_of(angles, isRight)) {
        const auto isQuarter = [](float angle) { return angle == 90 || angle == 270; };
        if (isQuarter(rotation.x))
            std::swap(extents.y, extents.z);
        if (isQuarter(rotation.y))
            std::swap(extents.x, extents.z);
        if (isQuarter(rotation.z))
            std::swap(extents.x, extents.y);
        rotation = {};
    }
    squaredRadius = dot(extents, extents);
    radius = std::sqrt(squaredRadius);
    minimum = centre - extents;
    maximum = centre + extents;
}

void CELL_BOX::SetBoxFromCorners()
{
    centre = (minimum + maximum) * 0.5f;
    extents = (maximum - minimum) * 0.5f;
    rotation = {};
    SetupBox();
}
