/*
 * Checks a model file as it is read and words the reports about its faults. ReadHead consumes the
 * head in front of each block and compares it with the block that the caller expects next. Refuse
 * is the common way out: it reports with the file's path and returns false, so that callers can
 * return its result directly.
 */
#include "render/database/vqdfile.h"

#include <algorithm>

#include "base/debug/debug.h"

namespace {

struct BLOCK_NAME {
    VQ_VQD_BLOCK_ID id;
    const char* name;
    const char* remark;
};
constexpr BLOCK_NAME BLOCK_NAMES[] = {
    {VQ_VQD_BLOCK_ID_MATERIAL_INFO, "MATERIAL_INFO", ""},
    {VQ_VQD_BLOCK_ID_MATERIAL,      "MATERIAL",      " in this build"},
    {VQ_VQD_BLOCK_ID_BONE_INFO,     "BONE_INFO",     ""},
    {VQ_VQD_BLOCK_ID_OBJECT_INFO,   "OBJECT_INFO",   ""},
    {VQ_VQD_BLOCK_ID_OBJECT,        "OBJECT",        ""},
    {VQ_VQD_BLOCK_ID_PBATCH,        "PBATCH",        ""},
    {VQ_VQD_BLOCK_ID_LIGHT_INFO,    "LIGHT_INFO",    ""},
};

}  // namespace

bool VQD_FILE::Refuse(const char* fault) const
{
    return DEBUG_require(false, "vqd", "[VQ] VQD ERROR: \"%s\"\n%s", path, fault);
}

bool VQD_FILE::IsWhole() const
{
    return in.ok() || Refuse("The file is cut short.");
}

bool VQD_FILE::ReadHead(VQ_VQD_BLOCK_ID block)
{
    const auto head = in.read<vqd_binf>();
    // Each id that is passed in needs a row in BLOCK_NAMES: the result is used without a test for
    // the end of the table.
    const BLOCK_NAME& expected = *std::ranges::find(BLOCK_NAMES, block, &BLOCK_NAME::id);
    return IsWhole() &&
           DEBUG_require(head.marker == VQ_VQD_BLOCK_MARKER, "marker == VQ_VQD_BLOCK_MARKER",
                         "vqd_binf->marker == VQ_VQD_BLOCK_MARKER") &&
           DEBUG_require(head.id == block, "id == VQ_VQD_BLOCK_ID", "vqd_binf->id == VQ_VQD_BLOCK_ID_%s",
                         expected.name) &&
           DEBUG_require(head.version == 0, "version == 0", "VQ_VQD_%s version %d is not supported%s!", expected.name,
                         head.version, expected.remark);
}
