#include "physics/dynamics/contacts/SimContactManager.h"

#include <algorithm>
#include <array>
#include <cfloat>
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
    slideIn = {};
    callback->lostTouch();
    deactivate();
    attach(first.getAtom(), second.getAtom(), &SimBodyAtom::managers);
}

void SimContactManager::deactivate() {
    active = false;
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
    if (!std::exchange(isStale, false) && !bodyShape0->changedSince(managerStamp, dynamicsStamp) &&
        !bodyShape1->changedSince(managerStamp, dynamicsStamp)) {
        isPutDeep = false;
        return false;
    }
    // The features that touched may be others now, although nothing has moved.
    if (std::max(bodyShape0->getShape().getStamp(), bodyShape1->getShape().getStamp()) > managerStamp) pairCache = {};

    // The running update has already raised the stamp; changes after it will carry the raised one.
    managerStamp = changes.managerStamp - 1;
    dynamicsStamp = changes.dynamicsStamp;
    const bool wasTouching = std::exchange(touching, generate(thread, gravity));
    isPutDeep = touching && wasPut() && isDeep();
    isNearSeam = touching && (!wasTouching || seamDepth > 0);
    return touching != wasTouching;
}

const SimBodyAtom* SimContactManager::getLoad() const {
    return getAtom0() && getAtom0()->inverseMass.mass != 0 ? getAtom0() : getAtom1();
}

/// What goes more than twice as far at once as the thinner of the two is thick has jumped, and nothing tells on which
/// side of the other it belongs. What is thin, or a mesh, may go twelve skin widths, or each small step would be one.
bool SimContactManager::hasJumped(const PhVec3& way) const {
    constexpr float kMostSkins = 12;
    const PhVec3 direction = absolute(way.unit());
    float thickness = FLT_MAX;
    for (const SimBodyShape* one : {bodyShape0, bodyShape1}) {
        const SimShape& shape = one->getShape();
        const PhVec3 extents = shape.computeBounds(one->computeWorldFrame()).extents;
        thickness = std::min(thickness, LowIsSolid(shape.getGeometry().type) ? 4 * dot(direction, extents) : 0);
    }
    return !(way.lengthSquared() < square(std::max(thickness, kMostSkins * settings.skinWidths)));
}

/// Whether it takes more than the usual correction to bring the two to the depth at which they rest.
bool SimContactManager::isDeep() const {
    const float excess = -callback->getDeepest().separation - settings.contactDistance;
    return excess > SimNoticeableDepth(settings.contactDistance, changes.dt);
}

/// Whether one has just got another size. Where it was, it may have lain in the other with that.
bool SimContactManager::hasGrown() const {
    const auto hasChanged = [this](const SimShape& shape) { return shape.getStamp() + 1 == changes.managerStamp; };
    return hasChanged(bodyShape0->getShape()) || hasChanged(bodyShape1->getShape());
}

/// What was put into the other comes out of it at once, and what has come through a mesh is not to be gone for long.
float SimContactManager::getMaxPartingSpeed(const SimStepSettings& step) const {
    if (isPutDeep) return FLT_MAX;
    const float depth = isBehind ? -callback->getDeepest().separation : 0;
    return SimMaxPartingSpeed(step, std::max(settings.contactDistance, depth));
}

/// Whether the two meet no faster than they would by falling as deep as they lie in each other at rest.
inline bool SimContactManager::isSettling(const SimGravity& gravity) const {
    const auto velocityOf = [](const SimBodyAtom* atom) { return atom ? atom->velocity.linear : PhVec3(); };
    return (velocityOf(getAtom0()) - velocityOf(getAtom1())).lengthSquared() <
           2 * gravity.strength * settings.contactDistance;
}

/// Nothing where the way that the first has come is not to hold it back.
inline std::optional<LowMotion> SimContactManager::findMotion(const SimBodyShape& first,
                                                              const SimBodyShape& second) const {
    if (settings.noResponse || callback->letsPass()) return std::nullopt;
    const SimBodyShape::Motion motion0 = first.getLastMotion();
    const SimBodyShape::Motion motion1 = second.getLastMotion();
    const PhVec3 way = motion0.way - motion1.way;
    if (wasPut() && (hasJumped(way) || hasGrown())) return std::nullopt;
    const auto spinOf = [&](const SimBodyAtom* atom) {
        return atom && atom->inverseMass.mass == 0 ? atom->velocity.angular * changes.dt : PhVec3();
    };
    return LowMotion{way,
                     {{{motion0.center, motion0.rotation, spinOf(first.getAtom())},
                       {motion1.center, motion1.rotation, spinOf(second.getAtom())}}}};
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
                                          .motion = findMotion(first, second)};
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
