// The engine's life and its memory, and what happens each frame.
#include "base/debug/debug.h"
#include "base/maths/random.h"
#include "base/memory/pools.h"
#include "render/particles/particles_local.h"

// Null except between a VQPE_init that succeeded and the next VQPE_shutdown, and both use that to
// tell whether they may run. VQPE_setCamera and VQPE_update dereference it unchecked, so they
// belong between the two calls.
VQPE_ENGINE* peEngine = nullptr;

namespace {

constexpr char POOL_NAME[] = "PE POOL";
constinit void* s_poolMemory = nullptr;

bool VQPE_poolCreate(uint32_t poolSize, MEM_POOL_BLIST* blockLists, uint32_t blockListCount)
{
    const size_t size = MEM_roomFor(poolSize);
    // MEM_PTR owns the block until the pool stands in it, so a failure in either check below gives
    // the block back. Only then does release() hand it to s_poolMemory, from where
    // VQPE_poolDestroy frees it.
    MEM_PTR<void> memory(MEM_doAlloc(size, 0));
    if (!DEBUG_require(memory, "peMem.mem_block_addr", "Unable to allocate memory for the PE mem pool!") ||
        !DEBUG_require(MEM_poolCreate(memory.get(), size, MEM_DEFAULT_ALIGN, POOL_NAME), "peMem.mem_pool_addr",
                       "Unable to create PE memory pool!"))
        return false;
    s_poolMemory = memory.release();
    if (blockListCount)
        MEM_poolAddBlist(blockLists, POOL_NAME, blockListCount);
    return true;
}

void VQPE_poolDestroy()
{
    // The pool lies inside s_poolMemory, so it has to go before the memory does.
    MEM_poolDestroy(POOL_NAME);
    MEM_free(s_poolMemory);
    s_poolMemory = nullptr;
}

// ---- Noise: a few smooth random numbers -----------------------------------------------------------------------------

constexpr uint32_t LATTICE_PERIOD = 31;
struct LATTICE { float values[LATTICE_PERIOD + 1][LATTICE_PERIOD + 1]; };

void fillLattice(LATTICE& lattice)
{
    auto& values = lattice.values;
    for (uint32_t row = 0; row < LATTICE_PERIOD; ++row) {
        for (uint32_t column = 0; column < LATTICE_PERIOD; ++column)
            values[row][column] = static_cast<float>(RAND_getInt()) * 0x1p-31f - 1;
        // The extra column and the extra row repeat the first ones. The pattern therefore wraps
        // around, and a sample may read index + 1 without leaving the array.
        values[row][LATTICE_PERIOD] = values[row][0];
    }
    for (uint32_t column = 0; column <= LATTICE_PERIOD; ++column)
        values[LATTICE_PERIOD][column] = values[0][column];
}

/// Both from 0 to 3.
float VQPE_noiseSample(const LATTICE& lattice, float x, float y)
{
    // The whole part picks the cell and the fraction the place inside it: x = 1.5 blends columns 1
    // and 2 half and half.
    const auto column = static_cast<uint32_t>(x), row = static_cast<uint32_t>(y);
    const float across = x - static_cast<float>(column), down = y - static_cast<float>(row);
    const auto mix = [](float a, float b, float t) { return a + t * (b - a); };
    const auto sampleRow = [&](const float* values) { return mix(values[column], values[column + 1], across); };
    return mix(sampleRow(lattice.values[row]), sampleRow(lattice.values[row + 1]), down);
}

void VQPE_noiseFill()
{
    constexpr int OCTAVES = 5;
    LATTICE lattice;
    fillLattice(lattice);  // only later random numbers depend on it, and looks have been tuned with those
    for (int octave = 1; octave <= OCTAVES; ++octave) {
        fillLattice(lattice);
        // The weights run from 1/32 in octave 1 to 1/2 in octave 5, 31/32 together. Octave 5
        // divides the coordinates by 5, so 0 to 3 becomes 0 to 0.6 and its samples share one cell:
        // the smoothest layer counts most.
        const float weight = 1 / static_cast<float>(1 << (OCTAVES + 1 - octave));
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                peEngine->noise[row][column] +=
                    weight * VQPE_noiseSample(lattice, static_cast<float>(column) / static_cast<float>(octave),
                                              static_cast<float>(row) / static_cast<float>(octave));
    }
}

}  // namespace

void* VQPE_poolAlloc(size_t size, uint32_t flags)
{
    void* mem = MEM_doAllocPool(size, flags, POOL_NAME);
    DEBUG_expect(mem, "mem", "Unable to allocate PE memory!");
    return mem;
}

void VQPE_init(uint32_t poolSize, MEM_POOL_BLIST* blockLists, uint32_t blockListCount)
{
    if (!DEBUG_require(!peEngine, "!peEngine", "PE has already been initialised!") ||
        !VQPE_poolCreate(poolSize, blockLists, blockListCount))
        return;
    peEngine = VQPE_new<VQPE_ENGINE>();
    if (!peEngine) {
        // VQPE_shutdown returns early when there is no engine, so the pool has to be taken down
        // here.
        VQPE_poolDestroy();
        return;
    }
    VQPE_noiseFill();
    peEngine->timeStep = 1;
}

void VQPE_shutdown()
{
    if (!DEBUG_require(peEngine, "peEngine", "PE hasn't been initialised!"))
        return;
    // This ends only because VQPE_groupDelete takes the group off the head of the list. The groups
    // go while the engine that holds the list still exists, and the pool goes last.
    while (peEngine->groups)
        VQPE_groupDelete(peEngine->groups);
    MEM_free(peEngine);
    peEngine = nullptr;
    VQPE_poolDestroy();
}

void VQPE_setCamera(VQ_Camera* camera)
{
    peEngine->camera = camera;
}

void VQPE_update(float timeStep)
{
    peEngine->timeStep = timeStep;
    for (VQPE_GROUP* group = peEngine->groups; group; group = group->next) {
        if (!group->isActive)
            continue;
        // A group in which no system runs is switched off below and skipped from the next frame
        // on, until something sets isActive again.
        bool isAnyRunning = false;
        for (VQPE_SYSTEM* system = group->systems; system; system = system->next) {
            if (!(system->flags & VQPE_RUNNING))
                continue;
            isAnyRunning = true;
            VQPE_systemProcess(system);
        }
        group->isActive = isAnyRunning;
    }
}
