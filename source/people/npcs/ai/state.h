/// What people do: one state at a time. Events end a state and begin another one, as the AI files say (aifile.h).
///
///     state event_see_enemy  state_patrol boats run       ; a line of such a file: event, new state, its words
///
/// A new state is a class below ai/states with a record of its words, a number here, and a row of the tables in state.cpp
/// and names.h.
#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <type_traits>

#include "base/containers/hashname.h"

class INIFILE_LINE_DATA;
class NPC;

enum class AI_STATE_ID : int16_t {
    NONE = -1, ANIM, PATROL, FLEE, COWER, DIE, DRIVER, PASSENGER, MENTAL, ATTACK, DEFEND, ATTACH, GANG, CUTSCENE, COUNT
};

enum class AI_EVENT_ID : int16_t {
    UNKNOWN = -1, STARTUP, FORCE, ARRIVED, STANDOWN, ONSCREEN, TIMER_COMPLETE, SEE_ARMED, SEE_ENEMY, SEE_CORPSE,
    HEAR_WARNING, HEAR_NOISE, HEALTH_INJURED, HEALTH_LOW,
    GROUP_1_REMAINING,  ///< And so on up to 10.
    GROUP_BOSS_DEAD = 23, COUNT
};

/// The words behind a state's name, as that state reads them.
struct AI_STATE_CONFIG {
    static constexpr uint32_t MAXIMUM = 64;

    template<class WORDS>
    static AI_STATE_CONFIG Make(const WORDS& words)
    {
        static_assert(std::is_trivially_copyable_v<WORDS> && sizeof words <= MAXIMUM && sizeof words % 4 == 0);
        AI_STATE_CONFIG config{.size = sizeof words};
        std::memcpy(config.data, &words, sizeof words);
        return config;
    }
    /// Null: there were no words.
    template<class WORDS>
    const WORDS* Get() const
    {
        return size >= sizeof(WORDS) ? reinterpret_cast<const WORDS*>(data) : nullptr;
    }

    uint32_t size = 0;  ///< 0: there were none.
    alignas(4) std::byte data[MAXIMUM] = {};
};

class AI_STATE
{
public:
    static AI_STATE_ID GetStateId(const char* name);  ///< "state_patrol", in any letter case. NONE: there is none.
    static const char* GetStateName(AI_STATE_ID id);
    static std::unique_ptr<AI_STATE> Create(AI_STATE_ID id, NPC& npc);
    /// The line begins with the state's words, and loses them.
    static AI_STATE_CONFIG CreateConfig(AI_STATE_ID id, INIFILE_LINE_DATA* line);

    explicit AI_STATE(NPC& npc) : m_npc(npc) {}
    virtual ~AI_STATE() = default;
    AI_STATE(const AI_STATE&) = delete;
    AI_STATE& operator=(const AI_STATE&) = delete;

    virtual AI_STATE_ID GetId() const = 0;
    virtual void Enter(const AI_STATE_CONFIG& config);  ///< This one only stops him.
    virtual void Update(float /*seconds*/, const AI_STATE_CONFIG& /*config*/) {}
    virtual void Exit() {}  ///< Also when the same state begins anew.
    virtual void ForgetNodes() {}  ///< Some are gone.

protected:
    void ReportMissing(const char* what) const;  ///< Its words name something that the level does not have.
    void CheckNodes(HASHNAME set) const;         ///< Reports a set that is missing. 0 names none.

    NPC& m_npc;
};
