/*
 * Holds the loaded models by the hash of their file name, and shares them through reference
 * counts. A file is loaded once; callers then take references to its model or make instances of
 * it, and give them back through the delete functions. The mutex guards the name table and the
 * file list, while loading and destroying happen under the device scope. Where both are needed,
 * the device is taken first. Unused models can stay loaded until a cleanup sweeps them.
 */
#include "render/database/database.h"

#include <algorithm>
#include <utility>

#include "base/containers/hashname.h"
#include "base/debug/debug.h"
#include "base/files/archives.h"
#include "base/files/files.h"
#include "base/threads/threads.h"
#include "render/database/database_local.h"
#include "render/device/device.h"
#include "render/lights/lights.h"
#include "render/materials/materials.h"
#include "render/memory/memory.h"
#include "render/models/objects.h"
#include "render/modifiers/modifiers.h"
#include "render/shaders/shaders.h"
#include "render/textures/textures.h"
#include "skeletons/skeleton.h"

constinit VQ_DATABASE g_database{};

namespace {

// Each slot is emptied as its archive is closed, so a second call finds nothing to close.
void closeArchives()
{
    for (MFS_VOLUME*& archive : g_database.archives)
        if (archive)
            MFS_Close(std::exchange(archive, nullptr));
}

// The names end with a null pointer. Slots are filled from 0, so the former archives must have
// been closed before.
void openArchives(const char* const* names)
{
    uint32_t count = 0;
    for (; *names; ++names) {
        if (!DEBUG_require(count < _VQ_DB_MAX_MFS_FILES_, "count < _VQ_DB_MAX_MFS_FILES_",
                           "[VQ] Tried to open too many MFS files!  The _VQ_DB_MAX_VSHADER_MFS_FILES_ setting needs to "
                           "be increased."))
            return;
        g_database.archives[count++] = MFS_Open(*names);
    }
}

/// The mutex must be held.
VQ_VQD_INFO* findFile(uint32_t nameHash)
{
    return static_cast<VQ_VQD_INFO*>(g_database.names->Locate(HASHNAME(nameHash)));
}

// The caller holds the device but not the mutex, so other threads can still look up models during
// a long load.
VQ_VQD_INFO* loadFile(const char* path, uint32_t nameHash, uint32_t loadFlags)
{
    DEBUG_require(g_database.fileCount < VQ_DB_MAX_VQD_FILES, "fileCount < VQ_DB_MAX_VQD_FILES",
                  "Maximum number of VQD files exceeded! (MAX=%d)", VQ_DB_MAX_VQD_FILES);
    auto* info = VQ_MEM_new<VQ_VQD_INFO>();
    if (!info)
        return nullptr;
    info->nameHash = nameHash;
    info->loadFlags = loadFlags;
    if (VQ_loadVQD(info, path)) {
        // Entered only once it has loaded, so that no other thread can find a half-loaded model.
        VQ_DB_addModel(info);
        return info;
    }
    DEBUG_printf("%s(%d) : VQ_DB::loadVQD: WARNING : Failed to load model '%s'\n", __FILE__, __LINE__, path);
    MEM_free(info);
    return nullptr;
}

/// Removes a reference model with its file, unless somebody has come to refer to it.
void deleteReferenceModel(VQ_MODEL* model)
{
    // Taken before the mutex, in the same order as in VQ_DB::loadVQD; the opposite order could
    // leave two threads waiting for each other.
    const VQ_DEVICE_SCOPE device;
    VQ_VQD_INFO* info;
    {
        const MUTEX_LOCK lock(g_database.mutex);
        info = findFile(model->nameHash);
        // The count is looked at again under the mutex, because another thread may have taken a
        // reference since the caller saw zero.
        if (!DEBUG_require(info && info->model == model, "pVQDInfo != NULL", "Could not find model to delete!") ||
            model->references)
            return;
        // Locks the mutex a second time on this thread, so it has to be a recursive one. The info
        // is freed here and must not be used afterwards.
        VQ_DB_removeModelInfo(info);
    }
    // The mutex is free again by now; nobody can find the model any more, since its entry is gone.
    VQ_MODEL_destroy(model);
}

}  // namespace

// ---- Open and close -------------------------------------------------------------------------------------------------

void VQ_DB_open()
{
    g_database = {.mutex = MUTEX_alloc(), .names = new HASHNAME_TABLE(VQ_DB_MAX_VQD_FILES)};
    VQ_MATERIAL_createTable();
    VQ_MODIFIER_registerAll();
}

// Can be called again to change the archives and shader folders, as the former archives are closed
// first.
void VQ_DB_init(const char* const* archives, const char* vertexShaderFolder, const char* pixelShaderFolder)
{
    closeArchives();
    openArchives(archives);
    VQ_DB_setVertexShaderPath(vertexShaderFolder);
    VQ_DB_setPixelShaderPath(pixelShaderFolder);
}

void VQ_DB_close()
{
    // Sweeps out what is unused first, so that the listing after it shows only what is left over.
    VQ_DB_cleanup(true);
    VQ_DB_print();
    // What is still there has leaked, and holds the device.
    while (g_database.lights)
        VQ_DB_deleteLight(g_database.lights);
    while (VQ_VQD_INFO* info = g_database.files) {
        // Without this the deletion would decline a model that still has references, it would stay
        // at the head, and the loop would not end. Models marked VQ_MODEL_KEEP, which the cleanup
        // spares, go here too.
        info->model->references = {};
        deleteReferenceModel(info->model);
    }
    anm_System::Close();
    VQ_MODIFIER_shutdownAll();
    VQ_MATERIAL_destroyTable();
    closeArchives();
    // The table and the mutex go last, because deleting the models above uses both.
    delete g_database.names;
    MUTEX_free(g_database.mutex);
    g_database = {};
}

void VQ_DB_setRecordMode(bool isNormal)
{
    g_database.isRecordModeNormal = isNormal;
}

bool VQ_DB_getRecordMode()
{
    return g_database.isRecordModeNormal;
}

// ---- Models ---------------------------------------------------------------------------------------------------------

void VQ_DB_addModel(VQ_VQD_INFO* info)
{
    const MUTEX_LOCK lock(g_database.mutex);
    if (!DEBUG_require(info && info->model, "model", "Trying to add a NULL model to the database") ||
        !DEBUG_require(!findFile(info->nameHash), "model", "[VQ] Duplicate model being added to database.\n"))
        return;
    // The table and the list hold the same infos and must change together: the table serves
    // lookups, the list serves walks over all files.
    g_database.names->Add(HASHNAME(info->nameHash), info);
    info->next = g_database.files;
    g_database.files = info;
    g_database.fileCount++;
}

// Frees the info but not its model, which the caller has to destroy.
void VQ_DB_removeModelInfo(VQ_VQD_INFO* info)
{
    const MUTEX_LOCK lock(g_database.mutex);
    // Points at the link that leads to the info, so the head of the list needs no case of its own.
    VQ_VQD_INFO** place = &g_database.files;
    while (*place && *place != info)
        place = &(*place)->next;
    if (!DEBUG_require(*place, "info"))
        return;
    *place = info->next;
    g_database.names->Remove(HASHNAME(info->nameHash));
    g_database.fileCount--;
    MEM_free(info);
}

// Returns the file's info and takes no reference on the model here. If the file is already loaded,
// loadFlags has no effect.
VQ_VQD_INFO* VQ_DB::loadVQD(const char* name, uint32_t loadFlags)
{
    char path[FILE_MAX_FILENAME];
    if (!DEBUG_require(name, "VQDName", "NULL VQDName") || !FILE_getFilename(name, path))
        return nullptr;
    const uint32_t nameHash = HASHNAME(path);
    const auto find = [=] {
        const MUTEX_LOCK lock(g_database.mutex);
        return findFile(nameHash);
    };
    // A first look without the device, so that a file already loaded costs no wait for it.
    if (VQ_VQD_INFO* loaded = find())
        return loaded;
    const VQ_DEVICE_SCOPE device;
    VQ_VQD_INFO* loaded = find();  // by another thread, while this one waited
    return loaded ? loaded : loadFile(path, nameHash, loadFlags);
}

// Finds only what is already loaded and returns null otherwise; it never loads.
VQ_MODEL* VQ_DB_getVQD(const char* name, bool addReference)
{
    char path[FILE_MAX_FILENAME];
    if (!DEBUG_require(name, "VQDName", "Trying to get a model using a NULL VQDName") || !FILE_getFilename(name, path))
        return nullptr;
    // Held until the reference is added, so that deleteReferenceModel cannot remove the model
    // between the search and the count.
    const MUTEX_LOCK lock(g_database.mutex);
    const VQ_VQD_INFO* info = findFile(HASHNAME(path));
    if (info && addReference)
        info->model->references.Add();
    return info ? info->model : nullptr;
}

// The caller owns the reference and gives it back with VQ_DB_deleteModel.
VQ_MODEL* VQ_DB_getVQDByName(const char* name)
{
    return VQ_DB_getVQD(name, true);
}

VQ_MODEL* VQ_DB_createModelInstance(const char* name)
{
    if (!DEBUG_require(name, "VQDName", "Trying to create a model instance using a NULL VQDName"))
        return nullptr;
    VQ_MODEL* reference = VQ_DB_getVQD(name, true);
    if (!reference)
        return nullptr;
    VQ_MODEL* instance = VQ_MODEL_createInstance(reference);
    // The reference taken above only kept the model alive while the instance was made. Dropping it
    // deletes nothing even at zero, so the model stays loaded for further instances until a
    // cleanup.
    reference->references.Drop();
    return instance;
}

void VQ_DB_addModelReference(VQ_MODEL* model)
{
    model->references.Add();
}

// An instance is destroyed at once. A reference model only loses one reference: from 2 to 1 it
// stays, from 1 to 0 it is deleted, even if it is marked VQ_MODEL_KEEP.
void VQ_DB_deleteModel(VQ_MODEL* model)
{
    if (!DEBUG_require(model, "model", "Trying to delete NULL model") ||
        !DEBUG_require(model->magic == VQ_MODEL_MAGIC_ID, "model->magic == VQ_MODEL_MAGIC_ID",
                       "[VQ] Encountered an invalid VQ_MODEL structure!"))
        return;
    if (!(model->flags & VQ_MODEL_IS_REFERENCE)) {
        VQ_MODEL_destroy(model);
        return;
    }
    if (!model->references.Drop())
        deleteReferenceModel(model);
}

// ---- Objects --------------------------------------------------------------------------------------------------------

void VQ_DB_addObject(VQ_OBJECT* object)
{
    if (!DEBUG_require(object, "object", "Trying to add a NULL object to the database") ||
        !DEBUG_require(object->flags & VQ_OBJECT_FLAG_IS_REFERENCE, "object->flags & VQ_OBJECT_FLAG_IS_REFERENCE",
                       "The object you are trying to add is not a reference object!"))
        return;
    VQ_MODEL* model = object->parentModel;
    // The array is not grown here, so it must already have room for one more pointer.
    model->objects[model->objectCount++] = object;
}

// Adds a reference to the object it finds, to be given back with VQ_DB_deleteObject.
VQ_OBJECT* VQ_DB_findObject(uint32_t nameHash, uint32_t fileHash)
{
    const MUTEX_LOCK lock(g_database.mutex);
    const VQ_VQD_INFO* file = findFile(fileHash);
    // A file that is not loaded gives an empty span, so the search ends in the same null as an
    // unknown object.
    const auto objects = file ? file->model->getObjects() : std::span<VQ_OBJECT* const>();
    const auto found = std::ranges::find(objects, nameHash, &VQ_OBJECT::nameHash);
    if (found == objects.end())
        return nullptr;
    (*found)->references.Add();
    return *found;
}

void VQ_DB_deleteObject(VQ_OBJECT* object)
{
    if (!DEBUG_require(object, "object", "Trying to delete NULL object"))
        return;
    if (object->flags & VQ_OBJECT_FLAG_IS_REFERENCE) {
        if (object->references.Drop())
            return;
        VQ_MODEL* model = object->parentModel;
        // Moves the later objects down by one and returns the leftover tail. Removing b from a, b,
        // c leaves a, c in front and a tail of one, and the count goes from 3 to 2. An empty tail
        // means that the object was not there.
        const auto rest = std::ranges::remove(std::span(model->objects, model->objectCount), object);
        if (!DEBUG_require(!rest.empty(), "object", "Could not find reference object to delete!"))
            return;
        model->objectCount--;
    }
    VQ_OBJECT_destroy(object);
}

// ---- Everything -----------------------------------------------------------------------------------------------------

namespace {

void printTitle(const char* name)
{
    constexpr char LINE[] = "===================\n";
    DEBUG_printf("\n");
    DEBUG_printf(LINE);
    DEBUG_printf("= %s() =\n", name);
    DEBUG_printf(LINE);
}

// The mutex is released on return, so the model may gain a reference before it is deleted;
// deleteReferenceModel checks for that.
VQ_MODEL* findUnusedModel()
{
    const MUTEX_LOCK lock(g_database.mutex);
    for (const VQ_VQD_INFO* info = g_database.files; info; info = info->next)
        if (!info->model->references && !(info->model->flags & VQ_MODEL_KEEP))
            return info->model;
    return nullptr;
}

void printModel(const VQ_MODEL* model)
{
    // Only the low 32 bits, to fit the eight hex digits printed.
    const auto address = static_cast<uint32_t>(reinterpret_cast<uintptr_t>(model));
    if (model->references)
        DEBUG_printf("\tModel: %08x (%u)\n", address, uint32_t{model->references});
    else
        DEBUG_printf("\tModel: [unreferenced] %08x\n", address);
}

}  // namespace

void VQ_DB_freeModelsAndObjects(bool print)
{
    // Searches from the head each time, because the deletion frees the list node just visited.
    while (VQ_MODEL* model = findUnusedModel()) {
        if (print)
            DEBUG_printf("\tModel: %08x\n", static_cast<uint32_t>(reinterpret_cast<uintptr_t>(model)));
        deleteReferenceModel(model);
    }
}

void VQ_DB_cleanup(bool print)
{
    // Held over the whole sweep; deleteReferenceModel takes the device again inside it, so the
    // scope must nest.
    const VQ_DEVICE_SCOPE device;
    if (print)
        printTitle("VQ_DB_cleanup");
    VQ_DB_freeModelsAndObjects(print);
    VQ_DB_freeMaterials(false);
    VQ_DB_freeTextures(print);
    VQ_DB_freeVertexShaders(print);
}

void VQ_DB_print()
{
    const VQ_DEVICE_SCOPE device;
    printTitle("VQ_DB_print");
    for (const VQ_VQD_INFO* info = g_database.files; info; info = info->next)
        printModel(info->model);
    for (const VQ_VQD_INFO* info = g_database.files; info; info = info->next)
        for (const VQ_OBJECT* object : info->model->getObjects())
            DEBUG_printf("\tObject: %08x (%u)\n", object->nameHash, uint32_t{object->references});
    for (const VQ_LIGHT* light = g_database.lights; light; light = light->next)
        DEBUG_printf("\tLight: %08x \n", light->nameHash);
    VQ_DB_printTextures();
    VQ_DB_printVertexShaders();
    VQ_MATERIAL_print();
}
