#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <span>

#include "base/maths/random.h"
#include "collision/segmentcollider.h"
#include "render/batches/triangles.h"
#include "render/immediate/immediate.h"
#include "render/library/library.h"
#include "render/models/models.h"
#include "render/standard/standard.h"
#include "scenery/decals_local.h"
#include "world/cell.h"

namespace {

/// A way in which a kind may look. The rows of a kind stand together.
struct LOOK {
    DECAL_KIND kind;
    const char* texture;
    float fadeTime, growTime;  ///< In seconds of half the length; 0: it has its size at once.
};
constexpr LOOK DECAL_MESH_TEXTURES[] = {
    {DECAL_SPATTER, "effects\\textures\\decal_spt1", 0.5f, 0},
    {DECAL_SPATTER, "effects\\textures\\decal_spt2", 0.5f, 0},
    {DECAL_SPATTER, "effects\\textures\\decal_spt3", 0.5f, 0},
    {DECAL_SPATTER, "effects\\textures\\decal_spt4", 0.5f, 0},
    {DECAL_POOL, "effects\\textures\\decal_poo1", 1.5f, 7.5f},
    {DECAL_DUST, "effects\\textures\\decal_dst1", 1, 0},
    {DECAL_DUST, "effects\\textures\\decal_dst2", 1, 0},
    {DECAL_DUST, "effects\\textures\\decal_dst3", 1, 0},
    {DECAL_DUST, "effects\\textures\\decal_dst4", 1, 0},
    {DECAL_SCORCH, "effects\\textures\\decal_srch", 1, 0},
};

const LOOK& chooseLook(DECAL_KIND kind)
{
    const auto rows = std::ranges::equal_range(DECAL_MESH_TEXTURES, kind, {}, &LOOK::kind);
    return rows[RAND_getInt() % rows.size()];
}

// ---- Cutting --------------------------------------------------------------------------------------------------------

/// Keeps what lies on one side: sign * axis <= limit.
void cut(MARK_POLYGON& polygon, float VEC3::*axis, float sign, float limit)
{
    const MARK_POLYGON whole = polygon;
    polygon.count = 0;
    for (uint32_t i = 0; i < whole.count; ++i) {
        const VEC3 &corner = whole.corners[i], &next = whole.corners[i + 1 < whole.count ? i + 1 : 0];
        const float depth = limit - sign * corner.*axis, nextDepth = limit - sign * next.*axis;
        if (depth >= 0)
            polygon.Add(corner);
        if ((depth < 0) != (nextDepth < 0))
            polygon.Add(corner + (next - corner) * (depth / (depth - nextDepth)));
    }
}

}  // namespace

uint32_t MARK_BOX::FindSides(const VEC3& p) const
{
    return (p.x > half) | (p.x < -half) << 1 | (p.y > half) << 2 | (p.y < -half) << 3 | (p.z > depth) << 4 |
           (p.z < -depth) << 5;
}

bool MARK_BOX::Cut(MARK_POLYGON& polygon) const
{
    struct SIDE {
        float VEC3::*axis;
        float sign;
    };
    constexpr SIDE SIDES[] = {{&VEC3::x, 1},  {&VEC3::x, -1}, {&VEC3::y, 1},
                              {&VEC3::y, -1}, {&VEC3::z, 1},  {&VEC3::z, -1}};
    uint32_t sidesOfAll = ~0u, sidesOfAny = 0;
    for (const VEC3& corner : std::span(polygon.corners, polygon.count)) {
        const uint32_t sides = FindSides(corner);
        sidesOfAll &= sides;
        sidesOfAny |= sides;
    }
    if (sidesOfAll)
        return false;
    for (uint32_t i = 0; i < std::size(SIDES); ++i)
        if (sidesOfAny >> i & 1)
            cut(polygon, SIDES[i].axis, SIDES[i].sign, i < 4 ? half : depth);
    return polygon.count >= 3;
}

// ---- One mark -------------------------------------------------------------------------------------------------------

/// Cut from the triangles in a box round its place, and later drawn with these.
struct MESH_MARK {
    struct VERTEX {
        VEC3 position;
        float u, v;
    };

    void Place(const DECAL_PLACE& place, float angle);
    bool Cut(uint32_t triangleCount);  ///< Goes on where it stopped. False: there are more.
    void Draw(float seconds);

    LINKEDLIST<MESH_MARK>::LINK ownerLink, poolLink;
    const VQ_MODEL* model = nullptr;
    const LOOK* look = nullptr;
    bool isReady = false;
    uint32_t vertexCount = 0, cornerCount = 0;

private:
    VEC3 ToOwnAxes(const VEC3& point) const;
    bool Misses(const VQ_PBATCH& batch) const;
    void AddTriangle(const VQ_TRIANGLES& source, uint32_t number);
    void AddPolygon(const MARK_POLYGON& polygon);

    static constexpr uint32_t MAX_VERTICES = 255;

    VEC3 m_centre = {}, m_across = {}, m_along = {}, m_normal = {};  ///< Its own axes run along the box.
    MARK_BOX m_box = {};
    struct {
        uint32_t object, batch, triangle;
    } m_next = {};
    float m_age = 0;
    uint32_t m_brightness = 0, m_samples = 0;  ///< Sums over the vertices below it.
    VERTEX m_vertices[MAX_VERTICES];
    uint16_t m_corners[3 * MAX_VERTICES];  ///< Of its triangles: vertices.
};

void MESH_MARK::Place(const DECAL_PLACE& place, float angle)
{
    constexpr float METRES_ABOVE = 0.03f;
    const MARK_AXES axes(place.normal);
    m_centre = place.position + axes.normal * METRES_ABOVE;
    m_across = axes.across * std::cos(angle) + axes.along * std::sin(angle);
    m_along = cross(axes.normal, m_across);
    m_normal = axes.normal;
    m_box = {.half = place.size / 2, .depth = 0.2f};
}

VEC3 MESH_MARK::ToOwnAxes(const VEC3& point) const
{
    const VEC3 offset = point - m_centre;
    return {dot(offset, m_across), dot(offset, m_along), dot(offset, m_normal)};
}

bool MESH_MARK::Misses(const VQ_PBATCH& batch) const
{
    uint32_t sides = ~0u;
    for (const VEC3& corner : batch.corners)
        sides &= m_box.FindSides(ToOwnAxes(corner));
    return sides;
}

void MESH_MARK::AddTriangle(const VQ_TRIANGLES& source, uint32_t number)
{
    constexpr float MINIMUM_SLOPE = 0.25f;
    const VQ_TRIANGLES::TRIANGLE triangle = source.Get(number);
    MARK_POLYGON polygon;
    for (const VEC3& corner : triangle.corners)
        polygon.Add(ToOwnAxes(corner));
    const VEC3* corners = polygon.corners;
    const VEC3 face = cross(corners[1] - corners[0], corners[2] - corners[0]);
    if (face.z <= MINIMUM_SLOPE * VEC3_length(&face) || !m_box.Cut(polygon) || vertexCount + polygon.count > MAX_VERTICES)
        return;
    AddPolygon(polygon);
    for (const uint32_t vertex : triangle.vertices) {
        const D3DCOLOR colour = source.HasColours() ? source.GetColour(vertex) : 0;
        m_brightness += ((colour >> 16 & 0xFF) + (colour >> 8 & 0xFF) + (colour & 0xFF)) / 3;
        m_samples += source.HasColours();
    }
}

void MESH_MARK::AddPolygon(const MARK_POLYGON& polygon)
{
    constexpr float METRES_ABOVE = 0.01f;
    for (uint32_t i = 2; i < polygon.count; ++i)
        for (const uint32_t corner : {0u, i - 1, i})
            m_corners[cornerCount++] = static_cast<uint16_t>(vertexCount + corner);
    for (const VEC3& p : std::span(polygon.corners, polygon.count))
        m_vertices[vertexCount++] = {m_centre + m_across * p.x + m_along * p.y + m_normal * (p.z + METRES_ABOVE),
                                     p.x / (2 * m_box.half) + 0.5f, p.y / (2 * m_box.half) + 0.5f};
}

bool MESH_MARK::Cut(uint32_t triangleCount)
{
    for (; m_next.object < model->objectCount; ++m_next.object, m_next.batch = 0) {
        const VQ_OBJECT& object = *model->objects[m_next.object];
        for (; m_next.batch < object.batchCount; ++m_next.batch, m_next.triangle = 0) {
            const VQ_PBATCH& batch = object.batches[m_next.batch];
            if (batch.hasExtraStream || Misses(batch))
                continue;
            const VQ_TRIANGLES source(batch);
            for (; m_next.triangle < source.GetCount(); ++m_next.triangle) {
                if (!triangleCount--)
                    return false;
                AddTriangle(source, m_next.triangle);
            }
        }
    }
    return true;
}

void MESH_MARK::Draw(float seconds)
{
    constexpr float OLDEST_AGE = 15;
    constexpr uint32_t EXTRA_BRIGHTNESS = 40;
    if (m_age < OLDEST_AGE)
        m_age += 2 * seconds;
    const uint32_t grey = m_samples ? std::min(m_brightness / m_samples + EXTRA_BRIGHTNESS, 255u) : 255;
    const auto alpha = static_cast<uint32_t>(255 * std::min(m_age / look->fadeTime, 1.0f));
    const D3DCOLOR colour = alpha << 24 | grey * 0x10101;
    // The picture is larger than the mark at first.
    const float growth = look->growTime > 0 ? std::min(m_age / look->growTime, 1.0f) : 1;
    const float scale = 1 + 2.5f * (1 - std::sin(growth * std::numbers::pi_v<float> / 2));

    VQ_RS_setTexture(0, DECAL_TEXTURE::Load(look->texture));
    if (!VQ_IMMEDIATE_beginTemporary(VQ_IMMEDIATE_TRIANGLE_LIST, false, cornerCount, 1, nullptr, 0, 0, nullptr, false))
        return;
    const auto vertex = [&](uint32_t corner) {
        const VERTEX& v = m_vertices[m_corners[corner]];
        return VQ_IMMEDIATE_VERTEX{v.position, colour, (v.u - 0.5f) * scale + 0.5f, (v.v - 0.5f) * scale + 0.5f};
    };
    for (uint32_t i = 0; i < cornerCount; i += 3)
        VQ_IMMEDIATE_vertices(vertex(i), vertex(i + 1), vertex(i + 2));
    VQ_IMMEDIATE_end();
}

// ---- All marks ------------------------------------------------------------------------------------------------------

namespace {

struct MESH_MARKS {
    MARK_POOL<MESH_MARK> marks{50};
    uint32_t lastFrame = 0;  ///< In which one was cut.
};
constinit std::optional<MESH_MARKS> s_meshMarks;

void placeMark(CELL* cell, DECAL_KIND kind, const DECAL_PLACE& place)
{
    if (!s_meshMarks || !cell || !cell->scene || !cell->scene->model)
        return;
    MESH_MARK* const mark = s_meshMarks->marks.Take();
    cell->meshDecals.Prepend(mark->ownerLink, mark);
    mark->model = cell->scene->model;
    mark->look = &chooseLook(kind);
    mark->Place(place, RAND_getFloat(0, std::numbers::pi_v<float>));
}

/// One in a frame.
void cutFurther(MESH_MARK& mark)
{
    constexpr uint32_t TRIANGLES_PER_FRAME = 250;
    if (std::exchange(s_meshMarks->lastFrame, vq.frameCounter) != vq.frameCounter)
        mark.isReady = mark.Cut(TRIANGLES_PER_FRAME);
}

}  // namespace

void DECAL_MESH::MainOpen()
{
    s_meshMarks.emplace();
    for (const LOOK& look : DECAL_MESH_TEXTURES)
        DECAL_TEXTURE::Load(look.texture);
}

void DECAL_MESH::MainClose()
{
    s_meshMarks.reset();
}

void DECAL_MESH_freeAll()
{
    s_meshMarks->marks.FreeAll();
}

void DECAL_MESH::PlaceOnModel(CELL& cell, DECAL_KIND kind, const DECAL_PLACE& place)
{
    placeMark(&cell, kind, place);
}

void DECAL_MESH::PlaceAtHit(const CELLENTITY& entity, DECAL_KIND kind, float size)
{
    constexpr float METRES_DOWN = 2, METRES_BELOW = 0.05f;
    const VEC3 position = entity.GetPosition();
    SEGMENTCOLLIDER cast;
    if (cast.CollideSegment({.start = position, .end = position - VEC3{0, 0, METRES_DOWN}, .cell = entity.cell}))
        placeMark(entity.cell, kind,
                  {.position = cast.hitPoint - cast.hitNormal * METRES_BELOW, .normal = cast.hitNormal, .size = size});
}

void DECAL_MESH::RenderList(DECAL_MESH_LIST& list, float seconds)
{
    if (!list.GetCount())
        return;
    DECAL_startDrawing();
    VQ_RS_setTexAddressU(0, VQ_ADDRESS_CLAMP);
    VQ_RS_setTexAddressV(0, VQ_ADDRESS_CLAMP);
    for (DECAL_MESH_LIST::PASS pass(list); MESH_MARK* const mark = pass.Next();) {
        if (!mark->isReady)
            cutFurther(*mark);
        else if (mark->cornerCount)
            mark->Draw(seconds);
        else
            s_meshMarks->marks.Free(*mark);
    }
}

DECAL_MESH_LIST::~DECAL_MESH_LIST()
{
    DECAL_MESH::FreeList(*this);
}

void DECAL_MESH::FreeList(DECAL_MESH_LIST& list)
{
    while (MESH_MARK* const mark = list.GetFirst())
        s_meshMarks->marks.Free(*mark);
}
