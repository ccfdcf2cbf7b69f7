/// Stands in for the table of animations.
#pragma once

inline void ANIM_setGlobalFolder(const char*) {}
