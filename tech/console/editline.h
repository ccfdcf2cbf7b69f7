/// The line that is typed in the console.
#pragma once
#include <cstdint>
#include <cstring>

class CONSOLE_EDIT_LINE
{
public:
    static constexpr uint32_t SIZE = 128;  ///< With the terminator.

    const char* GetText() const { return m_text; }
    uint32_t GetCursor() const { return m_cursor; }

    void Insert(char character);  ///< What has no room is left out.
    void Delete();
    void DeleteBefore();
    void MoveCursor(int32_t step);
    void MoveToStart() { m_cursor = 0; }
    void MoveToEnd() { m_cursor = GetLength(); }
    void SwitchInsertMode() { m_overwrites = !m_overwrites; }
    void SetText(const char* text);

private:
    uint32_t GetLength() const { return static_cast<uint32_t>(std::strlen(m_text)); }

    char m_text[SIZE] = {};
    uint32_t m_cursor = 0;
    bool m_overwrites = false;
};
