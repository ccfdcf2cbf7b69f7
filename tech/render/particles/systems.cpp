// Groups and their systems.
#include <algorithm>
#include <string_view>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/maths/bits.h"
#include "render/contexts/contexts.h"
#include "render/particles/operators.h"

namespace {

/// Floats for each particle.
constexpr uint32_t COMPONENTS[VQPE_STREAMS] = {1, 1, 3, 3, 4, 1, 2};
/// A file could ask for any number.
constexpr float MAX_WARMUP = 10000;

template<class RECORD>
void append(RECORD*& list, RECORD* record)
{
    // Walks the links and not the records, so an empty list needs no case of its own. The record's
    // own next is not touched and must be null already.
    RECORD** end = &list;
    while (*end)
        end = &(*end)->next;
    *end = record;
}

/// False when it is not in the list.
template<class RECORD>
bool unlink(RECORD*& list, const RECORD* record)
{
    RECORD** search = &list;
    while (*search && *search != record)
        search = &(*search)->next;
    // The record is compared by address and not read until it is found. Its next stays as it was,
    // so whoever puts it in another list has to clear it.
    if (!DEBUG_require(*search, "search"))
        return false;
    *search = record->next;
    return true;
}

}  // namespace

// ---- Groups ---------------------------------------------------------------------------------------------------------

VQPE_GROUP* VQPE_groupNew(uint32_t fileHash, uint32_t nameHash)
{
    auto* group = VQPE_new<VQPE_GROUP>();
    if (!group)
        return nullptr;
    *group = {.fileHash = fileHash, .nameHash = nameHash, .next = peEngine->groups};
    // New groups go to the front of the list, while systems are appended to theirs.
    peEngine->groups = group;
    return group;
}

VQPE_GROUP* VQPE_groupCreate(const VQPE_GROUP* source)
{
    VQPE_GROUP* group = VQPE_groupNew(source->fileHash, source->nameHash);
    if (!group)
        return nullptr;
    group->isInstance = true;
    group->isActive = source->isActive;
    // Each copy starts at the end of the source's own list. It has to move out before the loop
    // steps on, or the loop would reach the copies and copy them again. A system that cannot be
    // duplicated is left out of the new group.
    for (const VQPE_SYSTEM* system = source->systems; system; system = system->next)
        if (VQPE_SYSTEM* copy = VQPE_systemDuplicate(system))
            VQPE_systemMoveToGroup(copy, group);
    return group;
}

void VQPE_groupActivate(VQPE_GROUP* group)
{
    group->isActive = true;
}

void VQPE_groupDeactivate(VQPE_GROUP* group)
{
    group->isActive = false;
}

void VQPE_groupDelete(VQPE_GROUP* group)
{
    // A group that is not in the engine's list is neither read nor freed.
    if (!unlink(peEngine->groups, group))
        return;
    // VQPE_systemDelete unlinks through system->group, so the head moves on only while each system
    // in the list names this group as its own.
    while (group->systems)
        VQPE_systemDelete(group->systems);
    MEM_free(group);
}

// ---- Systems --------------------------------------------------------------------------------------------------------

VQPE_SYSTEM* VQPE_systemCreate(VQPE_GROUP* group, uint32_t particleCount)
{
    auto* system = VQPE_new<VQPE_SYSTEM>();
    if (!system)
        return nullptr;
    system->group = group;
    system->nameHash = "NoName"_name;
    // The streams are not allocated here but in VQPE_systemProcess, once the operators have said
    // which ones they need.
    system->flags = VQPE_WARMUP_PENDING | VQPE_MATRIX_MISSING;
    system->particleCount = particleCount;
    VQ_MTXLINK_init(&system->link);
    append(group->systems, system);
    return system;
}

VQPE_SYSTEM* VQPE_systemDuplicate(const VQPE_SYSTEM* source)
{
    // The alignment bits have to be copied because the name they came from is kept only as a hash.
    // Running state such as a requested stop or culling stays behind.
    constexpr uint32_t COPIED =
        VQPE_RUNNING | VQPE_SELF_DESTRUCT | VQPE_SINGLE_SHOT | VQPE_ALIGN_X | VQPE_ALIGN_Y | VQPE_ALIGN_Z;
    VQPE_SYSTEM* copy = VQPE_systemCreate(source->group, source->particleCount);
    if (!copy)
        return nullptr;
    copy->nameHash = source->nameHash;
    copy->flags |= VQPE_DUPLICATE | (source->flags & COPIED);
    copy->warmUp = source->warmUp;
    // The copy gets the full time, not what the source has left: with a startTime of 5 it begins
    // at 5 even when the source is down to 1.
    copy->startTime = copy->timeLeft = source->startTime;
    copy->isVisible = source->isVisible;
    // Adding in list order gives the copy the same order and collects requiredStreams anew.
    // Particles are not copied.
    for (const VQPE_OPERATOR* node = source->operators; node; node = node->next) {
        VQPE_OPERATOR* copiedNode = VQPE_operatorAdd(copy, *node->type, node);
        if (!copiedNode) {
            // Also deletes the operators that were already added.
            VQPE_systemDelete(copy);
            return nullptr;
        }
        copiedNode->Attach(*copy);
    }
    return copy;
}

void VQPE_systemMoveToGroup(VQPE_SYSTEM* system, VQPE_GROUP* group)
{
    // Has to run while system->group still names the old group.
    if (!unlink(system->group->systems, system))
        return;
    system->group = group;
    // A stale next would pull the rest of the old group's list into the new one.
    system->next = nullptr;
    append(group->systems, system);
}

void VQPE_systemSetName(VQPE_SYSTEM* system, const char* name)
{
    constexpr struct {
        const char* prefix;
        uint32_t flag;
    } AXES[] = {{"_DX", VQPE_ALIGN_X}, {"_DY", VQPE_ALIGN_Y}, {"_DZ", VQPE_ALIGN_Z}, {"_D_", VQPE_ALIGN_Z}};
    // Cleared first, so a new name does not keep the alignment of the old one. The prefixes
    // exclude each other: "_DY_smoke" sets VQPE_ALIGN_Y alone.
    system->flags &= ~(VQPE_ALIGN_X | VQPE_ALIGN_Y | VQPE_ALIGN_Z);
    for (const auto& [prefix, flag] : AXES) {
        if (std::string_view(name).starts_with(prefix))
            system->flags |= flag;
    }
    system->nameHash = HASHNAME(name);
}

void VQPE_systemDelete(VQPE_SYSTEM* system)
{
    if (!unlink(system->group->systems, system))
        return;
    // Comes before the operators are deleted, since it calls Purge on each of them.
    VQPE_systemPurgeStreams(system);
    while (VQPE_OPERATOR* node = system->operators) {
        system->operators = node->next;
        delete node;
    }
    VQ_MTXLINK_cleanup(&system->link);
    MEM_free(system);
}

void VQPE_systemStart(VQPE_SYSTEM* system)
{
    system->timeLeft = system->startTime;
    // Starting again cancels a stop that was requested but not yet carried out. Live particles are
    // left alone.
    system->flags |= VQPE_RUNNING | VQPE_WARMUP_PENDING;
    system->flags &= ~VQPE_STOP_REQUESTED;
}

void VQPE_systemStop(VQPE_SYSTEM* system)
{
    // Only a request: stopWhenDue ends the system once its last particle is gone.
    if (system->flags & VQPE_RUNNING)
        system->flags |= VQPE_STOP_REQUESTED;
}

namespace {

void endSystem(VQPE_SYSTEM* system)
{
    system->flags &= ~(VQPE_RUNNING | VQPE_STOP_REQUESTED);
    // The next VQPE_systemProcess then warms the system up again.
    system->flags |= VQPE_WARMUP_PENDING;
}

}  // namespace

void VQPE_systemPurgeStreams(VQPE_SYSTEM* system)
{
    if (!DEBUG_require(system, "system", "VQPE_systemPurgeStreams(): NULL system passed"))
        return;
    for (float*& stream : system->streams) {
        if (stream)
            MEM_free(stream);
        stream = nullptr;
    }
    // Both refer to the freed streams. requiredStreams stays, so the next VQPE_systemProcess
    // allocates them afresh.
    system->liveCount = system->youngestParticle = 0;
    endSystem(system);
    for (VQPE_OPERATOR* node = system->operators; node; node = node->next)
        node->Purge();
}

void VQPE_systemSetMatrix(VQPE_SYSTEM* system, const MTX* matrix)
{
    if (!DEBUG_require(system, "system", "VQPE_systemSetMatrix(): system is NULL"))
        return;
    // Reads the old matrix, so it has to come before the new one is stored.
    system->previousPosition = MTX_getRow(system->link.local, 3);
    system->movement = {};
    system->link.local = *matrix;
    system->flags |= VQPE_MATRIX_GIVEN;
    system->flags &= ~VQPE_MATRIX_MISSING;
}

void VQPE_systemSetParentLink(VQPE_SYSTEM* system, VQ_MTXLINK* parent)
{
    system->flags |= VQPE_MATRIX_GIVEN;
    system->flags &= ~VQPE_MATRIX_MISSING;
    VQ_MTXLINK_setParent(&system->link, parent);
}

// ---- Operators ------------------------------------------------------------------------------------------------------

VQPE_OPERATOR* VQPE_operatorCreate(VQPE_SYSTEM* system, const VQPE_OPTYPE& type, const VQPE_OPERATOR* source)
{
    VQPE_OPERATOR* node = type.make(source);
    if (!node)
        return nullptr;
    // The address is kept, so the type table must outlive the operator.
    node->type = &type;
    node->next = nullptr;
    // Streams asked for later are added at the next VQPE_systemProcess, which leaves those already
    // there as they are.
    system->requiredStreams |= type.streams;
    return node;
}

VQPE_OPERATOR* VQPE_operatorAdd(VQPE_SYSTEM* system, const VQPE_OPTYPE& type, const VQPE_OPERATOR* source)
{
    VQPE_OPERATOR* node = VQPE_operatorCreate(system, type, source);
    if (!node)
        return nullptr;
    // An output operator goes to the end, any other in front of the first output operator. With
    // SETRENDERSTATES and RENDERSTRIP in the list, UVPLANEPROJECT lands before both. Particles are
    // thus updated before they are drawn, and states reach the drawing operators added after them.
    VQPE_OPERATOR** place = &system->operators;
    while (*place && (type.isOutput || !(*place)->type->isOutput))
        place = &(*place)->next;
    node->next = *place;
    *place = node;
    return node;
}

// ---- Each frame -----------------------------------------------------------------------------------------------------

namespace {

/// False when the pool has no room for what the operators need.
bool VQPE_systemAllocStreams(VQPE_SYSTEM* system)
{
    for (uint32_t stream = 0; stream < VQPE_STREAMS; ++stream) {
        if (system->streams[stream] || !(system->requiredStreams & 1 << stream))
            continue;
        // Widened before multiplying. 1000 particles with 3 floats each take 3000 floats, or 12000
        // bytes.
        const size_t count = size_t{system->particleCount} * COMPONENTS[stream];
        auto* values = static_cast<float*>(VQPE_poolAlloc(count * sizeof(float), MEM_ZEROFILL));
        // Streams allocated before the failure stay in the system; VQPE_systemProcess purges them.
        if (!values)
            return false;
        // Channels run to 255, so particles start white and opaque instead of black and
        // transparent.
        if (stream == VQPE_STREAM_COLOUR)
            std::fill_n(values, count, 255.0f);
        system->streams[stream] = values;
    }
    return true;
}

void VQPE_systemRunOperators(VQPE_SYSTEM* system)
{
    // Operators that are not output rest while time stands still, but output ones go on, so a
    // paused system is still drawn.
    const bool timeRuns = peEngine->timeStep > 0;
    const bool isShown = !(system->flags & (VQPE_CULLED | VQPE_WARMUP_PENDING)) && peEngine->camera;
    for (VQPE_OPERATOR* node = system->operators; node; node = node->next) {
        // liveCount is read again for each operator, so particles born earlier in this pass are
        // already drawn.
        if (node->isEnabled && (node->type->isOutput ? isShown && system->liveCount : timeRuns))
            node->Process(*system);
    }
}

void warmUp(VQPE_SYSTEM* system)
{
    // The count may be a fraction: 2.5 gives 3 passes. The limit also keeps it in the range where
    // a float still counts in ones.
    const float passes = std::min(system->warmUp, MAX_WARMUP);
    for (float pass = 0; pass < passes; ++pass)
        VQPE_systemRunOperators(system);
    // Cleared after the passes, because the pending flag is what keeps them from drawing.
    system->flags &= ~VQPE_WARMUP_PENDING;
}

void stopWhenDue(VQPE_SYSTEM* system)
{
    if (system->flags & VQPE_SELF_DESTRUCT) {
        // With a startTime of 1 and steps of 0.25 the fourth call requests the stop. Nothing is
        // deleted here.
        system->timeLeft -= peEngine->timeStep;
        if (system->timeLeft <= 0)
            VQPE_systemStop(system);
    }
    // A single shot stops as soon as there are particles after a frame.
    if (system->flags & VQPE_SINGLE_SHOT && system->liveCount)
        VQPE_systemStop(system);
    // Tested last, so a stop requested just above takes effect in the same call if no particle is
    // alive.
    if (system->flags & VQPE_STOP_REQUESTED && !system->liveCount)
        endSystem(system);
}

}  // namespace

void VQPE_systemProcess(VQPE_SYSTEM* system)
{
    if (!VQPE_systemAllocStreams(system)) {
        // Ends the system as well, and the next call tries the allocation again.
        VQPE_systemPurgeStreams(system);
        return;
    }
    // A link with a parent is not updated from here.
    if (!system->link.parent)
        VQ_MTXLINK_updateHierarchy(&system->link);
    const uint32_t contextId = VQ_CONTEXT_getCurrentId();  // Operators select the one that they draw in.
    if (system->flags & VQPE_WARMUP_PENDING)
        warmUp(system);
    // Asked after the warm-up, so the callback sees the particles it left. Without a callback the
    // system counts as visible. Culling holds back the output operators alone; the particles keep
    // moving.
    const bool isVisible = !system->isVisible || system->isVisible(system);
    setBits(system->flags, VQPE_CULLED, !isVisible);
    VQPE_systemRunOperators(system);
    // Has to follow the operators, since it judges by the liveCount they leave.
    stopWhenDue(system);
    VQ_CONTEXT_select(contextId);
}
