#include "physics/dynamics/contacts/SimSeam.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "physics/collision/RimRule.h"
#include "physics/collision/SolidEntry.h"
#include "physics/dynamics/context/SimThreadContext.h"
#include "physics/foundation/math/RotationVector.h"

namespace ph {
namespace {

/// Two ways out whose cosine is more than this lead out of one surface, if with a slight bend.
constexpr float kSameSurface = 0.95f;
/// And more than this, out of one without any. There the next piece keeps its contacts: the rims that a ball leaves
/// push it on, and with none to hold it back it would roll ever faster.
constexpr float kLevel = 0.998f;
/// The least cosine between the surfaces of a ramp and of the floor at its foot.
constexpr float kLeastBend = 0.3f;
/// How much higher the next piece may lie, as a share of the depth at rest.
constexpr float kUnevenness = 0.1f;

/// Directions whose cosine is more than this are much the same.
constexpr float kAlike = 0.7f;
/// And those whose cosine is less than minus this lead against each other.
constexpr float kOpposed = 0.9f;

class ContactList final : public LowContactCallback {
public:
    explicit ContactList(LowArray<LowContact>& scratch) : contacts(scratch) { contacts.clear(); }
    void addContact(const LowContact& contact) override { contacts.push_back(contact); }

private:
    LowArray<LowContact>& contacts;
};

}  // namespace

SimSeam::SimSeam(SimContactManager& next, SimThreadContext& thread, const PhVec3& down)
    : next(next),
      thread(thread),
      down(down),
      body(next.getLoad()),
      bodyIsFirst((body == next.getAtom0()) != next.method.swapped),
      restDepth(next.settings.contactDistance),
      formerDepth(next.seamDepth),
      contacts(thread.contactCache.entryContacts) {}

bool SimSeam::isOnLevel(const SimContactManager& pair) const {
    const SimBodyAtom* carrier = pair.getCarrier().getAtom();
    return pair.active && !pair.settings.noResponse && body && pair.getLoad() == body &&
           (!carrier || carrier->inverseMass.mass == 0);
}

const SimBodyShape& SimSeam::ownShapeOf(const SimContactManager& pair) const {
    return *(body == pair.getAtom0() ? pair.bodyShape0 : pair.bodyShape1);
}

bool SimSeam::isSolid(const SimContactManager& pair) {
    return LowIsSolid(pair.getCarrier().getShape().getGeometry().type);
}

PhVec3 SimSeam::findWayOut(const SimContactManager& pair) {
    const LowContact deepest = pair.callback->getDeepest();
    const PhVec3 wayOut = deepest.normal * -deepest.separation;
    return pair.getLoad() == pair.getAtom0() ? wayOut : -wayOut;
}

/// How far the body has got beyond where it would rest.
PhVec3 SimSeam::findOvershoot(const PhVec3& wayOut) const {
    const float excess = wayOut.length() - restDepth;
    return excess > kUnevenness * restDepth ? wayOut.unit() * -excess : PhVec3();
}

void SimSeam::tellOthersOfPassage() const {
    if (!next.isLoadBehind() || !isOnLevel(next)) return;
    const PhVec3 overshoot = findOvershoot(findWayOut(next));
    const PhVec3 inward = overshoot.unit();
    body->managers.forEach([&](SimConstraintBase& constraint) {
        auto& other = static_cast<SimContactManager&>(constraint);
        if (&other == &next || &ownShapeOf(other) != &ownShapeOf(next) || !isOnLevel(other)) return;
        // A body that is pressed on a floor goes on to lie on that.
        if (dot(findWayOut(other), inward) > 0 && other.callback->hasPressed()) return;
        PhVec3& known = other.pairCache.overshoot;
        // A solid piece that holds the body goes on to do so.
        if (!known.isZero() && other.pairCache.aside.isZero() && !other.isLoadBehind()) return;
        const float sign = (body == other.getAtom0()) != other.method.swapped ? 1.0f : -1.0f;
        const PhVec3 own = other.isLoadBehind() && known.isZero() ? findOvershoot(findWayOut(other)) : known * sign;
        const float missing = overshoot.length() - dot(own, inward);
        if (missing <= kUnevenness * restDepth) return;
        known = (own + inward * missing) * sign;
        other.pairCache.aside += inward * missing * sign;
    });
}

bool SimSeam::leadsDown() const {
    if (!next.isTouching() || !isOnLevel(next)) return false;
    const PhVec3 wayOut = findWayOut(next);
    return dot(wayOut, down) > kAlike * wayOut.length();
}

bool SimSeam::leadsAside() const {
    return next.isTouching() && isOnLevel(next) && isSolid(next) &&
           RimRule::areAcross(dot(findWayOut(next).unit(), down));
}

/// How far the body went in the last step, as seen from the next piece, which may move and turn.
PhVec3 SimSeam::findWay() const {
    const auto& [center, way, turn] = next.getCarrier().getLastMotion();
    const PhVec3 place = body->getPose().p - center;
    return body->getLastMotion().linear - way - (place - turnedBy(PhQuat(), -turn).rotate(place));
}

/// How far the body has just come from beside, as seen from the piece. Nothing if it has rather come from above or
/// below, or hardly at all.
PhVec3 SimSeam::findSlideIn() const {
    const PhVec3 way = findWay();
    const float fall = dot(way, down);
    const PhVec3 slide = way - down * fall;
    return slide.lengthSquared() > square(std::max(std::fabs(fall), restDepth / 8)) ? slide : PhVec3();
}

void SimSeam::leaveSideways() {
    if (!isOnLevel(next)) return;
    const PhQuat& turn = SimPoseOf(next.getCarrier().getAtom()).q;
    if (next.mayBeAtSeam()) next.slideIn = turn.inverseRotate(findSlideIn());
    if (!next.hasSlidIn() || !leadsDown() || next.isLoadBehind() || !isShutBelow()) return;
    // Nor is it to go on through a thin wall.
    const PhVec3 slideIn = turn.rotate(next.slideIn);
    if (!leaveAcross(down, slideIn)) stopAtSide(slideIn.unit());
}

/// A body on a floor is a little deep in it, so a thin end gets under a wall before the rest touches that. From so far
/// in, no side is the nearest way out. So the side is looked for farther back, and the body held where it is.
void SimSeam::stopAtSide(const PhVec3& ahead) {
    if (!isSolid(next)) return;
    // Halfway up the wall, its top and its underside are the farthest.
    const SimBodyShape& wall = next.getCarrier();
    const float middle = (findReach(wall, down) - findReach(wall, -down)) / 2;
    const PhVec3 lift = down * (middle - dot(next.callback->getDeepest().point, down));
    float nearest = 0;
    float farthest = measureAlong(ahead, next);
    constexpr int kMostTries = 6;
    for (int i = 0; i < kMostTries; ++i) {
        const float back = (nearest + farthest) / 2;
        const PhVec3 shift = lift - ahead * back;
        findContactsAt(shift, next);
        if (contacts.empty()) {
            farthest = back;
            continue;
        }
        const PhVec3 way = findWayOfContacts();
        if (RimRule::areAcross(dot(way, down)) && dot(way, ahead) < 0) {
            const float depth = std::max(findWayOut(next).length(), restDepth);
            replaceContacts(shift, depth, depth);
            return;
        }
        nearest = back;
    }
}

void SimSeam::leaveCrack() {
    if (!leadsAside() || next.isLoadBehind()) return;
    const PhVec3 wayOut = findWayOut(next);
    const PhVec3 side = wayOut.unit();
    // A script may pull it elsewhere than gravity does.
    const PhVec3& pull = body->acceleration.linear;
    // It is held rather than lifted, or it would come out of the crack, fall back and hop for ever.
    const float mostDepth = std::max(wayOut.length(), restDepth);
    if (isShutBeside(side) && leaveAcross(side, pull, mostDepth)) next.isNearSeam = false;
}

/// Has the body leave the next piece across a way that is shut, but not along `refused`, and as if it were no more than
/// `mostDepth` deep in it. Returns whether it can.
bool SimSeam::leaveAcross(const PhVec3& shutWay, const PhVec3& refused, float mostDepth) {
    // Farther in, the other ways are shorter than that. A long body is far in before it touches by more than a thin
    // end, so it has to be looked for farther on.
    constexpr int kMostTries = 5;
    PhVec3 shift = shutWay * (-0.5f * measureAlong(shutWay, next));
    PhVec3 way = shutWay;
    for (int i = 0; i < kMostTries && !RimRule::areAcross(dot(way, shutWay)); ++i) {
        shift *= 2;
        findContactsAt(shift, next);
        if (contacts.empty()) return false;
        way = findWayOfContacts();
    }
    constexpr float kRounding = 0.01f;
    if (!RimRule::areAcross(dot(way, shutWay)) || dot(way, refused) > kRounding * refused.length()) return false;
    replaceContacts(shift, mostDepth);
    return true;
}

/// Has the body touch the next piece as it would a little elsewhere.
void SimSeam::replaceContacts(const PhVec3& shift, float mostDepth, float leastDepth) {
    next.forgetContacts({});
    next.callback->beginContacts();
    for (LowContact& contact : contacts) {
        contact.point -= shift;
        contact.separation = std::clamp(contact.separation, -mostDepth, -leastDepth);
        next.callback->addContact(contact);
    }
    next.callback->endContacts();
}

/// Whether another piece stands where the body would leave the next one, with no room for it between the two.
bool SimSeam::isShutBeside(const PhVec3& side) const {
    const PhVec3 point = next.callback->getDeepest().point;
    bool isShut = false;
    body->managers.forEach([&](const SimConstraintBase& constraint) {
        const auto& wall = static_cast<const SimContactManager&>(constraint);
        if (isShut || &wall == &next || &ownShapeOf(wall) != &ownShapeOf(next)) return;
        if (!wall.isTouching() || !isOnLevel(wall) || !isSolid(wall)) return;
        const PhVec3 out = findWayOut(wall).unit();
        if (dot(out, side) > -kOpposed) return;
        const float room =
            dot(point, side + out) - findReach(next.getCarrier(), side) - findReach(wall.getCarrier(), out);
        isShut = room < restDepth / 2;
    });
    return isShut;
}

/// Whether the body would have no room between the next piece and a floor under it.
bool SimSeam::isShutBelow() const {
    const float room = measureRoomBelow() - restDepth / 2;
    bool isShut = false;
    body->managers.forEach([&](const SimConstraintBase& constraint) {
        const auto& floor = static_cast<const SimContactManager&>(constraint);
        const float depth = floor.isTouching() && isOnLevel(floor) ? -dot(findWayOut(floor), down) : 0;
        isShut = isShut || (depth > 0 && depth > room);
    });
    return isShut;
}

/// How high the underside of the next piece is over that of the body, which may have got into it with a thin end only.
float SimSeam::measureRoomBelow() const {
    if (!isSolid(next)) return measureAlong(down, next) - dot(findWayOut(next), down);
    return findReach(ownShapeOf(next), down) - findReach(next.getCarrier(), down);
}

float SimSeam::findReach(const SimBodyShape& shape, const PhVec3& axis) const {
    return LowReachAlong(shape.getShape().getGeometry(), shape.computeWorldFrame(), axis,
                         thread.contactCache.vertexStamps);
}

bool SimSeam::cross() {
    next.seamDepth = 0;
    if (!isOnLevel(next) || next.isLoadBehind()) return false;
    const PhVec3 side = findWayOut(next).unit();
    const auto isAnyFormer = [&](bool (SimSeam::*carries)(const SimContactManager&, const PhVec3&, const PhVec3&)) {
        bool isFound = false;
        body->managers.forEach([&](const SimConstraintBase& constraint) {
            const auto& former = static_cast<const SimContactManager&>(constraint);
            if (isFound || &former == &next || !former.isTouching() || !isOnLevel(former)) return;
            const PhVec3 wayOut = findWayOut(former);
            // If it has just come to both, the one that it is deeper in is its floor.
            if (former.mayBeAtSeam() && wayOut.lengthSquared() < findWayOut(next).lengthSquared()) return;
            if (dot(wayOut.unit(), side) > kLevel) return;
            if (isBuriedIn(former, wayOut)) return;
            isFound = (this->*carries)(former, wayOut, side);
        });
        return isFound;
    };
    if (isAnyFormer(&SimSeam::staysAbove)) return true;
    // Only if the body slides past the next piece on none of the others may one of them be a ramp that leads onto it.
    // Of two rails, each would else pass for a ramp onto the other's next piece.
    isAnyFormer(&SimSeam::slidesOnto);
    return false;
}

/// Finds the contacts with a piece that the body would have a little elsewhere.
void SimSeam::findContactsAt(const PhVec3& shift, const SimContactManager& pair, float slack) {
    std::array<const SimBodyShape*, 2> shapes{pair.bodyShape0, pair.bodyShape1};
    if (pair.method.swapped) std::swap(shapes[0], shapes[1]);
    std::array<LowCachedTransform, 2> poses{shapes[0]->computeWorldFrame(), shapes[1]->computeWorldFrame()};
    poses[shapes[0]->getAtom() == body ? 0 : 1].t += shift;
    ContactList list(contacts);
    LowPairCache noMemory;
    pair.method.method(shapes[0]->getShape().getGeometry(), shapes[1]->getShape().getGeometry(), poses[0], poses[1],
                       list,
                       {.threadCache = thread.contactCache,
                        .pairCache = noMemory,
                        .restDepth = slack * pair.settings.contactDistance,
                        .skinWidths = pair.settings.skinWidths});
}

const LowContact& SimSeam::findDeepest() const {
    return *std::ranges::min_element(contacts, {}, &LowContact::separation);
}

PhVec3 SimSeam::findWayOfContacts() const {
    return bodyIsFirst ? findDeepest().normal : -findDeepest().normal;
}

/// A body that is wholly inside a piece doesn't meet those that stand on that, so it needs all that it does meet. But a
/// floor soon lifts it out, and there has been time to stop it by the next step.
bool SimSeam::isBuriedIn(const SimContactManager& former, const PhVec3& wayOut) const {
    const PhVec3 up = wayOut.unit();
    const bool isFloor = -dot(up, down) > kAlike;
    return (!isFloor || former.mayBeAtSeam()) && wayOut.length() > measureAlong(up, former);
}

/// How thick the body's shape is.
float SimSeam::measureAlong(const PhVec3& direction, const SimContactManager& pair) const {
    const SimBodyShape& shape = ownShapeOf(pair);
    return 2 * dot(absolute(direction), shape.getShape().computeBounds(shape.computeWorldFrame()).extents);
}

/// Whether a third piece would be in the way up there as the next one is here: a wall, say, that stands on a tile.
/// Asks all pieces that are near, so it must come last.
bool SimSeam::meetsAnother(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side) {
    const PhVec3 shift = wayOut + wayOut.unit() * (kUnevenness * restDepth);
    const auto isInTheWay = [&](const SimContactManager& pair) {
        if (&pair == &next || &pair == &former || !isOnLevel(pair)) return false;
        findContactsAt(shift, pair);
        const float sign = (body == pair.getAtom0()) != pair.method.swapped ? 1.0f : -1.0f;
        return std::ranges::any_of(
            contacts, [&](const LowContact& contact) { return sign * dot(contact.normal, side) > kAlike; });
    };
    // On many pieces, an obstacle above one mostly is above the others too.
    if (obstacle && isInTheWay(*obstacle)) return true;
    obstacle = nullptr;
    body->managers.forEach([&](const SimConstraintBase& constraint) {
        const auto& pair = static_cast<const SimContactManager&>(constraint);
        if (!obstacle && isInTheWay(pair)) obstacle = &pair;
    });
    return obstacle;
}

/// How far the body went along a surface in the last step.
PhVec3 SimSeam::slideAlong(const PhVec3& up) const {
    const PhVec3 motion = body->getLastMotion().linear;
    return motion - up * dot(up, motion);
}

/// Drops the contacts if the body would have none on the surface of the former piece. That holds it off the next.
bool SimSeam::staysAbove(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side) {
    const PhVec3 up = wayOut.unit();
    // A round body that lies higher meets an edge later. So the edge is also looked for a little ahead.
    const PhVec3 above = wayOut + up * (kUnevenness * restDepth) + slideAlong(up).unit() * restDepth;
    findContactsAt(above, next, kUnevenness);
    // Nor may a thin wall let go a body that is nearly through it.
    const float excessDepth = findWayOut(next).length() - measureAlong(side, next) / 2;
    if (contacts.empty() && excessDepth > 0) findContactsAt(above + side * excessDepth, next, kUnevenness);
    if (!contacts.empty() || meetsAnother(former, wayOut, side)) return false;
    // A body that has fallen so deep has come into both from above.
    const PhVec3 overshoot = findOvershoot(wayOut);
    next.forgetContacts(bodyIsFirst ? overshoot : -overshoot);
    next.callback->lostTouch();
    next.touching = false;
    return true;
}

/// At the foot of a ramp the next piece is in the way. It is a floor all the same if the body, a little farther on,
/// would lie no deeper in it than it has just slid.
bool SimSeam::slidesOnto(const SimContactManager& former, const PhVec3& wayOut, const PhVec3& side) {
    const PhVec3 up = wayOut.unit();
    if (dot(up, side) > kSameSurface) return false;
    const PhVec3 slide = slideAlong(up);
    const PhVec3 ahead = side * -(slide.length() + formerDepth + 4 * restDepth);
    const PhVec3 shift = wayOut + up * (kUnevenness * restDepth) + ahead;
    findContactsAt(shift, next);
    if (contacts.empty()) return false;

    const LowContact& deepest = findDeepest();
    const PhVec3 top = bodyIsFirst ? deepest.normal : -deepest.normal;
    const float cosine = dot(top, up);
    if (cosine < kLeastBend || dot(top, side) > kSameSurface) return false;
    const float depth = dot(ahead, top) - deepest.separation;
    // Rims may get into each other before they touch; see `RimRule`.
    const float slack = restDepth * std::sqrt(std::max(1 - square(cosine), 0.0f));
    if (depth > formerDepth + std::max(-dot(slide, top), 0.0f) + slack || meetsAnother(former, wayOut, side))
        return false;

    findContactsAt(shift, next);
    next.seamDepth = std::max(depth, kUnevenness * restDepth);
    next.forgetContacts({});
    next.callback->beginContacts();
    for (LowContact& contact : contacts) {
        contact.point -= shift;
        contact.separation -= dot(shift, top);
        next.callback->addContact(contact);
    }
    next.callback->endContacts();
    return true;
}

}  // namespace ph
