// A wheel as a shape. What it does in a step is in WheelShapeStep.cpp.

#include "physics/scene/wheels/WheelShape.h"

#include "physics/geo/Distance.h"
#include "physics/geo/RayTests.h"
#include "physics/scene/DebugGeometryBuffer.h"
#include "physics/scene/actors/Body.h"

namespace ph {

WheelShape::WheelShape(RbActor& owner, const CoreShapeDesc& desc, const WheelGeometry& wheel)
    : Shape(PhShapeType::kWheel, owner, desc),
      publicWheel(wheel.publicWheel),
      settings(*wheel.settings),
      modifier(wheel.modifier) {}

// The ray's length and place follow from the radius, the travel and the skid flag, so a change of
// torque, steering or spring leaves the bounds valid.
void WheelShape::setSettings(const PhWheelSettings& value) {
    const PhWheelSettings former = std::exchange(settings, value);
    const bool rayChanged = value.radius != former.radius || value.suspensionTravel != former.suspensionTravel ||
                            value.wheelFlags != former.wheelFlags;
    if (rayChanged) invalidateBounds();
}

// Writes the published speed too, so getAxleSpeed returns the new value before the next
// saveContact. Without the flag the call has no effect.
void WheelShape::setAxleSpeed(float speed) {
    if (has(PhWheelFlag::kAxleSpeedOverride)) axleSpeed = savedAxleSpeed = speed;
}

// Reads the copy that saveContact made, so the answer does not change while a substep works on the
// live contact.
Shape* WheelShape::getContact(PhWheelContactInfo& info) const {
    if (!savedContact.exists) return nullptr;
    info = savedContact;
    return savedContact.otherShape;
}

// With radius 0.4 and travel 0.2, a tire's ray runs from the origin to 0.6 below it. A skid's runs
// from 0.2 above to 0.2 below, and its radius plays no part.
PhSegment WheelShape::computeWorldSegment() const {
    const PhVec3& origin = getGlobalPose().t;
    if (!has(PhWheelFlag::kMaterialFrictionMode)) return {origin, origin - getUpAxis() * getReach()};
    const PhVec3 travel = getUpAxis() * settings.suspensionTravel;
    return {origin + travel, origin - travel};
}

// On a tilted or overturned wheel the top end need not have the larger coordinates, so the corners
// are sorted per axis.
PhBounds3 WheelShape::getWorldBounds() const {
    const auto [top, bottom] = computeWorldSegment();
    return {minimum(top, bottom), maximum(top, bottom)};
}

PhSphere WheelShape::computeWorldSphere() const {
    return {computeWorldSegment().center(), computeLocalSphere().radius};
}

bool WheelShape::checkOverlapSphere(const PhSphere& sphere) const {
    return PhSegmentPointDistSq(computeWorldSegment(), sphere.center).distanceSquared < square(sphere.radius);
}

bool WheelShape::checkOverlapOBB(const PhBox& box) const {
    // The ray has no volume, so coming this close to the box counts as touching it.
    constexpr float kRayThickness = 0.01f;
    return SegmentBoxDistSq(computeWorldSegment(), box).distanceSquared < square(kRayThickness);
}

bool WheelShape::checkOverlapAABB(const PhBounds3& bounds) const {
    const PhVec3& origin = getGlobalPose().t;
    if (bounds.contains(origin)) return true;
    const std::optional<BoxFaceHit> hit = PhRayAABBFaceHit({origin, -getUpAxis()}, bounds);
    return hit && hit->distance <= getReach();
}

bool WheelShape::checkOverlapCapsule(const PhCapsule& capsule) const {
    return SegmentSegmentDistSq(computeWorldSegment(), capsule.segment).distanceSquared < square(capsule.radius);
}

void WheelShape::drawOutline(DebugGeometryBuffer& buffer, uint32_t) const {
    constexpr uint32_t kWhite = 0xFFFFFFFF;
    constexpr uint32_t kAnchoredColor = 0x0000FFFF;
    constexpr uint32_t kRimSegments = 21;
    constexpr uint32_t kSpokes = 3;  // A triangle in the rim shows it turning.

    const PhSegment ray = computeWorldSegment();
    buffer.addArrow(ray.p0, -getUpAxis(), ray.direction().length(), 1, kWhite);

    const PhMat34& pose = getGlobalPose();
    // In the air the wheel is drawn with its rim touching the ray's lower end.
    const PhVec3 lowestPoint = contact.exists ? pose.t - getUpAxis() * contact.contactPosition : ray.p1;
    // The spin about z comes first; the quarter turn about y then carries z onto x, the axle, and
    // the steering angle adds to it.
    const PhQuat turn = PhQuat::fromAxisAngle(kAxisY, settings.steerAngle + kPi / 2) *  //
                        PhQuat::fromAxisAngle(kAxisZ, wheelAngle);
    const PhMat34 hub{pose.M * PhMat33(turn), lowestPoint + getUpAxis() * settings.radius};
    const uint32_t color = contact.contactPoint == getWorldAnchor() ? kWhite : kAnchoredColor;
    buffer.addCircle(kRimSegments, hub, color, settings.radius);
    buffer.addCircle(kSpokes, hub, color, settings.radius);
}

}  // namespace ph
