/*
 * Keeps a joint's low-level constraints in step with its settings, poses and bodies. Construction
 * links the two sides in the scene's graph. In each substep updateLowLevel() has the kind's
 * createLowLevel() build what is missing, and after the solver checkBreak() reads the loads back.
 * A change that makes constraints stale is stored and followed by releaseLowLevel(), so the next
 * update rebuilds them. Breaking is final: isEffective() then fails and updateLowLevel() builds
 * nothing more.
 */
#include "physics/scene/joints/Joint.h"

#include "physics/foundation/math/SwingTwist.h"
#include "physics/scene/joints/JointSides.h"

namespace ph {

Joint::Joint(Scene& owningScene, const CoreJointDesc& desc)
    : bodies(desc.bodies), common(desc), scene(owningScene), localFrames(desc.localFrames) {
    enterScene();
}

Joint::~Joint() {
    if (isInScene()) leaveScene();
    // A joint that has already left the scene may still wait in the set's list of broken joints,
    // which holds plain pointers.
    scene.getJoints().forgetBreak(*this);
}

void Joint::enterScene() {
    const auto actorOf = [this](Body* body) -> RbActor& { return body ? *body : scene.getJoints().getWorldActor(); };
    interaction.emplace(*this, actorOf(bodies[0]), actorOf(bodies[1]));
    announceChange();
}

void Joint::leaveScene() {
    releaseLowLevel();
    interaction.reset();
    announceChange();
}

void Joint::announceChange() {
    scene.getJoints().getArticulations().dissolve(bodies);
    if (bodies[0] && bodies[1]) {
        // Whether the two collide depends on the joint. Either one's list holds their pairs; the shorter will do.
        const int side = bodies[0]->getInteractions().size() < bodies[1]->getInteractions().size() ? 0 : 1;
        bodies[side]->markInteractions(DirtyBit::kSettings, bodies[1 - side]);
    }
    for (Body* body : bodies) {
        if (body) body->wakeIfDynamic();
    }
}

void Joint::detach() {
    leaveScene();
    state = PhJointState::kBroken;
    // The bodies go last, because leaveScene() still dissolves their articulations, marks their
    // pairs and wakes them.
    bodies = {};
}

void Joint::loadCommon(const CoreJointDesc& desc) {
    // The broken state set by detach() outlives the re-entry, so the joint is linked to its new
    // bodies in the graph but never simulates.
    if (desc.bodies != bodies) {
        detach();
        bodies = desc.bodies;
        enterScene();
    }
    if (std::exchange(common, desc).jointFlags != desc.jointFlags) announceChange();
    localFrames = desc.localFrames;
    releaseLowLevel();
}

bool Joint::isEffective() const {
    return !isBroken() && !(BodyIsFixed(bodies[0]) && BodyIsFixed(bodies[1]));
}

void Joint::setLocalFrame(int side, const PhPose& frame) {
    localFrames[side] = frame;
    releaseLowLevel();
}

JointFrame Joint::getWorldFrame(int side, PoseView view) const {
    const auto [rotation, anchor] = (actorPoseOf(bodies[side], view) * localFrames[side]).toMatrix();
    // The binormal is normal x axis, which is minus the y column: an unturned frame has normal (1,
    // 0, 0) and axis (0, 0, 1), whose product is (0, -1, 0).
    return {anchor, rotation.column(0), -rotation.column(1), rotation.column(2)};
}

PhVec3 Joint::getWorldAnchor(int side, PoseView view) const {
    return actorPoseOf(bodies[side], view).transform(localFrames[side].p);
}

PhVec3 Joint::getGlobalAnchorMidpoint(PoseView view) const {
    return (getWorldAnchor(0, view) + getWorldAnchor(1, view)) * 0.5f;
}

void Joint::setBreakable(float maxForce, float maxTorque) {
    if (maxForce == common.maxForce && maxTorque == common.maxTorque) return;
    common.maxForce = maxForce;
    common.maxTorque = maxTorque;
    releaseLowLevel();
}

void Joint::setSolverExtrapolationFactor(float factor) {
    common.solverExtrapolationFactor = factor;
    if (d6Handle) DynD6JointSetFloat(d6Handle, DynD6Float::kSolverExtrapolationFactor, factor);
}

void Joint::setUseAccelerationSpring(bool on) {
    common.useAccelerationSpring = on;
    if (d6Handle) DynD6JointSetInt(d6Handle, DynD6Int::kUseAccelerationSpring, on);
}

void Joint::setProjectionMode(PhProjectionMode mode) {
    if (std::exchange(projectionMode, mode) != mode) scene.getJoints().getArticulations().dissolve(bodies);
}

void Joint::updateLowLevel() {
    if (!isEffective()) return releaseLowLevel();
    // The D6 frames are worked out relative to the mass frames, so a moved centre of mass makes
    // them stale and everything is built afresh below.
    if (!ensureFramesCurrent()) releaseLowLevel();
    state = PhJointState::kSimulating;
    if (limitPlanes.size() != 0 && obeysLimitPlanes()) limitPlanes.updateRows(scene, common.maxForce);
    createLowLevel();
}

bool Joint::ensureFramesCurrent() {
    const auto stampOf = [](const Body* body) { return body ? body->getMassPoseStamp() : 0; };
    const std::array stamps{stampOf(bodies[0]), stampOf(bodies[1])};
    return std::exchange(massPoseStamps, stamps) == stamps;
}

void Joint::releaseLowLevel() {
    if (d6Handle) DynD6JointDestroy(std::exchange(d6Handle, kDynNoHandle));
    for (JointRow& row : rows) row.release();
    limitPlanes.releaseRows();
}

PhPose Joint::getD6Frame(int side) const {
    // A third of a turn about the diagonal (1, 1, 1), which lays the D6 frame's x on the joint's
    // z, its y on x and its z on y.
    constexpr PhQuat kAxisToX{-0.5f, -0.5f, -0.5f, 0.5f};
    const PhPose frame{localFrames[side].q * kAxisToX, localFrames[side].p};
    return bodies[side] ? bodies[side]->getMassLocalPose().inverseTimes(frame) : frame;
}

void Joint::createD6(DynD6JointDesc& desc) {
    describeSides(scene, bodies, desc);
    desc.maxForce = common.maxForce;
    desc.maxTorque = common.maxTorque;
    desc.breakable = isBreakable();
    desc.solverExtrapolationFactor = common.solverExtrapolationFactor;
    desc.useAccelerationSpring = common.useAccelerationSpring;
    d6Handle = DynD6JointCreate(scene.getFwScene().getContext(), desc);
}

// The impulse is capped at the breaking force, so an overloaded row shows a load equal to the
// limit, which is what findOverload() compares against.
void Joint::holdPoints(size_t index, const std::array<PhVec3, 2>& points, const PhVec3& direction) {
    setRow(index, {.kind = DynCustomKind::kLinear,
                   .points = points,
                   .directions = {direction, direction},
                   .error = dot(points[0] - points[1], direction),
                   .minImpulse = -common.maxForce,
                   .maxImpulse = common.maxForce});
}

void Joint::holdOrientation(size_t firstIndex, const PhQuat& rest, float maxError) {
    const PhQuat target = actorPoseOf(bodies[0]).q * rest;
    // Twice the vector part is about the angle for small turns: 0.2 rad gives 2 * sin(0.1) =
    // 0.1997, but a half turn only 2. It is negated because a row's error is that of side 0
    // relative to side 1, while this product turns side 1 away from its target.
    const PhVec3 errors = shorterWay(actorPoseOf(bodies[1]).q * target.conjugate()).vector() * -2;
    for (int axis = 0; axis < 3; ++axis) {
        setRow(firstIndex + axis, {.kind = DynCustomKind::kAngular,
                                   .directions = {PhVec3::unitAxis(axis), PhVec3::unitAxis(axis)},
                                   .error = std::clamp(errors[axis], -maxError, maxError),
                                   .minImpulse = -common.maxTorque,
                                   .maxImpulse = common.maxTorque});
    }
}

bool Joint::checkBreak() {
    const std::optional<float> overload = findOverload();
    if (!overload) return false;
    breakingImpulse = *overload;
    // The state must change before the calls below, since updateIslandLink() asks isEffective(),
    // and a broken joint may no longer tie its sides' sleep together.
    state = PhJointState::kBroken;
    releaseLowLevel();
    interaction->updateIslandLink();
    announceChange();
    return true;
}

std::optional<float> Joint::findOverload() const {
    if (const std::optional<float> load = limitPlanes.findOverload(common.maxForce)) return load;

    // A row stops exactly at its threshold, and its direction has length 1 only up to rounding.
    constexpr float kRounding = 0.9999f;
    const auto reached = [](const PhVec3& load, float limit) { return load.length() >= limit * kRounding ? limit : 0; };
    // The D6 joint's own flag decides that it broke. The loads only tell which limit to report:
    // the larger if both were reached, 0 if neither was.
    if (d6Handle && DynD6JointGetInt(d6Handle, DynD6Int::kBroken)) {
        const auto [force, torque] = DynD6JointGetVecPair(d6Handle, DynD6VecPair::kForceAndTorque);
        return std::max(reached(force, common.maxForce), reached(torque, common.maxTorque));
    }

    // How the rows share a load must not decide. Two that hold apart points may bear a torque, which their sum hides.
    std::array<PhVec3, 2> sums;
    for (const JointRow& row : rows) {
        if (!row.exists()) continue;
        const float limit = row.isAngular() ? common.maxTorque : common.maxForce;
        // With a limit of 50, rows of +50 and -50 along one direction sum to 0, yet each has
        // reached it. With a limit of 100, pushes of 80 and 60 at right angles pass here, but
        // their sum has length 100 and breaks the joint below.
        if (row.getLoad() >= limit) return limit;
        sums[row.isAngular()] += row.getPush();
    }
    if (reached(sums[0], common.maxForce) > 0) return common.maxForce;
    if (reached(sums[1], common.maxTorque) > 0) return common.maxTorque;
    return std::nullopt;
}

}  // namespace ph
