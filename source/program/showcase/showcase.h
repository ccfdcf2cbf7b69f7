/// Stands in until the real thing is there.
/// What there is to see while the game has no front end: a hall at the harbour, and a camera that moves about in it.
/// The console command "movie intro" shows a movie.
#pragma once

void SHOWCASE_update(float seconds);  ///< Once a frame, before the contexts draw. The first one opens it.
void SHOWCASE_close();
