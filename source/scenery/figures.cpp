/// Stands in until the real thing is there.
#include "scenery/figures.h"

VQ_MODEL* MODEL_CHAR::AddModel(const char* /*name*/, int32_t /*bone*/, bool /*isHeadRig*/)
{
    return nullptr;
}

void MODEL_CHAR::Update(ANIM& /*anim*/, bool /*refresh*/) {}

void MODEL_CHAR::SetTalking(bool /*on*/) {}
