/*
 * Turns a model in memory into the bytes of a model file: a header, then one block each for
 * materials, bones, objects and lights, as far as the model has them. The write functions append
 * to one ByteWriter in the order of the file. Where a record has to state the size of what follows
 * it, that part is first built in a writer of its own. Batches lose their duplicate vertices on
 * the way, and the boxes and radii stored with objects are worked out here from the vertices.
 */
#include "tools/builder/model.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <map>

#include "render/batches/batches.h"
#include "tools/builder/bytewriter.h"

namespace {

/// Position, normal and uv as floats, and the colour between them.
constexpr VQ_VTX_ELEMENT ELEMENTS[] = {{0, 2, 0, 0}, {1, 2, 0, 0}, {4, 7, 3, 0}, {6, 1, 0, 0}};
// Describes MODEL_VERTEX_BONES, the second buffer of a skinned batch, and has to change along with
// that struct.
constexpr VQ_VTX_ELEMENT BONE_ELEMENTS[] = {{0, 1, 0, 0}, {0, 1, 0, 0}};

// Has to come before the record of each block; the file's own header goes without it.
void writeHead(ByteWriter& out, VQ_VQD_BLOCK_ID id)
{
    out.write<vqd_binf>({VQ_VQD_BLOCK_MARKER, id, 0, 0});
}

// Writes the elements as they lie in memory, without a count, so the layout of their type is the
// layout in the file.
template<class T>
void writeArray(ByteWriter& out, const T& values)
{
    out.write({reinterpret_cast<const char*>(std::data(values)), std::size(values) * sizeof(*std::data(values))});
}

// The count is in elements, not in bytes.
template<class T>
void writeCounted(ByteWriter& out, const T& values)
{
    out.write<uint32_t>(static_cast<uint32_t>(std::size(values)));
    writeArray(out, values);
}

// Cuts off names of SIZE characters or more. The last byte is not touched, so the record must have
// been zeroed before; the callers see to that by initialising it with braces.
template<size_t SIZE>
void setName(char (&destination)[SIZE], const std::string& name)
{
    std::strncpy(destination, name.c_str(), SIZE - 1);
}

// Each name takes its closing zero along, which keeps them apart: "ab" and "c" make 5 bytes,
// padded to 8. The sizes that callers store include the padding.
std::string joinNames(const std::vector<std::string>& names)
{
    ByteWriter joined;
    for (const std::string& name : names)
        joined.write({name.c_str(), name.size() + 1});
    joined.align(4);
    return joined.image();
}

// ---- Materials ------------------------------------------------------------------------------------------------------

void writePass(ByteWriter& out, const MODEL_PASS& pass)
{
    constexpr uint32_t STREAMS[] = {1, 0};  // one, the batch's first
    constexpr uint32_t ORDER[] = {0, 1, 2, 3};
    ByteWriter name, order, format;
    // Without a modifier the name stays empty, not even a closing byte is written, and its size is
    // 0.
    if (!pass.modifier.empty()) {
        name.write(pass.modifier);
        name.fill(1);
        name.align(4);
    }
    writeCounted(order, ORDER);
    format.write<uint32_t>(1);
    writeCounted(format, ELEMENTS);

    // Starts from the states that the model gives and overwrites the sizes, which are known only
    // now that the parts are built. The order list, for one, takes 20 bytes: its count and four
    // numbers.
    vqd_m_rp record = pass.states;
    record.rstageCount = static_cast<uint32_t>(pass.stages.size());
    record.mod_nameSize = static_cast<uint32_t>(name.size());
    record.mod_streamDataSize = sizeof STREAMS;
    record.mod_ociDataSize = static_cast<uint32_t>(order.size());
    record.mod_vertexFormatSize = static_cast<uint32_t>(format.size());
    out.write<vqd_m_rp>(record);
    // The parts follow in the order of their sizes in the record; one that moves or changes
    // without its size would shift all that comes after it.
    out.write(name.image());
    writeArray(out, STREAMS);
    out.write(order.image());
    out.write(format.image());
    writeArray(out, pass.stages);
}

void writeMaterial(ByteWriter& out, const MODEL_MATERIAL& material)
{
    writeHead(out, VQ_VQD_BLOCK_ID_MATERIAL);
    // Passes are counted in pieces, but the data in bytes: three commands give a dataSize of 12.
    vqd_material record = {.sortPriority = material.sortPriority,
                           .rpassCount = static_cast<uint32_t>(material.passes.size()),
                           .dataSize = static_cast<uint32_t>(material.data.size() * sizeof(uint32_t))};
    setName(record.name, material.name);
    out.write<vqd_material>(record);
    writeArray(out, material.data);
    for (const MODEL_PASS& pass : material.passes)
        writePass(out, pass);
}

void writeMaterials(ByteWriter& out, const BUILD_MODEL& model)
{
    const std::string textures = joinNames(model.textures), localTextures = joinNames(model.localTextures);
    writeHead(out, VQ_VQD_BLOCK_ID_MATERIAL_INFO);
    out.write<vqd_h_material>({.materialCount = static_cast<uint32_t>(model.materials.size()),
                               .textureCount = static_cast<uint32_t>(model.textures.size()),
                               .textureNameSize = static_cast<uint32_t>(textures.size()),
                               .ltsCount = static_cast<uint32_t>(model.localTextures.size()),
                               .ltsNameSize = static_cast<uint32_t>(localTextures.size())});
    out.write(textures);
    out.write(localTextures);
    for (const MODEL_MATERIAL& material : model.materials)
        writeMaterial(out, material);
}

// ---- Objects --------------------------------------------------------------------------------------------------------

template<class T>
void writeStream(ByteWriter& out, const T& elements, uint32_t buffer)
{
    writeCounted(out, elements);
    out.write<uint32_t>(buffer);
    out.fill(sizeof(uint32_t));
}

// States the size of one vertex but not how many there are; that number stands at the head of the
// streams in writeBatch.
template<class T>
void writeBuffer(ByteWriter& out, const std::vector<T>& vertices)
{
    out.write<uint32_t>(sizeof(T));
    writeArray(out, vertices);
}

/// Corners that are alike become one vertex, which is moved and lit once.
MODEL_BATCH shareVertices(const MODEL_BATCH& batch)
{
    // The list of bones is taken over whole, since the vertices refer to it by position.
    MODEL_BATCH shared = {.material = batch.material, .bones = batch.bones};
    // The key is the bytes of a vertex and, if skinned, of its bones. Corners must agree in all of
    // them to be joined: a different normal or colour keeps two apart. A rectangle given as six
    // corners comes out with four vertices and still six indices.
    std::map<std::string, uint32_t> places;
    // Walks the indices and not the vertices, so a vertex that no triangle uses is dropped.
    for (const uint32_t index : batch.indices) {
        ByteWriter vertex;
        vertex.write<MODEL_VERTEX>(batch.vertices[index]);
        if (!batch.vertexBones.empty())
            vertex.write<MODEL_VERTEX_BONES>(batch.vertexBones[index]);
        const auto [place, isNew] = places.try_emplace(vertex.image(), static_cast<uint32_t>(shared.vertices.size()));
        if (isNew)
            shared.vertices.push_back(batch.vertices[index]);
        if (isNew && !batch.vertexBones.empty())
            shared.vertexBones.push_back(batch.vertexBones[index]);
        shared.indices.push_back(place->second);
    }
    return shared;
}

void writeBatch(ByteWriter& out, const MODEL_BATCH& source)
{
    // Comes first, because the counts, the box and the 16-bit indices below all have to belong to
    // the shared vertices.
    const MODEL_BATCH batch = shareVertices(source);
    const bool isSkinned = !batch.vertexBones.empty();
    const uint32_t buffers = isSkinned ? 2 : 1;
    // Built before the record, which states its size, but written after the bones.
    ByteWriter streams;
    streams.write<uint32_t>(static_cast<uint32_t>(batch.vertices.size()));
    streams.write<uint32_t>(isSkinned ? std::size(MODEL_VERTEX_BONES{}.weights) : 0);
    streams.write<uint32_t>(buffers);
    streams.write<uint32_t>(buffers);
    writeStream(streams, ELEMENTS, 0);
    if (isSkinned)
        writeStream(streams, BONE_ELEMENTS, 1);

    writeHead(out, VQ_VQD_BLOCK_ID_PBATCH);
    vqd_pbatch record = {.boneCount = static_cast<uint32_t>(batch.bones.size()),
                         .vertexStreamSize = static_cast<uint32_t>(streams.size()),
                         .primitiveKind = VQ_PRIMITIVETYPE_D3DPT_INDEX16,
                         .primitiveType = D3DPT_TRIANGLELIST,
                         .primitiveCount = static_cast<uint32_t>(batch.indices.size() / 3)};
    setName(record.material, batch.material);
    // The batch needs at least one triangle, or there is no vertex to begin the box with.
    BUILD_getBox(batch).GetCorners(record.corners);
    out.write<vqd_pbatch>(record);
    writeArray(out, batch.bones);
    out.write(streams.image());
    writeBuffer(out, batch.vertices);
    if (isSkinned)
        writeBuffer(out, batch.vertexBones);
    // Indices are cut to 16 bits without a check here, so no more than 65536 different vertices
    // may be left after sharing.
    writeArray(out, std::vector<uint16_t>(batch.indices.begin(), batch.indices.end()));
    // Keeps what follows on a multiple of four bytes: one triangle has 3 indices, 6 bytes, and
    // gets 2 more.
    if (batch.indices.size() % 2)
        out.fill(sizeof(uint16_t));
}

// Half the diagonal, so a sphere around the centre holds the whole box. A box of 2 by 3 by 6 has a
// diagonal of 7 and a radius of 3.5.
float getRadius(const MODEL_BOX& box)
{
    const VEC3 size = box.maximum - box.minimum;
    return VEC3_length(&size) / 2;
}

void writeObject(ByteWriter& out, const MODEL_OBJECT& object)
{
    writeHead(out, VQ_VQD_BLOCK_ID_OBJECT);
    // Measured from the vertices as they are, without the object's matrix.
    const MODEL_BOX box = BUILD_getBox(object);
    vqd_object record = {.matrix = object.matrix, .centre = box.GetCentre(), .radius = getRadius(box), .lodCount = 1};
    setName(record.name, object.name);
    out.write<vqd_object>(record);
    out.write<uint32_t>(static_cast<uint32_t>(object.batches.size()));
    for (const MODEL_BATCH& batch : object.batches)
        writeBatch(out, batch);
}

void writeObjects(ByteWriter& out, const BUILD_MODEL& model)
{
    // Begins with a real box, as one of zeros would stretch the result to the origin.
    // BUILD_modelFile calls this only when there are objects.
    MODEL_BOX box = BUILD_getBox(model.objects.front());
    for (const MODEL_OBJECT& object : model.objects)
        box.Add(BUILD_getBox(object));
    writeHead(out, VQ_VQD_BLOCK_ID_OBJECT_INFO);
    out.write<vqd_h_object>({.objectCount = static_cast<uint32_t>(model.objects.size()),
                             .flags = model.objectFlags,
                             .centre = box.GetCentre(),
                             .radius = getRadius(box),
                             .boxMinimum = box.minimum,
                             .boxMaximum = box.maximum});
    for (const MODEL_OBJECT& object : model.objects)
        writeObject(out, object);
}

void writeBones(ByteWriter& out, const BUILD_MODEL& model)
{
    writeHead(out, VQ_VQD_BLOCK_ID_BONE_INFO);
    out.write<vqd_h_bone>({.boneCount = static_cast<uint32_t>(model.bones.size())});
    writeArray(out, model.bones);
}

void writeLights(ByteWriter& out, const BUILD_MODEL& model)
{
    writeHead(out, VQ_VQD_BLOCK_ID_LIGHT_INFO);
    out.write<vqd_h_light>({.lightCount = static_cast<uint32_t>(model.lights.size())});
    writeArray(out, model.lights);
}

}  // namespace

// ---- Boxes ----------------------------------------------------------------------------------------------------------

void MODEL_BOX::Add(const MODEL_BOX& other)
{
    minimum = {std::min(minimum.x, other.minimum.x), std::min(minimum.y, other.minimum.y),
               std::min(minimum.z, other.minimum.z)};
    maximum = {std::max(maximum.x, other.maximum.x), std::max(maximum.y, other.maximum.y),
               std::max(maximum.z, other.maximum.z)};
}

// Points on the border count as inside.
bool MODEL_BOX::Contains(const VEC3& point) const
{
    const auto isWithin = [&](AXIS axis) { return point.*axis >= minimum.*axis && point.*axis <= maximum.*axis; };
    return isWithin(&VEC3::x) && isWithin(&VEC3::y) && isWithin(&VEC3::z);
}

void MODEL_BOX::GetCorners(VEC3 (&corners)[8]) const
{
    // Bit 4 of the number chooses x, bit 2 y and bit 1 z: corner 5 has the largest x and z and the
    // smallest y.
    for (int i = 0; i < 8; ++i)
        corners[i] = {i & 4 ? maximum.x : minimum.x, i & 2 ? maximum.y : minimum.y, i & 1 ? maximum.z : minimum.z};
}

AXIS MODEL_BOX::FindLongestSide() const
{
    const VEC3 size = maximum - minimum;
    // With equal sides x wins over y, and y over z, so a cube gives x.
    return size.x >= size.y && size.x >= size.z ? &VEC3::x : size.y >= size.z ? &VEC3::y : &VEC3::z;
}

// Counts every vertex, used by a triangle or not. There must be at least one.
MODEL_BOX BUILD_getBox(const MODEL_BATCH& batch)
{
    MODEL_BOX box = {batch.vertices.front().position, batch.vertices.front().position};
    for (const MODEL_VERTEX& vertex : batch.vertices)
        box.Add({vertex.position, vertex.position});
    return box;
}

// Needs at least one batch, and a vertex in each.
MODEL_BOX BUILD_getBox(const MODEL_OBJECT& object)
{
    MODEL_BOX box = BUILD_getBox(object.batches.front());
    for (const MODEL_BATCH& batch : object.batches)
        box.Add(BUILD_getBox(batch));
    return box;
}

// ---- The file -------------------------------------------------------------------------------------------------------

std::string BUILD_modelFile(const BUILD_MODEL& model)
{
    // The order here is the order of the blocks in the file. One condition decides both whether a
    // block is written and whether its flag is set, so the header can't promise a block that isn't
    // there.
    const struct { uint32_t flag; bool exists; void (*write)(ByteWriter& out, const BUILD_MODEL& model); } parts[] = {
        {VQ_VQD_FLAG_CONTENT_MATERIALS, !model.materials.empty(), writeMaterials},
        {VQ_VQD_FLAG_CONTENT_BONES,     !model.bones.empty(),     writeBones},
        {VQ_VQD_FLAG_CONTENT_OBJECTS,   !model.objects.empty(),   writeObjects},
        {VQ_VQD_FLAG_CONTENT_LIGHTS,    !model.lights.empty(),    writeLights},
    };
    vqd_h_file header = {.fileID = VQ_VQD_FILEID,
                         .fileVersion = VQ_VQD_FILEVERSION,
                         .platformID = VQDINFO_VQD_PLATFORM,
                         .numDirEntries = 1};
    for (const auto& part : parts)
        header.contentFlags |= part.exists ? part.flag : 0;
    ByteWriter out;
    out.write<vqd_h_file>(header);
    out.fill(8);
    for (const auto& part : parts)
        if (part.exists)
            part.write(out, model);
    return out.image();
}
