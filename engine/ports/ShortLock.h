#pragma once

#include <pthread.h>

/// A lock for copying a few numbers or sending one message, for std::lock_guard. Whoever holds it runs at the priority
/// of the most urgent one who waits, so a busy machine can't keep a player waiting.
class ShortLock {
public:
    ShortLock() {
        pthread_mutexattr_t attributes;
        pthread_mutexattr_init(&attributes);
        pthread_mutexattr_setprotocol(&attributes, PTHREAD_PRIO_INHERIT);
        pthread_mutex_init(&mutex_, &attributes);
        pthread_mutexattr_destroy(&attributes);
    }
    ~ShortLock() { pthread_mutex_destroy(&mutex_); }
    ShortLock(const ShortLock&) = delete;
    ShortLock& operator=(const ShortLock&) = delete;

    void lock() noexcept { pthread_mutex_lock(&mutex_); }
    void unlock() noexcept { pthread_mutex_unlock(&mutex_); }

private:
    pthread_mutex_t mutex_;
};
