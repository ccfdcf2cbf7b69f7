#include "scripts/entitytimer.h"

#include <algorithm>
#include <cstddef>
#include <utility>
#include <vector>

#include "base/debug/debug.h"
#include "base/files/files.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"
#include "levels/level.h"
#include "levels/levelini.h"
#include "npcs/npc.h"
#include "outcomes/outcome.h"

namespace {

constinit std::vector<ENTITYTIMER>* s_timers = nullptr;  ///< While a level with timers is open.

}  // namespace

HASHNAME ENTITYTIMER::MakeName(const char* name)
{
    return HASHNAME(("$TIM_" + std::string(name)).c_str());
}

// ---- Reading --------------------------------------------------------------------------------------------------------

class ENTITYTIMER::READER : public INIFILE_READER
{
public:
    void OnSection(INIFILE_LINE_DATA* line) override
    {
        m_timer = nullptr;
        if (!line->HasValues(1))
            return;
        if (Find(MakeName(line->GetArg(0))))
            line->Report("another timer has this name: each runs the commands of both");
        m_timer = &s_timers->emplace_back(line->GetArg(0));
    }
    void OnLine(INIFILE_LINE_DATA* line) override;

private:
    void SetWait(const INIFILE_LINE_DATA& line);

    ENTITYTIMER* m_timer = nullptr;  ///< Null after a head without a name.
};

void ENTITYTIMER::READER::SetWait(const INIFILE_LINE_DATA& line)
{
    constexpr INIFILE_ENUM WORDS[] = {{"none", 0}, {"npc_spawn", 1}, {"npc_state_change", 2}, {"npc_speech_end", 3},
                                      {"audio_end", 4}};
    const char* const word = line.GetArg(0);
    const auto row = std::ranges::find_if(WORDS, [&](const auto& known) { return STRING_isSame(known.name, word); });
    DEBUG_expect(row != std::end(WORDS), "", "[TIMERS] Setting unknown wait type '%s'\n", word);
    m_timer->m_wait = row != std::end(WORDS) ? static_cast<WAIT>(row->value) : WAIT::NONE;
}

void ENTITYTIMER::READER::OnLine(INIFILE_LINE_DATA* line)
{
    if (!m_timer || !line->HasValues(1))
        return;
    const char *const key = line->GetKeyword(), *const value = line->GetArg(0);
    if (!STRING_isSame(key, "outcome"))
        line->ReportBeyond(1);
    if (STRING_isSame(key, "entity")) {
        m_timer->m_npc = HASHNAME(value);
    } else if (STRING_isSame(key, "period")) {
        m_timer->m_period = line->GetFloat(0);
        if (m_timer->m_period < 0)
            line->Report("a time below 0 is over at once");
    } else if (STRING_isSame(key, "activate")) {
        SetWait(*line);
    } else if (STRING_isSame(key, "state")) {
        m_timer->m_state = AI_STATE::GetStateId(value);
        if (m_timer->m_state == AI_STATE_ID::NONE)
            line->Report("there is no such state");
    } else if (STRING_isSame(key, "active")) {
        m_timer->m_isCounting = line->GetBool(0);
        m_timer->m_isEnabled = true;
    } else if (STRING_isSame(key, "enable")) {
        m_timer->m_isEnabled = line->GetBool(0);
    } else if (STRING_isSame(key, "outcome")) {
        if (OUTCOME_LIST* const list = OUTCOME_LIST::FindOrCreate(m_timer->m_name))
            list->AddLine(line);
    } else {
        line->Log("ENTITYTIMER > Unknown command %s", key);
    }
    const bool isStart = STRING_isSame(key, "active") || STRING_isSame(key, "activate");
    if (isStart && m_timer->m_isCounting && m_timer->m_wait != WAIT::NONE)
        line->Report("an active timer counts at once, and waits for nothing");
}

void ENTITYTIMER::LevelOpen()
{
    const char* const name = LEVEL::GetIni()->Lookup("timers", 0, LEVELINI_FILES);
    if (!name)
        return;
    const LEVEL_FILE file("%s", name);
    DEBUG_expect(FILE_exists(file.path), "", "[TIMERS] .INI file '%s' not found\n", file.path);
    if (!FILE_exists(file.path))
        return;
    s_timers = new std::vector<ENTITYTIMER>;
    READER reader;
    INIFILE(file.path, MEM_TOPDOWN).Process(reader);
}

void ENTITYTIMER::LevelClose()
{
    delete s_timers;
    s_timers = nullptr;
}

// ---- Counting -------------------------------------------------------------------------------------------------------

ENTITYTIMER* ENTITYTIMER::Find(HASHNAME madeName)
{
    if (!s_timers)
        return nullptr;
    const auto timer = std::ranges::find(*s_timers, madeName, &ENTITYTIMER::m_name);
    return timer != s_timers->end() ? &*timer : nullptr;
}

void ENTITYTIMER::Start(bool on)
{
    if (m_isFinished) {
        // One that was switched off before shall not start.
        DEBUG_expect(!on || m_period > 0, "period > 0", "TIMER %s has run, and does so only once\n", m_title.c_str());
        return;
    }
    m_wait = WAIT::NONE;
    m_isFinished = !on;
    if (on)
        m_isEnabled = m_isCounting = true;
}

void ENTITYTIMER::SetEnabled(bool on)
{
    if (!m_isFinished)
        m_isEnabled = on;
}

void ENTITYTIMER::WaitForSound(uint32_t voice)
{
    m_sound = voice;
    SetEnabled(true);
}

bool ENTITYTIMER::IsWaitOver(NPC* npc) const
{
    switch (m_wait) {
    case WAIT::NPC_ACTIVE:
        return npc && npc->IsActive();
    case WAIT::NPC_STATE:
        return npc && npc->brain.GetStateId() == m_state;
    case WAIT::NPC_SPEECH:
        return npc && npc->brain.UpdateSpeech();
    case WAIT::SOUND_END:
        return m_sound == SOUND_NONE || !SOUND_GetCurrentSample(m_sound);
    case WAIT::NONE:
        break;
    }
    return false;
}

void ENTITYTIMER::ReportLoss()
{
    const bool needsPerson = m_wait != WAIT::NONE && m_wait != WAIT::SOUND_END;
    if (needsPerson && !std::exchange(m_isLossTold, true))
        DEBUG_printf("TIMER %s waits for somebody who is not there, or no longer\n", m_title.c_str());
}

void ENTITYTIMER::Update(float seconds)
{
    if (!m_isEnabled || m_isFinished)
        return;
    NPC* const npc = m_npc ? NPC::Find(m_npc) : nullptr;
    if (!m_isCounting) {
        m_isCounting = IsWaitOver(npc);
        if (!npc)
            ReportLoss();
        return;
    }
    m_period -= seconds;
    if (m_period > 0)
        return;
    m_isCounting = false;
    m_isFinished = true;
    OUTCOME::RunNamedList(m_name);
    if (npc)
        npc->brain.RaiseEvent(AI_EVENT_ID::TIMER_COMPLETE);
}

void ENTITYTIMER::UpdateAll(float seconds)
{
    for (size_t i = 0; s_timers && i < s_timers->size(); ++i)
        (*s_timers)[i].Update(seconds);
}
