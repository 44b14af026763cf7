#include <gmock/gmock.h>

#include <set>

#include "physics/spatial/HandleManager.h"
#include "physics/spatial/PruningEngine.h"
#include "physics/spatial/VolumeTests.h"
#include "tests/physics/support/CountingAllocator.h"
#include "tests/physics/support/RandomGeometry.h"
#include "tests/physics/support/ReportLog.h"

namespace ph::test {
namespace {

using namespace Spatial;
using Objects = std::multiset<const Prunable*>;

struct Thing : Prunable {
    PhBounds3 ComputeWorldBox() const override { return box; }

    PhBounds3 box{PhVec3(-1), PhVec3(1)};
    bool queryable = true;
};

class Pruning : public testing::Test {
protected:
    ~Pruning() override {
        for (Thing& thing : things) engine.RemoveObject(thing);
    }

    void changeOneThing() {
        Thing& thing = things[random.below(things.size())];
        thing.box = random.bounds();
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

    template <typename Test>
    Objects thingsWhere(const PruningFilter& filter, const Test& test) const {
        Objects passed;
        for (const Thing& thing : things) {
            const bool asked = filter.pruners.has(thing.IsDynamic() ? PrunerSlot::kDynamic : PrunerSlot::kStatic);
            if (thing.IsInPool() && thing.queryable && asked && thing.MatchesGroups(filter.groupMask) && test(thing)) {
                passed.insert(&thing);
            }
        }
        return passed;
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
        EXPECT_EQ(overlapping(volume, filter),
                  thingsWhere(filter, [&](const Thing& t) { return touchesBounds(volume, t.box); }));
    }

    void expectCull(const PlaneSet& planes, const PruningFilter& filter, bool includeHidden) {
        Objects found;
        engine.CullQuery(planes, filter, includeHidden, [&](Prunable& object, bool cut) {
            found.insert(&object);
            EXPECT_EQ(cut, planes.cull(object.ComputeWorldBox(), planes.allPlanes()) != 0u);
        });
        EXPECT_EQ(found, thingsWhere(filter, [&](const Thing& thing) {
                      return touchesBounds(planes, thing.box) && (includeHidden || !thing.IsHiddenFromCull());
                  }));
    }

    CountingAllocator allocator;
    LoggingFoundation foundation{&allocator};
    RandomGeometry random{5};
    std::array<Thing, 120> things;
    PruningEngine engine;
};

TEST_F(Pruning, AnswersLikeAPlainListThroughInsertsMovesAndRemovals) {
    for (int round = 0; round < 400; ++round) {
        for (uint32_t changes = random.below(5); changes > 0; --changes) changeOneThing();
        if (random.below(2) == 0) engine.Commit();

        const PruningFilter filter{PhFlags<PrunerSlot>::fromBits(1 + random.below(3)), 1 + random.below(7)};
        expectOverlap(random.sphere(), filter);
        expectOverlap(random.bounds(), filter);
        expectOverlap(random.box(), filter);
        expectOverlap(random.capsule(), filter);
        expectCull(PlaneSet(std::array{random.plane(), random.plane()}), filter, round % 2 == 0);

        const PhRay ray = random.ray();
        const float length = round % 2 == 0 ? kMaxFloat : 4;
        EXPECT_EQ(alongRay(ray, length, filter),
                  thingsWhere(filter, [&](const Thing& thing) { return PhRayAABBOverlap(ray, length, thing.box); }));
    }
    EXPECT_THAT(foundation.take(), testing::IsEmpty());

    std::array<PhPlane, PlaneSet::kMaxPlanes> fullSet;
    fullSet.fill({kAxisY, -100});
    fullSet.back() = {kAxisX, 0};
    expectCull(PlaneSet(fullSet), {}, true);
}

TEST_F(Pruning, ARayThatIsShortenedOrStoppedSkipsWhatLiesBeyond) {
    for (int i = 0; i < 20; ++i) {
        things[i].box = PhBounds3::fromCenterExtents({3.0f * (i + 1), 0, 0}, PhVec3(1));
        things[i].SetDynamic(i >= 10);
        engine.InsertObject(things[i]);
    }

    Objects found;
    EXPECT_TRUE(engine.RayQuery({{}, kAxisX}, kMaxFloat, {}, [&](Prunable& object, float& maxDistance) {
        found.insert(&object);
        maxDistance = object.ComputeWorldBox().min.x;
        return true;
    }));
    EXPECT_FALSE(engine.RayQuery({{}, kAxisX}, 100, {}, [&](Prunable& object, float&) {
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

TEST_F(Pruning, RebuildsAfterAMoveWithoutAllocating) {
    for (Thing& thing : things) engine.InsertObject(thing);
    engine.Commit();
    const int before = allocator.allocations;
    things[5].box = random.bounds();
    engine.UpdateObject(things[5]);
    engine.Commit();
    EXPECT_EQ(allocator.allocations, before);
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
