/// A hall of 40 x 40 m whose floor and walls have 15,000 triangles, for our collision and for others'.
#pragma once
#include <vector>

#include "collision/charactercollider.h"
#include "collision/constraints.h"
#include "world/cells.h"

constexpr float HALL_SIZE = 40, FRAME = 1.0f / 60;
constexpr VEC3 CRATE_SIZE = {0.6f, 0.6f, 0.6f};

struct HALL_MESH {
    std::vector<VEC3> vertices;
    std::vector<IndexedTriangle> triangles;
};
HALL_MESH HALL_makeMesh(int squares);  ///< So many along a side; one makes a plain floor.
std::vector<VEC3> HALL_placeCrates(int count);
std::vector<VEC3> HALL_placeWalkers(int count);
VEC3 HALL_getWay(int walker, int frame);  ///< A metre; each turns now and then.

class BENCH_CRATE : public LOOSE_OBJECT
{
public:
    BENCH_CRATE(ENTITY_MANAGER& manager, const VEC3& place);
    void Update(float seconds) override { SyncFromBody(seconds); }
    VEC3 GetPosition() const override { return body->position; }
};

class BENCH_WALKER : public CELLENTITY
{
public:
    BENCH_WALKER(ENTITY_MANAGER& manager, const VEC3& feet);
    void Update(float) override {}
    VEC3 GetPosition() const override { return feet + VEC3{0, 0, 1}; }
    CharacterCollider* GetCollider() override { return &collider; }
    bool HitTest(const VEC3& start, const VEC3& end, const Projectile* bullet, HIT_RESULT* result) override;
    void Walk(const VEC3& way);

    VEC3 feet;
    CharacterCollider collider;
    FLOOR_PROBE floor;
};

/// The hall as a cell of ours, with crates and walkers in it.
struct HALL {
    HALL(int squares, int crates, int walkers);
    ~HALL();

    CELL* cell;
    ENTITY_MANAGER things{"things", sizeof(BENCH_CRATE), 512, 64}, people{"people", sizeof(BENCH_WALKER), 64, 64};
    std::vector<BENCH_CRATE*> crates;
    std::vector<BENCH_WALKER*> walkers;
};
