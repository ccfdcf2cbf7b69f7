/// Stands in until the real thing is there.
#include "program/tour.h"

#include <algorithm>
#include <cmath>

#include "cameras/camera.h"
#include "world/cell.h"
#include "world/cell_section.h"
#include "world/portal.h"

namespace {

constinit int32_t s_step = 0;  ///< What it flies to: even ones are a section's start, odd ones the door to the next.

const PORTAL* findDoor(const CELL_SECTION& from, const CELL_SECTION& to)
{
    const CELL *a = CELL::FindByNameHash(from.GetMainCell()), *b = CELL::FindByNameHash(to.GetMainCell());
    for (const PORTAL& portal : PORTAL::GetAll())
        if ((portal.cells[0] == a && portal.cells[1] == b) || (portal.cells[0] == b && portal.cells[1] == a))
            return &portal;
    return nullptr;
}

/// At the height of the eyes.
VEC3 getPoint(int32_t step)
{
    const CELL_SECTION *section = CELL_SECTION::FindSection(step / 2 + 1),
                       *next = CELL_SECTION::FindSection(step / 2 + 2);
    const PORTAL* door = step % 2 ? findDoor(*section, next ? *next : *CELL_SECTION::FindSection(1)) : nullptr;
    if (door)
        return {door->box.centre.x, door->box.centre.y, door->box.minimum.z + 1.7f};
    return section->GetStartPosition() + VEC3{0, 0, 0.7f};
}

/// Sections are numbered from 1; what follows a gap is left out.
int32_t countSections()
{
    int32_t count = 0;
    while (CELL_SECTION::FindSection(count + 1))
        ++count;
    return count;
}

void reportHoles()
{
    for (const CELL& cell : CELL::GetAll())
        if (cell.flags & CELL_DRAWN && !(cell.flags & CELL_PRESENT))
            DEBUG_printf("TOUR: '%s' is seen from section %d, but not loaded\n", cell.name, s_step / 2 + 1);
}

}  // namespace

void TOUR_update(CAMERA& camera, float seconds)
{
    constexpr float SPEED = 4, TURN = 120, TO_DEGREES = 180 / MATH_PI;
    const int32_t steps = 2 * countSections();
    if (!steps)
        return;
    if (camera.GetCell())  // else the view has not been looked for yet
        reportHoles();
    s_step %= steps;
    VEC3 way = getPoint(s_step) - camera.GetPosition();
    const float distance = VEC3_normalise(&way, &way), moved = std::min(distance, SPEED * seconds);
    const float turn = std::remainder(std::atan2(way.x, way.y) * TO_DEGREES - camera.GetHeading(), 360.0f);
    camera.Place(camera.GetPosition() + way * moved,
                 camera.GetHeading() + std::clamp(turn, -TURN * seconds, TURN * seconds));
    if (moved == distance)
        s_step = (s_step + 1) % steps;
}
