#pragma once

#include <pthread.h>

/// The identity of the calling thread.
namespace vexil::CurrentThread {

using ID = pthread_t;

inline ID GetID() {
    return pthread_self();
}

inline bool EqualsID(ID id) {
    return pthread_equal(pthread_self(), id) != 0;
}

/// Records the calling thread as the main thread. Until then it is the thread that started the process.
void MarkAsMain();
bool IsMain();

}  // namespace vexil::CurrentThread
