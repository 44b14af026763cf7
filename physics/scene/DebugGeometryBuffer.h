#pragma once

#include <span>

#include "physics/foundation/Allocator.h"
#include "physics/foundation/math/Primitives.h"

namespace ph {

// Colours are 0xAARRGGBB.

/// For the x, y and z axes.
inline constexpr std::array<uint32_t, 3> kDebugAxisColors{0xFFFF0000, 0xFF00FF00, 0xFF0000FF};

struct PhDebugPoint {
    PhVec3 p;
    uint32_t color;
};

struct PhDebugLine {
    PhVec3 p0;
    PhVec3 p1;
    uint32_t color;
};

struct PhDebugTriangle {
    PhTriangle triangle;
    uint32_t color;
};

/// A view of a scene's debug drawing, valid until it is drawn again.
struct PhDebugRenderable {
    std::span<const PhDebugPoint> points;
    std::span<const PhDebugLine> lines;
    std::span<const PhDebugTriangle> triangles;
};

/// Collects debug drawings in world space.
class DebugGeometryBuffer {
public:
    /// The number of segments with which round shapes are drawn.
    static constexpr uint32_t kCircleSegments = 20;

    void addPoint(const PhVec3& p, uint32_t color) { points.push_back({p, color}); }
    void addLine(const PhVec3& p0, const PhVec3& p1, uint32_t color) { lines.push_back({p0, p1, color}); }
    void addTriangle(const PhTriangle& triangle, uint32_t color) { triangles.push_back({triangle, color}); }

    /// A polygon in the pose's xy plane. With `half`, only the part on the side of +y.
    void addCircle(uint32_t segments, const PhMat34& pose, uint32_t color, float radius, bool half = false);

    /// Three circles, one in each coordinate plane of the pose.
    void addSphere(const PhMat34& pose, float radius, uint32_t color);

    /// Along the pose's y axis: four lines, and at each end a circle and two half circles.
    void addCapsule(const PhMat34& pose, float radius, float halfHeight, uint32_t color);

    /// An arrow of `length * scale` along a unit direction; nothing unless both are positive.
    void addArrow(const PhVec3& origin, const PhVec3& direction, float length, float scale, uint32_t color);

    /// An arrow along each axis of the pose.
    void addAxes(const PhMat34& pose, const PhVec3& lengths, float scale, const std::array<uint32_t, 3>& colors);

    /// The twelve edges and, on request, the three half axes in red, green and blue.
    void addBox(const PhBox& box, uint32_t color, bool withAxes = false);
    void addAABB(const PhBounds3& bounds, uint32_t color) { addBox(PhBox::fromBounds(bounds), color); }

    void append(const DebugGeometryBuffer& other);

    /// Keeps the memory.
    void clear();

    PhDebugRenderable getRenderable() const { return {points, lines, triangles}; }

private:
    PhArray<PhDebugPoint> points;
    PhArray<PhDebugLine> lines;
    PhArray<PhDebugTriangle> triangles;
};

}  // namespace ph
