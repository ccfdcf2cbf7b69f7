#include "animation/anim.h"
#include "base/debug/debug.h"

namespace {

bool isLayer(int32_t layer, const char* message)
{
    return DEBUG_require(layer >= 0 && layer < ANIM_TOTAL_LAYERS, "layer>=0 && layer<ANIM_TOTAL_LAYERS", "%s%d\n",
                         message, layer);
}

/// What is below the overlay keeps this share.
anm_BlendControl keepShare(float share)
{
    return {share, share, 0};
}

}  // namespace

/// Each overlay that plays and has a map lies over all that is below it. Its blend brings it in.
anm_Node* ANIM_LAYERED::MakeTree(float seconds)
{
    anm_Node* tree = base.GetNode();
    for (int32_t i = 0; i < ANIM_TOTAL_LAYERS; ++i) {
        anm_Node* const overlay = overlays[i].GetNode();
        const bool wasShown = m_isShown[i];
        m_isShown[i] = tree && overlay && morphs[i].GetTarget();
        if (!m_isShown[i])
            continue;
        morphs[i].Update(seconds);
        anm_BlendControl& control = m_nodes[i].control;
        const float frames = overlays[i].GetBlendFrames();
        if (i == 0 && flags & ANIM_HOLDS_OVERLAY)
            control = keepShare(overlayWeight);
        else if (!wasShown)
            control = frames > 0 ? anm_BlendControl(1, 0, frames) : keepShare(0);
        m_nodes[i].Init(*tree, *overlay, control, morphs[i].GetWeights());
        tree = &m_nodes[i];
    }
    return tree;
}

void ANIM_LAYERED::PlayWithOverlay(int32_t baseAnimation, int32_t overlayAnimation, float weight, bool keep,
                                   ANIM_PLAY how)
{
    how.flags = keep ? ANIM_PLAY_HOLD : ANIM_PLAY_HOLD | ANIM_PLAY_RESTART;
    base.Play(baseAnimation, how);
    overlays[0].Play(overlayAnimation, how);
    overlayWeight = weight;
}

void ANIM_LAYERED::SwitchKeepingFrames(int32_t baseAnimation, int32_t overlayAnimation, float blendSeconds)
{
    ANIM_PLAY how = {.flags = ANIM_PLAY_HOLD | ANIM_PLAY_RESTART, .holdSeconds = 0.0001f, .blendSeconds = blendSeconds};
    how.startFrame = base.GetFrame();
    base.Play(baseAnimation, how);
    how.startFrame = overlays[0].GetFrame();
    overlays[0].Play(overlayAnimation, how);
}

void ANIM_LAYERED::StartOverlayBlendPair(int32_t layer, int32_t first, int32_t second, float blendFrames)
{
    overlays[layer].SetBlendPair(first, second, blendFrames);
}

void ANIM_LAYERED::StopOverlay(int32_t layer)
{
    if (isLayer(layer, "ANIM > StopOverlay() called with layer "))
        overlays[layer].Stop();
}

void ANIM_LAYERED::StopOverlayLayer(int32_t layer)
{
    if (layer < ANIM_TOTAL_LAYERS)
        overlays[layer].FinishBlend();
}

void ANIM_LAYERED::ReleaseOverlayHold()
{
    if (!(flags & ANIM_HOLDS_OVERLAY))
        return;
    flags &= ~ANIM_HOLDS_OVERLAY;
    overlayWeight = 0;
    for (anm_MappedOverlay& node : m_nodes)
        node.control = keepShare(0);
}

void ANIM_LAYERED::SetOverlayFrame(int32_t layer, float frame)
{
    if (isLayer(layer, "ANIM > Unsupported animations layer "))
        overlays[layer].SetFrame(frame);
}

float ANIM_LAYERED::GetOverlayFrame(int32_t layer) const
{
    return isLayer(layer, "ANIM > Unsupported animations layer ") ? overlays[layer].GetFrame() : 0;
}
