/// Bloom, particle systems and the flash when the player is hit: not built yet.
#pragma once
#include "render/bloom/bloom.h"

class BLOOM
{
public:
    BLOOM() { VQ_FSBLOOM_open(); }
    void Update(float) {}
};
inline void PARTICLESYS_open(const char*) {}
inline void PARTICLESYS_close() {}
inline void FEEDBACK_open() {}
inline void FEEDBACK_update(float) {}
inline void FEEDBACK_close() {}
