// Which wall the cover button takes, and the mark there.
#include <algorithm>
#include <cmath>

#include "cameras/camera.h"
#include "npcs/npc.h"
#include "player/player.h"
#include "render/cameras/cameras.h"
#include "render/state/renderstate.h"
#include "scenery/gamecontext.h"
#include "world/iterate.h"

namespace {

constexpr float OFF_WALL = 0.4f;   ///< There he stands.
constexpr float THIN = 0.25f;       ///< So wide is he there.
constexpr float HALF_MARK = 0.15f;  ///< Half as wide and high as the sign.

/// He looks round a corner at another wall.
bool isOtherWall(const VEC3& normal, const VEC3& before)
{
    constexpr float CORNER = 25;
    return ANGLE_difference(ANGLE_headingFromVector(normal.x, normal.y), ANGLE_headingFromVector(before.x, before.y)) > CORNER;
}

/// Not at the picture's edge, nor behind the eye.
bool isInPicture(const VEC3& point)
{
    constexpr float HALF_WIDTH = 0.7f;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const VEC3 way = camera ? point - camera->GetPosition() : VEC3{};
    return camera && std::abs(dot(way, MTX_getRow(camera->GetMatrix(), 0))) < HALF_WIDTH * dot(way, MTX_getRow(camera->GetMatrix(), 2));
}

VEC3 flatten(VEC3 way)
{
    way.z = 0;
    VEC3_normalise(&way, &way);
    return way;
}

}  // namespace

/// In his room, or beside it. Null: there is none.
const NPC* PLAYER::FindNearestEnemy(const VEC3& place, float distance, float heading, float widest) const
{
    float nearest = distance * distance;
    const NPC* found = nullptr;
    if (!cell)
        return nullptr;
    CELLENTITY_ITERATE people(cell, ITERATE_TYPE | ITERATE_NEIGHBOURS, CELLENTITY_NPC);
    while (const CELLENTITY* entity = people.Next()) {
        const auto& npc = static_cast<const NPC&>(*entity);
        const VEC3 there = npc.GetPosition(), way = there - place;
        if (VEC3_lengthSq(&way) >= nearest || !npc.IsActive() || npc.IsDead() || !npc.IsHostile() ||
            ANGLE_difference(ANGLE_headingFromVector(-way.x, -way.y), heading) > widest)
            continue;
        nearest = VEC3_lengthSq(&way);
        found = &npc;
    }
    return found;
}

/// Where shots may come from. Whether he is looked for, or may soon be.
bool PLAYER::FindThreat(VEC3* threat) const
{
    constexpr float FAR = 50, CALM_FAR = 25, NEAR = 12;
    const NPC* const enemy = FindNearestEnemy(GetPosition(), FAR);
    if (!enemy)
        return false;
    const VEC3 way = enemy->GetPosition() - GetPosition();
    const bool isCalm = enemy->brain.IsCalm();
    if (!isCalm || VEC3_length(&way) < CALM_FAR)
        *threat = flatten(way);
    return !isCalm || VEC3_length(&way) < NEAR;
}

/// In the world. 0: it rests.
VEC3 PLAYER::GetStickWay() const
{
    constexpr float PUSHED = 0.5f;
    const MTX& camera = CAMERAS::GetPlayerCamera()->GetMatrix();
    const PLAYER_STICK stick = ReadStick();
    const VEC3 way = flatten(MTX_getRow(camera, 0) * -stick.x - flatten(MTX_getRow(camera, 2)) * stick.y);
    return std::hypot(stick.x, stick.y) > PUSHED ? way : VEC3{};
}

/// Where he runs, or else looks.
PLAYER::COVER_WISH PLAYER::FindCoverWish() const
{
    constexpr float HEIGHT = 0.5f;
    const VEC3 position = GetPosition(), run = GetStickWay();
    const VEC3 sight = flatten(MTX_getRow(CAMERAS::GetPlayerCamera()->GetMatrix(), 2));
    const bool isRunning = VEC3_lengthSq(&run) > 0;
    COVER_WISH wish = {.from = {position.x, position.y, position.z - m_anim.GetHipHeight() + HEIGHT},
                       .run = isRunning ? run : sight,
                       .view = sight,
                       .threat = sight,
                       .isRunning = isRunning};
    wish.isInDanger = FindThreat(&wish.threat);
    return wish;
}

bool PLAYER::GoesOnAt(const WALL& wall, float aside) const
{
    constexpr float ROOM = 0.5f, SAME = 0.9f;  // nobody leans on a barrel
    const VEC3 place = wall.point + VEC3{-wall.normal.y, wall.normal.x, 0} * aside;
    WALL next;
    return FindCover(place + wall.normal * ROOM, -wall.normal, 2 * ROOM, &next) && dot(next.normal, wall.normal) > SAME;
}

bool PLAYER::IsHighCover(const WALL& wall) const
{
    constexpr float CHEST = 0.9f;
    return IsWallAt(wall.point + VEC3{0, 0, CHEST}, wall.normal);
}

/// He stands so that it does not end behind him; at a high one near its end, where he can lean out. That is no corner of the
/// room, nor where the leaf of a door is. False: it is too narrow, like the post of a door.
bool PLAYER::CentreAtCover(COVER_NEAR& cover) const
{
    constexpr float HALF = 0.4f, STEP = 0.1f, NARROW = 0.25f, POST = 0.55f, END = 1.3f, STAYS = 0.2f, ROOM = 0.7f;
    const WALL& wall = cover.wall;
    const VEC3 along = {-wall.normal.y, wall.normal.x, 0};
    const float reach = cover.isHigh ? END : HALF;
    float ends[2] = {};
    bool isOpen[2] = {};
    for (const int32_t side : {0, 1}) {
        const float sign = side ? 1 : -1;
        while (ends[side] < reach && GoesOnAt(wall, sign * (ends[side] + STEP)))
            ends[side] += STEP;
        WALL beside;
        isOpen[side] = cover.isHigh && ends[side] < reach &&
                       !CastCoverProbe(wall.point + wall.normal * OFF_WALL, along * sign, ends[side] + ROOM, &beside);
    }
    const float left = ends[0], right = ends[1], toLeft = HALF - left, toRight = right - HALF;
    const float before = std::clamp(dot(m_cover.spot - wall.point, along), -STAYS, STAYS);  // the mark does not hop
    cover.isEndless = cover.isHigh && !isOpen[0] && !isOpen[1];
    if (left + right <= 2 * HALF)
        cover.shift = (right - left) / 2;
    else if (isOpen[0] || isOpen[1])
        cover.shift = !isOpen[1] || (isOpen[0] && left + before < right) ? toLeft : toRight;
    else
        cover.shift = std::max(toLeft, 0.0f) + std::min(toRight, 0.0f);
    return left + right > (cover.isHigh ? POST : NARROW);
}

/// The less the better: near, ahead of him, and against whom he fights.
float PLAYER::WeighCover(const WALL& wall, const COVER_WISH& wish) const
{
    constexpr float NEVER = 1e6f, START = 0.5f, TURN = 30, SECOND = 25, OPEN = 3, MEANT = 1.5f, UNSEEN = 2.5f, BESIDE = 0.7f,
                    MOST_BESIDE = 2.5f, UNDER_FIRE = 3, SAME = 0.5f, STAYS = 0.75f;
    const VEC3 way = wall.point + wall.normal * OFF_WALL - wish.from;
    const float distance = std::hypot(way.x, way.y);
    const bool isSeen = isInPicture(wall.point);
    if (distance > (!isSeen ? BESIDE : wish.isInDanger ? UNDER_FIRE : NEVER))
        return NEVER;  // he goes nowhere that he has not seen marked, and in a fight not across the open
    const VEC3 there = flatten(wall.point - wish.from);
    const auto getTurn = [&](const VEC3& wanted) { return std::acos(std::clamp(dot(there, wanted), -1.0f, 1.0f)) * TO_DEGREES; };
    const float turn = std::min(getTurn(wish.run), getTurn(wish.view) + SECOND) / TURN;
    const bool isBeside = !wish.isRunning && distance < BESIDE;  // then he need not look there
    const float hides = std::clamp(0.5f - dot(wall.normal, wish.threat), 0.0f, 1.0f);
    const float detour = std::min(1 + turn * turn, isBeside ? MOST_BESIDE : NEVER);
    const float danger = std::lerp(std::min(MEANT + turn, OPEN), 1.0f, hides);  // what he looks at is what he wants
    const bool isMarked = m_cover.spotFade > 0 && VEC3_distanceSq(&wall.point, &m_cover.spot) < SAME * SAME;
    return (distance + START) * detour * danger * (isSeen || isBeside ? 1 : UNSEEN) * (isMarked ? STAYS : 1);
}

/// Low walls are better than high ones, and those better if they end near him: there he can aim. Stops at the limit.
bool PLAYER::IsBetterCover(COVER_NEAR& cover, const VEC3& from, float limit) const
{
    constexpr float HIGH = 1.5f, ENDLESS = 5;
    const WALL& wall = cover.wall;
    cover.isHigh = IsHighCover(wall);
    if (cover.worth * (cover.isHigh ? HIGH : 1) >= limit || !CentreAtCover(cover))
        return false;
    cover.worth *= cover.isEndless ? ENDLESS : cover.isHigh ? HIGH : 1;
    return cover.worth < limit && IsCoverFree(cover, from);
}

/// Nothing stands there, nor on his way: no low crate either, no table, and no closed door with a crack between its leaves.
bool PLAYER::IsCoverFree(const COVER_NEAR& cover, const VEC3& from) const
{
    constexpr VEC3 KNEES = {0.07f, 0.07f, -0.2f}, HIPS = {-0.07f, -0.07f, 0.3f};
    const VEC3& normal = cover.wall.normal;
    const VEC3 place = cover.wall.point + normal * OFF_WALL, stand = place + VEC3{-normal.y, normal.x, 0} * cover.shift;
    const auto isFree = [&](const VEC3& start, const VEC3& end) {
        WALL other;
        return !CastCoverProbe(start, end - start, 1, &other);
    };
    return isFree(from, place) && isFree(from + KNEES, stand + KNEES) && isFree(from + HIPS, stand + HIPS);
}

/// Before him, or with some steps back; and where the mark is now.
void PLAYER::SearchCover(int32_t ring, const COVER_WISH& wish)
{
    constexpr float NEAR = 6, BACK = 0.7f;
    constexpr float TURNS[] = {0, 8, -8, 16, -16, 25, -25, 36, -36, 50, -50, 68, -68, 90, -90};
    const float heading = ANGLE_headingFromVector(-wish.run.x, -wish.run.y);
    const VEC3 from = wish.from - wish.run * (BACK * static_cast<float>(ring));
    COVER_NEAR found[std::size(TURNS) + 1];
    const size_t wayCount = std::size(TURNS) + (m_cover.spotFade > 0);
    for (size_t i = 0; i < wayCount; ++i) {
        const VEC3 way = i < std::size(TURNS) ? ANGLE_getFacing(heading + TURNS[i]) : flatten(m_cover.spot - from);
        if (WALL wall; FindCover(from, way, NEAR, &wall))
            found[i] = {wall, WeighCover(wall, wish)};
    }
    COVER_NEAR& best = m_coversNear[ring];
    best = {};
    for (;;) {  // a closer look costs more: the likely ones first
        COVER_NEAR& next = *std::ranges::min_element(found, {}, &COVER_NEAR::worth);
        if (next.worth >= best.worth)
            return;
        if (IsBetterCover(next, wish.from, best.worth))
            best = next;
        next.worth = COVER_NEAR{}.worth;
    }
}

/// The mark on the wall where he would stand. What is ahead is searched in each frame, what is behind him in turns; when he
/// wants to go there, he does so at once.
void PLAYER::UpdateCoverSpot(bool isAtOnce)
{
    constexpr float OFF = 0.02f, GROWTH = 3, MOST = 6, IN_DANGER = 0.9f, IN_PEACE = 0.45f;
    m_cover.isSpotVisible = false;
    if (!CAMERAS::GetPlayerCamera() || m_water.isWading)
        return;
    const COVER_WISH wish = FindCoverWish();
    m_nextRing = m_nextRing % (std::ssize(m_coversNear) - 1) + 1;
    for (int32_t ring = 0; ring < std::ssize(m_coversNear); ++ring)
        if (isAtOnce || ring == 0 || ring == m_nextRing)
            SearchCover(ring, wish);
    const COVER_NEAR& near = *std::ranges::min_element(m_coversNear, {}, &COVER_NEAR::worth);
    const WALL& wall = near.wall;
    m_cover.isSpotVisible = near.worth < COVER_NEAR{}.worth;
    if (!m_cover.isSpotVisible) {
        m_cover.spotFade = 0;
        return;
    }
    if (isOtherWall(wall.normal, m_cover.spotNormal))
        m_cover.spotFade = 0;
    const float strength = wish.isInDanger ? IN_DANGER : IN_PEACE;
    m_cover.spotStrength += std::clamp(strength - m_cover.spotStrength, -m_frameTime, m_frameTime);
    m_cover.spotNormal = wall.normal;
    m_cover.spot = wall.point + wall.normal * OFF + VEC3{-wall.normal.y, wall.normal.x, 0} * near.shift;
    m_cover.spotFade = std::min(m_cover.spotFade + GROWTH * m_frameTime, MOST);
    DrawCoverSpot();
}

/// Whole on the wall, and so high that the lower edge of the screen stays free. Below 0: it would lie over his state or his
/// weapons.
float PLAYER::GetCoverMarkHeight() const
{
    constexpr float OVER_KNEES = 0.22f, CHEST = 0.9f, STEP = 0.05f, FREE = -0.3f, MIDDLE = 0.25f, NEAR = 1.6f;
    const CAMERA* const camera = CAMERAS::GetPlayerCamera();
    const auto isOnWall = [this](float height) {
        WALL wall;
        const VEC3 edge = m_cover.spot + VEC3{0, 0, height + HALF_MARK};
        return CastCoverProbe(edge + m_cover.spotNormal * STEP, -m_cover.spotNormal, 4 * STEP, &wall);
    };
    float height = OVER_KNEES;
    while (height > STEP && !isOnWall(height))
        height -= STEP;
    VEC3 place = {};
    for (; camera; height += STEP) {
        const VEC3 mark = m_cover.spot + VEC3{0, 0, height};
        VQ_CAMERA_worldToScreen(camera->GetRenderCamera(), &mark, &place);
        if ((place.z > 0 && place.y > FREE) || height > CHEST || !isOnWall(height + STEP))
            break;
    }
    const VEC3 position = GetPosition();
    const bool isAtHand = VEC3_distanceSq(&m_cover.spot, &position) < NEAR * NEAR;
    return isAtHand && place.z > 0 && place.y < FREE && std::abs(place.x) > MIDDLE ? -1 : height;
}

/// Where he would hide the mark from the eye it is beside him, as far as the wall reaches.
VEC3 PLAYER::GetCoverMarkPlace() const
{
    constexpr float HALF = 0.4f, FARTHEST = 0.8f, STEEP = 0.5f;
    const CAMERA& camera = *CAMERAS::GetPlayerCamera();
    const VEC3 left = MTX_getRow(camera.GetMatrix(), 0), ahead = MTX_getRow(camera.GetMatrix(), 2);
    const VEC3 him = GetPosition() - camera.GetPosition(), mark = m_cover.spot - camera.GetPosition();
    const float depth = dot(mark, ahead), itsDepth = dot(him, ahead);
    const float free = (dot(him, left) - HALF) / itsDepth, hidden = dot(mark, left) / depth - free;
    if (itsDepth <= 0 || depth <= itsDepth || hidden <= 0 || hidden > 2 * HALF / itsDepth)
        return m_cover.spot;
    const VEC3 along = {-m_cover.spotNormal.y, m_cover.spotNormal.x, 0};
    const float slant = dot(along, left), aside = std::abs(slant) > STEEP ? -hidden * depth / slant : 0;
    const bool isOnWall = std::abs(aside) < FARTHEST && GoesOnAt({.point = m_cover.spot, .normal = m_cover.spotNormal}, aside + std::copysign(HALF_MARK, aside));
    return isOnWall ? m_cover.spot + along * aside : m_cover.spot;
}

/// Flat on a wall that one looks along it would be a line: there it turns to the eye, as if on a hinge.
MTX PLAYER::PlaceCoverMark(const VEC3& mark) const
{
    constexpr float WIDEST = 50;
    const VEC3 way = mark - CAMERAS::GetPlayerCamera()->GetPosition(), normal = m_cover.spotNormal;
    const float heading = ANGLE_headingFromVector(-normal.x, -normal.y);
    const float aside = std::remainder(ANGLE_headingFromVector(way.x, way.y) - heading, 360.0f);
    const float turn = aside - std::clamp(aside, -WIDEST, WIDEST);
    const VEC3 out = ANGLE_getFacing(heading + turn), place = mark + normal * (HALF_MARK * std::sin(std::abs(turn) * TO_RADIANS));
    return {{{-out.y, out.x, 0, 0}, {-out.x, -out.y, 0, 0}, {0, 0, 1, 0}, {place.x, place.y, place.z, 1}}};
}

void PLAYER::DrawCoverSpot()
{
    constexpr float SIZE = 3.5f, LIFT = 0.25f, NEAR = 2.2f;
    const VEC4 colour = {0.35f, 0.8f, 1, m_cover.spotStrength};
    const float share = std::min(m_cover.spotFade, 1.0f), height = GetCoverMarkHeight();
    if (height < 0)
        return;
    const GAMECONTEXT context = GAMECONTEXT_getCurrent();
    GAMECONTEXT_select(GAMECONTEXT_WORLD);
    VQ_RS_reset();
    VQ_RS_zWriteOff();
    VQ_RS_setBlendMode(VQ_BLEND_ALPHA);
    VQ_RS_setTexBlend(0, VQ_TEX_BLEND_MODULATE);
    const VEC3 place = GetCoverMarkPlace() + VEC3{0, 0, height + (1 - share) * LIFT};
    const VEC3 way = place - CAMERAS::GetPlayerCamera()->GetPosition();  // it never fills the picture
    m_cover.decal.Init(nullptr, m_cover.spotTexture, {{}, {0, -1, 0}, SIZE * share * std::min(VEC3_length(&way) / NEAR, 1.0f)});
    const MTX matrix = PlaceCoverMark(place);
    m_cover.decal.Draw(&matrix, colour);
    GAMECONTEXT_select(context);
}

