/// The reference counting of the system's objects, for the class that carries an interface out.
#pragma once
#include <windows.h>

#include <atomic>

template<class... Interfaces>
class COUNTED : public Interfaces...
{
public:
    ULONG AddRef() final { return ++m_references; }
    ULONG Release() final
    {
        const ULONG left = --m_references;
        if (left == 0)
            delete this;
        return left;
    }

private:
    std::atomic<ULONG> m_references = 1;
};
