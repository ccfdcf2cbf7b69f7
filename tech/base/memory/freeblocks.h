/// The free blocks of a pool, found by size and place in O(log n).
/// The pool is cut into slots so short that only one free block can begin in each. A slot holds the size of that block;
/// above the slots stands a tree in which every value is the largest of the 16 below it.
#pragma once
#include <cstddef>
#include <cstdint>

class FREE_BLOCKS
{
public:
    static constexpr uint32_t UNIT = 16;  ///< Places and sizes are multiples of this.
    static constexpr uint32_t SLOT = 128;
    static constexpr uint32_t SHORTEST = SLOT / 2;  ///< Free blocks never touch: each has a used one of this size behind it.
    static constexpr uint32_t NONE = ~0u;

    static size_t treeSize(size_t length);         ///< Bytes for the tree of a pool of that length.
    void open(void* zeroedTree, size_t length);
    void set(uint32_t place, uint32_t size);       ///< Size 0: no free block begins here any more.
    uint32_t findLowest(uint32_t size) const;      ///< The place of the first block that is long enough, or NONE.
    uint32_t findHighest(uint32_t size) const;
    uint32_t largest() const;

private:
    static constexpr int MAX_LEVELS = 6;  ///< Enough for 2 GB.
    template<bool LOWEST>
    uint32_t find(uint32_t size) const;

    int32_t* m_levels[MAX_LEVELS] = {};  ///< The slots first, the root last.
    int m_root = 0;
};
