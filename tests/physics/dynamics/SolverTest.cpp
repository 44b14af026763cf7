/*
 * Compares the solver with a plain scalar loop that treats one row after another. Each web records
 * its masses and motors while it creates them in the shared context, so both sides start from the
 * same numbers. All webs are solved together in a single update, and then each one is replayed
 * alone and its speeds are compared. The random draws leave immovable masses and motors tied to
 * the world among the rows.
 */
#include <algorithm>
#include <limits>
#include <random>

#include "physics/dynamics/DynCustomConstraint.h"
#include "tests/physics/dynamics/LowWorld.h"

namespace ph {
namespace {

/// Masses on the x axis, tied by motors of limited strength. So few passes are far from converging, and the outcome
/// shows the order of the rows.
struct MotorWeb {
    static constexpr int kMasses = 12;
    // The world takes the slot after the last mass. Its inverse mass stays 0, so impulses leave
    // its speed at 0 and the loop needs no special case.
    static constexpr int kWorld = kMasses;
    static constexpr float kStrength = 2;

    struct Motor {
        int first;
        int second;
        float speed;
        float impulse = 0;
    };

    std::vector<LowWorld::Body> bodies;
    std::array<float, kMasses + 1> inverseMasses{};
    std::array<float, kMasses + 1> speeds{};
    std::vector<Motor> motors;
    uint32_t iterations;

    MotorWeb(const LowWorld& world, uint32_t iterationCount, std::mt19937& random) : iterations(iterationCount) {
        for (int i = 0; i < kMasses; ++i) {
            inverseMasses[i] = static_cast<float>(random() % 4);
            speeds[i] = static_cast<float>(random() % 7) - 3;
            // Only the middle mass asks for the full count and the others for 1, so the island has
            // to go by the largest request among its atoms.
            bodies.push_back(world.add({.velocity = {.linear = {speeds[i], 0, 0}},
                                        .inverseMass = {inverseMasses[i]},
                                        .solverIterationCount = i == kMasses / 2 ? iterations : 1}));
        }
        for (int i = 0; i < kMasses; ++i) {
            // A tie to an earlier mass links all twelve into one web. In both calls the first
            // index is the smaller, and mass 11 can only draw the world as its second.
            if (i > 0) tie(world, static_cast<int>(random() % i), i, random);
            tie(world, i, i + 1 + static_cast<int>(random() % (kMasses - i)), random);
        }
    }

    void tie(const LowWorld& world, int first, int second, std::mt19937& random) {
        motors.push_back({first, second, static_cast<float>(random() % 5) - 2});
        DynCustomConstraintCreate(world.context, {.kind = DynCustomKind::kLinear,
                                                  .atom0 = bodies[first].atom,
                                                  .atom1 = second == kWorld ? kDynNoHandle : bodies[second].atom,
                                                  .axis0 = kAxisX,
                                                  .axis1 = kAxisX,
                                                  .targetVelocity = motors.back().speed,
                                                  .minImpulse = -kStrength,
                                                  .maxImpulse = kStrength});
    }

    /// Atom by atom, and of each atom the newest motor first. The last pass is the concluding one.
    void solveOneByOne() {
        // Reversing before a stable sort puts the newest first within each atom: motors made as
        // A0, B1, C0 become C0, B1, A0 and then C0, A0, B1. Motors and speeds change in place, so
        // this may run only once per web.
        std::ranges::reverse(motors);
        std::ranges::stable_sort(motors, {}, &Motor::first);
        for (uint32_t pass = 0; pass <= iterations; ++pass) {
            for (auto& [first, second, speed, impulse] : motors) {
                const float mobility = inverseMasses[first] + inverseMasses[second];
                // Two immovable ends would lead to a division by zero.
                if (mobility == 0) continue;
                const float wanted = impulse + (speed - (speeds[first] - speeds[second])) / mobility;
                // The limit holds for the sum over all passes, not for one change. With 1.5
                // already applied and 3 wanted, the sum stops at 2 and the change is 0.5.
                const float change = std::clamp(wanted, -kStrength, kStrength) - impulse;
                impulse += change;
                speeds[first] += change * inverseMasses[first];
                speeds[second] -= change * inverseMasses[second];
            }
        }
    }
};

TEST(Solver, GivesEveryIslandWhatItsRowsWouldOneByOneWhateverIsSolvedBesideIt) {
    const LowWorld world;
    std::mt19937 random(1);
    std::vector<MotorWeb> webs;
    // Equal counts stand beside different ones, and 256 and 300 do not fit in a byte.
    for (const uint32_t iterations : {1, 3, 2, 3, 300, 3, 1, 2, 256}) webs.emplace_back(world, iterations, random);

    // Even one that has blown up, and leans on the same world.
    const MotorWeb ruined(world, 3, random);
    for (const auto& body : ruined.bodies) {
        DynAtomSetVec(body.atom, DynVelocity{.linear = PhVec3(std::numeric_limits<float>::quiet_NaN())});
    }

    world.solve();
    for (MotorWeb& web : webs) {
        web.solveOneByOne();
        for (int i = 0; i < MotorWeb::kMasses; ++i) {
            EXPECT_NEAR(web.bodies[i].velocity().x, web.speeds[i], 1e-3f)
                << web.iterations << " iterations, mass " << i;
        }
    }
}

}  // namespace
}  // namespace ph
