// A material as its file holds it.
#include <cstring>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "render/batches/vertexformats.h"
#include "render/database/database.h"
#include "render/database/vqdfile.h"
#include "render/materials/materials_local.h"
#include "render/memory/memory.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/state/devicestate.h"
#include "render/texcoords/texcoords.h"
#include "render/textures/textures.h"

namespace {

/// The material's own vertex streams serve nobody, but damage shows in them. Files differ in how many bytes follow the
/// elements of a stream.
bool isStreamSection(ByteReader section)
{
    // The section starts with the number of streams and one more word. Then each stream has an
    // element count, its elements and the trailing bytes.
    const auto streams = section.read<uint32_t>();
    section.skip(sizeof(uint32_t));
    // Works on a copy of the reader, so every attempt starts at the first stream.
    const auto fits = [&](uint32_t trailing) {
        ByteReader in = section;
        // A damaged count cannot keep the loop running: it stops as soon as the data runs out. The
        // product is made in 64 bits so that a huge element count cannot wrap to a small skip.
        for (uint32_t i = 0; i < streams && in.ok(); ++i)
            in.skip(uint64_t{in.read<uint32_t>()} * sizeof(VQ_VTX_ELEMENT) + trailing);
        // Both too few and too many bytes rule a layout out; that is how the three are told apart.
        return in.ok() && in.left() == 0;
    };
    return fits(0) || fits(4) || fits(8);
}

// Copies the block that the stages' parameters will point into, so it runs before the passes are
// read. Both sections are taken first, which leaves the reader at the first pass even when one of
// them is of no use.
bool readData(VQD_FILE& file, const vqd_material& record, VQ_MATERIAL* material)
{
    const uint8_t* data = file.in.take(record.dataSize);
    const uint8_t* streams = file.in.take(record.vertexStreamSize);
    if (!file.IsWhole())
        return false;
    if (record.vertexStreamSize && !isStreamSection(ByteReader(streams, record.vertexStreamSize)))
        return file.Refuse("Didn't use correct amount of memory in vertex stream data!");
    // material->data stays null then, and findParameter finds nothing for any offset.
    if (!record.dataSize)
        return true;
    // The zeros also lie behind a parameter at the very end of the data, where they end its list
    // of commands.
    constexpr size_t PADDING = (VQ_TCMOD_PADDING_WORDS + 1) * sizeof(uint32_t);  // data may end within a word
    material->data = static_cast<uint32_t*>(VQ_MEM_alloc(record.dataSize + PADDING, MEM_ZEROFILL));
    if (!material->data)
        return false;
    std::memcpy(material->data, data, record.dataSize);
    return true;
}

// ---- Vertices of a pass ---------------------------------------------------------------------------------------------

/// What a pass's pointers lead to. The elements of the vertex format lie behind it.
struct VERTEX_DATA {
    VQ_VTX_FORMAT format;
    // Each points to its own run within the elements below.
    VQ_PASS_STREAM streams[VQ_RS_NUM_STREAMS];
    uint32_t streamNumbers[VQ_RS_NUM_STREAMS];
    // Shared by the streams, packed one after another: DECLARATION_SIZE limits their sum, not each
    // stream.
    uint8_t elements[DECLARATION_SIZE];
};

// Two sections are read side by side: one holds the stream count and the batch's stream numbers,
// the other a count and the element indices for each stream.
bool readStreams(ByteReader numbers, ByteReader elements, VERTEX_DATA* data, uint32_t* streamCount)
{
    *streamCount = numbers.read<uint32_t>();
    // The limit is checked before the array is filled, since the file's count decides how much is
    // written.
    if (*streamCount > VQ_RS_NUM_STREAMS || !numbers.readArray(data->streamNumbers, *streamCount))
        return false;
    uint8_t* next = data->elements;
    for (uint32_t i = 0; i < *streamCount; ++i) {
        const auto count = elements.read<uint32_t>();
        // Compares with the room that is left. With streams of 3 and 2 elements, the second starts
        // at elements + 3 and the third may use what remains behind + 5.
        if (count > static_cast<size_t>(std::end(data->elements) - next))
            return false;
        data->streams[i] = {count, next};
        for (uint32_t element = 0; element < count; ++element)
            *next++ = static_cast<uint8_t>(elements.read<uint32_t>());
    }
    // Asking once is enough: the checks above keep the writes inside the arrays even when the
    // section ends early.
    return elements.ok();
}

// Puts the format, stream lists and format elements into one allocation, so that freeing
// vertexData frees them together.
bool readVertexData(ByteReader& in, const vqd_m_rp& record, VQ_MATERIAL_RPASS* pass)
{
    const ByteReader numbers(in.take(record.mod_streamDataSize), record.mod_streamDataSize);
    const ByteReader elements(in.take(record.mod_ociDataSize), record.mod_ociDataSize);
    ByteReader format(in.take(record.mod_vertexFormatSize), record.mod_vertexFormatSize);
    if (!in.ok())
        return false;
    const auto formatStreams = format.read<uint32_t>();
    // A format without streams ends after its first word.
    const auto elementCount = formatStreams ? format.read<uint32_t>() : 0;
    const uint64_t formatSize = uint64_t{elementCount} * sizeof(VQ_VTX_ELEMENT);
    // Null when the count promises more elements than the section holds, so the allocation below
    // is bounded by the file's real size.
    const uint8_t* formatElements = format.take(formatSize);
    if (!formatElements)
        return false;

    auto* data = static_cast<VERTEX_DATA*>(VQ_MEM_alloc(sizeof(VERTEX_DATA) + formatSize, MEM_ZEROFILL));
    if (!data)
        return false;
    std::memcpy(data + 1, formatElements, formatSize);
    data->format = {formatStreams, elementCount, reinterpret_cast<const VQ_VTX_ELEMENT*>(data + 1)};
    // Handed to the pass before the streams are read. If they turn out damaged, freePass finds the
    // block and frees it.
    pass->vertexData = data;
    pass->vtxFormat = &data->format;
    pass->streamElements = data->streams;
    pass->streamNumbers = data->streamNumbers;
    return readStreams(numbers, elements, data, &pass->streamCount);
}

// ---- Stages of a pass -----------------------------------------------------------------------------------------------

/// False for a code that means nothing.
bool VQ_MATERIAL_resolveTexture(const VQD_FILE& file, uint32_t code, uintptr_t* texture)
{
    // Its top bits make it a special code, which would be refused below if it were not replaced
    // first.
    constexpr uint32_t OLD_DEFAULT_TEXTURE = 0xFFFFFFFB;
    enum KIND : uint32_t { FROM_FILE, LOCAL, UNKNOWN, SPECIAL };
    if (code == OLD_DEFAULT_TEXTURE)
        code = VQD_DEFAULT_TEXTURE;
    // The top two bits are the kind, the rest is a number: 0x00000005 is texture 5 of the file,
    // 0x40000003 is local slot 3.
    const uint32_t kind = code >> 30;
    if (!DEBUG_require(kind != UNKNOWN, "textureCode",
                       "[VQ] Encountered unknown/unsupported texture type code(0x%08x) in model\n", code) ||
        !DEBUG_require(kind != SPECIAL || code == VQD_DEFAULT_TEXTURE, "textureCode",
                       "[VQ] Encountered unknown/unsupported special texture value (0x%08x) in model\n", code))
        return false;
    // Multiplying by 4 pushes the kind out of the 32 bits: 0x40000003 becomes 12, plus 1 is 13,
    // which is slot 3 in the form that stages use.
    if (kind == LOCAL) {
        *texture = uint32_t{code * 4 + 1};
        return true;
    }
    VQ_Texture* found;
    if (kind == FROM_FILE && code < file.textureCount) {
        found = file.textures[code];
        // The stage holds a reference of its own, because freePass gives one back for each stage.
        VQ_TEXTURE_addReference(found);
    } else {
        // A number beyond the file's textures is no reason to refuse the model; the default
        // texture takes its place.
        if (kind == FROM_FILE)
            DEBUG_printf("[VQ] VQD WARNING: \"%s\"\nThere is no texture number %u.\n", file.path, code);
        found = VQ_DB_getTexture("$(VQ)/default");
    }
    *texture = reinterpret_cast<uintptr_t>(found);
    return true;
}

/// An offset outside the data, or between its words, means that there is no parameter.
const uint32_t* findParameter(const VQ_MATERIAL* material, uint32_t dataSize, int32_t offset)
{
    // The sign is tested first, since the casts would turn a negative offset into a huge one. With
    // 12 bytes of data, offset 8 leads to word 2, while -1, 6 and 12 give null.
    const bool exists = offset >= 0 && static_cast<uint32_t>(offset) < dataSize && offset % sizeof(uint32_t) == 0;
    return exists ? material->data + static_cast<size_t>(offset) / sizeof(uint32_t) : nullptr;
}

// Expects stageCount to be set and within VQ_RS_MAX_STAGES. Stages behind a failed one keep
// texture 0, which releaseTexture skips.
bool readStages(VQD_FILE& file, const VQ_MATERIAL* material, uint32_t dataSize, VQ_MATERIAL_RPASS* pass)
{
    for (uint32_t i = 0; i < pass->stageCount; ++i) {
        const auto record = file.in.read<vqd_m_rp_stage>();
        VQ_MATERIAL_STAGE& stage = pass->stages[i];
        // Completeness is tested first, so a texture code from a cut-off record is never looked
        // up.
        if (!file.IsWhole() || !VQ_MATERIAL_resolveTexture(file, record.texture, &stage.texture))
            return false;
        if (record.magFilter > VQ_MAG_LINEAR)
            return file.Refuse("A texture has an unknown filter.");
        stage.uvGenParameter = findParameter(material, dataSize, record.dataOffset);
        stage.uvChannel = record.uvChannel;
        stage.uvGen = record.uvGen;
        stage.addressU = record.addressU;
        stage.addressV = record.addressV;
        stage.minFilter = record.minFilter;
        stage.magFilter = record.magFilter;
        stage.blend = record.blend;
    }
    return true;
}

// ---- Passes ---------------------------------------------------------------------------------------------------------

constexpr struct { uint32_t vqd_m_rp::*isOn; uint32_t flag; } SWITCHES[] = {
    {&vqd_m_rp::unlit,      VQ_RPASS_UNLIT},
    {&vqd_m_rp::fog,        VQ_RPASS_FOG},
    {&vqd_m_rp::depthTest,  VQ_RPASS_ZTEST},
    {&vqd_m_rp::depthWrite, VQ_RPASS_ZWRITE},
    {&vqd_m_rp::alphaTest,  VQ_RPASS_ALPHATEST},
};

void setStates(const vqd_m_rp& record, VQ_MATERIAL_RPASS* pass)
{
    pass->cullMode = record.cullMode;
    pass->blendMode = record.blendMode;
    const float reference = record.alphaReference;
    // 0.5 becomes 127, as the fraction is dropped. Values outside 0 to 1 become 0, and so does
    // NaN, which fails both comparisons; converting them to a byte would be undefined.
    pass->alphaRef = reference >= 0 && reference <= 1 ? static_cast<uint8_t>(reference * 255) : 0;
    for (const auto& [isOn, flag] : SWITCHES)
        pass->flags |= record.*isOn ? flag : 0;
    // Has to follow the loop above, which may have set the flag.
    if (!VQ_RS_isBlendMode(pass->blendMode, true))
        pass->flags &= ~VQ_RPASS_FOG;  // there is no fog colour for this mode
}

// Null for a missing or empty name: the pass is then drawn with its own states. The size is tested
// before the name is touched.
VQ_MODIFIER* findModifier(const uint8_t* name, uint32_t size)
{
    return size && *name ? VQ_MODIFIER_find(HASHNAME_fromString(reinterpret_cast<const char*>(name), size)) : nullptr;
}

// The name may be missing, but the three vertex sections each begin with a count and cannot be
// empty.
bool areSizesValid(const vqd_m_rp& record)
{
    const auto isSize = [](uint32_t size) { return size != 0 && size % 4 == 0; };
    return record.mod_nameSize % 4 == 0 && isSize(record.mod_streamDataSize) && isSize(record.mod_ociDataSize) &&
           isSize(record.mod_vertexFormatSize);
}

// Builds the declaration from the pass's streams and vertex format, so readVertexData must have
// succeeded.
bool makeDeclaration(const VQD_FILE& file, VQ_MATERIAL_RPASS* pass)
{
    D3DVERTEXELEMENT9 declaration[DECLARATION_SIZE];
    VQ_VTXFORMAT_buildFixedDecl(pass, declaration);
    pass->vertexShader = VQ_DB_getVertexShader(nullptr, declaration);
    return pass->vertexShader || file.Refuse("The vertex format of a render pass is unknown.");
}

// The order of the calls is the order in the file: record, modifier name, parameters, three vertex
// sections, stages. The sizes in the record are checked before anything is taken by them. On
// failure the pass is left half filled for VQ_MATERIAL_destroy to clear away.
bool readPass(VQD_FILE& file, const VQ_MATERIAL* material, uint32_t dataSize, VQ_MATERIAL_RPASS* pass)
{
    const auto record = file.in.read<vqd_m_rp>();
    if (!file.IsWhole() || !DEBUG_require(record.rstageCount <= VQ_RS_MAX_STAGES, "rstageCount <= VQ_RS_MAX_STAGES",
                                          "vqd_m_rp.rstageCount > VQ_RS_MAX_STAGES"))
        return false;
    if (!areSizesValid(record))
        return file.Refuse("A render pass has sizes that cannot be.");
    if (!VQ_RS_isBlendMode(record.blendMode, false))
        return file.Refuse("A render pass has an unknown blend mode.");
    setStates(record, pass);
    const uint8_t* modifierName = file.in.take(record.mod_nameSize);
    file.in.skip(record.mod_parameterSize);  // no modifier reads them
    if (!file.IsWhole())
        return false;
    pass->modifier = findModifier(modifierName, record.mod_nameSize);
    if (!readVertexData(file.in, record, pass))
        return file.Refuse("The vertex format of a render pass is damaged.");
    // Set before the stages are read, so that freePass also releases the textures of those that
    // were read before a failure.
    pass->stageCount = record.rstageCount;
    return readStages(file, material, dataSize, pass) && makeDeclaration(file, pass);
}

bool readPasses(VQD_FILE& file, const vqd_material& record, VQ_MATERIAL* material)
{
    for (uint32_t i = 0; i < record.rpassCount; ++i) {
        auto* pass = VQ_MEM_new<VQ_MATERIAL_RPASS>();
        if (!pass)
            return false;
        // Entered and counted before it is read: a failure can then simply return, and destroying
        // the material frees this pass too. Its zero-filled fields tell freePass what does not
        // exist yet.
        material->passes[material->n_passes++] = pass;
        if (!readPass(file, material, record.dataSize, pass))
            return false;
    }
    return true;
}

bool readMaterial(VQD_FILE& file, const vqd_material& record, VQ_MATERIAL* material)
{
    constexpr uint32_t MARK = 0x80000000;
    constexpr int32_t BELOW_ALL_DEPTHS = 10000;
    material->flags = VQ_MATERIAL_CREATED;
    if (record.flags & MARK)
        material->flags |= VQ_MATERIAL_MARKED;
    material->timer = record.timerType;
    // Negative priorities are moved down by 10000: -5 becomes -10005. The lower limit keeps the
    // subtraction from overflowing, so INT32_MIN stays INT32_MIN. Others are not taken over.
    if (record.sortPriority < 0)
        material->sortPriority = std::max(record.sortPriority, INT32_MIN + BELOW_ALL_DEPTHS) - BELOW_ALL_DEPTHS;
    if (!readData(file, record, material) || !readPasses(file, record, material))
        return false;
    // Known only once the passes are read; a material without passes has no first one to ask.
    if (material->n_passes && material->passes[0]->blendMode)
        material->flags |= VQ_MATERIAL_DEPTH_SORTED;
    return true;
}

/// Modifiers make what their passes are drawn with.
void loadPasses(VQ_MATERIAL* material)
{
    // The modifier gets the index and not the pass, and may have no loadPass at all.
    for (uint32_t i = 0; i < material->n_passes; ++i) {
        VQ_MODIFIER* modifier = material->passes[i]->modifier;
        if (modifier && modifier->loadPass)
            modifier->loadPass(modifier, material, i);
    }
}

}  // namespace

bool VQ_MATERIAL_read(VQD_FILE& file)
{
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_MATERIAL))
        return false;
    const auto record = file.in.read<vqd_material>();
    // The pass count is checked here because material->passes has room for VQ_RS_MAX_PASSES, and
    // readPasses relies on it.
    if (!file.IsWhole() || !file.IsName(record.name) ||
        !DEBUG_require(record.rpassCount <= VQ_RS_MAX_PASSES, "rpassCount <= VQ_RS_MAX_PASSES",
                       "[VQ] vqd_material.rpassCount >= VQ_RS_MAX_PASSES"))
        return false;
    auto* material = vqResources.materials.New<VQ_MATERIAL>();
    if (!material)
        return false;
    // Kept apart from whether the material is listed: a duplicate is destroyed, yet the file was
    // read well and the result is true.
    const bool isRead = readMaterial(file, record, material);
    // Modifiers load after the material is listed, so a duplicate never gets modifier data that
    // would have to be freed again.
    if (isRead && VQ_MATERIAL_add(material, record.name, file.info->nameHash))
        loadPasses(material);
    else
        VQ_MATERIAL_destroy(material);
    return isRead;
}
