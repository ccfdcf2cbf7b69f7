/// Where the player last had ground under his feet, and his fall from there to the end of the landing.
#pragma once
#include <algorithm>
#include <utility>

#include "base/maths/maths.h"

class PLAYER_FALL
{
public:
    explicit PLAYER_FALL(const VEC3& place = {}) : m_lastStand(place) {}

    // ---- The ground ----
    void Stand(const VEC3& place) { m_lastStand = place, m_isAirborne = false; }
    void Stop() { m_speed = 0, m_isAirborne = false; }
    void Fall(float seconds);
    bool HasLeftEdge(const VEC3& place) const;
    bool IsAirborne() const { return m_isAirborne; }
    float GetSpeed() const { return m_speed; }  ///< Upwards.
    const VEC3& GetLastStand() const { return m_lastStand; }

    // ---- How deep it is, and the landing ----
    void Measure(float height) { m_height = std::max(m_height, height); }
    float GetHeight() const { return m_height; }
    bool IsDeep() const { return m_height > 1; }  ///< So that his landing is seen.
    bool TakeAnimation() { return m_height > 1.2f && !std::exchange(m_hasAnimation, true); }
    void Land();
    bool IsLanding() const { return m_landingSpeed > 0; }
    float GetLandingSpeed() const { return m_landingSpeed; }
    void EndLanding() { m_landingSpeed = 0; }

private:
    VEC3 m_lastStand;
    float m_speed = 0, m_height = 0, m_landingSpeed = 0;
    bool m_isAirborne = false, m_hasAnimation = false;
};
