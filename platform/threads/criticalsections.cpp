/*
 * Keeps a recursive POSIX mutex inside the caller's CRITICAL_SECTION. Initialization has to come
 * before all other calls, because it builds the mutex in that storage.
 */
#include <windows.h>

#include <new>
#include <pthread.h>

static_assert(sizeof(pthread_mutex_t) <= sizeof(CRITICAL_SECTION));

namespace {

pthread_mutex_t* mutexOf(CRITICAL_SECTION* section)
{
    return std::launder(reinterpret_cast<pthread_mutex_t*>(section->storage));
}

}  // namespace

void InitializeCriticalSection(CRITICAL_SECTION* section)
{
    pthread_mutexattr_t recursive;
    pthread_mutexattr_init(&recursive);
    // Lets a thread enter a section that it already holds; it must leave as often as it entered.
    pthread_mutexattr_settype(&recursive, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(new (section->storage) pthread_mutex_t, &recursive);
    pthread_mutexattr_destroy(&recursive);
}

void EnterCriticalSection(CRITICAL_SECTION* section)
{
    pthread_mutex_lock(mutexOf(section));
}

BOOL TryEnterCriticalSection(CRITICAL_SECTION* section)
{
    return pthread_mutex_trylock(mutexOf(section)) == 0;
}

void LeaveCriticalSection(CRITICAL_SECTION* section)
{
    pthread_mutex_unlock(mutexOf(section));
}

void DeleteCriticalSection(CRITICAL_SECTION* section)
{
    // This reaches the process's own pthread_mutex_destroy, which first gives another holder about
    // a second to let go.
    pthread_mutex_destroy(mutexOf(section));
}
