/*
 * Tests the broad phase through its handle interface, mostly by comparing its output with an
 * exhaustive pair search. Volumes are created, moved and destroyed between updates; one update
 * then yields a list of created and a list of deleted pairs, which must equal the difference
 * between the brute-force sets before and after. The caller carries the earlier set along as
 * `known` and must strip it of pairs whose volume was destroyed. Further tests check the grid's
 * cell arithmetic and fitting on their own, and how a volume tied to a body shape follows
 * geometry, pose and owner.
 */
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <set>

#include "physics/dynamics/broadphase/SimGridFit.h"
#include "physics/dynamics/context/DynRegistry.h"
#include "tests/physics/dynamics/LowWorld.h"
#include "tests/physics/support/CookedMeshes.h"

namespace ph {
namespace {

using PairSet = std::set<std::pair<DynHandle, DynHandle>>;

// The count is asked first because the record buffer must be sized before it is filled. Handles
// are sorted within a pair, so that (7, 3) and (3, 7) count as the same pair and a repeat of
// either fails the test.
PairSet overlaps(DynHandle context, DynOverlapList list) {
    std::vector<DynPairRecord> records(DynBroadPhaseGetOverlapCount(context, list));
    DynBroadPhaseGetOverlaps(context, list, records.data());
    PairSet pairs;
    for (const DynPairRecord& record : records) {
        EXPECT_TRUE(pairs.insert(std::minmax(record.volume0, record.volume1)).second) << "reported twice";
    }
    return pairs;
}

// Visits every ordered pair and keeps the one with the lower handle first, which matches the order
// `overlaps` gives and also drops a volume paired with itself.
PairSet bruteForcePairs(const std::map<DynHandle, DynVolumeDesc>& volumes) {
    PairSet pairs;
    for (const auto& [handleA, a] : volumes) {
        for (const auto& [handleB, b] : volumes) {
            // Extents are half sizes, so this is the distance between the faces on each axis.
            // Boxes overlap when even the largest gap is not positive: centres 3 apart with
            // extents 1 and 2 give 3 - 1 - 2 = 0, and touching counts as overlap.
            const PhVec3 gap = absolute(a.center - b.center) - a.extents - b.extents;
            if (handleA < handleB && a.group != b.group && gap[largestAxis(gap)] <= 0) pairs.emplace(handleA, handleB);
        }
    }
    return pairs;
}

// The first set is taken by value, so erasing from it leaves the caller's set as it was.
PairSet minus(PairSet a, const PairSet& b) {
    std::erase_if(a, [&b](const auto& pair) { return b.contains(pair); });
    return a;
}

/// By kind, and by whether pairs are dropped by chain. The grid's cells are 3 by 5, and the tests reach beyond them.
class BroadPhase : public testing::TestWithParam<std::tuple<DynBroadPhaseKind, bool>> {
protected:
    BroadPhase() {
        using enum DynBroadPhaseProperty;
        // With y up, the first count and extent run along z and the second along x. The cells are
        // thus 24 / 8 = 3 long in z and 10 / 2 = 5 long in x.
        DynBroadPhaseSetInt(world.context, kGridUpAxis, 1);
        DynBroadPhaseSetInt(world.context, kGridCellCount0, 8);
        DynBroadPhaseSetInt(world.context, kGridCellCount1, 2);
        DynBroadPhaseSetFloat(world.context, kGridExtent0, 24);
        DynBroadPhaseSetFloat(world.context, kGridExtent1, 10);
    }

    /// Updates, and checks the change from the pairs that were `known` before against brute force.
    void expectChange(const std::map<DynHandle, DynVolumeDesc>& volumes, PairSet& known) {
        // The lists can be compared once the update has been finished. A failed assertion leaves
        // this function before `known` is replaced, so callers wrap it in ASSERT_NO_FATAL_FAILURE
        // to stop as well.
        LowWorld::finish(DynBroadPhaseUpdate(world.context));
        const PairSet expected = bruteForcePairs(volumes);
        ASSERT_EQ(overlaps(world.context, DynOverlapList::kCreated), minus(expected, known));
        ASSERT_EQ(overlaps(world.context, DynOverlapList::kDeleted), minus(known, expected));
        known = expected;
    }

    // As a member it is initialised before the constructor's body runs, which is why the grid
    // settings there can already use its context.
    const LowWorld world{{.broadPhase = std::get<0>(GetParam()), .dropPairsByChain = std::get<1>(GetParam())}};
};

// Whole-number coordinates make faces touch exactly, and often.
TEST_P(BroadPhase, ReportsTheChangeOfTheBruteForceOverlapSet) {
    std::mt19937 random(7);
    const auto below = [&random](uint32_t limit) { return static_cast<uint32_t>(random() % limit); };
    // The braces evaluate the three draws from left to right, and a plain remainder is used in
    // place of a standard distribution, so the seed gives the same scene with every standard
    // library.
    const auto vector = [&](uint32_t limit, float offset) {
        return PhVec3{below(limit) + offset, below(limit) + offset, below(limit) + offset};
    };

    std::map<DynHandle, DynVolumeDesc> volumes;
    PairSet known;
    for (int update = 0; update < 400; ++update) {
        for (uint32_t i = below(8); i > 0; --i) {
            // Centres fall on -8 to 7 and extents on 0 to 3, so some boxes are flat or mere
            // points. The x range of the centres is wider than the grid's 10, so volumes far apart
            // can share a cell.
            const DynVolumeDesc desc{.group = below(6), .center = vector(16, -8), .extents = vector(4, 0)};
            volumes[DynVolumeCreate(world.context, desc)] = desc;
        }
        for (auto next = volumes.begin(); next != volumes.end();) {
            // The iterator moves on before the body runs, because destroying the volume erases the
            // element it stood on.
            auto& [handle, desc] = *next++;
            // Few moves and many are sorted in different ways.
            const uint32_t action = below(update % 3 == 0 ? 120 : 30);
            if (action == 0) {
                DynVolumeDestroy(handle);
                // A destroyed volume's pairs are not expected in the deleted list, so they must
                // leave the known set here or the next comparison would demand them.
                std::erase_if(known, [gone = handle](const auto& p) { return p.first == gone || p.second == gone; });
                // `handle` refers to the key inside the map, so a copy is passed, which outlives
                // the element being erased.
                volumes.erase(DynHandle{handle});
            } else if (action < 12) {
                desc.center = action < 3 ? vector(16, -8) : desc.center + vector(3, -1);
                DynVolumeSetVec(handle, DynVolumeProperty::kCenter, desc.center);
            } else if (action < 14) {
                desc.extents = vector(4, 0);
                DynVolumeSetVec(handle, DynVolumeProperty::kExtents, desc.extents);
            }
        }
        ASSERT_NO_FATAL_FAILURE(expectChange(volumes, known)) << update;
    }
}

// Each of these worlds is wide along other axes than the one before, and asks for another grid.
TEST_P(BroadPhase, FollowsAWorldThatFillsTurnsAndEmpties) {
    // Each entry holds the number of volumes and the half size of the region they are spread over.
    const std::pair<size_t, PhVec3> worlds[] = {
        {10, {9, 9, 9}}, {400, {90, 3, 90}}, {400, {3, 300, 20}}, {60, {9, 9, 9}}, {300, {900, 20, 3}}};
    std::mt19937 random(3);
    std::map<DynHandle, DynVolumeDesc> volumes;
    PairSet known;
    size_t pairsSeen = 0;
    for (const auto& [count, size] : worlds) {
        // Shrinking takes the volumes with the lowest handles first and drops their pairs from the
        // known set as well, since they vanish without a report.
        for (; volumes.size() > count; volumes.erase(volumes.begin())) {
            const DynHandle gone = volumes.begin()->first;
            DynVolumeDestroy(gone);
            std::erase_if(known, [gone](const auto& pair) { return pair.first == gone || pair.second == gone; });
        }
        while (volumes.size() < count) {
            // The group is the current count, so volumes added in one filling all differ in group
            // and can pair with each other. The centre is set in update 0, before anything is
            // compared.
            const DynVolumeDesc desc{.group = static_cast<uint32_t>(volumes.size()), .extents = PhVec3(0.7f)};
            volumes[DynVolumeCreate(world.context, desc)] = desc;
        }
        for (int update = 0; update < 40; ++update) {
            for (auto& [handle, desc] : volumes) {
                // Update 0 places every volume afresh. Later ones leave about one in eight alone
                // and shift the rest by up to 1% of the world's size, so the pair set changes
                // gradually.
                if (update > 0 && random() % 8 == 0) continue;
                std::uniform_real_distribution<float> place(-1, 1);
                const PhVec3 step = multiply(size, {place(random), place(random), place(random)});
                desc.center = update == 0 ? step : desc.center + step * 0.01f;
                DynVolumeSetVec(handle, DynVolumeProperty::kCenter, desc.center);
            }
            ASSERT_NO_FATAL_FAILURE(expectChange(volumes, known)) << count << " volumes, update " << update;
            pairsSeen += known.size();
        }
    }
    // Guards against a scene so sparse that the comparisons would pass on empty sets. The sum
    // counts a standing pair again at each update.
    EXPECT_GT(pairsSeen, 500u);
}

// During a pause, an editor may build its level anew at each click.
TEST_P(BroadPhase, HasRoomForWhateverComesAndGoesBetweenTwoUpdates) {
    constexpr int kTiles = 65000;
    const auto add = [this](uint32_t group, int tile) {
        // Tiles lie on the diagonal, 3 apart on each axis with half size 1, which leaves a gap of
        // 1 between neighbours. They also share a group, so they never pair among themselves.
        const PhVec3 center(3.0f * static_cast<float>(tile));
        return DynVolumeCreate(world.context, {.group = group, .center = center, .extents = PhVec3(1)});
    };
    const auto update = [this] { LowWorld::finish(DynBroadPhaseUpdate(world.context)); };

    std::vector<DynHandle> level;
    // Tiles start at 1 to keep the origin free for the hero and the crate, which are then the one
    // pair of the first update.
    for (int i = 1; i <= kTiles; ++i) level.push_back(add(1, i));
    const DynHandle hero = add(2, 0);
    const DynHandle crate = add(3, 0);
    update();
    // The expected pair is written by hand, not sorted, so the test also relies on the hero's
    // handle being lower than the crate's.
    ASSERT_EQ(overlaps(world.context, DynOverlapList::kCreated), (PairSet{{hero, crate}}));

    // From here to the next update there is no sync at all: 65001 volumes go, 130000 are created
    // and destroyed at once on top of the hero, and 65000 are added. None of the short-lived ones
    // may show up in a report.
    for (const DynHandle tile : level) DynVolumeDestroy(tile);
    DynVolumeDestroy(crate);
    for (int i = 0; i < 2 * kTiles; ++i) DynVolumeDestroy(add(1, 0));
    // This time tiles start at 0, so the first one lies on the hero and gives the single created
    // pair. The crate was destroyed rather than moved away, hence the empty deleted list.
    for (int i = 0; i < kTiles; ++i) ASSERT_NE(add(1, i), kDynNoHandle) << i;
    update();
    EXPECT_EQ(overlaps(world.context, DynOverlapList::kCreated).size(), 1u) << "the hero and his tile";
    EXPECT_THAT(overlaps(world.context, DynOverlapList::kDeleted), testing::IsEmpty());
}

// The first two updates must merely get through with a NaN centre beside an infinite box.
TEST_P(BroadPhase, SurvivesCoordinatesThatAreNotNumbers) {
    const DynHandle lost = DynVolumeCreate(world.context, {.group = 1, .center = PhVec3(NAN), .extents = PhVec3(1)});
    DynVolumeCreate(world.context, {.group = 2, .extents = PhVec3(INFINITY)});
    world.run(1);
    DynVolumeSetVec(lost, DynVolumeProperty::kCenter, PhVec3(-NAN));
    world.run(1);
    // The centre becomes finite again and lies inside the infinite box. A count of 1 in the
    // created list also means that the pair did not stand in the update before, when the centre
    // was NaN.
    DynVolumeSetVec(lost, DynVolumeProperty::kCenter, PhVec3(1e30f));
    world.run(1);
    EXPECT_EQ(overlaps(world.context, DynOverlapList::kCreated).size(), 1u);
}

// Three kinds times two settings run each BroadPhase test six times.
INSTANTIATE_TEST_SUITE_P(Kinds, BroadPhase,
                         testing::Combine(testing::Values(DynBroadPhaseKind::kSweepAndPrune, DynBroadPhaseKind::kGrid,
                                                          DynBroadPhaseKind::kFittedGrid),
                                          testing::Bool()));

TEST(SimGrid, CoversTheCellsUnderABoxAndWrapsAround) {
    // Up is y, so the four columns run along z and the two rows along x.
    const SimGrid grid({.upAxis = 1, .cellCounts = {4, 2}, .extents = {40, 10}});
    // A cell is 10 long in z and 5 in x, and its bit is row * 4 + column. For z = 45 the column
    // wraps from 4 to 0 and x = 7 lies in row 1, giving bit 4. A box from z = -5 to 5 covers
    // columns -1 and 0, so bits 3 and 0. Height plays no part, and a huge extent fills its row
    // once.
    const std::pair<SimBounds, SimGrid::CellSet> cases[] = {
        {{{1, 99, 25}, {0, 50, 0}}, 0b0000'0100},  {{{7, 0, 45}, {}}, 0b0001'0000},
        {{{1, 0, 0}, {0, 0, 5}}, 0b0000'1001},     {{{5, 0, 15}, PhVec3(1)}, 0b0010'0010},
        {{{7, 0, 0}, {0, 0, 1e30f}}, 0b1111'0000},
    };
    for (const auto& [bounds, cells] : cases) EXPECT_EQ(grid.cellsCoveredBy(bounds), cells);
    // A request for 16 by 8, or 128 cells, is not honoured and leaves a grid of one cell.
    EXPECT_EQ(SimGrid({.cellCounts = {16, 8}, .extents = {1, 1}}).getCellCount(), 1u);
}

TEST(SimGrid, IsFittedToWhereMostVolumesAre) {
    // The grid in use before the fit, which the fit takes as its third argument. The heap, equally
    // wide on all axes, is expected to keep its up axis of 2.
    const SimGridSettings alongX{.upAxis = 2, .cellCounts = {8, 1}, .extents = {80, 1}};
    const struct {
        const char* world;
        uint32_t count;
        PhVec3 size;
        uint32_t upAxis;
        std::array<uint32_t, 2> cellCounts;
    } cases[] = {
        {"ten boxes", 10, {50, 1, 50}, 1, {1, 1}},  {"a crowd", 5000, {100, 9, 100}, 1, {8, 8}},
        {"a wall", 5000, {100, 100, 1}, 2, {8, 8}}, {"a long road", 5000, {900, 2, 9}, 1, {1, 64}},
        {"a heap", 5000, {3, 3, 3}, 2, {1, 1}},
    };
    std::mt19937 random(5);
    std::uniform_real_distribution<float> place(0, 1);
    for (const auto& [world, count, size, upAxis, cellCounts] : cases) {
        std::vector<SimBounds> sample(200, {.extents = PhVec3(0.5f)});
        for (SimBounds& box : sample) box.center = multiply(size, {place(random), place(random), place(random)});
        // Five of the 200 samples are enormous boxes far below the scene. The expected grids
        // ignore them, so the fit must not follow the outermost bounds.
        for (int i = 0; i < 5; ++i) sample[i] = {{0, -1e9f, 0}, PhVec3(1e6f)};

        const SimGridSettings grid = SimFitGrid(sample, count, alongX);
        EXPECT_EQ(grid.cellCounts, cellCounts) << world;
        EXPECT_EQ(grid.upAxis, upAxis) << world;
        // Fitting again to a part of the same sample, with the new grid as the current one, must
        // give a grid that counts as near. Otherwise small differences in sampling would make the
        // grid change over and over.
        EXPECT_FALSE(SimAreGridsFarApart(grid, SimFitGrid(std::span(sample).first(150), count, grid))) << world;
    }
}

TEST(Volume, FollowsTheGeometryAndPoseOfItsBodyShape) {
    const PhQuat quarterTurn = PhQuat::fromAxisAngle(kAxisZ, std::numbers::pi_v<float> / 2);
    const test::MeshData offCenter = test::boxMesh({1, 2, 3}).transformed({.t = {5, 0, 0}});
    const auto hull = test::makeConvexMesh(offCenter.vertices);
    const auto mesh = test::makeTriangleMesh(offCenter);
    const struct {
        LowGeometry geometry;
        PhQuat rotation;
        // Height of the shape's highest point above its atom. The quarter turn brings x to y, so
        // the box of half sizes 1, 2, 3 drops from 2 to 1, the capsule along x rises from 0.5 to
        // 0.5 + 2, and the meshes reaching x = 5 + 1 end at 6. The plane's quaternion turns its x
        // normal upwards.
        float top;
    } cases[] = {
        {LowGeometry::sphere(2), quarterTurn, 2},           {LowGeometry::box({1, 2, 3}), {}, 2},
        {LowGeometry::box({1, 2, 3}), quarterTurn, 1},      {LowGeometry::capsule(0.5f, 2), {}, 0.5f},
        {LowGeometry::capsule(0.5f, 2), quarterTurn, 2.5f}, {LowGeometry::plane(), {0.5f, 0.5f, 0.5f, 0.5f}, 0},
        {LowGeometry::convex(*hull), quarterTurn, 6},       {LowGeometry::triangles(*mesh), quarterTurn, 6},
    };
    for (const auto& [geometry, rotation, top] : cases) {
        const LowWorld world;
        const LowWorld::Body body = world.add({.pose = {.q = rotation}}, geometry);
        DynVolumeCreate(world.context, {.kind = DynVolumeKind::kBodyShape, .group = 1, .bodyShape = body.bodyShape});
        // A fixed probe at the height the shape's top reaches when the atom is at y = 10.
        DynVolumeCreate(world.context, {.center = {0, 10 + top, 0}});
        // Every call runs an update, so it returns the change since the previous call and the
        // order of the calls below matters.
        const auto changes = [&](DynOverlapList list) {
            LowWorld::finish(DynBroadPhaseUpdate(world.context));
            return DynBroadPhaseGetOverlapCount(world.context, list);
        };

        // At 9.7 the top is 0.3 short of the probe and at 10.01 it is 0.01 past it, so bounds that
        // are too loose or too tight both fail.
        DynAtomSetPose(body.atom, {rotation, {0, 9.7f, 0}});
        EXPECT_EQ(changes(DynOverlapList::kCreated), 0u) << top;
        DynAtomSetPose(body.atom, {rotation, {0, 10.01f, 0}});
        EXPECT_EQ(changes(DynOverlapList::kCreated), 1u) << top;
        // The offset is given in the atom's frame, so the downward step of 1 is turned back by the
        // atom's rotation first.
        DynBodyShapeSetPose(body.bodyShape, {.p = rotation.inverseRotate(-kAxisY)});
        EXPECT_EQ(changes(DynOverlapList::kDeleted), 1u) << top;
    }
}

TEST(Volume, EveryUserOfAResizedShapeIsRefreshed) {
    const LowWorld world;
    const DynHandle shape = DynShapeCreate(world.context, DynShapeDesc{LowGeometry::sphere(1)});
    // Twenty body shapes share one shape and lie 3 apart. At radius 1 neighbours leave a gap of 1;
    // at radius 2 they overlap by 1 while the next but one, 6 apart, stay clear. That makes 19 new
    // pairs, all caused by one change to the shared shape.
    for (uint32_t i = 0; i < 20; ++i) {
        const DynHandle bodyShape =
            DynShapeCreate(world.context, {.shape = shape, .localPose = {.p = {3.0f * i, 0, 0}}});
        DynVolumeCreate(world.context, {.kind = DynVolumeKind::kBodyShape, .group = i, .bodyShape = bodyShape});
    }
    world.run(1);
    DynShapeSetFloat(shape, DynShapeFloat::kRadius, 2);
    world.run(1);
    EXPECT_EQ(DynBroadPhaseGetOverlapCount(world.context, DynOverlapList::kCreated), 19u);
}

TEST(Volume, GoesWithItsBodyShapeToAnotherAtomOrIntoTheWorld) {
    const LowWorld world;
    const LowWorld::Body first = world.add({.pose = {.p = {9, 0, 0}}});
    const LowWorld::Body second = world.add({});
    DynVolumeCreate(world.context, {.kind = DynVolumeKind::kBodyShape, .group = 1, .bodyShape = first.bodyShape});
    DynVolumeCreate(world.context, {});
    const auto changes = [&](DynOverlapList list) {
        LowWorld::finish(DynBroadPhaseUpdate(world.context));
        return DynBroadPhaseGetOverlapCount(world.context, list);
    };
    EXPECT_EQ(changes(DynOverlapList::kCreated), 0u);

    // The move between atoms is made on the internal object, so the handles are looked up first.
    SimBodyShape& bodyShape = *DynBodyShapeLookup(first.bodyShape, "test");
    bodyShape.setAtom(DynAtomLookup(second.atom, "test"));
    EXPECT_EQ(changes(DynOverlapList::kCreated), 1u);
    DynAtomSetPose(second.atom, {.p = {0, 9, 0}});
    EXPECT_EQ(changes(DynOverlapList::kDeleted), 1u);
    // Without an atom the shape's local pose counts from the world's origin, where the second
    // volume lies, so the pair returns.
    bodyShape.setAtom(nullptr);
    EXPECT_EQ(changes(DynOverlapList::kCreated), 1u);
}

TEST(BroadPhaseReports, FollowTheSwitches) {
    const LowWorld world;
    int owner = 0;
    DynVolumeCreate(world.context, {.group = 1, .userData = &owner});
    // The pair is expected even though two of the extents are negative.
    DynVolumeCreate(world.context, {.group = 2, .userData = &owner, .extents = {-1, 2, -3}});
    DynBroadPhaseSetInt(world.context, DynBroadPhaseProperty::kReportVolumeHandles, 0);
    world.run(1);

    // The record starts zeroed, so finding the owner in both user data fields shows that it was
    // written. The handles are withheld by the switch set before the step.
    DynPairRecord record{};
    DynBroadPhaseGetOverlaps(world.context, DynOverlapList::kCreated, &record);
    EXPECT_THAT(record, testing::FieldsAre(kDynNoHandle, kDynNoHandle, &owner, &owner));
    // Takes effect on the next read, with no update in between.
    DynBroadPhaseSetInt(world.context, DynBroadPhaseProperty::kReportCreatedPairs, 0);
    EXPECT_EQ(DynBroadPhaseGetOverlapCount(world.context, DynOverlapList::kCreated), 0u);
}

}  // namespace
}  // namespace ph
