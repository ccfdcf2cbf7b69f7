/// Whoever moves the player for a script or a cut scene claims him first. He is given back with the claim at the latest, or
/// when somebody gives him back to the user; then the claim means nothing any more.
#pragma once
#include <cstdint>

class PLAYER;

class PLAYER_CLAIM
{
public:
    PLAYER_CLAIM() = default;
    ~PLAYER_CLAIM() { Release(); }
    PLAYER_CLAIM(const PLAYER_CLAIM&) = delete;
    PLAYER_CLAIM& operator=(const PLAYER_CLAIM&) = delete;

    PLAYER* Claim();      ///< Null: there is none, or he lies on the ground.
    PLAYER* Get() const;  ///< Null also when he is not claimed.
    void Release();

private:
    uint32_t m_number = 0;  ///< Of PLAYER::ClaimScript.
};
