/*
 * Checks contacts of hulls with hulls, boxes and round shapes, often against a second way to the
 * same answer: a search over every face and edge pair, a box of the same size, or corners counted
 * by hand. The shapes go through Pair, so the method table and its swapping are tested along with
 * the generators. Where one Pair serves many poses, its caches last from pose to pose, and what
 * they hold from one must not spoil the next.
 */
#include "physics/collision/convex/LowConvexInterface.h"
#include "physics/geo/Distance.h"
#include "tests/physics/collision/ContactRecorder.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using testing::Each;
using testing::Field;
using testing::FloatNear;
using testing::SizeIs;
using testing::UnorderedElementsAre;

// Scatters points on an ellipsoid and moves them by 1 along x, so the hull is not centred on its
// own origin and code that takes the one for the other shows up.
std::unique_ptr<ConvexMesh> randomHull(RandomGeometry& random, int pointCount, const PhVec3& radii) {
    MeshData cloud;
    for (int i = 0; i < pointCount; ++i) cloud.vertices.push_back(multiply(random.direction(), radii) + kAxisX);
    return makeConvexMesh(cloud.vertices);
}

struct WayOut {
    PhVec3 direction;
    float depth = kMaxFloat;
};

/// The shortest move that takes `a` clear of `b`, which stands at the origin: every face and every pair of edges tried.
WayOut shortestWayOut(const Polyhedron& a, const PhMat34& pose, const Polyhedron& b) {
    WayOut best;
    // The depth is how far `a` must go along a direction until its lowest point passes the highest
    // of `b`: with `b` up to 1 and `a` down to 0.9 it is 0.1. Both signs of an axis are tried
    // because a hull need not be symmetric.
    const auto consider = [&](const PhVec3& axis) {
        // Parallel edges have a cross product near zero, which gives no direction.
        if (axis.length() < 1e-4f) return;
        for (const PhVec3& direction : {axis.unit(), -axis.unit()}) {
            // The direction is turned into the space of `a`, where its vertices are, and the
            // position is added afterwards.
            const float bottom = a.projectVertices(pose.inverseRotate(direction)).min + dot(direction, pose.t);
            const float depth = b.projectVertices(direction).max - bottom;
            if (depth < best.depth) best = {direction, depth};
        }
    };
    for (const HullPolygon& polygon : a.polygons) consider(pose.rotate(polygon.plane.normal));
    for (const HullPolygon& polygon : b.polygons) consider(polygon.plane.normal);
    for (const HullEdge& ofA : a.edges) {
        const PhVec3 along = pose.rotate(a.vertices[ofA.vertices[1]] - a.vertices[ofA.vertices[0]]);
        for (const HullEdge& ofB : b.edges)
            consider(cross(along, b.vertices[ofB.vertices[1]] - b.vertices[ofB.vertices[0]]));
    }
    return best;
}

TEST(ConvexBox, IsAConsistentPolyhedron) {
    const LowConvexBox box({1, 2, 3});
    ASSERT_THAT(box.polygons, SizeIs(6));
    for (uint8_t index = 0; index < 6; ++index) {
        const HullPolygon& polygon = box.polygons[index];
        // The first three corners must be wound so that their triangle faces the same way as the
        // plane.
        const TriangleIndices firstCorners{polygon.vertexRefs[0], polygon.vertexRefs[1], polygon.vertexRefs[2]};
        EXPECT_THAT(triangleAt(firstCorners, box.vertices).unitNormal(), IsNear(polygon.plane.normal));
        // Edge k joins corner k to the next, and edge 3 closes the ring from corner 3 to corner 0.
        // Each edge must also name this polygon among its own.
        for (size_t k = 0; k < 4; ++k) {
            const HullEdge& edge = box.edges[polygon.edgeRefs[k]];
            EXPECT_EQ(polygon.plane.distance(box.vertices[polygon.vertexRefs[k]]), 0);
            EXPECT_THAT(edge.vertices, UnorderedElementsAre(polygon.vertexRefs[k], polygon.vertexRefs[(k + 1) % 4]));
            EXPECT_THAT(edge.polygons, testing::Contains(index));
        }
    }
    EXPECT_EQ(box.findClosestEdgeOrFace({1, 0, -1}).polygon, 1u);
}

TEST(ConvexConvex, FindsTheDepthThatTryingEveryAxisFinds) {
    constexpr float kDepth = 0.02f;
    RandomGeometry random(0.2f);
    const std::array hulls{randomHull(random, 5, PhVec3(1)), randomHull(random, 12, {1.5f, 0.15f, 1}),
                           randomHull(random, 40, {1, 0.7f, 0.5f})};
    const LowConvexBox plank({1.5f, 0.1f, 0.4f});
    // Holds each solid in two forms: the geometry that the table takes and the polyhedron that the
    // search reads.
    const std::pair<LowGeometry, const Polyhedron&> solids[] = {{LowGeometry::box(plank.getLocalBounds().max), plank},
                                                                {LowGeometry::convex(*hulls[0]), hulls[0]->getHull()},
                                                                {LowGeometry::convex(*hulls[1]), hulls[1]->getHull()},
                                                                {LowGeometry::convex(*hulls[2]), hulls[2]->getHull()}};
    for (const auto& [geometry, solid] : solids) {
        // Leaves out the plank as the second solid, so a box never meets a box here.
        for (const auto& [otherGeometry, other] : std::span(solids).subspan(1)) {
            Pair pair{geometry, otherGeometry};
            for (int trial = 0; trial < 25; ++trial) {
                SCOPED_TRACE(testing::Message() << solid.vertices.size() << " on " << other.vertices.size());
                PhMat34 pose = random.pose();
                // Brings the two centres together but for the random offset that the pose already
                // had.
                pose.t += other.center - pose.rotate(solid.center);
                const WayOut way = shortestWayOut(solid, pose, other);
                if (way.depth < kDepth) continue;
                const PhMat34 world = random.pose();
                // Moving by the whole way just clears the shapes, so a shorter move leaves an
                // overlap: with a way of 0.3, a depth of 0.02 moves by 0.28, and -0.02 moves by
                // 0.32 and leaves a gap. The direction remains the shortest way out, since the
                // move takes no more off the overlap along any other.
                const auto sunkBy = [&](float depth) {
                    return world * PhMat34{pose.M, pose.t + way.direction * (way.depth - depth)};
                };

                ASSERT_THAT(pair.collide(sunkBy(-kDepth), world).contacts, SizeIs(0));
                const Recorder found = pair.collide(sunkBy(kDepth), world);
                ASSERT_FALSE(found.contacts.empty());
                ASSERT_NEAR(found.deepest(), -kDepth, kDepth / 4);
                // A product above 0.9 allows about 26 degrees between the directions.
                ASSERT_GT(dot(found.contacts[0].normal, world.rotate(way.direction)), 0.9f);
            }
        }
    }
}

TEST(ConvexConvex, AFaceOnAFaceGivesTheCornersOfTheirCommonArea) {
    const auto cube = makeConvexMesh(boxMesh(PhVec3(1)).vertices);
    Pair pair{LowGeometry::convex(*cube), LowGeometry::convex(*cube)};
    const PhVec3 above(0, 1.9f, 0);
    // Equal squares share four corners, but turned by 45 degrees they have an octagon in common.
    // The depth is the same at each angle, 2 - 1.9 = 0.1.
    for (const auto& [degrees, count] : {std::pair{0.0f, 4}, {45, 8}, {90, 4}}) {
        const Recorder found = pair.collide({turn(kAxisY, degrees), above});
        EXPECT_THAT(found.contacts, SizeIs(count)) << degrees;
        EXPECT_THAT(found.contacts, Each(Field(&LowContact::separation, FloatNear(-0.1f, 1e-5f))));
        EXPECT_THAT(found.contacts, Each(Field(&LowContact::normal, IsNear(kAxisY))));
    }
}

TEST(ConvexConvex, ARoundedSolidLiesOnAllCornersThatAreInTheOther) {
    MeshData dish = boxMesh({0.5f, 0.08f, 0.5f});
    dish.append(boxMesh({0.3f, 0.1f, 0.3f}));
    const auto solid = makeConvexMesh(dish.vertices);
    const auto ground = makeConvexMesh(boxMesh(PhVec3(1)).vertices);
    // The underside of the dish has four corners 0.1 below its centre and four further out at
    // 0.08. With the centre at 1.05 they come to about 0.95 and 0.97, and the tilt moves them by
    // less than 0.01, so all eight are under the ground's top at 1.
    const PhMat34 above(turn(kAxisZ, 1), {0, 1.05f, 0});
    const Recorder onGround = Pair{LowGeometry::convex(*solid), LowGeometry::convex(*ground)}.collide(above);
    const Recorder underSolid = Pair{LowGeometry::convex(*ground), LowGeometry::convex(*solid)}.collide({}, above);
    for (const auto& [found, normal] : {std::pair(onGround, kAxisY), {underSolid, -kAxisY}}) {
        EXPECT_THAT(found.contacts, SizeIs(8));
        EXPECT_THAT(found.contacts, Each(Field(&LowContact::normal, IsNear(normal))));
        // In either order the point is on the dish and its depth is measured straight up to the
        // ground's top, not along the tilted faces of the dish.
        for (const LowContact& contact : found.contacts) EXPECT_NEAR(contact.separation, contact.point.y - 1, 1e-5f);
    }
}

TEST(RoundShapes, SinkIntoAHullAsIntoTheBoxOfItsSize) {
    const PhVec3 extents(1, 0.4f, 0.7f);
    const auto hull = makeConvexMesh(boxMesh(extents).vertices);
    RandomGeometry random(1.2f);
    for (const LowGeometry& round : {LowGeometry::sphere(0.5f), LowGeometry::capsule(0.3f, 0.6f)}) {
        Pair onHull{round, LowGeometry::convex(*hull)};
        Pair onBox{round, LowGeometry::box(extents)};
        // Counts the poses that touch, as agreement on poses that are all apart would prove
        // little.
        int touching = 0;
        for (int trial = 0; trial < 1000; ++trial) {
            const PhMat34 world = random.pose();
            const PhMat34 pose = world * random.pose();
            const Recorder expected = onBox.collide(pose, world);
            const Recorder found = onHull.collide(pose, world);
            ASSERT_EQ(found.contacts.empty(), expected.contacts.empty());
            if (found.contacts.empty()) continue;
            ++touching;
            ASSERT_THAT(found.contacts[0].normal, IsNear(expected.contacts[0].normal, 0.02f));
            ASSERT_NEAR(found.deepest(), expected.deepest(), 0.02f);
        }
        EXPECT_GT(touching, 300);
    }
}

TEST(RoundShapes, GetTheFaceNormalWithTheirCentreOnTheFaceAndACapsuleLiesOnBothEnds) {
    const auto hull = makeConvexMesh(boxMesh({4, 1, 4}).vertices);
    for (const auto& [round, count] : {std::pair{LowGeometry::sphere(0.5f), 1}, {LowGeometry::capsule(0.5f, 1), 2}}) {
        // At 1 the centre is right on the face, so the line from the nearest point to the centre
        // has no length and the normal has to come from the face. At 1.4 the centre is 0.4 above
        // it. The separations are 1 - 1.5 = -0.5 and 1.4 - 1.5 = -0.1.
        for (const float height : {1.0f, 1.4f}) {
            const Recorder found = Pair{round, LowGeometry::convex(*hull)}.collide({.t = {2, height, 0}});
            EXPECT_THAT(found.contacts, SizeIs(count));
            EXPECT_THAT(found.contacts, Each(Field(&LowContact::normal, IsNear(kAxisY))));
            EXPECT_THAT(found.contacts, Each(Field(&LowContact::separation, FloatNear(height - 1.5f, 1e-5f))));
        }
    }
}

TEST(ConvexConvex, HullsWithOneCentreStillGetAUnitNormal) {
    RandomGeometry random;
    const auto hull = randomHull(random, 60, PhVec3(1));
    // Makes sure that the hull is one with a support map, so this case is known to cover such
    // hulls.
    ASSERT_NE(hull->getSupportMap(), nullptr);
    const Recorder found = Pair{LowGeometry::convex(*hull), LowGeometry::convex(*hull)}.collide({});
    for (const LowContact& contact : found.contacts) EXPECT_NEAR(contact.normal.length(), 1, 1e-4f);
    // The loop passes on an empty list, so that a contact exists has to be checked as well.
    EXPECT_FALSE(found.contacts.empty());
}

}  // namespace
}  // namespace ph::test
