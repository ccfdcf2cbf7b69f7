/// Shape files (.cpr) lie beside a model or a cell's files and say where it is solid: boxes, balls and capsules. Points
/// mark places of a model: its centre of gravity, where a weapon is held, and so on.
///
///     COLLISPRIM_FILE file;
///     file.Load("places/global/furn/crate");             // without extension
///     for (uint32_t i = 0; i < file.GetCount(); ++i) ...
///     std::vector<CELL_PRIMITIVE> shapes = file.BuildForModel(&centre, true);
#pragma once
#include <cmath>
#include <memory>
#include <vector>

#include "base/maths/maths.h"
#include "base/memory/memory.h"

class CPrimitive;
struct CELL_PRIMITIVE;

/// As files hold it. Those of version 1 have no material.
struct COLLISPRIM_RECORD {
    enum TYPE : uint32_t { BOX, SPHERE, CAPSULE, POINT };

    TYPE type;
    uint32_t name;  ///< Where it begins in the file.
    VEC3 position, scale, rotation;
    float sizeX, sizeZ, sizeY, radius;
    int32_t material;
};

class COLLISPRIM_FILE
{
public:
    static constexpr uint32_t VERSION = 2;

    void Load(const char* path);  ///< A missing file has no records. A damaged one neither, with a log line.
    bool Attach(MEM_PTR<char> image, uint32_t size);  ///< With a zero behind it. False: it is damaged.
    void Free();

    // ---- Its records ----
    uint32_t GetCount() const { return static_cast<uint32_t>(m_records.size()); }
    COLLISPRIM_RECORD::TYPE GetType(uint32_t index) const { return m_records[index].type; }
    const char* GetName(uint32_t index) const { return m_image.get() + m_records[index].name; }
    /// Whether it is a point whose name ends so, in any letter case: ":cog", ":link".
    bool IsPoint(uint32_t index, const char* ending) const;
    const VEC3& GetPosition(uint32_t index) const { return m_records[index].position; }
    const VEC3& GetScale(uint32_t index) const { return m_records[index].scale; }
    VEC3 GetRotation(uint32_t index) const;  ///< Degrees.
    VEC3 GetSize(uint32_t index) const;      ///< Half of a box's. A capsule's z is its whole length.
    float GetRadius(uint32_t index) const { return std::abs(m_records[index].radius); }
    int32_t GetMaterial(uint32_t index) const { return m_records[index].material; }  ///< -1: none.
    uint32_t CountBuildable() const;                                                 ///< All but points.

    // ---- Its shapes, around the centre of gravity if that is wanted and there is one ----
    std::vector<CELL_PRIMITIVE> Build(VEC3* centreOfGravity, bool recentres) const;
    /// Capsules of a cell lie where they begin, those of a model are placed by their middle.
    std::vector<CELL_PRIMITIVE> BuildForModel(VEC3* centreOfGravity, bool recentres) const;

    void Dump() const;  ///< To the log.

private:
    std::unique_ptr<CPrimitive> MakeShape(uint32_t index, bool isOfModel) const;
    std::vector<CELL_PRIMITIVE> MakeShapes(VEC3* centreOfGravity, bool recentres, bool isOfModel) const;

    MEM_PTR<char> m_image;  ///< Has the names.
    std::vector<COLLISPRIM_RECORD> m_records;
};
