/// Looking along a gun, or through its scope: one press begins it, and the next one ends it.
#pragma once
#include "weapons/weaponspec.h"

class PLAYER_ZOOM
{
public:
    void Toggle() { m_isOn = !m_isOn; }
    void Update(const GunSpec::ZOOM& view, bool hasScope, float seconds);
    void End();  ///< At once.

    bool IsOn() const { return m_isOn; }
    bool IsSeen() const { return m_isOn || m_share > 0; }  ///< The view still has to go back.
    bool IsScopeShown() const { return m_isScopeShown; }
    VEC3 GetOffset() const { return m_view.offset * m_share; }  ///< Of the eye: to the left, forward and up.
    float GetFov() const;                                       ///< Radians.

private:
    void ShowScope(bool on);

    bool m_isOn = false, m_isScopeShown = false;
    float m_share = 0;  ///< Of the way in.
    GunSpec::ZOOM m_view = {};
};
