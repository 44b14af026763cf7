#include <gmock/gmock.h>

#include <set>

#include "physics/geo/BlockArray.h"
#include "physics/spatial/HybridModel.h"
#include "physics/spatial/PointDistanceQuery.h"
#include "physics/spatial/RayCollider.h"
#include "physics/spatial/VolumeCollider.h"
#include "physics/spatial/VolumeTests.h"
#include "tests/physics/support/RandomGeometry.h"

namespace ph::test {
namespace {

using namespace Spatial;
using Triangles = std::multiset<uint32_t>;

constexpr float kSpread = 4;

/// Loose triangles all over the place.
struct Soup {
    explicit Soup(uint32_t count) {
        RandomGeometry random(kSpread, count);
        for (uint32_t i = 0; i < count; ++i) {
            for (const PhVec3& vertex : random.triangle().verts) vertices.push_back(vertex);
            triangles.push_back({3 * i, 3 * i + 1, 3 * i + 2});
        }
        mesh = {triangles, vertices};
    }

    std::vector<PhVec3> vertices;
    std::vector<TriangleIndices> triangles;
    MeshInterface mesh;
};

template <typename Test>
Triangles trianglesWhere(const BaseModel& model, const Test& test) {
    Triangles passed;
    for (uint32_t i = 0; i < model.GetMesh()->GetTriangleCount(); ++i) {
        if (test(model.GetMesh()->GetTriangle(i))) passed.insert(i);
    }
    return passed;
}

Triangles toSet(std::span<const uint32_t> list) {
    return {list.begin(), list.end()};
}

template <typename Volume>
void expectVolumeQuery(const BaseModel& model, const Volume& volume) {
    const Triangles expected = trianglesWhere(model, [&](const PhTriangle& t) { return touchesTriangle(volume, t); });
    VolumeCollider<Volume> collider;
    EXPECT_EQ(toSet(collider.Collide(volume, model)), expected);
    EXPECT_EQ(collider.Collide(volume, model, ColliderFlag::kFirstContact).size(), expected.empty() ? 0u : 1u);
    for (const ColliderFlag wider : {ColliderFlag::kNoPrimitiveTests, ColliderFlag::kLoosePrimitiveTests}) {
        EXPECT_TRUE(std::ranges::includes(toSet(collider.Collide(volume, model, wider)), expected));
    }
}

void expectRayQuery(const BaseModel& model, RayQuery query) {
    float nearest = query.maxDistance;
    uint32_t nearestTriangle = 0;  // Of several, the first in the stored order.
    Triangles expected;
    const auto test = [&](uint32_t index) {
        const auto hit = PhIntersectRayWithTriangle(query.ray, model.GetMesh()->GetTriangle(index), query.sides);
        if (!hit || hit->distance < 0 || hit->distance >= query.maxDistance) return true;
        if (hit->distance < nearest) {
            nearest = hit->distance;
            nearestTriangle = index;
        }
        expected.insert(index);
        return true;
    };
    model.Walk([](const NodeBox&) { return true; }, test);

    RayCollider collider;
    Triangles found;
    for (const MeshRayHit& hit : collider.CastAgainstModel(query, model)) found.insert(hit.triangle);
    EXPECT_TRUE(query.maxDistance == kMaxFloat ? found == expected : std::ranges::includes(expected, found));

    query.mode = RayHitMode::kClosest;
    const auto closest = collider.CastAgainstModel(query, model);
    ASSERT_EQ(closest.size(), expected.empty() ? 0u : 1u);
    if (expected.empty()) return;
    EXPECT_EQ(closest[0].distance, nearest);
    EXPECT_EQ(closest[0].triangle, nearestTriangle);

    query.mode = RayHitMode::kFirst;
    query.likelyTriangle = *expected.rbegin();
    EXPECT_EQ(collider.CastAgainstModel(query, model)[0].triangle, query.likelyTriangle);
}

void expectQueriesMatchBruteForce(const BaseModel& model) {
    RandomGeometry random(kSpread);
    for (int i = 0; i < 20; ++i) {
        expectVolumeQuery(model, random.sphere());
        expectVolumeQuery(model, random.bounds());
        expectVolumeQuery(model, random.box());
        expectVolumeQuery(model, random.capsule());
        expectVolumeQuery(model, PlaneSet(std::array{random.plane(), random.plane(), random.plane()}));
        expectRayQuery(model, {.ray = random.ray()});
        expectRayQuery(model, {.ray = random.ray(), .maxDistance = 3, .sides = TriangleSides::kBoth});

        const PhVec3 point = random.point();
        const ClosestTriangle closest = PointDistanceQuery(point, model).value();
        EXPECT_NEAR(distance(closest.point, point), closest.distance, 1e-4f);
        EXPECT_TRUE(SphereCollider().Collide({point, closest.distance * 0.999f}, model).empty());
    }
}

/// Rays search a loaded model in a tree of its own.
void buildAndReload(BaseModel& model, const MeshInterface& mesh, const ModelCreateParams& params = {}) {
    GeoBlockArray stream;
    ASSERT_TRUE(model.Build(mesh, params) && model.Save(stream, std::endian::little));
    ASSERT_TRUE(model.LoadWithMesh(mesh, stream));
}

template <typename Kind>
class Models : public testing::Test {};

using ModelKinds = testing::Types<Model, HybridModel>;
TYPED_TEST_SUITE(Models, ModelKinds);

TYPED_TEST(Models, AnswerLikeATestOfEveryTriangleInEveryLayoutAndAfterReloading) {
    for (const uint32_t size : {1, 8, 9, 300}) {
        for (const TreeLayout layout : {TreeLayout{false, false}, {false, true}, {true, false}, {true, true}}) {
            SCOPED_TRACE(testing::Message() << size << " triangles, layout " << layout.quantized << layout.noLeaf);
            const Soup soup(size);
            TypeParam built;
            ASSERT_TRUE(built.Build(soup.mesh, {.layout = layout, .allowRemap = layout.quantized}));
            expectQueriesMatchBruteForce(built);

            for (const std::endian order : {std::endian::little, std::endian::big}) {
                GeoBlockArray stream;
                TypeParam loaded;
                ASSERT_TRUE(built.Save(stream, order));
                ASSERT_TRUE(loaded.LoadWithMesh(soup.mesh, stream));
                EXPECT_EQ(loaded.GetModelBytes(), built.GetModelBytes());
                expectQueriesMatchBruteForce(loaded);
            }
        }
    }
}

TYPED_TEST(Models, NeverLeaveTheMeshWhenLoadedFromDamagedData) {
    const Soup soup(40);
    TypeParam model;
    GeoBlockArray saved;
    ASSERT_TRUE(model.Build(soup.mesh, {}) && model.Save(saved, std::endian::little));

    for (size_t position = 0; position < saved.GetBytes().size(); ++position) {
        GeoBlockArray truncated(saved.GetBytes().first(position));
        EXPECT_FALSE(model.LoadWithMesh(soup.mesh, truncated));
        EXPECT_EQ(model.GetMesh(), nullptr);

        std::vector bytes(saved.GetBytes().begin(), saved.GetBytes().end());
        bytes[position] ^= std::byte{0xB4};
        GeoBlockArray damaged(bytes);
        model.LoadWithMesh(soup.mesh, damaged);
        model.Walk([](const NodeBox&) { return true; },
                   [&](uint32_t triangle) {
                       EXPECT_LT(triangle, soup.mesh.GetTriangleCount()) << position;
                       return true;
                   });
        RayCollider collider;
        for (const MeshRayHit& hit : collider.CastAgainstModel({.ray = {soup.vertices[0], kAxisX}}, model))
            EXPECT_LT(hit.triangle, soup.mesh.GetTriangleCount()) << position;
    }
}

TYPED_TEST(Models, GiveRaysTheSameTriangleOfSeveralThatMeetWhereTheyHit) {
    constexpr uint32_t kSide = 17;
    Soup grid(0);
    for (uint32_t i = 0; i < kSide * kSide; ++i) {
        const uint32_t x = i % kSide;
        const uint32_t z = i / kSide;
        grid.vertices.push_back(PhVec3(1000.0f + x, 0.1f * (x * z % 3), 0.7f * z));
        if (x + 1 == kSide || z + 1 == kSide) continue;
        grid.triangles.push_back({i, i + kSide, i + 1});
        grid.triangles.push_back({i + 1, i + kSide, i + kSide + 1});
    }
    grid.mesh = {grid.triangles, grid.vertices};
    TypeParam model;
    buildAndReload(model, grid.mesh);
    for (const PhVec3& vertex : grid.vertices) {
        const PhVec3 onEdge = vertex + kAxisX * 0.5f;
        for (const PhVec3& target : {vertex, onEdge}) {
            for (const PhVec3& way : {kAxisY, PhVec3(0.6f, 0.8f, 0), PhVec3(-1, 3, 2).unit()})
                expectRayQuery(model, {.ray = {target + way * 10, -way}, .maxDistance = 20});
        }
    }
}

TYPED_TEST(Models, LetRaysThroughTheDeepestTrees) {
    Soup soup(240);
    for (const auto& [a, b, c] : soup.triangles) {
        const float size = std::ldexp(1.0f, static_cast<int>(a) / 3 - 120);
        for (const uint32_t corner : {a, b, c}) soup.vertices[corner] *= size;
    }
    TypeParam model;
    buildAndReload(model, soup.mesh, {.tree = {.rules = SplitRule::kLongestExtent}});
    RandomGeometry random;
    for (int i = 0; i < 100; ++i)
        expectRayQuery(model, {.ray = {random.point(), random.direction()}, .sides = TriangleSides::kBoth});
}

TYPED_TEST(Models, FindAFlatMeshAtAnyHeightWhenQuantized) {
    RandomGeometry random;
    Soup soup(30);
    for (int i = 0; i < 50; ++i) {
        const float height = random.between(-1000, 1000);
        for (PhVec3& vertex : soup.vertices) vertex.y = height;
        TypeParam model;
        ASSERT_TRUE(model.Build(soup.mesh, {}));
        const PhBounds3 sheet{{-10, height, -10}, {10, height, 10}};
        EXPECT_EQ(AABBCollider().Collide(sheet, model).size(), 30u) << height;
    }
}

TYPED_TEST(Models, SpareASmallQueryMostOfTheMesh) {
    constexpr uint32_t kTriangles = 2000;
    Soup soup(kTriangles);
    // Shrunk until they hardly overlap, as on a real surface.
    for (const auto [a, b, c] : soup.triangles) {
        for (const uint32_t corner : {b, c})
            soup.vertices[corner] = lerp(soup.vertices[a], soup.vertices[corner], 0.1f);
    }
    for (const bool noLeaf : {false, true}) {
        TypeParam model;
        ASSERT_TRUE(model.Build(soup.mesh, {.layout = {.noLeaf = noLeaf}}));
        SphereCollider sphere;
        RayCollider ray;
        sphere.Collide({soup.vertices[0], 0.5f}, model);
        ray.CastAgainstModel({.ray = {soup.vertices[0], kAxisX}}, model);
        for (const ColliderCounters& work : {sphere.GetCounters(), ray.GetCounters()}) {
            EXPECT_GT(work.triangleTests, 0u);
            EXPECT_LT(work.nodeTests + work.triangleTests, kTriangles / 10);
        }
    }
}

TEST(RayCollider, HitsJustPastAnEdgeWithinItsTolerance) {
    std::vector<TriangleIndices> triangles{{0, 1, 2}};
    const PhVec3 vertices[] = {{0, 0, 0}, {0, 0, 2}, {2, 0, 0}};
    const MeshInterface mesh{triangles, vertices};
    HybridModel model;
    ASSERT_TRUE(model.Build(mesh, {}));

    for (const TriangleSides sides : {TriangleSides::kFrontOnly, TriangleSides::kBoth}) {
        const auto hits = [&](float x, float tolerance) {
            const RayQuery query{.ray = {{x, 1, 1}, -kAxisY}, .sides = sides, .edgeTolerance = tolerance};
            return !RayCollider().CastAgainstModel(query, model).empty();
        };
        for (const auto& [inside, outside] : {std::pair{-0.015f, -0.025f}, {1.02f, 1.05f}}) {
            EXPECT_TRUE(hits(inside, 0.02f));
            EXPECT_FALSE(hits(outside, 0.02f));
            EXPECT_FALSE(hits(inside, 0));
        }
    }
}

TEST(Colliders, NameSettingsThatConflict) {
    EXPECT_EQ(RayQuery{}.CheckSettings(), nullptr);
    EXPECT_THAT((RayQuery{.maxDistance = -1, .likelyTriangle = 0}.CheckSettings()), testing::StartsWith("Higher"));
    EXPECT_STREQ(RayQuery{.likelyTriangle = 0}.CheckSettings(), kCoherenceNeedsFirstContact);
    EXPECT_STREQ(PlanesCollider::CheckSettings(ColliderFlag::kTemporalCoherence), kCoherenceNeedsFirstContact);
    EXPECT_EQ(SphereCollider::CheckSettings(ColliderFlag::kTemporalCoherence), nullptr);
}

template <typename Volume>
void expectCoherentQueriesMissNothing(const BaseModel& model, const Volume& start) {
    VolumeCollider<Volume> collider;
    int reused = 0;
    for (int step = 0; step < 100; ++step) {
        const Volume moved = start.transformed({{}, kAxisX * (0.004f * step)});
        const Triangles found = toSet(collider.Collide(moved, model, ColliderFlag::kTemporalCoherence));
        reused += collider.WasTemporalHit() ? 1 : 0;
        EXPECT_TRUE(std::ranges::includes(found, toSet(VolumeCollider<Volume>().Collide(moved, model))));
    }
    EXPECT_GT(reused, 50);
}

TEST(VolumeCollider, ReusesItsAnswerOnlyWhileThatStillHolds) {
    const Soup soup(300);
    HybridModel model;
    HybridModel other;
    ASSERT_TRUE(model.Build(soup.mesh, {}) && other.Build(soup.mesh, {}));
    expectCoherentQueriesMissNothing(model, PhSphere{{}, 1});
    expectCoherentQueriesMissNothing(model, PhCapsule{{-kAxisY, kAxisY}, 1});
    expectCoherentQueriesMissNothing(model, PhBox{{}, PhVec3(1), RandomGeometry().rotation()});
    expectCoherentQueriesMissNothing(model, PhBounds3{PhVec3(-1), PhVec3(1)});

    SphereCollider collider;
    const auto reuses = [&](float radius, const BaseModel& queried, PhFlags<ColliderFlag> flags = {}) {
        collider.Collide({{}, radius}, queried, flags | ColliderFlag::kTemporalCoherence);
        return collider.WasTemporalHit();
    };
    EXPECT_FALSE(reuses(1, model));
    EXPECT_FALSE(reuses(2, model)) << "the sphere has outgrown the cached one";
    EXPECT_FALSE(reuses(2, other));
    EXPECT_TRUE(reuses(3, other, ColliderFlag::kFirstContact));
    EXPECT_FALSE(reuses(2, other)) << "one triangle is not the whole answer";
}

}  // namespace
}  // namespace ph::test
