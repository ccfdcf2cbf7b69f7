// The saved form of collision models, and what is wrong with damaged ones.
#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "meshtrees/hybridmodel.h"
#include "meshtrees/savedmodel.h"

// Gives back the very words that Read kept, tag included, so that Load accepts them again.
std::string HybridModel::Save() const
{
    if (!DEBUG_require(m_saved, "mTree"))
        return {};
    return {reinterpret_cast<const char*>(m_saved.get()), m_wordCount * sizeof(uint32_t)};
}

// The model is emptied first and again after a fault, so a failed load never leaves half a model.
bool HybridModel::Load(ByteReader& in, const char* name)
{
    *this = {};
    const char* fault = Read(in, name);
    if (!fault)
        return true;
    DEBUG_printf("%s: its collision model is not used: %s\n", name, fault);
    *this = {};
    return false;
}

const char* HybridModel::Read(ByteReader& in, const char* name)
{
    // A second reader that stays at the start: `in` only walks over the parts to check and measure
    // them, then this one copies them in one go.
    ByteReader image = in;
    if (!DEBUG_expect(in.read<uint32_t>() == TAG_OPC_HYBRIDMODEL, "TAG_OPC_HYBRIDMODEL==tag", "%s\n", name))
        return "it does not begin with its tag";
    m_listCount = in.read<uint32_t>();
    // Counted in 64 bits, because a damaged count such as 0x40000000 times 4 would wrap to 0 in 32
    // bits and skip nothing.
    in.skip(uint64_t{m_listCount} * sizeof(uint32_t));
    m_leafCount = in.read<uint32_t>();
    // A single leaf has no table of ranges.
    if (m_leafCount > 1)
        in.skip(uint64_t{m_leafCount} * sizeof(LeafRange));
    m_flags = in.read<uint32_t>();
    if (!in.ok())
        return "it ends too early";
    // Also keeps m_leafCount - 1 in ReadTree from wrapping.
    if (!DEBUG_expect(m_leafCount, "mTriangles", "%s\n", name))
        return "it has no leaves";
    if (!(m_flags & MODEL_SINGLE_NODE))
        if (const char* fault = ReadTree(in, name))
            return fault;

    m_wordCount = static_cast<uint32_t>((in.position() - image.position()) / sizeof(uint32_t));
    m_saved.reset(new uint32_t[m_wordCount]);
    if (!DEBUG_require(m_saved, "mNodes"))
        return "there is no memory for it";
    image.readArray(m_saved.get(), m_wordCount);
    return nullptr;
}

const char* HybridModel::ReadTree(ByteReader& in, const char* name)
{
    if (!DEBUG_expect(m_flags & MODEL_NO_LEAF, "mTree", "%s\n", name))
        return "trees whose leaves are nodes have no saved form";
    m_nodeCount = in.read<uint32_t>();
    in.skip(m_flags & MODEL_QUANTIZED ? sizeof(CollisionTreeQuantizedNoLeaf::SCALES) : 0);
    in.skip(uint64_t{m_nodeCount} * GetNodeSize());
    if (!in.ok())
        return "it ends too early";
    // Each node has two links, so a tree with 3 leaves has exactly 2 nodes.
    return m_nodeCount == m_leafCount - 1 ? nullptr : "it has too many or too few nodes for its leaves";
}

uint32_t HybridModel::GetNodeSize() const
{
    return m_flags & MODEL_QUANTIZED ? sizeof(CollisionTreeQuantizedNoLeaf::NODE) : sizeof(CollisionTreeNoLeaf::NODE);
}

uint32_t HybridModel::GetUsedBytes() const
{
    // Tag, counts, flags and scales are not counted. A list of 20 and 3 leaves give 23 x 4 = 92
    // bytes besides the nodes.
    const uint32_t leaves = m_leafCount > 1 ? m_leafCount : 0;
    return m_nodeCount * GetNodeSize() + (m_listCount + leaves) * sizeof(uint32_t);
}
