/// Animation files (".ani"): keys for each bone of a skeleton, and events. They are used where they lie in memory, and
/// checked once, so that playing needs no checks.
///
///     anm_FileController* file = anm_System::Instance()->CreateFileController(image, size, "walk.ani");
///     anm_Player player(file, skeleton);   // players.h
///     ...
///     anm_System::Instance()->FreeFileController(file);   // the image stays the caller's
///
/// Times are frames, of which there are 30 a second.
#pragma once
#include <cstdint>
#include <cstring>
#include <span>

#include "skeletons/skeleton.h"

enum anm_TRACK : uint32_t { ANM_ROTATIONS = 1, ANM_TRANSLATIONS = 2, ANM_SCALES = 4, ANM_EVENTS = 8 };

/// Where a track's keys lie in the image.
struct anm_KEYS {
    uint32_t offset, count;
};

/// What a file knows of one bone of the skeleton.
struct anm_FileBone {
    int32_t bone, parent;  ///< Of the skeleton; parent -1: none.
    anm_KEYS rotations, translations, scales;
    uint32_t quaternions;  ///< Of the rotation keys that have times.
};

/// The moment for which a track is asked.
struct anm_MOMENT {
    float time, previousTime;
    bool loops;
    int32_t cycles;    ///< Since the previous time: 1 when the end was passed, -1 when the start was.
    int32_t rootBone;  ///< Of the skeleton, and what its root motion takes.
    uint32_t rootFlags;
};

class anm_FileController
{
public:
    /// False, with a log line that names the file: it cannot be used.
    bool Init(const void* image, uint32_t size, const char* name);
    bool HasBoneMaps() const { return m_hasMaps; }  ///< Without, it fits no skeleton.
    /// The same, with a log line. For all who load files: one without maps is as good as none.
    bool CheckBoneMaps(const char* name) const;

    bool IsPacked() const { return m_packedKeySize; }
    float GetLength() const { return m_length; }
    bool HasTrack(anm_TRACK track) const { return m_tracks & track; }
    std::span<const anm_FileBone> GetBones() const { return {m_bones, m_boneCount}; }  ///< Parents first, as a rule.
    int32_t GetParentBone(int32_t bone) const;                                         ///< -1: none.
    int32_t GetRootBone() const { return m_rootBone; }                                 ///< -1: none.

    // ---- Values for all bones at once, by the skeleton's numbers. The results say for which there are any. ----
    uint32_t EvaluateRotations(const anm_MOMENT& moment, QUAT* rotations) const;
    uint32_t EvaluateTranslations(const anm_MOMENT& moment, VEC3* translations) const;
    uint32_t EvaluateScales(const anm_MOMENT& moment, VEC3* scales) const;
    /// All events behind the previous time and not behind the time.
    uint32_t CollectEvents(float time, float previousTime) const;

    /// How far the root comes in one cycle.
    VEC3 reference = {};

private:
    friend class anm_FileReader;
    struct STEP;

    template<class T>
    T Read(uint64_t offset) const
    {
        T value;
        std::memcpy(&value, m_image + offset, sizeof value);
        return value;
    }
    STEP FindStep(const anm_KEYS& keys, uint32_t keySize, float time, bool loops) const;
    QUAT GetRotation(const anm_FileBone& bone, float time, bool loops) const;
    QUAT GetPackedRotation(const anm_FileBone& bone, float time, bool loops) const;
    QUAT GetPackedKey(const anm_FileBone& bone, uint32_t frame) const;
    VEC3 GetVector(const anm_KEYS& keys, float time, bool loops, const VEC3& cycle) const;

    const uint8_t* m_image = nullptr;
    float m_length = 0;
    uint32_t m_tracks = 0;         ///< anm_TRACK
    uint32_t m_packedKeySize = 0;  ///< 0: the rotation keys have times.
    anm_KEYS m_events = {};
    bool m_hasMaps = false;
    int32_t m_fileBoneCount = 0, m_rootBone = -1;
    uint32_t m_boneCount = 0;
    anm_FileBone m_bones[ANIM_MAX_BONES] = {};
};
