/// A head with bones of its own: the lower face opens with the mouth, the lids close, and the whole face may grow.
#pragma once
#include "skeletons/players.h"

struct DATABASE_ASSET;
struct VQ_MODEL;

class HEAD_RIG
{
public:
    explicit HEAD_RIG(VQ_MODEL& head);  ///< Makes the head's skeleton, which lives as long as this object.
    ~HEAD_RIG();
    HEAD_RIG(const HEAD_RIG&) = delete;
    HEAD_RIG& operator=(const HEAD_RIG&) = delete;

    void Update(float seconds, bool isSpeaking);
    void Blink() { m_blinkStart = m_clock; }
    void SetScale(float scale);
    void FaceBoneCallback(int32_t bone, MTX& matrix) const;  ///< What the skeleton asks of each bone from 1 to 17.

private:
    /// A value on its way to another one.
    struct MOVEMENT {
        float from, to, start, duration;

        float Get(float time) const;
        void Settle(float time);
        bool HasArrived() const { return from == to; }
    };

    float GetLids() const;

    VQ_MODEL& m_head;
    DATABASE_ASSET* m_asset = nullptr;  ///< Null: there is no animation of heads.
    anm_FileController* m_file = nullptr;
    anm_Player m_player;
    float m_clock = 0;
    MOVEMENT m_mouth = {}, m_scale = {1, 1, 0, 0};
    float m_blinkStart = -1;
};
