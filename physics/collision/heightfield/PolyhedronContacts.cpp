// Boxes and hulls on a height field.

#include "physics/collision/ContactWriter.h"
#include "physics/collision/convex/PlacedVertices.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/collision/heightfield/HeightFieldFootprint.h"
#include "physics/collision/primitives/BoxCorners.h"

namespace ph {
namespace {

/// How a point inside a box gets out, in the box's frame.
struct WayOut {
    PhVec3 direction;
    float length;
};

/// Through the nearest of the faces that `retreat` leads to, if `retreat` also meets that one first; otherwise along
/// `retreat`, which has length 1.
WayOut findWayOut(const PhVec3& point, const PhVec3& retreat, const PhVec3& extents) {
    WayOut nearest{{}, kMaxFloat};
    WayOut firstMet{{}, kMaxFloat};
    for (const float side : {1.0f, -1.0f}) {
        for (int axis = 0; axis < 3; ++axis) {
            const float speed = side * retreat[axis];
            if (!(speed > 0)) continue;
            const PhVec3 outward = PhVec3::unitAxis(axis) * side;
            const float depth = extents[axis] - side * point[axis];
            if (depth < nearest.length) nearest = {outward, depth};
            if (depth / speed < firstMet.length) firstMet = {outward, depth / speed};
        }
    }
    return nearest.direction == firstMet.direction ? nearest : WayOut{retreat, firstMet.length};
}

/// The contacts of a solid that is given in the field's frame.
class PolyhedronContacts : public ContactWriter {
public:
    PolyhedronContacts(const HeightFieldFootprint& ground, const LowHeightField& surface, const PhMat34& fieldPose,
                       LowContactCallback& receiver)
        : ContactWriter(receiver, fieldPose), footprint(ground), field(surface) {}

    void addCorners(std::span<const PhVec3> corners) {
        for (const PhVec3& corner : corners) {
            const std::optional<SunkenCorner> sunken = footprint.findSunkenCorner(corner);
            if (!sunken) continue;
            const PhVec3 normal = field.getSurfaceNormal(corner).unit();
            add(corner, normal, normal.y * sunken->offset, sunken->triangle);
        }
    }

    void addEdge(const PhSegment& edge) { footprint.addSunkenCrossings(edge, 0, *this); }

    void addVerticesInside(const PhBox& box) {
        footprint.anyVertex([&](uint32_t vertex, const PhVec3& position) {
            if (box.contains(position) && field.isVertexActive(vertex)) addVertexInside(box, vertex, position);
            return false;
        });
    }

private:
    void addVertexInside(const PhBox& box, uint32_t vertex, const PhVec3& position) {
        const PhVec3 vertexNormal = field.toFreeSide(field.getVertexNormal(vertex)).unit();
        const WayOut way = findWayOut(box.toLocal(position), -box.rot.transposeMultiply(vertexNormal), box.extents);
        const PhVec3 normal = field.clampNormalAtVertex(vertex, -(box.rot * way.direction));
        if (dot(normal, vertexNormal) >= kFloatEpsilon) {
            add(position, normal.unit(), -way.length, *field.getSolidVertexTriangle(vertex));
        }
    }

    const HeightFieldFootprint& footprint;
    const LowHeightField& field;
};

}  // namespace

bool LowContactBoxHeightField(const PhBox& box, const LowHeightField& field, const PhMat34& fieldPose,
                              LowContactCallback& callback) {
    const PhMat34 pose = fieldPose.inverseTimes(box.pose());
    const PhBox local{pose.t, box.extents, pose.M};
    const std::array<PhVec3, 8> corners = cornersWithZFastest(local);
    const auto footprint = HeightFieldFootprint::under(corners, field);
    if (!footprint) return false;

    PolyhedronContacts contacts(*footprint, field, fieldPose, callback);
    contacts.addCorners(corners);
    for (const auto& [from, to] : kEdgesByBits) contacts.addEdge({corners[from], corners[to]});
    contacts.addVerticesInside(local);
    return contacts.wroteAny();
}

bool LowContactConvexHeightField(const Polyhedron& hull, const PhMat34& hullPose, const LowHeightField& field,
                                 const PhMat34& fieldPose, LowContactCallback& callback) {
    const PlacedVertices corners(hull, fieldPose.inverseTimes(hullPose));
    const auto footprint = HeightFieldFootprint::under(corners, field);
    if (!footprint) return false;

    PolyhedronContacts contacts(*footprint, field, fieldPose, callback);
    contacts.addCorners(corners);
    for (const HullEdge& edge : hull.edges) contacts.addEdge(corners.segmentOf(edge));
    return contacts.wroteAny();
}

}  // namespace ph
