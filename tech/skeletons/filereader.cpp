// Binds a file image to its animation: finds its tables, and checks all that playing relies on.
#include <algorithm>
#include <cmath>

#include "base/debug/debug.h"
#include "base/files/bytereader.h"
#include "skeletons/animationfile.h"

namespace {

// File bones are numbered in int8_t tables, where -1 means none, so their numbers must not go
// beyond 127.
constexpr int32_t MOST_FILE_BONES = 127;
// A vector key is a time and three floats; a timed key is a time and one more word, for rotations
// and events alike. The key sizes in animationfile.cpp must agree with these.
constexpr uint32_t VECTOR_KEY_SIZE = 16, TIMED_KEY_SIZE = 8;

// The first character lands in the lowest byte, as when four characters in memory are read as one
// little-endian word. Being constexpr, it can serve as a case label.
constexpr uint32_t makeId(const char* text)
{
    uint32_t id = 0;
    for (int i = 3; i >= 0; --i)
        id = id << 8 | static_cast<uint8_t>(text[i]);
    return id;
}

/// Also when values are mixed and multiplied, the results are numbers.
bool isUsable(float value)
{
    constexpr float LARGEST = 1e6f;
    // The comparison is false for NaN, so this refuses it as well as infinity. Products of two
    // accepted values stay at 1e12, far inside the range of a float.
    return std::fabs(value) <= LARGEST;
}

}  // namespace

/// Each step answers whether all is well; the first that fails leaves the reason.
class anm_FileReader
{
public:
    anm_FileReader(anm_FileController& file, const void* image, uint32_t size) : m_file(file), m_image(image, size)
    {
        // Clears what an earlier Init left. The maps start at -1, "no bone", because the chunked
        // form may fill them in part or not at all.
        m_file = {};
        m_file.m_image = static_cast<const uint8_t*>(image);
        std::ranges::fill(m_toSkeleton, int8_t{-1});
        std::ranges::fill(m_toFile, int8_t{-1});
    }

    bool Read()
    {
        // Looks at the first word through a reader of its own, so that m_image stays at the start:
        // the packed header begins with this word, and chunks are searched from there.
        switch (ByteReader(m_image).read<uint32_t>()) {
        case makeId("AN16"):
            return ReadPacked(4 * sizeof(int16_t));
        case makeId("AN08"):
            return ReadPacked(4 * sizeof(int8_t));
        default:
            return ReadChunked();
        }
    }
    const char* GetReason() const { return m_reason; }

private:
    // Keeps the first reason only, so an outer check that fails as a consequence does not hide the
    // cause.
    bool Require(bool condition, const char* reason)
    {
        if (!condition && !m_reason)
            m_reason = reason;
        return condition;
    }

    // ---- Bones ----
    bool SetSize(int32_t boneCount, int32_t mostBones, float length)
    {
        m_file.m_fileBoneCount = boneCount;
        m_file.m_length = length;
        // The number of bones limits later reads into fixed arrays, so this must pass before they
        // are filled or walked. The length must be positive because loops add it to key times.
        return Require(boneCount >= 1 && boneCount <= mostBones, "Its number of bones is wrong") &&
               Require(std::isfinite(length) && length > 0, "It has no length");
    }
    // Checks every number of the maps and parents before AddBone uses them as indices; -1 is
    // allowed and means none. The root is the first file bone without a parent, and stays -1 if
    // that one moves no bone of the skeleton.
    bool JoinBones()
    {
        const int32_t count = m_file.m_fileBoneCount;
        const auto isIn = [](int32_t bone, int32_t limit) { return bone >= -1 && bone < limit; };
        bool isFine = std::ranges::all_of(m_toFile, [&](int32_t bone) { return isIn(bone, count); });
        for (int32_t i = 0; i < count; ++i)
            isFine = isFine && isIn(m_toSkeleton[i], ANIM_MAX_BONES) && isIn(m_parents[i], count);
        if (!Require(isFine, "It has bones that don't exist"))
            return false;
        for (int32_t i = 0; i < count; ++i)
            if (m_toSkeleton[i] >= 0)
                AddBone(i);
        const int32_t root = static_cast<int32_t>(std::find(m_parents, m_parents + count, -1) - m_parents);
        m_file.m_rootBone = root == count ? -1 : m_toSkeleton[root];
        return true;
    }
    void AddBone(int32_t fileBone)
    {
        const int32_t bone = m_toSkeleton[fileBone], driver = m_toFile[bone];
        // The parent comes from the file bone that the skeleton's map names as the driver, which
        // need not be fileBone. If bone 5 is driven by file bone 8, whose parent 3 moves bone 2,
        // then 5 gets parent 2.
        const int32_t parent = driver < 0 ? -1 : m_parents[driver];
        anm_FileBone* const end = m_file.m_bones + m_file.m_boneCount;
        // If the search finds nothing, place is the next free entry. Since a bone of the skeleton
        // has one entry at most, m_bones cannot overflow, even when several file bones move the
        // same one.
        anm_FileBone* const place = std::ranges::find(m_file.m_bones, end, bone, &anm_FileBone::bone);
        m_file.m_boneCount += place == end;  // else the last one that moves a bone counts
        *place = {.bone = bone, .parent = parent < 0 ? -1 : m_toSkeleton[parent]};
        m_fileBones[place - m_file.m_bones] = fileBone;
    }

    // ---- Keys ----
    /// Their times never fall, and their values are numbers.
    bool CheckKeys(const anm_KEYS& keys, uint32_t keySize, uint32_t values)
    {
        ByteReader reader = m_image.part(keys.offset, uint64_t{keys.count} * keySize);
        bool isFine = Require(reader.ok(), "Its keys are cut off");
        for (float previous = -HUGE_VALF; isFine && reader.left();) {
            const auto time = reader.read<float>();
            isFine = std::isfinite(time) && time >= previous;
            for (uint32_t i = 0; i < values; ++i)
                isFine &= isUsable(reader.read<float>());
            reader.skip(keySize - (1 + values) * sizeof(float));
            previous = time;
        }
        return Require(isFine, "Its keys are out of order");
    }
    bool SetEvents(const anm_KEYS& events)
    {
        if (!events.offset || !events.count)
            return true;
        m_file.m_events = events;
        m_file.m_tracks |= ANM_EVENTS;
        return CheckKeys(events, TIMED_KEY_SIZE, 0);
    }
    bool SetReference(const VEC3& reference)
    {
        m_file.reference = reference;
        return Require(isUsable(reference.x) && isUsable(reference.y) && isUsable(reference.z), "It goes too far");
    }

    // ---- The packed form: a header, then a rotation a frame for each bone ----
    bool ReadPacked(uint32_t keySize)
    {
        // Read as raw bytes, so the order and types of its members are the file format.
        struct HEADER {
            uint32_t id;
            int32_t boneCount, frameCount;
            uint32_t flags;
            anm_KEYS translations, events;
            VEC3 reference;
            int8_t toSkeleton[ANIM_MAX_BONES], toFile[ANIM_MAX_BONES], parents[ANIM_MAX_BONES];
        };
        const auto header = m_image.read<HEADER>();
        std::ranges::copy(header.toSkeleton, m_toSkeleton);
        std::ranges::copy(header.toFile, m_toFile);
        std::ranges::copy(header.parents, m_parents);
        if (!Require(m_image.ok(), "It is cut off") ||
            !SetSize(header.boneCount, ANIM_MAX_BONES, static_cast<float>(header.frameCount)) || !JoinBones())
            return false;
        m_file.m_hasMaps = true;
        m_file.m_packedKeySize = keySize;
        m_file.m_tracks = ANM_ROTATIONS | ANM_TRANSLATIONS;
        // Positive by now, since SetSize took the same number as the length. Time therefore counts
        // frames and can serve as the key index.
        const auto frames = static_cast<uint32_t>(header.frameCount);
        // In 64 bits, so that large counts cannot wrap around before the comparison. Once it has
        // passed, the 32-bit offsets below fit. With 30 frames of 8 bytes, file bone 2 starts 480
        // bytes behind the header.
        const uint64_t rotationSize = uint64_t{frames} * keySize;
        if (!Require(rotationSize * static_cast<uint32_t>(header.boneCount) <= m_image.left(), "Its keys are cut off"))
            return false;
        for (uint32_t i = 0; i < m_file.m_boneCount; ++i) {
            const int32_t fileBone = m_fileBones[i];
            anm_FileBone& bone = m_file.m_bones[i];
            bone.rotations = {static_cast<uint32_t>(sizeof header + rotationSize * fileBone), frames};
            // The file has one translation track, shared by all bones without a parent. The others
            // keep a count of 0 and are skipped when translations are evaluated.
            if (m_parents[fileBone] < 0)
                bone.translations = header.translations;
        }
        return SetReference(header.reference) && CheckKeys(header.translations, VECTOR_KEY_SIZE, 3) &&
               SetEvents(header.events);
    }

    // ---- The chunked form ----
    struct CHUNK {
        uint32_t offset = 0, size = 0;  ///< Of its data. Offset 0: there is no such chunk.
    };
    // Walks the chunks from the start on each call: an id, a size, the data, then padding. With
    // alignment 4, data at 8 of size 5 leads to the next chunk at 16. A size beyond the image ends
    // the search as "END!" does. Data begins at 8 at the earliest, which leaves offset 0 free for
    // "none".
    CHUNK FindChunk(const char* id) const
    {
        for (ByteReader reader = m_image; reader.left() >= 2 * sizeof(uint32_t);) {
            const auto found = reader.read<uint32_t>(), size = reader.read<uint32_t>();
            if (size > reader.left())
                break;
            if (found == makeId(id))
                return {static_cast<uint32_t>(reader.position()), size};
            const uint64_t next = (reader.position() + size + m_alignment - 1) / m_alignment * m_alignment;
            if (found == makeId("END!") || !reader.seek(next))
                break;
        }
        return {};
    }
    ByteReader Open(const CHUNK& chunk) const { return m_image.part(chunk.offset, chunk.size); }

    // Has to run before any other chunk is looked up: until then the alignment is 1, so only
    // chunks without padding may precede this one. An alignment of 0 would make FindChunk divide
    // by zero.
    bool ReadVersion()
    {
        constexpr uint32_t NEWEST = 400;
        ByteReader reader = Open(FindChunk("VERS"));
        const auto version = reader.read<uint32_t>(), alignment = reader.read<uint32_t>();
        if (!Require(reader.ok() && version <= NEWEST && alignment > 0, "It is no animation"))
            return false;
        m_alignment = alignment;
        return true;
    }
    bool ReadBones()
    {
        constexpr uint32_t EVENTS = 24;
        constexpr float ONE_FRAME = 1;  // of a pose, which may end at 0
        const CHUNK record = FindChunk("ANIM"), parents = FindChunk("PRN2"), maps = FindChunk("BMAP");
        ByteReader reader = Open(record);
        const auto boneCount = reader.read<int32_t>();
        const auto length = reader.read<float>();
        reader.seek(EVENTS);
        m_recordEvents = reader.read<anm_KEYS>();
        // The order matters: SetSize must accept the number of bones before that many parents are
        // written into the array.
        if (!Require(reader.ok() && parents.offset, "It has no bones") ||
            !SetSize(boneCount, MOST_FILE_BONES, length == 0 ? ONE_FRAME : length) ||
            !Require(Open(parents).readArray(m_parents, boneCount), "It is cut off"))
            return false;
        if (maps.offset)
            ReadMaps(Open(maps));
        // A file without maps still loads, but both maps are all -1, so JoinBones adds no bones
        // and finds no root. Callers have to ask HasBoneMaps.
        m_file.m_hasMaps = maps.offset;
        return JoinBones();
    }
    /// Short tables leave the rest of the bones alone.
    void ReadMaps(ByteReader reader)
    {
        const auto size = reader.read<uint32_t>();
        reader.skip(sizeof(uint32_t));
        // The second table starts behind the whole first one, even if that is longer than the 127
        // entries kept. With size 60, it begins 60 bytes after the first.
        const uint64_t first = reader.position(), toFile = first + std::min<uint64_t>(size, reader.left());
        reader.readArray(m_toSkeleton, std::min<uint64_t>({size, reader.left(), MOST_FILE_BONES}));
        reader.seek(toFile);
        reader.readArray(m_toFile, std::min<uint64_t>(reader.left(), ANIM_MAX_BONES));
    }

    /// Gives each bone its keys, which follow each other in the chunk behind a word a bone.
    bool SetTrack(anm_TRACK track, anm_KEYS anm_FileBone::*keys, const char* countId, const char* keyId)
    {
        const CHUNK chunk = FindChunk(keyId);
        const uint32_t size = track == ANM_ROTATIONS ? TIMED_KEY_SIZE : VECTOR_KEY_SIZE;
        const int32_t boneCount = m_file.m_fileBoneCount;
        uint16_t counts[MOST_FILE_BONES];
        // Not a failure: the track is absent and its bones keep a count of 0.
        if (!chunk.offset || !Open(FindChunk(countId)).readArray(counts, boneCount))
            return true;
        // Running sums over all file bones, because keys of bones that move nothing take up room
        // too. Vector counts of 2, 0 and 3 in a chunk at 1000 give 1012, 1044, 1044 and the end
        // 1092.
        uint64_t offsets[MOST_FILE_BONES + 1] = {chunk.offset + boneCount * sizeof(uint32_t)};
        for (int32_t i = 0; i < boneCount; ++i)
            offsets[i + 1] = offsets[i] + uint64_t{counts[i]} * size;
        if (!Require(offsets[boneCount] <= m_image.size(), "Its keys are cut off"))
            return false;
        m_file.m_tracks |= track;
        bool isFine = true;
        for (uint32_t i = 0; i < m_file.m_boneCount && isFine; ++i) {
            anm_KEYS& own = m_file.m_bones[i].*keys;
            own = {static_cast<uint32_t>(offsets[m_fileBones[i]]), counts[m_fileBones[i]]};
            isFine = CheckKeys(own, size, track == ANM_ROTATIONS ? 0 : 3);
        }
        return isFine && (track != ANM_ROTATIONS || SetQuaternions(offsets[0], offsets[boneCount]));
    }
    /// They lie behind all keys, in the same order.
    bool SetQuaternions(uint64_t firstKey, uint64_t end)
    {
        constexpr uint64_t ALIGNMENT = 16;
        const uint64_t first = (end + ALIGNMENT - 1) / ALIGNMENT * ALIGNMENT;
        bool isFine = true;
        for (uint32_t i = 0; i < m_file.m_boneCount && isFine; ++i) {
            anm_FileBone& bone = m_file.m_bones[i];
            // The place of a key in the whole track is also that of its quaternion. For five keys
            // from 1012 to 1052 the quaternions start at 1056, so a bone whose keys begin at 1028,
            // the third key, has its own at 1056 + 2 * 16 = 1088.
            const uint64_t offset = first + (bone.rotations.offset - firstKey) / TIMED_KEY_SIZE * sizeof(QUAT);
            bone.quaternions = static_cast<uint32_t>(offset);
            ByteReader reader = m_image.part(offset, bone.rotations.count * sizeof(QUAT));
            isFine = reader.ok();
            while (isFine && reader.left())
                isFine = isUsable(reader.read<float>());
        }
        return Require(isFine, "Its rotations are cut off");
    }

    // Tracks come after the bones, because SetTrack needs their number and the list of file bones.
    // Rotation and translation chunks must exist; scales, events and the reference may be missing,
    // and the reference then stays zero.
    bool ReadChunked()
    {
        if (!ReadVersion() || !ReadBones() ||
            !Require(FindChunk("QATA").offset,
                     "ANIM:WARNING: Animation contains no ROTATION keys and will be deleted") ||
            !Require(FindChunk("POSD").offset,
                     "ANIM:WARNING: Animation contains no TRANSLATION keys and will be deleted"))
            return false;
        const CHUNK reference = FindChunk("ROOF");
        return (!reference.offset || SetReference(Open(reference).read<VEC3>())) &&
               SetTrack(ANM_ROTATIONS, &anm_FileBone::rotations, "QATC", "QATA") &&
               SetTrack(ANM_TRANSLATIONS, &anm_FileBone::translations, "POSC", "POSD") &&
               SetTrack(ANM_SCALES, &anm_FileBone::scales, "SCAC", "SCAD") && SetEvents(m_recordEvents);
    }

    anm_FileController& m_file;
    ByteReader m_image;
    const char* m_reason = nullptr;
    uint32_t m_alignment = 1;  ///< Of chunks, from the start of the image.
    anm_KEYS m_recordEvents = {};

    // Of the file's bones: what each moves, and its parent. Of the skeleton's: what moves each.
    int8_t m_toSkeleton[MOST_FILE_BONES], m_toFile[ANIM_MAX_BONES];
    int32_t m_parents[MOST_FILE_BONES] = {};
    int32_t m_fileBones[ANIM_MAX_BONES] = {};  ///< Of each bone of the controller.
};

// After a failure the controller holds whatever was filled in so far and must not be played,
// though Init can be called again. Each step that fails must do so through Require, or the log
// line would get a null reason.
bool anm_FileController::Init(const void* image, uint32_t size, const char* name)
{
    anm_FileReader reader(*this, image, size);
    if (reader.Read())
        return true;
    DEBUG_printf("%s: %s\n", name, reader.GetReason());
    return false;
}
