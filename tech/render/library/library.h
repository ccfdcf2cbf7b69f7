/// The render library: it draws everything that the program shows, in passes called render contexts.
/// Life cycle: VQLIB_config while the platform opens; VQLIB_open; then VQ_IMMEDIATE_open and VQ_CONTEXT_openChain; a
/// VQ_CONTEXT_renderAll each frame; VQ_CONTEXT_closeAll, VQ_IMMEDIATE_close, VQLIB_close. Main thread.
#pragma once
#include <cstdint>

#include "render/state/renderstate.h"

struct MEM_POOL_BLIST;

struct VQLIB_CONFIG {
    uint32_t poolSize;            ///< Of "VQ POOL", which holds all memory of the library.
    MEM_POOL_BLIST* smallBlocks;  ///< Block lists for the pool.
    uint32_t smallBlockCount;
    void (*onTextureLoad)(const char* name);  ///< Called before a texture is loaded from a file; may be null.
};

struct VQ_CLOCK {
    uint32_t milliseconds;
    uint32_t seconds;
    float fraction;  ///< Of a second.
};
/// Indices of the clocks.
enum VQ_TIMER_TYPE : uint32_t {
    VQ_TIMER_TYPE_RUNNING,   ///< The game clock.
    VQ_TIMER_TYPE_PAUSED,    ///< Runs only while the game clock is held.
    VQ_TIMER_TYPE_CONSTANT,  ///< The system's clock.
    VQ_TIMER_TYPES
};

/// The state that all modules of the library share.
struct VQ_STATE {
    VQLIB_CONFIG config;
    bool opened;
    bool framePresented;  ///< No drawn frame waits to be shown.
    uint32_t frameCounter;
    VQ_CLOCK clocks[VQ_TIMER_TYPES];
    struct VQ_Camera* defaultCamera;  ///< May be null.
    struct VQ_Texture* whiteTexture;
    VQ_RENDER_STATE rs;
};
extern VQ_STATE vq;
const VQ_CLOCK& VQ_getClock(uint32_t timer);  ///< Of a VQ_TIMER_TYPE; files may hold others.

bool VQLIB_config(const VQLIB_CONFIG* config);  ///< Null: zeros.
bool VQLIB_open();                              ///< False when no device could be opened.
bool VQLIB_close();                             ///< Does nothing unless the library is open.
