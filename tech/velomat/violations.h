/// How badly the constraints of a step are violated, as lengths, and the search for the worst, which every iteration
/// needs. Of each element the first half is about speeds and the second about places, as everywhere in the solver.
#pragma once
#include "velomat/handler.h"
#include "velomat/wide.h"

class VIOLATIONS
{
public:
    static constexpr float SMALL = 1e-5f;  ///< In metres. Nobody sees less, and rounding keeps some constraint above 0.

    int Add(FLOAT4 value);  ///< Returns the element.
    void Set(int element, FLOAT4 value)
    {
        m_elements[element] = value;
        m_hasChanged[unsigned(element) / GROUP] = true;
    }
    const FLOAT4& operator[](int element) const { return m_elements[element]; }
    void Forget(int place)  ///< Until it is set again.
    {
        reinterpret_cast<float*>(m_elements)[place] = 0;
        m_hasChanged[unsigned(place) / 4 / GROUP] = true;
    }
    float At(int place) const { return reinterpret_cast<const float*>(m_elements)[place]; }

    /// The place of the first of the largest, 4 to an element. -1 when all are small.
    int FindWorst();

private:
    static constexpr int MOST = ConstraintHandler::MAX_CONTACTS + ConstraintHandler::MAX_JOINTS;
    static constexpr unsigned GROUP = 8;

    int m_count = 0;
    bool m_hasChanged[MOST / GROUP];  ///< Since the group's largest values were found.
    FLOAT4 m_largest[MOST / GROUP];   ///< For each place.
    FLOAT4 m_elements[MOST];
};
