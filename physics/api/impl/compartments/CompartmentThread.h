#pragma once

// A compartment's thread holds the lock of its core scene while it calls the user. So it must not wait for that of the
// main scene or of a sibling, whose holder may be waiting for it.

#include "physics/api/impl/Refusals.h"
#include "physics/foundation/Allocator.h"

namespace ph {

class Scene;
class Shape;

/// What the public calls need to know when they are made on a compartment's thread.
struct CompartmentThread {
    /// Null on every other thread.
    static inline thread_local CompartmentThread* current = nullptr;

    /// Whether the calling thread steps a compartment of the same public scene as `wanted`, other than that one.
    static bool mustAvoid(const Scene& wanted);
    /// The same, with a report.
    static bool refuses(const Scene& wanted, Operation operation);

    Scene* scene = nullptr;
    /// Takes the place of `ApiScene::getTriangleList`, which other threads use meanwhile.
    PhArray<uint32_t> triangleList;
};

/// Holds a scene's lock for one question to one of its shapes. On a compartment's thread a foreign shape's copy answers
/// in its place; without one the guard reports the call as skipped and tests false.
class ShapeReadGuard {
public:
    ShapeReadGuard(const Shape& asked, Operation operation);
    ~ShapeReadGuard();
    ShapeReadGuard(const ShapeReadGuard&) = delete;
    ShapeReadGuard& operator=(const ShapeReadGuard&) = delete;

    explicit operator bool() const { return shape != nullptr; }
    const Shape& operator*() const { return *shape; }
    const Shape* operator->() const { return shape; }

private:
    const Shape* shape;
};

}  // namespace ph
