// Boxes and hulls on a height field.

#include "physics/collision/ContactWriter.h"
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/collision/convex/PlacedVertices.h"
#include "physics/collision/heightfield/HeightFieldContacts.h"
#include "physics/collision/heightfield/HeightFieldFootprint.h"
#include "physics/collision/heightfield/HeightFieldWalls.h"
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
    // A unit `retreat` has at least one component other than 0, so at least one face takes the
    // place of these starting values.
    WayOut nearest{{}, kMaxFloat};
    WayOut firstMet{{}, kMaxFloat};
    for (const float side : {1.0f, -1.0f}) {
        for (int axis = 0; axis < 3; ++axis) {
            const float speed = side * retreat[axis];
            // Faces that `retreat` runs along or away from are no way out, and skipping a speed of
            // 0 keeps the division below defined.
            if (!(speed > 0)) continue;
            const PhVec3 outward = PhVec3::unitAxis(axis) * side;
            const float depth = extents[axis] - side * point[axis];
            if (depth < nearest.length) nearest = {outward, depth};
            // `depth` is measured straight to the face, depth / speed along `retreat`: a face 0.6
            // away that is approached at a speed of 0.8 is met after 0.75.
            if (depth / speed < firstMet.length) firstMet = {outward, depth / speed};
        }
    }
    // With extents of 1, a point (0.5, 0.4, 0) and a retreat (0.6, 0.8, 0), the x face is nearest
    // at 0.5, but the y face is met first, after 0.75 against 0.83, so the way is `retreat` for
    // 0.75. From (0.9, 0, 0) the x face is both, and the way is straight out by 0.1.
    return nearest.direction == firstMet.direction ? nearest : WayOut{retreat, firstMet.length};
}

/// The contacts of a solid that is given in the field's frame.
class PolyhedronContacts : public ContactWriter {
public:
    // Keeps references to the solid, the pose, the footprint and the field, so the caller's
    // objects have to outlive this one. `size` has to stay declared before `sinkDepth`, which is
    // computed from it.
    PolyhedronContacts(const LowConvexInterface& convex, const PhMat34& solidToField,
                       const HeightFieldFootprint& ground, const LowHeightField& surface, const PhMat34& fieldPose,
                       LowContactCallback& receiver, const LowContactMethodContext& context)
        : ContactWriter(receiver, fieldPose),
          solid(convex),
          pose(solidToField),
          footprint(ground),
          field(surface),
          size(convex.getSize()),
          sinkDepth(kSinkDepth * context.closeness(size)) {}

    void addCorners(std::span<const PhVec3> corners) {
        for (const PhVec3& corner : corners) {
            const std::optional<SunkenCorner> sunken = footprint.findSunkenCorner(corner);
            if (!sunken) continue;
            const PhVec3 normal = field.getSurfaceNormal(corner).unit();
            // The share of the vertical offset along the normal is the distance to the surface's
            // plane: an offset of -0.2 under a normal with y = 0.8 gives a lift of 0.16.
            const float lift = -normal.y * sunken->offset;
            // Only a corner deeper than sinkDepth looks for another exit. A shallower one is
            // lifted along the surface normal, so a resting solid is not pushed sideways.
            const auto exit = lift > sinkDepth ? findShorterExit(field, corner, lift, size) : std::nullopt;
            if (exit) {
                add(corner, exit->direction, -exit->length, exit->triangle);
                isBesideCliff |= exit->leadsSideways(kAxisY);
            } else {
                add(corner, normal, -lift, sunken->triangle);
            }
        }
    }

    /// The corners of the walls that the solid has run into, which need not hold any of its own.
    void addWallCorners() {
        const PhVec3 down = pose.inverseRotate(field.toFreeSide(-kAxisY));
        const float thickness = std::fabs(field.getLayout().thickness);
        footprint.forEachVertexInPlan([&](uint32_t vertex, const PhVec3& top) {
            const PhRay corner{pose.inverseTransform(top), down};
            // A thickness of 0 sets no lower limit to the ground. The bounds are distances below
            // the vertex, so inside.max is how far the solid reaches down past it.
            const Projection inside = solid.clipLine(corner, {0, thickness > 0 ? thickness : kMaxFloat});
            if (inside.isEmpty() || inside.max <= sinkDepth) return;
            const std::optional<PhVec3> outward = findWayOffWall(field, vertex);
            if (!outward) return;
            const PhVec3 middle = corner.pointAt((inside.min + inside.max) / 2);
            const LevelWay way = findLevelWayOut(solid, middle, down, pose.inverseRotate(*outward));
            // Lifting the solid by inside.max would clear the vertex too, so a level way counts
            // only when it is shorter. With the solid from 0 to 0.6 below the vertex, the contact
            // sits at 0.3; a level way of 0.2 is taken, one of 0.7 is not.
            if (way.length >= inside.max) return;
            add(pose.transform(middle), pose.rotate(way.direction), -way.length, *field.getSolidVertexTriangle(vertex));
            isBesideCliff = true;
        });
    }

    // The 0 is the radius around the segment: an edge of the solid is sharp, unlike the axis of a
    // capsule.
    void addEdge(const PhSegment& edge) {
        footprint.addSunkenCrossings(
            edge, 0, [&](uint32_t ridge, float depth) { return isTooDeep(ridge, depth, edge); }, *this);
    }

    void addVerticesInside(const PhBox& box) {
        footprint.anyVertex([&](uint32_t vertex, const PhVec3& position) {
            if (box.contains(position) && field.isVertexActive(vertex)) addVertexInside(box, vertex, position);
            return false;
        });
    }

private:
    /// A solid that has come from above lies about this deep, as a share of the closeness.
    static constexpr float kSinkDepth = 1.5f;

    /// Beside a cliff or a wall the edges on top of it are no measure of how deep the solid lies. An edge of the solid
    /// tells that it stands there by an end that is just behind the cliff.
    bool isTooDeep(uint32_t ridge, float depth, const PhSegment& edge) const {
        const auto isBehindCliff = [&](const PhVec3& end) {
            const auto exit = footprint.findSunkenCorner(end) ? findShorterExit(field, end, depth, size) : std::nullopt;
            return exit && exit->leadsSideways(kAxisY);
        };
        // Up to sinkDepth an edge is kept whatever stands beside it. The searches at the two ends
        // come last and run only if the flag and the wall test have not settled the matter.
        return depth > sinkDepth &&
               (isBesideCliff || isWallEdge(field, ridge) || isBehindCliff(edge.p0) || isBehindCliff(edge.p1));
    }

    void addVertexInside(const PhBox& box, uint32_t vertex, const PhVec3& position) {
        const PhVec3 vertexNormal = field.toFreeSide(field.getVertexNormal(vertex)).unit();
        // The box leaves the ground along the vertex normal, so seen from the box the vertex
        // retreats the opposite way. The result is turned back and negated below to give the
        // direction in which the box is pushed.
        const WayOut way = findWayOut(box.toLocal(position), -box.rot.transposeMultiply(vertexNormal), box.extents);
        if (isBesideCliff && way.length > sinkDepth) return;
        const PhVec3 normal = -(box.rot * way.direction);
        // Keeps the push on the free side of the ground. A zero direction gives a dot product of 0
        // and adds nothing.
        if (dot(normal, vertexNormal) > 0) add(position, normal, -way.length, *field.getSolidVertexTriangle(vertex));
    }

    const LowConvexInterface& solid;
    const PhMat34& pose;
    const HeightFieldFootprint& footprint;
    const LowHeightField& field;
    const float size;
    const float sinkDepth;
    // Set by the first sideways exit and never cleared, so an object serves one solid and one
    // pass.
    bool isBesideCliff = false;
};

}  // namespace

bool LowContactBoxHeightField(const PhBox& box, const LowHeightField& field, const PhMat34& fieldPose,
                              LowContactCallback& callback, const LowContactMethodContext& context) {
    const PhMat34 pose = fieldPose.inverseTimes(box.pose());
    const PhBox local{pose.t, box.extents, pose.M};
    // kEdgesByBits refers to the corners by their place in this order. Another order would join
    // corners that share no edge.
    const std::array<PhVec3, 8> corners = cornersWithZFastest(local);
    const auto footprint = HeightFieldFootprint::under(corners, field);
    if (!footprint) return false;

    const LowConvexBox solid(box.extents);
    PolyhedronContacts contacts(solid, pose, *footprint, field, fieldPose, callback, context);
    // Corners and wall corners go first, since both can set isBesideCliff, which decides what the
    // edges and the vertices inside may add.
    contacts.addCorners(corners);
    contacts.addWallCorners();
    for (const auto& [from, to] : kEdgesByBits) contacts.addEdge({corners[from], corners[to]});
    contacts.addVerticesInside(local);
    return contacts.wroteAny();
}

// Hulls go without addVerticesInside, because findWayOut works on the three extents of a box.
bool LowContactConvexHeightField(const LowConvexInterface& hull, const PhMat34& hullPose, const LowHeightField& field,
                                 const PhMat34& fieldPose, LowContactCallback& callback,
                                 const LowContactMethodContext& context) {
    const PhMat34 pose = fieldPose.inverseTimes(hullPose);
    const PlacedVertices corners(hull, pose);
    const auto footprint = HeightFieldFootprint::under(corners, field);
    if (!footprint) return false;

    PolyhedronContacts contacts(hull, pose, *footprint, field, fieldPose, callback, context);
    contacts.addCorners(corners);
    contacts.addWallCorners();
    for (const HullEdge& edge : hull.edges) contacts.addEdge(corners.segmentOf(edge));
    return contacts.wroteAny();
}

}  // namespace ph
