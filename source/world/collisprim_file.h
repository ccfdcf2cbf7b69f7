/// Shape files (.cpr) lie beside a model or a cell's files and say where it is solid: boxes, balls and capsules. Points
/// mark places of a model: its centre of gravity, where a weapon is held, and so on.
///
///     COLLISPRIM_FILE file;
///     file.Load("places/global/furn/crate");             // without extension
///     for (const COLLISPRIM& record : file.GetRecords()) ...
///     std::vector<CELL_PRIMITIVE> shapes = file.Build(COLLISPRIM_FILE::FOR_MODEL, &centre);
#pragma once
#include <span>
#include <vector>

#include "base/maths/maths.h"
#include "base/memory/memory.h"

struct CELL_PRIMITIVE;

struct COLLISPRIM {
    enum TYPE : uint32_t { BOX, SPHERE, CAPSULE, POINT };

    bool IsNamed(const char* ending) const;  ///< Names of points end in ":cog", ":link" and so on, in any letter case.

    TYPE type;
    const char* name;
    VEC3 position, scale, rotation;  ///< Degrees.
    VEC3 size;                       ///< Half of a box's. A capsule's z is its whole length.
    float radius;
    int32_t material;  ///< -1: none.
};

/// The same as files hold it. Files of version 1 have no material.
struct COLLISPRIM_RECORD {
    COLLISPRIM::TYPE type;
    uint32_t name;  ///< Where it begins in the file.
    VEC3 position, scale, rotation;
    float sizeX, sizeZ, sizeY, radius;
    int32_t material;
};

class COLLISPRIM_FILE
{
public:
    static constexpr uint32_t VERSION = 2;

    /// Capsules of a cell lie where they begin; those of a model are placed by their middle.
    enum USE { FOR_CELL, FOR_MODEL, FOR_CAR };

    void Load(const char* path);  ///< A missing file has no records. A damaged one neither, with a log line.
    std::span<const COLLISPRIM> GetRecords() const { return m_records; }
    /// Where there is a centre of gravity, shapes lie around it, but those of cars.
    std::vector<CELL_PRIMITIVE> Build(USE use, VEC3* centreOfGravity) const;
    void Dump() const;  ///< To the log.

private:
    MEM_PTR<char> m_image;  ///< Has the names.
    std::vector<COLLISPRIM> m_records;
};
