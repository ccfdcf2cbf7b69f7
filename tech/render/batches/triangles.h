/// Reads the triangles of a batch, for marks that are cut from them. Those of a skinned batch are where they were
/// modelled. Meanwhile the batch's buffers are locked, but not sent to the card again.
///
///     const VQ_TRIANGLES triangles(batch);
///     for (uint32_t i = 0; i < triangles.GetCount(); ++i)
///         use(triangles.Get(i));
#pragma once
#include "render/batches/batches.h"

class VQ_TRIANGLES
{
public:
    explicit VQ_TRIANGLES(const VQ_PBATCH& batch);
    ~VQ_TRIANGLES();
    VQ_TRIANGLES(const VQ_TRIANGLES&) = delete;
    VQ_TRIANGLES& operator=(const VQ_TRIANGLES&) = delete;

    uint32_t GetCount() const { return m_count; }

    struct TRIANGLE {
        VEC3 corners[3];  ///< In object space; cross(b - a, c - a) points to the side that is seen.
        uint32_t vertices[3];
    };
    TRIANGLE Get(uint32_t number) const;

    bool HasColours() const { return m_colours; }
    D3DCOLOR GetColour(uint32_t vertex) const;

private:
    const VQ_PBATCH& m_batch;
    uint32_t m_count = 0;
    const WORD* m_indices = nullptr;  ///< Null: the vertices follow each other.
    const uint8_t *m_positions = nullptr, *m_colours = nullptr;
    VQ_BATCH_ELEMENT m_position = {}, m_colour = {};
};
