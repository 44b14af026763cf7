#include "physics/cooking/hull/DelaunayHull.h"

#include "physics/foundation/math/BoundingVolumes.h"

namespace ph {
namespace {

constexpr size_t kMostCavityFaces = 451;

/// Spheres through points a hundred times the cloud's size apart need more than floats.
struct Point {
    double x = 0;
    double y = 0;
    double z = 0;

    Point operator+(const Point& p) const { return {x + p.x, y + p.y, z + p.z}; }
    Point operator-(const Point& p) const { return {x - p.x, y - p.y, z - p.z}; }
    Point operator*(double s) const { return {x * s, y * s, z * s}; }
    double dot(const Point& p) const { return x * p.x + y * p.y + z * p.z; }
    Point cross(const Point& p) const { return {y * p.z - z * p.y, z * p.x - x * p.z, x * p.y - y * p.x}; }
};

Point widen(const PhVec3& v) {
    return {v.x, v.y, v.z};
}

/// Its corners are in the order of their insertion, the outer ones first, so two tetrahedra name a shared face alike.
struct Tetrahedron {
    std::array<uint32_t, 4> corners;
    Point toCenter;  ///< From the last corner to the centre of the sphere through all four.
};

/// The points, moved by a hair so that no five lie on one sphere, and then the four outer corners.
GeoScratch<Point> perturbedPoints(std::span<const PhVec3> cloud) {
    const PhBounds3 bounds = PhPointsAABB(cloud);
    const PhVec3 sides = bounds.max - bounds.min;
    const double amplitude = 1e-5 * sides[largestAxis(sides)];
    uint32_t state = 367;
    const auto jitter = [&] {
        state = state * 0x7FF8A3ED + 0x2AA01D31;
        return (0.5 - (state & 0xffff) / 2147483647.0) * amplitude;
    };

    GeoScratch<Point> points;
    for (const PhVec3& point : cloud)
        points.push_back(widen(point) - widen(bounds.min) + Point{jitter(), jitter(), jitter()});
    for (const PhVec3& reach : {PhVec3(80, -10, -10), PhVec3(-10, 80, -10), PhVec3(-10, -10, 80), PhVec3(-10)}) {
        points.push_back(widen(multiply(sides, reach)));
    }
    return points;
}

Tetrahedron makeTetrahedron(const std::array<uint32_t, 4>& corners, std::span<const Point> points) {
    const Point a = points[corners[0]] - points[corners[3]];
    const Point b = points[corners[1]] - points[corners[3]];
    const Point c = points[corners[2]] - points[corners[3]];
    const Point sum = b.cross(c) * a.dot(a) + c.cross(a) * b.dot(b) + a.cross(b) * c.dot(c);
    return {corners, sum * (0.5 / a.dot(b.cross(c)))};
}

bool sphereContains(const Tetrahedron& tetrahedron, const Point& point, std::span<const Point> points) {
    const Point offset = point - points[tetrahedron.corners[3]];
    return offset.dot(offset) <= 2 * offset.dot(tetrahedron.toCenter);
}

/// A face between two tetrahedra of the cavity is not part of its wall.
void toggleFaces(const Tetrahedron& tetrahedron, GeoScratch<TriangleIndices>& wall) {
    const auto [a, b, c, d] = tetrahedron.corners;
    for (const TriangleIndices& face : {TriangleIndices{b, c, d}, {a, c, d}, {a, b, d}, {a, b, c}}) {
        if (std::erase(wall, face) == 0) wall.push_back(face);
    }
}

}  // namespace

std::optional<GeoScratch<TriangleIndices>> computeDelaunayHull(std::span<const PhVec3> cloud) {
    const auto count = static_cast<uint32_t>(cloud.size());
    const size_t mostTetrahedra = 6 * size_t{count} + 36;
    const auto isOuter = [count](uint32_t corner) { return corner >= count; };
    const GeoScratch<Point> points = perturbedPoints(cloud);

    GeoScratch<Tetrahedron> tetrahedra{makeTetrahedron({count, count + 1, count + 2, count + 3}, points)};
    GeoScratch<TriangleIndices> wall;
    for (uint32_t index = 0; index < count; ++index) {
        const auto cavity = std::ranges::partition(tetrahedra, [&](const Tetrahedron& tetrahedron) {
            return !sphereContains(tetrahedron, points[index], points);
        });
        wall.clear();
        for (const Tetrahedron& tetrahedron : cavity) {
            toggleFaces(tetrahedron, wall);
            if (wall.size() > kMostCavityFaces) return std::nullopt;
        }
        tetrahedra.erase(cavity.begin(), cavity.end());
        for (const auto& [a, b, c] : wall) {
            if (isOuter(a)) tetrahedra.push_back(makeTetrahedron({a, b, c, index}, points));
        }
        if (tetrahedra.size() > mostTetrahedra) return std::nullopt;
    }

    GeoScratch<TriangleIndices> triangles;
    for (const auto& [corners, _] : tetrahedra) {
        if (!isOuter(corners[1])) triangles.push_back({corners[1], corners[2], corners[3]});
    }
    return triangles;
}

}  // namespace ph
