#include "physics/dynamics/contacts/SimContactManager.h"

#include <algorithm>
#include <array>
#include <utility>

#include "physics/collision/SolidEntry.h"
#include "physics/dynamics/context/SimThreadContext.h"
#include "physics/foundation/math/RotationVector.h"

namespace ph {

void SimContactManager::init(const DynManagerDesc& desc, const SimBodyShape& first, const SimBodyShape& second,
                             SimContactCallback& pooledCallback) {
    settings = desc;
    bodyShape0 = &first;
    bodyShape1 = &second;
    callback = &pooledCallback;
    method = LowSelectContactMethod(first.getShape().getGeometry().type, second.getShape().getGeometry().type);
    pairCache = {};
    touching = desc.touching;
    slideIn = {};
    callback->lostTouch();
    deactivate();
    attach(first.getAtom(), second.getAtom(), &SimBodyAtom::managers);
}

void SimContactManager::deactivate() {
    active = false;
    journey.reset();
    seamDepth = 0;
    isBehind = false;
    callback->rest();
    // The pair may wake without having moved, and needs its contacts back then.
    isStale = true;
}

void SimContactManager::setContactDistance(float distance) {
    // Contacts that are kept from step to step have the former distance in their position errors.
    if (std::exchange(settings.contactDistance, distance) == distance) return;
    isStale = true;
    changes.contactsAreStale = true;
}

bool SimContactManager::update(SimThreadContext& thread, const SimGravity& gravity) {
    isNearSeam = false;
    const bool isFresh = std::exchange(isStale, false);
    if (!isFresh && !bodyShape0->changedSince(managerStamp, dynamicsStamp) &&
        !bodyShape1->changedSince(managerStamp, dynamicsStamp)) {
        shift = {};
        if (journey) updateTravel(false);
        return false;
    }
    // The features that touched may be others now, although nothing has moved.
    if (std::max(bodyShape0->getShape().getStamp(), bodyShape1->getShape().getStamp()) > managerStamp) pairCache = {};

    // What a script has just made may only now have been put in its place, and pushes nobody by that.
    const bool wasPut = !isFresh && (bodyShape0->wasPut(managerStamp) || bodyShape1->wasPut(managerStamp));
    if (isFresh && !journey) {
        recallTravel();
    } else if (wasPut || journey) {
        updateTravel(wasPut);
    }

    // The running update has already raised the stamp; changes after it will carry the raised one.
    const SimStamp formerStamp = std::exchange(managerStamp, changes.managerStamp - 1);
    dynamicsStamp = changes.dynamicsStamp;
    const bool wasTouching = std::exchange(touching, generate(thread, gravity));
    shift = wasPut && touching ? findShift(formerStamp) : PhVec3();
    isNearSeam = touching && (!wasTouching || seamDepth > 0);
    return touching != wasTouching;
}

const SimBodyAtom* SimContactManager::getLoad() const {
    return getAtom0() && getAtom0()->inverseMass.mass != 0 ? getAtom0() : getAtom1();
}

inline bool isMovedByScript(const SimBodyAtom* carrier) {
    return !carrier || carrier->isMovedByScript();
}

/// Scripts also move what stands on their platforms. If one has done so from the start, it goes on while the load runs,
/// until that rests there on its own. Scripts may also move the two in different steps. Then only the latest second
/// tells.
bool SimContactManager::Journey::isMovedAlong(const PhVec3& way, const PhVec3& ownWay, uint32_t stepsPerUsual) {
    constexpr int kLeastEqualPuts = 3;
    constexpr int kLeastRests = 6;
    constexpr float kRounding = 0.005f;
    constexpr float kRestingShare = 0.02f;    // Many scripts slow down smoothly and never quite stop.
    constexpr float kForgottenShare = 0.03f;  // In a usual step.
    constexpr float kMostApart = 0.1f;
    constexpr float kLeastWay = 0.001f;
    const auto areAlike = [](const PhVec3& one, const PhVec3& other, float mostApart) {
        return distanceSquared(one, other) < square(mostApart) * one.lengthSquared();
    };
    if (!way.isZero()) {
        const bool isResting = ownWay.lengthSquared() < square(kRestingShare) * way.lengthSquared();
        if (equalPuts < kLeastEqualPuts) equalPuts = areAlike(way, ownWay, kRounding) ? equalPuts + 1 : 0;
        if (rests < kLeastRests) rests = isResting ? rests + 1 : 0;
    }
    const float keptShare = 1 - kForgottenShare / static_cast<float>(stepsPerUsual);
    latestWay = latestWay * keptShare + way;
    latestOwnWay = latestOwnWay * keptShare + ownWay;
    return (equalPuts == kLeastEqualPuts && rests < kLeastRests) ||
           (latestWay.lengthSquared() > square(kLeastWay) && areAlike(latestWay, latestOwnWay, kMostApart));
}

void SimContactManager::updateTravel(bool wasPut) {
    // How far it went in steps of another length does not tell how fast it is. What has been let go, or moves with a
    // velocity by now, takes its load along by that alone.
    if (changes.stepLengthChanged || !isMovedByScript(getCarrier().getAtom())) journey.reset();
    if (isCarrying()) moveHoldAlong();
    const DynVelocity way = wasPut ? findCarryingShift() : DynVelocity{};
    if (!journey) {
        if (way.linear.isZero() && way.angular.isZero()) return;
        journey = std::make_unique<Journey>();
    }
    const PhVec3 ownWay = getLoad() ? getLoad()->getOwnWayIn(changes.dynamicsStamp) : PhVec3();
    const bool isMovedAlong = journey->isMovedAlong(way.linear, ownWay, changes.stepsPerUsual);
    journey->travel.add(isMovedAlong ? DynVelocity{} : way, changes.stepsPerUsual,
                        changes.frameStepsAfter(changes.dynamicsStamp));
    journey->carriedFrom = SimPoseOf(getLoad()).p;
    if (!journey->travel.hasBegun() && !isMovedAlong) journey.reset();
}

/// Whether a load was put farther together with its carrier, as the child of a platform is. It may run on it meanwhile.
inline bool isAccompanied(const DynVelocity& way, const DynVelocity& shift, const PhVec3& ownWay) {
    return distanceSquared(way.linear, shift.linear - ownWay) + distanceSquared(way.angular, shift.angular) <=
           (way.linear.lengthSquared() + way.angular.lengthSquared()) / 4;
}

/// A bat must hit a ball at the first touch, although the ball has not seen it come.
void SimContactManager::recallTravel() {
    const SimBodyAtom* load = getLoad();
    const SimBodyShape& carrier = getCarrier();
    if (!load || !carrier.isOnItsWay() || !isMovedByScript(carrier.getAtom())) return;

    const SimStamp now = changes.dynamicsStamp;
    journey = std::make_unique<Journey>();
    journey->carriedFrom = load->getPose().p;
    const PhVec3 place = carrier.getPoseIn(now).inverseTransform(journey->carriedFrom);
    SimStamp step = std::max(now - std::min(now, SimTrail::kStepsKept * changes.stepsPerUsual), changes.steadySince);
    PhPose before = carrier.getPoseIn(step);
    bool isTaken = false;
    while (++step <= now) {
        const PhPose after = carrier.getPoseIn(step);
        if (after == before) {
            journey->travel.add({}, changes.stepsPerUsual, changes.frameStepsAfter(step));
            continue;
        }
        const PhVec3 way = after.transform(place) - before.transform(place);
        journey->travel.add(isJump(way, step) ? DynVelocity{} : DynVelocity{way, rotationBetween(before.q, after.q)},
                            changes.stepsPerUsual, changes.frameStepsAfter(step));
        isTaken = isAccompanied({way}, {load->getShiftIn(step)}, load->getOwnWayIn(step));
        before = after;
    }
    // Who is put farther with it, as the child of a platform is, would be taken twice as far.
    if (isTaken || !journey->travel.hasBegun()) journey.reset();
}

DynVelocity SimContactManager::findCarryingShift() const {
    const SimBodyShape& carrier = getCarrier();
    const SimBodyShape& load = &carrier == bodyShape0 ? *bodyShape1 : *bodyShape0;
    if (!isMovedByScript(carrier.getAtom())) return {};
    const PhVec3 place = SimPoseOf(getLoad()).p;
    const DynVelocity way{carrier.getShiftAt(place, managerStamp), carrier.getTurn(managerStamp)};
    const DynVelocity loadShift{load.getShiftAt(place, managerStamp), load.getTurn(managerStamp)};
    const PhVec3 ownWay = getLoad() ? getLoad()->getOwnWayIn(changes.dynamicsStamp) : PhVec3();
    return isAccompanied(way, loadShift, ownWay) || isJump(way.linear, changes.dynamicsStamp) ? DynVelocity{} : way;
}

/// The load is held to where its carrier would be if it had moved as smoothly as it took the load along.
void SimContactManager::moveHoldAlong() {
    const int carrier = getLoad() == getAtom1() ? 0 : 1;
    const SimBodyAtom* atom = carrier == 0 ? getAtom0() : getAtom1();
    const auto& [linear, angular] = journey->travel.get();
    const PhQuat turn = turnedBy(PhQuat(), angular);
    const PhPose way{turn, journey->carriedFrom + linear - turn.rotate(journey->carriedFrom)};
    const PhPose* formerPose = atom ? atom->getFormerPose() : nullptr;
    const PhPose& pose = SimPoseOf(atom);
    callback->moveHold(carrier, pose.inverseTimes(way * (formerPose ? *formerPose : pose)), DynShift::kMass);
}

DynVelocity SimContactManager::getCarryingVelocity(const PhVec3& point, float inverseDt) const {
    const auto& [linear, angular] = journey->travel.get();
    const float scale = getLoad() == getAtom1() ? inverseDt : -inverseDt;
    return {(linear + cross(angular, point - SimPoseOf(getLoad()).p)) * scale, angular * scale};
}

float SimContactManager::getCarrierLead(const PhVec3& normal) const {
    // What is pushed by a fast wall must not sink into it.
    const float leap =
        std::clamp(dot(journey->travel.getLeap(), normal), -settings.contactDistance, settings.contactDistance);
    return getLoad() == getAtom1() ? leap : -leap;
}

/// What goes farther at once is not on its way. What goes on like that may be, but not over most of what is in it.
bool SimContactManager::isTooFar(const PhVec3& way, bool goesOn) const {
    const float mostSkins = goesOn ? 40 : 12;
    return !(way.lengthSquared() < square(mostSkins * settings.skinWidths));
}

/// A belt that is set back by a tile jumps. Right after that, only the put before it tells that the belt goes on.
bool SimContactManager::isJump(const PhVec3& way, SimStamp step) const {
    constexpr float kMostTimes = 4;
    if (!isTooFar(way, false)) return false;
    if (isTooFar(way, true)) return true;
    const SimBodyShape& carrier = getCarrier();
    const PhVec3 place = carrier.getPoseIn(step).inverseTransform(SimPoseOf(getLoad()).p);
    int putsLeft = 2;
    for (SimStamp back = 1; back <= SimTrail::kMostStepsApart * changes.stepsPerUsual && putsLeft > 0; ++back) {
        const PhVec3 formerWay = carrier.getWayIn(step - back, place);
        const bool isAsFar = way.lengthSquared() < square(kMostTimes) * formerWay.lengthSquared();
        if (isAsFar && dot(way, formerWay) > 0) return false;
        if (!formerWay.isZero()) --putsLeft;
    }
    return true;
}

/// How far a script has just put the carrier on its way, where the load is.
PhVec3 SimContactManager::findCarrierWay() const {
    const SimBodyShape& carrier = getCarrier();
    if (!carrier.isOnItsWay()) return {};
    const SimStamp now = changes.dynamicsStamp;
    const PhVec3 way = carrier.getWayIn(now, carrier.getPoseIn(now).inverseTransform(SimPoseOf(getLoad()).p));
    return isJump(way, now) ? PhVec3() : way;
}

/// Of what has a weight, only steering counts: who is kept upright by a script must get over kerbs.
PhVec3 SimContactManager::findShift(SimStamp formerStamp) const {
    const PhVec3 place = SimPoseOf(getLoad()).p;
    const PhVec3 down = getLoad() ? getLoad()->acceleration.linear.unit() : PhVec3();
    const PhVec3 turn = bodyShape0->getTurn(formerStamp) - bodyShape1->getTurn(formerStamp);
    const PhVec3 steering = down.isZero() ? turn : down * dot(turn, down);
    const PhVec3 found = bodyShape0->getShiftAt(place, formerStamp) - bodyShape1->getShiftAt(place, formerStamp) +
                         cross(steering, callback->getDeepest().point - place);
    return isSentAway(found) ? PhVec3() : found;
}

bool SimContactManager::isPutIntoWall(const PhVec3& normal, const PhVec3& point) const {
    const SimBodyAtom* load = getLoad();
    if (shift.isZero() || getCarrier().getAtom() || !load->wasJustPut()) return false;
    const PhVec3& weight = load->acceleration.linear;
    return 2 * square(dot(normal, weight)) < weight.lengthSquared() && dot(point - load->getPose().p, weight) < 0;
}

/// What has come through a mesh is not to be gone for long. And a script may move a lift or a hero by putting it a
/// little farther in every step. What is in the way must keep up.
float SimContactManager::getMaxPartingSpeed(const PhVec3& normal, const SimStepSettings& step) const {
    const float depth = isBehind ? -callback->getDeepest().separation : 0;
    return SimMaxPartingSpeed(step, std::max(settings.contactDistance, depth)) +
           std::max(-dot(shift, normal), 0.0f) * step.inverseDt;
}

/// Whether the two meet no faster than they would by falling as deep as they lie in each other at rest.
inline bool SimContactManager::isSettling(const SimGravity& gravity) const {
    const auto velocityOf = [](const SimBodyAtom* atom) { return atom ? atom->velocity.linear : PhVec3(); };
    return (velocityOf(getAtom0()) - velocityOf(getAtom1())).lengthSquared() <
           2 * gravity.strength * settings.contactDistance;
}

/// Nothing where the way that the first has come is not to hold it back.
inline std::optional<LowMotion> SimContactManager::findMotion(const SimBodyAtom* first,
                                                              const SimBodyAtom* second) const {
    if (settings.noResponse || callback->letsPass()) return std::nullopt;
    const auto motionOf = [&](const SimBodyAtom* atom) {
        const DynVelocity motion = atom ? atom->getLastMotion() : DynVelocity();
        // What has just stopped has no velocity any more, but still came as far as the ball that it kicked.
        const bool hasStopped = !motion.linear.isZero();
        return isMovedByScript(atom) && !hasStopped ? DynVelocity{findCarrierWay(), motion.angular} : motion;
    };
    const DynVelocity motion0 = motionOf(first);
    const DynVelocity motion1 = motionOf(second);
    const auto spinOf = [&](const SimBodyAtom* atom) {
        return atom && atom->inverseMass.mass == 0 ? atom->velocity.angular * changes.dt : PhVec3();
    };
    LowMotion motion{motion0.linear - motion1.linear,
                     {{{SimPoseOf(first).p, motion0.angular, spinOf(first)},
                       {SimPoseOf(second).p, motion1.angular, spinOf(second)}}}};
    const auto hasMass = [](const SimBodyAtom* atom) { return atom && atom->inverseMass.mass != 0; };
    const auto wasPut = [&](const SimBodyAtom* atom) { return hasMass(atom) && atom->wasPutElsewhere(); };
    if (!wasPut(first) && !wasPut(second)) return motion;
    // What a script puts a little farther has come that way, too, but pushes on what gives way.
    if ((hasMass(first) && hasMass(second)) || isSentAway(motion.way)) return std::nullopt;
    const PhVec3 up = -getLoad()->acceleration.linear.unit();
    motion.kerbExit = getLoad() == first ? up : -up;
    return motion;
}

bool SimContactManager::generate(SimThreadContext& thread, const SimGravity& gravity) {
    const SimBodyShape& first = method.swapped ? *bodyShape1 : *bodyShape0;
    const SimBodyShape& second = method.swapped ? *bodyShape0 : *bodyShape1;
    const LowGeometry& geometry0 = first.getShape().getGeometry();
    const LowGeometry& geometry1 = second.getShape().getGeometry();
    std::array<LowCachedTransform, 2> copies;
    const LowCachedTransform& transform0 = thread.transforms.get(first, changes.managerStamp, copies[0]);
    const LowCachedTransform& transform1 = thread.transforms.get(second, changes.managerStamp, copies[1]);
    const LowContactMethodContext context{.threadCache = thread.contactCache,
                                          .pairCache = pairCache,
                                          .restDepth = settings.contactDistance,
                                          .skinWidths = settings.skinWidths,
                                          .settling = isSettling(gravity) ? gravity.direction : PhVec3(),
                                          .motion = findMotion(first.getAtom(), second.getAtom())};
    if (!context.motion) pairCache.overshoot = pairCache.aside = {};
    callback->beginContacts();
    const bool found =
        LowAreFastSolids(geometry0, geometry1, context)
            ? LowCollideFastSolids(method.method, geometry0, geometry1, transform0, transform1, *callback, context)
            : method.method(geometry0, geometry1, transform0, transform1, *callback, context);
    callback->endContacts();
    pairCache.aside = {};
    isBehind = geometry1.type == LowGeometryType::kTriangleMesh &&
               std::ranges::any_of(pairCache.passages, &LowMeshPassagePoint::isBehind);
    return found;
}

void SimContactManager::forgetContacts(const PhVec3& overshoot) {
    pairCache.state = 0;
    pairCache.overshoot = overshoot;
    pairCache.features = {};
}

void SimContactManager::buildRows(const SimRowContext& context) {
    if (responds()) callback->buildRows(context);
}

}  // namespace ph
