/// The render database: everything that is loaded from files, shared by name and counted by reference. Textures,
/// shaders and materials keep their own lists; this module holds models, objects and projector lights, and frees what
/// nobody refers to.
/// Life cycle: VQ_DB_open and VQ_DB_close belong to the library; the game calls VQ_DB_init before it loads anything.
/// Any thread may load; each call takes the device first, so that a clean-up never meets a half-read file.
#pragma once
#include <cstdint>

struct VQ_LIGHT;
struct VQ_MODEL;
struct VQ_OBJECT;

constexpr uint32_t VQ_DB_MAX_VQD_FILES = 512;

/// How a model file is loaded. Bit 1 makes the projector lights in it.
enum VQ_LOAD : uint32_t { VQ_LOAD_MODEL = 12, VQ_LOAD_SCENE = 14 };

/// A loaded model file; it lives as long as its reference model. Names are full paths without the extension.
struct VQ_VQD_INFO {
    uint32_t nameHash;
    VQ_MODEL* model;
    uint16_t objectCount;
    uint32_t loadFlags;
    VQ_VQD_INFO* next;
};

void VQ_DB_open();
/// The archives of vertex programs, a list that ends with null, and the folders of both kinds of program.
void VQ_DB_init(const char* const* archives, const char* vertexShaderFolder, const char* pixelShaderFolder);
void VQ_DB_close();

// ---- Files and models ----
namespace VQ_DB {
VQ_VQD_INFO* loadVQD(const char* name, uint32_t loadFlags);  ///< Null, with a log line, when it cannot be read.
}
VQ_MODEL* VQ_DB_getVQD(const char* name, bool addReference);  ///< The reference model of a loaded file, or null.
VQ_MODEL* VQ_DB_getVQDByName(const char* name);               ///< The same; adds a reference.
VQ_MODEL* VQ_DB_createModelInstance(const char* name);        ///< Null when the file is not loaded.
void VQ_DB_addModelReference(VQ_MODEL* model);
void VQ_DB_deleteModel(VQ_MODEL* model);  ///< An instance, or one reference to a reference model.
VQ_LIGHT* VQ_DB_findLight(uint32_t nameHash);
void VQ_DB_deleteLight(VQ_LIGHT* light);

// ---- All of it ----
void VQ_DB_cleanup(bool print);  ///< Frees what nobody refers to.
void VQ_DB_print();

// ---- For the readers of model files ----
void VQ_DB_addModel(VQ_MODEL* model);
void VQ_DB_removeModelInfo(VQ_VQD_INFO* info);
void VQ_DB_addObject(VQ_OBJECT* object);
VQ_OBJECT* VQ_DB_findObject(uint32_t nameHash, uint32_t fileHash);  ///< Adds a reference.
void VQ_DB_deleteObject(VQ_OBJECT* object);
bool VQ_DB_addLight(VQ_LIGHT* light);  ///< False when there is one of that name.

// ---- Hook of the platform's debug output ----
intptr_t VQ_CFG_debugRectangle(void* rectangle);  ///< RENDSYS_RECT_ARGUMENT
