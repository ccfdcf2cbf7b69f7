#include "world/heading.h"

#include "session/state.h"

float ANGLE_turnTowards(ANGLE_WAY way, float from, float to, float rate, float* step)
{
    const float start = ANGLE_wrap(from), end = ANGLE_wrap(to);
    const float size = std::min(MAIN_getFrameTimeMs() * 0.001f * rate, ANGLE_difference(start, end));
    const bool isShorterBack = end < start ? start - end < 180 : end - start > 180;
    const bool isBack = way == ANGLE_WAY::ANTICLOCKWISE || (way == ANGLE_WAY::SHORTER && isShorterBack);
    const float signedStep = isBack ? -size : size;
    if (step)
        *step = signedStep;
    return ANGLE_wrap(start + signedStep);
}
