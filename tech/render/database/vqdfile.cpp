#include "render/database/vqdfile.h"

#include "base/debug/debug.h"

bool VQD_FILE::Refuse(const char* fault) const
{
    return DEBUG_require(false, "vqd", "[VQ] VQD ERROR: \"%s\"\n%s", path, fault);
}

bool VQD_FILE::IsWhole() const
{
    return in.ok() || Refuse("The file is cut short.");
}

bool VQD_FILE::ReadHead(uint32_t id)
{
    const auto marker = in.read<uint32_t>(), blockId = in.read<uint32_t>(), version = in.read<uint32_t>();
    in.skip(sizeof(uint32_t));
    if (!IsWhole())
        return false;
    if (marker != VQ_VQD_BLOCK_MARKER)
        return Refuse("vqd_binf->marker == VQ_VQD_BLOCK_MARKER");
    if (blockId != id)
        return Refuse("A block of another kind was expected.");
    return version == 0 || Refuse("A block's version is not supported.");
}
