/// What moves a skeleton: a tree of players, each of which plays an animation file, and of blends and overlays that mix
/// them. The owner keeps all of them, and sets the skeleton's root. An overlay may lie over a blend or over another
/// overlay; three work areas are enough for two overlays.
#pragma once
#include "skeletons/animationfile.h"

class anm_Player;

class anm_Node
{
public:
    virtual void Advance() = 0;  ///< By the library's frame time.
    virtual void SetTime(float frame) = 0;
    virtual void SetRate(float framesPerSecond) = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void Evaluate(anm_WorkArea& area) = 0;    ///< Adds to what is there.
    virtual const anm_Player* GetPlayer() const = 0;  ///< The one that leads. Null: a part of the tree is missing.

    anm_Node* parent = nullptr;  ///< The blend or overlay that mixes it.
    anm_Skeleton* skeleton = nullptr;

protected:
    ~anm_Node() = default;
};

enum anm_PLAYER_FLAG : uint32_t { ANM_LOOPS = 1, ANM_PAUSED = 2, ANM_WENT_BACK = 4, ANM_WENT_ROUND = 8 };

class anm_Player final : public anm_Node
{
public:
    static constexpr float RATE = 30;

    anm_Player() = default;
    anm_Player(const anm_FileController* itsFile, anm_Skeleton* itsSkeleton) { Init(itsFile, itsSkeleton); }
    /// A file without bone maps ends the program: see anm_FileController::CheckBoneMaps.
    void Init(const anm_FileController* itsFile, anm_Skeleton* itsSkeleton);

    void Advance() override;
    void SetTime(float frame) override;
    void SetRate(float framesPerSecond) override { rate = framesPerSecond; }
    void Pause() override { flags |= ANM_PAUSED; }
    void Resume() override { flags &= ~ANM_PAUSED; }
    void Evaluate(anm_WorkArea& area) override;
    const anm_Player* GetPlayer() const override { return this; }

    void SetFlags(uint32_t bits);
    void ClearFlags(uint32_t bits);
    bool IsEnding() const;  ///< In this step, or it has.
    float GetTime() const { return m_time; }
    float GetPreviousTime() const { return m_previousTime; }
    float GetEndTime() const { return m_endTime; }
    anm_MOMENT GetMoment() const;

    const anm_FileController* file = nullptr;
    float rate = RATE;
    uint32_t flags = 0;  ///< anm_PLAYER_FLAG
    VEC3 vector = {};    ///< For the owner's use.
    int32_t value = 0;   ///< For the owner's use.

private:
    void FindEnd();
    void Wrap();

    float m_time = 0, m_previousTime = 0, m_endTime = 0;
};

/// The first node's share of a mix, and how it changes, counted in the frames that are played meanwhile.
struct anm_BlendControl {
    float duration = 0, remaining = 0;
    float weight = 1, weightRate = 0;  ///< A rising weight goes from 0 to 1, a falling one from 1 to 0.
    bool isRunning = false, isFinished = false;

    anm_BlendControl() = default;
    anm_BlendControl(float start, float end, float frames);  ///< No frames: the weight stays at its start.
    void Update(float rate, float seconds);
    void SetTime(float frame);
};

/// Two nodes of one skeleton, either of which may be taken out again.
class anm_Pair : public anm_Node
{
public:
    void Advance() override;
    void SetTime(float frame) override;
    void SetRate(float framesPerSecond) override;
    void Pause() override;
    void Resume() override;
    const anm_Player* GetPlayer() const override;
    void Detach(const anm_Node* node);

    anm_Node *a = nullptr, *b = nullptr;
    anm_BlendControl control;

protected:
    void Join(anm_Node& first, anm_Node& second);
    ~anm_Pair() = default;
};

/// Goes over between a player and any node.
class anm_Blend final : public anm_Pair
{
public:
    void Init(anm_Player& first, anm_Node& second, const anm_BlendControl& itsControl);
    void Evaluate(anm_WorkArea& area) override;
};

/// Lays the second node over the first, bone by bone: the map says how much of each bone it may take.
class anm_MappedOverlay final : public anm_Pair
{
public:
    void Init(anm_Node& primary, anm_Node& overlay, const anm_BlendControl& itsControl, const float* itsMap);
    void Evaluate(anm_WorkArea& area) override;

    const float* map = nullptr;  ///< A share for each bone of the skeleton.
};
