// An actor's mass frame, mass and inertia.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/foundation/Report.h"

namespace ph {
namespace {

// Moves the actor so that its mass frame lands on the target while the offset stays as it is. The
// world mass frame is actor pose times offset, so the new actor pose is target times inverse
// offset. With offset (0, 1, 0), no rotation and target (10, 5, 0), the actor goes to (10, 4, 0).
void moveMassFrameTo(Body& body, const PhPose& target) {
    const PhPose pose = target * body.getMassLocalPose().inverse();
    // Rounding can pull the product of two rotations away from unit length, so it is normalised
    // before the body keeps it.
    body.setGlobalPose({pose.q.unit(), pose.p});
}

/// Null when the request is sound.
const char* findFaultInMassRequest(const PhActor& actor, float density, float totalMass) {
    // The negated test refuses NaN as well, because NaN >= 0 is false.
    if (!(density >= 0 && totalMass >= 0)) return "density and total Mass of a shape have to be nonnegative!";
    // Both numbers are nonnegative by now, so the sum is infinite if either of them is. Two huge
    // finite values whose sum overflows are refused here too.
    if (std::isinf(density + totalMass)) return "density and total mass must be finite!";
    if (!actor.isDynamic()) return "Actor must be dynamic!";
    // Once this and the next two tests have passed, exactly one of the numbers is nonzero, and an
    // actor without shapes has a totalMass above zero. updateMassFromShapes relies on that when it
    // divides.
    if (actor.getShapes().empty() && totalMass == 0) return "Actor must have shapes or a fixed weight!";
    if (density == 0 && totalMass == 0) return "density or total mass must be nonzero!";
    if (density != 0 && totalMass != 0) return "density and total mass may not both be nonzero!";
    return nullptr;
}

}  // namespace

void ApiActor::setCMassOffsetLocalPose(const PhMat34& pose) {
    if (!areFinite("setCMassOffsetLocalPose", pose)) return;
    disturbBody("setCMassOffsetLocalPose", Needs::kBody, [&](Body& body) { body.setMassLocalPose(toRigidPose(pose)); });
}

void ApiActor::setCMassOffsetLocalPosition(const PhVec3& position) {
    if (!areFinite("setCMassOffsetLocalPosition", position)) return;
    disturbBody("setCMassOffsetLocalPosition", Needs::kBody, [&](Body& body) { body.setMassLocalPosition(position); });
}

void ApiActor::setCMassOffsetLocalOrientation(const PhMat33& orientation) {
    if (!areFinite("setCMassOffsetLocalOrientation", orientation)) return;
    disturbBody("setCMassOffsetLocalOrientation", Needs::kBody,
                [&](Body& body) { body.setMassLocalOrientation(orientation.toQuat()); });
}

// Solves "world frame = actor pose * offset" for the offset. An unrotated actor at (10, 0, 0) and
// a target at (10, 2, 0) give the offset (0, 2, 0).
void ApiActor::setCMassOffsetGlobalPose(const PhMat34& pose) {
    if (!areFinite("setCMassOffsetGlobalPose", pose)) return;
    disturbBody("setCMassOffsetGlobalPose", Needs::kBody,
                [&](Body& body) { body.setMassLocalPose(body.getGlobalPose().inverseTimes(toRigidPose(pose))); });
}

void ApiActor::setCMassOffsetGlobalPosition(const PhVec3& position) {
    if (!areFinite("setCMassOffsetGlobalPosition", position)) return;
    disturbBody("setCMassOffsetGlobalPosition", Needs::kBody,
                [&](Body& body) { body.setMassLocalPosition(body.getGlobalPose().inverseTransform(position)); });
}

void ApiActor::setCMassOffsetGlobalOrientation(const PhMat33& orientation) {
    if (!areFinite("setCMassOffsetGlobalOrientation", orientation)) return;
    disturbBody("setCMassOffsetGlobalOrientation", Needs::kBody, [&](Body& body) {
        // The conjugate of a unit quaternion is its inverse, so the actor's orientation times this
        // offset gives back the requested orientation.
        body.setMassLocalOrientation(body.getGlobalOrientation().conjugate() * orientation.toQuat());
    });
}

void ApiActor::setCMassGlobalPose(const PhMat34& pose) {
    if (!areFinite("setCMassGlobalPose", pose)) return;
    disturbBody("setCMassGlobalPose", Needs::kSimulatedBody,
                [&](Body& body) { moveMassFrameTo(body, toRigidPose(pose)); });
}

void ApiActor::setCMassGlobalPosition(const PhVec3& position) {
    if (!areFinite("setCMassGlobalPosition", position)) return;
    disturbBody("setCMassGlobalPosition", Needs::kSimulatedBody,
                [&](Body& body) { moveMassFrameTo(body, {massFrameOf(body).q, position}); });
}

// Turns the actor about its centre of mass, not about its origin: the centre is held in place, so
// with a nonzero offset the origin moves as well.
void ApiActor::setCMassGlobalOrientation(const PhMat33& orientation) {
    if (!areFinite("setCMassGlobalOrientation", orientation)) return;
    disturbBody("setCMassGlobalOrientation", Needs::kSimulatedBody,
                [&](Body& body) { moveMassFrameTo(body, {orientation.toQuat(), massFrameOf(body).p}); });
}

PhMat34 ApiActor::getCMassLocalPose() const {
    return readBody("getCMassLocalPose", Needs::kMassProperties, &Body::getMassLocalPose).toMatrix();
}

PhVec3 ApiActor::getCMassLocalPosition() const {
    return readBody("getCMassLocalPosition", Needs::kMassProperties, &Body::getMassLocalPose).p;
}

PhMat33 ApiActor::getCMassLocalOrientation() const {
    return PhMat33(readBody("getCMassLocalOrientation", Needs::kMassProperties, &Body::getMassLocalPose).q);
}

PhMat34 ApiActor::getCMassGlobalPose() const {
    return readBody("getCMassGlobalPose", Needs::kMassProperties, &massFrameOf).toMatrix();
}

PhVec3 ApiActor::getCMassGlobalPosition() const {
    return readBody("getCMassGlobalPosition", Needs::kMassProperties, &massFrameOf).p;
}

PhMat33 ApiActor::getCMassGlobalOrientation() const {
    return PhMat33(readBody("getCMassGlobalOrientation", Needs::kMassProperties, &massFrameOf).q);
}

// The value checks sit inside the edit, so a static actor is told about its kind and not about the
// mass. The body is not woken.
void ApiActor::setMass(float mass) {
    editBody("setMass", Needs::kBody, [&](Body& body) {
        if (!(mass > 0))
            PhFoundationReport(PhErrorCode::kInvalidParameter, "Body::setMass: mass is %f, should be positive!", mass);
        else if (std::isinf(mass))
            PhFoundationReport(PhErrorCode::kInvalidParameter, "Body::setMass: mass must be finite!");
        else
            body.setInverseMass(1 / mass);
    });
}

// The body stores the inverse, so 0.25 comes back as 4. A static actor gives 0 without a report,
// unlike the getters that use readBody.
float ApiActor::getMass() const {
    return isDynamic() ? 1 / actor.getBody()->getInverseMass() : 0;
}

// The moments belong to the principal axes and are stored as reciprocals: (2, 4, 5) becomes (0.5,
// 0.25, 0.2).
void ApiActor::setMassSpaceInertiaTensor(const PhVec3& moments) {
    editBody("setMassSpaceInertiaTensor", Needs::kBody,
             [&](Body& body) { body.setInverseInertia(safeReciprocal(moments)); });
}

PhVec3 ApiActor::getMassSpaceInertiaTensorVal() const {
    return safeReciprocal(readBody("getMassSpaceInertiaTensorVal", Needs::kMassProperties, &Body::getInverseInertia));
}

PhMat33 ApiActor::getGlobalInertiaTensorVal() const {
    return readBody("getGlobalInertiaTensorVal", Needs::kMassProperties,
                    [](const Body& body) { return worldTensor(body, safeReciprocal(body.getInverseInertia())); });
}

// Turns the stored reciprocals into world axes directly, so no matrix has to be inverted.
PhMat33 ApiActor::getGlobalInertiaTensorInverseVal() const {
    return readBody("getGlobalInertiaTensorInverseVal", Needs::kMassProperties,
                    [](const Body& body) { return worldTensor(body, body.getInverseInertia()); });
}

bool ApiActor::updateMassFromShapes(float density, float totalMass) {
    // Locks by hand because editBody cannot return a result; the guard has to live until the last
    // return.
    const auto guard = lockForWriting("updateMassFromShapes");
    if (!guard) return false;
    if (const char* fault = findFaultInMassRequest(*this, density, totalMass)) {
        reportRefusal("Actor", "updateMassFromShapes", fault);
        return false;
    }
    if (!getShapes().empty()) return actor.computeMassFromShapes("updateMassFromShapes", density, totalMass, false);

    Body& body = *actor.getBody();
    // Only an actor without shapes gets here, and the checks above leave it a totalMass above
    // zero. With no geometry to derive an inertia from, it gets unit moments and a default offset;
    // a totalMass of 4 stores an inverse mass of 0.25.
    body.setInverseMass(1 / totalMass);
    body.setInverseInertia(PhVec3(1));
    body.setMassLocalPose({});
    return true;
}

}  // namespace ph
