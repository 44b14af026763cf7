/*
 * Carries out the user's calls on one actor: it checks the arguments, tries the scene's write lock
 * and hands the change to `Actor` or to the core actor. Calls that need a body name their demand
 * as a `Needs`, which `requireBody` turns into the body or a refusal. The pose setters share
 * `teleport`, which parts bodies from static actors. The descriptions written by `saveToDesc` and
 * `saveBodyToDesc` are meant to be read back by the loading code in `Actor`, so special values
 * there must match on both sides.
 */
#include "physics/api/impl/actors/ApiActor.h"

#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

// Neither checks the description nor takes the lock, so both are up to the caller. After false the
// actor can only be destroyed.
bool ApiActor::loadFromDesc(const PhActorDesc& desc) {
    userData = desc.userData;
    name = desc.name;
    compartment = desc.compartment;
    return actor.loadFromDescInternal(desc);
}

// Gives the body if the actor meets the demand; otherwise reports why not and gives null. `kBody`
// and `kMassProperties` make the same test and differ in the message alone.
Body* ApiActor::requireBody(Operation operation, Needs needs) const {
    const auto unless = [&](bool suitable, const char* reason) {
        if (!suitable) reportRefusal("Actor", operation, reason);
        return suitable ? actor.getBody() : nullptr;
    };
    // `isDynamic` has to come first, as a static actor has no body to ask.
    const bool kinematic = isDynamic() && actor.getBody()->isKinematic();
    switch (needs) {
        case Needs::kBody: return unless(isDynamic(), "Actor must be dynamic!");
        case Needs::kMassProperties: return unless(isDynamic(), "Cannot be called on a static actor!");
        case Needs::kSimulatedBody: return unless(isDynamic() && !kinematic, "Actor must be (non-kinematic) dynamic!");
        case Needs::kKinematicBody: return unless(kinematic, "Actor must be kinematic!");
    }
    return nullptr;
}

WriteLockGuard ApiActor::lockForWriting(Operation operation) const {
    // Tests false if the lock is taken, and the callers then leave without a change; the skipped
    // call has been reported by then.
    return actor.lockForChange(operation, MirrorChange::kActor);
}

PhScene& ApiActor::getScene() const {
    return actor.getScene();
}

bool ApiActor::isDynamic() const {
    return actor.getBody() != nullptr;
}

void ApiActor::setName(const char* newName) {
    if (const auto guard = lockForWriting("setName")) name = newName;
}

const char* ApiActor::getName() const {
    return name;
}

// Covers what static and dynamic actors have in common. The body's part comes from
// `saveBodyToDesc`, and the shapes are not written.
void ApiActor::saveToDesc(PhActorDesc& desc) const {
    desc.globalPose = getGlobalPose();
    // A body is described by its mass.
    desc.density = isDynamic() ? 0 : actor.getDensity();
    desc.flags = actor.getCoreActor().getActorFlags();
    desc.group = getGroup();
    desc.dominanceGroup = getDominanceGroup();
    desc.contactReportFlags = getContactReportFlags();
    desc.forceFieldMaterial = getForceFieldMaterial();
    desc.userData = userData;
    desc.name = name;
    desc.compartment = compartment;
}

// Gives false for a static actor and leaves `desc` untouched. The values are chosen so that
// `describeBody` arrives at the same body again.
bool ApiActor::saveBodyToDesc(BodyDescriptor& desc) const {
    const Body* body = actor.getBody();
    if (!body) return false;
    desc.massLocalPose = getCMassLocalPose();
    // Without inverse inertia nothing turns it, but a description with no inertia asks for that of the shapes.
    const bool canTurn = !body->getInverseInertia().isZero();
    // Infinity is not zero, so `describeBody` takes it as given, and `safeReciprocal` turns it
    // back into an inverse inertia of zero.
    desc.massSpaceInertia = canTurn ? getMassSpaceInertiaTensorVal() : PhVec3(INFINITY);
    desc.mass = getMass();
    desc.linearVelocity = body->getLinearVelocity();
    desc.angularVelocity = body->getAngularVelocity();
    // The body's counter may have run below zero, which means no more than zero does.
    desc.wakeUpCounter = std::max(body->getWakeCounter(), 0.0f);
    desc.linearDamping = body->getLinearDamping();
    desc.angularDamping = body->getAngularDamping();
    desc.maxAngularVelocity = getMaxAngularVelocity();
    // Zero would stand for the default.
    constexpr float kLeast = std::numeric_limits<float>::denorm_min();
    // The least positive float passes the "greater than zero" test in `describeSleep`, and its
    // square underflows to zero, so a threshold of zero comes back as zero.
    desc.sleepLinearVelocity = std::max(getSleepLinearVelocity(), kLeast);
    desc.sleepAngularVelocity = std::max(getSleepAngularVelocity(), kLeast);
    desc.CCDMotionThreshold = body->getCCDMotionThreshold();
    desc.flags = body->getBodyFlags();
    desc.solverIterationCount = body->getSolverIterationCount();
    desc.contactReportThreshold = body->getContactReportThreshold();
    return true;
}

PhShape* ApiActor::createShape(const PhShapeDesc& desc) {
    const auto guard = lockForWriting("createShape");
    // The lock alone is not enough: the scene can still refuse the call as a reentry.
    if (!guard || actor.getScene().refusesReentry()) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("Actor", "createShape", "desc.isValid() fails!", fault);
        return nullptr;
    }
    // Null if the shape could not be made. The body's mass is not worked out anew for the added
    // shape.
    PhShape* shape = actor.createShape(desc);
    // The user's filter may have judged the actor by its shapes.
    if (readActorFlag(PhActorFlag::kFilterActorPairs)) actor.getCoreActor().resetUserActorPairFiltering();
    return shape;
}

void ApiActor::releaseShape(PhShape& shape) {
    const auto guard = lockForWriting("releaseShape");
    if (guard && !actor.getScene().refusesReentry()) actor.releaseShape(shape);
}

// The new shape comes first for two reasons: if it fails, the former one is still in place, and a
// static actor with a single shape goes from one to two and back to one, whereas `releaseShape`
// would refuse to take its last.
PhShape* ApiActor::replaceShape(PhShape& former, const PhShapeDesc& desc) {
    PhShape* shape = createShape(desc);
    if (!shape) return nullptr;
    // Has to happen while the former core shape still exists. Both shapes belong to this actor.
    ApiShape::of(former).getCoreShape().setSuccessor(ApiShape::of(*shape).getCoreShape());
    releaseShape(former);
    return shape;
}

std::span<PhShape* const> ApiActor::getShapes() const {
    return actor.getCoreActor().getPublicShapes();
}

// `staticPose` is the whole target pose. It is checked for every actor, but only a static one is
// moved by it; a body is moved by `place`, which may set just the position or just the
// orientation.
template <class Place>
void ApiActor::teleport(Operation operation, const PhMat34& staticPose, Place place) {
    if (!areFinite(operation, staticPose)) return;
    if (isDynamic()) {
        return disturbBody(operation, Needs::kBody, [&](Body& body) {
            place(body);
            // Recorded in addition to what `disturbBody` does, because the body has jumped to
            // another place.
            body.recordChangeBits(MirrorChange::kPlace);
        });
    }
    if (const auto guard = lockForWriting(operation)) {
        // Only a warning: the move still goes ahead, and every shape gets its new core pose.
        PhFoundationReport({PhErrorCode::kWarning, operation.where}, "Static actor moved");
        actor.moveStaticShapes(staticPose);
    }
}

void ApiActor::setGlobalPose(const PhMat34& pose) {
    // Setting the present pose again does nothing at all: it takes no lock, disturbs no body and
    // gives no warning for a static actor.
    if (pose != getGlobalPose())
        teleport("setGlobalPose", pose, [&](Body& body) { body.setGlobalPose(toRigidPose(pose)); });
}

void ApiActor::setGlobalPosition(const PhVec3& position) {
    if (position != getGlobalPosition())
        teleport("setGlobalPosition", {getGlobalOrientation(), position},
                 [&](Body& body) { body.setGlobalPosition(position); });
}

void ApiActor::setGlobalOrientation(const PhMat33& orientation) {
    if (orientation != getGlobalOrientation()) {
        teleport("setGlobalOrientation", {orientation, getGlobalPosition()},
                 [&](Body& body) { body.setGlobalOrientation(orientation.toQuat().unit()); });
    }
}

void ApiActor::setGlobalOrientationQuat(const PhQuat& orientation) {
    if (orientation != getGlobalOrientationQuat())
        teleport("setGlobalOrientationQuat", {PhMat33(orientation), getGlobalPosition()},
                 [&](Body& body) { body.setGlobalOrientation(orientation); });
}

PhMat34 ApiActor::getGlobalPose() const {
    return actor.getGlobalPose();
}

PhVec3 ApiActor::getGlobalPosition() const {
    // Reads a body's position directly, without building the matrix that `getGlobalPose` makes.
    return isDynamic() ? actor.getBody()->getGlobalPosition() : actor.getGlobalPose().t;
}

PhMat33 ApiActor::getGlobalOrientation() const {
    return actor.getGlobalPose().M;
}

PhQuat ApiActor::getGlobalOrientationQuat() const {
    // A body gives its own quaternion. For a static actor it is worked out from the matrix, so one
    // that was set may come back rounded or with the opposite sign, which is the same rotation.
    return isDynamic() ? actor.getBody()->getGlobalOrientation() : actor.getGlobalPose().M.toQuat();
}

void ApiActor::moveGlobalPose(const PhMat34& pose) {
    // Unlike `setGlobalPose`, this does not compare with the present pose, so a repeated target
    // still reaches the body. Static and simulated actors are refused.
    if (areFinite("moveGlobalPose", pose))
        disturbBody("moveGlobalPose", Needs::kKinematicBody,
                    [&](Body& body) { body.moveGlobalPose(toRigidPose(pose)); });
}

void ApiActor::moveGlobalPosition(const PhVec3& position) {
    if (areFinite("moveGlobalPosition", position))
        disturbBody("moveGlobalPosition", Needs::kKinematicBody,
                    [&](Body& body) { body.moveGlobalPosition(position); });
}

void ApiActor::moveGlobalOrientation(const PhMat33& orientation) {
    if (areFinite("moveGlobalOrientation", orientation))
        disturbBody("moveGlobalOrientation", Needs::kKinematicBody,
                    [&](Body& body) { body.moveGlobalOrientation(orientation.toQuat().unit()); });
}

void ApiActor::moveGlobalOrientationQuat(const PhQuat& orientation) {
    if (areFinite("moveGlobalOrientationQuat", orientation))
        disturbBody("moveGlobalOrientationQuat", Needs::kKinematicBody,
                    [&](Body& body) { body.moveGlobalOrientation(orientation); });
}

void ApiActor::raiseActorFlag(PhActorFlags flags) {
    // The old flags are read under the lock, so that two threads raising different flags cannot
    // lose one of them.
    if (const auto guard = lockForWriting("raiseActorFlag"))
        actor.getCoreActor().setActorFlags(actor.getCoreActor().getActorFlags() | flags);
}

void ApiActor::clearActorFlag(PhActorFlags flags) {
    if (const auto guard = lockForWriting("clearActorFlag"))
        actor.getCoreActor().setActorFlags(actor.getCoreActor().getActorFlags().without(flags));
}

bool ApiActor::readActorFlag(PhActorFlags flags) const {
    return actor.getCoreActor().getActorFlags().has(flags);
}

void ApiActor::raiseBodyFlag(PhBodyFlags flags) {
    editBody("raiseBodyFlag", Needs::kBody, [&](Body& body) { body.setBodyFlags(body.getBodyFlags() | flags); });
}

void ApiActor::clearBodyFlag(PhBodyFlags flags) {
    editBody("clearBodyFlag", Needs::kBody, [&](Body& body) { body.setBodyFlags(body.getBodyFlags().without(flags)); });
}

bool ApiActor::readBodyFlag(PhBodyFlags flags) const {
    return readBody("readBodyFlag", Needs::kBody, &Body::getBodyFlags).has(flags);
}

void ApiActor::setGroup(uint16_t group) {
    if (const auto guard = lockForWriting("setGroup")) actor.getCoreActor().setGroup(group);
}

uint16_t ApiActor::getGroup() const {
    return actor.getCoreActor().getGroup();
}

void ApiActor::setDominanceGroup(uint16_t group) {
    // Groups run from 0 to 31, so 32 is refused. A static actor skips this test and is refused by
    // `editBody` for having no body, which is the more useful message.
    if (isDynamic() && group >= kGroupCount)
        return reportRefusal("Actor", "setDominanceGroup", "invalid params! Group must be <= 31!");
    editBody("setDominanceGroup", Needs::kBody, [&](Body& body) { body.setDominanceGroup(group); });
}

uint16_t ApiActor::getDominanceGroup() const {
    return actor.getCoreActor().getDominanceGroup();
}

void ApiActor::setForceFieldMaterial(uint16_t material) {
    if (const auto guard = lockForWriting("setForceFieldMaterial")) actor.forceFieldMaterial = material;
}

void ApiActor::setContactReportFlags(PhContactPairFlags flags) {
    // The flags belong to the core actor, so static actors have them as well, unlike the threshold
    // below.
    if (const auto guard = lockForWriting("setContactReportFlags")) actor.getCoreActor().setContactReportFlags(flags);
}

PhContactPairFlags ApiActor::getContactReportFlags() const {
    return actor.getCoreActor().getContactReportFlags();
}

void ApiActor::setContactReportThreshold(float threshold) {
    // The negation refuses a NaN along with negative values; zero passes.
    if (isDynamic() && !(threshold >= 0))
        return reportRefusal("Actor", "setContactReportThreshold", "Force threshold must be greater than zero!");
    editBody("setContactReportThreshold", Needs::kBody, [&](Body& body) { body.setContactReportThreshold(threshold); });
}

float ApiActor::getContactReportThreshold() const {
    return readBody("getContactReportThreshold", Needs::kBody, &Body::getContactReportThreshold);
}

void ApiActor::resetUserActorPairFiltering() {
    // Records a change of pair filtering instead of the general `kActor` that `lockForWriting`
    // stands for.
    if (const auto guard = actor.lockForChange("resetUserActorPairFiltering", MirrorChange::kPairFiltering))
        actor.getCoreActor().resetUserActorPairFiltering();
}

uint32_t ApiActor::linearSweep(const PhVec3& motion, PhSweepFlags flags, const PhSweepResults& results,
                               PhSweepCache* cache, void* hitData) const {
    const uint32_t count = actor.getScene().linearSweep(actor.getCoreActor(), {motion, flags, results, hitData}, cache);
    // With `kEveryHit` and a `report` the result is always 0, however many hits the scene counted;
    // otherwise it is the scene's count.
    return flags.has(PhSweepFlag::kEveryHit) && results.report ? 0 : count;
}

}  // namespace ph
