// Where he looks and aims, and how his body follows.
#include "player/player.h"

#include <algorithm>

#include "cameras/cameraposition.h"

/// He leans into turns.
void PLAYER::UpdateLean(float scale)
{
    constexpr float RATE = 2, DAMPING = 1;
    const float heading = m_movement.stick.heading;
    const float turn = ANGLE_wrap(heading - m_movement.leanHeading);
    const float size = heading == ANGLE_NO_HEADING ? 0 : std::clamp(ANGLE_difference(heading, m_movement.leanHeading), 0.0f, 90.0f);
    const float target = turn > 180 ? -size : size;
    m_movement.lean = CAMERA_spring(m_movement.lean, target, m_movement.leanReference, RATE, DAMPING, m_frameTime);
    m_movement.leanReference = target;
    m_movement.leanHeading = heading;
    m_anim.angles.y = m_movement.lean * scale;
}

void PLAYER::CommitTurn()
{
    SetHeading(GetHeading() + m_movement.pendingTurn);
    m_movement.pendingTurn = 0;
}
