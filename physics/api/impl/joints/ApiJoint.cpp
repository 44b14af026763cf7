/*
 * Implements the calls that the kinds of joint share. A change typically takes the scene's write
 * lock, waits for the running step, refuses a broken joint or a bad argument with a report, alters
 * the core joint and wakes its actors; some setters leave out a few of these stages. Getters read
 * the core joint without a lock. Anchors and axes are stored as one local frame per side, whose x
 * axis is the normal and whose z axis is the joint axis.
 */
#include "physics/api/impl/joints/ApiJoint.h"

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/compartments/SceneManager.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/math/Frames.h"
#include "physics/scene/Parameters.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {
namespace {

/// The frame whose z axis is `axis`, and whose x axis is as near to `normal` as it can be.
PhQuat orientationOf(const PhVec3& normal, const PhVec3& axis) {
    const PhVec3 z = axis.unit();
    // The cross product drops the part of the normal that lies along z: for axis (0,0,1) and
    // normal (1,0,1), y is (0,1,0) and x becomes (1,0,0). The normal must not be parallel to the
    // axis, or no y direction is left.
    const PhVec3 y = cross(z, normal).unit();
    return PhMat33::fromColumns(cross(y, z), y, z).toQuat().unit();
}

}  // namespace

CoreJointDesc ApiJoint::buildCoreDesc(const PhJointDesc& desc) {
    // Copies just the part of the descriptor that is common to the kinds of joint; bodies and
    // frames are filled in below.
    CoreJointDesc core{static_cast<const CommonJointSettings&>(desc)};
    for (const int side : {0, 1}) {
        // A null actor leaves its side without a body, but the side still gets its local frame.
        core.bodies[side] = desc.actor[side] ? ApiActor::coreOf(*desc.actor[side]).getBody() : nullptr;
        core.localFrames[side] = {orientationOf(desc.localNormal[side], desc.localAxis[side]), desc.localAnchor[side]};
    }
    return core;
}

ApiJoint::ApiJoint(ApiScene& owner, std::unique_ptr<Joint> core, const PhJointDesc& desc)
    : coreJoint(std::move(core)), scene(owner) {
    // The core joint keeps a way back to this object, which must therefore stay at its address;
    // copying is deleted in the class.
    coreJoint->setPhJoint(this);
    initFromDesc(desc);
}

void ApiJoint::initFromDesc(const PhJointDesc& desc) {
    userData = desc.userData;
    // Only the pointer is kept, so the caller's string must outlive its use here. The same holds
    // for setName.
    name = desc.name;
    wakeActors();
}

void ApiJoint::saveCommonToDesc(PhJointDesc& desc) const {
    static_cast<CommonJointSettings&>(desc) = common();
    desc.userData = userData;
    desc.name = name;
    desc.actor = getActors();
    for (const int side : {0, 1}) {
        const PhPose& frame = coreJoint->getLocalFrame(side);
        desc.localAnchor[side] = frame.p;
        // Undoes orientationOf, except that the normal comes back perpendicular to the axis: a
        // normal of (1,0,1) given with axis (0,0,1) is saved as (1,0,0).
        desc.localNormal[side] = frame.rotate(kAxisX).unit();
        desc.localAxis[side] = frame.rotate(kAxisZ).unit();
    }
}

void ApiJoint::wakeActors() const {
    for (PhActor* actor : getActors()) {
        if (actor) ApiActor::coreOf(*actor).wakeOnChange();
    }
}

// The wait comes after the lock and is skipped when the lock is refused. The caller must test the
// guard and keep it in scope while it changes the joint, since the lock goes with it.
WriteLockGuard ApiJoint::lockForWriting(Operation operation) const {
    WriteLockGuard guard(scene.getWriteMutex(), operation);
    if (guard) scene.getSceneManager().waitForStepOf(coreJoint->getScene());
    return guard;
}

bool ApiJoint::refusesBroken(const char* classWord, Operation operation, const char* reason) const {
    if (coreJoint->isBroken()) reportRefusal(classWord, operation, reason);
    return coreJoint->isBroken();
}

// The tests run from broken joint to invalid descriptor to foreign actor, and the first that fails
// makes the one report. A null actor passes the last test. Scenes are compared by their core
// scene, not by the ApiScene.
bool ApiJoint::refusesDesc(const char* classWord, const PhJointDesc& desc) const {
    if (refusesBroken(classWord, "loadFromDesc")) return true;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc(classWord, "loadFromDesc", "desc.isValid() fails!", fault);
        return true;
    }
    const bool isElsewhere = std::ranges::any_of(desc.actor, [this](PhActor* actor) {
        return actor && &ApiActor::coreOf(*actor).getCoreScene() != &coreJoint->getScene();
    });
    if (isElsewhere) reportRefusal(classWord, "loadFromDesc", "the actors must be in the joint's scene!");
    return isElsewhere;
}

PhScene& ApiJoint::getScene() const {
    return scene;
}

std::array<PhActor*, 2> ApiJoint::getActors() const {
    const auto [body0, body1] = coreJoint->getBodies();
    // Actors are found through the bodies, so a side without a body gives null.
    return {body0 ? body0->getOwner() : nullptr, body1 ? body1->getOwner() : nullptr};
}

void ApiJoint::setName(const char* newName) {
    if (const auto guard = lockForWriting("setName")) name = newName;
}

void ApiJoint::setGlobalAnchor(const PhVec3& point) {
    const auto guard = lockForWriting("setGlobalAnchor");
    if (!guard || refusesBroken("Joint", "setGlobalAnchor")) return;
    if (!point.isFinite()) return reportRefusal("Joint", "setGlobalAnchor", "the point must be finite!");
    for (const int side : {0, 1}) {
        // The same world point is expressed in the frame of each side, which makes both anchors
        // meet there. For an unrotated actor at (1,0,0), the point (3,0,0) becomes (2,0,0). The
        // published poses are also those that getGlobalAnchor reads.
        const PhPose pose = actorPoseOf(coreJoint->getBodies()[side], PoseView::kPublished);
        coreJoint->setLocalAnchor(side, pose.inverseTransform(point));
    }
    wakeActors();
}

void ApiJoint::setGlobalAxis(const PhVec3& direction) {
    const auto guard = lockForWriting("setGlobalAxis");
    if (!guard || refusesBroken("Joint", "setGlobalAxis")) return;
    const PhVec3 axis = direction.unit();
    // Tested after scaling to unit length and written as a negation, so that NaN is refused along
    // with a zero vector.
    if (!(axis.lengthSquared() > 0)) return reportRefusal("Joint", "setGlobalAxis", "the axis must have a direction!");

    // The caller gives no normal, so a perpendicular one is picked. Both sides get this same world
    // orientation, which lines up their frames in the present pose.
    const PhQuat orientation = orientationOf(PhBuildPerpendicularAxes(axis).second, axis);
    for (const int side : {0, 1}) {
        const PhPose pose = actorPoseOf(coreJoint->getBodies()[side], PoseView::kPublished);
        // The conjugate takes the world orientation into the actor's own frame.
        coreJoint->setLocalOrientation(side, (pose.q.conjugate() * orientation).unit());
    }
    wakeActors();
}

void ApiJoint::setBreakable(float maxForce, float maxTorque) {
    const auto guard = lockForWriting("setBreakable");
    if (!guard || refusesBroken("Joint", "setBreakable")) return;
    // Written as a negation so that NaN is refused too; zero and infinity pass.
    if (!(maxForce >= 0 && maxTorque >= 0))
        return reportRefusal("Joint", "setBreakable", "maxForce should be nonnegative!");
    coreJoint->setBreakable(maxForce, maxTorque);
    wakeActors();
}

void ApiJoint::setSolverExtrapolationFactor(float factor) {
    const auto guard = lockForWriting("setSolverExtrapolationFactor");
    // There is no test for a broken joint here, so the factor can still be set on one, and the
    // actors are not woken.
    if (!guard) return;
    if (!isValidExtrapolationFactor(factor)) {
        return reportRefusal("Joint", "setSolverExtrapolationFactor", "solverExtrapolationFactor should be in [0,2]!");
    }
    coreJoint->setSolverExtrapolationFactor(factor);
}

void ApiJoint::setUseAccelerationSpring(bool on) {
    if (const auto guard = lockForWriting("setUseAccelerationSpring")) coreJoint->setUseAccelerationSpring(on);
}

void ApiJoint::setLimitPoint(const PhVec3& point, bool pointIsOnActor1) {
    const auto guard = lockForWriting("setLimitPoint");
    if (!guard || refusesBroken("Joint", "setLimitPoint")) return;
    if (!point.isFinite()) return reportRefusal("Joint", "setLimitPoint", "the point must be finite!");
    coreJoint->getLimitPlanes().setPoint(point, pointIsOnActor1 ? 1 : 0);
    wakeActors();
}

bool ApiJoint::getLimitPoint(PhVec3& point) const {
    point = coreJoint->getLimitPlanes().getPoint();
    // True when the point belongs to actor 1, matching the flag of setLimitPoint.
    return coreJoint->getLimitPlanes().getPointSide() == 1;
}

bool ApiJoint::addLimitPlane(const PhVec3& normal, const PhVec3& pointInPlane, float restitution) {
    const auto guard = lockForWriting("addLimitPlane");
    if (!guard || refusesBroken("Joint", "addLimitPlane")) return false;
    if (normal.isZero() || !normal.isFinite() || !pointInPlane.isFinite() || !std::isfinite(restitution)) {
        reportRefusal("Joint", "addLimitPlane", "the plane is not valid!");
        return false;
    }
    coreJoint->getLimitPlanes().add(normal, pointInPlane, restitution);
    wakeActors();
    return true;
}

void ApiJoint::purgeLimitPlanes() {
    if (const auto guard = lockForWriting("purgeLimitPlanes")) coreJoint->getLimitPlanes().purge();
}

void ApiJoint::resetLimitPlaneIterator() {
    if (const auto guard = lockForWriting("resetLimitPlaneIterator")) coreJoint->getLimitPlanes().resetIterator();
}

// False has two meanings: no plane was left, and the outputs are untouched, or a plane was written
// but the limit point is not in front of it. Loops should therefore ask hasMoreLimitPlanes and not
// this result.
bool ApiJoint::getNextLimitPlane(PhVec3& normal, float& d, float* restitution) {
    const std::optional<LimitPlanes::Plane> next = coreJoint->getLimitPlanes().next();
    if (!next) return false;
    normal = next->plane.normal;
    d = next->plane.d;
    if (restitution) *restitution = next->restitution;
    return next->plane.distance(coreJoint->getLimitPlanes().getPoint()) > 0;
}

void ApiJoint::visualize(DebugGeometryBuffer& buffer) const {
    constexpr uint32_t kBehindColor = 0xFFFF0000;
    constexpr std::array<uint32_t, 2> kInFrontColors{0xFF00FFFF, 0xFFFF00FF};

    if (!sdkParameters.isOn(PhParameter::kVisualizeJointLimits)) return;
    const LimitPlanes& planes = coreJoint->getLimitPlanes();
    const PhVec3 point = planes.getPoint();
    for (size_t i = 0; i < planes.size(); ++i) {
        const PhPlane plane = planes[i].plane;
        // Each line runs from the limit point to the nearest point of a plane. Planes that the
        // point is in front of, or on, alternate between two colours by index, so planes 0 and 2
        // look the same.
        buffer.addLine(point, plane.project(point), plane.distance(point) < 0 ? kBehindColor : kInFrontColors[i % 2]);
    }
}

}  // namespace ph
