// What a level's thousand entities cost. The aims: a pass takes 5 ns for each more than the virtual call, and neither
// leaving a place nor finding one by name depends on how many there are.
#include <string>
#include <unordered_map>
#include <vector>

#include "base/startup/startup.h"
#include "bench/support/comparison.h"
#include "world/entity.h"
#if __has_include(<boost/intrusive/list.hpp>)
#include <boost/intrusive/list.hpp>
#define HAS_BOOST
#endif

namespace {

constexpr int COUNT = 1000, STEP = 7;  // through the entities, to visit them out of order

class SAMPLE : public ENTITY
{
public:
    using ENTITY::ENTITY;
    void Update(float seconds) override { m_age += seconds; }
    VEC3 GetPosition() const override { return {}; }

private:
    float m_age = 0;
};

std::string makeName(int number)
{
    return "entity " + std::to_string(number);
}

struct ENTITIES {
    ENTITIES()
    {
        for (int i = 0; i < COUNT; ++i) {
            list.push_back(manager.CreateEntity<SAMPLE>(makeName(i).c_str()));
            list.back()->SetLocation(&location);
        }
    }

    ENTITY_MANAGER manager{"samples", sizeof(SAMPLE), COUNT, 0};
    ENTITY_LOCATION location;
    std::vector<SAMPLE*> list;
};

ENTITIES& getEntities()
{
    static ENTITIES* const s_entities = (PLATFORM_openAll(), new ENTITIES);
    return *s_entities;
}

// ---- Update them all ------------------------------------------------------------------------------------------------

void updateLocation(benchmark::State& state)
{
    ENTITIES& entities = getEntities();
    int32_t stamp = 0;
    for (auto _ : state)
        entities.location.Update(0.1f, ++stamp);
}

void updateVector(benchmark::State& state)
{
    const std::vector<SAMPLE*>& list = getEntities().list;
    for (auto _ : state)
        for (SAMPLE* entity : list)
            entity->Update(0.1f);
}

// ---- Leave and come back --------------------------------------------------------------------------------------------

void leaveLocation(benchmark::State& state)
{
    ENTITIES& entities = getEntities();
    int next = 0;
    for (auto _ : state) {
        entities.list[next]->SetLocation(&entities.location);
        next = (next + STEP) % COUNT;
    }
}

#ifdef HAS_BOOST
struct NODE : boost::intrusive::list_base_hook<> {};

void leaveBoost(benchmark::State& state)
{
    std::vector<NODE> nodes(COUNT);
    boost::intrusive::list<NODE> list(nodes.begin(), nodes.end());
    int next = 0;
    for (auto _ : state) {
        list.erase(list.iterator_to(nodes[next]));
        list.push_front(nodes[next]);
        next = (next + STEP) % COUNT;
    }
    list.clear();
}
#else
constexpr void (*leaveBoost)(benchmark::State&) = nullptr;
#endif

// ---- Find by name ---------------------------------------------------------------------------------------------------

template<class FIND>
void findNames(benchmark::State& state, FIND find)
{
    std::vector<std::string> names;
    for (int i = 0; i < COUNT; ++i)
        names.push_back(makeName(i));
    int next = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(find(names[next]));
        next = (next + STEP) % COUNT;
    }
}

void findInManager(benchmark::State& state)
{
    const ENTITY_MANAGER& manager = getEntities().manager;
    findNames(state, [&](const std::string& name) { return manager.FindEntity(name.c_str()); });
}

void findInMap(benchmark::State& state)
{
    std::unordered_map<std::string, ENTITY*> map;
    for (SAMPLE* entity : getEntities().list)
        map[entity->GetName()] = entity;
    findNames(state, [&](const std::string& name) { return map.find(name)->second; });
}

const COMPARISON s_update("update 1000 entities",
                          {{"ENTITY_LOCATION", updateLocation}, {"vector of pointers", updateVector}});
const COMPARISON s_leave("one of 1000 leaves and comes back",
                         {{"ENTITY_LOCATION", leaveLocation}, {"boost::intrusive::list", leaveBoost}});
const COMPARISON s_find("find one of 1000 by name",
                        {{"ENTITY_MANAGER", findInManager}, {"std::unordered_map", findInMap}});

}  // namespace
