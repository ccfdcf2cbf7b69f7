// How the tools build world collision files. The game itself links none of this.
#include <algorithm>
#include <cmath>
#include <span>

#include "base/files/bytereader.h"
#include "meshtrees/hybridmodel.h"
#include "meshtrees/savedmodel.h"
#include "meshtrees/treebox.h"
#include "velomat/collision/geometry.h"

namespace {

/// More than fit into a leaf make queries slower.
constexpr size_t TRIANGLES_PER_LEAF = 8;

// Sorted in place of the mesh's own triangles, which stay untouched; the index leads back to them.
struct TRIANGLE {
    uint32_t index;
    TREE_BOX box;
};
using TRIANGLES = std::span<TRIANGLE>;

// The constructor collects the triangles' boxes, then AddPart splits them recursively into leaves
// and nodes. The parts are spans into `triangles`, so that vector must not grow once AddPart has
// begun.
class TREE_BUILDER
{
public:
    explicit TREE_BUILDER(const MeshInterface& mesh);
    /// Returns a link to the part, and adds its box.
    uint32_t AddPart(TRIANGLES part, uint32_t depth, TREE_BOX& around);

    std::vector<TRIANGLE> triangles;  ///< In the order of the leaves, once all are added.
    std::vector<LeafRange> leaves;
    std::vector<CollisionTreeNoLeaf::NODE> nodes;
};

TREE_BUILDER::TREE_BUILDER(const MeshInterface& mesh)
{
    for (uint32_t i = 0; i < mesh.triangleCount; ++i) {
        TREE_BOX& box = triangles.emplace_back(i).box;
        for (const uint32_t vertex : mesh.triangles[i].vertices)
            box.Add(mesh.vertices[vertex]);
    }
}

float getSurface(const TREE_BOX& box)
{
    const auto [x, y, z] = box.GetExtents();
    // A constant factor is left out, as costs are only compared with each other.
    return x * y + y * z + z * x;
}

/// What queries pay for two halves: the triangles of each, as often as its box is met, which goes by its surface.
size_t findCheapestCut(TRIANGLES part, float& cost)
{
    // costs[i] is for a cut with i triangles in the low half. One pass from each end fills it, so
    // no box is built anew for each cut: for 10 triangles, costs[4] is the low surface x 4 plus
    // the high surface x 6.
    std::vector<float> costs(part.size());
    TREE_BOX low, high;
    for (size_t i = 1; i < part.size(); ++i) {
        low.Add(part[i - 1].box);
        costs[i] = getSurface(low) * float(i);
    }
    for (size_t i = part.size() - 1; i > 0; --i) {
        high.Add(part[i].box);
        costs[i] += getSurface(high) * float(part.size() - i);
    }
    // Starts at 1, because entry 0 would mean an empty half and was never filled. The part needs
    // at least two triangles.
    const auto cheapest = std::min_element(costs.begin() + 1, costs.end());
    cost = *cheapest;
    return cheapest - costs.begin();
}

/// Sorts the part along the axis where it is cut best, and returns where.
size_t cut(TRIANGLES part)
{
    size_t best = 0;
    int bestAxis = 0;
    float bestCost = INFINITY;
    const auto sort = [&](int axis) {
        std::ranges::sort(part, {}, [axis](const TRIANGLE& triangle) {
            const VEC3 centre = triangle.box.GetCentre();
            // The index settles equal centres, so sorting the same axis again gives exactly the
            // same order.
            return std::pair(ByAxis(centre)[axis], triangle.index);
        });
    };
    for (const int axis : {0, 1, 2}) {
        float cost;
        sort(axis);
        const size_t place = findCheapestCut(part, cost);
        if (cost < bestCost) {
            best = place;
            bestAxis = axis;
            bestCost = cost;
        }
    }
    // The loop left the part sorted along the last axis, and `best` is only right in the order of
    // the best one.
    sort(bestAxis);
    return best;
}

uint32_t TREE_BUILDER::AddPart(TRIANGLES part, uint32_t depth, TREE_BOX& around)
{
    if (part.size() <= TRIANGLES_PER_LEAF) {
        for (const TRIANGLE& triangle : part)
            around.Add(triangle.box);
        // The leaf's place is the distance from the start of `triangles`, so a part must lie
        // within it.
        const auto first = static_cast<uint32_t>(part.data() - triangles.data());
        // The low four bits hold the count less one: 8 triangles from 20 on give 20 x 16 + 7 =
        // 327. A part must not be empty.
        leaves.push_back({first << 4 | static_cast<uint32_t>(part.size() - 1)});
        // Odd links are leaves and even ones nodes: leaf 3 is 7, node 3 is 6.
        return static_cast<uint32_t>(leaves.size() - 1) * 2 + 1;
    }
    // The place is taken before the children are added, so the root is node 0. It is filled by
    // number afterwards, since the calls below may move the vector's contents.
    const size_t number = nodes.size();
    nodes.emplace_back();
    // A strange mesh might have one triangle after the other cut off, down to a depth that readers refuse.
    const size_t middle = depth < HybridModel::MAX_DEPTH / 2 ? cut(part) : part.size() / 2;
    // A box of its own, as `around` may already contain the other half of the parent.
    TREE_BOX box;
    const uint32_t positive = AddPart(part.first(middle), depth + 1, box);
    const uint32_t negative = AddPart(part.subspan(middle), depth + 1, box);
    nodes[number] = {box.GetCentre(), box.GetExtents(), positive, negative};
    around.Add(box);
    return static_cast<uint32_t>(number) * 2;
}

// ---- The saved form -------------------------------------------------------------------------------------------------

using WORDS = std::vector<uint32_t>;

template<class T>
void append(WORDS& words, const T& record)
{
    static_assert(sizeof record % sizeof(uint32_t) == 0);
    words.resize(words.size() + sizeof record / sizeof(uint32_t));
    std::memcpy(words.data() + words.size() - sizeof record / sizeof(uint32_t), &record, sizeof record);
}

/// A link to a node is the node's number x 2 until its size is known.
template<class NODE>
void appendNode(WORDS& words, NODE node)
{
    // Turns a node's number into its distance in bytes from the first node: with nodes of 32
    // bytes, link 6 is node 3 and becomes 96. Leaf links are odd and stay. Sizes are whole words,
    // so the new links remain even.
    for (uint32_t* link : {&node.positive, &node.negative})
        if (!(*link & 1))
            *link = *link / 2 * sizeof node;
    append(words, node);
}

/// Numbers of 16 bits, times one scale an axis, for centres and extents. A box grows as much as its centre is moved.
class QUANTIZER
{
public:
    explicit QUANTIZER(const std::vector<CollisionTreeNoLeaf::NODE>& nodes);
    CollisionTreeQuantizedNoLeaf::NODE Quantize(const CollisionTreeNoLeaf::NODE& node) const;

    COORDINATES centreScale = {}, extentsScale = {};
};

// The scale is 0 when all values on an axis are 0, and then so is the number.
float divide(float value, float scale)
{
    return scale > 0 ? value / scale : 0;
}

QUANTIZER::QUANTIZER(const std::vector<CollisionTreeNoLeaf::NODE>& nodes)
{
    for (const int axis : {0, 1, 2}) {
        float centre = 0, extents = 0;
        for (const CollisionTreeNoLeaf::NODE& node : nodes) {
            centre = std::max(centre, std::fabs(ByAxis(node.centre)[axis]));
            extents = std::max(extents, ByAxis(node.extents)[axis]);
        }
        // The largest centre becomes 32767 or -32767, so all of them fit into 16 bits with their
        // sign.
        centreScale[axis] = centre / INT16_MAX;
        // Makes room for what Quantize adds when a centre moves, and keeps one step free for
        // rounding up, so that extents stay within 65535.
        extentsScale[axis] = (extents + centreScale[axis]) / (UINT16_MAX - 1);
    }
}

CollisionTreeQuantizedNoLeaf::NODE QUANTIZER::Quantize(const CollisionTreeNoLeaf::NODE& node) const
{
    CollisionTreeQuantizedNoLeaf::NODE result = {.positive = node.positive, .negative = node.negative};
    for (const int axis : {0, 1, 2}) {
        const float centre = ByAxis(node.centre)[axis], number = std::round(divide(centre, centreScale[axis]));
        // With both scales 0.01, a centre of 0.126 becomes 13, which is 0.13. Extents of 0.5 grow
        // by the 0.004 moved to 0.504 and are rounded up to 51. The new box, -0.38 to 0.64, still
        // holds the old one, -0.374 to 0.626.
        const float extents = ByAxis(node.extents)[axis] + std::fabs(centre - number * centreScale[axis]);
        result.centre[axis] = static_cast<int16_t>(number);
        result.extents[axis] = static_cast<uint16_t>(std::ceil(divide(extents, extentsScale[axis])));
    }
    return result;
}

// Writes the count, the two scales if quantized, and the nodes, in the order that
// HybridModel::ReadTree walks over them.
void appendTree(WORDS& words, const std::vector<CollisionTreeNoLeaf::NODE>& nodes, bool isQuantized)
{
    append(words, static_cast<uint32_t>(nodes.size()));
    if (!isQuantized) {
        for (const CollisionTreeNoLeaf::NODE& node : nodes)
            appendNode(words, node);
        return;
    }
    const QUANTIZER quantizer(nodes);
    append(words, quantizer.centreScale);
    append(words, quantizer.extentsScale);
    for (const CollisionTreeNoLeaf::NODE& node : nodes)
        appendNode(words, quantizer.Quantize(node));
}

}  // namespace

bool HybridModel::Build(const MeshInterface& mesh, const MODEL_BUILD_OPTIONS& options)
{
    if (!mesh.IsValid())
        return false;
    TREE_BUILDER tree(mesh);
    TREE_BOX all;
    tree.AddPart(tree.triangles, 0, all);
    // Up to 8 triangles make one leaf and no node.
    const bool isSingle = tree.nodes.empty();

    WORDS order, words = {TAG_OPC_HYBRIDMODEL};
    for (const TRIANGLE& triangle : tree.triangles)
        order.push_back(triangle.index);
    // Leaves refer to triangles in sorted order, so either the list is saved or the caller takes
    // the order and arranges its triangles by it. A single leaf was never sorted and needs
    // neither.
    const bool keepsList = !isSingle && !options.order;
    words.push_back(keepsList ? static_cast<uint32_t>(order.size()) : 0);
    if (keepsList)
        words.insert(words.end(), order.begin(), order.end());
    if (options.order)
        *options.order = std::move(order);

    // The layout must match HybridModel::Read: a single leaf is followed by its flags at once,
    // without a range.
    words.push_back(static_cast<uint32_t>(tree.leaves.size()));
    if (isSingle)
        words.push_back(MODEL_SINGLE_NODE);
    else {
        for (const LeafRange leaf : tree.leaves)
            words.push_back(leaf.value);
        words.push_back(options.isQuantized ? MODEL_NO_LEAF | MODEL_QUANTIZED : uint32_t{MODEL_NO_LEAF});
        appendTree(words, tree.nodes, options.isQuantized);
    }
    ByteReader in(words.data(), words.size() * sizeof(uint32_t));
    // Reading the words back puts a new model through the same checks as a saved one and gives it
    // its own copy, so `words` may go.
    return Load(in, "a new model");
}

// ---- The mesh behind it ---------------------------------------------------------------------------------------------

/// A count, and so many records.
template<class T>
static void appendList(std::string& image, const T* records, uint32_t count)
{
    image.append(reinterpret_cast<const char*>(&count), sizeof count);
    image.append(reinterpret_cast<const char*>(records), count * sizeof(T));
}

// Vertices and triangles each follow their count; the materials come last and have none. The
// records are written as they lie in memory.
std::string MeshInterface::Save(std::span<const uint16_t> collisionMaterials) const
{
    std::string image;
    appendList(image, vertices, vertexCount);
    appendList(image, triangles, triangleCount);
    return image.append(reinterpret_cast<const char*>(collisionMaterials.data()), collisionMaterials.size_bytes());
}
