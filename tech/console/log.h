/// What the console shows: the last 16384 characters that were printed. Any thread may print; nothing is reported from
/// here, because the log prints here while it is locked.
#pragma once
#include <cstdint>
#include <mutex>
#include <span>
#include <string_view>

class CONSOLE_LOG
{
public:
    static constexpr char ENTERED = 0x7F;  ///< Begins the lines that were typed. Not shown.

    void Print(std::string_view text);  ///< The newest line is in view again.
    void ScrollOlder();
    void ScrollNewer();
    /// From the line in view on to older ones, as far as there is room. Returns the length.
    size_t CopyVisible(std::span<char> text);

    /// Goes to the next line that was typed, and copies it. False when there is none.
    bool FindOlderEntry(std::span<char> text);
    bool FindNewerEntry(std::span<char> text);
    void ForgetEntry();  ///< The next search begins at the line in view.

private:
    using POSITION = uint64_t;  ///< Counts all characters that were ever printed.
    static constexpr uint32_t SIZE = 16384;
    static constexpr POSITION NONE = ~POSITION{0};

    char Get(POSITION position) const { return m_text[position % SIZE]; }
    POSITION GetOldest() const { return m_end > SIZE ? m_end - SIZE : 0; }
    POSITION FindLineStart(POSITION position) const;
    POSITION FindLineEnd(POSITION line) const;  ///< Behind its line feed.
    POSITION FindOlder(POSITION line) const;    ///< The same line when there is none; so below.
    POSITION FindNewer(POSITION line) const;
    bool CopyEntry(POSITION line, std::span<char> text);

    std::mutex m_lock;
    POSITION m_end = 0, m_view = 0, m_entry = NONE;
    char m_text[SIZE];
};
