/*
 * Checks the spring and damper effector between two bodies, or between a body and a fixed point:
 * its forces, what is left when a body is released, and how the scene lists and refuses effectors.
 * connect() builds the spring and also takes the deprecation warning out of the log, so that later
 * checks of reports do not meet it.
 */
#include "physics/api/effectors/PhEffector.h"
#include "tests/physics/api/joints/JointFixture.h"

namespace ph::test {
namespace {

class EffectorTest : public JointTest {
protected:
    /// 100 N/m either way about a length of 2, between the two centres.
    PhSpringAndDamperEffector& connect(PhActor* first, PhActor& second) {
        PhSpringAndDamperEffectorDesc desc;
        desc.body1 = first;
        desc.pos1 = first ? first->getGlobalPosition() : kPivot;
        desc.body2 = &second;
        desc.pos2 = second.getGlobalPosition();
        // Full push up to a length of 1, nothing at 2, full pull from 3 on and a straight line
        // between: 1.5 gives 50, and 9 no more than -100.
        static_cast<PhLinearSpring&>(desc) = {1, 2, 3, 100, 100};
        PhEffector* effector = scene->createEffector(desc);
        expectReport("PhScene::createSpringAndDamperEffector: spring/damper effector is deprecated!",
                     PhErrorCode::kWarning);
        return static_cast<PhSpringAndDamperEffector&>(*effector);
    }
};

TEST_F(EffectorTest, PushesAndPullsBothEndsUpToItsMaximum) {
    scene->setGravity({});
    for (const auto& [length, force] :
         {std::pair{0.5f, 100.0f}, {1.5f, 50.0f}, {2.0f, 0.0f}, {2.25f, -25.0f}, {9.0f, -100.0f}}) {
        const PhSphereShapeDesc bead(0.1f);
        PhActor& first = addBody(kPivot, bead);
        PhActor& second = addBody(kPivot + kAxisX * length, bead);
        PhEffector& effector = connect(&first, second);
        run(1);
        // One step from rest gives force * kDt for a mass of 1.
        EXPECT_THAT(second.getLinearVelocity(), IsNear(kAxisX * (force * kDt))) << length;
        EXPECT_THAT(first.getLinearVelocity(), IsNear(-second.getLinearVelocity()));
        scene->releaseEffector(effector);
        scene->releaseActor(first);
        scene->releaseActor(second);
    }
    EXPECT_EQ(scene->getNbEffectors(), 0u);
}

TEST_F(EffectorTest, AWeightSettlesAndKeepsHangingWhereAReleasedActorWas) {
    PhActor& hook = addKinematic(kPivot, kUnitBall);
    PhActor& weight = addBox({0, -2, 0});
    auto& effector = connect(&hook, weight);
    effector.setLinearDamper({-10, 10, 50, 50});
    run(100);
    scene->releaseActor(hook);
    run(100);
    // The spring yields 1 / 100 per unit of force, so the weight hangs kGravity / 100 below the
    // rest length of 2.
    EXPECT_THAT(offsetOf(weight), IsNear({0, -2 - kGravity / 100, 0}, 1e-3f));

    PhSpringAndDamperEffectorDesc saved;
    effector.saveToDesc(saved);
    // The end of the released hook has become a fixed point in the world, where the hook was.
    EXPECT_EQ(saved.body1, nullptr);
    EXPECT_EQ(saved.body2, &weight);
    EXPECT_THAT(saved.pos1, IsNear(kPivot));
    EXPECT_THAT(saved.pos2, IsNear(weight.getGlobalPosition()));
    EXPECT_EQ(saved.maxDamperStretchForce, 50);

    weight.putToSleep();
    // At a length just over 2 this spring would push with nearly 60 of its 100, but new settings
    // alone do not wake the body.
    effector.setLinearSpring({0, 5, 6, 100, 100});
    run(5);
    EXPECT_TRUE(weight.isSleeping());
}

TEST_F(EffectorTest, TheSceneListsThemAndRefusesWhatIsWrong) {
    PhEffector& effector = connect(nullptr, addBox({}));
    EXPECT_EQ(scene->getNextEffector(), &effector);
    EXPECT_EQ(scene->getNextEffector(), nullptr);

    PhSpringAndDamperEffectorDesc desc;
    desc.type = PhEffectorType{1};
    EXPECT_EQ(scene->createEffector(desc), nullptr);
    expectReport("PhScene::createEffector: invalid effector type!", PhErrorCode::kWarning);
    // The type is still wrong, yet the report names pos1: the description is checked before the
    // type.
    desc.pos1.x = NAN;
    EXPECT_EQ(scene->createEffector(desc), nullptr);
    expectFault("ApiScene::createEffector: desc.isValid() fails!", "pos1");
    EXPECT_EQ(scene->createSpringAndDamperEffector(desc), nullptr);
    expectFault("ApiScene::createSpringAndDamperEffector: desc.isValid() fails!", "pos1");

    // Another scene must refuse the effector and leave it in its own.
    sdk.createScene(describeScene())->releaseEffector(effector);
    expectReport("Scene::removeEffector: effector is not in the scene.", PhErrorCode::kInvalidOperation);
    EXPECT_EQ(scene->getNbEffectors(), 1u);
}

}  // namespace
}  // namespace ph::test
