/*
 * Edits a line in a fixed buffer whose bytes behind the text are all zero, which is why Insert can
 * append without writing a terminator; the cursor stays between 0 and the length.
 */
#include "console/editline.h"

#include <algorithm>

void CONSOLE_EDIT_LINE::Insert(char character)
{
    const uint32_t length = GetLength();
    const bool isInserted = !m_overwrites && m_cursor < length;
    // For "abc", inserting at 1 gives 4, overwriting at 1 gives 3, and typing at the end gives 4
    // in both modes.
    const uint32_t newLength = std::max(length + isInserted, m_cursor + 1);
    if (character < ' ' || character > '~' || newLength >= SIZE)
        return;
    if (isInserted)
        std::memmove(&m_text[m_cursor + 1], &m_text[m_cursor], length - m_cursor);
    m_text[m_cursor++] = character;
}

void CONSOLE_EDIT_LINE::Delete()
{
    // The move takes the zeros behind the text along.
    if (m_cursor < GetLength())
        std::memmove(&m_text[m_cursor], &m_text[m_cursor + 1], SIZE - m_cursor - 1);
}

void CONSOLE_EDIT_LINE::DeleteBefore()
{
    if (m_cursor == 0)
        return;
    --m_cursor;
    Delete();
}

void CONSOLE_EDIT_LINE::MoveCursor(int32_t step)
{
    m_cursor =
        static_cast<uint32_t>(std::clamp(static_cast<int32_t>(m_cursor) + step, 0, static_cast<int32_t>(GetLength())));
}

void CONSOLE_EDIT_LINE::SetText(const char* text)
{
    std::ranges::fill(m_text, '\0');
    m_cursor = 0;
    for (; *text; ++text)
        Insert(*text);
}
