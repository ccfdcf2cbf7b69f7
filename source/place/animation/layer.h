/// A layer of an animation object (anim.h) plays one animation, or goes over from one to the next. Two more requests
/// may wait.
#pragma once
#include "animation/database.h"
#include "skeletons/players.h"

class ANIM;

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

class ANIM_LAYER
{
public:
    explicit ANIM_LAYER(ANIM& owner, int32_t overlay = -1) : m_owner(owner), m_overlay(overlay) {}
    ANIM_LAYER(const ANIM_LAYER&) = delete;
    ANIM_LAYER& operator=(const ANIM_LAYER&) = delete;

    bool Play(int32_t animation, const ANIM_PLAY& how = {});  ///< False: it plays or waits already.
    void FinishBlend();                                       ///< The next animation is there at once.
    void FinishAndClearWait();
    void Stop();
    /// Mixes two animations that run only by SetFrame; `firstShare` says how much of the first.
    void SetBlendPair(int32_t first, int32_t second, float blendFrames);

    int32_t GetCurrent() const { return m_current.animation; }  ///< Animations of the database; -1: none.
    int32_t GetNext() const { return m_next.animation; }
    bool IsWaiting() const { return m_waiting; }  ///< A request is.
    bool IsFinished() const { return !m_next.player && (!m_current.player || m_current.player->IsEnding()); }
    bool IsAbsolute() const { return m_current.flags & ANIM_DB_ABSOLUTE; }
    const VEC3& GetOrientation() const { return m_orientation; }  ///< ORIENTATION of what plays, in degrees.

    // ---- Of both animations while one goes over to the other ----
    void SetSpeed(float speed);  ///< 1: as it was made.
    float GetRate() const;       ///< Frames a second.
    void SetFrame(float frame);
    float GetFrame() const;  ///< Of the one that comes.

    /// For animations that don't run by themselves (FRAME_HALT, ANGLE_HALT): the frame to show, and whether to get
    /// there by and by.
    float targetFrame = 0;
    bool followsFrame = false;
    float firstShare = 0;

    // ---- For ANIM ----
    void StartFirst();           ///< What waits, even a bind pose: the figure has just got its skeleton.
    void Update(float seconds);  ///< Before the skeleton's step.
    void EndBlend();             ///< Behind it, if the next animation has come.
    anm_Node* GetNode();         ///< Null: nothing plays.
    float GetBlendFrames() const { return m_blendFrames; }

private:
    static constexpr size_t QUEUE_SIZE = 2;
    struct PART {
        int32_t animation = -1;
        uint32_t flags = 0;  ///< ANIM_DB_FLAG
        anm_Player* player = nullptr;
    };
    struct REQUEST {
        int32_t animation;
        ANIM_PLAY how;
        float blendFrames;
    };

    bool Restart(int32_t animation, const ANIM_PLAY& how);
    bool Push(int32_t animation, const ANIM_PLAY& how);
    REQUEST TakeRequest();
    void Start(const REQUEST& request);
    VEC3 FindOrientation(float seconds) const;
    PART Prepare(int32_t animation, float startFrame);
    void FollowFrame();
    void EndOverlay();

    ANIM& m_owner;
    const int32_t m_overlay;  ///< -1: it is the base layer.
    PART m_current, m_next;
    bool m_isPair = false;
    VEC3 m_orientation = {};
    float m_shownFrame = 0, m_holdTimer = -1, m_blendFrames = 0;
    REQUEST m_queue[QUEUE_SIZE] = {};
    size_t m_waiting = 0;
    anm_Player m_players[2];
    anm_Blend m_blend;
};
