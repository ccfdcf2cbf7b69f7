/// Mist before the camera: a few layers of one texture over the whole picture, which move against the camera, so that
/// the mist seems to hang in the room. The fog of levels (fog.h) has them and fades them.
#pragma once
#include <vector>

#include "base/maths/maths.h"

struct VQ_Camera;
struct VQ_Texture;

class ScreenFog
{
public:
    enum CORNER : int32_t { TOP_LEFT, TOP_RIGHT, BOTTOM_LEFT, BOTTOM_RIGHT };
    static constexpr int32_t MAX_LAYERS = 64;

    ScreenFog() = default;  ///< Without layers.
    ~ScreenFog() { Reset(); }
    ScreenFog(const ScreenFog&) = delete;
    ScreenFog& operator=(const ScreenFog&) = delete;

    // Everything anew.
    void Reset();
    void Init(int32_t layerCount);
    void InitWithTextureName(int32_t layerCount, const char* texture);
    void InitWithTexture(int32_t layerCount, VQ_Texture* texture);

    void SetEnabled(bool on);  ///< It begins where the camera is then.
    void Draw(const VQ_Camera& camera, float seconds, float alpha);

    void SetLayerCount(int32_t count);  ///< New layers.
    void SetTexture(VQ_Texture* texture);  ///< The caller keeps it.
    void SetTextureByName(const char* name);
    void SetDrift(const VEC3& metresPerSecond) { m_drift = metresPerSecond; }
    void SetDensity(float density) { m_spacing = 1 / density; }
    void SetDamping(float damping) { m_damping = damping; }
    void SetRoll(bool on) { m_rolls = on; }  ///< Whether it also turns and rises as the camera does.

    // ---- Of one layer, from 0 on ----
    int32_t GetLayerCount() const { return static_cast<int32_t>(m_layers.size()); }
    void SetLayerUVScale(int32_t layer, float scale) { m_layers[layer].scale = scale; }
    void SetLayerUVDrift(int32_t layer, float u, float v);
    void SetLayerAlphaRange(int32_t layer, float start, float end);  ///< Between these depths it shows wholly.
    void SetCornerColour(int32_t layer, CORNER corner, const VEC4& colour);

private:
    struct LAYER {
        float u, v;   ///< What the middle of the picture shows.
        float depth;  ///< From 0, at the camera, to 1.
        float angle = 0;
        float scale = 1;
        float driftU = 0, driftV = 0;
        float alphaStart = 0.5f, alphaEnd = 0.5f;
        VEC4 colours[4] = {{1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}};  ///< By CORNER.

        float GetWeight() const;
    };
    /// How the camera has moved since the last frame, in its own axes.
    struct MOTION {
        float left, up, forward;
        float roll;  ///< About the forward axis; radians.
    };

    MOTION TakeMotion(const VQ_Camera& camera, float seconds);
    void Move(LAYER& layer, const MOTION& motion, float seconds) const;
    void DrawLayer(const LAYER& layer, float tangent, float alpha) const;

    bool m_isEnabled = false, m_isFirstFrame = true, m_rolls = true;
    VQ_Texture* m_texture = nullptr;
    bool m_ownsTexture = false;
    VEC3 m_drift = {1, 0, 0};
    float m_spacing = 0.1f;
    float m_damping = 1;  ///< Nothing reads it.
    MTX m_previous = {};  ///< Where the camera was.
    std::vector<LAYER> m_layers;
};
