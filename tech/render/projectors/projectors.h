/// Projectors are lights that throw a map on the surfaces that receive it: additive ones a picture, the others a
/// shadow. Each frame they are linked anew to what they reach of a render context; shader modifiers then draw them
/// (modifiers.h). A surface receives when its render pass names one of the modifiers PROJRCVR_0_D3D to PROJRCVR_2_D3D.
/// Main thread.
#pragma once

#include <span>
#include <windows.h>

struct VQ_CONTEXT;
struct VQ_LIGHT;
struct VQ_PBATCH;

/// Forgets the projectors of the last frame, and links the context's lights. Its cameras know already what they see.
void VQ_PROJMAP_process(VQ_CONTEXT* context);

/// Links one projector.
void VQ_PROJECTOR_link(VQ_CONTEXT* context, const VQ_LIGHT* light);
/// The map lies there again and again.
bool VQ_PROJECTOR_repeats(const VQ_LIGHT& light, const VQ_PBATCH& batch);
/// The part of the viewport where some projectors reach a batch, in the view that is being drawn. Empty: none of it.
RECT VQ_PROJECTOR_findReach(std::span<const VQ_LIGHT* const> lights, const VQ_PBATCH& batch);
bool VQ_PROJECTOR_isInView(const VQ_CONTEXT* context, const VQ_LIGHT* light);  ///< Of one of the context's cameras.
