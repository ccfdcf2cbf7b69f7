/// What there is to see while the game has no levels: two crates on a floor, and a camera that walks around them.
#pragma once

void SHOWCASE_update(float seconds);  ///< Once a frame, before the contexts draw. The first one opens it.
void SHOWCASE_close();
