/// Texture files, made from a few values.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

struct WIM_PICTURE {
    uint16_t width, height;
    // At least 1, since the file stores the count less one: 1 becomes 0.
    uint8_t levels = 1;
    uint8_t type = 10;  ///< 32 bits a texel.
    uint8_t flags = 0;
    uint32_t texelSize = 4;
    std::string fourCC;  ///< Of a compressed picture: "DXT1".
    std::string texels;  ///< Zeros when it is empty.
};

// Copies the value's bytes in the machine's own order. The width of T is the width of the field,
// so calls that pass a literal name the type.
template<class T>
void append(std::string& file, T value)
{
    file.append(reinterpret_cast<const char*>(&value), sizeof value);
}

inline std::string makePicture(const WIM_PICTURE& picture)
{
    std::string file;
    append<uint8_t>(file, picture.fourCC.empty() ? picture.type : 0x80);
    append(file, picture.flags);
    append(file, picture.width);
    append<uint32_t>(file, 0);
    append(file, picture.height);
    append<uint64_t>(file, 0);
    append<uint8_t>(file, picture.levels - 1);
    append<uint8_t>(file, 0);
    file.append(picture.fourCC.rbegin(), picture.fourCC.rend());  // a number, so its characters lie in reverse
    if (!picture.texels.empty())
        return file + picture.texels;
    // With any flag set, the zeros are counted for a width of 128, whatever width the header has.
    const uint32_t width = picture.flags ? 128 : picture.width;
    for (int level = 0; level < picture.levels; ++level) {
        // An 8 by 4 picture has 32 texels, then 8 on level 1. A side that shifts down to 0 adds no
        // bytes.
        const size_t texels = (width >> level) * (picture.height >> level);
        const size_t perByte = picture.fourCC == "DXT1" ? 2 : 1;
        file.append(picture.fourCC.empty() ? texels * picture.texelSize : texels / perByte, 0);
    }
    return file;
}

inline std::string makeWim(const std::vector<WIM_PICTURE>& pictures)
{
    std::string file = "WIMG", data;
    append<uint32_t>(file, 0);
    append(file, static_cast<uint32_t>(pictures.size()));
    append<uint32_t>(file, 0);
    for (const WIM_PICTURE& picture : pictures) {
        // Counted from the start of the file: 16 bytes of header, 8 for each entry, then the
        // pictures so far. The first of two begins at 32.
        append(file, static_cast<uint32_t>(16 + 8 * pictures.size() + data.size()));
        append<uint32_t>(file, 0);
        data += makePicture(picture);
    }
    return file + data;
}

inline std::string makeFont(uint16_t glyphs, const WIM_PICTURE& picture)
{
    std::string file = "WFFG";
    append(file, glyphs);
    file.resize(32 + 12 * glyphs);
    return file + makePicture(picture);
}
