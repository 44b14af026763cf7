#include "physics/dynamics/contacts/SimContactManager.h"

#include <array>
#include <utility>

#include "physics/collision/SolidEntry.h"
#include "physics/dynamics/context/SimThreadContext.h"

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
    callback->lostTouch();
    deactivate();
    attach(first.getAtom(), second.getAtom(), &SimBodyAtom::managers);
}

void SimContactManager::deactivate() {
    active = false;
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
    const bool isFresh = std::exchange(isStale, false);
    if (!isFresh && !bodyShape0->changedSince(managerStamp, dynamicsStamp) &&
        !bodyShape1->changedSince(managerStamp, dynamicsStamp)) {
        shift = {};
        return false;
    }
    // The features that touched may be others now, although nothing has moved.
    if (std::max(bodyShape0->getShape().getStamp(), bodyShape1->getShape().getStamp()) > managerStamp) pairCache = {};

    // Who has just come may have been put in place only after that.
    const bool wasPut = !isFresh && (bodyShape0->wasPut(managerStamp) || bodyShape1->wasPut(managerStamp));
    shift = wasPut ? findShift() : PhVec3();

    // The running update has already raised the stamp; changes after it will carry the raised one.
    managerStamp = changes.managerStamp - 1;
    dynamicsStamp = changes.dynamicsStamp;
    const bool wasTouching = std::exchange(touching, generate(thread, gravity));
    return touching != wasTouching;
}

PhVec3 SimContactManager::findShift() const {
    constexpr float kMostSkins = 12;
    const bool canPushFirst = getAtom0() && getAtom0()->inverseMass.mass != 0;
    const PhVec3 place = SimPoseOf(canPushFirst ? getAtom0() : getAtom1()).p;
    const PhVec3 found = bodyShape0->getShiftAt(place, managerStamp) - bodyShape1->getShiftAt(place, managerStamp);
    // What goes farther at once is not on its way.
    return found.lengthSquared() < square(kMostSkins * settings.skinWidths) ? found : PhVec3();
}

/// A script may move a lift or a hero by putting it a little farther in every step. What is in the way must keep up.
float SimContactManager::getMaxPartingSpeed(const PhVec3& normal, float bounceThreshold, float inverseDt) const {
    return SimMaxPartingSpeed(bounceThreshold, settings.contactDistance) +
           std::max(-dot(shift, normal), 0.0f) * inverseDt;
}

/// Whether the two meet no faster than they would by falling as deep as they lie in each other at rest.
inline bool SimContactManager::isSettling(const SimGravity& gravity) const {
    const auto velocityOf = [](const SimBodyAtom* atom) { return atom ? atom->velocity.linear : PhVec3(); };
    return (velocityOf(getAtom0()) - velocityOf(getAtom1())).lengthSquared() <
           2 * gravity.strength * settings.contactDistance;
}

/// Nothing where the way that the first has come is not to hold it back.
inline std::optional<PhVec3> SimContactManager::findMotion(const SimBodyAtom* first, const SimBodyAtom* second) const {
    // What has no mass may travel by being put a little farther in every step.
    const auto wasPut = [](const SimBodyAtom* atom) {
        return atom && atom->inverseMass.mass != 0 && atom->wasPutElsewhere();
    };
    if (settings.noResponse || callback->letsPass() || wasPut(first) || wasPut(second)) return std::nullopt;
    const auto motionOf = [](const SimBodyAtom* atom) { return atom ? atom->getLastMotion() : PhVec3(); };
    return motionOf(first) - motionOf(second);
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
    if (!context.motion) pairCache.overshoot = {};
    callback->beginContacts();
    const bool found =
        LowAreFastSolids(geometry0, geometry1, context)
            ? LowCollideFastSolids(method.method, geometry0, geometry1, transform0, transform1, *callback, context)
            : method.method(geometry0, geometry1, transform0, transform1, *callback, context);
    callback->endContacts();
    return found;
}

void SimContactManager::buildRows(const SimRowContext& context) {
    if (responds()) callback->buildRows(context);
}

}  // namespace ph
