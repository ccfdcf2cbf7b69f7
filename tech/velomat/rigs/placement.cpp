/*
 * Finds where each part and constraint of a rig lies, working outwards from those that hang from
 * the world, and then switches off what cannot be built. PlaceAll has to run before
 * LeaveOutFaulty, because a position that was not found or is not finite counts as a fault.
 * LeaveOutFaulty also turns the names at the ends of active constraints into part indices, which
 * CRig needs later to find their bodies.
 */
#include "velomat/rigs/rig.h"

#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"

namespace {
class PLACEMENT
{
public:
    explicit PLACEMENT(CRig& rig) : m_parts(rig.parts)
    {
        AddConstraints(rig.jointDescs);
        AddConstraints(rig.hingeDescs);
        AddConstraints(rig.universalDescs);
    }
    void PlaceAll();
    void LeaveOutFaulty(const char* fileName);

private:
    template<class DESC>
    void AddConstraints(std::vector<DESC>& descs)
    {
        for (DESC& desc : descs)
            m_constraints.push_back(&desc);
    }
    const CRigPartDesc* FindPart(HASHNAME name) const;
    bool FindAttachment(const CRigElementDesc& element, bool isPart, CVector3* point) const;
    bool Place(CRigElementDesc& element, const CRigPartDesc* part) const;
    const char* FindFault(const CRigPartDesc& part) const;
    const char* FindFault(CRigJointDesc& constraint) const;

    std::vector<CRigPartDesc>& m_parts;
    // These point into the rig's own vectors, which must not grow while this object lives.
    std::vector<CRigJointDesc*> m_constraints;
};

const CRigPartDesc* PLACEMENT::FindPart(HASHNAME name) const
{
    const auto part = std::ranges::find(m_parts, name, &CRigPartDesc::name);
    return part == m_parts.end() ? nullptr : &*part;
}

/// Where an element hangs; false as long as its parent has no place.
bool PLACEMENT::FindAttachment(const CRigElementDesc& element, bool isPart, CVector3* point) const
{
    *point = {};
    if (element.isParentWorld)
        return true;
    if (const CRigPartDesc* parent = FindPart(element.parent)) {
        CVector3 fromCentre;
        VEC3_mulElements(&parent->size, &element.parentAttachment, &fromCentre);
        *point = parent->position + fromCentre * 0.5f;
        return parent->isPlaced;
    }
    // Only a part may hang from a constraint.
    const auto parent = std::ranges::find(m_constraints, element.parent, &CRigJointDesc::name);
    if (!isPart || parent == m_constraints.end())
        return false;
    *point = (*parent)->position;
    return (*parent)->isPlaced;
}

// True only when the element gets its place now. One that already has a place counts as nothing
// new, which lets PlaceAll come to an end.
bool PLACEMENT::Place(CRigElementDesc& element, const CRigPartDesc* part) const
{
    CVector3 attachment, toCentre = {};
    if (element.isPlaced || !FindAttachment(element, part, &attachment))
        return false;
    if (part)
        VEC3_mulElements(&part->size, &part->ownAttachment, &toCentre);
    // On one axis: a parent at 0 with size 2 and attachment 1 gives the point 1. A part of size 4
    // with an own attachment of -1 then has its centre at 1 + 2 = 3, so that its lower face
    // touches that point.
    element.position = attachment + element.offset - toCentre * 0.5f;
    return element.isPlaced = true;
}

/// Each pass places what hangs from the elements of the passes before.
void PLACEMENT::PlaceAll()
{
    // Elements may be listed in any order. Those that hang from each other in a ring never get a
    // place, and the loop ends with the first pass that adds nothing. Inactive elements are placed
    // too, so that what hangs from them still finds its point.
    for (bool isAnyNew = true; isAnyNew;) {
        isAnyNew = false;
        for (CRigPartDesc& part : m_parts)
            isAnyNew |= Place(part, &part);
        for (CRigJointDesc* constraint : m_constraints)
            isAnyNew |= Place(*constraint, nullptr);
    }
}

const char* FindPlaceFault(const CRigElementDesc& element)
{
    if (!element.isPlaced)
        return "it hangs from nothing that has a place";
    const CVector3& position = element.position;
    // An infinite or NaN coordinate leaves the sum not finite either, so one test covers all
    // three.
    return std::isfinite(position.x + position.y + position.z) ? nullptr : "it is endlessly far away";
}

/// Why an element cannot be built; null when it can.
const char* PLACEMENT::FindFault(const CRigPartDesc& part) const
{
    const auto isBone = [](int32_t index) { return index >= 0 && index < RIG_BONES; };
    const auto isBound = [&](const CRigPartDesc::BONE& bone) { return isBone(bone.index); };
    if (part.shape == PrimitiveKind::Segment)
        return "its shape is unknown";
    // Written as a negated test so that NaN fails as well.
    if (!(part.size.x > 0 && part.size.y > 0 && part.size.z > 0 && part.density > 0))
        return "its sizes and density must be above 0";
    if (part.boneCount == 0 || !std::all_of(part.bones, part.bones + part.boneCount, isBound))
        return "it needs bones from 0 to 19";
    if (part.IsOrientedByThree() && !std::ranges::all_of(part.orientationBones, isBone))
        return "its orientation needs bones from 0 to 19";
    return FindPlaceFault(part);
}

/// Also finds the parts of its ends.
const char* PLACEMENT::FindFault(CRigJointDesc& constraint) const
{
    for (CRigJointDesc::END* end : {&constraint.a, &constraint.b}) {
        if (end->part == CRigJointDesc::WORLD)
            continue;
        const CRigPartDesc* part = FindPart(end->name);
        if (!part || !part->isActive)
            return part ? "one of its bodies is not in use" : "one of its bodies is missing";
        // An index, unlike a pointer, stays right when the descriptions are copied to another rig.
        end->part = static_cast<int32_t>(part - m_parts.data());
    }
    return FindPlaceFault(constraint);
}

void PLACEMENT::LeaveOutFaulty(const char* fileName)
{
    const auto check = [&](auto& element) {
        const char* fault = element.isActive ? FindFault(element) : nullptr;
        if (!fault)
            return;
        element.isActive = false;
        DEBUG_printf("%s: \"%s\" is left out: %s\n", fileName, element.label, fault);
    };
    // Parts go first, because a constraint is left out when one of its parts is no longer active.
    std::ranges::for_each(m_parts, check);
    for (CRigJointDesc* constraint : m_constraints)
        check(*constraint);
}
}  // namespace

void CRig::PlaceElements(const char* fileName)
{
    PLACEMENT placement(*this);
    placement.PlaceAll();
    placement.LeaveOutFaulty(fileName);
}
