#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "physics/api/impl/shapes/ApiShape.h"
#include "physics/foundation/threads/Mutex.h"

namespace ph {

/// Knows the shapes that use a shared resource, and counts its uses. They may belong to scenes on different threads.
class RefCountable {
public:
    void addUse() { ++uses; }
    void removeUse() { --uses; }
    uint32_t getUseCount() const { return uses; }

    void addShape(ApiShape& shape) {
        addUse();
        const std::lock_guard lock(mutex);
        shapes.add(shape);
    }

    void removeShape(ApiShape& shape) {
        removeUse();
        const std::lock_guard lock(mutex);
        shapes.remove(shape);
    }

protected:
    /// For a resource that was given other data: its shapes' bounds, and what their pairs remember, are those of the
    /// former. The caller holds an `SDKWriteLockGuard`.
    void refreshShapes() const {
        for (const ApiShape* shape : shapes.all()) shape->resourceDidChange();
    }

private:
    std::atomic<uint32_t> uses = 0;
    PhRecursiveMutex mutex;
    IndexedList<ApiShape, &ApiShape::resourceSlot> shapes;
};

}  // namespace ph
