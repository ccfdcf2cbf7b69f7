/// With his back to a wall the player slides along it, and rises or leans out to aim. This moves his figure and knows the
/// wall; the rest of him says what he wants, and asks what he may do.
///
///     cover.UpdateSpot(aim, seconds);               // each frame on foot: where would he stand?
///     if (cover.HasSpot() && cover.Enter(aim, walk, isCrouched)) ...
///     while (cover.Update(wish, seconds)) ...       // false: it is no cover any more
///     cover.Leave();
#pragma once
#include "animation/anim.h"
#include "scenery/decals.h"

struct COVER_CLIPS { uint16_t high, low; };  ///< For a high wall and for a low one.
struct COVER_SET;

class PLAYER_COVER
{
public:
    struct WISH {
        float stick = 0;  ///< To the right of who looks at the wall.
        bool wantsToAim = false, areArmsFree = true;
        bool isMuzzleFree = true;  ///< Nothing is between it and what he aims at.
        float aimHeading = 0;
    };

    explicit PLAYER_COVER(ANIM_LAYERED& figure) : m_figure(figure) {}
    void LoadMark();  ///< The picture that shows him where he would stand.

    // ---- On foot ----
    void UpdateSpot(const VEC3& aim, float seconds);  ///< `aim` is what lies under the crosshair.
    void ForgetSpot() { m_spot.hasNormal = m_spot.isVisible = false; }
    bool HasSpot() const { return m_spot.isVisible; }

    // ---- At the wall ----
    bool Enter(const VEC3& aim, int32_t walkClip, bool isCrouched);  ///< False: there is none.
    bool Update(const WISH& wish, float seconds);                    ///< False: there is none any more.
    void Leave();
    void SetClips(int32_t set);  ///< 2 for long guns, else 1.

    bool IsOnHisWay() const { return m_state < COVER_IDLE; }
    bool IsSettling() const { return m_state == COVER_SETTLE; }
    bool IsSliding() const { return m_state == COVER_MOVE_LEFT || m_state == COVER_MOVE_RIGHT; }
    bool IsExposed() const;     ///< Whoever is beside the wall may see him.
    bool IsHiding() const;      ///< Or on his way: the eye stays low.
    bool MayLeave() const;      ///< At a press.
    bool IsLookingOut() const { return m_bodyTurn != 0; }  ///< Or about to.
    bool IsOut() const;         ///< He sees over the wall or past it, and can be seen.
    bool HoldsView() const { return m_state == COVER_AIM || m_state == COVER_AIM_RETURN; }
    float GetViewSide() const;  ///< To the left: at the end of a wall he looks past it before he leans out.
    float GetHeading() const { return m_heading; }    ///< His own, with his back to the wall.
    float GetBodyTurn() const { return m_bodyTurn; }  ///< How much further his body faces: 180 while he aims.

    float unstickTime = 0, unstickDistance = 0;  ///< Levels may set them.

private:
    /// Left and right are those of someone who looks at the wall.
    enum STATE : int32_t {
        COVER_WALK_IN, COVER_RUN_IN, COVER_TURN_IN, COVER_ARRIVE_TURN, COVER_IDLE, COVER_SETTLE, COVER_AIM, COVER_MOVE_LEFT,
        COVER_MOVE_RIGHT, COVER_AIM_RETURN, COVER_EDGE_LEFT, COVER_EDGE_RIGHT, COVER_TURN_RIGHT, COVER_TURN_LEFT,
        COVER_LEAN_LEFT, COVER_LEAN_RIGHT, COVER_LEAN_LEFT_RETURN, COVER_LEAN_RIGHT_RETURN, COVER_LEAVE
    };
    enum SIDE : int32_t { LEFT, RIGHT, MIDDLE };
    struct WALL { VEC3 point, normal; float distance; };
    enum WALL_TEST { NO_WALL, FOUND, BLOCKED };

    void DrawSpot();

    // ---- coverwall.cpp ----
    VEC3 GetFoot(float height) const;
    VEC3 GetAlong(int32_t side) const;
    bool CastCoverProbe(const VEC3& from, const VEC3& direction, float length, WALL* wall) const;
    WALL_TEST ProbeCoverWall(int32_t side, bool votes, WALL* wall);
    void VoteCoverHeight(bool isLow, bool isHigh, bool votes);
    void AlignToCover(const WALL& wall);
    void TurnTo(const WALL& wall);
    bool IsWallAt(int32_t side, float ahead) const;
    bool HasEdge(int32_t side);

    // ---- intocover.cpp ----
    void Brake(float distance, float frames);
    void TurnOnTheWay(float frames);
    void PlayOnce(int32_t clip);
    void UpdateApproach();
    void Arrive();
    void Settle(const COVER_CLIPS& clips);

    // ---- coverstates.cpp ----
    const COVER_SET& GetClips() const;
    void Play(const COVER_CLIPS& clips, float blendSeconds);
    void Start(int32_t state, const COVER_CLIPS& clips, float blendSeconds);
    bool IsDone() const { return !m_figure.base.IsWaiting() && m_figure.IsFinished(); }
    bool RunState(const WISH& wish);
    void StepTo(const VEC3& target);
    void Return();
    void Slide(bool aims, float blendSeconds = 0.0333f);
    void ComeOut(const COVER_CLIPS& clips, float share, float blendSeconds = 0);
    void LeanOut(int32_t side);
    bool SettleDown(const WISH& wish);
    bool Rest(const WISH& wish);
    bool Move(const WISH& wish);
    void WaitAtEdge(const WISH& wish);
    void AimOver(const WISH& wish);
    void AimPast(const WISH& wish);

    ANIM_LAYERED& m_figure;
    float m_seconds = 0;  ///< Of this frame.
    int32_t m_state = COVER_LEAVE, m_set = 1, m_side = LEFT;
    float m_heading = 0, m_bodyTurn = 0;
    float m_outFrame = 0;  ///< Of the clip that brings him out: from here on he sees past the wall.
    float m_settleTimer = 0;
    int32_t m_blocked = 0;  ///< Times in a row that something beside him ended his way.
    VEC3 m_saved = {};      ///< Where he stood before he came out.
    VEC3 m_step = {}, m_stepped = {};  ///< To have room for his gun, beside what his clips do: wanted, and made.

    float m_height = 0, m_weight = 0;  ///< Of the wall; how much of the clips for high walls shows,
    float m_stretch = 0;               ///< and how much more while he aims over it.
    static constexpr int32_t VOTES = 5;
    bool m_foundHigh[VOTES] = {};
    int32_t m_nextVote = 0;

    // ---- On the way ----
    VEC3 m_way = {};
    float m_left = 0;                        ///< Still to walk.
    float m_speed = 0, m_braking = 0, m_slideFrames = 0;
    float m_turnRate = 0;
    float m_runIn = 0;  ///< What is left for the turn behind a run.
    bool m_turnsRight = false, m_arrivesLow = false;

    struct {
        bool isVisible, hasNormal;
        float seconds;
        VEC3 point, normal;
        VQ_Texture* texture;
        DECAL decal;
    } m_spot = {};
};
