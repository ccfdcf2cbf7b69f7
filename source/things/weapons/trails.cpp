#include "weapons/trails.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "cameras/camera.h"
#include "developer/constants.h"
#include "render/immediate/immediate.h"
#include "render/textures/textures.h"
#include "weapons/shoteffects.h"

namespace {

/// A strip that fades towards all its edges: a quad in the middle, and four round it whose outer corners are clear.
constexpr uint32_t VERTICES = 30;

struct TRAILS {
    explicit TRAILS(int32_t count)
        : records(new BULLET_TRAIL[count]), texture(VQ_DB_getTexture("effects/textures/trail4"))
    {
    }
    ~TRAILS() { VQ_DB_deleteTexture(texture); }

    LINKEDLIST<BULLET_TRAIL> free, active;
    std::unique_ptr<BULLET_TRAIL[]> records;
    VQ_Texture* texture;
};
constinit TRAILS* s_trails = nullptr;

}  // namespace

void BULLET_TRAIL::CreatePool(int32_t count)
{
    FreePool();
    s_trails = new TRAILS(count);
    if (!DEBUG_require(s_trails->records, "s_array"))
        return;
    for (int32_t i = 0; i < count; ++i)
        s_trails->free.Append(s_trails->records[i].m_link, &s_trails->records[i]);
}

void BULLET_TRAIL::FreePool()
{
    delete std::exchange(s_trails, nullptr);
}

BULLET_TRAIL* BULLET_TRAIL::Alloc()
{
    BULLET_TRAIL* trail = s_trails ? s_trails->free.GetFirst() : nullptr;
    if (!trail) {
        DEBUG_printf("BULLET:WARNING: No free trails\n");
        return nullptr;
    }
    s_trails->free.Remove(trail->m_link);
    s_trails->active.Prepend(trail->m_link, trail);
    return trail;
}

void BULLET_TRAIL::Free()
{
    if (m_keeper)
        *std::exchange(m_keeper, nullptr) = nullptr;
    s_trails->active.Remove(m_link);
    s_trails->free.Append(m_link, this);
}

void BULLET_TRAIL::Init(const VEC3& start, const VEC3& direction, float speed)
{
    m_start = start;
    m_direction = direction;
    m_speed = speed;
    m_age = m_limit = m_length = 0;
}

float BULLET_TRAIL::GetWidth() const
{
    constexpr float GROWTH = 0.1f;  // a second
    const auto& width = g_constants.bullettrail.width;
    return width[0] + std::min(width[1], m_age * GROWTH);
}

float BULLET_TRAIL::GetAlpha() const
{
    const auto& [speed, width, alphaScale, diff, yCap] = g_constants.bullettrail;
    return (1 - GetWidth() / (width[0] + width[1])) * alphaScale;
}

void BULLET_TRAIL::UpdateAll(float seconds)
{
    constexpr float LEAST_ALPHA = 0.001f;
    if (!s_trails)
        return;
    for (LINKEDLIST<BULLET_TRAIL>::PASS pass(s_trails->active); BULLET_TRAIL* trail = pass.Next();) {
        trail->m_age += seconds;
        trail->m_length = std::min(trail->m_length + trail->m_speed * seconds, trail->m_limit);
        if (!(trail->GetAlpha() >= LEAST_ALPHA))  // also when the constants are missing, which gives no number
            trail->Free();
    }
    const CAMERA* camera = s_trails->active.GetCount() ? CAMERAS::GetPlayerCamera() : nullptr;
    if (!camera)
        return;
    if (!SHOTS_beginTriangles(s_trails->texture, s_trails->active.GetCount() * VERTICES))
        return;
    for (LINKEDLIST<BULLET_TRAIL>::PASS pass(s_trails->active); const BULLET_TRAIL* trail = pass.Next();)
        trail->Draw(MTX_getRow(camera->GetMatrix(), 0));
    VQ_IMMEDIATE_end();
}

void BULLET_TRAIL::Draw(const VEC3& sideways) const
{
    const auto& [speed, width, alphaScale, diff, yCap] = g_constants.bullettrail;
    const VEC3 side = sideways * GetWidth();
    const float innerStart = std::min(diff[1] * m_length, yCap);
    const float innerEnd = std::max((1 - diff[1]) * m_length, m_length - yCap);
    const D3DCOLOR clear = VQ_packColour(1, 1, 1, 0), solid = VQ_packColour(1, 1, 1, GetAlpha());

    const auto at = [&](float along, float across, D3DCOLOR colour, float u, float v) {
        return VQ_IMMEDIATE_VERTEX{m_start + m_direction * along + side * across, colour, u, v};
    };
    const float left = 0.5f - diff[0], right = 0.5f + diff[0];
    // Both go round from the start's left side.
    const VQ_IMMEDIATE_VERTEX inner[] = {
        at(innerStart, -diff[0], solid, left, 1 - diff[1]), at(innerStart, diff[0], solid, right, 1 - diff[1]),
        at(innerEnd, diff[0], solid, right, diff[1]), at(innerEnd, -diff[0], solid, left, diff[1])};
    const VQ_IMMEDIATE_VERTEX outer[] = {at(0, -1, clear, 0, 1), at(0, 1, clear, 1, 1), at(m_length, 1, clear, 1, 0),
                                         at(m_length, -1, clear, 0, 0)};
    VQ_IMMEDIATE_vertices(inner[0], inner[1], inner[2], inner[2], inner[3], inner[0]);
    for (int32_t corner = 0; corner < 4; ++corner) {
        const int32_t next = (corner + 1) % 4;
        VQ_IMMEDIATE_vertices(inner[corner], outer[corner], outer[next], outer[next], inner[next], inner[corner]);
    }
}
