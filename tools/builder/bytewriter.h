/// Builds a file image from front to back: the counterpart of the program's ByteReader.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

class ByteWriter
{
public:
    /// The type is always named, because it is the field's size in the file: write<uint32_t>(count).
    template<class T>
    void write(std::type_identity_t<T> value)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        m_image.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void write(std::string_view bytes) { m_image += bytes; }
    void fill(size_t count) { m_image.append(count, '\0'); }
    void align(size_t boundary) { fill((boundary - m_image.size() % boundary) % boundary); }

    size_t size() const { return m_image.size(); }
    const std::string& image() const { return m_image; }

private:
    std::string m_image;
};
