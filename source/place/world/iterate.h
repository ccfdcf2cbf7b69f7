/// Walks over the bodies in a cell, and perhaps in those behind its portals, each of these once. What it returned may
/// leave or be deleted before the next one is asked for.
///
///     CELLENTITY_ITERATE furniture(cell, ITERATE_TYPE, CELLENTITY_FURNITURE);
///     while (CELLENTITY* piece = furniture.Next())
#pragma once
#include <optional>

#include "world/entity.h"

enum ITERATE_OPTION : uint32_t {
    ITERATE_SKIP_OWN = 1,    ///< Not the cell itself.
    ITERATE_NEIGHBOURS = 2,  ///< Also the cells behind its portals.
    ITERATE_TYPE = 4,        ///< Only entities whose type is one of both values,
    ITERATE_SECOND_TYPE = 8  ///< or whose second type is.
};

class CELLENTITY_ITERATE
{
public:
    CELLENTITY_ITERATE(CELL* cell, uint32_t options, int32_t value, int32_t value2);
    CELLENTITY_ITERATE(CELL* cell, uint32_t options, int32_t value = 0)
        : CELLENTITY_ITERATE(cell, options, value, value)
    {
    }
    CELLENTITY* Next();  ///< Null at the end.

private:
    bool NextCell();
    void SetList(CELL& cell);
    bool IsWanted(const CELLENTITY& entity) const;

    CELL* m_cell;
    uint32_t m_options;
    int32_t m_values[2];
    size_t m_neighbour = 0;  ///< Portals that were looked through.
    std::optional<LINKEDLIST<ENTITY>::PASS> m_pass;
};
