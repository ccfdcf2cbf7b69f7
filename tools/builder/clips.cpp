// Reads the texts of poses and clips. What becomes of them is in clipcurves.cpp.
#include "tools/builder/clips.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>

#include "base/maths/angles.h"
#include "tools/builder/values.h"

namespace {

// Each name has one bit. Those of left_step and right_step must match the 1 and 2 that addSteps
// gives in clipcurves.cpp.
constexpr struct {
    const char* name;
    uint32_t flags;
} EVENTS[] = {
    {"left_step", 1}, {"right_step", 2}, {"hits", 0x20}, {"hits_end", 0x40}, {"headbutt", 0x200},
};

/// For what is about a foot.
bool readSide(std::istringstream& values, size_t& side)
{
    std::string word;
    values >> word;
    side = word == "right_foot" ? 1 : 0;
    return word == "left_foot" || word == "right_foot";
}

void reverse(BUILD_CLIP& clip)
{
    // In a loop of 30 frames key 0 goes to 30, otherwise to 29. The keys are then put in rising
    // order again, and the ends of a stand change places: in the loop, 0 to 17 becomes 13 to 30.
    const float last = clip.loops ? clip.frames : clip.frames - 1;
    for (BUILD_CLIP::KEY& key : clip.keys)
        key.frame = last - key.frame;
    std::ranges::reverse(clip.keys);
    for (BUILD_CLIP::STAND& stand : clip.stands)
        stand = {stand.side, last - stand.to, last - stand.from};
    clip.travel = -clip.travel;
}

void exchange(BUILD_CLIP& clip)
{
    for (BUILD_CLIP::KEY& key : clip.keys)
        key.pose = key.pose.GetMirrored();
    for (BUILD_CLIP::STAND& stand : clip.stands)
        stand.side = 1 - stand.side;
    clip.travel.x *= -1;
}

void stretch(BUILD_CLIP& clip, float frames)
{
    // Keeps the last frame the last. From 30 to 40 frames the factor of a loop is 40 / 30,
    // otherwise 39 / 29, which takes frame 29 to 39. ReadClip refuses fewer than 2 frames, so this
    // doesn't divide by 0.
    const float factor = clip.loops ? frames / clip.frames : (frames - 1) / (clip.frames - 1);
    for (BUILD_CLIP::KEY& key : clip.keys)
        key.frame *= factor;
    for (BUILD_CLIP::STAND& stand : clip.stands)
        stand = {stand.side, stand.from * factor, stand.to * factor};
    for (ANIMATION_EVENT& event : clip.events)
        event.frame = std::round(event.frame * factor);
    clip.frames = frames;
}

void scaleStride(BUILD_CLIP& clip, float factor)
{
    constexpr float RISE = 0.04f;  // short steps need less bent knees
    for (BUILD_CLIP::KEY& key : clip.keys) {
        // Heels and way get the same factor, so that steps and ground still fit. A stride of 0.7
        // raises the hips by 0.3 * 0.04 = 0.012; a factor above 1 lowers them.
        for (size_t side = 0; side < 2; ++side)
            key.pose.values[POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_HEEL + 1] *= factor;
        key.pose.values[POSE_HIPS_PLACE + 2] += (1 - factor) * RISE;
    }
    clip.travel = clip.travel * factor;
}

VEC3 turnAbout(const VEC3& v, float left)
{
    // Ahead is -y and left is +x: (0, -1, 0) turned by 90 becomes (1, 0, 0).
    float sine, cosine;
    MATH_sinCos(left * TO_RADIANS, &sine, &cosine);
    return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine, v.z};
}

/// Turns the way and the legs, but neither the chest nor the head.
void turnLegs(BUILD_CLIP& clip, float way, float hips)
{
    clip.travel = turnAbout(clip.travel, way);
    for (BUILD_CLIP::KEY& key : clip.keys) {
        PERSON_POSE& pose = key.pose;
        // The turn of the chest comes on top of that of the hips, so it takes back what they get.
        // "heads 90 60" swings way and heels by 90, hips and feet by 60, and the chest by -60.
        pose.values[POSE_HIPS_TURN + 2] += hips;
        pose.values[POSE_CHEST + 2] -= hips;
        for (size_t side = 0; side < 2; ++side) {
            const size_t first = POSE_LEFT + side * POSE_SIDE_CHANNELS;
            pose.SetVector(first + POSE_HEEL, turnAbout(pose.GetVector(first + POSE_HEEL), way));
            pose.values[first + POSE_FOOT_TURN + 1] += hips;
        }
    }
}

/// Turns what the right hand aims at, and the chest with it. In the game the lower half of the spine follows only half.
void turnAim(BUILD_CLIP& clip, float left)
{
    constexpr float LOWEST = 60, CHEST = 0.7f, LOST = 0.25f;
    for (BUILD_CLIP::KEY& key : clip.keys) {
        PERSON_POSE& pose = key.pose;
        const size_t leftSide = POSE_LEFT, rightSide = leftSide + POSE_SIDE_CHANNELS;
        // 1 for a level hand, 0.5 at 30 degrees up or down, 0 from 60 on, so a lowered hand isn't
        // turned at all.
        const float level = std::max(1 - std::fabs(pose.values[rightSide + POSE_HAND]) / LOWEST, 0.0f);
        // The arms make up what the chest leaves, reckoning that a quarter of its turn is lost.
        // For -90 and a level hand the chest gets -63, of which 47.25 count, and the arms get
        // -42.75: together -90.
        const float chest = left * CHEST * level, arms = left * level - chest * (1 - LOST);
        pose.values[POSE_CHEST + 2] += chest;
        pose.values[POSE_HEAD + 2] += left * level * 0.8f;
        MTX turn;
        MTX_fromEuler(&turn, 0, 0, arms * TO_RADIANS);
        for (const size_t side : {leftSide, rightSide}) {
            const VEC3 wrist = pose.GetVector(side + POSE_WRIST);
            pose.SetVector(side + POSE_WRIST,
                           MTX_getRow(turn, 0) * wrist.x + MTX_getRow(turn, 1) * wrist.y + VEC3{0, 0, wrist.z});
            // The hand gets the full turn of the chest, here -105.75, which the lost 15.75 bring
            // to -90.
            pose.values[side + POSE_HAND + 1] += chest + arms;
        }
        if (left < 0)
            pose.values[leftSide + POSE_HOLD] -= 0.1f * level;  // it doesn't reach as far
    }
}

}  // namespace

// The pointer stays good while other clips are added, as a std::map doesn't move its entries.
const BUILD_CLIP* CLIP_LIBRARY::Find(const std::string& name) const
{
    const auto clip = clips.find(name);
    return clip == clips.end() ? nullptr : &clip->second;
}

bool CLIP_LIBRARY::ReadClips(const std::filesystem::path& file)
{
    LINE_READER in(file, ';');
    std::string keyword;
    std::istringstream values;
    while (in.Next(keyword, values)) {
        if (keyword == "file") {
            // The path starts at the folder of this text. The other text ends with FinishPose, so
            // behind this line no pose or clip is open. If it fails, reading stops here, while
            // after a wrong line it goes on to the next.
            std::string name;
            if (!(values >> name) || !ReadClips(file.parent_path() / name))
                return in.Fail("the other text is not fine.");
        } else if (const char* fault = ReadLine(keyword, values)) {
            in.Fail(fault);
        }
    }
    FinishPose();
    return in.IsFine();
}

// Runs when the next pose or clip begins and at the end of a text, so that keys and copies take
// finished poses. It uses the bones, so ReadBones has to come first.
void CLIP_LIBRARY::FinishPose()
{
    if (m_pose)
        m_pose->Finish(bones);
    m_pose = nullptr;
    m_clip = nullptr;
}

// Null means that the line is fine; otherwise it is the sentence to report. "pose" and "clip" are
// tested first because they end what is open. Other lines go to the open pose, and to the clip
// only if there is none.
const char* CLIP_LIBRARY::ReadLine(const std::string& keyword, std::istringstream& values)
{
    if (keyword == "pose")
        return ReadPose(values);
    if (keyword == "clip")
        return ReadClip(values);
    if (m_pose)
        return m_pose->Read(keyword, values) ? nullptr : "a pose says nothing like this, or a number is missing.";
    if (!m_clip)
        return "this belongs to no pose and to no clip.";
    if (std::isdigit(static_cast<unsigned char>(keyword[0])))
        return ReadKey(std::strtof(keyword.c_str(), nullptr), values);
    if (keyword == "stands")
        return ReadStand(values);
    if (keyword == "steps")
        return ReadStep(values);
    if (keyword == "event")
        return ReadEvent(values);
    if (keyword == "breathes")
        return BUILD_read(values, m_clip->breaths) ? nullptr : "how often?";
    if (keyword == "blow") {
        m_clip->isBlow = true;
        return nullptr;
    }
    return ReadChange(keyword, values);
}

/// Changes all poses of the clip, or its time and way.
const char* CLIP_LIBRARY::ReadChange(const std::string& keyword, std::istringstream& values)
{
    // Changes reach just the keys read so far, and each builds on the one before, so the order of
    // the lines matters.
    if (keyword == "add")
        return ReadAddition(values);
    if (keyword == "arms" || keyword == "left_arm" || keyword == "right_arm")
        return ReadArms(keyword, values);
    if (keyword == "keep_chest") {
        VEC3 wanted;
        if (!BUILD_read(values, wanted))
            return "it has three angles.";
        // With -30 wanted and the hips at 10, the chest gets -40.
        for (BUILD_CLIP::KEY& key : m_clip->keys)
            key.pose.SetVector(POSE_CHEST, wanted - key.pose.GetVector(POSE_HIPS_TURN));
        return nullptr;
    }
    float number = 0;
    if (!BUILD_read(values, number))
        return "a clip says nothing like this, or a number is missing.";
    if (keyword == "frames" && number >= 2) {
        stretch(*m_clip, number);
    } else if (keyword == "stride") {
        scaleStride(*m_clip, number);
    } else if (keyword == "turned") {
        for (BUILD_CLIP::KEY& key : m_clip->keys)
            key.pose.Face(number);
        m_clip->travel = turnAbout(m_clip->travel, number);
    } else if (keyword == "aims") {
        turnAim(*m_clip, number);
    } else if (keyword == "heads") {
        // Without a second number the stream is at its end and leaves hips alone: "heads 90" turns
        // the hips by 90, too.
        float hips = number;
        values >> hips;
        turnLegs(*m_clip, number, hips);
    } else {
        return "a clip says nothing like this.";
    }
    return nullptr;
}

const char* CLIP_LIBRARY::ReadAddition(std::istringstream& values)
{
    std::string name;
    values >> name;
    // Reading uses up a stream, so the rest of the line is kept as text and each key gets a new
    // one.
    const std::string numbers(std::istreambuf_iterator<char>(values), {});
    for (BUILD_CLIP::KEY& key : m_clip->keys) {
        std::istringstream in(numbers);
        if (!key.pose.Add(name, in))
            return "a pose says nothing like this.";
    }
    return nullptr;
}

const char* CLIP_LIBRARY::ReadArms(const std::string& keyword, std::istringstream& values)
{
    std::string name;
    values >> name;
    const auto pose = m_poses.find(name);
    if (pose == m_poses.end())
        return "there is no such pose.";
    for (BUILD_CLIP::KEY& key : m_clip->keys)
        key.pose.TakeArms(pose->second, keyword != "right_arm", keyword != "left_arm");
    return nullptr;
}

const char* CLIP_LIBRARY::ReadPose(std::istringstream& values)
{
    FinishPose();
    std::string name, from, base;
    values >> name >> from >> base;
    PERSON_POSE pose(bones);
    if (!from.empty()) {
        const auto other = m_poses.find(base);
        if (from != "from" || other == m_poses.end())
            return "it is made from a pose that is not there.";
        // Copied before the entry is replaced below, so a pose can be made from an earlier one of
        // the same name. Keys hold poses by value and keep what they had.
        pose = other->second;
    }
    // Even a pose without a name is kept open, so that its lines don't each bring another fault.
    m_pose = &m_poses.insert_or_assign(name, pose).first->second;
    return name.empty() ? "the pose has no name." : nullptr;
}

const char* CLIP_LIBRARY::ReadClip(std::istringstream& values)
{
    FinishPose();
    std::string name, word;
    values >> name >> word;
    m_clip = &clips[name];
    if (!m_clip->name.empty())
        return "there are two clips of this name.";
    if (word == "from") {
        // The copy overwrites the name, so it is set afterwards.
        const char* fault = ReadCopy(values);
        m_clip->name = name;
        return fault;
    }
    m_clip->name = name;
    m_clip->frames = std::strtof(word.c_str(), nullptr);
    if (m_clip->frames < 2 || !(values >> word) || word != "frames")
        return "a clip has a name and at least 2 frames.";
    while (values >> word) {
        float distance = 0, left = 0;
        if (word == "loops") {
            m_clip->loops = true;
        } else if (word == "travels" && values >> distance) {
            values >> left;
            // Without an angle this read fails, which would end the loop. Clearing it lets
            // "travels 1.5 loops" go on with the next word, and the angle is 0.
            values.clear();
            left *= TO_RADIANS;
            m_clip->travel = VEC3{std::sin(left), -std::cos(left), 0} * distance;
        } else {
            return "a clip loops, travels so many metres, or does neither.";
        }
    }
    return nullptr;
}

const char* CLIP_LIBRARY::ReadCopy(std::istringstream& values)
{
    std::string name, word;
    values >> name;
    const BUILD_CLIP* other = Find(name);
    // ReadClip has already made the entry, so a clip made from itself would be found and has to be
    // refused.
    if (!other || other == m_clip)
        return "it is made from a clip that is not there.";
    *m_clip = *other;
    while (values >> word) {
        if (word == "backwards")
            reverse(*m_clip);
        else if (word == "exchanged")
            exchange(*m_clip);
        else
            return "a clip can be made backwards, or with left and right exchanged.";
    }
    return nullptr;
}

const char* CLIP_LIBRARY::ReadKey(float frame, std::istringstream& values)
{
    std::string name, how;
    values >> name >> how;
    std::vector<BUILD_CLIP::KEY>& keys = m_clip->keys;
    // A loop of 30 frames may have a key at 30, other clips only up to 29. GetNextStand needs the
    // rising order.
    if (frame > m_clip->frames - (m_clip->loops ? 0 : 1) || (!keys.empty() && frame <= keys.back().frame))
        return "the frames rise, and end with the clip.";
    if (name == "mirrored") {
        // With keys at 0 and 8, "15 mirrored" adds 15 and 23. The count is taken first, as the
        // vector grows in the loop.
        for (size_t i = 0, count = keys.size(); i < count; ++i)
            keys.push_back({keys[i].frame + frame, keys[i].pose.GetMirrored()});
        return nullptr;
    }
    const auto pose = m_poses.find(name);
    if (pose == m_poses.end())
        return "there is no such pose.";
    keys.push_back({frame, how == "mirrored" ? pose->second.GetMirrored() : pose->second});
    return nullptr;
}

const char* CLIP_LIBRARY::ReadStand(std::istringstream& values)
{
    // In a loop of 30 frames a stand from 25 to 35 is accepted, but one to 56 is longer than a
    // round; without a loop none may go beyond 30.
    BUILD_CLIP::STAND stand = {.side = 0, .from = 0, .to = m_clip->frames};
    if (values.str().find("both") != std::string::npos) {
        m_clip->stands.push_back(stand);
        stand.side = 1;
    } else if (!readSide(values, stand.side) || !BUILD_read(values, stand.from, stand.to) || stand.to <= stand.from) {
        return "a foot stands from a frame to a later one.";
    }
    // In a loop it may go on behind the end.
    if (stand.from >= m_clip->frames || stand.to > (m_clip->loops ? stand.from : 0) + m_clip->frames)
        return "it stands longer than the clip.";
    m_clip->stands.push_back(stand);
    return nullptr;
}

/// One stand becomes two, and all later poses have the foot at its new place.
const char* CLIP_LIBRARY::ReadStep(std::istringstream& values)
{
    size_t side = 0;
    float from = 0, to = 0, x = 0, y = 0, turned = 0;
    if (!readSide(values, side) || !BUILD_read(values, from, to, x, y, turned) || to <= from)
        return "a foot steps from a frame to a later one, to a place and a turn.";
    // The stand must begin before the step and end after it: 0 to 60 with a step from 40 to 52
    // becomes 0 to 40 and 52 to 60.
    const auto stand = std::ranges::find_if(m_clip->stands, [&](const BUILD_CLIP::STAND& other) {
        return other.side == side && other.from < from && other.to > to;
    });
    if (stand == m_clip->stands.end())
        return "this foot doesn't stand before and after it.";
    const BUILD_CLIP::STAND next = {side, to, stand->to};
    // Has to come before push_back, which may move the entries and leave this iterator invalid.
    stand->to = from;
    m_clip->stands.push_back(next);
    for (BUILD_CLIP::KEY& key : m_clip->keys) {
        float* const heel = key.pose.values.data() + POSE_LEFT + side * POSE_SIDE_CHANNELS + POSE_HEEL;
        // The five numbers are the place of the heel and the two turns of the foot, in the order
        // of the channels. Only keys already read are changed, so the line belongs after them.
        // LayFeet lifts the foot on its way if the first key after the old stand is where the new
        // one begins.
        if (key.frame >= to)
            std::ranges::copy(std::initializer_list<float>{x, y, 0, 0, turned}, heel);
    }
    return nullptr;
}

const char* CLIP_LIBRARY::ReadEvent(std::istringstream& values)
{
    ANIMATION_EVENT event;
    std::string name;
    // Events may come in any order, since CLIP_build sorts them.
    if (!BUILD_read(values, event.frame, name) || event.frame >= m_clip->frames)
        return "an event has a frame of the clip, and a name.";
    const auto known = std::ranges::find(EVENTS, name, [](const auto& row) { return row.name; });
    if (known == std::end(EVENTS))
        return "there is no such event.";
    event.flags = known->flags;
    m_clip->events.push_back(event);
    return nullptr;
}
