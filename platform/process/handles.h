/// What a HANDLE points to: files, events, threads and searches share CloseHandle and WaitForSingleObject.
#pragma once
#include <windows.h>

#include <atomic>

class KERNEL_OBJECT
{
public:
    virtual ~KERNEL_OBJECT() = default;
    virtual DWORD wait(DWORD) { return WAIT_FAILED; }

    // A closed object lives on while a thread still runs or waits on it.
    void hold() { m_holders.fetch_add(1, std::memory_order_relaxed); }
    void release()
    {
        if (m_holders.fetch_sub(1, std::memory_order_acq_rel) == 1)
            delete this;
    }

private:
    std::atomic<int> m_holders{1};
};

/// Null for a handle that is null, invalid or of another kind.
template<class Object>
Object* fromHandle(HANDLE handle)
{
    if (!handle || handle == INVALID_HANDLE_VALUE)
        return nullptr;
    return dynamic_cast<Object*>(static_cast<KERNEL_OBJECT*>(handle));
}

inline HANDLE toHandle(KERNEL_OBJECT* object)
{
    return object;
}
