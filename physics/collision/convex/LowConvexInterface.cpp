/*
 * Answers what contact generation asks of a convex solid: its extent along an axis, its farthest
 * vertex, the polygon that meets a direction, the part of a line inside it and the normal at its
 * outline. A box and a cooked hull are both given as vertices, polygons and edges that refer to
 * each other by index, so the searches treat them alike. Projection asks the mesh if there is one,
 * and otherwise uses the bounds of the box.
 */
#include "physics/collision/convex/LowConvexInterface.h"

#include "physics/mesh/convex/ConvexMesh.h"

namespace ph {
namespace {

struct BoxFaceLayout {
    PhVec3 normal;
    std::array<uint8_t, 4> vertexRefs;
    std::array<uint16_t, 4> edgeRefs;
};

// Entry k of `edgeRefs` joins vertex k of the face to the next, and the numbers index
// `kBoxHullEdges` and the box's corners, so the tables must change together. In the first face,
// edge 3 joins vertices 0 and 3.
constexpr std::array<BoxFaceLayout, 6> kBoxFaces{{
    {{0, 0, -1}, {0, 3, 2, 1}, {3, 2, 1, 0}},
    {{1, 0, 0}, {1, 2, 6, 5}, {1, 9, 5, 8}},
    {{0, 0, 1}, {5, 6, 7, 4}, {5, 4, 7, 6}},
    {{-1, 0, 0}, {4, 7, 3, 0}, {7, 10, 3, 11}},
    {{0, 1, 0}, {3, 7, 6, 2}, {10, 4, 9, 2}},
    {{0, -1, 0}, {4, 0, 1, 5}, {11, 0, 8, 6}},
}};

constexpr HullEdge boxEdge(std::array<uint8_t, 2> vertices, std::array<uint8_t, 2> faces) {
    constexpr float kSqrtHalf = 0.70710677f;
    return {vertices, faces, (kBoxFaces[faces[0]].normal + kBoxFaces[faces[1]].normal) * kSqrtHalf};
}

constexpr std::array<HullEdge, 12> kBoxHullEdges{
    boxEdge({0, 1}, {0, 5}), boxEdge({1, 2}, {0, 1}), boxEdge({2, 3}, {0, 4}), boxEdge({0, 3}, {0, 3}),
    boxEdge({6, 7}, {2, 4}), boxEdge({5, 6}, {1, 2}), boxEdge({4, 5}, {2, 5}), boxEdge({4, 7}, {2, 3}),
    boxEdge({1, 5}, {1, 5}), boxEdge({2, 6}, {1, 4}), boxEdge({3, 7}, {3, 4}), boxEdge({0, 4}, {3, 5}),
};

/// The sine of the angle below which two edges are parallel, and span no axis.
constexpr float kParallelSine = 1e-3f;

bool hasCorner(const HullPolygon& polygon, uint32_t vertex) {
    return std::ranges::find(polygon.vertexRefs, vertex) != polygon.vertexRefs.end();
}

}  // namespace

// After the hint, takes the first polygon that the point is in front of, not the one it is
// farthest from; for a point inside, the one whose plane is nearest. Heights of -3, -1 and -2 give
// polygon 1, and so do -3, 2 and 5, where the search stops at 2.
uint32_t findFacingPolygon(const Polyhedron& hull, const PhVec3& point, uint32_t hint) {
    if (hint < hull.polygons.size() && hull.polygons[hint].plane.distance(point) > 0) return hint;
    uint32_t nearest = 0;
    float greatestHeight = -kMaxFloat;
    for (uint32_t index = 0; index < hull.polygons.size() && greatestHeight <= 0; ++index) {
        if (const float height = hull.polygons[index].plane.distance(point); height > greatestHeight) {
            greatestHeight = height;
            nearest = index;
        }
    }
    return nearest;
}

Projection LowConvexInterface::project(const PhVec3& axis, VertexStamps& stamps) const {
    if (mesh) return mesh->projectHull(axis, stamps);
    // A box is centred on its origin, so `bounds.max` holds its half extents. With (1, 2, 3) and
    // the axis (0.6, -0.8, 0) the radius is 0.6 + 1.6 = 2.2.
    const float radius = dot(absolute(axis), bounds.max);
    return {-radius, radius};
}

Projection LowConvexInterface::project(const PhVec3& axis, const PhMat34& pose, VertexStamps& stamps) const {
    const Projection local = project(pose.inverseRotate(axis), stamps);
    const float offset = dot(axis, pose.t);
    return {local.min + offset, local.max + offset};
}

PhBounds3 LowConvexInterface::computeBounds(const PhMat34& pose, VertexStamps& stamps) const {
    // A row of the rotation is a world axis seen from the solid's frame.
    const Projection x = project(pose.M.rows[0], stamps);
    const Projection y = project(pose.M.rows[1], stamps);
    const Projection z = project(pose.M.rows[2], stamps);
    return {pose.t + PhVec3(x.min, y.min, z.min), pose.t + PhVec3(x.max, y.max, z.max)};
}

uint32_t LowConvexInterface::findSupportVertex(const PhVec3& direction) const {
    uint32_t best = 0;
    float bestReach = -kMaxFloat;
    for (uint32_t index = 0; index < vertices.size(); ++index) {
        if (const float reach = dot(vertices[index], direction); reach > bestReach) {
            bestReach = reach;
            best = index;
        }
    }
    return best;
}

uint32_t LowConvexInterface::selectPolygon(const PhVec3& direction) const {
    // On a sharp solid the polygon that faces a direction best need not reach farthest along it.
    const uint32_t tip = findSupportVertex(direction);
    uint32_t best = 0;
    float bestAlignment = -kMaxFloat;
    for (uint32_t index = 0; index < polygons.size(); ++index) {
        const float alignment = dot(polygons[index].plane.normal, direction);
        if (alignment > bestAlignment && hasCorner(polygons[index], tip)) {
            bestAlignment = alignment;
            best = index;
        }
    }
    return best;
}

uint32_t LowConvexInterface::selectPolygonAt(const HullEdge& edge, const PhVec3& direction) const {
    const auto [first, second] = edge.polygons;
    // One product compares both alignments; a tie goes to the second.
    return dot(polygons[first].plane.normal - polygons[second].plane.normal, direction) > 0 ? first : second;
}

Projection LowConvexInterface::clipLine(const PhRay& line, Projection range, float margin) const {
    for (const HullPolygon& polygon : polygons) {
        // Moves the plane out by the margin. Corners stay sharp, so a point near one may count
        // though it is farther off than the margin.
        clipBehindPlane(range, polygon.plane.distance(line.orig) - margin, dot(polygon.plane.normal, line.dir));
        if (range.isEmpty()) break;
    }
    return range;
}

bool LowConvexInterface::touches(const PhSegment& segment, float margin) const {
    return bounds.fattened(margin).intersects(segment.bounds()) &&
           !clipLine({segment.p0, segment.direction()}, {0, 1}, margin).isEmpty();
}

std::optional<PhVec3> LowConvexInterface::outlineNormal(const HullEdge& edge, const PhVec3& direction) const {
    const PhVec3& first = polygons[edge.polygons[0]].plane.normal;
    const PhVec3& second = polygons[edge.polygons[1]].plane.normal;
    // An edge is on the outline when one polygon faces along the direction and the other against
    // it. For normals +x and +y, (1, -1, 0) gives -1 and passes, while (1, 1, 0) gives 1 and does
    // not.
    if (dot(first, direction) * dot(second, direction) >= 0) return std::nullopt;

    const PhVec3 along = vertices[edge.vertices[1]] - vertices[edge.vertices[0]];
    const PhVec3 normal = cross(along, direction);
    if (normal.lengthSquared() <= square(kParallelSine) * along.lengthSquared() * direction.lengthSquared()) {
        return std::nullopt;
    }
    // The cross product may point into the solid; the sum of the two polygon normals tells which
    // way is out.
    return (dot(normal, first + second) < 0 ? -normal : normal).unit();
}

LowConvexBox::LowConvexBox(const PhVec3& halfExtents)
    : LowConvexInterface({}, {-halfExtents, halfExtents}, nullptr), corners(PhBox{.extents = halfExtents}.corners()) {
    for (size_t index = 0; index < faces.size(); ++index) {
        const BoxFaceLayout& face = kBoxFaces[index];
        const float reach = dot(absolute(face.normal), halfExtents);
        // The plane's offset is negative because the origin is inside. For half extents (1, 2, 3)
        // the -y face has a reach of 2, an offset of -2 and an extent from -2 to 2.
        faces[index] = {face.vertexRefs, face.edgeRefs, {face.normal, -reach}, {-reach, reach}};
    }
    // The base is constructed before these members, so it starts with an empty hull and gets them
    // here, once they are filled.
    vertices = corners;
    polygons = faces;
    edges = kBoxHullEdges;
}

// Passes on the address of the mesh, which must therefore outlive this object.
LowConvexMeshHL::LowConvexMeshHL(const ConvexMesh& cookedMesh)
    : LowConvexInterface(cookedMesh.getHull(), cookedMesh.getBounds(), &cookedMesh) {}

}  // namespace ph
