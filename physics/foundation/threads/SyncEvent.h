#pragma once

#include <condition_variable>
#include <mutex>

namespace ph {

/// A manual-reset event: once set, every waiter passes until it is reset. It starts clear.
class PhSyncEvent {
public:
    void set();
    void reset();

    /// Blocks until the event is set.
    void wait();

    /// Polls without blocking.
    bool isSet() const;

private:
    mutable std::mutex guard;
    std::condition_variable changed;
    bool signalled = false;
};

}  // namespace ph
