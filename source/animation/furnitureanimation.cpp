/// Stands in until the real thing is there.
#include "animation/furnitureanimation.h"

void ANIM_FURN_LevelOpen() {}
void ANIM_FURN_LevelClose() {}
void ANIM_FURN_Update(float) {}

ANIM_FURN* ANIM_FURN_Find(HASHNAME)
{
    return nullptr;
}

void ANIM_FURN_Play(ANIM_FURN*) {}
void ANIM_FURN_Pause(ANIM_FURN*) {}
void ANIM_FURN_Resume(ANIM_FURN*) {}
void ANIM_FURN_SetFrame(ANIM_FURN*, float) {}
void ANIM_FURN_SetSpeed(ANIM_FURN*, float) {}
