/// The smoke that a shot leaves behind, which fades by itself. Bullets make them, and the tracers of distant fights.
#pragma once
#include "base/maths/maths.h"

class BULLET_TRAIL
{
public:
    static BULLET_TRAIL* Alloc();  ///< Null, with a log line, when all are in use.
    void Init(const VEC3& start, const VEC3& direction, float speed);
    void SetLength(float limit);  ///< As far as it may grow.
};
