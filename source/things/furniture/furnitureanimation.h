/// Furniture that follows an animation file, bone by bone: lifts, cranes, what falls. The sections "animate" of a
/// level's ini file declare them, and the outcome command "animate" plays them.
#pragma once
#include "base/containers/hashname.h"

struct ANIM_FURN;

void ANIM_FURN_LevelOpen();
void ANIM_FURN_ReportMissing();  ///< After all furniture has been made: what bones name in vain.
void ANIM_FURN_LevelClose();
void ANIM_FURN_Update(float seconds);

ANIM_FURN* ANIM_FURN_Find(HASHNAME name);   ///< Null: there is none.
void ANIM_FURN_Play(ANIM_FURN* animation);  ///< From the start.
void ANIM_FURN_Pause(ANIM_FURN* animation);
void ANIM_FURN_Resume(ANIM_FURN* animation);
bool ANIM_FURN_SetFrame(ANIM_FURN* animation, float frame);  ///< Shows it, and stops there. False: it ends before.
void ANIM_FURN_SetSpeed(ANIM_FURN* animation, float speed);
