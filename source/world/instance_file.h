/// Instance files (.ins) list the furniture of a cell. An image with one record is also made in memory, to create a
/// single piece.
#pragma once
#include <cstdint>

#include "base/maths/maths.h"
#include "base/memory/memory.h"

struct INSTANCE_RECORD {
    VEC3 position, scale, rotation;    ///< Degrees.
    uint32_t nameOffset, modelOffset;  ///< From the base of its texts.
};

class INSTANCE_FILE
{
public:
    void Load(const char* fileName, uint32_t flags);  ///< A missing file has no records.
    /// Without memory there is no record.
    void Make(const VEC3& position, const VEC3& rotation, const VEC3& scale, const char* name, const char* model);

    uint32_t GetCount() const { return m_count; }
    INSTANCE_RECORD GetRecord(uint32_t index) const;
    const char* GetBase() const { return m_image.get(); }

    /// The base is that of the file's first byte, or the record itself for a door (cell_file.h).
    static const char* GetName(const INSTANCE_RECORD& record, const void* base);
    static const char* GetModel(const INSTANCE_RECORD& record, const void* base);
    static VEC3 GetRotation(const INSTANCE_RECORD& record);  ///< Each angle modulo 360.

private:
    MEM_PTR<char> m_image;
    uint32_t m_count = 0;
};
