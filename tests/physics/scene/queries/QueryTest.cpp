/*
 * Compares rays, overlaps and culling with known geometry and with a plain loop over the shapes.
 * Small scenes check exact distances, refused input and changes that queries must see without a
 * step. A crowded random scene, with a fixed seed so that a failure repeats, then puts the same
 * filter and volume to the queries and to the loop and expects the same shapes in any order.
 */
#include <random>

#include "physics/scene/shapes/BoxShape.h"
#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/ReportLog.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph {
namespace {

// Gathers what queries report. A single hit is passed on as a batch of one, so both kinds of
// report end in the same list and give the same answer, goOn, which is false to end the query.
struct Collector : PhUserRaycastReport, PhUserEntityReport<PhShape*> {
    std::vector<PhShape*> shapes;
    bool goOn = true;

    bool reportHit(const PhRaycastHit& hit) override { return reportBatch({&hit.shape, 1}); }
    bool reportBatch(std::span<PhShape* const> batch) override {
        shapes.insert(shapes.end(), batch.begin(), batch.end());
        return goOn;
    }
};

TEST(Raycast, HitsEachShapeWhereGeometrySaysAndMissesFromInside) {
    // A quarter turn about z lays the local y axis along x: the box of half sizes (1, 2, 3) then
    // reaches 2 along x.
    const PhPose lyingAlongX{.q = PhQuat::fromAxisAngle(kAxisZ, kPi / 2)};
    const PhRay ray{{5, 0.3f, 0}, -kAxisX};
    struct Case {
        CoreShapeDesc shape;
        float x;
        PhVec3 normal;
    };
    // The ray runs at y = 0.3, so a radius of 0.5 is met sqrt(0.25 - 0.09) = 0.4 from its centre,
    // with the normal (0.4, 0.3) / 0.5. The lying capsule adds half its height: 1 + 0.4.
    for (const Case& row : {Case{{kUnitBall}, 0.4f, {0.8f, 0.6f, 0}},
                            {{.geometry = BoxGeometry{{1, 2, 3}}, .localPose = lyingAlongX}, 2, kAxisX},
                            {{CapsuleGeometry{0.5f, 2}}, 0.5f, kAxisX},
                            {{.geometry = CapsuleGeometry{0.5f, 2}, .localPose = lyingAlongX}, 1.4f, {0.8f, 0.6f, 0}},
                            {{PhPlane{kAxisX, -1}}, 1, kAxisX}}) {
        CoreWorld world;
        PhActor& actor = world.addStatic(row.shape);
        SceneQueries& queries = world.scene->getQueries();
        PhRaycastHit hit;
        ASSERT_EQ(queries.raycastClosestShape(ray, kMaxFloat, {}, PhRaycastBit::kAll, hit), &actor.shape());
        EXPECT_NEAR(hit.distance, 5 - row.x, 1e-4f);
        EXPECT_THAT(hit.point, test::IsNear(PhVec3(row.x, 0.3f, 0), 1e-4f));
        EXPECT_THAT(hit.normal, test::IsNear(row.normal, 1e-4f));

        EXPECT_FALSE(queries.raycastAnyShape(ray, 4.99f - row.x, {}));
        // From the origin, inside each of these shapes, a ray hits no surface, but it does hit the
        // bounds.
        EXPECT_FALSE(queries.raycastAnyShape({{}, kAxisX}, kMaxFloat, {}));
        EXPECT_TRUE(queries.raycastAnyBounds({{}, kAxisX}, kMaxFloat, {}));
    }
}

TEST(Raycast, RefusesADirectionThatIsNotOfUnitLengthAndAnOriginThatIsNoPlace) {
    test::LoggingFoundation log;
    CoreWorld world;
    world.addGround();
    // A length off by 0.00004 is accepted and one off by 0.0001 refused.
    EXPECT_TRUE(world.scene->getQueries().raycastAnyShape({kAxisY, {0, -1.00004f, 0}}, 10, {}));
    EXPECT_FALSE(world.scene->getQueries().raycastAnyShape({kAxisY, {0, -1.0001f, 0}}, 10, {}));
    EXPECT_FALSE(world.scene->getQueries().raycastAnyShape({{NAN, 1, 0}, -kAxisY}, 10, {}));
    EXPECT_THAT(log.take(),
                testing::ElementsAre(
                    test::Report{PhErrorCode::kInvalidParameter, "PhRay direction not valid: must be unit vector."},
                    test::Report{PhErrorCode::kInvalidParameter, "PhRay origin not valid: must be finite."}));
}

TEST(Queries, SeeChangesAtOnce) {
    CoreWorld world;
    SceneQueries& queries = world.scene->getQueries();
    PhActor& box = world.addBody({10, 0, 0}, {kUnitBox});
    const auto rayHits = [&] { return queries.raycastAnyShape({{0, 5, 0}, -kAxisY}, 10, {}); };
    EXPECT_FALSE(rayHits());
    // Both changes are needed for a hit: at x = 1 the box would begin at 0.5 with its old half
    // size, but begins at -1 with the new one.
    box.body().setGlobalPosition({1, 0, 0});
    static_cast<BoxShape&>(box.shape()).setDimensions(PhVec3(2));
    EXPECT_TRUE(rayHits());

    box.shape().setSceneQueryFlags(PhShapeFlag::kDisableSceneQueries);
    EXPECT_FALSE(rayHits() || queries.checkOverlap(PhSphere{{}, 1}, {}));
    box.shape().setSceneQueryFlags({});
    box.shape().setFlags(PhShapeFlag::kDisableRaycasting);
    EXPECT_TRUE(!rayHits() && queries.checkOverlap(PhSphere{{}, 1}, {}));
}

/// Static and falling shapes of all kinds in two groups, and a loop over all of them as the reference.
class CrowdedScene : public testing::Test {
protected:
    CrowdedScene() {
        for (uint16_t i = 0; i < 300; ++i) {
            // Kind, group and mobility repeat at different rates, so each kind comes in both
            // groups, both static and falling.
            const CoreShapeDesc kinds[] = {{kUnitBall}, {BoxGeometry{{1, 0.3f, 0.5f}}}, {CapsuleGeometry{0.3f, 2}}};
            CoreShapeDesc shape = kinds[i % 3];
            shape.group = i / 7 % 2;
            shape.localPose.q = PhQuat::fromAxisAngle(point().unit(), i);
            if (i % 2 == 0) {
                world.addBody(point(), shape);
            } else {
                shape.localPose.p = point();
                world.addStatic(shape);
            }
        }
        world.run(10);
    }

    PhVec3 point() {
        std::uniform_real_distribution<float> coordinate(-8, 8);
        // Braces fix the order of the three draws, which a call in parentheses would leave open.
        return {coordinate(random), coordinate(random), coordinate(random)};
    }

    PhQueryFilter someFilter() {
        // Both values run from 1 to 3. As group bits, 1 is group 0, 2 is group 1 and 3 is both.
        return {static_cast<PhShapesType>(1 + random() % 3), static_cast<uint32_t>(1 + random() % 3)};
    }

    std::vector<PhShape*> select(const PhQueryFilter& filter, const std::function<bool(const Shape&)>& test) {
        std::vector<PhShape*> found;
        for (PhShape& shape : world.shapes) {
            const PhShapesType excludedBy = shape.core->getBody() ? PhShapesType::kStatic : PhShapesType::kDynamic;
            const bool inGroups = (filter.groups >> shape.core->getGroup() & 1) != 0;
            // The test comes last, so it runs only for shapes that the filter admits; the ray test
            // relies on that for its nearest distance.
            if (filter.shapesType != excludedBy && inGroups && test(*shape.core)) found.push_back(&shape);
        }
        return found;
    }

    std::mt19937 random{2};
    CoreWorld world;
    SceneQueries& queries = world.scene->getQueries();
};

TEST_F(CrowdedScene, RaysFindWhatALoopFinds) {
    for (int trial = 0; trial < 300; ++trial) {
        const PhRay ray{point(), point().unit()};
        const PhQueryFilter filter = someFilter();
        float nearest = 12;
        PhRaycastHit hit;
        // Serves as the first guess in the filtered queries below, and must not change their
        // result.
        Shape* cache = queries.raycastClosestShape(ray, 12, {}, {}, hit);  // The filter may leave it out.
        const std::vector<PhShape*> expected = select(filter, [&](const Shape& shape) {
            const bool found = shape.raycast(ray, 12, {}, hit);
            if (found) nearest = std::min(nearest, hit.distance);
            return found;
        });

        Collector all;
        EXPECT_EQ(queries.raycastAllShapes(ray, 12, filter, {}, all), expected.size());
        EXPECT_THAT(all.shapes, testing::UnorderedElementsAreArray(expected));
        EXPECT_EQ(queries.raycastAnyShape(ray, 12, filter, cache), !expected.empty());
        queries.raycastClosestShape(ray, 12, filter, {}, hit, cache);
        // If the loop found nothing, nearest is still 12, and the query is expected to leave that
        // distance too.
        EXPECT_EQ(hit.distance, nearest);
    }
}

TEST_F(CrowdedScene, OverlapsFindWhatALoopFinds) {
    for (int trial = 0; trial < 100; ++trial) {
        const PhSphere sphere{point(), 3};
        const PhBox box{point(), {1, 2, 4}, PhMat33(PhQuat::fromAxisAngle(point().unit(), 1))};
        const PhCapsule capsule{{point(), point()}, 1};
        const std::pair<SceneQueries::Volume, std::function<bool(const Shape&)>> cases[] = {
            {sphere, [&](const Shape& shape) { return shape.checkOverlapSphere(sphere); }},
            {box, [&](const Shape& shape) { return shape.checkOverlapOBB(box); }},
            {box.bounds(), [&](const Shape& shape) { return shape.checkOverlapAABB(box.bounds()); }},
            {capsule, [&](const Shape& shape) { return shape.checkOverlapCapsule(capsule); }},
        };
        for (const auto& [volume, test] : cases) {
            const PhQueryFilter filter = someFilter();
            const std::vector<PhShape*> expected = select(filter, test);
            Collector all;
            // With room for only three, a longer result has to reach the collector in several
            // batches, while the return value is the total.
            std::array<PhShape*, 3> buffer;
            EXPECT_EQ(queries.overlapShapes(volume, filter, {buffer, &all}, true), expected.size());
            EXPECT_THAT(all.shapes, testing::UnorderedElementsAreArray(expected));
            EXPECT_EQ(queries.checkOverlap(volume, filter), !expected.empty());
        }
    }
}

TEST_F(CrowdedScene, CullingKeepsTheShapesBehindThePlaneAndStopsWhenTold) {
    const PhPlane plane{kAxisX, 0};
    Collector report;
    queries.cullShapes({&plane, 1}, {}, {.report = &report});
    // A shape is kept as soon as its bounds reach behind the plane, even if most of it lies in
    // front.
    EXPECT_THAT(report.shapes, testing::UnorderedElementsAreArray(
                                   select({}, [](const Shape& shape) { return shape.getWorldBounds().min.x <= 0; })));

    report.goOn = false;
    // With no buffer given a batch holds 64 shapes, and the refusal after the first ends the
    // search.
    EXPECT_EQ(queries.cullShapes({&plane, 1}, {}, {.report = &report}), 64u);
}

}  // namespace
}  // namespace ph
