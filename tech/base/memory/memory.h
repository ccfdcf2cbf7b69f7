/// All memory of the program: one arena, divided into named pools. Any thread may allocate and free.
/// Life cycle: MEM_config, MEM_setSysAlloc, MEM_open, then allocations, then MEM_close.
/// `new` takes from the arena only what the program's own code asks for while it is open; `delete` frees either kind.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

constexpr uint32_t MEM_ALIGN_MASK = 0xF;  ///< The low bits of the flags: n aligns to 2^(n+1) bytes, 0 as the pool does.
constexpr uint32_t MEM_DEFAULT_ALIGN = 3;
constexpr uint32_t MEM_alignment(uint32_t flags) { return 2u << (flags & MEM_ALIGN_MASK); }
constexpr uint32_t MEM_ZEROFILL = 0x10000;
constexpr uint32_t MEM_TOPDOWN = 0x20000;  ///< Take the block from the high end of the pool.
constexpr uint32_t MEM_BLOCK_IS_POOL = 0x40000;

constexpr uint32_t MEM_SYS_CONFIGURED = 0x100000, MEM_SYS_OPENED = 0x200000, MEM_SYS_NOAUTOVALIDATE = 0x400000,
                   MEM_SYS_DUMPONCLOSE = 0x10000000;  ///< Flags of the module, and those that BASE_config may ask for.

constexpr size_t MEM_NAME_SIZE = 32;  ///< A longer pool name is cut, and then has no terminator.

struct MEM_POOL;
struct MEM_BLOCK;

/// What a thread allocates from: its current pool, and the pools it will go back to.
struct MEM_THREAD {
    MEM_POOL* pool;
    uint32_t depth;
    MEM_POOL* stack[8];
};

void MEM_config();
void MEM_setSysAlloc(void* (*allocate)(size_t size));
void MEM_open();
void* MEM_doAlloc(size_t size, uint32_t flags);  ///< Null when the thread's current pool is full.
void* MEM_doAllocPool(size_t size, uint32_t flags, const char* poolName);
void* MEM_allocMemory(const char* name, size_t size, uint32_t flags, MEM_POOL* pool);  ///< The name is for the log.
void MEM_free(void* address);
void MEM_delete(void* address);
void MEM_close();

bool MEM_isOpen();
bool MEM_isInArena(const void* address);
MEM_BLOCK* MEM_findBlock(const void* address, bool includeBlockLists);
MEM_POOL* MEM_findPoolAddrFromAddr(const void* address);
int32_t MEM_validate(const void* address);  ///< A damaged block stops the program with a report.
void MEM_initThread(MEM_THREAD* thread);
bool MEM_nameTest(const char* a, const char* b);
void MEM_nameCopy(char* destination, const char* source);
void MEM_protect(int32_t mode, size_t size, void* address);  ///< Whole pages within: 1 read-only, 2 read and write.

struct MEM_DELETER {
    void operator()(void* address) const { MEM_free(address); }
};
/// Owns memory of MEM_doAlloc; for records without a destructor.
template<class T>
using MEM_PTR = std::unique_ptr<T, MEM_DELETER>;

/// Hands out the bytes of one array in order; nothing is given back singly.
class MEM_STORE
{
public:
    explicit MEM_STORE(uint32_t size);
    MEM_STORE(void* memory, uint32_t size) : m_array(static_cast<char*>(memory)), m_size(size) {}
    ~MEM_STORE() { Release(); }
    MEM_STORE(const MEM_STORE&) = delete;
    MEM_STORE& operator=(const MEM_STORE&) = delete;
    void* Alloc(uint32_t bytes);  ///< Null when the rest is too short. Not aligned.
    void Release();

private:
    char* m_array;
    uint32_t m_position = 0;
    uint32_t m_size;
    bool m_owned = false;
};
