/*
 * Moves a ball over a triangle mesh of three pages and checks which pages are mapped and when the
 * pair of ball and mesh is in notification mode. A fixture builds the hardware scene and steps it
 * once; the tests then map pages, move the ball or change the shape, and compare. Some effects
 * show at once and others a step later, so the steps between a change and its check matter.
 */
#include "physics/scene/meshes/PageBoundsInteraction.h"
#include "physics/scene/meshes/TriangleMeshShape.h"
#include "tests/physics/scene/CoreWorld.h"
#include "tests/physics/support/CookedMeshes.h"
#include "tests/physics/support/ReportLog.h"

namespace ph {
namespace {

using testing::ElementsAre;

/// A floor of 12 x 12 in three pages along x, in a hardware scene, with a ball over the first.
class PagedFloor {
public:
    explicit PagedFloor(PhMeshPagingMode mode) {
        // The pages must be in the mesh before the shape below is made from it. They span x from 0
        // to 4, 4 to 8 and 8 to 12.
        for (const float x : {0.0f, 4.0f, 8.0f}) mesh->pages.push_back({{{x, 0, 0}, {x + 4, 0, 12}}});
        shape = static_cast<TriangleMeshShape*>(
            &world.addStatic({.geometry = TriangleMeshGeometry{mesh.get(), {}, mode}}).shape());
        ball = &world.addBody({2, 0.45f, 6}, {.geometry = kUnitBall}, restless());
        world.run();
    }

    MeshPages& pages() { return shape->getPages(); }

    std::vector<bool> loaded() {
        return {pages().isPageInstanceMapped(0), pages().isPageInstanceMapped(1), pages().isPageInstanceMapped(2)};
    }

    /// The end of an overlap is heard of a step later.
    void moveBallTo(float x) {
        ball->body().setGlobalPosition({x, 0.45f, 6});
        world.run(2);
    }

    const PageBoundsInteraction& pair() const {
        // Throws std::bad_cast if the ball's first interaction is not with a paged mesh; the list
        // must not be empty.
        return dynamic_cast<const PageBoundsInteraction&>(*ball->shape().getInteractions().front());
    }

    // Declared before the world and so destroyed after it, since the shape refers to the mesh by
    // raw pointer.
    std::unique_ptr<TriangleMesh> mesh = test::makeTriangleMesh(test::gridMesh(12));
    CoreWorld world{{.gravity = {0, -kGravity, 0}, .hardwareScene = true}};
    TriangleMeshShape* shape;
    PhActor* ball;

private:
    static BodyDesc restless() {
        BodyDesc desc;
        desc.wakeCounter = 100;
        return desc;
    }
};

TEST(MeshPages, AutomaticPagingKeepsWhatAShapeOrTheUserNeeds) {
    PagedFloor floor(PhMeshPagingMode::kAutomatic);
    EXPECT_THAT(floor.loaded(), ElementsAre(true, true, true));
    floor.moveBallTo(6);
    // Page 0 goes when the ball leaves it. Page 2, which the ball has not reached yet, stays.
    EXPECT_THAT(floor.loaded(), ElementsAre(false, true, true));

    EXPECT_TRUE(floor.pages().mapPageInstance(1));
    // The user's claim on page 1 outlasts the ball's, which ends here.
    floor.moveBallTo(2);
    EXPECT_THAT(floor.loaded(), ElementsAre(true, true, true));
    floor.pages().unmapPageInstance(1);
    EXPECT_THAT(floor.loaded(), ElementsAre(true, true, true));
    floor.world.run();
    EXPECT_THAT(floor.loaded(), ElementsAre(true, false, true));
    EXPECT_NEAR(floor.ball->position().y, 0.45f, 0.01f);

    // A use that begins before the page has gone keeps it; a shape that leaves the scene gives its pages up.
    floor.pages().mapPageInstance(2);
    floor.pages().unmapPageInstance(2);
    floor.moveBallTo(10);
    EXPECT_THAT(floor.loaded(), ElementsAre(false, false, true));
    floor.ball->core->release();
    floor.world.run();
    EXPECT_THAT(floor.loaded(), ElementsAre(false, false, false));
    // The three pages have the indices 0 to 2.
    EXPECT_FALSE(floor.pages().mapPageInstance(3));
}

TEST(MeshPages, APairFallsBackWhileAPageUnderItIsMissingUnlessPagingIsManual) {
    for (const PhMeshPagingMode mode : {PhMeshPagingMode::kManual, PhMeshPagingMode::kFallback}) {
        PagedFloor floor(mode);
        const bool fallsBack = mode == PhMeshPagingMode::kFallback;
        floor.pages().unmapPageInstance(1);
        EXPECT_THAT(floor.loaded(), ElementsAre(true, false, true));
        EXPECT_FALSE(floor.pair().isInNotificationMode());

        floor.moveBallTo(6);
        EXPECT_EQ(floor.pair().isInNotificationMode(), fallsBack);
        floor.pages().mapPageInstance(1);
        // Mapping the page under the ball ends the fallback without a step.
        EXPECT_FALSE(floor.pair().isInNotificationMode());
        floor.pages().unmapPageInstance(1);
        EXPECT_EQ(floor.pair().isInNotificationMode(), fallsBack);
        floor.moveBallTo(10);
        EXPECT_FALSE(floor.pair().isInNotificationMode());
        // Each move sets the height again, so this covers the two steps since the last one.
        EXPECT_NEAR(floor.ball->position().y, 0.45f, 0.01f);
    }
}

TEST(MeshPages, FollowTheirShapeItsFilterAndItsTriggerFlags) {
    PagedFloor floor(PhMeshPagingMode::kManual);
    // The shift puts the ball at 2 + 8 = 10 in the space of the mesh, over page 2.
    floor.shape->setLocalPosition({-8, 0, 0});
    floor.world.run(2);
    EXPECT_TRUE(floor.pair().overlapsPage(2) && !floor.pair().overlapsPage(0));

    for (const PhShapeFlag flag : {PhShapeFlag::kDisableCollision, PhShapeFlag::kTrigger}) {
        floor.shape->setFlags(flag);
        floor.world.run();
        // A trigger holds no pages, while a shape with collision disabled keeps all three.
        EXPECT_THAT(floor.loaded(), testing::Each(flag != PhShapeFlag::kTrigger));
        floor.shape->setFlags({});
        floor.world.run();
        EXPECT_THAT(floor.loaded(), testing::Each(true));
        EXPECT_TRUE(floor.pair().overlapsPage(2));
    }
}

TEST(MeshPages, ExistOnlyInAHardwareSceneWhichMissesThem) {
    test::LoggingFoundation log;
    const std::unique_ptr<TriangleMesh> mesh = test::makeTriangleMesh(test::gridMesh(2));
    CoreWorld hardware({.hardwareScene = true});
    const PhActor& actor = hardware.addStatic({.geometry = TriangleMeshGeometry{mesh.get()}});
    const std::string address = (std::ostringstream() << actor.firstShape).str();
    EXPECT_THAT(log.take(),
                ElementsAre(testing::Field(&test::Report::message, testing::HasSubstr(address + "), but no pages"))));

    mesh->pages.push_back({mesh->getBounds()});
    CoreWorld software;
    Shape& shape = software.addStatic({.geometry = TriangleMeshGeometry{mesh.get()}}).shape();
    // Page 0 is in the mesh by now, but a software scene refuses to map it.
    EXPECT_FALSE(static_cast<TriangleMeshShape&>(shape).getPages().mapPageInstance(0));
}

}  // namespace
}  // namespace ph
