/// The objects of a model, which makes and destroys them.
#pragma once
#include "render/models/models.h"

struct VQD_FILE;

/// Null, with a report and nothing left behind, for damaged data.
VQ_OBJECT* VQ_OBJECT_read(VQ_MODEL* model, VQD_FILE& file, uint32_t number);
VQ_OBJECT* VQ_OBJECT_createInstance(VQ_MODEL* model, VQ_OBJECT* reference);
void VQ_OBJECT_destroy(VQ_OBJECT* object);
