#include "physics/api/heightfield/PhHeightFieldShape.h"
#include "tests/physics/api/meshes/MeshTest.h"
#include "tests/physics/support/HeightSamples.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

/// Worlds that differ in nothing but their size. As that is a power of two, even their rounding is the same.
class Sizes : public MeshTest {
protected:
    static constexpr float kSizes[] = {1, 1.0f / 128, 1024};

    /// Starts a scene in which every length, speed and acceleration is `value` times what it usually is.
    void startAtSize(float value) {
        size = value;
        using enum PhParameter;
        for (const auto& [parameter, usual, power] : {std::tuple{kSkinWidth, 0.025f, 1},
                                                      {kBounceThreshold, -2.0f, 1},
                                                      {kSweepCacheMargin, 5.0f, 1},
                                                      {kContinuousCollisionEpsilon, 0.01f, 1},
                                                      {kDefaultSleepLinearVelocitySquared, 0.0225f, 2},
                                                      {kDefaultSleepEnergy, 0.005f, 2}}) {
            sdk.setParameter(parameter, usual * (power == 1 ? size : size * size));
        }
        SceneDescriptor desc = describeSceneWithoutGround();
        desc.gravity = desc.gravity * size;
        scene = sdk.createScene(desc);
        scene->getMaterialFromIndex(0)->loadFromDesc({.dynamicFriction = 0.5f, .staticFriction = 0.5f});
    }

    MeshData atSize(MeshData data) const {
        for (PhVec3& vertex : data.vertices) vertex = vertex * size;
        return data;
    }

    /// One of every kind, each about 0.8 across, and small ones that lie deeper than they are high.
    std::vector<std::unique_ptr<PhShapeDesc>> describeBodies() {
        std::vector<std::unique_ptr<PhShapeDesc>> shapes;
        shapes.push_back(std::make_unique<PhSphereShapeDesc>(0.4f * size));
        shapes.push_back(std::make_unique<PhCapsuleShapeDesc>(0.3f * size, 0.4f * size));
        shapes.push_back(std::make_unique<PhBoxShapeDesc>(PhVec3(0.4f, 0.2f, 0.3f) * size));
        shapes.push_back(std::make_unique<PhConvexShapeDesc>(makeHull(atSize(icosahedron(0.4f)))));
        shapes.push_back(std::make_unique<PhSphereShapeDesc>(0.02f * size));
        shapes.push_back(std::make_unique<PhCapsuleShapeDesc>(0.02f * size, 0.1f * size));
        return shapes;
    }

    static float hillsAt(float x, float z) { return std::round(64 * std::sin(x) * std::cos(z)) / 128; }
    static float flatAt(float, float) { return 0.5f; }

    /// Each covers 0 to 16 along x and z, at heights of up to 0.5.
    std::vector<std::unique_ptr<PhShapeDesc>> describeGrounds(float (*heightAt)(float x, float z) = hillsAt) {
        const MeshData hills = atSize(gridMesh(16, 1, heightAt));
        std::vector<std::unique_ptr<PhShapeDesc>> shapes;
        shapes.push_back(std::make_unique<PhPlaneShapeDesc>());
        shapes.push_back(std::make_unique<PhBoxShapeDesc>(PhVec3(16, 0.5f, 16) * size));
        shapes.push_back(std::make_unique<PhConvexShapeDesc>(makeHull(atSize(boxMesh({16, 0.5f, 16})))));
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(hills)));
        TriangleMeshCookDesc terrain = describeGround(hills, Ground::kHeightFieldMesh);
        terrain.heightFieldVerticalExtent *= size;
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(terrain)));

        HeightSamples samples(17, 17);
        for (uint32_t i = 0; i < 17 * 17; ++i)
            samples.samples[i].height = static_cast<int16_t>(128 * heightAt(float(i / 17), float(i % 17)));
        auto field = std::make_unique<PhHeightFieldShapeDesc>(sdk.createHeightField(samples.describe()));
        field->heightScale = size / 128;
        field->rowScale = field->columnScale = size;
        shapes.push_back(std::move(field));
        return shapes;
    }

    float size = 1;
};

TEST_F(Sizes, EveryShapeFallsOnEveryGroundAlike) {
    std::vector<std::vector<PhVec3>> ends;
    for (const float value : kSizes) {
        startAtSize(value);
        std::vector<PhVec3>& places = ends.emplace_back();
        const auto bodies = describeBodies();
        for (const auto& ground : describeGrounds()) {
            RandomGeometry random;
            PhActor& floor = addStatic({}, *ground);
            std::vector<PhActor*> actors;
            for (size_t i = 0; i < 2 * bodies.size(); ++i) {
                const PhVec3 start(4.3f + 2 * float(i % 4), 1.5f, 4.2f + 3 * float(i / 4));
                actors.push_back(&addBody(start * size, *bodies[i % bodies.size()]));
                actors.back()->setGlobalOrientation(random.rotation());
            }
            run(100);
            for (PhActor* actor : actors) {
                places.push_back(actor->getGlobalPosition() / size);
                EXPECT_GT(places.back().y, -0.6f) << int(ground->getType());
                scene->releaseActor(*actor);
            }
            scene->releaseActor(floor);
        }
    }
    for (size_t i = 0; i < ends[0].size(); ++i) {
        for (const size_t other : {1, 2}) EXPECT_THAT(ends[other][i], IsNear(ends[0][i], 1e-3f)) << i;
    }
}

TEST_F(Sizes, RoundThingsOfAnySizeRollDownEveryGround) {
    constexpr float kSlope = 0.17f;
    startAtSize(1);
    scene->setGravity(PhVec3(std::sin(kSlope), -std::cos(kSlope), 0) * kGravity);
    for (const auto& ground : describeGrounds(flatAt)) {
        PhActor& floor = addStatic({}, *ground);
        const float top = ground->getType() == PhShapeType::kPlane ? 0 : 0.5f;
        for (const float radius : {0.5f, 0.1f, 0.05f, 0.03f}) {
            const PhSphereShapeDesc ball(radius);
            const PhCapsuleShapeDesc can(radius, 4 * radius);
            for (const PhShapeDesc* shape :
                 {static_cast<const PhShapeDesc*>(&ball), static_cast<const PhShapeDesc*>(&can)}) {
                PhActor& body = addBody({5, top + radius - 0.05f, 8.3f}, *shape, {.maxAngularVelocity = 1000});
                if (shape == &can) body.setGlobalOrientation(PhMat33(PhQuat::fromAxisAngle(kAxisX, kPi / 2)));
                const float inertia = body.getGlobalInertiaTensorVal()(2, 2) / square(radius);
                run(50);
                EXPECT_NEAR(body.getLinearVelocity().x, kGravity * std::sin(kSlope) / (1 + inertia), 0.02f)
                    << "ground " << static_cast<int>(ground->getType()) << ", radius " << radius << ", can "
                    << (shape == &can);
                scene->releaseActor(body);
            }
        }
        scene->releaseActor(floor);
    }
}

TEST_F(Sizes, ABulletStopsAtAThinWallAndLeavesItAlike) {
    sdk.setParameter(PhParameter::kContinuousCollision, 1);
    std::vector<std::pair<PhVec3, PhVec3>> ends;
    for (const float value : kSizes) {
        startAtSize(value);
        addStatic(kAxisX * (5 * size), PhTriangleMeshShapeDesc(makeMesh(atSize(boxMesh({0.02f, 9, 9})))));
        PhBoxShapeDesc cube(PhVec3(0.1f) * size);
        cube.ccdSkeleton = sdk.createCCDSkeleton(atSize(boxMesh(PhVec3(0.1f))).triangleDesc());
        const PhActor& bullet = addBody({}, cube, {.linearVelocity = PhVec3(500, 0, 3) * size});
        run(10);
        ends.emplace_back(bullet.getGlobalPosition() / size, bullet.getLinearVelocity() / size);
        EXPECT_THAT(ends.back().first, IsNear(ends[0].first, 1e-3f));
        EXPECT_THAT(ends.back().second, IsNear(ends[0].second, 1e-3f));
    }
    EXPECT_GT(ends[0].first.x, 4);
    EXPECT_LT(ends[0].first.x, 4.9f);
}

TEST_F(Sizes, EveryQueryFindsEveryShapeAlike) {
    std::vector<std::vector<float>> answers;
    for (const float value : kSizes) {
        startAtSize(value);
        std::vector<float>& found = answers.emplace_back();
        auto shapes = describeBodies();
        for (auto& ground : describeGrounds()) shapes.push_back(std::move(ground));
        shapes.push_back(std::make_unique<PhTriangleMeshShapeDesc>(makeMesh(atSize(sphereMesh(0.4f, 60, 120)))));
        for (const auto& shape : shapes) {
            PhActor& actor = addStatic({}, *shape);
            RandomGeometry random(0.5f);
            for (int trial = 0; trial < 60; ++trial) {
                const PhVec3 target = random.point() * size;
                const PhVec3 direction = (random.direction() - kAxisY).unit();
                const PhVec3 start = target - direction * (4 * size);
                const PhVec3 way = direction * (8 * size);

                PhRaycastHit ray;
                found.push_back(scene->raycastClosestShape({start, direction}, ray) ? ray.distance / size : -1);
                PhSweepQueryHit sweep;
                const PhBox box{start, PhVec3(0.1f, 0.2f, 0.15f) * size, random.rotation()};
                const PhCapsule capsule{{start, start + random.vector(-0.2f, 0.2f) * size}, 0.1f * size};
                found.push_back(scene->linearOBBSweep(box, way, PhSweepFlag::kAllShapes, {{&sweep, 1}}) ? sweep.fraction
                                                                                                        : -1);
                found.push_back(scene->linearCapsuleSweep(capsule, way, PhSweepFlag::kAllShapes, {{&sweep, 1}})
                                    ? sweep.fraction
                                    : -1);
                const PhMat34 toTarget{.t = target - start};
                found.push_back(scene->checkOverlapOBB(box.transformed(toTarget)));
                found.push_back(scene->checkOverlapCapsule(capsule.transformed(toTarget)));
                found.push_back(scene->checkOverlapSphere({target, 0.1f * size}));
            }
            scene->releaseActor(actor);
        }
    }
    EXPECT_GT(std::ranges::count_if(answers[0], [](float answer) { return answer > 0; }), 1000);
    for (size_t i = 0; i < answers[0].size(); ++i) {
        for (const size_t other : {1, 2}) EXPECT_NEAR(answers[other][i], answers[0][i], 1e-4f) << i;
    }
}

}  // namespace
}  // namespace ph::test
