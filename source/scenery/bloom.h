/// Stands in for the control of bloom: it stays as it was opened.
#pragma once
#include "render/bloom/bloom.h"

class BLOOM
{
public:
    BLOOM() { VQ_FSBLOOM_open(); }
    void Update(float) {}
};
