#pragma once

#include "physics/foundation/Allocator.h"
#include "physics/scene/compartments/MirrorInterfaces.h"

namespace ph {

/// Gathers the triangles for one raw mesh. Those beyond 8192 vertices are dropped.
class FluidTri {
public:
    static constexpr size_t kMaxTriangles = 8192 / 3;

    /// Of a mesh or a height field: all of them, in the shape's frame.
    void addShape(const Shape& shape);
    /// In world space: those of a mesh or a height field that touch the bounds, and all of a hull.
    void addPlacedShape(const Shape& shape, const PhBounds3& worldBounds);

    std::span<const PhTriangle> getTriangles() const { return triangles; }
    const PhBounds3& getBounds() const { return bounds; }
    bool hasOverflowed() const { return overflowed; }

private:
    void add(const PhTriangle& triangle);
    void addTouched(const Shape& shape, const PhBounds3& searched, bool inWorld);

    PhArray<PhTriangle> triangles;
    PhBounds3 bounds;
    bool overflowed = false;
};

}  // namespace ph
