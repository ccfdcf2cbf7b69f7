// The wall that he leans on, or could.
#include <algorithm>
#include <cmath>
#include <utility>

#include "cameras/camera.h"
#include "collision/segmentcollider.h"
#include "furniture/furniture.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "render/cameras/cameras.h"
#include "render/state/renderstate.h"
#include "scenery/gamecontext.h"
#include "world/iterate.h"

namespace {

constexpr float KNEE = 0.3f, LOWEST = 0.75f, HIGHEST = 1.75f;  ///< He hides behind nothing lower, and no wall is higher than he.

/// Nobody leans on a wall that leans back like this.
bool isTooSteep(const VEC3& normal)
{
    constexpr float LEAST = 0.4823f;
    return normal.z > LEAST;
}

/// He looks round a corner at another wall.
bool isOtherWall(const VEC3& normal, const VEC3& before)
{
    constexpr float CORNER = 25;
    return ANGLE_difference(ANGLE_headingFromVector(normal.x, normal.y), ANGLE_headingFromVector(before.x, before.y)) > CORNER;
}

/// Where the wall is wide enough; and how far aside he must stand, so that it does not end behind him.
template<class TEST>
bool hidesHim(const TEST& isWallAt, float* shift)
{
    constexpr float HALF = 0.4f, STEP = 0.1f, NARROW = 0.25f;
    float ends[2] = {};
    for (const int32_t side : {0, 1})
        while (ends[side] < HALF && isWallAt((side ? 1 : -1) * (ends[side] + STEP)))
            ends[side] += STEP;
    *shift = ends[1] - ends[0];
    return ends[0] + ends[1] > NARROW;
}

/// Not at the picture's edge, nor behind the eye.
bool isInPicture(const VEC3& point)
{
    constexpr float HALF_WIDTH = 0.7f;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const VEC3 way = camera ? point - camera->GetPosition() : VEC3{};
    return camera && std::abs(dot(way, MTX_getRow(camera->GetMatrix(), 0))) < HALF_WIDTH * dot(way, MTX_getRow(camera->GetMatrix(), 2));
}

}  // namespace

bool PLAYER::CastCoverProbe(const VEC3& from, const VEC3& direction, float length, WALL* wall) const
{
    SEGMENTCOLLIDER cast;
    if (!cast.CollideSegment({.start = from,
                              .end = from + direction * length,
                              .cell = CELL::FindByPosition(from),
                              .kinds = 1 << CELLENTITY_FURNITURE,
                              .seenBy = SEEN_BY_ALL | SEEN_BY_COVER}))
        return false;
    const CELLENTITY* const entity = cast.hitEntity;
    const bool isDoor = entity && entity->type == CELLENTITY_FURNITURE && static_cast<const FURNITURE*>(entity)->IsDoor();
    *wall = {cast.hitPoint, cast.hitNormal, std::sqrt(cast.hitSquaredDistance), isDoor};
    return true;
}

/// Not a door, which may open behind his back.
bool PLAYER::FindCover(const VEC3& from, const VEC3& direction, float reach, WALL* wall) const
{
    return CastCoverProbe(from, direction, reach, wall) && !wall->isDoor && !isTooSteep(wall->normal);
}

/// Where shots may come from: the nearest enemy, or else what he looks at.
VEC3 PLAYER::FindThreat(const VEC3& view) const
{
    constexpr float FAR = 12;
    VEC3 threat = view;
    if (!cell)
        return threat;
    float nearest = FAR;
    CELLENTITY_ITERATE people(cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (const CELLENTITY* entity = people.Next()) {
        const auto& npc = static_cast<const NPC&>(*entity);
        VEC3 way = npc.GetPosition() - GetPosition();
        way.z = 0;
        const float distance = VEC3_normalise(&way, &way);
        if (distance < nearest && npc.IsActive() && !npc.IsDead() && npc.IsHostile())
            nearest = distance, threat = way;
    }
    return threat;
}

bool PLAYER::GoesOnAt(const WALL& wall, float aside) const
{
    constexpr float ROOM = 0.5f;
    const VEC3 place = wall.point + VEC3{-wall.normal.y, wall.normal.x, 0} * aside;
    WALL next;
    return CastCoverProbe(place + wall.normal * ROOM, -wall.normal, 2 * ROOM, &next);
}

/// The less the better. Nearest is best, if it hides him and he sees it; low walls are better than high ones, and those better
/// if they end near him: there he can aim. Stops when it becomes more than the limit.
float PLAYER::WeighCover(const WALL& wall, const VEC3& from, const VEC3& threat, const VEC3& view, float limit) const
{
    constexpr float NEVER = 1e6f, OFF_WALL = 0.4f, START = 0.5f, LEAST = 0.2f, CHEST = 0.9f, END = 0.9f, HIGH = 2.5f, ENDLESS = 5, AT_HAND = 1.5f;
    VEC3 way = wall.point + wall.normal * OFF_WALL - from;
    const float distance = VEC3_normalise(&way, &way), hides = std::max(-dot(wall.normal, threat), LEAST);
    if (distance > AT_HAND && (hides == LEAST || !isInPicture(wall.point)))
        return NEVER;  // he goes nowhere that he has not seen marked
    float worth = (distance + START) / (hides * hides) * (1.5f - 0.5f * dot(way, view));
    WALL other;
    float shift;
    if (worth >= limit)
        return NEVER;
    if (CastCoverProbe(wall.point + wall.normal * OFF_WALL + VEC3{0, 0, CHEST}, -wall.normal, 2 * OFF_WALL, &other))
        worth *= GoesOnAt(wall, -END) && GoesOnAt(wall, END) ? ENDLESS : HIGH;
    const bool isFit = worth < limit && hidesHim([&](float aside) { return GoesOnAt(wall, aside); }, &shift) &&
                       !CastCoverProbe(from, way, distance, &other);
    return isFit ? worth : NEVER;
}

/// Before him, or with some steps back.
void PLAYER::SearchCover(int32_t ring, const VEC3& from, const VEC3& threat, const VEC3& view)
{
    constexpr float NEAR = 4, QUARTER = 90, BACK = 0.7f;
    const float heading = ANGLE_headingFromVector(-threat.x, -threat.y);
    COVER_NEAR& best = m_coversNear[ring];
    best = {};
    for (float turn = -QUARTER; turn <= QUARTER; turn += QUARTER / 8)
        if (WALL wall; FindCover(from - threat * (BACK * static_cast<float>(ring)), ANGLE_getFacing(heading + turn), NEAR, &wall))
            if (const float worth = WeighCover(wall, from, threat, view, best.worth); worth < best.worth)
                best = {wall, worth};
}

/// The mark on the wall where he would stand: at the low wall under the crosshair, if it hides him, or else near him. A few
/// frames are enough to search all around; when he wants to go there, he does so at once.
void PLAYER::UpdateCoverSpot(bool isAtOnce)
{
    constexpr float REACH = 6.5f, FAR = 5, HIDES = 0.3f, HEIGHT = 0.5f, CHEST = 1.4f, OFF_WALL = 0.02f, GROWTH = 3, MOST = 6;
    const VEC3 position = GetPosition();
    const VEC3 from = {position.x, position.y, position.z - m_anim.GetHipHeight() + HEIGHT};
    WALL wall = {};
    VEC3 view = m_aim.point - from;
    VEC3_normalise(&view, &view);
    view.z = 0;
    const VEC3 threat = FindThreat(view);
    WALL above;
    const bool isAimedAt = FindCover(from, view, REACH, &wall),
               isMeant = isAimedAt && wall.distance < FAR && -dot(wall.normal, threat) > HIDES &&
                         !CastCoverProbe(from + VEC3{0, 0, CHEST - HEIGHT}, view, wall.distance + HEIGHT, &above);
    m_nextRing = (m_nextRing + 1) % std::size(m_coversNear);
    for (int32_t ring = 0; ring < static_cast<int32_t>(std::size(m_coversNear)); ++ring)
        if (isAtOnce || ring == m_nextRing)
            SearchCover(ring, from, threat, view);
    const COVER_NEAR& near = *std::ranges::min_element(m_coversNear, {}, &COVER_NEAR::worth);
    const bool isNear = !isMeant && near.worth < COVER_NEAR{}.worth;
    if (isNear)
        wall = near.wall;
    float shift = 0;
    m_cover.isSpotVisible = (isNear || isAimedAt) && !m_water.isWading &&
                            hidesHim([&](float aside) { return GoesOnAt(wall, aside); }, &shift) &&
                            !isOtherWall(wall.normal, std::exchange(m_cover.spotNormal, wall.normal));
    if (!m_cover.isSpotVisible) {
        m_cover.spotFade = 0;
        return;
    }
    m_cover.spot = wall.point + wall.normal * OFF_WALL + VEC3{-wall.normal.y, wall.normal.x, 0} * shift;
    m_cover.spotFade = std::min(m_cover.spotFade + GROWTH * m_frameTime, MOST);
    DrawCoverSpot();
}

/// So high on the wall that the lower edge of the screen stays free. Below 0: it would lie over his state or his weapons.
float PLAYER::GetCoverMarkHeight() const
{
    constexpr float OVER_KNEES = 0.22f, CHEST = 0.9f, STEP = 0.05f, HALF = 0.15f, FREE = -0.3f, MIDDLE = 0.25f, NEAR = 1.6f;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    float height = OVER_KNEES;
    WALL wall;
    VEC3 place = {};
    for (; camera && height < CHEST; height += STEP) {
        const VEC3 mark = m_cover.spot + VEC3{0, 0, height}, edge = mark + VEC3{0, 0, HALF};
        VQ_CAMERA_worldToScreen(camera->GetRenderCamera(), &mark, &place);
        if ((place.z > 0 && place.y > FREE) || !CastCoverProbe(edge + m_cover.spotNormal * STEP, -m_cover.spotNormal, 2 * STEP, &wall))
            break;
    }
    const VEC3 position = GetPosition();
    const bool isAtHand = VEC3_distanceSq(&m_cover.spot, &position) < NEAR * NEAR;
    return isAtHand && place.z > 0 && place.y < FREE && std::abs(place.x) > MIDDLE ? -1 : height;
}

void PLAYER::DrawCoverSpot()
{
    constexpr float SIZE = 3.5f, LIFT = 0.25f;
    constexpr int32_t TURNED = 3;
    constexpr VEC4 COLOUR = {0.75f, 0.95f, 1, 0.85f};
    const float share = std::min(m_cover.spotFade, 1.0f), height = GetCoverMarkHeight();
    if (height < 0)
        return;
    const GAMECONTEXT context = GAMECONTEXT_getCurrent();
    GAMECONTEXT_select(GAMECONTEXT_WORLD);
    VQ_RS_reset();
    VQ_RS_zWriteOff();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_MODULATE);
    const VEC3& normal = m_cover.spotNormal;
    const VEC3 place = m_cover.spot + VEC3{0, 0, height + (1 - share) * LIFT};
    const bool isOnItsHead = (std::abs(normal.x) > std::abs(normal.y) ? normal.x : normal.y) > 0;  // as all marks there
    m_cover.decal.Init(nullptr, m_cover.spotTexture, {place, normal});
    m_cover.decal.Move(place, SIZE * share, isOnItsHead ? TURNED : 0);
    m_cover.decal.Draw(nullptr, COLOUR);
    GAMECONTEXT_select(context);
}

VEC3 PLAYER::GetAlongCover(int32_t side) const
{
    const VEC3 out = ANGLE_getFacing(m_cover.heading);
    return side ? VEC3{-out.y, out.x, 0} : VEC3{out.y, -out.x, 0};
}

/// So far ahead of him, and so high above his feet. A door is no part of the wall: it may open.
bool PLAYER::FindCoverWall(int32_t side, float ahead, float height, WALL* wall) const
{
    constexpr float REACH = 1.1f;
    const VEC3 from = GetPosition() + GetAlongCover(side) * ahead + VEC3{0, 0, height - m_anim.GetHipHeight()};
    return CastCoverProbe(from, -ANGLE_getFacing(m_cover.heading), REACH, wall) && !wall->isDoor;
}

/// Low or high.
bool PLAYER::IsCoverAt(int32_t side, float ahead) const
{
    constexpr float CHEST = 1.2f;
    WALL wall;
    return FindCoverWall(side, ahead, KNEE, &wall) || FindCoverWall(side, ahead, CHEST, &wall);
}

/// Also by the edge of a quay, which reaches to his knees.
bool PLAYER::IsCoverBlocked(int32_t side, float reach) const
{
    constexpr float SHIN = 0.2f;
    WALL beside;
    return CastCoverProbe(GetPosition() + VEC3{0, 0, SHIN - m_anim.GetHipHeight()}, GetAlongCover(side), reach, &beside);
}

/// Near enough to lean out there. Then he knows the step to the place from which he does.
bool PLAYER::HasCoverEdge(int32_t side)
{
    constexpr float STEP = 0.05f, FARTHEST = 1.3f, LEANS_FROM = 0.4f, ROOM = 0.7f;
    float edge = 0;
    while (IsCoverAt(side, edge))
        if ((edge += STEP) > FARTHEST)
            return false;
    m_cover.step = GetAlongCover(side) * (edge - LEANS_FROM);
    return !IsCoverBlocked(side, edge + ROOM);
}

/// Whether the wall goes on where he leans, or where he wants to go. Keeps him at his distance from it.
PLAYER::WALL_TEST PLAYER::ProbeCoverWall(int32_t side, bool isSettling)
{
    constexpr float NEAR = 0.08f, AHEAD = 0.48f, FARTHER = 0.63f, ASIDE = 0.6f, CORNER = 30;
    WALL walls[3], over;
    const auto cast = [&](float ahead, float height, WALL* wall) { return FindCoverWall(side, ahead, height, wall); };
    const bool isFound[] = {cast(AHEAD, KNEE, &walls[0]), cast(AHEAD, m_cover.height, &walls[1]), cast(FARTHER, KNEE, &walls[2])};
    VoteCoverHeight(isFound[0], isFound[1] || cast(NEAR, m_cover.height, &over), isSettling);
    if (IsCoverBlocked(side, ASIDE))
        return WALL_BLOCKED;
    const auto* const found = std::ranges::find(isFound, true);
    if (found == std::end(isFound))
        return NO_WALL;
    const WALL& wall = walls[found - isFound];
    if (isTooSteep(wall.normal))
        return WALL_TOO_STEEP;
    if (ANGLE_difference(ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y), m_cover.heading) > CORNER)
        return WALL_BLOCKED;
    AlignToCover(wall);
    return WALL_FOUND;
}

/// Before he comes to the wall, so that he is no taller than it when he is there.
void PLAYER::MeasureCover()
{
    constexpr float STEP = 0.1f, OFF_WALL = 0.4f;
    const VEC3 floor = {m_cover.spot.x, m_cover.spot.y, GetPosition().z - m_anim.GetHipHeight()},
               from = floor + m_cover.spotNormal * OFF_WALL;
    m_cover.height = LOWEST;
    for (WALL wall; m_cover.height < HIGHEST && CastCoverProbe(from + VEC3{0, 0, m_cover.height}, -m_cover.spotNormal, 2 * OFF_WALL, &wall);)
        m_cover.height += STEP;
    WeighCoverClips();
}

/// How much of the clips for high walls shows.
void PLAYER::WeighCoverClips()
{
    m_cover.height = std::clamp(m_cover.height, LOWEST, HIGHEST);
    m_cover.weight = std::clamp((m_cover.height - LOWEST - 0.25f) * 1.5f, 0.0f, 1.0f);
}

void PLAYER::VoteCoverHeight(bool isLow, bool isHigh, bool isSettling)
{
    constexpr float RISE = 0.72f, FALL = 0.96f, SETTLING = 4.8f;
    constexpr int32_t ENOUGH = 5;
    PLAYER_COVER& cover = m_cover;
    if (isHigh)
        cover.votes = std::clamp(cover.votes + 1, 1, ENOUGH);
    else if (isLow)
        cover.votes = std::clamp(cover.votes - 1, -ENOUGH, -1);
    if (cover.votes == ENOUGH || (isSettling && isHigh))
        cover.height += (isSettling ? SETTLING : RISE) * m_frameTime;
    else if (cover.votes == -ENOUGH)
        cover.height -= FALL * m_frameTime;
    WeighCoverClips();
}

void PLAYER::AlignToCover(const WALL& wall)
{
    constexpr float STANDING = 0.4f, AIMING = 0.48f, TOLERANCE = 0.02f, TURN = 180;
    const float wanted = ANGLE_headingFromVector(-wall.normal.x, -wall.normal.y);
    m_cover.heading = ANGLE_turnTowards(ANGLE_WAY::SHORTER, m_cover.heading, wanted, TURN);
    SetHeading(m_cover.heading);
    const VEC3 out = ANGLE_getFacing(m_cover.heading);
    const float missing = wall.distance - (m_cover.bodyTurn != 0 ? AIMING : STANDING) - dot(m_cover.stepped, out);
    if (std::abs(missing) > TOLERANCE)
        m_anim.SetPosition(GetPosition() - out * (missing * std::min(25 * m_frameTime, 1.0f)));
}
