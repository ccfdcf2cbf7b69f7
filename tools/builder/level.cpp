/*
 * Turns the text of a level into the files of its cells. BUILD_level reads and checks the text and
 * gets rooms whose sides are cut at their own holes. It takes the barriers and the collision mesh
 * from these, then builds the rooms anew with shared corners for the light and the models. The
 * steps share the objects of the scene, where a cell owns a run that starts with its room, so
 * nothing may insert or remove objects between them. When a step returns false, files added before
 * it stay in the list.
 */
#include "tools/builder/level.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <span>

#include "tools/builder/bytewriter.h"
#include "tools/builder/cellportwriter.h"
#include "tools/builder/collision.h"
#include "tools/builder/cutscenecheck.h"
#include "tools/builder/levelcheck.h"
#include "tools/builder/mesh.h"
#include "tools/builder/obstacles.h"
#include "tools/builder/octree.h"
#include "tools/builder/peoplecheck.h"
#include "tools/builder/report.h"
#include "tools/builder/scriptcheck.h"
#include "tools/builder/sections.h"
#include "tools/builder/shapes.h"
#include "tools/builder/surface.h"
#include "tools/builder/views.h"
#include "world/instance_file.h"

namespace {

// ---- Rooms ----------------------------------------------------------------------------------------------------------

/// The places where the side begins, ends, or is cut.
std::vector<float> findCuts(const MODEL_BOX& side, std::span<const MODEL_BOX> edges, AXIS axis)
{
    // The comparison is strict, so edges outside the side or on its rim add nothing. A side from 0
    // to 6 with edges at 2, 4 and 9 gives 0, 2, 4 and 6.
    std::vector<float> cuts = {side.minimum.*axis, side.maximum.*axis};
    for (const MODEL_BOX& edge : edges)
        for (const float cut : {edge.minimum.*axis, edge.maximum.*axis})
            if (cut > side.minimum.*axis && cut < side.maximum.*axis)
                cuts.push_back(cut);
    // Only equal neighbours are dropped, so sorting comes first. A cut that stood twice would give
    // a strip without width.
    std::ranges::sort(cuts);
    cuts.erase(std::ranges::unique(cuts).begin(), cuts.end());
    return cuts;
}

// Takes the first component that is not zero and ignores its sign. It expects a direction along
// one axis.
AXIS getAxis(const VEC3& direction)
{
    return direction.x != 0 ? &VEC3::x : direction.y != 0 ? &VEC3::y : &VEC3::z;
}

/// Adds the sides of a room, seen from inside, as rectangles.
struct ROOM_BUILDER {
    // Sides are added to what the object already holds, so whoever builds a room twice must clear
    // it in between.
    MODEL_OBJECT& room;
    std::vector<MODEL_BOX> edges;  ///< Where all sides are cut. None: each at its own holes.

    void AddSide(const MODEL_BOX& box, const BOX_SIDE& side, const BOX_MATERIAL& material,
                 std::span<const MODEL_BOX> holes = {}) const
    {
        // The cuts make a grid, and a part is left out when its middle lies in a hole. A wall 6
        // wide and 4 high, with a door from 2 to 4 that is 2.8 high, has the columns 0, 2, 4, 6
        // and the rows 0, 2.8, 4: of six parts one is open, and five are added.
        const AXIS along = getAxis(side.right), up = getAxis(side.up);
        // The cuts may come from the whole room, but what is open depends on the holes of this
        // side alone. So edges, when set, must include these holes; otherwise a part could be half
        // open and be judged by its middle.
        const std::span<const MODEL_BOX> cuts = edges.empty() ? holes : edges;
        const std::vector<float> columns = findCuts(box, cuts, along), rows = findCuts(box, cuts, up);
        for (size_t column = 1; column < columns.size(); ++column) {
            for (size_t row = 1; row < rows.size(); ++row) {
                MODEL_BOX part = box;
                part.minimum.*along = columns[column - 1];
                part.maximum.*along = columns[column];
                part.minimum.*up = rows[row - 1];
                part.maximum.*up = rows[row];
                const VEC3 middle = part.GetCentre();
                const auto isOpen = [&](const MODEL_BOX& hole) {
                    return middle.*along > hole.minimum.*along && middle.*along < hole.maximum.*along &&
                           middle.*up > hole.minimum.*up && middle.*up < hole.maximum.*up;
                };
                if (std::ranges::none_of(holes, isOpen))
                    BUILD_addSide(room, part, true, side, material);
            }
        }
    }

    /// The door's way from the room to the middle of the wall. Above a low wall it has no frame.
    void AddPassage(const MODEL_BOX& passage, const LEVEL_SIDE& wall, float wallTop, const BOX_MATERIAL& floor) const
    {
        // With the floor at 0, a door 2.8 high in a wall of 1.4 gets sides up to 1.4 and nothing
        // overhead; in a wall of 3.5 it gets both.
        MODEL_BOX frame = passage;
        frame.maximum.z = std::min(passage.maximum.z, wallTop);
        for (const BOX_SIDE& side : BOX_SIDES) {
            // The floor of the room goes on through the wall. The two ends of the passage, which
            // face the same way as the wall or against it, get no side, or nobody could pass.
            if (side.outward.z < 0)
                AddSide(passage, side, floor);
            else if (dot(side.outward, wall.side->outward) == 0 && frame.maximum.z > frame.minimum.z &&
                     (side.isWall || passage.maximum.z < wallTop))
                AddSide(frame, side, wall.material);
        }
    }
};

/// The part of the opening that lies on this side of the cell, in its box; none when it leads elsewhere.
bool findPassage(const LEVEL_CELL& cell, const BOX_SIDE& side, const MODEL_BOX& opening, MODEL_BOX& passage)
{
    // Written even when the answer is false, so look at the answer first. Only x and y are clipped
    // to the cell; the height stays that of the opening.
    passage = opening;
    for (const AXIS axis : {&VEC3::x, &VEC3::y}) {
        passage.minimum.*axis = std::max(opening.minimum.*axis, cell.box.minimum.*axis);
        passage.maximum.*axis = std::min(opening.maximum.*axis, cell.box.maximum.*axis);
    }
    // Clipping copies the number from the cell's box, so == needs no tolerance. If a yard ends at
    // y = 12 and the opening goes from 11.75 to 12.25, the yard's passage ends at 12, on its high
    // side, and that of the hall behind begins at 12, on its low side.
    const AXIS across = side.outward.x != 0 ? &VEC3::x : &VEC3::y;
    const bool isHigh = side.outward.*across > 0;
    const MODEL_BOX& box = cell.box;
    return isHigh ? passage.maximum.*across == box.maximum.*across : passage.minimum.*across == box.minimum.*across;
}

// Adds the passages and sides of one cell to its room. With sharesCorners they are cut at the
// heights and holes of all sides; without it, a side is cut at its own holes and a passage not at
// all.
void buildRoom(const LEVEL_LINES& level, size_t number, bool sharesCorners, MODEL_OBJECT& room)
{
    const LEVEL_CELL& cell = level.cells[number];
    // The walls take their thickness from the cell in x and y, but not in z: a cell from -9 to 9
    // with a wall of 0.25 goes from -8.75 to 8.75 inside.
    const VEC3 wall = {level.wall, level.wall, 0};
    const MODEL_BOX inside = {cell.box.minimum + wall, cell.box.maximum - wall};
    const auto floor = std::ranges::find(cell.sides, std::string_view("bottom"),
                                         [](const LEVEL_SIDE& side) { return side.side->name; });
    const auto findTop = [&](const LEVEL_SIDE& side) { return inside.minimum.z + side.height; };
    const auto findHoles = [&](const LEVEL_SIDE& side) {
        std::vector<MODEL_BOX> holes;
        // isWall is asked before findPassage, which knows only x and y and would treat a floor or
        // ceiling as a side across y.
        for (const LEVEL_DOOR& door : level.doors) {
            MODEL_BOX passage;
            const bool isDoorOfCell = std::ranges::find(door.cells, number) != std::end(door.cells);
            if (side.side->isWall && isDoorOfCell && findPassage(cell, *side.side, door.opening, passage))
                holes.push_back(passage);
        }
        return holes;
    };
    ROOM_BUILDER builder = {room, {}};
    if (sharesCorners) {
        // A loop of its own, because the edges of all sides must be known before the first side is
        // added. The boxes bring in the tops of the walls, the holes the rims of the doors.
        for (const LEVEL_SIDE& side : cell.sides) {
            builder.edges.push_back({inside.minimum, {inside.maximum.x, inside.maximum.y, findTop(side)}});
            std::ranges::copy(findHoles(side), std::back_inserter(builder.edges));
        }
    }
    for (const LEVEL_SIDE& side : cell.sides) {
        const std::vector<MODEL_BOX> holes = findHoles(side);
        // In a cell without a bottom, the floor of a passage takes the material of the wall.
        for (const MODEL_BOX& hole : holes)
            builder.AddPassage(hole, side, findTop(side), floor == cell.sides.end() ? side.material : floor->material);
        // A wall may end below the ceiling but not above it: in a room from 0 to 6, a height of
        // 3.5 ends at 3.5 and one of 9 at 6.
        MODEL_BOX box = inside;
        box.maximum.z = std::min(box.maximum.z, findTop(side));
        builder.AddSide(box, *side.side, side.material, holes);
    }
}

// ---- Barriers: they hold people, and nobody sees them ---------------------------------------------------------------

/// A plate behind each side of a room, or the whole block.
void takeBarriers(MODEL_OBJECT& object, bool isRoom, std::vector<MODEL_BOX>& barriers)
{
    constexpr size_t CORNERS = 4;  // of a side
    constexpr float DEPTH = 0.2f;
    for (const MODEL_BATCH& batch : object.batches) {
        if (batch.material != BUILD_BARRIER)
            continue;
        if (!isRoom)
            barriers.push_back(BUILD_getBox(batch));
        // Relies on a room's vertices coming in fours, side after side, with opposite corners two
        // apart, so that a and c span the rectangle.
        for (size_t i = 0; isRoom && i < batch.vertices.size(); i += CORNERS) {
            // The normal points into the room, so the plate grows outwards from the side and takes
            // no space from the people within.
            const VEC3 &a = batch.vertices[i].position, &c = batch.vertices[i + 2].position,
                       behind = batch.vertices[i].normal * -DEPTH;
            MODEL_BOX side = {a, a};
            side.Add({c, c});
            side.Add({a + behind, a + behind});
            barriers.push_back(side);
        }
    }
    // Only now, as the loop above still reads these batches. The collision mesh is made from what
    // is left.
    std::erase_if(object.batches, [](const MODEL_BATCH& batch) { return batch.material == BUILD_BARRIER; });
}

// ---- Files ----------------------------------------------------------------------------------------------------------

std::string makeInstances(const std::vector<LEVEL_PIECE>& pieces)
{
    ByteWriter out;
    std::string names;
    // Offsets count from the start of the file: two numbers, the records, then the names. With two
    // pieces the first name lies at 8 + 2 * sizeof(INSTANCE_RECORD); if it is "lamp1", the next
    // one lies 6 bytes further, because of the zero at its end.
    const size_t firstName = 2 * sizeof(uint32_t) + pieces.size() * sizeof(INSTANCE_RECORD);
    const auto addName = [&](const std::string& name) {
        // Taken before the name is appended, so it is where the name begins. A name that occurs
        // again is stored again.
        const auto offset = static_cast<uint32_t>(firstName + names.size());
        names += name + '\0';
        return offset;
    };
    out.write<uint32_t>(1);
    out.write<uint32_t>(static_cast<uint32_t>(pieces.size()));
    // Values in braces are evaluated from left to right, so a piece's name is stored before its
    // model.
    for (const LEVEL_PIECE& piece : pieces)
        out.write<INSTANCE_RECORD>(
            {piece.position, {1, 1, 1}, {0, 0, piece.degrees}, addName(piece.name), addName(piece.model)});
    out.write(names);
    return out.image();
}

// Works on its own copy of the objects, which it cuts and thins out. It adds files only after both
// materials and octree have succeeded.
bool buildCell(const std::filesystem::path& source, const LEVEL_LINES& level, const LEVEL_CELL& cell,
               std::vector<MODEL_OBJECT> objects, std::vector<BUILD_FILE>& files)
{
    const std::string path = "cells/" + cell.name;
    // Counted before empty objects are erased, since it is a number in the scene's list and not in
    // the copy.
    const size_t lastObject = cell.firstObject + objects.size();
    std::erase_if(objects, [](const MODEL_OBJECT& object) { return object.batches.empty(); });
    if (objects.empty())
        return BUILD_fail("%s: there is nothing to see in the cell '%s'.", source.c_str(), cell.name.c_str());
    BUILD_cut(objects);
    BUILD_gather(objects);
    BUILD_MODEL model = {.objectFlags = VQD_OBJECTS_NAMED, .objects = std::move(objects)};
    std::string octree;
    if (!level.scene.AddMaterials(model) || !BUILD_octree(model.objects, octree))
        return false;
    level.scene.AddProjectors(model, cell.firstObject, lastObject);
    files.push_back({path + ".vqd", BUILD_modelFile(model)});
    files.push_back({path + ".smd", octree});
    if (!cell.pieces.empty())
        files.push_back({path + ".ins", makeInstances(cell.pieces)});
    return true;
}

// Triangles share no corners here, so the indices simply count up. They go on from what the batch
// holds, which lets several objects be gathered in one.
void addGround(const MODEL_OBJECT& object, MODEL_BATCH& ground)
{
    for (const SURFACE_TRIANGLE& triangle : BUILD_findGround(object))
        for (const VEC3& corner : triangle.corners) {
            ground.indices.push_back(static_cast<uint32_t>(ground.vertices.size()));
            ground.vertices.push_back({.position = corner});
        }
}

/// What stands on a hill or a block is lit as the air above it, and not as the dark inside.
void liftOutOfObjects(const LEVEL_LINES& level, std::vector<BUILD_LIGHT_PROBE>& probes)
{
    // Six sides of four corners. An object with no more than these counts as a block and is taken
    // as its box; of a larger one only the ground is kept.
    constexpr size_t CORNERS_OF_SIDES = 24;
    constexpr float ABOVE_FLOOR = 1, HIGHEST = 1000, SAME = 0.01f;
    constexpr VEC3 UP = {0, 0, 1};
    const std::vector<MODEL_OBJECT>& objects = level.scene.objects;
    std::vector<MODEL_BOX> blocks;
    MODEL_BATCH ground;
    for (size_t i = 0; i < objects.size(); ++i) {
        size_t corners = 0;
        for (const MODEL_BATCH& batch : objects[i].batches)
            corners += batch.vertices.size();
        // The first object of a cell is its room. Taken as a block, it would lift the probes
        // inside it above its own ceiling.
        if (corners == 0 || std::ranges::count(level.cells, i, &LEVEL_CELL::firstObject))
            continue;
        if (corners <= CORNERS_OF_SIDES)
            blocks.push_back(BUILD_getBox(objects[i]));
        else
            addGround(objects[i], ground);
    }
    const BUILD_OBSTACLES all(objects), hills({{.batches = {ground}}});
    // Each probe looks straight up, and ground overhead means that it is inside a hill: from z =
    // 0.5 under ground at 3 the depth is 2.5, and it moves to 4. Then it looks again. Anything
    // nearer than the ground, such as a ceiling, stops this. SAME ends the second look just short
    // of the ground, which is itself among all objects.
    for (BUILD_LIGHT_PROBE& probe : probes) {
        // Hills first: a room may reach deeper than they do, and blocks stand in them.
        for (float depth; (depth = hills.Look({probe.place, UP}, HIGHEST)) < HIGHEST &&
                          all.IsFree({probe.place, UP}, depth - SAME);)
            probe.place.z += depth + ABOVE_FLOOR;
        // A probe at 0.3 in a block that ends at 0.5 goes to 1.5. If that lies in a block later in
        // the list, it is lifted again.
        for (const MODEL_BOX& block : blocks)
            if (block.Contains(probe.place))
                probe.place.z = block.maximum.z + ABOVE_FLOOR;
    }
}

// Answers are joined with |=, because there may be several main texts and one that lets the door
// slide is enough.
void findSlidingDoors(const LEVEL_TEXTS::TEXT& main, std::vector<LEVEL_DOOR>& doors)
{
    for (const BUILD_SECTION& section : main)
        for (LEVEL_DOOR& door : doors)
            if (const std::string hinge = section.Get("hinge"); section.Is("portal") && section.GetName() == door.name)
                door.slides |= hinge == "slidex" || hinge == "slidey";
}

/// What rooms consist of is there for everybody.
void adviseOnFlags(const std::filesystem::path& source, const std::vector<MODEL_OBJECT>& objects)
{
    // Without this file there are no sections to go through, and so no advice.
    const std::filesystem::path file = BUILD_findInGame(source, "global/inis/collis.ini");
    std::set<std::string> said;
    for (const BUILD_SECTION& material : file.empty() ? std::vector<BUILD_SECTION>() : BUILD_readSections(file)) {
        const BUILD_TEXT_LINE* const flags = material.Find("flags");
        const std::string& name = material.head.words[0];
        if (!flags || name == BUILD_BARRIER ||
            (!std::ranges::count(flags->words, "no_bullet") && !std::ranges::count(flags->words, "no_sight")))
            continue;
        // The set is asked last, so it holds only what has been said: one line for each place and
        // material, however many batches there are.
        for (const MODEL_OBJECT& object : objects)
            for (const MODEL_BATCH& batch : object.batches)
                if (BUILD_lower(batch.material) == name && said.insert(object.place + name).second)
                    BUILD_advise("%sthe flags of '%s' have no effect on rooms; \"ricochet = through\" lets shots pass.",
                                 object.place.c_str(), name.c_str());
    }
}

}  // namespace

// Only a failed read stops it at once. Later faults are gathered in isFine, so that one run tells
// of as many as it can.
bool BUILD_readLevel(const std::filesystem::path& source, LEVEL_LINES& level)
{
    if (!level.Read())
        return false;
    const LEVEL_TEXTS texts(source);
    BUILD_NAMES names(source);
    // The checks below look names up, so those of the level must be added first.
    names.AddLevel(level, texts);
    for (const LEVEL_TEXTS::TEXT& main : texts.mains)
        findSlidingDoors(main, level.doors);
    BUILD_checkSections(level, texts);
    bool isFine = BUILD_checkLevel(level, texts, names);
    isFine &= BUILD_checkCutScenes(texts, names);
    isFine &= BUILD_checkScripts(texts, names);

    std::vector<MODEL_OBJECT>& objects = level.scene.objects;
    // The advice on flags goes through the batches of the rooms, so they are built before it.
    for (size_t i = 0; i < level.cells.size(); ++i)
        buildRoom(level, i, false, objects[level.cells[i].firstObject]);
    level.scene.AdviseOnMaterials(source);
    adviseOnFlags(source, objects);
    // Stands left of && so that it runs even if something above has failed.
    return BUILD_checkPeople(level, texts, names) && isFine;
}

// Each room is cleared first, because buildRoom only adds. Building it again brings its barriers
// back, so they are erased here; whoever needs them must have taken them before.
void BUILD_closeRooms(LEVEL_LINES& level)
{
    for (size_t i = 0; i < level.cells.size(); ++i) {
        MODEL_OBJECT& room = level.scene.objects[level.cells[i].firstObject];
        room.batches.clear();
        buildRoom(level, i, true, room);
        std::erase_if(room.batches, [](const MODEL_BATCH& batch) { return batch.material == BUILD_BARRIER; });
    }
}

bool BUILD_level(const std::filesystem::path& source, std::vector<BUILD_FILE>& files)
{
    LEVEL_LINES level(source);
    if (!BUILD_readLevel(source, level))
        return false;
    std::vector<MODEL_OBJECT>& objects = level.scene.objects;
    // A cell's objects reach up to the first one of the next cell, those of the last cell to the
    // end. With first objects 0 and 3 among five, the cells have 0 to 2 and 3 to 4. This needs
    // first objects that rise from cell to cell.
    const auto getObjects = [&](size_t cell) {
        const size_t end = cell + 1 < level.cells.size() ? level.cells[cell + 1].firstObject : objects.size();
        return std::span(objects).subspan(level.cells[cell].firstObject, end - level.cells[cell].firstObject);
    };
    const std::vector<std::string> materials = BUILD_findCollisionMaterials(source);
    const auto known = std::ranges::find(materials, BUILD_BARRIER);
    // The barrier's place in the list of materials, or -1 if the list lacks it.
    const auto barrier = known != materials.end() ? static_cast<int32_t>(known - materials.begin()) : -1;
    for (size_t i = 0; i < level.cells.size(); ++i) {
        std::vector<MODEL_BOX> barriers;
        for (MODEL_OBJECT& object : getObjects(i))
            takeBarriers(object, &object == &getObjects(i)[0], barriers);
        if (!barriers.empty())
            files.push_back({"cells/" + level.cells[i].name + ".cpr", BUILD_boxShapes(barriers, barrier)});
        // The reference holds only until another file is added, so the mesh is written into it at
        // once.
        std::string& collision = files.emplace_back(BUILD_FILE{"cells/" + level.cells[i].name + ".wcd", {}}).data;
        if (!BUILD_collision(getObjects(i), materials, collision))
            return BUILD_fail("%s: the cell '%s' is empty.", source.c_str(), level.cells[i].name.c_str());
    }
    BUILD_closeRooms(level);
    // Light passes the doors, so it is that of all rooms together.
    std::vector<BUILD_LIGHT_PROBE> probes = BUILD_makeProbes(level);
    // Before the light is computed, so that a probe is lit where it ends up.
    liftOutOfObjects(level, probes);
    if (!BUILD_light(objects, level.scene.lights, probes))
        return false;
    for (size_t i = 0; i < level.cells.size(); ++i) {
        // The objects are copied, so that the scene keeps its numbering while buildCell drops the
        // empty ones.
        const auto own = getObjects(i);
        if (!buildCell(source, level, level.cells[i], {own.begin(), own.end()}, files))
            return false;
    }
    files.push_back({"cells/cellport.bin", BUILD_cellport(level, probes)});
    return true;
}
