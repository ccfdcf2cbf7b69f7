/// A line of a script: an event's or a command's name with what it needs. Values count from 0, behind the first word.
/// One that is missing reads as nothing.
#pragma once
#include <algorithm>
#include <initializer_list>

#include "base/containers/hashname.h"
#include "base/ini/ini.h"
#include "base/maths/maths.h"
#include "sounds/gameaudio.h"

class SCRIPT_LINE
{
public:
    explicit SCRIPT_LINE(INIFILE_LINE_DATA& line) : m_line(line) {}

    bool Has(uint32_t value) const { return GetWord(value); }
    const char* GetText(uint32_t value) const { return Has(value) ? GetWord(value) : ""; }
    HASHNAME GetName(uint32_t value) const { return HASHNAME(GetWord(value)); }
    bool IsOn(uint32_t value) const { return Has(value) && m_line.GetBool(value); }
    int32_t GetInt(uint32_t value) const { return Has(value) ? m_line.GetInt(value) : 0; }
    float GetFloat(uint32_t value, float missing = 0) const { return Has(value) ? m_line.GetFloat(value) : missing; }
    VEC3 GetVector(uint32_t value) const { return {GetFloat(value), GetFloat(value + 1), GetFloat(value + 2)}; }
    float GetSeconds(uint32_t value, float missing) const  ///< Files count frames, 30 a second.
    {
        return Has(value) ? m_line.GetFloat(value) / 30 : missing;
    }
    AUDIO_PARAMS GetSound(const char* bank, uint32_t value) const
    {
        AUDIO_PARAMS sound;
        if (!sound.SetUpper(bank, GetText(value)))
            Report("there is no such sound");
        return sound;
    }
    AUDIO_PARAMS GetSound(uint32_t bank) const { return GetSound(GetText(bank), bank + 1); }  ///< The bank comes first.

    // ---- The line cannot be used after all ----
    enum FAULT { NONE, WRONG_FORM, UNKNOWN_NAME };
    void Refuse(FAULT fault, const char* text = "wrong number of values")
    {
        m_fault = fault;
        m_line.Report(text);
    }
    FAULT GetFault() const { return m_fault; }
    void Report(const char* text) const { m_line.Report(text); }  ///< It is used all the same.
    /// One of the words that mean something there; else the line is refused.
    HASHNAME GetVerb(uint32_t value, std::initializer_list<HASHNAME> known)
    {
        const HASHNAME verb = GetName(value);
        if (std::ranges::find(known, verb) == known.end())
            Refuse(UNKNOWN_NAME, "a word in it means nothing here");
        return verb;
    }

    bool HasUnread() const { return m_line.GetCount() > m_read; }  ///< Values that nobody has asked for.

protected:
    const char* GetWord(uint32_t value) const
    {
        m_read = std::max(m_read, value + 1);
        return m_line.GetArg(value);
    }

    INIFILE_LINE_DATA& m_line;
    mutable uint32_t m_read = 0;  ///< So many values from the first one on.

private:
    FAULT m_fault = NONE;
};
