// Mesa's software renderer throws the fence of a finished picture away while the thread that finished it still lets go of
// the fence's lock. On a busy machine that thread then wrote into memory that somebody else had by now. So no library of
// this process destroys a lock before it is free.
#include <ctime>
#include <dlfcn.h>
#include <pthread.h>
#ifdef __SANITIZE_THREAD__
#include <sanitizer/tsan_interface.h>
#endif

int pthread_mutex_destroy(pthread_mutex_t* lock) noexcept
{
    using DESTROY = int (*)(pthread_mutex_t*);
    static const auto s_destroy = reinterpret_cast<DESTROY>(dlsym(RTLD_NEXT, "pthread_mutex_destroy"));
    // Who holds it himself gets the system's answer, and does not wait for ever.
    timespec end;
    clock_gettime(CLOCK_REALTIME, &end);
    ++end.tv_sec;
    if (pthread_mutex_timedlock(lock, &end) == 0)
        pthread_mutex_unlock(lock);
#ifdef __SANITIZE_THREAD__
    // It stands before us, so the call below passes it by: the next lock in this place would inherit this one's order.
    __tsan_mutex_destroy(lock, 0);
#endif
    return s_destroy(lock);
}
