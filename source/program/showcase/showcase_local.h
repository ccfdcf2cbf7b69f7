/// Stands in until the real thing is there.
/// What is in the hall. `seconds` is the time since it was opened.
#pragma once
#include "render/models/models.h"

VQ_MODEL* SHOWCASE_loadModel(const char* name);  ///< An instance, or null.

void SAILOR_open();
void SAILOR_update(float seconds);
void SAILOR_close();

/// The fire, the light on the water, and what one hears.
void HARBOUR_open();
void HARBOUR_update(float seconds, float step, struct VQ_Camera* camera);
void HARBOUR_close();
