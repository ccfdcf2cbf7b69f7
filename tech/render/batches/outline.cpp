// Fewer triangles for a batch's shadow.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "render/batches/batches.h"
#include "render/batches/triangles.h"
#include "render/device/device.h"

namespace {

constexpr float DETAIL = 0.01f;   ///< In metres, what is smaller is left out: less than a texel of a person's shadow.
constexpr uint32_t ENOUGH = 200;  ///< Of fewer triangles, all are drawn.

/// The number of a point's cell. Cells a kilometre apart may share one.
uint64_t findCell(const VEC3& point)
{
    uint64_t number = 0;
    for (const float coordinate : {point.x, point.y, point.z})
        number = number << 16 | static_cast<uint16_t>(std::lround(coordinate / DETAIL));
    return number;
}

/// One vertex stands for all of its cell.
std::vector<WORD> joinCells(const VQ_TRIANGLES& triangles)
{
    std::unordered_map<uint64_t, uint32_t> vertices;
    std::unordered_set<uint64_t> known;
    std::vector<WORD> indices;
    for (uint32_t i = 0; i < triangles.GetCount(); ++i) {
        const VQ_TRIANGLES::TRIANGLE triangle = triangles.Get(i);
        std::array<WORD, 3> corners;
        for (size_t k = 0; k < corners.size(); ++k)
            corners[k] = static_cast<WORD>(
                vertices.try_emplace(findCell(triangle.corners[k]), triangle.vertices[k]).first->second);
        std::ranges::rotate(corners, std::ranges::min_element(corners));  // the same triangle may begin elsewhere
        const auto& [a, b, c] = corners;
        if (a != b && b != c && known.insert(uint64_t{a} << 32 | uint64_t{b} << 16 | c).second)
            indices.insert(indices.end(), corners.begin(), corners.end());
    }
    return indices;
}

}  // namespace

void VQ_PBATCH_makeOutline(VQ_PBATCH* batch)
{
    if (batch->primitiveCount < ENOUGH || batch->m_primitiveType != VQ_PRIMITIVETYPE_D3DPT_INDEX16)
        return;
    const std::vector<WORD> indices = joinCells(VQ_TRIANGLES(*batch));
    const auto size = static_cast<UINT>(indices.size() * sizeof(WORD));
    void* data = nullptr;
    if (indices.empty() || FAILED(g_device.d3d->CreateIndexBuffer(size, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16,
                                                                  D3DPOOL_MANAGED, &batch->outline, nullptr)))
        return;
    if (SUCCEEDED(batch->outline->Lock(0, 0, &data, 0))) {
        std::memcpy(data, indices.data(), size);
        batch->outline->Unlock();
        batch->outlineCount = size / sizeof(WORD) / 3;
    }
}

VQ_PBATCH VQ_PBATCH_getOutline(const VQ_PBATCH& batch)
{
    VQ_PBATCH outline = batch;
    if (batch.outlineCount) {
        outline.subtype = D3DPT_TRIANGLELIST;
        outline.indices = batch.outline;
        outline.primitiveCount = batch.outlineCount;
    }
    return outline;
}
