#include "tools/builder/octree.h"

#include <algorithm>
#include <array>
#include <span>

#include "base/containers/hashname.h"
#include "render/scenes/smd.h"
#include "tools/builder/bytewriter.h"
#include "tools/builder/report.h"

namespace {

struct ENTRY {
    uint32_t name;
    MODEL_BOX box;

    float GetSize() const { return VEC3_distanceSq(&box.minimum, &box.maximum); }
};
using ENTRIES = std::span<ENTRY>;

MODEL_BOX findBox(ENTRIES entries)
{
    MODEL_BOX box = entries[0].box;
    for (const ENTRY& entry : entries)
        box.Add(entry.box);
    return box;
}

/// Halves the entries along the longest side of their box.
std::array<ENTRIES, 2> halve(ENTRIES entries)
{
    const size_t half = (entries.size() + 1) / 2;
    if (half < entries.size()) {
        const AXIS axis = findBox(entries).FindLongestSide();
        std::ranges::nth_element(entries, entries.begin() + half, {},
                                 [=](const ENTRY& entry) { return entry.box.GetCentre().*axis; });
    }
    return {entries.first(half), entries.subspan(half)};
}

/// A node holds the largest of its objects, so that the boxes below it are small.
void writeNode(ByteWriter& out, ENTRIES entries, uint32_t& number)
{
    std::iter_swap(entries.begin(), std::ranges::max_element(entries, {}, &ENTRY::GetSize));
    SMD_NODE node = {.object = entries[0].name};
    findBox(entries).GetCorners(node.corners);
    out.write<SMD_NODE>(node);
    for (const ENTRIES half : halve(entries.subspan(1)))
        for (const ENTRIES quarter : halve(half))
            for (const ENTRIES child : halve(quarter)) {
                out.write<uint32_t>(child.empty() ? 0 : ++number);
                if (!child.empty())
                    writeNode(out, child, number);
            }
}

}  // namespace

bool BUILD_octree(std::span<const MODEL_OBJECT> objects, std::string& image)
{
    std::vector<ENTRY> entries;
    for (const MODEL_OBJECT& object : objects) {
        if (object.name.size() >= sizeof(vqd_object::name))
            return BUILD_fail("%s\"%s\" needs a name of at most 63 characters.", object.place.c_str(),
                              object.name.c_str());
        const uint32_t name = HASHNAME(object.name.c_str());
        if (std::ranges::find(entries, name, &ENTRY::name) != entries.end())
            return BUILD_fail("%sanother object has the name \"%s\", too.", object.place.c_str(), object.name.c_str());
        entries.push_back({name, BUILD_getBox(object)});
    }
    if (entries.empty())
        return BUILD_fail("A scene needs an object.");

    ByteWriter out;
    out.write<SMD_HEADER>({{'S', 'C', 'M', 'D'}, SMD_OCTREE_TAG, 0, static_cast<uint32_t>(entries.size())});
    uint32_t number = 0;
    writeNode(out, entries, number);
    image = out.image();
    return true;
}
