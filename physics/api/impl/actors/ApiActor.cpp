#include "physics/api/impl/actors/ApiActor.h"

#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

bool ApiActor::loadFromDesc(const PhActorDesc& desc) {
    userData = desc.userData;
    name = desc.name;
    return actor.loadFromDescInternal(desc);
}

Body* ApiActor::requireBody(Needs needs, Call call) const {
    const auto unless = [&](bool suitable, const char* reason) {
        if (!suitable) reportRefusal("Actor", reason, call);
        return suitable ? actor.getBody() : nullptr;
    };
    const bool kinematic = isDynamic() && actor.getBody()->isKinematic();
    switch (needs) {
        case Needs::kBody: return unless(isDynamic(), "Actor must be dynamic!");
        case Needs::kMassProperties: return unless(isDynamic(), "Cannot be called on a static actor!");
        case Needs::kSimulatedBody: return unless(isDynamic() && !kinematic, "Actor must be (non-kinematic) dynamic!");
        case Needs::kKinematicBody: return unless(kinematic, "Actor must be kinematic!");
    }
    return nullptr;
}

WriteLockGuard ApiActor::lockForWriting(Call call) const {
    return WriteLockGuard(actor.getScene().getWriteMutex(), call);
}

PhScene& ApiActor::getScene() const {
    return actor.getScene();
}

bool ApiActor::isDynamic() const {
    return actor.getBody() != nullptr;
}

void ApiActor::setName(const char* newName) {
    if (const auto guard = lockForWriting()) name = newName;
}

const char* ApiActor::getName() const {
    return name;
}

void ApiActor::saveToDesc(PhActorDesc& desc) const {
    desc.globalPose = getGlobalPose();
    desc.density = actor.getDensity();
    desc.flags = actor.getCoreActor().getActorFlags();
    desc.group = getGroup();
    desc.dominanceGroup = getDominanceGroup();
    desc.contactReportFlags = getContactReportFlags();
    desc.userData = userData;
    desc.name = name;
}

bool ApiActor::saveBodyToDesc(BodyDescriptor& desc) const {
    const Body* body = actor.getBody();
    if (!body) return false;
    desc.massLocalPose = getCMassLocalPose();
    desc.massSpaceInertia = getMassSpaceInertiaTensorVal();
    desc.mass = getMass();
    desc.linearVelocity = body->getLinearVelocity();
    desc.angularVelocity = body->getAngularVelocity();
    desc.wakeUpCounter = std::max(body->getWakeCounter(), 0.0f);
    desc.linearDamping = body->getLinearDamping();
    desc.angularDamping = body->getAngularDamping();
    desc.maxAngularVelocity = getMaxAngularVelocity();
    desc.sleepLinearVelocity = getSleepLinearVelocity();
    desc.sleepAngularVelocity = getSleepAngularVelocity();
    desc.CCDMotionThreshold = body->getCCDMotionThreshold();
    desc.flags = body->getBodyFlags();
    desc.solverIterationCount = body->getSolverIterationCount();
    desc.contactReportThreshold = body->getContactReportThreshold();
    return true;
}

PhShape* ApiActor::createShape(const PhShapeDesc& desc) {
    const auto guard = lockForWriting();
    if (!guard || actor.getScene().refusesReentry()) return nullptr;
    if (!desc.isValid()) {
        reportRefusal("Actor", "desc.isValid() fails!");
        return nullptr;
    }
    return actor.createShape(desc);
}

void ApiActor::releaseShape(PhShape& shape) {
    const auto guard = lockForWriting();
    if (guard && !actor.getScene().refusesReentry()) actor.releaseShape(shape);
}

std::span<PhShape* const> ApiActor::getShapes() const {
    return actor.getCoreActor().getPublicShapes();
}

template <class Place>
void ApiActor::teleport(const PhMat34& staticPose, Place place, Call call) {
    if (isDynamic()) return disturbBody(Needs::kBody, place, call);
    if (const auto guard = lockForWriting(call)) {
        PhFoundationReport({PhErrorCode::kWarning, call}, "Static actor moved");
        actor.moveStaticShapes(staticPose);
    }
}

void ApiActor::setGlobalPose(const PhMat34& pose) {
    if (pose != getGlobalPose()) teleport(pose, [&](Body& body) { body.setGlobalPose(toRigidPose(pose)); });
}

void ApiActor::setGlobalPosition(const PhVec3& position) {
    if (position != getGlobalPosition())
        teleport({getGlobalOrientation(), position}, [&](Body& body) { body.setGlobalPosition(position); });
}

void ApiActor::setGlobalOrientation(const PhMat33& orientation) {
    if (orientation != getGlobalOrientation()) {
        teleport({orientation, getGlobalPosition()},
                 [&](Body& body) { body.setGlobalOrientation(orientation.toQuat().unit()); });
    }
}

void ApiActor::setGlobalOrientationQuat(const PhQuat& orientation) {
    if (orientation != getGlobalOrientationQuat())
        teleport({PhMat33(orientation), getGlobalPosition()},
                 [&](Body& body) { body.setGlobalOrientation(orientation); });
}

PhMat34 ApiActor::getGlobalPose() const {
    return actor.getGlobalPose();
}

PhVec3 ApiActor::getGlobalPosition() const {
    return isDynamic() ? actor.getBody()->getGlobalPosition() : actor.getGlobalPose().t;
}

PhMat33 ApiActor::getGlobalOrientation() const {
    return actor.getGlobalPose().M;
}

PhQuat ApiActor::getGlobalOrientationQuat() const {
    return isDynamic() ? actor.getBody()->getGlobalOrientation() : actor.getGlobalPose().M.toQuat();
}

void ApiActor::moveGlobalPose(const PhMat34& pose) {
    disturbBody(Needs::kKinematicBody, [&](Body& body) { body.moveGlobalPose(toRigidPose(pose)); });
}

void ApiActor::moveGlobalPosition(const PhVec3& position) {
    disturbBody(Needs::kKinematicBody, [&](Body& body) { body.moveGlobalPosition(position); });
}

void ApiActor::moveGlobalOrientation(const PhMat33& orientation) {
    disturbBody(Needs::kKinematicBody, [&](Body& body) { body.moveGlobalOrientation(orientation.toQuat().unit()); });
}

void ApiActor::moveGlobalOrientationQuat(const PhQuat& orientation) {
    disturbBody(Needs::kKinematicBody, [&](Body& body) { body.moveGlobalOrientation(orientation); });
}

void ApiActor::raiseActorFlag(PhActorFlags flags) {
    if (const auto guard = lockForWriting())
        actor.getCoreActor().setActorFlags(actor.getCoreActor().getActorFlags() | flags);
}

void ApiActor::clearActorFlag(PhActorFlags flags) {
    if (const auto guard = lockForWriting())
        actor.getCoreActor().setActorFlags(actor.getCoreActor().getActorFlags().without(flags));
}

bool ApiActor::readActorFlag(PhActorFlags flags) const {
    return actor.getCoreActor().getActorFlags().has(flags);
}

void ApiActor::raiseBodyFlag(PhBodyFlags flags) {
    editBody(Needs::kBody, [&](Body& body) { body.setBodyFlags(body.getBodyFlags() | flags); });
}

void ApiActor::clearBodyFlag(PhBodyFlags flags) {
    editBody(Needs::kBody, [&](Body& body) { body.setBodyFlags(body.getBodyFlags().without(flags)); });
}

bool ApiActor::readBodyFlag(PhBodyFlags flags) const {
    return readBody(Needs::kBody, &Body::getBodyFlags).has(flags);
}

void ApiActor::setGroup(uint16_t group) {
    if (const auto guard = lockForWriting()) actor.getCoreActor().setGroup(group);
}

uint16_t ApiActor::getGroup() const {
    return actor.getCoreActor().getGroup();
}

void ApiActor::setDominanceGroup(uint16_t group) {
    if (isDynamic() && group >= kGroupCount) return reportRefusal("Actor", "invalid params! Group must be <= 31!");
    editBody(Needs::kBody, [&](Body& body) { body.setDominanceGroup(group); });
}

uint16_t ApiActor::getDominanceGroup() const {
    return actor.getCoreActor().getDominanceGroup();
}

void ApiActor::setContactReportFlags(PhContactPairFlags flags) {
    if (const auto guard = lockForWriting()) actor.getCoreActor().setContactReportFlags(flags);
}

PhContactPairFlags ApiActor::getContactReportFlags() const {
    return actor.getCoreActor().getContactReportFlags();
}

void ApiActor::setContactReportThreshold(float threshold) {
    if (isDynamic() && !(threshold >= 0)) return reportRefusal("Actor", "Force threshold must be greater than zero!");
    editBody(Needs::kBody, [&](Body& body) { body.setContactReportThreshold(threshold); });
}

float ApiActor::getContactReportThreshold() const {
    return readBody(Needs::kBody, &Body::getContactReportThreshold);
}

void ApiActor::resetUserActorPairFiltering() {
    if (const auto guard = lockForWriting()) actor.getCoreActor().resetUserActorPairFiltering();
}

}  // namespace ph
