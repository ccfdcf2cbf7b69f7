// From a model file to a reference model.
#include <algorithm>
#include <cstring>
#include <string>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/debug/reading.h"
#include "base/files/files.h"
#include "render/database/database_local.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/objects.h"
#include "render/textures/textures.h"

namespace {

bool readHeader(VQD_FILE& file, uint32_t* content)
{
    // The checks go from the most basic to the most special, so a file of another kind is reported
    // as such and not as one with a wrong version.
    const auto header = file.in.read<vqd_h_file>();
    if (!DEBUG_require(header.fileID == VQ_VQD_FILEID, "fileID == VQ_VQD_FILEID",
                       "[VQ] VQD ERROR: \"%s\"\nNot a VQD file!", file.path) ||
        !DEBUG_require(header.fileVersion == VQ_VQD_FILEVERSION, "fileVersion == VQ_VQD_FILEVERSION",
                       "[VQ] VQD ERROR: \"%s\"\nIncorrect File Version!\nFile Version: %d\nEngine Version: %d",
                       file.path, header.fileVersion, VQ_VQD_FILEVERSION) ||
        !DEBUG_require(header.platformID == VQDINFO_VQD_PLATFORM, "platformID == VQDINFO_VQD_PLATFORM",
                       "[VQ] VQD ERROR: \"%s\"\nIncorrect PlatformID!", file.path) ||
        !DEBUG_require(header.numDirEntries, "numDirEntries != 0", "[VQ] VQD file \"%s\" has 0 directory entries!",
                       file.path))
        return false;
    // Being 64 bits wide, it widens the product too: 0x20000000 entries would give 0 in 32 bits,
    // and the skip would go unnoticed.
    constexpr uint64_t DIRECTORY_ENTRY_SIZE = 8;
    file.in.skip(header.numDirEntries * DIRECTORY_ENTRY_SIZE);
    *content = header.contentFlags;
    return file.IsWhole();
}

// ---- Materials ------------------------------------------------------------------------------------------------------

/// Calls the function with each of the names, which lie back to back.
template<class FUNCTION>
bool readNames(VQD_FILE& file, uint32_t count, uint32_t size, FUNCTION function)
{
    // Takes the whole block of names at once, so the reader stands behind it whatever the names
    // hold. The pointer may be used only after IsWhole.
    const auto* name = reinterpret_cast<const char*>(file.in.take(size));
    if (!file.IsWhole())
        return false;
    const char* const end = name + size;
    for (uint32_t i = 0; i < count; ++i) {
        // The search stops at the end of the block. With the 5 bytes "ab", 0, "c", 0 the names
        // start at 0 and 3; a third would search 0 bytes, find nothing and refuse the file.
        const auto* terminator = static_cast<const char*>(std::memchr(name, 0, end - name));
        if (!terminator)
            return file.Refuse("A name has no end.");
        function(i, name);
        name = terminator + 1;
    }
    return true;
}

constexpr uint32_t MAX_NAMES_SIZE = 4096;

bool readTextures(VQD_FILE& file, const vqd_h_material& header)
{
    if (!header.textureCount)
        return true;
    // Both limits are tested before a name is read; the one on the count keeps the writes within
    // file.textures.
    return DEBUG_require(header.textureNameSize <= MAX_NAMES_SIZE, "textureNameSize <= 4096",
                         "Texture temp string buffer size needs increasing for file %s\n", file.path) &&
           DEBUG_require(header.textureCount <= VQD_FILE::MAX_TEXTURES, "textureCount <= 255",
                         "VQ_Texture* array size needs increasing for file %s\n", file.path) &&
           readNames(file, header.textureCount, header.textureNameSize, [&](uint32_t i, const char* name) {
               // Each texture comes with a reference, and the count rises with each one. If a
               // later name is faulty, VQ_loadVQD thus releases exactly those that were got.
               file.textures[i] = VQ_DB_getTexture(name);
               file.textureCount = i + 1;
           });
}

bool readLocalTextures(VQD_FILE& file, const vqd_h_material& header)
{
    if (!header.ltsCount)
        return true;
    // Only the hashes of these names are kept, in the model; no texture is looked up here. The
    // limit on the count guards the model's fixed array.
    VQ_MODEL* model = file.info->model;
    return DEBUG_require(header.ltsNameSize <= MAX_NAMES_SIZE, "ltsNameSize <= 4096",
                         "Local texture temp string buffer size needs increasing for file %s\n", file.path) &&
           DEBUG_require(header.ltsCount <= MAX_LOCAL_TEXTURE_NAMES, "ltsCount <= MAX_LOCAL_TEXTURE_NAMES",
                         "Local texture count > MAX_LOCAL_TEXTURE_NAMES in file %s\n", file.path) &&
           readNames(file, header.ltsCount, header.ltsNameSize, [&](uint32_t i, const char* name) {
               model->m_localTextures[i].nameHash = HASHNAME(name);
               model->localTextureCount = i + 1;
           });
}

bool readMaterials(VQD_FILE& file)
{
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_MATERIAL_INFO))
        return false;
    // The texture names must be read before the materials, whose stages refer to textures by their
    // index in the file's table.
    const auto header = file.in.read<vqd_h_material>();
    if (!file.IsWhole() || !readTextures(file, header) || !readLocalTextures(file, header))
        return false;
    for (uint32_t i = 0; i < header.materialCount; ++i)
        if (!VQ_MATERIAL_read(file))
            return false;
    return true;
}

// ---- Bones and objects ----------------------------------------------------------------------------------------------

bool readBones(VQD_FILE& file)
{
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_BONE_INFO))
        return false;
    const auto header = file.in.read<vqd_h_bone>();
    file.in.skip(header.skipSize);
    // In 64 bits, as 0x4000000 matrices of 64 bytes would come to 0 in 32.
    const uint64_t size = uint64_t{header.boneCount} * sizeof(MTX);
    const uint8_t* matrices = file.in.take(size);
    // Comes before the allocation, so a made-up count cannot ask for more memory than the file has
    // matrices for.
    if (!file.IsWhole() || !DEBUG_require(header.boneCount, "boneCount != 0",
                                          "VQD ERROR: \"%s\"\nNo bones in bone data block!", file.path))
        return false;
    auto* bones = VQ_MEM_new<MTX>(header.boneCount);
    if (!bones)
        return false;
    // Copied, because the file's image is freed when VQ_loadVQD returns.
    std::memcpy(bones, matrices, size);
    file.info->model->bones = bones;
    file.info->model->boneCount = header.boneCount;
    return true;
}

bool readObjects(VQD_FILE& file)
{
    if (!file.ReadHead(VQ_VQD_BLOCK_ID_OBJECT_INFO))
        return false;
    const auto header = file.in.read<vqd_h_object>();
    if (!file.IsWhole() || !DEBUG_require(header.objectCount, "objectCount != 0",
                                          "VQD ERROR: \"%s\"\nModel contains no objects!", file.path))
        return false;
    // Each object takes at least a head of 16 bytes and a record of 292. With 1000 bytes left, 3
    // objects are possible and 4 are refused. Dividing avoids a product that could overflow, and
    // the test bounds the array allocated below.
    if (header.objectCount > file.in.left() / (sizeof(vqd_binf) + sizeof(vqd_object)))
        return file.Refuse("There are more objects than the file can hold.");
    VQ_MODEL* model = file.info->model;
    model->boxMinimum = header.boxMinimum;
    model->boxMaximum = header.boxMaximum;
    model->sphere = {header.centre, header.radius};
    model->objects = VQ_MEM_new<VQ_OBJECT*>(header.objectCount);
    if (!model->objects)
        return false;
    // Must be set before the first object is read, as VQ_OBJECT_read gets these flags through
    // `file`.
    file.objectFlags = header.flags;
    // Nothing in this loop raises objectCount itself: VQ_DB_addObject has to, or the loop would
    // not end. The count before the call is also the index of the new object.
    while (model->objectCount < header.objectCount) {
        VQ_OBJECT* object = VQ_OBJECT_read(model, file, model->objectCount);
        if (!object)
            return false;
        VQ_DB_addObject(object);
    }
    return true;
}

// ---- All of it ------------------------------------------------------------------------------------------------------

bool readContent(VQD_FILE& file)
{
    uint32_t content;
    if (!readHeader(file, &content))
        return false;
    // A content value of 13 (1 + 4 + 8) means materials, objects and lights, but no bones.
    const bool hasMaterials = content & VQ_VQD_FLAG_CONTENT_MATERIALS,
               hasObjects = content & VQ_VQD_FLAG_CONTENT_OBJECTS;
    if (!DEBUG_require(hasMaterials || !hasObjects, "contentFlags & VQ_VQD_FLAG_CONTENT_MATERIALS",
                       "VQD ERROR: \"%s\"\nTrying to load objects without materials.", file.path))
        return false;
    // Made before any block is read, since the readers of local textures, bones and objects fill
    // it in.
    file.info->model = VQ_MODEL_create(file.info->nameHash);
    // The order is that of the blocks in the file: each reader starts where the one before it
    // stopped, and a block that is not flagged takes no bytes. The first failure ends the chain.
    // Lights come last and are checked before any is listed, so no later fault can leave some
    // behind.
    return file.info->model && (!hasMaterials || readMaterials(file)) &&
           (!(content & VQ_VQD_FLAG_CONTENT_BONES) || readBones(file)) && (!hasObjects || readObjects(file)) &&
           (!(content & VQ_VQD_FLAG_CONTENT_LIGHTS) || VQ_DB_readLights(file));
}

void freeContent(VQ_VQD_INFO* info)
{
    // There is no model yet when the header was refused.
    if (info->model)
        VQ_MODEL_destroy(info->model);
    // Materials are found by the hash of their file, so this also reaches those read before a
    // later block failed.
    VQ_MATERIAL_freeOf(info->nameHash);
}

}  // namespace

bool VQ_loadVQD(VQ_VQD_INFO* info, const char* path)
{
    // The caller passes the path without its extension. The record's model must be null at this
    // point, because freeContent destroys whatever it finds there, even if the header is already
    // at fault.
    const std::string name = std::string(path) + ".vqd";
    uint32_t size = 0;
    // The reader works directly in this image, which lives until the function returns. Whatever
    // must last longer has to be copied out of it.
    const MEM_PTR<void> image(FILE_loadEx(name.c_str(), MEM_TOPDOWN | FILEFLAG_IGNOREASSERTS, &size, 0));
    if (!image) {
        DEBUG_printf("VQ_loadVQD:Warning: Could not open file \"%s\"\n", name.c_str());
        return false;
    }
    const DEBUG_READING reading({name.c_str()});
    // The fields not named here start at zero, among them textureCount, which the release below
    // depends on.
    VQD_FILE file = {.path = name.c_str(), .info = info, .in = {image.get(), size}};
    const bool isRead = readContent(file);
    // After a failure the record's model is gone, so the caller must not use it.
    if (!isRead)
        freeContent(info);
    // Whoever uses them has references of their own by now.
    std::for_each_n(file.textures, file.textureCount, VQ_TEXTURE_release);
    return isRead;
}
