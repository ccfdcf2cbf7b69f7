/*
 * Works out the light of a level ahead of time and stores it as a colour in each vertex and probe.
 * BUILD_light first asks the store for a kept result, under a name made from the unlit meshes, the
 * lights and the builder itself. Failing that, makeLight divides the meshes finely, sends rays
 * from each vertex against the obstacles for sky, sun and lamps, and joins the meshes again. The
 * store is shared by all calls and has to be set before the first one that should use it.
 */
#include "tools/builder/lighting.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <thread>

#include "base/files/bytereader.h"
#include "render/state/renderstate.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/mesh.h"
#include "tools/builder/obstacles.h"
#include "tools/builder/report.h"
#include "tools/builder/source.h"

namespace {

/// Evenly spread over the half of all directions that a surface sees, more of them the straighter they fall.
VEC3 makeDirection(const VEC3& normal, int number, int count)
{
    constexpr float GOLDEN_ANGLE = 2.3999632f;
    // The square root crowds the rays around the normal: of 100, the first has a height of 0.997
    // and the last one of 0.07. Slanting light is thereby weighted already, so gatherAround takes
    // a plain average. The normal must have length 1.
    const float height = std::sqrt(1 - (static_cast<float>(number) + 0.5f) / static_cast<float>(count));
    const float radius = std::sqrt(1 - height * height), angle = GOLDEN_ANGLE * static_cast<float>(number);
    // Any direction across the normal will do, but the cross product with a parallel one is zero;
    // hence another axis for floors and ceilings.
    VEC3 side = cross(normal, std::abs(normal.z) > 0.9f ? VEC3{1, 0, 0} : VEC3{0, 0, 1});
    VEC3_normalise(&side, &side);
    return normal * height + side * (radius * std::cos(angle)) + cross(normal, side) * (radius * std::sin(angle));
}

/// What comes from all around: the sky where it can be seen, and less from surfaces that are close.
VEC3 gatherAround(const BUILD_OBSTACLES& obstacles, const BUILD_LIGHTS& lights, const BUILD_RAY& surface)
{
    constexpr int RAYS = 100;
    constexpr float CLOSE = 1.6f, FARTHEST = 50;
    VEC3 light{};
    for (int i = 0; i < RAYS; ++i) {
        const float distance = obstacles.Look({surface.origin, makeDirection(surface.direction, i, RAYS)}, FARTHEST);
        // A distance beyond the farthest counts as open sky. A surface 0.4 away gives 0.25 + 0.25
        // = half the ambient light, and from 1.2 on all of it, which darkens corners.
        light += distance > FARTHEST ? lights.sky : lights.ambient * std::min(1.0f, 0.25f + distance / CLOSE);
    }
    return light * (1.0f / RAYS);
}

/// A lamp is a small ball, so its shadows have soft edges.
VEC3 gatherFromLamp(const BUILD_OBSTACLES& obstacles, const BUILD_LAMP& lamp, const BUILD_RAY& surface)
{
    constexpr int RAYS = 8;
    constexpr float RADIUS = 0.12f;
    VEC3 direction = lamp.position - surface.origin;
    const float distance = VEC3_normalise(&direction, &direction), facing = dot(direction, surface.direction);
    // Light fades to nothing at the lamp's reach: halfway there, the rest is 0.5 and its square
    // leaves a quarter.
    const float rest = 1 - distance / lamp.reach;
    if (facing <= 0 || rest <= 0)
        return {};
    int seen = 0;
    for (int i = 0; i < RAYS; ++i) {
        VEC3 way = lamp.position + makeDirection(-direction, i, RAYS) * RADIUS - surface.origin;
        const float length = VEC3_normalise(&way, &way);
        // Whatever lies within two radii of the point aimed at casts no shadow, so that things
        // right at the lamp do not put it out.
        seen += obstacles.IsFree({surface.origin, way}, length - 2 * RADIUS);
    }
    return lamp.colour * (facing * rest * rest * static_cast<float>(seen) / RAYS);
}

/// Its shadows have soft edges, too, as the points where light is measured lie far apart.
VEC3 gatherFromSun(const BUILD_OBSTACLES& obstacles, const BUILD_LIGHTS& lights, const BUILD_RAY& surface)
{
    constexpr int RAYS = 12;
    constexpr float WIDTH = 0.07f;
    const float facing = dot(lights.sunDirection, surface.direction);
    // The direction points towards the sun. If it is zero, this ends here and there is no
    // sunlight.
    if (facing <= 0)
        return {};
    int seen = 0;
    for (int i = 0; i < RAYS; ++i) {
        // Tilts the ray by up to about 4 degrees. The pattern is fixed, so the same surface gets
        // the same light in each run.
        VEC3 way = lights.sunDirection + makeDirection(lights.sunDirection, i, RAYS) * WIDTH;
        VEC3_normalise(&way, &way);
        seen += obstacles.IsFree({surface.origin, way}, 100);
    }
    return lights.sun * (facing * static_cast<float>(seen) / RAYS);
}

VEC3 gather(const BUILD_OBSTACLES& obstacles, const BUILD_LIGHTS& lights, const BUILD_RAY& surface)
{
    VEC3 light = gatherAround(obstacles, lights, surface) + gatherFromSun(obstacles, lights, surface);
    for (const BUILD_LAMP& lamp : lights.lamps)
        light += gatherFromLamp(obstacles, lamp, surface);
    return light;
}

/// Where the light of each vertex is measured: a little off its edges, which may touch other surfaces.
std::vector<VEC3> findPlaces(const MODEL_BATCH& batch)
{
    constexpr float TOWARDS_THE_MIDDLE = 0.1f, ABOVE = 0.01f;
    struct SUM { VEC3 middles; int count; };
    std::vector<SUM> sums(batch.vertices.size());
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        VEC3 middle{};
        for (size_t corner = i; corner < i + 3; ++corner)
            middle += batch.vertices[batch.indices[corner]].position * (1.0f / 3);
        for (size_t corner = i; corner < i + 3; ++corner) {
            sums[batch.indices[corner]].middles += middle;
            ++sums[batch.indices[corner]].count;
        }
    }
    std::vector<VEC3> places;
    for (size_t i = 0; i < sums.size(); ++i) {
        const auto& [position, normal, colour, u, v] = batch.vertices[i];
        // A vertex that no triangle uses has a count of 0, which must not become a divisor.
        const VEC3 middle = sums[i].middles * (1.0f / static_cast<float>(std::max(sums[i].count, 1)));
        // If the middle is 0.3 away, the place moves 0.03 towards it and 0.01 off the surface; a
        // ray from the vertex itself could start within a neighbouring wall.
        places.push_back(position + (middle - position) * TOWARDS_THE_MIDDLE + normal * ABOVE);
    }
    return places;
}

float getArea(const MODEL_BATCH& batch)
{
    float area = 0;
    for (size_t i = 0; i < batch.indices.size(); i += 3) {
        const auto corner = [&](size_t n) { return batch.vertices[batch.indices[i + n]].position; };
        const VEC3 normal = cross(corner(1) - corner(0), corner(2) - corner(0));
        area += VEC3_length(&normal) / 2;
    }
    return area;
}

/// Bright light keeps its colour and never becomes flat white.
uint32_t packLight(const VEC3& light)
{
    // 0 stays 0, 1 becomes 0.63 and 3 becomes 0.95, so sums of many lamps still fit into a colour.
    const auto soften = [](float value) { return 1 - std::exp(-value); };
    return VQ_packColour(soften(light.x), soften(light.y), soften(light.z), 1);
}

/// Calls the function for each number below `count`, on all processors.
template<class FUNCTION>
void forEach(size_t count, const FUNCTION& function)
{
    // Each thread takes the next free number, so slow ones hold up nobody. The function runs on
    // several threads at once and may write only what belongs to its number.
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i; (i = next++) < count;)
            function(i);
    };
    // Declared last, so that its end waits for all threads while the counter still exists. The
    // caller works, too, which is enough if the number of processors is unknown and given as 0.
    std::vector<std::jthread> helpers;
    for (unsigned i = 1; i < std::thread::hardware_concurrency(); ++i)
        helpers.emplace_back(work);
    work();
}

/// False when something is too large for it.
bool makeLight(std::vector<MODEL_OBJECT>& objects, const BUILD_LIGHTS& lights, std::span<BUILD_LIGHT_PROBE> probes)
{
    constexpr float LONGEST_SIDE = 0.45f, LARGEST_AREA = 400 * 400;  // a minute of all processors
    const BUILD_OBSTACLES obstacles(objects);
    const auto light = [&](const BUILD_RAY& surface) { return packLight(gather(obstacles, lights, surface)); };
    for (MODEL_OBJECT& object : objects) {
        for (MODEL_BATCH& batch : object.batches) {
            const MODEL_BOX box = BUILD_getBox(batch);
            const AXIS axis = box.FindLongestSide();
            // Comes before the dividing, which would make a vast number of vertices of such a
            // batch. Objects before this one have been changed by then, so after a failure the
            // meshes are of no use.
            if (getArea(batch) > LARGEST_AREA || box.maximum.*axis - box.minimum.*axis > BUILD_LONGEST_SIDE)
                return BUILD_fail("%s\"%s\" is too large for its light: a side may be 400 by 400 metres.",
                                  object.place.c_str(), object.name.c_str());
            BUILD_divide(batch, LONGEST_SIDE);
            const std::vector<VEC3> places = findPlaces(batch);
            forEach(places.size(), [&](size_t i) {
                batch.vertices[i].colour = light({places[i], batch.vertices[i].normal});
            });
        }
    }
    forEach(objects.size(), [&](size_t i) { BUILD_join(objects[i]); });
    // Probes are lit like a floor: only light from above their place counts.
    forEach(probes.size(), [&](size_t i) { probes[i].colour = light({probes[i].place, {0, 0, 1}}); });
    return true;
}

// ---- What is kept ---------------------------------------------------------------------------------------------------

BUILD_LIGHT_STORE s_store{};

template<class T>
void writeAll(ByteWriter& out, std::span<const T> values)
{
    out.write<uint64_t>(values.size());
    out.write({reinterpret_cast<const char*>(values.data()), values.size_bytes()});
}

template<class T>
void readAll(ByteReader& in, std::vector<T>& values)
{
    const auto count = in.read<uint64_t>();
    // The count is held against the bytes that are left before any memory is taken: with 40 bytes
    // and values of 4, at most 10 are believed.
    values.resize(count <= in.left() / sizeof(T) ? count : 0);
    if (values.size() != count)
        in.skip(in.left() + 1);  // fails
    in.readArray(values.data(), values.size());
}

// Serves both for the unlit meshes, from which the name is made, and for the lit ones that are
// kept. The order must match unpack: vertices and indices of each batch, the number of batches
// after each object, the probes last.
std::string pack(const std::vector<MODEL_OBJECT>& objects, std::span<const BUILD_LIGHT_PROBE> probes)
{
    ByteWriter out;
    for (const MODEL_OBJECT& object : objects) {
        for (const MODEL_BATCH& batch : object.batches) {
            writeAll<MODEL_VERTEX>(out, batch.vertices);
            writeAll<uint32_t>(out, batch.indices);
        }
        out.write<uint64_t>(object.batches.size());
    }
    writeAll(out, probes);
    return out.image();
}

/// False when it is damaged; everything is as before then.
bool unpack(const std::string& image, std::vector<MODEL_OBJECT>& objects, std::span<BUILD_LIGHT_PROBE> probes)
{
    ByteReader in(image.data(), image.size());
    // Only vertices and indices come from the image; the rest of each object is kept from this
    // copy.
    std::vector<MODEL_OBJECT> lit = objects;
    std::vector<BUILD_LIGHT_PROBE> litProbes;
    for (MODEL_OBJECT& object : lit) {
        for (MODEL_BATCH& batch : object.batches) {
            readAll(in, batch.vertices);
            readAll(in, batch.indices);
        }
        if (in.read<uint64_t>() != object.batches.size())
            return false;
    }
    readAll(in, litProbes);
    if (!in.ok() || in.left() > 0 || litProbes.size() != probes.size())
        return false;
    objects = std::move(lit);
    std::ranges::copy(litProbes, probes.begin());
    return true;
}

/// Another builder may make another light.
std::string nameLight(const std::string& unlit, const BUILD_LIGHTS& lights)
{
    std::string builder;
    BUILD_readSource("/proc/self/exe", builder);
    ByteWriter key;
    key.write(builder);
    key.write(unlit);
    for (const VEC3& value : {lights.ambient, lights.sky, lights.sunDirection, lights.sun})
        key.write<VEC3>(value);
    writeAll<BUILD_LAMP>(key, lights.lamps);
    return std::to_string(std::hash<std::string>()(key.image()));
}

}  // namespace

void BUILD_setLightStore(const BUILD_LIGHT_STORE& store)
{
    s_store = store;
}

bool BUILD_light(std::vector<MODEL_OBJECT>& objects, const BUILD_LIGHTS& lights, std::span<BUILD_LIGHT_PROBE> probes)
{
    // Taken before makeLight changes the meshes, as the next run will again ask with unlit ones.
    const std::string name = s_store.load ? nameLight(pack(objects, probes), lights) : "";
    std::string kept;
    // A kept light that is missing or damaged is no error: the objects are still unlit then, and
    // the light is made anew.
    if (s_store.load && s_store.load(name, kept) && unpack(kept, objects, probes))
        return true;
    if (!makeLight(objects, lights, probes))
        return false;
    if (s_store.save)
        s_store.save(name, pack(objects, probes));
    return true;
}
