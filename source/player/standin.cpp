/// Stands in for what of the player is still to come.
#include "player/player.h"

#include "world/cell_section.h"

/// Until levels have triggers for it, a section begins at its main cell.
void PLAYER::EnterCell()
{
    if (!cell || cell == m_lastCell)
        return;
    m_lastCell = cell;
    for (int32_t number = 1; const CELL_SECTION* section = CELL_SECTION::FindSection(number); ++number)
        if (HASHNAME(section->GetMainCell()) == cell->nameHash)
            CELL_SECTION::ChangeSection(number, true, true);
}
