/// The free blocks of a pool, found by size and place in O(log n).
/// The pool is cut into slots so short that only one free block can begin in each. A slot holds the size of that block;
/// above the slots stands a tree in which every value is the largest of the 16 below it. All takes 1/30 of the pool.
#pragma once
#include <cstddef>
#include <cstdint>

struct FREE_BLOCK {
    uint32_t place, size;
};

class FREE_BLOCKS
{
public:
    static constexpr uint32_t UNIT = 16;  ///< Sizes are multiples of this, and so are distances from the first place.
    static constexpr uint32_t SLOT = 128;
    static constexpr size_t ALIGNMENT = 64;         ///< Of the tree's memory.
    static constexpr uint32_t SHORTEST = SLOT / 2;  ///< Block, free or used: two free ones never touch.

    static size_t treeSize(size_t length);  ///< Bytes for the tree of a pool of that length.
    void open(void* zeroedTree, uint32_t firstPlace, size_t length);
    void add(uint32_t place, uint32_t size);  ///< Also gives a block another size.
    void remove(uint32_t place);
    void prefetch(uint32_t place) const { __builtin_prefetch(&m_levels[0][(place - m_firstPlace) / SLOT]); }
    uint32_t sizeAt(uint32_t place) const;       ///< 0 when no free block begins there.
    FREE_BLOCK findLowest(uint32_t size) const;  ///< The first block that is long enough; size 0 when there is none.
    FREE_BLOCK findHighest(uint32_t size) const;
    uint32_t largest() const;

private:
    static constexpr int MAX_LEVELS = 6;  ///< Enough for 2 GB.
    void raise(uint32_t index, int32_t value);
    void lower(uint32_t index, int32_t value);
    template<bool LOWEST>
    FREE_BLOCK find(uint32_t size) const;

    int32_t* m_levels[MAX_LEVELS] = {};  ///< The slots first, the root last.
    int m_root = 0;                      ///< As high as the blocks so far need it.
    uint32_t m_firstPlace = 0;
};
