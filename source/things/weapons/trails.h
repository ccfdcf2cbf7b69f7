/// The smoke that a shot leaves behind, which fades by itself. Bullets make them, and the tracers of distant fights.
///
///     if (BULLET_TRAIL* trail = BULLET_TRAIL::Alloc()) {
///         trail->Init(start, direction, g_constants.bullettrail.speed);
///         trail->SetLength(80);
///     }
///
/// A pool for each level, which the bullets open. Main thread.
#pragma once
#include "base/containers/linkedlist.h"
#include "base/maths/maths.h"

class BULLET_TRAIL
{
public:
    static void CreatePool(int32_t count);
    static void FreePool();
    static void UpdateAll(float seconds);  ///< Once a frame: moves and draws them.

    static BULLET_TRAIL* Alloc();  ///< Null, with a log line, when all are in use.
    void Init(const VEC3& start, const VEC3& direction, float speed);
    void SetLength(float limit) { m_limit = limit; }  ///< As far as it may grow.
    /// Where its address is kept: that becomes null when the trail has faded. Null: nowhere any more.
    void SetKeeper(BULLET_TRAIL** keeper) { m_keeper = keeper; }

private:
    float GetAlpha() const;
    float GetWidth() const;
    void Draw(const VEC3& sideways) const;
    void Free();

    LINKEDLIST<BULLET_TRAIL>::LINK m_link;
    VEC3 m_start, m_direction;
    float m_age, m_limit, m_length, m_speed;
    BULLET_TRAIL** m_keeper = nullptr;
};
