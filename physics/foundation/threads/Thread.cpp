#include "physics/foundation/threads/Thread.h"

#include <system_error>

namespace ph {

PhThread::~PhThread() {
    requestStop();
    join();
}

bool PhThread::launch() {
    if (started) return false;
    try {
        thread = std::thread([this] { execute(); });
    } catch (const std::system_error&) {
        return false;
    }
    started = true;
    return true;
}

bool PhThread::join() {
    if (thread.joinable()) thread.join();
    return started;
}

}  // namespace ph
