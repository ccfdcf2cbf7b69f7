/*
 * Stores printed text in a ring, addressed by positions that only grow and are reduced modulo SIZE
 * on access. Print brings the newest line into view; scrolling, copying and the search for typed
 * lines walk from line to line from there. The public methods take the lock and the private ones
 * expect it to be held, so public methods must not call each other.
 */
#include "console/log.h"

#include <algorithm>

void CONSOLE_LOG::Print(std::string_view text)
{
    const std::scoped_lock lock(m_lock);
    for (const char character : text)
        m_text[m_end++ % SIZE] = character;
    // Starting at the last character steps over a closing line feed: after "ab\ncd\n" the end is 6
    // and the view becomes 3, the start of "cd".
    m_view = m_end > 0 ? FindLineStart(m_end - 1) : 0;
}

void CONSOLE_LOG::ScrollOlder()
{
    const std::scoped_lock lock(m_lock);
    m_view = FindOlder(m_view);
}

void CONSOLE_LOG::ScrollNewer()
{
    const std::scoped_lock lock(m_lock);
    m_view = FindNewer(m_view);
}

size_t CONSOLE_LOG::CopyVisible(std::span<char> text)
{
    const std::scoped_lock lock(m_lock);
    size_t length = 0;
    // FindOlder returns the same line at the oldest one, which ends the loop.
    for (POSITION line = m_view, last = NONE; line != last && length < text.size(); last = line, line = FindOlder(line))
    {
        const POSITION end = FindLineEnd(line);
        for (POSITION position = line; position < end && length < text.size(); ++position) {
            if (Get(position) != ENTERED)
                text[length++] = Get(position);
        }
        // A line that is still being written is on top, and those below it begin new lines.
        if (length < text.size() && end > line && Get(end - 1) != '\n')
            text[length++] = '\n';
    }
    return length;
}

bool CONSOLE_LOG::FindOlderEntry(std::span<char> text)
{
    const std::scoped_lock lock(m_lock);
    // Only the first search tries the line in view itself; later ones go on from the entry found
    // last.
    if (m_entry == NONE && CopyEntry(m_view, text))
        return true;
    POSITION line = m_entry == NONE ? m_view : m_entry;
    for (POSITION older; (older = FindOlder(line)) != line; line = older) {
        if (CopyEntry(older, text))
            return true;
    }
    return false;
}

bool CONSOLE_LOG::FindNewerEntry(std::span<char> text)
{
    const std::scoped_lock lock(m_lock);
    POSITION line = m_entry == NONE ? m_view : m_entry;
    for (POSITION newer; (newer = FindNewer(line)) != line; line = newer) {
        if (CopyEntry(newer, text))
            return true;
    }
    // Past the newest entry the search starts afresh from the view.
    m_entry = NONE;
    return false;
}

void CONSOLE_LOG::ForgetEntry()
{
    const std::scoped_lock lock(m_lock);
    m_entry = NONE;
}

CONSOLE_LOG::POSITION CONSOLE_LOG::FindLineStart(POSITION position) const
{
    while (position > GetOldest() && Get(position - 1) != '\n')
        --position;
    return position;
}

CONSOLE_LOG::POSITION CONSOLE_LOG::FindLineEnd(POSITION line) const
{
    while (line < m_end && Get(line) != '\n')
        ++line;
    // An unfinished last line has no line feed to step over.
    return std::min(line + 1, m_end);
}

CONSOLE_LOG::POSITION CONSOLE_LOG::FindOlder(POSITION line) const
{
    return line > GetOldest() ? FindLineStart(line - 1) : GetOldest();
}

CONSOLE_LOG::POSITION CONSOLE_LOG::FindNewer(POSITION line) const
{
    // A remembered line may have been overwritten since, so the search begins no earlier than the
    // oldest character kept.
    const POSITION newer = FindLineEnd(std::max(line, GetOldest()));
    return newer < m_end ? newer : line;
}

bool CONSOLE_LOG::CopyEntry(POSITION line, std::span<char> text)
{
    if (line >= m_end || Get(line) != ENTERED)
        return false;
    m_entry = line;
    size_t length = 0;
    // Leaves room for the terminator, so the span must not be empty.
    while (++line < m_end && Get(line) != '\n' && length + 1 < text.size())
        text[length++] = Get(line);
    text[length] = 0;
    return true;
}
