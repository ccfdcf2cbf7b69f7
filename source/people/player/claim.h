/// Whoever moves the player for a script or a cut scene claims him first. He is given back with the claim at the latest, or
/// when somebody gives him back to the user; then the claim means nothing any more.
#pragma once
#include <cstdint>

class PLAYER;
enum class PLAYER_MODE : int32_t;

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

/// All claims on the player, and what he goes back to behind the last one.
class PLAYER_CLAIMS
{
public:
    uint32_t Add();
    bool Remove(uint32_t claim);      ///< True: it was the last one.
    void Hold() { m_isHeld = true; }  ///< Without a claim, until they are dropped.
    void Drop() { *this = PLAYER_CLAIMS(m_number + 1); }  ///< Those that others still have mean nothing any more.
    bool AreNone() const { return m_count == 0 && !m_isHeld; }
    PLAYER_MODE GetModeBehind() const;

    PLAYER_CLAIMS() : PLAYER_CLAIMS(1) {}

private:
    explicit PLAYER_CLAIMS(uint32_t number) : m_number(number) {}

    uint32_t m_number;  ///< Of all claims since the user had him last.
    int32_t m_count = 0;
    bool m_isHeld = false;
};
