/*
 * Closing a handle gives up one hold on its object; waiting takes another for its duration, so a
 * concurrent close cannot delete the object.
 */
#include "platform/process/handles.h"

BOOL CloseHandle(HANDLE handle)
{
    const auto object = fromHandle<KERNEL_OBJECT>(handle);
    if (!object)
        return FALSE;
    object->release();
    return TRUE;
}

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds)
{
    const auto object = fromHandle<KERNEL_OBJECT>(handle);
    if (!object)
        return WAIT_FAILED;
    object->hold();
    const DWORD result = object->wait(milliseconds);
    object->release();
    return result;
}
