/// Tests of minds take place on the test level's course, without its people: a free lane of 34 m in its west, from north to
/// south, and beside it two walls, low and high, with nodes round them and covers at them. A mounted gun looks north.
#pragma once
#include "base/maths/random.h"
#include "tests/support/people_test.h"

constexpr char COURSE_NODES[] = R"(
[navnode lane_n]
set = course
pos = -6 -6 0
link1 = lane_s
link2 = nw
[navnode lane_s]
set = course
pos = -6 -20 0
link1 = lane_n
link2 = sw
[navnode nw]
set = course
pos = 4 -12 0.15
link1 = lane_n
link2 = w
link3 = low_n
[navnode w]
set = course
pos = 4 -16 0.15
link1 = nw
link2 = sw
link3 = low_s
link4 = high_n
[navnode sw]
set = course
pos = 4 -20 0.15
link1 = lane_s
link2 = w
link3 = high_s
[navnode ne]
set = course
pos = 10 -12 0.15
link1 = low_n
link2 = e
[navnode e]
set = course
pos = 10 -16 0.15
link1 = ne
link2 = low_s
link3 = high_n
[navnode low_n]
set = course
pos = 7 -12.85 0.15
link1 = nw
link2 = ne
cover_over = on
cover_range_minus = -60
cover_range_plus = 60
[navnode low_s]
set = course
pos = 7 -14.75 0.15
link1 = w
link2 = e
cover_over = on
cover_angle = 180
cover_range_minus = -60
cover_range_plus = 60
cover_width = 2
[navnode high_n]
set = course
pos = 8.7 -16.85 0.15
link1 = w
link2 = e
cover_stand_left = on
cover_range_minus = -60
cover_range_plus = 60
[navnode high_s]
set = course
pos = 5.3 -18.75 0.15
link1 = sw
cover_stand_left = on
cover_angle = 180
cover_range_minus = -60
cover_range_plus = 60
[navnode gun]
set = gun
pos = 12.5 -16.9 1.4
cover_stand = on
fixed_gun = on
furn_object = course_gun
cover_angle = 180
cover_range_minus = -90
cover_range_plus = 90
)";

class CourseTest : public PeopleTest
{
protected:
    static constexpr float LANE = -6;
    static constexpr VEC3 AWAY = {0, 20, 1};  ///< Behind walls and doors.

    CourseTest()
    {
        RAND_seed(1);
        RemovePeople();
        MAIN_getPlayer()->SetPosition(AWAY, 0);
        AddEntities(COURSE_NODES);
    }
    /// He is there wherever the player is.
    static NPC& Make(const std::string& name, const std::string& lines)
    {
        return PeopleTest::Make(name, "always_on = on\n" + lines);
    }
    static void PutPlayer(float x, float y) { MAIN_getPlayer()->SetPosition({x, y, 1}, 0); }
};
