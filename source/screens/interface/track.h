/// The keys that an object of a layout follows. The first one is the object as its file describes it, but transparent:
/// so it appears at its second key.
#pragma once
#include <vector>

#include "interface/objects.h"

struct UI_OUTCOME_DELETER {
    void operator()(OUTCOME_LIST* list) const;
};

struct UI_KEY {
    UI_POSE pose;
    uint32_t flags;
    float time;  ///< In frames of the layout's clock: 30 a second.
    HASHNAME camera;
    std::unique_ptr<OUTCOME_LIST, UI_OUTCOME_DELETER> outcome;  ///< Runs when the key is reached. Or null.
};

class UI_KEY_TRACK
{
public:
    explicit UI_KEY_TRACK(const UI_DESCRIPTION& description);

    void AddKey(const UI_DESCRIPTION& description);  ///< One too many takes the place of the second.
    void Rewind(UI_OBJECT& object);
    /// On the way to a key the object changes, if it tweens. True: it has reached one.
    bool Update(UI_OBJECT& object, float frames);

    const UI_KEY& GetFirst() const { return m_keys.front(); }
    const UI_KEY& GetLastReached() const { return m_keys[m_last]; }
    size_t GetNext() const { return m_next; }

private:
    void Reach(UI_OBJECT& object, float frames);

    std::vector<UI_KEY> m_keys;
    size_t m_capacity;
    size_t m_place = 1;  ///< Of the next key that is added.
    size_t m_last = 0, m_next = 1;
    float m_reachedAt = 0;
};
