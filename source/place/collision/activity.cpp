// Which loose objects move. Those that touch form a group, which falls asleep and wakes as a whole.
#include <algorithm>

#include "base/debug/debug.h"
#include "collision/constraints.h"
#include "developer/dbg.h"
#include "world/cell.h"

namespace {

/// Calls for all objects of a cell that may fall asleep.
template<class VISIT>
void visitObjects(const CELL& cell, VISIT visit)
{
    for (ENTITY* entity = cell.contents.GetFirstBody(); entity; entity = entity->GetNextBody()) {
        const CELLENTITY_TYPE type = static_cast<CELLENTITY*>(entity)->type;
        if (type == CELLENTITY_FURNITURE || type == CELLENTITY_CAR || type == CELLENTITY_WEAPON)
            visit(*static_cast<LOOSE_OBJECT*>(entity));
    }
}

}  // namespace

// ---- Groups ---------------------------------------------------------------------------------------------------------

void CONSTRAINTS::ResetContactGroups()
{
    m_groupCount = 0;
    for (const CELL& cell : CELL::GetAll())
        if (IsStepped(cell))
            visitObjects(cell, [](LOOSE_OBJECT& object) { object.m_group = LOOSE_OBJECT::NO_GROUP; });
}

void CONSTRAINTS::AddContactGroup(LOOSE_OBJECT& object)
{
    if (object.m_group != LOOSE_OBJECT::NO_GROUP ||
        !DEBUG_require(m_groupCount < MAX_CONTACT_GROUPS, "numContactGroups_<MAX_CONTACT_GROUPS"))
        return;
    m_groups[m_groupCount] = &object;
    object.m_group = m_groupCount++;
    object.m_nextInGroup = &object;
}

void CONSTRAINTS::RemoveContactGroup(int32_t id)
{
    if (DEBUG_require(id >= 0 && id < MAX_CONTACT_GROUPS && m_groups[id],
                      "id>=0 && id<MAX_CONTACT_GROUPS && contactGroup_[id]!=NULL"))
        m_groups[id] = nullptr;
}

void CONSTRAINTS::MergeContactGroups(LOOSE_OBJECT& object, LOOSE_OBJECT& other)
{
    AddContactGroup(object);
    if (object.m_group == LOOSE_OBJECT::NO_GROUP || object.m_group == other.m_group)
        return;
    if (other.m_group == LOOSE_OBJECT::NO_GROUP)
        other.m_nextInGroup = &other;
    else
        RemoveContactGroup(other.m_group);
    for (LOOSE_OBJECT* member = &other; member->m_group != object.m_group; member = member->m_nextInGroup)
        member->m_group = object.m_group;
    std::swap(object.m_nextInGroup, other.m_nextInGroup);  // makes one ring of two
}

// ---- Sleep ----------------------------------------------------------------------------------------------------------

void CONSTRAINTS::UpdateActivity(float seconds)
{
    for (const CELL& cell : CELL::GetAll())
        if (cell.IsUpdated())
            visitObjects(cell, [](LOOSE_OBJECT& object) {
                if (!object.IsDying() && !object.IsAwake() && object.contacts & CONTACT_WAKES &&
                    object.type != CELLENTITY_CAR)
                    object.Activate();
            });
    for (LOOSE_OBJECT* first : std::span(m_groups, static_cast<size_t>(m_groupCount)))
        if (first)
            UpdateContactGroup(*first, seconds);
}

void CONSTRAINTS::UpdateContactGroup(LOOSE_OBJECT& first, float seconds)
{
    const auto visitMembers = [&](auto visit) {
        LOOSE_OBJECT* member = &first;
        do {
            if (member->body)
                visit(*member);
            member = member->m_nextInGroup;
        } while (member != &first);
    };
    bool isAtRest = true, isSomeoneAsleep = false;
    visitMembers([&](LOOSE_OBJECT& member) {
        // Each one is asked, because the question counts the time. Nobody wakes what is fastened.
        const bool isWoken = member.contacts & CONTACT_WAKES && !member.IsFastened();
        const bool rests = !isWoken && member.IsAtRest(seconds);
        isAtRest &= rests;
        isSomeoneAsleep |= !member.IsAwake();
        member.contacts &= ~CONTACT_WAKES;
    });
    if (isAtRest)
        visitMembers([](LOOSE_OBJECT& member) { member.Deactivate(); });
    else if (isSomeoneAsleep)
        visitMembers([](LOOSE_OBJECT& member) { member.Activate(); });
}

void CONSTRAINTS::PrintAwake() const
{
    int32_t awake = 0;
    for (const CELL& cell : CELL::GetAll())
        visitObjects(cell, [&](const LOOSE_OBJECT& object) {
            awake += object.type == CELLENTITY_FURNITURE && object.IsAwake();
        });
    const auto groups = m_groupCount - std::count(m_groups, m_groups + m_groupCount, nullptr);
    DBG_printAt(48, 48, "Objects awake %d : %d", LOOSE_OBJECT::GetActiveCount(), awake);
    DBG_printAt(48, 64, "Num contact groups=%d", static_cast<int>(groups));
}
