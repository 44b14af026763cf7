#include <gmock/gmock.h>

#include <set>

#include "physics/spatial/HandleManager.h"
#include "physics/spatial/pruning/AutomaticPruner.h"
#include "physics/spatial/pruning/FreePruner.h"
#include "physics/spatial/pruning/PruningEngine.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReferenceDistance.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using namespace Spatial;
using Objects = std::multiset<const Prunable*>;

struct Thing : Prunable {
    PhBounds3 ComputeWorldBox() const override { return box; }
    /// Smaller than the box, as the sphere of a turned shape can be.
    PhSphere ComputeWorldSphere() const override { return {box.center(), box.extents().x}; }

    PhBounds3 box{PhVec3(-1), PhVec3(1)};
    bool queryable = true;
};

// How far each kind of volume is from a box: negative where they overlap.

float gap(const PhSphere& sphere, const PhBox& box) {
    return signedDistance(sphere.center, box) - sphere.radius;
}

float gap(const PhCapsule& capsule, const PhBox& box) {
    return leastDistance(capsule.segment, box) - capsule.radius;
}

/// Two boxes overlap if an edge of one reaches into the other.
float gap(const PhBox& a, const PhBox& b) {
    float least = distance(a.center, b.center) - a.extents.length() - b.extents.length();
    if (least > 0) return least;
    least = kMaxFloat;
    for (const auto& [from, to] : {std::pair{a, b}, {b, a}}) {
        const std::array<PhVec3, 8> corners = from.corners();
        for (int i = 0; i < 4 && least > -0.1f; ++i) {
            for (const auto& [p, q] : {std::pair{i, (i + 1) % 4}, {i + 4, (i + 1) % 4 + 4}, {i, i + 4}}) {
                least = std::min(least, leastDistance(PhSegment{corners[p], corners[q]}, to));
            }
        }
    }
    return least;
}

float gap(const PhBounds3& bounds, const PhBox& box) {
    return signedDistance(bounds.center(), PhBox{box.center, box.extents + bounds.extents()});
}

/// How far the nearest and the farthest corner of a box are outside the plane that each is most outside of.
std::pair<float, float> heightsAbove(std::span<const PhPlane> planes, const PhBox& box) {
    std::pair heights{-kMaxFloat, -kMaxFloat};
    for (const PhPlane& plane : planes) {
        const auto [low, high] = std::ranges::minmax(box.corners(), {}, [&](auto& p) { return plane.distance(p); });
        heights = {std::max(heights.first, plane.distance(low)), std::max(heights.second, plane.distance(high))};
    }
    return heights;
}

class Pruning : public testing::Test {
protected:
    explicit Pruning(const PruningEngineDesc& desc = {}) : engine(desc) {}

    ~Pruning() override { removeAll(); }

    void removeAll() {
        for (Thing& thing : things) engine.RemoveObject(thing);
    }

    void changeOneThing() {
        Thing& thing = things[random.below(things.size())];
        thing.box = PhBounds3::fromCenterExtents(random.point(), random.vector(0.2f, 2) * random.between(0.05f, 1));
        if (!thing.IsInPool()) {
            const auto section = static_cast<PruningSection>(random.below(3));
            thing.queryable = section != PruningSection::kLow;
            thing.SetSection(section);
            thing.SetDynamic(random.below(2) == 0);
            thing.SetGroups(1 << random.below(3));
            thing.SetHiddenFromCull(random.below(4) == 0);
            EXPECT_TRUE(engine.InsertObject(thing));
        } else {
            EXPECT_FALSE(engine.InsertObject(thing));
            EXPECT_TRUE(random.below(3) == 0 ? engine.RemoveObject(thing) : engine.UpdateObject(thing));
        }
    }

    /// `found` must hold, once each, the things that the filter admits and whose `gapOf` is negative. Within rounding
    /// of 0 either answer is right.
    void expectFound(const Objects& found, const PruningFilter& filter, FunctionRef<float(const Thing&)> gapOf) {
        for (const Thing& thing : things) {
            const bool asked = filter.pruners.has(thing.IsDynamic() ? PrunerSlot::kDynamic : PrunerSlot::kStatic);
            const bool admitted = thing.IsInPool() && thing.queryable && asked && thing.MatchesGroups(filter.groupMask);
            const float distance = admitted ? gapOf(thing) : kMaxFloat;
            if (std::fabs(distance) < 1e-3f) continue;
            ASSERT_EQ(found.count(&thing), distance < 0 ? 1u : 0u) << distance;
        }
        totalFound += found.size();
    }

    Objects overlapping(const PruningEngine::Volume& volume, const PruningFilter& filter = {}) {
        Objects found;
        engine.OverlapQuery(volume, filter, [&](Prunable& object) {
            found.insert(&object);
            return true;
        });
        return found;
    }

    Objects alongRay(const PhRay& ray, float length, const PruningFilter& filter = {}) {
        Objects found;
        engine.RayQuery(ray, length, filter, [&](Prunable& object, float&) {
            found.insert(&object);
            return true;
        });
        return found;
    }

    template <typename Volume>
    void expectOverlap(const Volume& volume, const PruningFilter& filter) {
        expectFound(overlapping(volume, filter), filter,
                    [&](const Thing& thing) { return gap(volume, PhBox::fromBounds(thing.box)); });
    }

    void expectCull(std::span<const PhPlane> planes, const PruningFilter& filter, bool includeHidden) {
        Objects found;
        engine.CullQuery(PlaneSet(planes), filter, includeHidden, [&](Prunable& object, bool cut) {
            found.insert(&object);
            EXPECT_EQ(cut, heightsAbove(planes, PhBox::fromBounds(object.ComputeWorldBox())).second > 0);
        });
        expectFound(found, filter, [&](const Thing& thing) {
            if (thing.IsHiddenFromCull() && !includeHidden) return kMaxFloat;
            return heightsAbove(planes, PhBox::fromBounds(thing.box)).first;
        });
    }

    void expectRay(const PhRay& ray, float length, const PruningFilter& filter) {
        const PhCapsule line{{ray.orig, ray.pointAt(std::min(length, 30.0f))}, 0};
        expectFound(alongRay(ray, length, filter), filter,
                    [&](const Thing& thing) { return gap(line, PhBox::fromBounds(thing.box)); });
    }

    CountingAllocator allocator;
    LoggingFoundation foundation{&allocator};
    RandomGeometry random{5};
    std::array<Thing, 60> things;
    size_t totalFound = 0;
    PruningEngine engine;
};

/// The same kind in both slots, over a cube about the origin.
PruningEngineDesc describe(PrunerType type, float reach, uint32_t upAxis = 1) {
    return {.staticType = type,
            .dynamicType = type,
            .worldBox = {PhVec3(-reach), PhVec3(reach)},
            .upAxis = upAxis,
            .subdivisionLevel = type == PrunerType::kOctree ? 5u : 8u};
}

class EveryPruner : public Pruning, public testing::WithParamInterface<PrunerType> {
protected:
    EveryPruner() : Pruning(describe(GetParam(), 64)) { engine.SetRebuildRateHint(6); }
};

INSTANTIATE_TEST_SUITE_P(Kinds, EveryPruner,
                         testing::Values(PrunerType::kStaticTree, PrunerType::kDynamicTree, PrunerType::kOctree,
                                         PrunerType::kQuadtree, PrunerType::kFree, PrunerType::kAutomatic));

TEST_P(EveryPruner, AnswersLikeAPlainListThroughInsertsMovesAndRemovals) {
    for (int round = 0; round < 300 && !HasFailure(); ++round) {
        const bool isCalm = round % 16 >= 8;  // Some kinds build a tree only then.
        for (uint32_t changes = isCalm ? 0 : random.below(12); changes > 0; --changes) changeOneThing();
        if (round == 200) removeAll();
        if (random.below(4) != 0) engine.Commit();

        const PruningFilter filter{PhFlags<PrunerSlot>::fromBits(1 + random.below(3)), 1 + random.below(7)};
        expectOverlap(PhSphere{random.point(), random.between(0.2f, 9)}, filter);
        expectOverlap(random.bounds().fattened(random.between(0, 5)), filter);
        expectOverlap(random.box(), filter);
        expectOverlap(random.capsule(), filter);
        expectCull(std::array{random.plane(), random.plane()}, filter, round % 2 == 0);
        expectRay(random.ray(), round % 2 == 0 ? kMaxFloat : 4, filter);
    }
    EXPECT_GT(totalFound, 2000u);
    EXPECT_THAT(foundation.take(), testing::IsEmpty());

    std::array<PhPlane, PlaneSet::kMaxPlanes> fullSet;
    fullSet.fill({kAxisY, -100});
    fullSet.back() = {kAxisX, 0};
    expectCull(fullSet, {}, true);
}

TEST_P(EveryPruner, ARayWithinAFaceOrThroughAnEdgeTouchesTheBox) {
    engine.InsertObject(things[0]);
    for (const float side : {-1.0f, 1.0f}) {
        EXPECT_EQ(alongRay({{side, -side, 5}, -kAxisZ}, 4).size(), 1u);
        EXPECT_EQ(alongRay({{side * 1.001f, 0, 5}, -kAxisZ}, kMaxFloat).size(), 0u);
        EXPECT_EQ(alongRay({{side - 3, 1 + 4 * side, 0}, {0.6f, -0.8f * side, 0}}, kMaxFloat).size(), 1u);
    }
}

TEST_P(EveryPruner, ARayThatIsShortenedOrStoppedSkipsWhatLiesBeyond) {
    for (int i = 0; i < 8; ++i) {
        things[i].box = PhBounds3::fromCenterExtents({8.0f * i + 4, 1, 1}, PhVec3(1));
        things[i].SetDynamic(i >= 4);
        engine.InsertObject(things[i]);
    }

    Objects found;
    const PhRay ray{{0, 1, 1}, kAxisX};
    EXPECT_TRUE(engine.RayQuery(ray, kMaxFloat, {}, [&](Prunable& object, float& maxDistance) {
        found.insert(&object);
        maxDistance = object.ComputeWorldBox().min.x;
        return true;
    }));
    EXPECT_FALSE(engine.RayQuery(ray, 100, {}, [&](Prunable& object, float&) {
        found.insert(&object);
        return false;
    }));
    EXPECT_THAT(found, testing::ElementsAre(&things[0], &things[0]));
}

TEST_F(Pruning, FindsObjectsBesideBoundsThatSpanAllFloats) {
    things[0].box = {PhVec3(-kMaxFloat), {kMaxFloat, 0, kMaxFloat}};
    things[1].box = PhBounds3::everything();
    for (const bool dynamic : {false, true}) {
        for (int i = 0; i < 3; ++i) {
            engine.RemoveObject(things[i]);
            things[i].SetDynamic(dynamic);
            engine.InsertObject(things[i]);
        }
        for (int trial = 0; trial < 100; ++trial) {
            const PhVec3 inside = random.vector(-1, 0);
            const PhVec3 direction = random.direction();
            EXPECT_EQ(alongRay({inside - direction * 9, direction}, trial % 2 == 0 ? 9.5f : kMaxFloat).size(), 3u);
            EXPECT_EQ(overlapping(PhSphere{inside, 1}).size(), 3u);
            EXPECT_EQ(overlapping(PhBox{inside, PhVec3(1), random.rotation()}).size(), 3u);
            EXPECT_EQ(overlapping(PhCapsule{{inside, inside + direction * 9}, 1}).size(), 3u);
        }
    }
}

TEST_P(EveryPruner, FollowsMovingObjectsWithoutAllocating) {
    for (size_t i = 0; i < things.size(); ++i) {
        things[i].SetDynamic(i % 2 == 0);
        engine.InsertObject(things[i]);
    }
    int before = 0;
    for (int step = 0; step < 250; ++step) {
        if (step == 5) before = allocator.allocations;
        Thing& thing = things[step % things.size()];
        thing.box = random.bounds();
        engine.UpdateObject(thing);
        engine.Commit();
    }
    EXPECT_EQ(allocator.allocations, before);
}

TEST_F(Pruning, TheDynamicTreeTakesInAddedObjectsAtThePaceOfItsHint) {
    std::vector<Thing> crowd(1000);
    for (Thing& thing : crowd) thing.box = random.bounds();
    DynamicPruner2 pruner;
    pruner.SetRebuildRateHint(3);
    EXPECT_THAT(foundation.take(),
                testing::ElementsAre(Report{PhErrorCode::kInvalidOperation, "nbStepsForRebuild > 3"}));
    pruner.SetRebuildRateHint(20);
    for (Thing& thing : crowd) pruner.InsertObject(thing);
    pruner.Commit();

    // The second object comes just too late for the build that the first one starts.
    pruner.InsertObject(things[0]);
    pruner.Commit();
    pruner.InsertObject(things[1]);
    for (const size_t waiting : {2, 1}) {
        int commits = 0;
        for (; pruner.GetAddedCount() == waiting && commits < 100; ++commits) pruner.Commit();
        EXPECT_NEAR(commits, 19, 4) << waiting;
    }
    EXPECT_EQ(pruner.GetAddedCount(), 0u);

    for (Thing& thing : crowd) pruner.RemoveObject(thing);
    for (const int i : {0, 1}) pruner.RemoveObject(things[i]);
}

/// Two pruners whose objects go through the same.
struct Twins {
    ~Twins() {
        for (size_t i = 0; i < automaticThings.size(); ++i) remove(i);
    }

    void insert(size_t i) {
        automatic.InsertObject(automaticThings[i]);
        free.InsertObject(freeThings[i]);
    }

    void remove(size_t i) {
        if (!freeThings[i].IsInPool()) return;
        automatic.RemoveObject(automaticThings[i]);
        free.RemoveObject(freeThings[i]);
    }

    void place(size_t i, const PhBounds3& box) {
        automaticThings[i].box = freeThings[i].box = box;
        if (!freeThings[i].IsInPool()) return insert(i);
        automatic.UpdateObject(automaticThings[i]);
        free.UpdateObject(freeThings[i]);
    }

    /// What both visit, in that order, when `ask(pruner, visit)` is put to them.
    void expectSameVisits(const auto& ask) {
        std::vector<size_t> visits;
        ask(automatic, [&](Prunable& object) {
            visits.push_back(static_cast<size_t>(static_cast<Thing*>(&object) - automaticThings.data()));
        });
        std::vector<size_t> expected;
        ask(free, [&](Prunable& object) {
            expected.push_back(static_cast<size_t>(static_cast<Thing*>(&object) - freeThings.data()));
        });
        ASSERT_EQ(visits, expected);
        visitCount += visits.size();
    }

    AutomaticPruner automatic;
    FreePruner free;
    std::vector<Thing> automaticThings{500};
    std::vector<Thing> freeThings{500};
    size_t visitCount = 0;
};

TEST_F(Pruning, TheAutomaticKindVisitsLikeAPlainListWhetherItHasATreeOrNot) {
    random = RandomGeometry(12);
    Twins twins;
    twins.automatic.SetRebuildRateHint(8);
    const auto askAnything = [&] {
        const PhSphere sphere{random.point(), 3};
        twins.expectSameVisits([&](Pruner& pruner, auto visit) {
            pruner.Overlap(sphere, [&](Prunable& object) { return visit(object), true; });
        });
        // The closest hit, whose search shortens the ray.
        const RaySlabs ray(random.ray());
        twins.expectSameVisits([&](Pruner& pruner, auto visit) {
            float maxDistance = 30;
            pruner.Raycast(ray, maxDistance, [&](Prunable& object) {
                maxDistance = ray.entryInto(object.ComputeWorldBox(), maxDistance).value_or(maxDistance);
                return visit(object), true;
            });
        });
        const std::array planes{random.plane(), random.plane()};
        twins.expectSameVisits([&](Pruner& pruner, auto visit) {
            pruner.Cull(PlaneSet(planes), [&](Prunable& object, bool) { visit(object); });
        });
    };

    const struct {
        int steps, queries;
        size_t population;
        bool usesTree;
    } phases[] = {{5, 2, 400, false}, {150, 20, 400, true}, {3, 2, 400, false}, {9, 20, 400, true},
                  {9, 0, 500, false}, {9, 20, 100, true},   {9, 20, 500, true}, {9, 2, 500, false},
                  {5, 20, 20, false}, {9, 200, 500, true}};
    for (const auto& [steps, queries, population, usesTree] : phases) {
        for (size_t i = population; i < twins.freeThings.size(); ++i) twins.remove(i);
        for (int step = 0; step < steps; ++step) {
            for (size_t i = 0; i < population; ++i) {
                if (random.below(100) == 0) twins.remove(i);
                if (step == 0 || random.below(3) != 0) twins.place(i, random.bounds());
            }
            twins.automatic.Commit();
            for (int query = 0; query < queries; ++query) ASSERT_NO_FATAL_FAILURE(askAnything());
        }
        EXPECT_EQ(twins.automatic.UsesTree(), usesTree) << population << " objects, " << queries << " queries";
    }
    EXPECT_GT(twins.visitCount, 10000u);
}

TEST_F(Pruning, TheStaticTreeIsBuiltAnewOnlyForManyQueries) {
    StaticPruner pruner;
    size_t found = 0;
    const auto cast = [&] {
        pruner.Raycast(RaySlabs(PhRay{{0, 9, 0}, -kAxisY}), kMaxFloat, [&](Prunable&) { return ++found != 0; });
        return std::exchange(found, 0);
    };
    for (size_t count = 0; count < things.size();) {
        pruner.InsertObject(things[count]);
        EXPECT_EQ(cast(), ++count);
        pruner.Commit();
        EXPECT_FALSE(pruner.IsTreeCurrent());
    }
    for (int i = 0; i < 100; ++i) EXPECT_EQ(cast(), things.size());
    EXPECT_TRUE(pruner.IsTreeCurrent());

    // Where a crowd asks after each change, it need not wait.
    pruner.UpdateObject(things[0]);
    EXPECT_EQ(cast(), things.size());
    EXPECT_TRUE(pruner.IsTreeCurrent());
    for (Thing& thing : things) pruner.RemoveObject(thing);
}

TEST_F(Pruning, LooseTreesRefuseWhatDoesNotFitTheirWorldUntilItDoes) {
    const char* tooBig = "!\"LinearLooseOctree::Insert: object is too big for the octree!\"";
    const char* outside = "!\"LinearLooseOctree::Insert: object is out of the world!\"";
    const struct {
        PrunerType type;
        uint32_t upAxis;
        PhSphere room;
        const char* refusal;
    } cases[] = {
        {PrunerType::kOctree, 1, {PhVec3(32), 32}, nullptr},       {PrunerType::kOctree, 1, {{}, 33}, tooBig},
        {PrunerType::kOctree, 1, {{0, 32.001f, 0}, 1}, outside},   {PrunerType::kOctree, 1, {PhVec3(-32), 0}, nullptr},
        {PrunerType::kQuadtree, 1, {{32, 5e6f, -32}, 1}, nullptr}, {PrunerType::kQuadtree, 1, {{0, 0, 33}, 1}, outside},
        {PrunerType::kQuadtree, 2, {{0, 0, -5e6f}, 1}, nullptr},   {PrunerType::kQuadtree, 2, {{0, 33, 0}, 1}, outside},
    };
    for (const auto& [type, upAxis, room, refusal] : cases) {
        engine = PruningEngine(describe(type, 32, upAxis));
        things[0].box = room.bounds();
        engine.InsertObject(things[0]);
        EXPECT_EQ(overlapping(PhBox{room.center, PhVec3(1)}).size(), refusal ? 0u : 1u);
        EXPECT_EQ(foundation.take(),
                  (refusal ? std::vector{Report{PhErrorCode::kInvalidOperation, refusal}} : std::vector<Report>{}));

        things[0].box = {PhVec3(1), PhVec3(2)};
        engine.UpdateObject(things[0]);
        EXPECT_EQ(overlapping(PhSphere{{}, 2}).size(), 1u);
        removeAll();
    }
}

TEST_F(Pruning, ALooseTreeWithoutAWorldSizesItselfAnewOnceItHasEmptied) {
    engine =
        PruningEngine({.staticType = PrunerType::kOctree, .dynamicType = PrunerType::kNone, .subdivisionLevel = 2});
    for (const float place : {0.0f, 500.0f}) {
        things[0].box = PhBounds3::fromCenterExtents(PhVec3(place), {3, 1, 2});
        engine.InsertObject(things[0]);
        EXPECT_EQ(overlapping(PhSphere{PhVec3(place), 1}).size(), 1u);
        engine.RemoveObject(things[0]);
    }
    things[0].SetDynamic(true);
    EXPECT_FALSE(engine.InsertObject(things[0]));
    EXPECT_THAT(foundation.take(),
                testing::ElementsAre(Report{PhErrorCode::kInvalidOperation, "mPruners[object.mDynamic]"}));
}

TEST_F(Pruning, ReportsMisuseAndRefusesObjectsPastTheLimit) {
    engine.InsertObject(things[0]);
    EXPECT_FALSE(things[0].SetSection(PruningSection::kLow));
    EXPECT_FALSE(engine.RemoveObject(things[1]));
    Signature::ReleaseManager();
    EXPECT_EQ(foundation.take().size(), 2u);

    std::vector<Thing> crowd(PruningPool::kMaxObjects);
    for (Thing& thing : crowd) EXPECT_EQ(engine.InsertObject(thing), &thing != &crowd.back());
    for (Thing& thing : crowd) engine.RemoveObject(thing);
}

TEST(HandleManager, ReusesAnIndexUnderANewStampAndIgnoresStaleHandles) {
    HandleManager<char> manager;
    const uint32_t first = manager.Add('a').value();
    manager.Add('b');
    const uint32_t third = manager.Add('c').value();
    manager.Remove(first);
    EXPECT_EQ(manager.Add('d'), 0x00010000u);
    manager.Remove(first);
    EXPECT_EQ(std::string_view(manager.GetObjects().data(), manager.GetObjects().size()), "cbd");
    manager.Remove(third);
    EXPECT_EQ(std::string_view(manager.GetObjects().data(), manager.GetObjects().size()), "db");
}

}  // namespace
}  // namespace ph::test
