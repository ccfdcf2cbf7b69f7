/// Stands in until the real thing is there.
#include "animation/spine.h"

void ANIM_SPINE::Attach(ANIM&) {}
void ANIM_SPINE::Detach() {}
void ANIM_SPINE::SetAim(float, float) {}
void ANIM_SPINE::Hit(const VEC3&, float, float) {}
