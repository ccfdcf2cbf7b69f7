/// The render database: what was loaded from files, shared by name and counted by reference. Textures, materials and
/// shaders keep lists of their own; this module holds the model files with their models, and the projector lights.
/// Life cycle: the library calls VQ_DB_open and VQ_DB_close; the game calls VQ_DB_init before it loads a model.
/// Any thread may load and delete. Loading a file, and freeing what nobody refers to, hold the device meanwhile, so
/// that neither sees the other's half-done work; everything else takes a moment.
#pragma once
#include <cstdint>

struct VQ_LIGHT;
struct VQ_MODEL;
struct VQ_OBJECT;

constexpr uint32_t VQ_DB_MAX_VQD_FILES = 512;

/// How a model file is loaded.
enum VQ_LOAD : uint32_t {
    VQ_LOAD_PROJECTORS = 2,  ///< Makes the projector lights in it.
    VQ_LOAD_MODEL = 12,
    VQ_LOAD_SCENE = 14
};

/// A loaded model file; it lives as long as its reference model.
struct VQ_VQD_INFO {
    uint32_t nameHash;  ///< Of the full path without the extension.
    VQ_MODEL* model;
    uint32_t loadFlags;  ///< VQ_LOAD
    VQ_VQD_INFO* next;
};

void VQ_DB_open();
/// The archives of vertex programs, as a list that ends with null, and the folders of both kinds of program.
void VQ_DB_init(const char* const* archives, const char* vertexShaderFolder, const char* pixelShaderFolder);
void VQ_DB_close();

/// False while device objects are released for a reset: their owners' records then stay, to be filled again.
void VQ_DB_setRecordMode(bool isNormal);
bool VQ_DB_getRecordMode();

// ---- Models; names have no extension ----
namespace VQ_DB {
VQ_VQD_INFO* loadVQD(const char* name, uint32_t loadFlags);  ///< Null, with a log line, when it cannot be read.
}
VQ_MODEL* VQ_DB_getVQD(const char* name, bool addReference);  ///< The reference model of a loaded file, or null.
VQ_MODEL* VQ_DB_getVQDByName(const char* name);               ///< The same; adds a reference.
VQ_MODEL* VQ_DB_createModelInstance(const char* name);        ///< Null when the file is not loaded.
void VQ_DB_addModelReference(VQ_MODEL* model);
void VQ_DB_deleteModel(VQ_MODEL* model);        ///< An instance, or one reference to a reference model.
void VQ_DB_addModel(VQ_VQD_INFO* info);         ///< Lists a file that was read, with its reference model.
void VQ_DB_removeModelInfo(VQ_VQD_INFO* info);  ///< Takes it off the list, and frees the record.

// ---- Reference objects: they live as long as their models ----
void VQ_DB_addObject(VQ_OBJECT* object);                            ///< The model has room for it.
VQ_OBJECT* VQ_DB_findObject(uint32_t nameHash, uint32_t fileHash);  ///< Adds a reference; null when there is none.
void VQ_DB_deleteObject(VQ_OBJECT* object);                         ///< An instance, or one reference.

// ---- Projector lights ----
VQ_LIGHT* VQ_DB_firstLight();  ///< The others follow by `next`.
VQ_LIGHT* VQ_DB_findLight(uint32_t nameHash);
bool VQ_DB_addLight(VQ_LIGHT* light);  ///< False when there is one of that name.
void VQ_DB_deleteLight(VQ_LIGHT* light);

// ---- Everything ----
void VQ_DB_cleanup(bool print);  ///< Frees what nobody refers to.
void VQ_DB_freeModelsAndObjects(bool print);
void VQ_DB_print();
