/*
 * Checks the shape of mesh colliders through their effects: the height at which a ray from above
 * meets them, the notes that witnesses take, and the number of meshes that the SDK holds. The
 * shared pyramid makes heights easy to predict, as its surface is at 1 - |x| on the middle line.
 * Several tests change the vertices after a collider has taken them, so that a collider that cooks
 * again gives itself away by a new height.
 */
#include "engine/physics/colliders/MeshCollider.h"

#include <thread>

#include "engine/assets/BuiltinResources.h"
#include "engine/graphics/material/Material.h"
#include "engine/mesh/Mesh.h"
#include "engine/mesh/MeshFilter.h"
#include "engine/render/Primitives.h"
#include "engine/scene/lifetime/Cloning.h"
#include "engine/scene/lifetime/Destruction.h"
#include "physics/api/PhPhysicsSDK.h"
#include "physics/api/PhScene.h"
#include "tests/engine/physics/PhysicsFixture.h"

namespace vexil {
namespace {

// The engine of the base class is constructed before the members here, so a member initialiser can
// already create the mesh, and the constructor body then fills it.
class MeshColliders : public PhysicsFixture {
protected:
    /// An open pyramid of two materials: a square from -1 to 1 on the ground, and a tip at height 1.
    MeshColliders() {
        // Index 0 is the tip. Submesh 0 holds the sides towards -x and +z, submesh 1 those towards
        // +x and -z, so a ray at z = 0 and a positive x can hit only the second one.
        mesh.SetVertices(std::vector<Vector3f>{{0, 1, 0}, {-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}});
        mesh.SetSubMeshCount(2);
        mesh.SetTriangles(std::vector<uint32_t>{0, 1, 2, 0, 2, 3});
        mesh.SetTriangles(std::vector<uint32_t>{0, 3, 4, 0, 4, 1}, 1);
    }

    Thing AddMesh(const Vector3f& position, Motion motion = Motion::kStatic) {
        Thing thing = Add<MeshCollider>("Mesh", position, motion);
        Of(thing).SetSharedMesh(&mesh);
        return thing;
    }

    static MeshCollider& Of(const Thing& thing) { return static_cast<MeshCollider&>(thing.collider); }

    /// -1 where a ray from above hits nothing.
    static float HeightAt(float x) {
        // The ray starts at y = 10 and is 10 long, so it ends on the ground plane, and a surface
        // below y = 0 counts as no hit.
        RaycastHit hit;
        return GetPhysicsManager().Raycast({x, 10, 0}, {0, -1, 0}, 10, hit, ~0u) ? hit.point.y : -1;
    }

    static uint32_t CookedCount() {
        const ph::PhPhysicsSDK& sdk = GetPhysicsManager().GetScene().getPhysicsSDK();
        return sdk.getNbTriangleMeshes() + sdk.getNbConvexMeshes();
    }

    Mesh& mesh = CreateObject<Mesh>();
};

// The join makes the cooking on the thread finish before the main thread completes the load. Both
// colliders then have to use that one result, so the count stays at 1 although there are two of
// them.
TEST_F(MeshColliders, TakeTheFiltersMeshAndShareWhatTheLoadingThreadCooked) {
    mesh.SetMeshUsageFlags(kMeshCookTriangles);
    std::thread([this] { mesh.AwakeAfterThreadedLoad(); }).join();
    mesh.AwakeAfterLoad(AwakeMode::kLoadedOnThread);
    EXPECT_EQ(CookedCount(), 1u);

    GameObject& shown = engine.CreateGameObject("Shown");
    AddComponent<MeshFilter>(shown)->SetSharedMesh(&mesh);
    AddComponent<MeshCollider>(shown);
    AddMesh({5, 0, 0});
    EXPECT_NEAR(HeightAt(0.25f), 0.75f, 1e-5f);
    EXPECT_NEAR(HeightAt(5.5f), 0.5f, 1e-5f);
    EXPECT_EQ(CookedCount(), 1u);

    // With its tip at 3 the new pyramid gives 3 · 0.5 = 1.5 halfway down, while the collider at x
    // = 5 keeps the 0.5 of the vertices it was made from.
    mesh.SetVertices(std::vector<Vector3f>{{0, 3, 0}, {-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}});
    AddMesh({10, 0, 0});
    EXPECT_NEAR(HeightAt(10.5f), 1.5f, 1e-5f);
    EXPECT_NEAR(HeightAt(5.5f), 0.5f, 1e-5f);
}

TEST_F(MeshColliders, ComeWithThePrimitivePlane) {
    ProvideBuiltinResource("New-Plane.fbx", mesh);
    ProvideBuiltinResource("Default-Diffuse.mat", CreateObject<Material>());
    ASSERT_NE(CreatePrimitive(PrimitiveType::kPlane), nullptr);
    CleanupBuiltinResources();
    EXPECT_NEAR(HeightAt(0.25f), 0.75f, 1e-5f);
}

TEST_F(MeshColliders, FollowAnyScaleWithAMeshOfTheirOwn) {
    const Thing thing = AddMesh({});
    for (const bool convex : {false, true}) {
        Of(thing).SetConvex(convex);
        for (const Vector3f& scale : {Vector3f{2, 2, 2}, {4, 2, 1}, {-2, 3, 1}, {0, 0, 0}, {1.05f, 1, 1}, {1, 1, 1}}) {
            thing.transform.SetLocalScale(scale);
            // A scaled pyramid reaches |scale.x| to either side: (-2, 3, 1) gives 3 · (1 - 0.25) =
            // 2.25. For (1.05, 1, 1) it is about 0.524, far enough from 0.5 to show that so small
            // a change is not passed over. A scale of zero leaves nothing to hit.
            const float expected = scale.x == 0 ? -1 : scale.y * (1 - 0.5f / std::fabs(scale.x));
            EXPECT_NEAR(HeightAt(0.5f), expected, 1e-4f) << scale.x << ' ' << convex;
        }
    }
    // The last scale is one, where the shared meshes serve again. What was cooked for the other
    // scales must be released by then, which leaves one triangle mesh and one hull.
    EXPECT_EQ(CookedCount(), 2u) << "only the two shared ones are left";
}

// The parent mirrors x, so the plank is seen at 5 and rises to the left. Its upper face is 0.5 /
// cos 45° = √0.5 above its middle line, which makes 1 + √0.5 one metre left of the centre. The
// roof is turned by 45°, so 0.2 along x is only 0.2 · √0.5 across its side.
TEST_F(MeshColliders, LieWhereTheTurnedPartsOfAMirroredParentAreSeen) {
    Transform& body = *engine.CreateGameObject("Body").FindComponent<Transform>();
    body.SetLocalScale({-1, 1, 1});
    const Thing plank = Add<BoxCollider>("Plank", {-5, 0, 0}, Motion::kStatic, &body);
    plank.transform.SetLocalTRS({-5, 0, 0}, AngleAxis(kPi / 4, Vector3f::kZAxis), {4, 1, 1});
    const Thing roof = AddMesh({});
    roof.transform.SetParent(&body, Transform::Keep::kLocalPose);
    roof.transform.SetLocalTRS({-10, 0, 0}, AngleAxis(kPi / 4, Vector3f::kYAxis), {1, 1, 1});

    // In its parent the plank rises to the right.
    EXPECT_NEAR(HeightAt(4), 1 + std::sqrt(0.5f), 1e-4f);
    EXPECT_NEAR(HeightAt(5.5f), -0.5f + std::sqrt(0.5f), 1e-4f);
    EXPECT_NEAR(HeightAt(10.2f), 1 - 0.2f * std::sqrt(0.5f), 1e-4f);
}

// The new vertices serve as a marker. The shape cooked first has its tip at 1 + 2 · 1 = 3 after
// the move; had the move cooked it again, the tip would be at 1 + 2 · 3 = 7, as it is once the
// mesh is set anew.
TEST_F(MeshColliders, AreNotCookedAgainForAMoveOrATurn) {
    const Thing thing = AddMesh({});
    thing.transform.SetLocalScale({30, 2, 1});
    Step();
    mesh.SetVertices(std::vector<Vector3f>{{0, 3, 0}, {-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}});
    thing.transform.SetLocalTRS({7, 1, 0}, AxisAngleToQuaternionSafe({0, 1, 0}, 0.7f), {30, 2, 1});
    EXPECT_NEAR(HeightAt(7), 3, 1e-3f);

    Of(thing).SetSharedMesh(&mesh);
    EXPECT_NEAR(HeightAt(7), 7, 1e-3f);
}

// The original's own mesh is changed only after the copy was made. Switching the copy off and on
// must not bring in the new tip, which would give 1.5 instead of 0.5.
TEST_F(MeshColliders, OfACopyKeepTheShapeThatTheOriginalHad) {
    GameObject& hill = engine.CreateGameObject("Hill");
    auto* filter = AddComponent<MeshFilter>(hill);
    filter->SetSharedMesh(&mesh);
    Mesh& own = filter->GetInstantiatedMesh();
    AddComponent<MeshCollider>(hill);
    auto& copy = static_cast<GameObject&>(*CloneObjectAt(hill, {5, 0, 0}, {}));

    own.SetVertices(std::vector<Vector3f>{{0, 3, 0}, {-1, 0, -1}, {-1, 0, 1}, {1, 0, 1}, {1, 0, -1}});
    copy.DeactivateComponents();
    copy.Activate();
    EXPECT_NEAR(HeightAt(5.5f), 0.5f, 1e-5f);
}

// A mesh is lost here in three ways: set to null, emptied, and destroyed. Destroying it must also
// reach colliders that still use it, among them the scaled one at x = 5.
TEST_F(MeshColliders, GoWithTheirMesh) {
    AddMesh({});
    AddMesh({5, 0, 0}).transform.SetLocalScale({2, 2, 2});
    const Thing other = AddMesh({10, 0, 0});
    Step();
    Of(other).SetSharedMesh(nullptr);
    EXPECT_EQ(HeightAt(10.5f), -1);
    mesh.Clear();
    Of(other).SetSharedMesh(&mesh);
    EXPECT_EQ(HeightAt(10.5f), -1) << "nothing is left of it";
    DestroyObjectWithChecks(&mesh);
    EXPECT_EQ(HeightAt(0.5f), -1);
    EXPECT_EQ(HeightAt(5.5f), -1);
    EXPECT_EQ(CookedCount(), 0u);
}

// The corners of the sheet are ordered so that their cross product points up. The pyramid has its
// base at its origin, so it rests at minus the 0.05 that the two skins allow.
TEST_F(MeshColliders, AHullLandsOnAMovingSheetOfTriangles) {
    Mesh& sheet = CreateObject<Mesh>();
    sheet.SetVertices(std::vector<Vector3f>{{-9, 0, -9}, {0, 0, 9}, {9, 0, -9}});
    sheet.SetTriangles(std::vector<uint32_t>{0, 1, 2});
    const Thing platform = Add<MeshCollider>("Platform", {}, Motion::kKinematic);
    Of(platform).SetSharedMesh(&sheet);

    const Thing rock = AddMesh({0, 1, 0}, Motion::kDynamic);
    Of(rock).SetConvex(true);
    Step(100);
    EXPECT_NEAR(rock.transform.GetPosition().y, -0.05f, 0.02f);
    EXPECT_THAT(rock.witness.Take(), testing::ElementsAre("OnCollisionEnter Platform"));
}

// The volumes that the waves enclose nearly cancel out, and are no measure of how easily the carpet turns.
TEST_F(MeshColliders, OfAWavyCarpetFlingNothingAway) {
    constexpr uint32_t kCells = 8;
    Add<BoxCollider>("Floor", {0, -5, 0}, Motion::kStatic).transform.SetLocalScale({100, 10, 10});
    for (int carpet = 0; carpet < 8; ++carpet) {
        std::vector<Vector3f> vertices;
        std::vector<uint32_t> triangles;
        for (uint32_t row = 0; row <= kCells; ++row) {
            for (uint32_t column = 0; column <= kCells; ++column) {
                const float x = static_cast<float>(column) / 4 - 1;
                const float z = static_cast<float>(row) / 4 - 1;
                vertices.push_back({x, 0.2f * std::sin(5 * x + 3 * z + carpet), z});
                const uint32_t here = row * (kCells + 1) + column;
                const uint32_t next = here + kCells + 1;
                // The last row and column add vertices but begin no cell, so the vertex is stored
                // before this check. Cell 0 becomes the triangles 0, 9, 10 and 0, 10, 1.
                if (row == kCells || column == kCells) continue;
                triangles.insert(triangles.end(), {here, next, next + 1, here, next + 1, here + 1});
            }
        }
        Mesh& sheet = CreateObject<Mesh>();
        sheet.SetVertices(vertices);
        sheet.SetTriangles(triangles);
        const float place = 5 * static_cast<float>(carpet);
        const Thing crate = Add<BoxCollider>("Crate", {place, 0.5f, 0}, Motion::kDynamic);
        Of(Add<MeshCollider>("Carpet", {place + 0.3f, 2, 0.2f}, Motion::kDynamic)).SetSharedMesh(&sheet);
        Step(100);
        EXPECT_LT(Magnitude(crate.transform.GetPosition() - Vector3f{place, 0.45f, 0}), 0.5f) << carpet;
    }
}

TEST_F(MeshColliders, StayInTouchWhileTheirScaleChanges) {
    // A storm closes in on a rock that swells on its way out.
    const Thing storm = AddMesh({}, Motion::kStatic);
    Of(storm).SetConvex(true);
    storm.collider.SetTrigger(true);
    storm.transform.SetLocalScale({20, 20, 20});
    const Thing rock = AddMesh({5, 0.5f, 0}, Motion::kKinematic);
    Of(rock).SetConvex(true);
    // The two overlap until the last round. At size 4 the storm reaches to 3.5 at the height of
    // 0.5, and the rock begins at 5 - 1.8 = 3.2; at size 3 these are 2.5 and 3.15. The rescaling
    // before that must cause no second enter and no early exit.
    for (int size = 20; size > 2; --size) {
        storm.transform.SetLocalScale(Vector3f::kOne * static_cast<float>(size));
        rock.transform.SetLocalScale(Vector3f::kOne * (2 - static_cast<float>(size) / 20));
        Step();
    }
    EXPECT_THAT(storm.witness.Take(), testing::ElementsAre("OnTriggerEnter Mesh", "OnTriggerExit Mesh"));
    // Or comes back, and is over at once.
    for (const float size : {20.0f, 1.0f}) {
        storm.transform.SetLocalScale(Vector3f::kOne * size);
        Step(100);
    }
    EXPECT_THAT(storm.witness.Take(), testing::ElementsAre("OnTriggerEnter Mesh", "OnTriggerExit Mesh"));

    // A hill rises under a crate.
    const Thing hill = AddMesh({50, 0, 0}, Motion::kStatic);
    const Thing crate = Add<BoxCollider>("Crate", {50, 1.5f, 0}, Motion::kDynamic);
    Step(50);
    // The crate lies on the tip, which rises by 0.01 a step; the contact has to last through 50
    // changes of the shape.
    for (int step = 0; step < 50; ++step) {
        hill.transform.SetLocalScale(Vector3f::kOne * (1 + static_cast<float>(step) / 100));
        Step();
    }
    EXPECT_THAT(crate.witness.Take(), testing::ElementsAre("OnCollisionEnter Mesh"));
    hill.transform.SetLocalScale(Vector3f::kOne / 2);
    Step();
    EXPECT_THAT(crate.witness.Take(), testing::ElementsAre("OnCollisionExit Mesh"));
}

/// A toy loop, built ten times as large so that things are not too small, with gravity to match.
TEST_F(MeshColliders, HoldWhatRacesRoundALoopUnderTenfoldGravity) {
    constexpr float kRadius = 2;
    constexpr float kBallRadius = 0.3f;
    constexpr float kSpeed = 36;
    constexpr uint32_t kSides = 96;
    std::vector<Vector3f> vertices;
    std::vector<uint32_t> triangles;
    for (uint32_t i = 0; i < kSides; ++i) {
        const float angle = 2 * kPi * static_cast<float>(i) / kSides;
        for (const float z : {-1.0f, 1.0f})
            vertices.push_back({kRadius * std::sin(angle), -kRadius * std::cos(angle), z});
        const uint32_t a = 2 * i;
        // The remainder joins the last side to the first: for i = 95, b is 0.
        const uint32_t b = 2 * ((i + 1) % kSides);
        triangles.insert(triangles.end(), {a, a + 1, b + 1, a, b + 1, b});
    }
    mesh.Clear();
    mesh.SetVertices(vertices);
    mesh.SetTriangles(triangles);
    AddMesh({});

    Thing ball = Add<SphereCollider>("Ball", {0, kBallRadius - kRadius, 0}, Motion::kDynamic);
    static_cast<SphereCollider&>(ball.collider).SetRadius(kBallRadius);
    Step();
    // A script may set it when the ball already lies there.
    GetPhysicsManager().SetGravity({0, -98.1f, 0});
    ball.body->SetVelocity({kSpeed, 0, 0});
    // This is rolling without sliding: 36 / 0.3 = 120 rad/s, negative because a ball that moves to
    // the right turns clockwise.
    ball.body->SetAngularVelocity({0, 0, -kSpeed / kBallRadius});
    float highest = -kRadius;
    for (int step = 0; step < 30; ++step) {
        Step();
        const Vector3f position = ball.transform.GetPosition();
        // In one step of 0.02 s the ball covers 0.72, more than its diameter, so it could pass the
        // thin wall between two steps.
        ASSERT_LT(Magnitude(position), kRadius) << "in step " << step;
        highest = std::max(highest, position.y);
    }
    EXPECT_GT(highest, kRadius - 1.5f * kBallRadius);
}

TEST_F(MeshColliders, AreNoticedByAFlatTrigger) {
    Thing beam = Add<BoxCollider>("Beam", {}, Motion::kStatic);
    static_cast<BoxCollider&>(beam.collider).SetSize({5, 0, 5});
    beam.collider.SetTrigger(true);
    for (const bool convex : {false, true}) {
        Of(AddMesh({0, 1, 0}, Motion::kDynamic)).SetConvex(convex);
        Step(100);
        EXPECT_THAT(beam.witness.Take(), testing::ElementsAre("OnTriggerEnter Mesh", "OnTriggerExit Mesh")) << convex;
    }
}

TEST_F(MeshColliders, AndFlatFloorsAreNoticedByAHull) {
    const Thing cone = AddMesh({0, 5, 0}, Motion::kKinematic);
    Of(cone).SetConvex(true);
    cone.collider.SetTrigger(true);
    AddMesh({0, -1, 0}, Motion::kStatic);
    const Thing floor = Add<BoxCollider>("Floor", {20, 0, 0}, Motion::kStatic);
    static_cast<BoxCollider&>(floor.collider).SetSize({9, 0, 9});
    for (const auto& [x, name] : {std::pair{0.0f, "Mesh"}, {20.0f, "Floor"}}) {
        // It is 1 high, and first stays below.
        for (const auto& [y, touches] : {std::pair{-1.1f, false}, {-0.5f, true}, {1.1f, false}}) {
            cone.transform.SetPosition({x, y, 0});
            Step(2);
            // Take empties only the notes. The stays are reset by the exchange below, so they
            // cover all three steps since the cone was moved, and a single late stay would be
            // noticed.
            cone.witness.Take();
            Step();
            EXPECT_EQ(std::exchange(cone.witness.stays, 0) > 0, touches) << name << ' ' << y;
        }
    }
}

}  // namespace
}  // namespace vexil
