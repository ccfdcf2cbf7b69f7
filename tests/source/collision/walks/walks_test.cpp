// Long walks through the sample game's levels, among loose things.
#include <random>
#include <set>

#include "collision/charactercollider.h"
#include "collision/constraints.h"
#include "collision/segmentcollider.h"
#include "tests/support/whole_game_test.h"
#include "world/cell.h"
#include "world/cell_section.h"
#include "world/portal.h"

namespace {

constexpr float FRAME = 1.0f / 60;

/// Goes where he likes for a while, then elsewhere.
class WALKER : public CELLENTITY
{
public:
    WALKER(ENTITY_MANAGER& manager, const VEC3& feet, uint32_t seed)
        : CELLENTITY(manager, HASHNAME()), feet(feet), m_random(seed)
    {
        type = CELLENTITY_NPC;
        collider.capsule.radius = 0.4f;
        collider.capsule.length = 0.95f;
        collider.axis = CharacterCollider::AXIS_Z;
        collider.shapeOffset = {0, 0, 1.07f};
        SetCell(CELL::FindByPosition(GetPosition()));
    }
    void Update(float seconds) override
    {
        if ((m_timeLeft -= seconds) < 0)
            Decide();
        MTX upright;
        MTX_identity(&upright);
        VEC3 wanted = feet + way * seconds;
        collider.Move(this, upright, &wanted);
        feet = {wanted.x, wanted.y, feet.z};
        UpdateCell(GetPosition());
        if (CELL::ProbeFloor(m_floor, *this, &feet))
            feet.z = m_floor.height;
    }
    VEC3 GetPosition() const override { return feet + VEC3{0, 0, 1}; }
    CharacterCollider* GetCollider() override { return &collider; }

    VEC3 feet, way = {};
    CharacterCollider collider;

private:
    void Decide()
    {
        const auto roll = [&](float low, float high) { return std::uniform_real_distribution(low, high)(m_random); };
        const float heading = roll(0, 2 * MATH_PI), speed = roll(0, 1) < 0.2f ? 8.0f : 3.0f;
        way = VEC3{std::sin(heading), std::cos(heading), 0} * speed;
        m_timeLeft = roll(0.3f, 3);
    }

    std::mt19937 m_random;
    FLOOR_PROBE m_floor;
    float m_timeLeft = 0;
};

class WalkTest : public WholeGameTest
{
protected:
    void Step()
    {
        ENTITY_setStamp(ENTITY_getStamp() + 1);
        CELL::Update(FRAME);
        CONSTRAINTS::Update(FRAME);
    }

    ENTITY_MANAGER m_walkers{"walkers", sizeof(WALKER), 32, 32};
};

TEST_F(WalkTest, StayInRoomsAndOutOfWalls)
{
    constexpr int MINUTES = 2;
    static constexpr struct {
        const char* level;
        VEC3 start;
    } WALKS[] = {{"places/test", {0, 6, 0}}, {"places/docks/m02", {0, 0, 0}}, {"places/breakwater/m19", {0, 3, 0}}};
    for (const auto& [level, start] : WALKS) {
        ASSERT_TRUE(OpenLevel(level, 1));
        for (CELL& cell : CELL::GetAll())
            cell.flags |= CELL_ACTIVE | CELL_PRESENT;
        WALKER& walker = *m_walkers.CreateEntity<WALKER>(start, 7u);
        std::set<const CELL*> visited;
        VEC3 corner = walker.feet;
        float farthest = 0;
        for (int frame = 0; frame < MINUTES * 3600; ++frame) {
            const VEC3 before = walker.GetPosition();
            Step();
            ASSERT_TRUE(walker.cell && CELL::FindByPosition(walker.GetPosition())) << level << frame;
            ASSERT_FALSE(
                SEGMENTCOLLIDER().IntersectSegment({before, walker.GetPosition(), walker.cell, 0, SEEN_BY_NONE}))
                << level << " frame " << frame << " at " << before.x << " " << before.y;
            visited.insert(walker.cell);
            // Within 20 s some of his wishes lead away from whatever is in the way.
            if (frame % 1200 == 0) {
                EXPECT_TRUE(frame == 0 || farthest > 0.5f) << level << " stuck at " << corner.x << " " << corner.y;
                corner = walker.feet;
                farthest = 0;
            }
            farthest = std::max(farthest, std::hypot(walker.feet.x - corner.x, walker.feet.y - corner.y));
        }
        EXPECT_GT(visited.size(), 1u) << level;
        walker.Destroy();
    }
}

/// In the store room, 5.6 x 6.6 m with crates, and before its door.
TEST_F(WalkTest, ACrowdKeepsApart)
{
    constexpr int MINUTES = 1;
    ASSERT_TRUE(OpenLevel("places/test", 1));
    std::vector<WALKER*> crowd;
    for (uint32_t i = 0; i < 20; ++i) {
        const VEC3 place = {7.9f + 0.9f * static_cast<float>(i % 4), 13.9f + 0.95f * static_cast<float>(i / 4), 0};
        crowd.push_back(m_walkers.CreateEntity<WALKER>(place, i));
    }
    int outside = 0, squeezed = 0;
    for (int frame = 0; frame < MINUTES * 3600; ++frame) {
        std::vector<VEC3> before;
        for (const WALKER* walker : crowd)
            before.push_back(walker->GetPosition());
        Step();
        for (size_t i = 0; i < crowd.size(); ++i) {
            const WALKER& walker = *crowd[i];
            ASSERT_FALSE(
                SEGMENTCOLLIDER().IntersectSegment({before[i], walker.GetPosition(), walker.cell, 0, SEEN_BY_NONE}))
                << "frame " << frame << " at " << before[i].x << " " << before[i].y;
            outside += walker.feet.x < 7;
            for (size_t j = 0; j < i; ++j) {
                const VEC3 way = walker.feet - crowd[j]->feet;
                const float distance = std::hypot(way.x, way.y);
                if (frame > 0)  // they begin a little too near
                    squeezed += distance < 0.78f;
                ASSERT_GT(distance, 0.5f) << "frame " << frame;
            }
        }
    }
    EXPECT_LT(squeezed, 10) << "between a barrel, a wall and a third it happens for moments";
    EXPECT_GT(outside, 0) << "some have left";
    for (WALKER* walker : crowd)
        walker->Destroy();
}

}  // namespace
