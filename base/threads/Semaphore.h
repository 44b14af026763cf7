#pragma once

#include <semaphore.h>

namespace vexil {

/// A counting semaphore that starts at 0. Failures are logged.
class Semaphore {
public:
    Semaphore();
    ~Semaphore();
    Semaphore(const Semaphore&) = delete;
    Semaphore& operator=(const Semaphore&) = delete;

    void Post();
    void Wait();

private:
    sem_t m_Semaphore;
};

}  // namespace vexil
