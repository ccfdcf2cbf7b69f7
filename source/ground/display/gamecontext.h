/// The two render contexts that the game draws through. Immediate batches are drawn by the context that was selected
/// when they began: select one before drawing, and select the old one again where others go on. After each frame the
/// world is selected.
#pragma once
#include <cstdint>
#include <memory>

struct VQ_Camera;
struct VQ_CONTEXT;
struct VQ_LIGHT;
struct VQ_MODEL;

enum GAMECONTEXT : int32_t {
    GAMECONTEXT_WORLD,      ///< Through its cameras.
    GAMECONTEXT_INTERFACE,  ///< Menus, texts and movies, over the world.
    GAMECONTEXTS,
    GAMECONTEXT_NONE = -1
};

void GAMECONTEXT_open();  ///< Once in the program's life.
void GAMECONTEXT_close();
extern bool g_gameContextsOpened;  ///< It stays set. Only tests, which live through many programs, clear it.
void GAMECONTEXT_render();  ///< Shows the last frame and draws a new one.

void GAMECONTEXT_select(GAMECONTEXT context);
GAMECONTEXT GAMECONTEXT_getCurrent();
VQ_CONTEXT* GAMECONTEXT_get(GAMECONTEXT context);
uint32_t GAMECONTEXT_getId(GAMECONTEXT context);
void GAMECONTEXT_enable(GAMECONTEXT context);  ///< Also selects it, as disabling does.
void GAMECONTEXT_disable(GAMECONTEXT context);

void GAMECONTEXT_addModel(GAMECONTEXT context, VQ_MODEL* model);
void GAMECONTEXT_removeModel(GAMECONTEXT context, VQ_MODEL* model);  ///< Does nothing when it was not added.
void GAMECONTEXT_addLight(GAMECONTEXT context, VQ_LIGHT* light);
void GAMECONTEXT_removeLight(GAMECONTEXT context, VQ_LIGHT* light);  ///< Files bring lights that were never added.
void GAMECONTEXT_addCamera(GAMECONTEXT context, VQ_Camera* camera);
void GAMECONTEXT_removeCamera(GAMECONTEXT context, VQ_Camera* camera);

// ---- For several contexts: bit n stands for context n ----
void GAMECONTEXT_enableMask(uint32_t mask);
void GAMECONTEXT_addCameraMask(uint32_t mask, VQ_Camera* camera);  ///< Also clears what a suspended viewport has set.
void GAMECONTEXT_removeCameraMask(uint32_t mask, VQ_Camera* camera);

// ---- Owners: what they hold leaves the contexts and is deleted with them ----
struct GAMECONTEXT_DELETER {
    void operator()(VQ_Camera* camera) const;
    void operator()(VQ_MODEL* model) const;
};
using GAMECONTEXT_CAMERA = std::unique_ptr<VQ_Camera, GAMECONTEXT_DELETER>;  ///< From vqResources.
using GAMECONTEXT_MODEL = std::unique_ptr<VQ_MODEL, GAMECONTEXT_DELETER>;    ///< An instance.
