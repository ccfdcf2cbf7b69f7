/// Shots in flight. Guns start them; each frame they move on through the cells, until they hit somebody or the first
/// wall. All are of one pool, so nothing is allocated while a level runs. Life cycle: LevelOpen, Update once a frame,
/// LevelClose. Main thread.
#pragma once
#include <cstdint>

struct PARTICLE_EFFECT;

class BULLET
{
public:
    static void LevelOpen(int32_t count);
    static void LevelClose();
    static void Update(float seconds);

    static float GetClock();  ///< Seconds since the last shot.
    /// Of three sizes, 0 to 2.
    static const PARTICLE_EFFECT* GetBloodEffect(int32_t size);
    static const PARTICLE_EFFECT* GetHeadBloodEffect(int32_t size);
    static const PARTICLE_EFFECT* GetLimbBloodEffect(int32_t size);
};
