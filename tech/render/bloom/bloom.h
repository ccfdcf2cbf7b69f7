/// A glow over the finished frame: a small, blurred copy of it is added again, or taken away, in a colour. Off at
/// first. The standard context draws it after its cameras. Main thread.
#pragma once

void VQ_FSBLOOM_open();  ///< Drawing opens it too, when it has to.
void VQ_FSBLOOM_enable(bool on);
void VQ_FSBLOOM_setColour(float r, float g, float b);  ///< From 0 to 1. With a channel below 0 the frame gets darker.
void VQ_FSBLOOM_render();
void VQ_FSBLOOM_close();  ///< The library does it.
