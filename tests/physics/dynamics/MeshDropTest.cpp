/*
 * Drops solids of many shapes on grounds of many kinds and checks energy, height, sideways speed
 * and contact counts. The solids and grounds come from one shared table, and the first two tests
 * go through its combinations. A body meets only what it is paired with by hand, so bodies left
 * over from earlier drops do not disturb later ones. The last two tests build their own meshes,
 * for a falling mesh and for a shape that grows in place.
 */
#include "physics/geo/Solids.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/VectorMatchers.h"

namespace ph::test {
namespace {

/// A shape of mass 1 that turns like the box around it.
struct Solid {
    const char* name;
    LowGeometry geometry;
    // Half the size of that box. It is doubled for the inertia, and its length serves as the reach
    // from the centre when a solid is placed.
    PhVec3 extents;
};

/// Static ground that covers at least 0 to 16 along x and z.
struct Ground {
    const char* name;
    LowGeometry geometry;
    PhPose pose;
    // Gives the height that a body's centre must stay above. The seam test also picks its grounds
    // by comparing this pointer with level, so a smooth level ground must use that very function.
    float (*heightAt)(float x, float z);
};

float level(float, float) {
    return 0;
}

/// Steps that are 0.6 deep and 0.3 high, rising along x.
MeshData stairs() {
    MeshData mesh = gridMesh(48);
    for (PhVec3& vertex : mesh.vertices) {
        // Two columns of vertices make a step. Column 1 goes to x = 0.6 at height 0, column 2 to x
        // = 0.6 at height 0.3, and column 3 to x = 1.2 at height 0.3: a riser, then a tread.
        vertex = {0.6f * std::ceil(vertex.x / 2), 0.3f * std::floor(vertex.x / 2), vertex.z / 3};
    }
    return mesh;
}

/// A level floor with low blocks and thin fins on it.
MeshData obstacles() {
    MeshData mesh = gridMesh(4, 4);
    for (float x = 5; x < 12; ++x) {
        // Half sizes: even x gets blocks 0.6 wide along z, odd x fins of 0.06. Centred at y = 0.1,
        // both reach from -0.1, below the floor, up to 0.3.
        const MeshData obstacle = boxMesh({0.3f, 0.2f, std::fmod(x, 2) == 0 ? 0.3f : 0.03f});
        for (float z = 5; z < 12; ++z) mesh.append(obstacle.transformed({.t = {x, 0.1f, z}}));
    }
    return mesh;
}

MeshData stretched(MeshData mesh, const PhVec3& factors) {
    for (PhVec3& vertex : mesh.vertices) vertex = multiply(vertex, factors);
    return mesh;
}

struct Shapes {
    Solid hull(const char* name, const MeshData& data) {
        // The vector holds pointers, so this reference stays good when later hulls make it grow.
        const ConvexMesh& mesh = *hulls.emplace_back(makeConvexMesh(data.vertices));
        return {name, LowGeometry::convex(mesh), mesh.getBounds().extents()};
    }

    LowGeometry mesh(const MeshData& data) {
        return LowGeometry::triangles(*meshes.emplace_back(makeTriangleMesh(data)));
    }

    // Both stores must be declared before the solids and grounds, whose initializers fill them
    // through hull() and mesh().
    std::vector<std::unique_ptr<ConvexMesh>> hulls;
    std::vector<std::unique_ptr<TriangleMesh>> meshes;

    const std::vector<Solid> solids{
        {"sphere", LowGeometry::sphere(0.3f), PhVec3(0.25f)},
        {"capsule", LowGeometry::capsule(0.3f, 0.4f), {0.6f, 0.25f, 0.25f}},
        {"thin capsule", LowGeometry::capsule(0.1f, 0.7f), {0.8f, 0.1f, 0.1f}},
        {"cube", kUnitBox, PhVec3(0.5f)},
        {"plate", LowGeometry::box({0.8f, 0.06f, 0.6f}), {0.8f, 0.06f, 0.6f}},
        {"rod", LowGeometry::box({0.9f, 0.07f, 0.07f}), {0.9f, 0.07f, 0.07f}},
        hull("icosahedron", icosahedron(0.5f)),
        hull("lens", stretched(sphereMesh(1, 4, 12), {0.8f, 0.1f, 0.8f})),
        hull("needle", stretched(icosahedron(1), {1, 0.12f, 0.12f})),
        hull("tetrahedron", stretched({{{1, 1, 1}, {1, -1, -1}, {-1, 1, -1}, {-1, -1, 1}}}, {0.6f, 0.2f, 0.4f})),
    };

    // A slab of half height 1 centred here has its top at y = 0 and reaches from -1 to 17 along x
    // and z.
    const PhPose underSlab{.p = {8, -1, 8}};
    // The obstacles report the floor's height, not their own tops, as a lower bound. Having a
    // function of their own also keeps them out of the seam test.
    const std::vector<Ground> grounds{
        {"plane", LowGeometry::plane(), {.q = PhQuat::fromAxisAngle(kAxisZ, kPi / 2)}, level},
        {"box", LowGeometry::box({9, 1, 9}), underSlab, level},
        {"hull", hull("", boxMesh({9, 1, 9})).geometry, underSlab, level},
        {"closed mesh", mesh(boxMesh({9, 1, 9})), underSlab, level},
        {"level mesh", mesh(gridMesh(32, 0.5f)), {}, level},
        {"hills", mesh(gridMesh(24, 1, terrainHeight)), {}, terrainHeight},
        {"furrows", mesh(gridMesh(16, 1, furrowHeight)), {}, furrowHeight},
        {"stairs", mesh(stairs()), {}, [](float x, float) { return 0.3f * std::floor(x / 0.6f); }},
        {"obstacles", mesh(obstacles()), {}, [](float, float) { return 0.0f; }},
    };
};

const Shapes& shapes() {
    static const Shapes all;
    return all;
}

DynAtomDesc fallingAs(const Solid& solid, const PhPose& pose) {
    DynAtomDesc desc = LowWorld::falling(pose.p);
    desc.pose = pose;
    // Replaces the inertia of the unit cube that falling() sets. For the cube itself the result is
    // the same: 1/6, so 6 as the inverse.
    const PhVec3 inertia = boxInertiaDiagonal(1, solid.extents * 2);
    desc.inverseMass.inertia = {1 / inertia.x, 1 / inertia.y, 1 / inertia.z};
    desc.speedLimits.angular = 7;
    return desc;
}

float energyOf(const Solid& solid, const DynAtomState& state) {
    // The inertia is diagonal only in the body's own frame, so the spin is turned into it first.
    // The mass is 1 and drops out of the other terms.
    const PhVec3 spin = state.pose.inverseRotate(state.velocity.angular);
    return kGravity * state.pose.p.y + state.velocity.linear.lengthSquared() / 2 +
           dot(spin, multiply(spin, boxInertiaDiagonal(1, solid.extents * 2))) / 2;
}

constexpr DynManagerDesc kRough{.staticFriction = 0.5f, .dynamicFriction = 0.5f};

TEST(MeshDrops, NothingFallsThroughOrGainsEnergy) {
    // Pushing a body back out after its landing lifts it by a few centimetres.
    constexpr float kLift = 0.05f * kGravity;
    RandomGeometry random;
    for (const Ground& ground : shapes().grounds) {
        const LowWorld world;
        const LowWorld::Body floor = world.place(kDynNoHandle, ground.geometry, ground.pose);
        for (const Solid& solid : shapes().solids) {
            SCOPED_TRACE(std::string(solid.name) + " on " + ground.name);
            for (int drop = 0; drop < 4; ++drop) {
                PhVec3 start = random.vector(6, 10);
                // The length of the extents is half the diagonal of the box, so the solid starts
                // about 0.5 clear of the height below its centre, however it is turned.
                start.y = ground.heightAt(start.x, start.z) + solid.extents.length() + 0.5f;
                const auto body = world.add(fallingAs(solid, {random.quaternion(), start}), solid.geometry);
                const DynHandle manager = world.pair(body, floor, kRough);
                float leastEnergy = kMaxFloat;
                for (int step = 0; step < 100; ++step) {
                    world.run(1);
                    // Measured against the lowest energy so far, not that at the start, so a gain
                    // after the landing cannot hide behind what the impact took. With a least
                    // energy of 3, 3.4 passes and 3.5 fails. A NaN state fails too, since it
                    // compares as not less.
                    leastEnergy = std::min(leastEnergy, energyOf(solid, body.state()));
                    ASSERT_LT(energyOf(solid, body.state()), leastEnergy + kLift);
                }
                ASSERT_GT(body.position().y, ground.heightAt(body.position().x, body.position().z));
                DynManagerDestroy(manager);
                // The body stays in the world without its pair, so it is put to sleep rather than
                // left to fall on.
                DynAtomSetInt(body.atom, DynAtomInt::kAwake, 0);
            }
        }
    }
}

TEST(MeshDrops, NothingCatchesOnTheSeamsOfALevelSurface) {
    RandomGeometry random;
    for (const Ground& ground : shapes().grounds) {
        if (ground.heightAt != level) continue;
        const LowWorld world;
        const LowWorld::Body floor = world.place(kDynNoHandle, ground.geometry, ground.pose);
        for (const Solid& solid : shapes().solids) {
            // The first runs along a line of the grid, square to all others.
            for (const auto& [rotation, velocity] :
                 {std::pair{PhQuat(), PhVec3(5, 0, 0)}, {random.quaternion(), {5, 0, -3}}}) {
                // In 100 steps of 0.02 a body covers 10 along x and at most 6 along z, from (2,
                // 11) to (12, 5), and so stays on the ground.
                DynAtomDesc desc = fallingAs(solid, {rotation, {2, solid.extents.length() + 0.2f, 11}});
                desc.velocity.linear = velocity;
                const auto body = world.add(desc, solid.geometry);
                // Made without kRough, since the sideways velocity is expected to outlast the
                // landing.
                const DynHandle manager = world.pair(body, floor);
                world.run(100);
                EXPECT_THAT(multiply(body.velocity(), {1, 0, 1}), IsNear(velocity, 0.1f))
                    << solid.name << " on " << ground.name;
                EXPECT_GT(body.position().y, 0);
                DynManagerDestroy(manager);
            }
        }
    }
}

TEST(MeshDrops, AMeshComesToRestOnAPlane) {
    const auto mesh = makeTriangleMesh(boxMesh(PhVec3(0.5f)));
    const Solid crate{"crate", LowGeometry::triangles(*mesh), PhVec3(0.5f)};
    RandomGeometry random;
    const LowWorld world;
    for (int drop = 0; drop < 4; ++drop) {
        const auto body = world.add(fallingAs(crate, {random.quaternion(), {0, 1.5f, 0}}), crate.geometry);
        world.pair(body, world.ground, kRough);
        world.run(200);
        // Whichever face it lands on, the crate settles with its underside one contact distance
        // below the plane, at 0.5 - 0.05 = 0.45.
        EXPECT_NEAR(body.position().y, 0.5f - kContactDistance, 0.01f);
    }
}

TEST(MeshDrops, ABoxThatGrowsWhereItStandsMeetsTheMesh) {
    const auto mesh = makeTriangleMesh(gridMesh(4));
    const LowWorld world;
    const auto box = world.add(LowWorld::weightless({2, 0.6f, 2}), kUnitBox);
    const DynHandle manager = world.pair(box, world.place(kDynNoHandle, LowGeometry::triangles(*mesh), {}));
    world.generateContacts();
    EXPECT_EQ(DynManagerGetConstraintCount(manager), 0u);
    // The underside was at 0.6 - 0.5 = 0.1, beyond the contact distance of 0.05. Now it is at -0.1
    // though the body has not moved, and the pair must notice the new size by itself.
    DynShapeSetVec(box.shape, DynShapeVec::kHalfExtents, PhVec3(0.7f));
    world.generateContacts();
    EXPECT_EQ(DynManagerGetConstraintCount(manager), 4u);
}

}  // namespace
}  // namespace ph::test
