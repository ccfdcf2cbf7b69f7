/*
 * Offers events as handles around a SIGNAL, whose kind decides whether a successful wait resets
 * the event. WaitForSingleObject arrives here through the virtual wait.
 */
#include "platform/process/handles.h"
#include "platform/threads/signal.h"

namespace {

class EVENT_OBJECT : public KERNEL_OBJECT
{
public:
    EVENT_OBJECT(bool manualReset, bool set)
        : signal(manualReset ? SIGNAL::Kind::Stays : SIGNAL::Kind::TakenByOneWaiter, set)
    {
    }
    DWORD wait(DWORD milliseconds) override { return signal.wait(milliseconds); }

    SIGNAL signal;
};

}  // namespace

HANDLE CreateEventA(void*, BOOL manualReset, BOOL signalled, const char*)
{
    return toHandle(new EVENT_OBJECT(manualReset, signalled));
}

BOOL SetEvent(HANDLE event)
{
    // A handle of another kind, such as a thread's, gives null here.
    const auto object = fromHandle<EVENT_OBJECT>(event);
    if (!object)
        return FALSE;
    object->signal.set();
    return TRUE;
}
