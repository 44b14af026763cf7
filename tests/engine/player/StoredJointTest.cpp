/*
 * Writes a bundle with a hinged gate and a kinematic post, plays it for 100 frames and checks that
 * the joint came back from storage with its body, anchor, axis and limits, then changes the level
 * and checks that no joint stays in the physics scene.
 */
#include "engine/physics/HingeJoint.h"
#include "engine/physics/PhysicsManager.h"
#include "engine/physics/Rigidbody.h"
#include "engine/scene/Transform.h"
#include "engine/settings/BuildSettings.h"
#include "physics/api/PhScene.h"
#include "tests/engine/player/PlayerFixture.h"

namespace vexil {
namespace {

using StoredJointTest = PlayerFixture;

TEST_F(StoredJointTest, AHingeWorksFromALevelAndLeavesWithIt) {
    ASSERT_TRUE(Start([](BundleAuthor& bundle) {
        GetBuildSettings().levels = {"Levels/Gate.level", "Levels/Empty.level"};
        bundle.AddGameObject("level0", "nothing");

        // The hinge is stored before either of its bodies.
        GameObject& gate = bundle.AddGameObject("mainData", "gate");
        HingeJoint& hinge = bundle.AddComponent<HingeJoint>("mainData", gate);
        bundle.AddComponent<Rigidbody>("mainData", gate);
        Rigidbody& post = bundle.AddComponent<Rigidbody>("mainData", bundle.AddGameObject("mainData", "post"));
        // The post has to stay put, since the gate hangs from it.
        post.SetKinematic(true);

        hinge.SetConnectedBody(&post);
        hinge.SetAnchor({-1, 0, 0});
        hinge.SetAxis(Vector3f::kZAxis);
        hinge.SetLimits({-30, 0});
        hinge.SetUseLimits(true);
    }));
    for (int frame = 0; frame < 100; ++frame) RunFrame();

    const auto& hinge = static_cast<const HingeJoint&>(*Object::FindObjectsOfClass(ClassID::kHingeJoint).at(0));
    EXPECT_EQ(hinge.GetConnectedBody()->GetName(), "post");
    EXPECT_NEAR(hinge.GetAngle(), -30, 0.5f);
    // The gate turns about an anchor one unit to its left, so at -30 degrees its centre has
    // dropped by sin(30) = 0.5.
    EXPECT_NEAR(hinge.FindComponent<Transform>()->GetPosition().y, -0.5f, 0.02f);

    ChangeLevel(1);
    EXPECT_EQ(GetPhysicsManager().GetScene().getStats().joints.peak, 0);
}

}  // namespace
}  // namespace vexil
