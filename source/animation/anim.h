/// Stands in for the animation object that every character owns: nothing moves yet, and the figure itself, a
/// `MODEL_CHAR model`, joins it as soon as scenery/figures.h is there.
/// It plays animations of the database (database.h) on the figure's
/// skeleton, moves the figure by their steps, and knows where its bones are.
///
///     ANIM_LAYERED anim;
///     CHARS_LoadModel(this, anim, &arsenal, "DACE"_name);
///     anim.base.Play(173, {.blendSeconds = 0.1333f});
///     anim.angles.z = heading;
///     anim.Update(cell);  // once a frame, by the time of the animation library (ANM_TIME_SCOPE)
///
/// Main thread; while a level opens, the thread that loads it.
#pragma once
#include "animation/bones.h"
#include "animation/morphs.h"
#include "world/entity.h"

class ANIM;
class CLineSegment;
struct FLOOR_PROBE;

enum ANIM_PLAY_FLAG : uint32_t {
    ANIM_PLAY_RESTART = 1,           ///< Now: without what waits, and without the rest of a running blend.
    ANIM_PLAY_HOLD = 8,              ///< On overlay 0: its weight is set by hand (ANIM_LAYERED::overlayWeight).
    ANIM_PLAY_CLEAR_QUEUE = 0x10,    ///< Instead of what waits.
    ANIM_PLAY_FORCE = 0x20,          ///< Even if it plays or waits already.
    ANIM_PLAY_UNLESS_PLAYING = 0x40  ///< With RESTART: not if it plays already.
};

struct ANIM_PLAY {
    uint32_t flags = 0;                  ///< ANIM_PLAY_FLAG
    float holdSeconds = 0;               ///< An overlay stays at least as long.
    float blendSeconds = 0;              ///< From what plays now.
    float startShare = 0, endShare = 1;  ///< The new animation's, when the blend begins and ends.
    float startFrame = 0;
};

/// Plays one animation, or goes over from one to the next. Two more requests may wait.
class ANIM_LAYER
{
public:
    /// On the base layer. False when the request was refused, because it plays or waits already.
    bool Play(int32_t animation, const ANIM_PLAY& how = {});
    bool PlayLayered(int32_t animation, const ANIM_PLAY& how = {});  ///< On an overlay.
    void FinishBlend();                                              ///< The next animation is there at once.
    void FinishAndClearWait();

    int32_t GetCurrent() const { return m_current; }  ///< Animations of the database; -1: none.
    int32_t GetNext() const { return m_next; }

    /// For animations that don't run by themselves (FRAME_HALT, ANGLE_HALT): the frame to show, and whether to get
    /// there by and by.
    float targetFrame = 0;
    bool followsFrame = false;

private:
    int32_t m_current = -1, m_next = -1;
};

enum ANIM_FLAG : uint32_t {
    ANIM_HOLDS_OVERLAY = 1,       ///< Overlay 0 keeps its animation, and its weight is set by hand.
    ANIM_ROOT_IN_BONES = 2,       ///< The steps move the bones and not the figure: SetRootMode.
    ANIM_MOVES_ALWAYS = 4,        ///< By the steps of animations that are ABSOLUTE, too.
    ANIM_HAS_DIRECTION = 8,       ///< SetMoveDirection
    ANIM_FOOT_EFFECTS = 0x10,     ///< Steps are seen,
    ANIM_FOOT_SOUNDS = 0x20,      ///< and heard.
    ANIM_MAY_LOOK = 0x40,         ///< The head follows a look target.
    ANIM_HAS_LOOK_TARGET = 0x80,  ///< Clear it to look ahead again.
    ANIM_FORGETS_TARGET = 0x100,  ///< When it is no longer in front.
    ANIM_IS_STRIKING = 0x200,     ///< The blow that plays hits now.
};

class ANIM
{
public:
    ANIM();
    virtual ~ANIM();
    ANIM(const ANIM&) = delete;
    ANIM& operator=(const ANIM&) = delete;

    virtual void Update(CELL* cell);  ///< The figure's step. Null: only the bones, not how it is lit and drawn.

    // ---- What plays on the base layer ----
    bool Play(int32_t animation, const ANIM_PLAY& how = {}) { return base.Play(animation, how); }
    void PlayLooped(int32_t animation) { base.Play(animation, {.flags = 3, .blendSeconds = 0.1333f}); }
    bool IsPlayingAnim(int32_t animation) const;  ///< Or about to.
    bool IsFinished() const;
    void SetSpeed(float speed);  ///< 1: as it was made.
    float GetRate() const;       ///< Frames a second.
    void SetFrame(float frame);
    float GetFrame() const;
    void StopOverlay(int32_t layer);

    // ---- Place and movement ----
    VEC3 GetPosition() const;  ///< Of the hips.
    float GetHipHeight() const { return 1; }  ///< Over the floor, as the animation has it.
    void SetPosition(const VEC3& position);
    void ResetOrientation();               ///< At the world's origin, with all angles 0.
    void SetMoveDirection(float heading);  ///< The next step goes there, wherever the figure faces.
    void SetRootMode(bool keepInBones);
    const VEC3& GetRootStep() const { return m_rootStep; }  ///< Of the last update, in the figure's own axes.

    // ---- Bones: ANIM_BONE ----
    MTX GetBoneWorldMatrix(int32_t bone) const;
    MTX GetBoneWorldRotation(int32_t bone) const;
    VEC3 GetBoneWorldPosition(int32_t bone) const;
    bool GetBonePosition(int32_t bone, VEC3* position) const;  ///< False without a skeleton.
    MTX GetBoneLocalMatrix(int32_t bone) const;                ///< Relative to the bone that it hangs on.
    ANIM_BODY_PART HitTestBones(const CLineSegment& segment, HIT_RESULT* result) const;
    void DrawBones() const;

    void SetLookTarget(const VEC3& target);

    ANIM_LAYER base;
    VEC3 angles = {};                    ///< Degrees about x, y and z; the last is the heading.
    float scale = 1;                     ///< Of the figure: a large man takes large steps.
    uint32_t flags = 0;                  ///< ANIM_FLAG
    const FLOOR_PROBE* floor = nullptr;  ///< The owner's: what he walks on.

private:
    VEC3 m_position = {};
    VEC3 m_rootStep = {};
};

constexpr int32_t ANIM_TOTAL_LAYERS = 2;  ///< Overlays.

/// With two overlays: their animations are laid over the base layer, bone by bone as `morphs` say. Players and NPCs.
class ANIM_LAYERED : public ANIM
{
public:
    void Update(CELL* cell) override;

    void PlayWithOverlay(int32_t baseAnimation, int32_t overlayAnimation, float weight, bool keep,
                         const ANIM_PLAY& how);
    void SwitchKeepingFrames(int32_t baseAnimation, int32_t overlayAnimation, float blendSeconds);
    /// The overlay mixes the two; its layer's `blendWeight` says how much of the second.
    void StartOverlayBlendPair(int32_t layer, int32_t animationA, int32_t animationB, float blendFrames);
    void StopOverlayLayer(int32_t layer);  ///< Ends its blend.
    void ReleaseOverlayHold();
    void SetOverlaySpeed(int32_t layer, float speed);
    float GetOverlayRate(int32_t layer) const;
    void SetOverlayFrame(int32_t layer, float frame);
    float GetOverlayFrame(int32_t layer) const;

    ANIM_LAYER overlays[ANIM_TOTAL_LAYERS];
    MORPH_STATE morphs[ANIM_TOTAL_LAYERS];  ///< Without a map, the overlay does not show.
    float overlayWeight = 0;                ///< With ANIM_HOLDS_OVERLAY: 1 shows the base layer alone.
};
