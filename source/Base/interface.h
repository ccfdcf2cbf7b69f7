/// The interface: its render context, drawn over the world, and the game's texts. Its screen is 640 x 480 units, whatever
/// the window.
#pragma once

void INTERFACE_open();
void INTERFACE_update();  ///< Once a frame, before the contexts draw.
void INTERFACE_close();
