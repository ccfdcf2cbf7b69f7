// Until the shader modifiers are written, there are none.
#include "render/modifiers/modifiers.h"

VQ_MODIFIER* VQ_MODIFIER_find(uint32_t)
{
    return nullptr;
}
