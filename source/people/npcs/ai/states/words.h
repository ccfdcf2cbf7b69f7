/// The words behind a state's name, taken one by one by the state that reads them.
///
///     for (AI_WORDS words(line); const char* word = words.Next();)
///         if (words.Is("run")) ...
#pragma once
#include <string>

#include "animation/database.h"
#include "base/containers/hashname.h"
#include "base/ini/ini.h"
#include "base/strings/strings.h"

class AI_WORDS
{
public:
    explicit AI_WORDS(const INIFILE_LINE_DATA* line) : m_line(line) {}

    /// Null at the end. The line's keyword is the first one.
    const char* Next()
    {
        m_word = m_next == 0 ? (m_line->IsEmpty() ? nullptr : m_line->GetKeyword()) : m_line->GetArg(m_next - 1);
        ++m_next;
        return m_word;
    }
    bool Is(const char* keyword) const { return STRING_isSame(m_word, keyword); }
    /// The flag that a table gives the word; 0: it is none of them.
    uint32_t FindFlag(const INIFILE_ENUM* keywords) const
    {
        while (keywords->name && !Is(keywords->name))
            ++keywords;
        return static_cast<uint32_t>(keywords->value);
    }
    /// The same where nothing else can stand: a word that it does not have is reported.
    uint32_t TakeFlag(const INIFILE_ENUM* keywords) const
    {
        const uint32_t flag = FindFlag(keywords);
        if (!flag)
            m_line->Log("%s means nothing here", m_word);
        return flag;
    }
    /// What follows a keyword. Null, with a report, at the end.
    const char* TakeValue()
    {
        const char* const keyword = m_word;
        const char* const value = Next();
        if (!value)
            m_line->Report((std::string(keyword) + " needs a value").c_str());
        return value;
    }
    /// The number of the clip that follows a keyword. -1, with a report: there is none.
    int32_t TakeClip()
    {
        const char* const label = TakeValue();
        return label ? FindClip(label) : -1;
    }
    int32_t FindClip(const char* label) const
    {
        const int32_t clip = ANIM_DB_findIndex(label);
        if (clip < 0)
            m_line->Log("there is no clip %s", label);
        return clip;
    }
    void Report(const char* fault) const { m_line->Report(fault); }

private:
    const INIFILE_LINE_DATA* m_line;
    const char* m_word = nullptr;
    uint32_t m_next = 0;
};
