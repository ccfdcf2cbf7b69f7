/// Names what is being read: assertions of this thread say it first, so that a damaged file can be found, and are
/// taken for its fault: as after DEBUG_expect, the program goes on when nobody answers.
///
///     const DEBUG_READING reading({path});
#pragma once
#include <cstdint>

struct DEBUG_PLACE {
    const char* file;  ///< Kept by whoever names it.
    int32_t line = 0;  ///< 0: none in particular.
};

class DEBUG_READING
{
public:
    explicit DEBUG_READING(const DEBUG_PLACE& place);
    ~DEBUG_READING();
    DEBUG_READING(const DEBUG_READING&) = delete;
    DEBUG_READING& operator=(const DEBUG_READING&) = delete;

private:
    const DEBUG_PLACE m_outer;
};

/// Logs what this thread is reading, if anything: before a message about something that is named there and missing.
void DEBUG_printPlace();
