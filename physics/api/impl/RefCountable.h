#pragma once

#include <atomic>
#include <cstdint>

namespace ph {

/// Counts the shapes that use a shared resource. They may belong to scenes on different threads.
class RefCountable {
public:
    void addUse() { ++uses; }
    void removeUse() { --uses; }
    uint32_t getUseCount() const { return uses; }

private:
    std::atomic<uint32_t> uses = 0;
};

}  // namespace ph
