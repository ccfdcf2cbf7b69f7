/*
 * Turns a BUILD_ANIMATION into the bytes of an animation file, in one of two layouts. The packed
 * one is written straight through, with offsets computed beforehand from the counts. The chunked
 * one builds the data of each chunk in a ByteWriter of its own and appends it behind an id and a
 * size. Both take the skeleton's view of the bones from findDrivers, and neither checks its input:
 * bone numbers must be below ANIM_MAX_BONES.
 */
#include "tools/builder/animation.h"

#include <algorithm>
#include <cmath>

#include "skeletons/skeleton.h"
#include "tools/builder/bytewriter.h"

namespace {

/// Which of the file's bones moves each bone of the skeleton.
std::vector<int8_t> findDrivers(const BUILD_ANIMATION& animation)
{
    // This turns the bones' own numbers round: if bones 0, 1 and 2 of the file have the numbers 5,
    // -1 and 2, then drivers[5] is 0, drivers[2] is 2 and the rest stay -1. If two bones name the
    // same one, the later wins.
    std::vector<int8_t> drivers(ANIM_MAX_BONES, -1);
    for (size_t i = 0; i < animation.bones.size(); ++i)
        if (animation.bones[i].bone >= 0)
            drivers[animation.bones[i].bone] = static_cast<int8_t>(i);
    return drivers;
}

// Each key takes 16 bytes. The packed form counts on this with MOVE_SIZE to find its events, so
// the two must change together.
void writeMoves(ByteWriter& out, const std::vector<ANIMATION_MOVE>& moves)
{
    for (const auto& [frame, place] : moves) {
        out.write<float>(frame);
        out.write<VEC3>(place);
    }
}

void writeEvents(ByteWriter& out, const std::vector<ANIMATION_EVENT>& events)
{
    for (const auto& [frame, flags] : events) {
        out.write<float>(frame);
        out.write<uint32_t>(flags);
    }
}

}  // namespace

// ---- Packed ---------------------------------------------------------------------------------------------------------

std::string BUILD_packedAnimation(const BUILD_ANIMATION& animation)
{
    // ROTATIONS is the size of all that is written before the turns: 4 bytes of id, 7 words, the
    // reference of 12 bytes and three tables of ANIM_MAX_BONES bytes. That makes 104 with 20 bones
    // to a table.
    constexpr uint32_t ROTATIONS = 104, MOVE_SIZE = 16;
    const auto frames = static_cast<uint32_t>(animation.length),
               boneCount = static_cast<uint32_t>(animation.bones.size());
    // There must be at least one bone. The moves of the others are not written.
    const auto& moves = animation.bones.front().moves;
    // This holds only if each bone has exactly `frames` turns, since the loop below writes
    // whatever is there. With 2 bones and 10 frames, the moves begin at 104 + 2 * 10 * 8 = 264.
    const uint32_t moveOffset = ROTATIONS + boneCount * frames * 4 * sizeof(int16_t);
    const auto moveCount = static_cast<uint32_t>(moves.size()),
               eventCount = static_cast<uint32_t>(animation.events.size());
    ByteWriter out;
    out.write("AN16");
    for (const uint32_t value : {boneCount, frames, 0u, moveOffset, moveCount,
                                 eventCount ? moveOffset + moveCount * MOVE_SIZE : 0, eventCount})
        out.write<uint32_t>(value);
    out.write<VEC3>(animation.reference);
    for (const auto& bone : animation.bones)
        out.write<int8_t>(static_cast<int8_t>(bone.bone));
    // Bones beyond ANIM_MAX_BONES would make this unsigned difference wrap round to a huge count.
    out.fill(ANIM_MAX_BONES - boneCount);
    for (const int8_t driver : findDrivers(animation))
        out.write<int8_t>(driver);
    for (const auto& bone : animation.bones)
        out.write<int8_t>(static_cast<int8_t>(bone.parent));
    out.fill(ANIM_MAX_BONES - boneCount);
    // Rotations become 16-bit fractions: 1 is stored as 32767, 0.5 as 16384. Without the clamp, a
    // component of 1.0001 would give 32770 and overflow.
    for (const auto& bone : animation.bones)
        for (const auto& [frame, rotation] : bone.turns)
            for (const float value : {rotation.x, rotation.y, rotation.z, rotation.w})
                out.write<int16_t>(static_cast<int16_t>(std::lround(std::clamp(value, -1.0f, 1.0f) * 32767)));
    writeMoves(out, moves);
    writeEvents(out, animation.events);
    return out.image();
}

// ---- Chunked --------------------------------------------------------------------------------------------------------

namespace {

constexpr uint32_t ALIGNMENT = 16;  ///< Of chunks, and of the rotations behind their keys.

/// The chunk's place in the file decides where its rotations lie.
void writeChunk(ByteWriter& out, std::string_view id, const ByteWriter& data)
{
    out.write(id);
    // The size leaves out the padding. As each chunk ends on a multiple of 16, the data of the
    // next begins 8 bytes behind one.
    out.write<uint32_t>(static_cast<uint32_t>(data.size()));
    out.write(data.image());
    out.align(ALIGNMENT);
}

template<class KEYS>
ByteWriter countKeys(const BUILD_ANIMATION& animation, KEYS ANIMATION_BONE::*keys)
{
    ByteWriter counts;
    for (const auto& bone : animation.bones)
        counts.write<uint16_t>(static_cast<uint16_t>((bone.*keys).size()));
    return counts;
}

// `position` is where this data will begin in the file, behind the chunk's head. A zero word for
// each bone comes first, then all keys, then all rotations in the same order.
ByteWriter makeTurns(const BUILD_ANIMATION& animation, size_t position)
{
    ByteWriter keys;
    keys.fill(animation.bones.size() * sizeof(uint32_t));
    for (const auto& bone : animation.bones) {
        for (const auto& turn : bone.turns) {
            keys.write<float>(turn.frame);
            keys.fill(sizeof(uint32_t));
        }
    }
    // The rotations must be aligned in the file, not just in this buffer. With position 40, 2
    // bones and 3 turns in all, the keys end at 40 + 8 + 24 = 72, and 8 more bytes lead to 80.
    keys.fill((ALIGNMENT - (position + keys.size()) % ALIGNMENT) % ALIGNMENT);
    for (const auto& bone : animation.bones)
        for (const auto& turn : bone.turns)
            keys.write<QUAT>(turn.rotation);
    return keys;
}

ByteWriter makeMoves(const BUILD_ANIMATION& animation)
{
    ByteWriter keys;
    keys.fill(animation.bones.size() * sizeof(uint32_t));
    for (const auto& bone : animation.bones)
        writeMoves(keys, bone.moves);
    return keys;
}

/// `events` is where they lie in the file.
ByteWriter makeRecord(const BUILD_ANIMATION& animation, uint32_t events)
{
    // The record has 116 bytes whatever its values are, so the caller can measure it before it
    // knows where the events lie.
    ByteWriter record;
    record.write<uint32_t>(static_cast<uint32_t>(animation.bones.size()));
    record.write<float>(animation.length);
    record.fill(16);
    record.write<uint32_t>(events);
    record.write<uint32_t>(static_cast<uint32_t>(animation.events.size()));
    record.fill(84);
    return record;
}

ByteWriter makeMaps(const BUILD_ANIMATION& animation)
{
    ByteWriter maps;
    maps.write<uint32_t>(static_cast<uint32_t>(animation.bones.size()));
    maps.fill(sizeof(uint32_t));
    for (const auto& bone : animation.bones)
        maps.write<int8_t>(static_cast<int8_t>(bone.bone));
    for (const int8_t driver : findDrivers(animation))
        maps.write<int8_t>(driver);
    return maps;
}

}  // namespace

std::string BUILD_chunkedAnimation(const BUILD_ANIMATION& animation)
{
    constexpr uint32_t VERSION = 400, CHUNK_HEAD = 8;
    ByteWriter version, parents, reference, out;
    version.write<uint32_t>(VERSION);
    version.write<uint32_t>(ALIGNMENT);
    for (const auto& bone : animation.bones)
        parents.write<int32_t>(bone.parent);
    reference.write<VEC3>(animation.reference);

    writeChunk(out, "VERS", version);
    // The events lie behind the record, in a chunk that nobody looks for.
    const size_t recordSize = makeRecord(animation, 0).size();
    // This foresees the end of the ANIM chunk and skips the head of the next: 16 + 8 + 116 = 140,
    // rounded up to 144, plus 8 gives 152. EVNT must therefore come directly behind ANIM.
    const auto events = static_cast<uint32_t>(
        (out.size() + CHUNK_HEAD + recordSize + ALIGNMENT - 1) / ALIGNMENT * ALIGNMENT + CHUNK_HEAD);
    writeChunk(out, "ANIM", makeRecord(animation, animation.events.empty() ? 0 : events));
    ByteWriter eventKeys;
    writeEvents(eventKeys, animation.events);
    writeChunk(out, "EVNT", eventKeys);
    writeChunk(out, "PRN2", parents);
    writeChunk(out, "ROOF", reference);
    writeChunk(out, "QATC", countKeys(animation, &ANIMATION_BONE::turns));
    // The place is taken from what has been written so far, so chunks before this one may grow
    // freely.
    writeChunk(out, "QATA", makeTurns(animation, out.size() + CHUNK_HEAD));
    writeChunk(out, "POSC", countKeys(animation, &ANIMATION_BONE::moves));
    writeChunk(out, "POSD", makeMoves(animation));
    writeChunk(out, "BMAP", makeMaps(animation));
    writeChunk(out, "END!", {});
    return out.image();
}
