/*
 * Wraps a POSIX semaphore shared by the threads of one process, logging failed calls with their
 * errno.
 */
#include "base/threads/Semaphore.h"

#include <cerrno>

#include "base/Log.h"
#include "base/text/Strings.h"

namespace vexil {
namespace {

void ReportFailure(const char* action) {
    LogError(Format("Failed to %s a semaphore (errno:%d)\n", action, errno));
}

}  // namespace

Semaphore::Semaphore() {
    if (sem_init(&m_Semaphore, 0, 0) != 0) ReportFailure("open");
}

Semaphore::~Semaphore() {
    if (sem_destroy(&m_Semaphore) != 0) ReportFailure("close");
}

void Semaphore::Post() {
    if (sem_post(&m_Semaphore) != 0) ReportFailure("post to");
}

void Semaphore::Wait() {
    // The managed collector stops threads with signals, which interrupt the wait.
    while (sem_wait(&m_Semaphore) != 0) {
        // Only an interrupted wait is retried. After another error Wait returns without having
        // taken a count.
        if (errno != EINTR) return ReportFailure("wait on");
    }
}

}  // namespace vexil
