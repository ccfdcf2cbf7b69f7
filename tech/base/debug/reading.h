/// Names the file that is being read: assertions of this thread say it first, so that a damaged file can be found.
///
///     const DEBUG_READING reading(path);
#pragma once

class DEBUG_READING
{
public:
    explicit DEBUG_READING(const char* name);  ///< The caller keeps the name.
    ~DEBUG_READING();
    DEBUG_READING(const DEBUG_READING&) = delete;
    DEBUG_READING& operator=(const DEBUG_READING&) = delete;

private:
    const char* const m_outer;
};
