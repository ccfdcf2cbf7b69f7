#include "interface/track.h"

#include <algorithm>

#include "outcomes/outcome.h"

namespace {

constexpr int32_t MAX_KEYS = 1000;

UI_KEY makeKey(const UI_DESCRIPTION& description)
{
    return {description.pose, description.flags, description.time,
            *description.camera ? HASHNAME(description.camera) : HASHNAME(), {}};
}

/// Whole numbers are cut, not rounded.
template<class NUMBER>
NUMBER mix(NUMBER from, NUMBER to, float share)
{
    const auto start = static_cast<float>(from);
    return static_cast<NUMBER>(start + (static_cast<float>(to) - start) * share);
}

UI_POSE mix(const UI_POSE& from, const UI_POSE& to, float share)
{
    return {.x = mix(from.x, to.x, share),
            .y = mix(from.y, to.y, share),
            .width = mix(from.width, to.width, share),
            .height = mix(from.height, to.height, share),
            .colour = {mix(from.colour.r, to.colour.r, share), mix(from.colour.g, to.colour.g, share),
                       mix(from.colour.b, to.colour.b, share), mix(from.colour.a, to.colour.a, share)},
            .zoom = mix(from.zoom, to.zoom, share)};
}

}  // namespace

/// The screens of cut scenes end behind the level's scripts, whose memory holds the lists.
void UI_OUTCOME_DELETER::operator()(OUTCOME_LIST* list) const
{
    if (OUTCOME::FindNamedList("$PIP"_name))
        list->Free();
}

UI_KEY_TRACK::UI_KEY_TRACK(const UI_DESCRIPTION& description)
    : m_capacity(static_cast<size_t>(std::clamp(description.keyCount, 0, MAX_KEYS)) + 1)
{
    m_keys.push_back(makeKey(description));
    m_keys.front().pose.colour = {};
}

void UI_KEY_TRACK::AddKey(const UI_DESCRIPTION& description)
{
    if (m_place == m_keys.size())
        m_keys.emplace_back();
    m_keys[m_place] = makeKey(description);
    m_keys[m_place].outcome.reset(description.outcome);
    if (++m_place == m_capacity)
        m_place = 1;
}

void UI_KEY_TRACK::Rewind(UI_OBJECT& object)
{
    static_cast<UI_POSE&>(object) = m_keys.front().pose;
    object.flags = (object.flags & UI_FOR_OTHERS) | m_keys.front().flags;
    m_last = 0;
    m_next = 1;
    m_reachedAt = m_keys.front().time;
}

bool UI_KEY_TRACK::Update(UI_OBJECT& object, float frames)
{
    if (m_next >= m_keys.size()) {
        object.flags |= UI_TRACK_ENDED;
        return false;
    }
    object.flags &= ~UI_TRACK_ENDED;
    const UI_KEY& next = m_keys[m_next];
    const float elapsed = frames - m_reachedAt, span = next.time - m_reachedAt;
    if (elapsed < 0)
        return false;
    const float share = span > 0 ? elapsed / span : elapsed;
    if (share >= 1) {
        Reach(object, frames);
        return true;
    }
    if (object.flags & UI_TWEENS)
        static_cast<UI_POSE&>(object) = mix(m_keys[m_last].pose, next.pose, share);
    return false;
}

void UI_KEY_TRACK::Reach(UI_OBJECT& object, float frames)
{
    constexpr uint32_t TAKEN = UI_TWEENS | UI_PAUSES | UI_CLOSES;
    const UI_KEY& key = m_keys[m_next];
    object.flags = (object.flags & ~TAKEN) | (key.flags & TAKEN);
    object.Show(!(key.flags & UI_HIDES));
    if (!(key.flags & UI_HIDES))
        static_cast<UI_POSE&>(object) = key.pose;
    m_reachedAt = frames;
    m_last = m_next++;
    if (key.outcome)
        key.outcome->Run();
}
