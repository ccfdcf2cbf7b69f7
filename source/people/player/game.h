/// The running game: its clock, how the player was at the last checkpoint, and the step that moves the whole world on
/// once a frame. There is one for the whole run.
#pragma once
#include "player/playersave.h"

class GAME
{
public:
    GAME();
    ~GAME();
    GAME(const GAME&) = delete;
    GAME& operator=(const GAME&) = delete;

    void Update(float seconds);  ///< 0 while the game is paused.

    float GetTime() const { return static_cast<float>(m_time); }  ///< Seconds played, in all levels. Pauses don't count.
    /// In slow motion the world's step is shorter than the frame.
    float GetStep() const { return m_step; }

    PLAYER_SAVE& GetPlayerSave() { return m_playerSave; }
    void ResetPlayerSave() { m_playerSave = {}; }  ///< Before a level begins anew, or another one.
    void ReturnToCheckpoint() const;  ///< The level begins there anew; without one, at its start.

    void RequestLeave() { m_isLeaving = true; }  ///< For the front end, at the next step.
    void ClearRequests() { m_isLeaving = false; }

private:
    double m_time = 0;  ///< A sum of floats would drift after some hours.
    float m_step = 0;
    PLAYER_SAVE m_playerSave;
    bool m_isLeaving = false, m_wasPaused = false;
};
