/// What takes the player's camera away from him: his death, and level builders, who fly with it.
/// "define CAMERA_SWITCH" on the console; then the pad's SELECT goes from one to the next.
#pragma once
#include "base/maths/maths.h"

class CAMERA;

enum class CAMERA_CONTROL : int32_t {
    NORMAL = 1,
    FREE,         ///< It flies where the pad says.
    DROPPED,      ///< It stays where it was, and looks after the player.
    DEATH,        ///< Round the dead player, higher and higher.
    DEATH_TRACK,  ///< Towards the dead player and away.
};

class SPECIAL_CAMERA
{
public:
    void Update(CAMERA& camera, float seconds);  ///< Once there is a player.
    void Fly(MTX& view, float seconds) const;    ///< FREE: in place of what the camera's points say.
    void StartNormal(CAMERA& camera);
    void StartDeath(CAMERA& camera);

    void SetControl(CAMERA_CONTROL control) { m_control = control; }
    CAMERA_CONTROL GetControl() const { return m_control; }

private:
    void Switch(CAMERA& camera);
    void Drop(CAMERA& camera);
    void UpdateOrbit(CAMERA& camera, const VEC3& player, float seconds);
    void UpdateTrack(CAMERA& camera, float seconds);

    CAMERA_CONTROL m_control = CAMERA_CONTROL::NORMAL;
    struct { float height, radius, speed, angle; } m_orbit = {};
    struct { VEC3 near, far; float blend; int32_t state; } m_track = {};
};
