/*
 * Checks transforms in a hierarchy: the routes between local and world space, what reparenting
 * keeps, the search by path, and the repair of loaded data. World positions are compared with a
 * separate double precision calculation that walks from a transform up to its root. Several tests
 * repeat a round trip many times, so that a small error in one step grows beyond the tolerance.
 * The repair tests write an object to bytes, change the hierarchy, read the stale bytes back and
 * then run the consistency check, because reading can restore links that SetParent would have
 * refused.
 */
#include <ctime>
#include <random>

#include "engine/assets/TransferUtility.h"
#include "tests/base/MathMatchers.h"
#include "tests/engine/scene/SceneFixture.h"

namespace vexil {
namespace {

using Point = std::array<double, 3>;

/// The world position of a local point, in double precision and by Rodrigues' formula.
Vector3f ReferenceWorldPoint(const Transform* transform, const Vector3f& local) {
    const auto cross = [](const Point& a, const Point& b) {
        return Point{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
    };
    // The point is carried up one parent at a time: scaled, rotated and then moved at each level.
    // Another order would give a different place as soon as scale or rotation is present.
    Point p{local.x, local.y, local.z};
    for (; transform; transform = transform->GetParent()) {
        const Quaternionf& q = transform->GetLocalRotation();
        for (int i = 0; i < 3; ++i) p[i] *= transform->GetLocalScale()[i];
        // For a unit quaternion with vector part q, the rotated point is p + 2w(q x p) + 2 q x (q
        // x p). Both products are taken before p changes, so the sum can be written in place.
        const Point once = cross({q.x, q.y, q.z}, p);
        const Point twice = cross({q.x, q.y, q.z}, once);
        for (int i = 0; i < 3; ++i) p[i] += 2 * (q.w * once[i] + twice[i]) + transform->GetLocalPosition()[i];
    }
    return {static_cast<float>(p[0]), static_cast<float>(p[1]), static_cast<float>(p[2])};
}

class TransformTest : public SceneFixture {
protected:
    Transform& Add(const char* name, Transform* parent = nullptr) { return m_Engine.Spawn<Transform>(name, parent); }

    Vector3f RandomVector(float low, float high) {
        std::uniform_real_distribution<float> value(low, high);
        return {value(m_Random), value(m_Random), value(m_Random)};
    }

    // The angles are in radians, so 0 to 6 covers nearly a full turn about each axis.
    void Scatter(Transform& transform, const Vector3f& scale) {
        transform.SetLocalTRS(RandomVector(-5, 5), EulerToQuaternion(RandomVector(0, 6)), scale);
    }

    // A fixed seed, so that a failure can be repeated.
    std::mt19937 m_Random{7};
};

TEST_F(TransformTest, EveryRouteToWorldSpaceAgreesAsARandomHierarchyChanges) {
    // A new node hangs under one that already exists, so the random tree has no cycles.
    std::vector<Transform*> all{&Add("root")};
    while (all.size() < 20) all.push_back(&Add("node", all[m_Random() % all.size()]));

    for (int change = 0; change < 60; ++change) {
        const float factor = RandomVector(0.7f, 1.4f).x;
        // The four kinds of scale take turns: none, uniform, different for each axis, and mirrored
        // in y. Sizes stay between 0.7 and 1.4, so the inverse routes never divide by something
        // near zero.
        const Vector3f scales[] = {Vector3f::kOne, Vector3f::kOne * factor, RandomVector(0.7f, 1.4f), {factor, -1, 1}};
        Scatter(*all[m_Random() % all.size()], scales[change % 4]);

        // The whole tree is checked after a single change, so a value kept from before the change
        // would show up in the descendants.
        for (const Transform* transform : all) {
            const Vector3f local = RandomVector(-2, 2);
            const Vector3f world = ReferenceWorldPoint(transform, local);
            Matrix4x4f rigid, rest;
            float uniformScale = 0;
            transform->GetWorldMatrixAndUniformScale(rigid, uniformScale);
            transform->GetNonUniformScaleMatrix(rest);

            ASSERT_TRUE(IsNear(transform->GetLocalToWorldMatrixCopy().MultiplyPoint3(local), world, 1e-3f));
            // The world matrix comes in two parts: one with rotation, position and a uniform
            // scale, and one with what is left of the scale. The product must be the full matrix,
            // in this order.
            ASSERT_TRUE(IsNear((rigid * rest).MultiplyPoint3(local), world, 1e-3f));
            ASSERT_TRUE(IsNear(transform->TransformPointByChain(local), world, 1e-3f));
            ASSERT_TRUE(IsNear(transform->InverseTransformPoint(world), local, 1e-3f));
            ASSERT_TRUE(IsNear(transform->GetWorldToLocalMatrix().MultiplyPoint3(world), local, 1e-3f));
            ASSERT_NEAR(Magnitude(rigid.GetAxisX()), uniformScale, 1e-3f);
        }
    }
}

TEST_F(TransformTest, ClassifiesTheScaleOfAChain) {
    Transform& parent = Add("parent");
    Transform& child = Add("child", &parent);
    // Parent scale, child scale and the value returned for the child's chain. A deviation of
    // 0.00005 still counts as no scale. Two mirrors along the same axis cancel out, so the last
    // case gives 4 and not 12, but it is not taken for an unscaled chain.
    const std::tuple<Vector3f, Vector3f, uint32_t> cases[] = {{{1, 1, 1}, {1, 1.00005f, 1}, 1},
                                                              {{1, 1, 1}, {2, 2, 2}, 3},
                                                              {{2, 2, 2}, {1, 2, 1}, 4},
                                                              {{2, 2, 2}, {-1, -1, -1}, 12},
                                                              {{-1, 1, 1}, {-1, 1, 1}, 4}};
    for (const auto& [parentScale, childScale, kind] : cases) {
        parent.SetLocalScale(parentScale);
        child.SetLocalScale(childScale);
        Matrix4x4f matrix;
        EXPECT_EQ(child.GetLocalToWorldMatrix(matrix), kind) << parentScale << childScale;
    }
}

TEST_F(TransformTest, ReparentingKeepsTheWorldPoseAndTellsTheSubtree) {
    Probe& probe = Spawn("t");
    Transform& moved = TransformOf(probe);
    Transform& child = TransformOf(Spawn("c", &probe));
    Transform& newParent = Add("parent");
    Scatter(moved, {1, 2, 3});
    // A uniform scale, because a rotated parent with unequal axes would shear its children, and
    // then no local position, rotation and scale could reproduce the old world matrix.
    Scatter(newParent, {4, 4, 4});
    const Matrix4x4f before = child.GetLocalToWorldMatrixCopy();
    Probe::TakeJournal();

    EXPECT_TRUE(moved.SetParent(&newParent));
    EXPECT_TRUE(CompareApproximately(child.GetLocalToWorldMatrixCopy(), before, 1e-4f));
    // Each change is told to the moved transform first and then to its child.
    EXPECT_THAT(Probe::TakeJournal(),
                ElementsAre("t:OnTransformChanged 2", "c:OnTransformChanged 3", "t:OnTransformChanged 1",
                            "c:OnTransformChanged 1", "t:OnTransformChanged 11", "c:OnTransformChanged 11",
                            "t:OnTransformChanged 32", "c:OnTransformChanged 33"));

    // A transform can't go below its own descendant or itself. These refusals, and a turn about an
    // axis of zero length, change nothing and so send no message.
    EXPECT_FALSE(moved.SetParent(&child));
    EXPECT_FALSE(moved.SetParent(&moved));
    moved.RotateAround({0, 0, 0}, 1);
    EXPECT_THAT(Probe::TakeJournal(), IsEmpty());
    // Depth counts ancestors: the new parent is at 0, the moved transform at 1 and the child at 2.
    EXPECT_EQ(child.GetHierarchyDepth(), 2);
}

TEST_F(TransformTest, KeepsItsSizeThroughAnyNumberOfRides) {
    Transform& rider = Add("rider");
    Transform& passenger = Add("passenger", &rider);
    // The last two platforms are flat in at least one axis, so the rider's size can't be recovered
    // from its world matrix while it is aboard.
    for (const Vector3f& stretch : {Vector3f{4, 1, 1}, {1, 0.2f, 3}, {-4, 1, 1}, {0, 0, 0}, {2, 0, 1}}) {
        Transform& platform = Add("platform", &Add("ground"));
        platform.GetParent()->SetLocalTRS({1, 2, 3}, EulerToQuaternion({1, 0.3f, 0.5f}), {1, 2, 1});
        platform.SetLocalTRS({3, 2, 1}, EulerToQuaternion({0.4f, 2, 0.1f}), stretch);
        // Turned by 45 degrees, the rider doesn't line up with the platform's axes and is sheared
        // by an uneven stretch. It is a root here, and setting it anew keeps one stretch from
        // affecting the next.
        rider.SetLocalTRS({}, AngleAxis(kPi / 4, Vector3f::kZAxis), {1, 2, 0.5f});
        for (int ride = 0; ride < 100; ++ride) {
            ASSERT_TRUE(rider.SetParent(&platform));
            // On a flat platform the rider has no full world size to compare. Its size must still
            // come back when it leaves.
            if (stretch.x * stretch.y != 0) {
                ASSERT_TRUE(IsNear(rider.GetLossyScale(), {1, 2, 0.5f}, 1e-3f)) << stretch;
            }
            ASSERT_TRUE(rider.SetParent(nullptr));
        }
        EXPECT_TRUE(IsNear(rider.GetLocalScale(), {1, 2, 0.5f}, 1e-3f)) << stretch;
        EXPECT_TRUE(IsNear(passenger.GetLossyScale(), {1, 2, 0.5f}, 1e-3f)) << stretch;
    }
}

TEST_F(TransformTest, TheMirroredLimbsOfACharacterStayWhole) {
    // The last entry flips two axes, which is a half turn and not a mirror. The axes of each entry
    // are equally long, so the limbs are never sheared.
    for (const Vector3f& mirror : {Vector3f{-1, 1, 1}, {1, 1, -1}, {-2, -2, -2}, {-1, -1, 1}}) {
        Transform& body = Add("body");
        Transform& arm = Add("arm", &body);
        Transform& hand = Add("hand", &arm);
        body.SetLocalTRS({1, 2, 3}, EulerToQuaternion(RandomVector(0, 6)), mirror);
        const bool isMirrored = mirror.x * mirror.y * mirror.z < 0;
        for (int turn = 0; turn < 20; ++turn) {
            Scatter(arm, {1, 1, 1});
            Scatter(hand, {1, 2, 3});
            const Vector3f tip = hand.TransformPointByChain({1, 2, 3});
            // The signs of the mirror stay in the size: {-2, -2, -2} gives {-2, -4, -6}.
            const Vector3f size = Scale({1, 2, 3}, mirror);

            Matrix4x4f matrix;
            ASSERT_EQ((hand.GetLocalToWorldMatrix(matrix) & kScaleNegative) != 0, isMirrored);
            ASSERT_TRUE(IsNear(hand.GetLossyScale(), size, 1e-3f)) << mirror;
            // The pose that a collider on the hand builds on.
            const Vector3f placed = hand.GetWorldTRMatrix().MultiplyPoint3(Scale({1, 2, 3}, size));
            ASSERT_TRUE(IsNear(placed, tip, 1e-3f)) << mirror;

            // Writing back the rotation just read must change nothing, so the getter and the
            // setter have to treat a mirrored parent alike.
            const Quaternionf rotation = hand.GetRotation();
            hand.SetRotation(rotation);
            ASSERT_TRUE(IsNear(hand.TransformPointByChain({1, 2, 3}), tip, 1e-3f)) << mirror;

            hand.SetParent(nullptr);
            ASSERT_TRUE(IsNear(hand.TransformPointByChain({1, 2, 3}), tip, 1e-3f)) << mirror;
            hand.SetParent(&arm);
            ASSERT_TRUE(IsNear(hand.TransformPointByChain({1, 2, 3}), tip, 1e-3f)) << mirror;

            const Vector3f ahead = hand.TransformDirection(Vector3f::kZAxis);
            // The axis is not of unit length, and only its direction counts. The turn must go the
            // same way round in world space under a mirrored body, where a turn applied in local
            // space could run backwards.
            hand.RotateAround({0, 3, 0}, 0.5f);
            const Vector3f turned = RotateVectorByQuat(AngleAxis(0.5f, Vector3f::kYAxis), ahead);
            ASSERT_TRUE(IsNear(hand.TransformDirection(Vector3f::kZAxis), turned, 1e-3f)) << mirror;
        }
    }
}

TEST_F(TransformTest, StandsStillWhenItIsPutWhereItIs) {
    // The first two scales are so near 1 that a shortcut for unscaled parents might take them. If
    // only one of the getter and the setter ignored 1.00008, 10000 rounds would move 100 to about
    // 222.
    for (const float scale : {1.00008f, 0.99993f, 3.0f, 0.7f}) {
        Transform& parent = Add("parent");
        Transform& child = Add("child", &parent);
        parent.SetLocalScale(Vector3f::kOne * scale);
        child.SetPosition({100, 10, 1});
        for (int frame = 0; frame < 10000; ++frame) child.SetPosition(child.GetPosition());
        EXPECT_TRUE(IsNear(child.GetPosition(), {100, 10, 1}, 1e-4f)) << scale;

        // Far out, a scale of 1.00008 taken as 1 is off by 0.08, well above the tolerance.
        const Vector3f far{1000, 0, 0};
        EXPECT_TRUE(IsNear(parent.GetLocalToWorldMatrixCopy().MultiplyPoint3(far), far * scale, 1e-3f)) << scale;
        EXPECT_TRUE(IsNear(parent.GetWorldToLocalMatrix().MultiplyPoint3(far * scale), far, 1e-3f)) << scale;
    }
}

TEST_F(TransformTest, TheChildrenOfAFlatParentKeepFinitePlacesAndWhatItHides) {
    Transform& parent = Add("parent");
    Transform& child = Add("child", &parent);
    parent.SetLocalScale({2, 0, 1});
    child.SetPosition({4, 5, 6});
    // x is 4 / 2 and z is 6 / 1. A height of 5 can't be reached through a scale of 0, so y keeps
    // its old value instead of becoming infinite.
    EXPECT_EQ(child.GetLocalPosition(), (Vector3f{2, 0, 6}));
    EXPECT_EQ(child.GetWorldToLocalMatrix().MultiplyPoint3({4, 5, 6}), Vector3f::kZero);

    child.SetLocalPosition({1, 7, 2});
    Transform& grandchild = Add("grandchild", &child);
    grandchild.SetLocalPosition({0, 3, 0});
    // The child goes from world (2, 0, 2) to x = 6 and z = 8, which is 3 and 8 locally, and its
    // hidden 7 stays. The grandchild then starts from (6, 0, 8), so the order of the two matters:
    // its target x = 10 and z = 14 is 2 and 6 from the child.
    for (Transform* moved : {&child, &grandchild}) moved->SetPosition(moved->GetPosition() + Vector3f(4, 5, 6));
    EXPECT_EQ(child.GetLocalPosition(), (Vector3f{3, 7, 8}));
    EXPECT_EQ(grandchild.GetLocalPosition(), (Vector3f{2, 3, 6}));
    child.SetParent(nullptr);
    child.SetPosition({1, 1, 1});
    child.SetParent(&parent);
    // Coming from outside, the child has no hidden height to keep, so y becomes 0.
    EXPECT_EQ(child.GetLocalPosition(), (Vector3f{0.5f, 0, 1}));
}

TEST_F(TransformTest, ThousandsOfChildrenLeaveInAnyOrderWithoutDelay) {
    // Must be divisible by 3, so that the two passes below take different children.
    constexpr size_t kCount = 60000;
    Transform& parent = Add("parent");
    std::vector<Transform*> children;
    const std::clock_t beforeMaking = std::clock();
    while (children.size() < kCount) children.push_back(&Add("child", &parent));

    // From the front every third, from the back every third, then the rest from the front.
    const std::clock_t start = std::clock();
    for (size_t i = 0; i < kCount; i += 3) children[i]->SetParent(nullptr);
    for (size_t i = kCount; i > 0; i -= 3) children[i - 1]->SetParent(nullptr);
    ASSERT_EQ(parent.GetChildCount(), kCount / 3);
    // The first pass takes the indices 0, 3, 6 and so on, the second 59999, 59996 and so on. What
    // stays is 1, 4, 7 and so on, still in the order of making.
    for (size_t i = 0; i < kCount / 3; ++i) ASSERT_EQ(parent.GetChild(i), children[3 * i + 1]) << i;
    while (parent.GetChildCount() > 0) parent.GetChild(0)->SetParent(nullptr);
    // About as quick as making them; a search of the whole list for each takes far longer.
    EXPECT_LT(std::clock() - start, 20 * (start - beforeMaking));
}

TEST_F(TransformTest, TurnsAboutWorldAndParentAxes) {
    Transform& parent = Add("parent");
    Transform& child = Add("child", &parent);
    parent.SetLocalEulerAngles({0, 0, 90});

    // Even a very short axis counts as a direction. The turn is about the world's y axis, not the
    // y axis of the parent, which lies along the world's x axis. The angle is in radians, while
    // the Euler angles are in degrees.
    child.RotateAround({0, 1e-4f, 0}, kPi / 2);
    EXPECT_TRUE(IsNear(child.TransformDirection(Vector3f::kZAxis), Vector3f::kXAxis));
    child.SetLocalEulerAngles({90, 0, 0});
    child.RotateAroundLocal({0, 5, 0}, kPi / 2);
    EXPECT_TRUE(IsNear(child.GetLocalEulerAngles(), {90, 90, 0})) << "about the parent's axis, not its own";
}

TEST_F(TransformTest, FindsByPath) {
    Transform& play = Add("Play");
    Transform& er = Add("er", &play);
    Transform& gun = Add("gun", &er);
    // A second child with the name "er". The search follows the first match and doesn't go back to
    // try its twin, so this object isn't found by path.
    Add("onlyUnderTheTwin", &Add("er", &play));
    Transform& hidden = Add("hidden", &play);
    hidden.GetGameObject()->DeactivateComponents();

    // A path without a leading slash may begin at any level, one with a slash only at a root.
    // Names must match in full, and deactivated objects are passed over.
    const std::pair<const char*, Transform*> inWorld[] = {
        {"Play", &play},          {"Player", nullptr}, {"Plays", nullptr},
        {"/Play/er/gun", &gun},   {"er/gun", &gun},    {"/er", nullptr},
        {"Play/hidden", nullptr}, {"/", nullptr},      {"Play/er/onlyUnderTheTwin", nullptr}};
    for (const auto& [path, found] : inWorld) EXPECT_EQ(GameObject::Find(path), found) << path;

    // A search from a transform does find deactivated objects. Going up beyond the root gives
    // null.
    const std::pair<const char*, Transform*> fromEr[] = {{"gun", &gun},      {"Gun", nullptr},       {"..", &play},
                                                         {"../..", nullptr}, {"../hidden", &hidden}, {"/Play", &play}};
    for (const auto& [path, found] : fromEr) EXPECT_EQ(er.Find(path), found) << path;
}

TEST_F(TransformTest, AHierarchyHasALimitedDepthAlsoWhenItIsRead) {
    Transform* deepest = &Add("top");
    for (int depth = 1; depth < Transform::kMaxDepth; ++depth) {
        Transform& link = Add("link");
        // The exchange hands over the old end of the chain as the parent and makes the new link
        // the end. The chain ends at depth kMaxDepth - 1, so there is room for one more level.
        ASSERT_TRUE(link.SetParent(std::exchange(deepest, &link), Transform::Keep::kLocalPose));
    }
    Transform& parent = Add("parent");
    Transform& child = Add("child", &parent);

    // The parent itself would fit at kMaxDepth, but its child would be one too deep.
    EXPECT_FALSE(parent.SetParent(deepest));
    EXPECT_TRUE(m_Engine.log.Contains("the hierarchy would be too deep"));

    // All that hangs below counts.
    Transform& above = Add("above");
    parent.SetParent(&above);
    EXPECT_FALSE(above.SetParent(deepest->GetParent()));
    parent.SetParent(nullptr);

    std::vector<uint8_t> attached;
    // The bytes name the parent. By the time they are read back, the parent has moved to the
    // greatest depth, so the check has to detach the child and report it once.
    WriteObjectToVector(child, attached);
    child.SetParent(nullptr);
    ASSERT_TRUE(parent.SetParent(deepest));
    ReadObjectFromVector(child, attached);
    parent.CheckConsistency();
    child.CheckConsistency();
    EXPECT_EQ(parent.GetHierarchyDepth(), Transform::kMaxDepth);
    EXPECT_EQ(child.GetParent(), nullptr);
    EXPECT_EQ(m_Engine.log.Count("Transform has too many ancestors"), 1);
}

TEST_F(TransformTest, RepairBreaksCyclesAndDropsStrayChildren) {
    Transform& a = Add("a");
    Transform& b = Add("b", &a);
    Transform& gone = Add("gone", &b);
    b.EditLocalPosition() = {NAN, 2, INFINITY};
    std::vector<uint8_t> bAsChild;
    WriteObjectToVector(b, bAsChild);

    DestroyObjectWithChecks(gone.GetGameObject());
    // Clears the position, so that the 2 found at the end can only come from the stored bytes.
    b.SetLocalPosition({});
    b.SetParent(nullptr);
    a.SetParent(&b);
    // b now names a as its parent, while a still names b, and b lists a child that is gone. Since
    // b is checked first, its link is the one that is cut; a stays below it, though the stored
    // list doesn't mention a.
    ReadObjectFromVector(b, bAsChild);
    b.CheckConsistency();
    a.CheckConsistency();

    EXPECT_EQ(&a.GetRoot(), &b);
    EXPECT_EQ(b.GetChildCount(), 1u);
    EXPECT_EQ(b.GetLocalPosition(), (Vector3f{0, 2, 0}));
    EXPECT_EQ(m_Engine.log.Count("Transform child can't be loaded"), 1);
}

TEST_F(TransformTest, RepairKeepsTheStoredOrderOfChildrenInWhateverOrderItRuns) {
    Transform& parent = Add("parent");
    std::vector<Transform*> children;
    while (children.size() < 50) children.push_back(&Add("listed", &parent));
    // These bytes list 50 children. The one added afterwards still names the parent, so the repair
    // has to put it back, behind the listed ones.
    std::vector<uint8_t> withoutTheLast;
    WriteObjectToVector(parent, withoutTheLast);
    children.push_back(&Add("unlisted", &parent));

    std::vector<Transform*> order = children;
    order.push_back(&parent);
    for (int round = 0; round < 10; ++round) {
        ReadObjectFromVector(parent, withoutTheLast);
        // The parent may be checked before, between or after its children, and the order must come
        // out the same.
        std::ranges::shuffle(order, m_Random);
        for (Transform* transform : order) transform->CheckConsistency();

        ASSERT_EQ(parent.GetChildCount(), children.size());
        for (size_t i = 0; i < children.size(); ++i) ASSERT_EQ(parent.GetChild(i), children[i]) << i;
    }

    children.front()->SetParent(nullptr);
    for (Transform* child : children) child->CheckConsistency();
    EXPECT_EQ(parent.GetChildCount(), children.size() - 1) << "the others have moved up, and are listed once";
}

TEST_F(TransformTest, AMessageGoesDownTheHierarchyPastWhatItsReceiversDestroy) {
    Probe& root = Spawn("root");
    Probe& first = Spawn("first", &root);
    Probe& doomed = Spawn("doomed", &root);
    Spawn("leaf", &Spawn("last", &root));
    // Destroys a sibling that has not had the message yet, while the parent's children are being
    // visited.
    first.on["OnApplicationQuit"] = [&] { DestroyObjectWithChecks(doomed.GetGameObject()); };
    Probe::TakeJournal();

    TransformOf(root).SendMessageToHierarchy(messages::kOnApplicationQuit);
    std::vector<std::string> heard = Probe::TakeJournal();
    // The destruction leaves entries of its own in the journal, which don't matter here.
    std::erase_if(heard, [](const std::string& entry) { return !entry.ends_with("Quit"); });
    EXPECT_THAT(heard, ElementsAre("root:OnApplicationQuit", "first:OnApplicationQuit", "last:OnApplicationQuit",
                                   "leaf:OnApplicationQuit"));
}

}  // namespace
}  // namespace vexil
