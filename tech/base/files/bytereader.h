/// Reads a file image from front to back. Every read is checked against the end: past it, values are 0 and ok() is
/// false from then on, so a reader may check once after a group of fields.
#pragma once
#include <cstdint>
#include <cstring>
#include <type_traits>

class ByteReader
{
public:
    ByteReader(const void* data, size_t size) : m_data(static_cast<const uint8_t*>(data)), m_size(size) {}

    template<class T>
    T read()
    {
        static_assert(std::is_trivially_copyable_v<T>);
        T value{};
        if (const void* bytes = take(sizeof(T)))
            std::memcpy(&value, bytes, sizeof(T));
        return value;
    }
    template<class T>
    bool readArray(T* values, uint64_t count)
    {
        if (count > left() / sizeof(T))
            return fail();
        const void* bytes = take(count * sizeof(T));
        if (bytes && count)
            std::memcpy(values, bytes, count * sizeof(T));
        return m_ok;
    }
    /// The next bytes as they lie in the image, or null.
    const uint8_t* take(uint64_t count)
    {
        if (!m_ok || count > left()) {
            fail();
            return nullptr;
        }
        const uint8_t* bytes = m_data + m_position;
        m_position += count;
        return bytes;
    }
    bool skip(uint64_t count) { return take(count) != nullptr; }
    bool seek(uint64_t position)
    {
        if (position > m_size)
            return fail();
        m_position = position;
        return m_ok;
    }
    /// A reader of its own for a part of the image.
    ByteReader part(uint64_t position, uint64_t size) const
    {
        if (position > m_size || size > m_size - position) {
            ByteReader nothing(m_data, 0);
            nothing.m_ok = false;
            return nothing;
        }
        return ByteReader(m_data + position, size);
    }

    bool ok() const { return m_ok; }
    uint64_t left() const { return m_size - m_position; }
    uint64_t position() const { return m_position; }
    uint64_t size() const { return m_size; }

private:
    bool fail() { return m_ok = false; }

    const uint8_t* m_data;
    uint64_t m_size;
    uint64_t m_position = 0;
    bool m_ok = true;
};
