#pragma once

#include <pthread.h>

namespace vexil {

/// A recursive mutex: the thread that holds it may lock it again, and must unlock it as many times.
class Mutex {
public:
    /// Holds a mutex for the length of a scope.
    class AutoLock {
    public:
        explicit AutoLock(Mutex& mutex) : m_Mutex(mutex) { m_Mutex.Lock(); }
        ~AutoLock() { m_Mutex.Unlock(); }
        AutoLock(const AutoLock&) = delete;
        AutoLock& operator=(const AutoLock&) = delete;

    private:
        Mutex& m_Mutex;
    };

    constexpr Mutex() = default;
    ~Mutex() { pthread_mutex_destroy(&m_Mutex); }
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    void Lock() { pthread_mutex_lock(&m_Mutex); }
    void Unlock() { pthread_mutex_unlock(&m_Mutex); }
    bool TryLock() { return pthread_mutex_trylock(&m_Mutex) == 0; }

    /// Whether another thread holds it. The holder itself sees false.
    bool IsLocked() {
        if (!TryLock()) return true;
        Unlock();
        return false;
    }

private:
    pthread_mutex_t m_Mutex = PTHREAD_RECURSIVE_MUTEX_INITIALIZER_NP;
};

}  // namespace vexil
