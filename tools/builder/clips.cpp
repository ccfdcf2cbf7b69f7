// Reads the texts of poses and clips. What becomes of them is in clipcurves.cpp.
#include "tools/builder/clips.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "tools/builder/values.h"

namespace {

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
    const float factor = clip.loops ? frames / clip.frames : (frames - 1) / (clip.frames - 1);
    for (BUILD_CLIP::KEY& key : clip.keys)
        key.frame *= factor;
    for (BUILD_CLIP::STAND& stand : clip.stands)
        stand = {stand.side, stand.from * factor, stand.to * factor};
    for (ANIMATION_EVENT& event : clip.events)
        event.frame = std::round(event.frame * factor);
    clip.frames = frames;
}

}  // namespace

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

void CLIP_LIBRARY::FinishPose()
{
    if (m_pose)
        m_pose->Finish(bones);
    m_pose = nullptr;
    m_clip = nullptr;
}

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
    if (keyword == "event")
        return ReadEvent(values);
    if (keyword == "breathes")
        return BUILD_read(values, m_clip->breaths) ? nullptr : "how often?";
    if (keyword == "fast") {
        m_clip->isFast = true;
        return nullptr;
    }
    if (keyword == "frames") {
        float frames = 0;
        if (!BUILD_read(values, frames) || frames < 2)
            return "a clip has at least 2 frames.";
        stretch(*m_clip, frames);
        return nullptr;
    }
    if (keyword == "arms") {
        std::string name;
        values >> name;
        const auto pose = m_poses.find(name);
        if (pose == m_poses.end())
            return "there is no such pose.";
        for (BUILD_CLIP::KEY& key : m_clip->keys)
            key.pose.TakeArms(pose->second);
        return nullptr;
    }
    return "a clip says nothing like this.";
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
        pose = other->second;
    }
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
            values.clear();
            left *= MATH_PI / 180;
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
    if (frame > m_clip->frames - (m_clip->loops ? 0 : 1) || (!keys.empty() && frame <= keys.back().frame))
        return "the frames rise, and end with the clip.";
    if (name == "mirrored") {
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
    BUILD_CLIP::STAND stand = {.side = 0, .from = 0, .to = m_clip->frames};
    if (values.str().find("both") != std::string::npos) {
        m_clip->stands.push_back(stand);
        stand.side = 1;
    } else if (!readSide(values, stand.side) || !BUILD_read(values, stand.from, stand.to) || stand.to <= stand.from) {
        return "a foot stands from a frame to a later one.";
    }
    m_clip->stands.push_back(stand);
    return nullptr;
}

const char* CLIP_LIBRARY::ReadEvent(std::istringstream& values)
{
    ANIMATION_EVENT event;
    std::string name;
    if (!BUILD_read(values, event.frame, name) || event.frame >= m_clip->frames)
        return "an event has a frame of the clip, and a name.";
    const auto known = std::ranges::find(EVENTS, name, [](const auto& row) { return row.name; });
    if (known == std::end(EVENTS))
        return "there is no such event.";
    event.flags = known->flags;
    m_clip->events.push_back(event);
    return nullptr;
}
