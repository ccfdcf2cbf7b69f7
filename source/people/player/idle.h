/// Standing about. When nothing has happened for two seconds, the player does something with his hands now and then.
#pragma once
#include <optional>
#include <utility>

#include "base/maths/maths.h"

class PLAYER_IDLE
{
public:
    void Interrupt() { m_seconds = 0; }                     ///< He has done something.
    void Startle(float seconds = 1) { m_seconds = -seconds; }  ///< He has something to get over first.
    void Settle() { m_seconds = 1000; }
    void Wait(float seconds) { m_seconds += seconds; }
    bool IsStartled() const { return m_seconds < 0; }
    bool IsLong() const { return m_seconds >= 2; }
    bool HasRelaxed(int32_t alertness) { return alertness < std::exchange(m_alertness, alertness); }  ///< Since the last time.
    uint32_t ChangeWay() { return m_way = (m_way + 1) % 5; }                                          ///< Of standing.

    // ---- Fidgets carry him a little: behind them he stands where he stood before ----
    int32_t ChooseFidget(uint32_t number, bool hasRoom);  ///< 1 and 2 are wide movements; two of them never come in a row.
    void BeginFidget(const VEC3& place) { m_fidgetStart = place; }
    void EndFidget() { m_fidgetStart.reset(); }
    void Push(const VEC3& way) { m_fidgetStart = m_fidgetStart ? std::optional(*m_fidgetStart + way) : std::nullopt; }
    const std::optional<VEC3>& GetFidgetStart() const { return m_fidgetStart; }

private:
    float m_seconds = 0;
    int32_t m_alertness = 0, m_lastFidget = 1;
    uint32_t m_way = 0;
    std::optional<VEC3> m_fidgetStart;
};
