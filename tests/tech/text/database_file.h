/// Text databases, made from a few texts.
#pragma once
#include <string>
#include <vector>

#include "tools/builder/bytewriter.h"

struct TEXT_ROW { uint32_t identifier; std::u16string text; };

/// Between the header and the table lies something that only the file's maker knows.
inline std::string makeDatabase(const std::vector<TEXT_ROW>& rows)
{
    ByteWriter out, pool;
    out.fill(28);
    out.write<uint32_t>(rows.size());
    out.write<uint32_t>(3);
    out.fill(12);
    for (const TEXT_ROW& row : rows) {
        out.write<uint32_t>(row.identifier);
        out.write<uint32_t>(pool.size() / 2);
        for (const char16_t character : row.text + u'\0')
            pool.write<char16_t>(character);
    }
    return out.image() + pool.image();
}
