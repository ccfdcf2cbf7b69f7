/// What attack and defence share: somebody has a cover, or looks for one, and fires from it.
///
///     state_attack wharf preanim WAVE target w_02     ; nodes, a clip to begin with, the first cover
#pragma once
#include "npcs/ai/senses.h"
#include "npcs/ai/state.h"

class NAVCOVER;
class NAVNODE;

class AI_STATE_COVER : public AI_STATE
{
public:
    void Exit() override;  ///< Others may take his cover.
    void ForgetNodes() override;

protected:
    struct WORDS {
        HASHNAME nodes, target;
        int32_t clip;
        uint32_t flags;  ///< Of the state's own keywords.
    };
    static_assert(sizeof(WORDS) == 16);
    static AI_STATE_CONFIG ReadWords(INIFILE_LINE_DATA* line, const struct INIFILE_ENUM* keywords);

    using AI_STATE::AI_STATE;
    void Begin(const WORDS* words, int32_t first, int32_t goToCover);
    void SetSubState(int32_t step);
    /// The part of the frame that comes before the step; false when there is none now.
    bool BeginFrame(float seconds);

    const NAVCOVER* GetCover() const;  ///< Null: the man has none.
    bool IsAwayFromCover() const;      ///< From the one that he uses: a script has put him elsewhere.
    static bool IsPlayerAt(const NAVNODE& node);
    NAVNODE* ChooseCover() const;      ///< Against the enemy, wherever the man believes him.
    void Take(NAVNODE& node);  ///< The old cover stays claimed for a moment, so that he does not take it again at once.
    void SetOut(NAVNODE& node, int32_t goToCover);  ///< To a cover.
    void StopOnWay(int32_t step);  ///< Somebody is in his way, or there is none: he fights where he stands.
    void FaceThreat();
    void TurnTo(float heading);  ///< Only as far as a frame allows.
    void SwitchSides();          ///< When the cover has two.

    bool CanFire();  ///< Uses up his turn: ask once a frame.
    bool TryFire();
    bool KeepsFiring();  ///< With the burst that he has leaned out for.
    bool SeesEnemy() const;
    void ForgetWait() { m_idleSeconds = 0, m_useless = nullptr; }
    /// Who sees his enemy for long and cannot fire, as a wall is before his muzzle, or a crate on his way and his gun
    /// empty, looks for another cover, and does not choose this one again until he has fired.
    void LeaveUselessCover(int32_t findCover);

    int32_t m_step = 0;
    HASHNAME m_nodes;
    NAVNODE* m_node = nullptr;
    int32_t m_shots = 0;   ///< In this step.
    float m_seconds = 0;   ///< In this step.
    bool m_isNew = false;  ///< The step waits for the last clip's end.
    bool m_wantsReload = false;
    bool m_isHit = false;       ///< In this frame,
    bool m_wantsOther = false;  ///< and since he came to this cover.
    bool m_leansLeft = false;

private:
    bool HasLostCover();

    AI_TARGET_RECHECK m_recheck;
    float m_lastFrame = 0;    ///< On the game's clock.
    float m_idleSeconds = 0;  ///< In which he has seen his enemy since his last shot.
    const NAVNODE* m_useless = nullptr;
};
