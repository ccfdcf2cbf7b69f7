/// A growing list of numbers, such as the triangles that a query found. Reset keeps the memory for the next use.
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>

class IndexContainer
{
public:
    IndexContainer() = default;
    IndexContainer(const IndexContainer&) = delete;
    IndexContainer& operator=(const IndexContainer&) = delete;

    /// Stores nothing when there is no memory left.
    IndexContainer& Add(uint32_t value)
    {
        if (m_count < m_capacity || Resize(1))
            m_entries[m_count++] = value;
        return *this;
    }

    /// Makes room for at least so many more. False, and nothing changed, without memory.
    bool Resize(uint32_t needed)
    {
        const uint32_t capacity = std::max(m_capacity ? m_capacity * GROWTH_FACTOR : 2, m_count + needed);
        std::unique_ptr<uint32_t[]> entries(new uint32_t[capacity]);
        if (!entries)
            return false;
        std::copy_n(m_entries.get(), m_count, entries.get());
        m_entries = std::move(entries);
        m_capacity = capacity;
        return true;
    }

    void Reset() { m_count = 0; }
    void Empty()  ///< Frees the memory.
    {
        m_entries.reset();
        m_capacity = m_count = 0;
    }

    uint32_t GetCount() const { return m_count; }
    uint32_t GetCapacity() const { return m_capacity; }
    std::span<uint32_t> GetEntries() { return {m_entries.get(), m_count}; }
    std::span<const uint32_t> GetEntries() const { return {m_entries.get(), m_count}; }

private:
    static constexpr uint32_t GROWTH_FACTOR = 2;

    uint32_t m_capacity = 0, m_count = 0;
    std::unique_ptr<uint32_t[]> m_entries;
};
