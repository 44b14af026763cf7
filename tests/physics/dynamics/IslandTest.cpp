/*
 * Checks the islands that the dynamics keeps against islands worked out from scratch. The fixture
 * makes one random change per step, to a ball or a tie, and writes it both to the context and to
 * its own copy. The test then generates contacts and solves, in that order, before kept() reads
 * the islands. byFlooding() derives the same sets from the fixture's copy alone, so that copy must
 * follow every change.
 */
#include <random>
#include <set>

#include "physics/dynamics/DynCustomConstraint.h"
#include "physics/dynamics/context/DynRegistry.h"
#include "tests/physics/dynamics/LowWorld.h"

namespace ph {
namespace {

using Islands = std::set<std::set<uint32_t>>;

/// Balls that stay where they are put. They touch when they are at the same station.
class Stations : public LowWorld {
public:
    Stations() {
        for (Ball& ball : balls) ball.body = add(weightless({}));
    }

    void changeSomething() {
        Ball& ball = balls[below(balls.size())];
        Tie& tie = ties[below(ties.size())];
        switch (below(5)) {
            case 0: DynAtomSetInt(ball.body.atom, DynAtomInt::kAwake, ball.awake = below(4) != 0); break;
            case 1: DynAtomSetInt(ball.body.atom, DynAtomInt::kSleepRequested, ball.tired = below(2) != 0); break;
            // Stations lie at x = 0 and x = 5. Spheres of radius 0.5 coincide at the same station
            // and are 4 apart otherwise, far beyond the contact distance.
            case 2: DynAtomSetPose(ball.body.atom, {.p = {5.0f * (ball.station = below(2)), 0, 0}}); break;
            case 3: tie.handle == kDynNoHandle ? create(tie) : destroy(tie); break;
            case 4:
                if (DynHandleType(tie.handle) != DynObjectType::kManager) break;
                tie.active = !tie.active;
                (tie.active ? DynManagerActivate : DynManagerDeactivate)(tie.handle);
                break;
        }
    }

    Islands kept() const {
        SimDynamics& dynamics = DynContextOfHandle(context)->dynamics;
        Islands islands;
        dynamics.islands.getRoots().forEach([&](uint32_t root) {
            std::set<uint32_t> members;
            // These atom indices are compared with positions in balls, so the balls must be added
            // in order and before any other atom.
            for (auto* atom = &dynamics.atoms[root]; atom; atom = atom->island.next) members.insert(atom->getIndex());
            islands.insert(members);
        });
        return islands;
    }

    Islands byFlooding() const {
        Islands islands;
        for (uint32_t seed = 0; seed < balls.size(); ++seed) {
            // A tired ball starts no island but is taken into one that reaches it, so a group in
            // which all are tired is left out.
            if (!balls[seed].awake || balls[seed].tired) continue;
            std::set<uint32_t> members{seed};
            // The longest path among 8 balls has 7 ties, and each round spreads at least one tie
            // further, so 8 rounds are enough.
            for (size_t round = 0; round < balls.size(); ++round) {
                for (const Tie& tie : ties) {
                    if (holds(tie) && (members.contains(tie.a) || members.contains(tie.b)))
                        members.insert({tie.a, tie.b});
                }
            }
            // Each willing member floods the same island again; the outer set keeps it once.
            islands.insert(members);
        }
        return islands;
    }

private:
    struct Ball {
        Body body;
        uint32_t station = 0;
        bool awake = true;
        bool tired = false;
    };

    /// A constraint that does nothing, or a pair whose contacts push neither side.
    struct Tie {
        DynHandle handle = kDynNoHandle;
        uint32_t a = 0;
        uint32_t b = 0;
        bool active = false;
    };

    uint32_t below(size_t count) { return static_cast<uint32_t>(random() % count); }

    void create(Tie& tie) {
        tie = {.a = below(balls.size()), .active = true};
        // Steps 1 to 7 places round the ring, so a ball is never tied to itself: a = 6 and a draw
        // of 3 give (6 + 1 + 3) % 8 = 2.
        tie.b = (tie.a + 1 + below(balls.size() - 1)) % balls.size();
        const Body& a = balls[tie.a].body;
        const Body& b = balls[tie.b].body;
        tie.handle = below(3) == 0 ? DynCustomConstraintCreate(context, {DynCustomKind::kLinear, a.atom, b.atom})
                                   : pair(a, b, {.dominance0 = 0, .dominance1 = 0});
    }

    static void destroy(Tie& tie) {
        // The type must be read first, because the exchange empties the tie before its handle is
        // destroyed.
        const bool isPair = DynHandleType(tie.handle) == DynObjectType::kManager;
        (isPair ? DynManagerDestroy : DynCustomConstraintDestroy)(std::exchange(tie, {}).handle);
    }

    bool holds(const Tie& tie) const {
        const bool isPair = DynHandleType(tie.handle) == DynObjectType::kManager;
        return tie.active && balls[tie.a].awake && balls[tie.b].awake &&
               (!isPair || balls[tie.a].station == balls[tie.b].station);
    }

    std::mt19937 random{3};
    std::array<Ball, 8> balls;
    std::array<Tie, 12> ties;
};

TEST(Islands, FollowEveryChangeOfTouchTiesAndSleep) {
    Stations world;
    for (int step = 0; step < 3000; ++step) {
        world.changeSomething();
        world.generateContacts();
        world.solve(0);
        ASSERT_EQ(world.kept(), world.byFlooding()) << step;
    }
}

}  // namespace
}  // namespace ph
