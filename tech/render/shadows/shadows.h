/// Shadows that dynamic models throw on the scenes around them. Each is drawn from the direction of its light into a
/// small map, which the scenes' surfaces receive as a projector (projectors.h). At most 16 show in a frame; only some
/// are drawn anew each time, unless they ask for more. Main thread.
///
///     VQ_SHADOWMAP_init(&shadow);
///     shadow.models[shadow.m_num_models++] = model;
///     shadow.centre = place;          // every frame, from here on
///     VQ_SHADOWMAP_add(&shadow);
#pragma once
#include <cstdint>

#include "base/maths/maths.h"

struct VQ_CONTEXT;
struct VQ_LIGHT;
struct VQ_MODEL;
struct VQ_Texture;

constexpr uint32_t MAX_MODELS = 8;
enum VQ_SHADOWMAP_FLAG : uint32_t {
    VQ_SHADOWMAP_ALWAYS = 1,  ///< Drawn anew in every frame.
    // Set by the module only.
    VQ_SHADOWMAP_ACTIVE = 2,
    VQ_SHADOWMAP_DUE = 4,
    VQ_SHADOWMAP_DRAWN = 8,  ///< Since it has its slot.
};

struct VQ_SHADOWMAP {
    uint32_t blur;  ///< 0: hard edges, 1: soft ones, 2: softer.
    uint32_t flags;
    uint32_t m_num_models;
    VQ_MODEL* models[MAX_MODELS];
    VEC3 direction;                   ///< In which the light shines.
    VEC3 centre;                      ///< Of the models.
    float radius;                     ///< Half the side of the square that the shadow covers.
    float distance;                   ///< From the light to the centre.
    float strengthA, strengthB;       ///< Their product is the shadow's darkness.
    float nearDistance, farDistance;  ///< From the light: where the shadow begins, and where it has faded away.

    // Of the module:
    VQ_LIGHT* light;
    float fade;      ///< A new shadow comes in slowly.
    int32_t slot;    ///< Of its map, or -1.
    uint32_t frame;  ///< In which it had the slot last.
};

void VQ_SHADOWMAP_open();
void VQ_SHADOWMAP_close();

VQ_SHADOWMAP* VQ_SHADOWMAP_init(VQ_SHADOWMAP* map);
void VQ_SHADOWMAP_delete(VQ_SHADOWMAP* map);  ///< The caller gives the record back.
bool VQ_SHADOWMAP_add(VQ_SHADOWMAP* map);     ///< For the next frame. False when there are too many.
void VQ_SHADOWMAP_forgetModel(const VQ_MODEL* model);  ///< Which is being deleted.

void VQ_SHADOWMAP_process(VQ_CONTEXT* context);  ///< After VQ_PROJMAP_process.
/// Before the frame is presented. What was drawn in it shows from the frame after the next one on: without a graphics card
/// the next one is prepared while this one is still being filled.
void VQ_SHADOWMAP_finishFrame();
