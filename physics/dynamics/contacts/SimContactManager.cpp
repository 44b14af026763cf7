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
        entry = 0;
        return false;
    }
    // The features that touched may be others now, although nothing has moved.
    if (std::max(bodyShape0->getShape().getStamp(), bodyShape1->getShape().getStamp()) > managerStamp) pairCache = {};

    // The running update has already raised the stamp; changes after it will carry the raised one.
    managerStamp = changes.managerStamp - 1;
    dynamicsStamp = changes.dynamicsStamp;
    const bool wasTouching = std::exchange(touching, generate(thread, gravity));
    entry = touching && wasPut() && !canBothMove() && isDeep() ? findEntry() : 0;
    isNearSeam = touching && (!wasTouching || seamDepth > 0);
    return touching != wasTouching;
}

const SimBodyAtom* SimContactManager::getLoad() const {
    return getAtom0() && getAtom0()->inverseMass.mass != 0 ? getAtom0() : getAtom1();
}

/// A shape that goes more than twice as far at once as the thinner of the two is thick has jumped, and nothing tells on
/// which side of the other it belongs. If one is thin, or a mesh, it may go twelve skin widths, or each small step
/// would be a jump. But a body that is put right over a mesh is to be there.
bool SimContactManager::hasJumped(const PhVec3& way) const {
    constexpr float kMostSkins = 12;
    const PhVec3 direction = absolute(way.unit());
    const auto measure = [&](const SimBodyShape& one) {
        return 2 * dot(direction, one.getShape().computeBounds(one.computeWorldFrame()).extents);
    };
    const SimBodyShape& load = &getCarrier() == bodyShape0 ? *bodyShape1 : *bodyShape0;
    if (getCarrier().getShape().getGeometry().type == LowGeometryType::kTriangleMesh && load.wasPut())
        return !(way.lengthSquared() < square(measure(load)));
    float thickness = FLT_MAX;
    for (const SimBodyShape* one : {bodyShape0, bodyShape1}) {
        thickness = std::min(thickness, LowIsSolid(one->getShape().getGeometry().type) ? 2 * measure(*one) : 0);
    }
    return !(way.lengthSquared() < square(std::max(thickness, kMostSkins * settings.skinWidths)));
}

/// Whether it takes more than the usual correction to bring the two to the depth at which they rest.
bool SimContactManager::isDeep() const {
    const float excess = -callback->getDeepest().separation - settings.contactDistance;
    return excess > SimNoticeableDepth(settings.contactDistance, changes.dt);
}

/// How far one was just put into the other.
float SimContactManager::findEntry() const {
    const PhVec3 point = callback->getDeepest().point;
    const auto wayOf = [&](const SimBodyShape& shape) {
        return shape.wasPut() ? shape.getLastMotion().getWayOf(point) : PhVec3();
    };
    const PhVec3 way = wayOf(*bodyShape0) - wayOf(*bodyShape1);
    return hasJumped(way) ? 0 : way.length();
}

/// A body that is put into one that cannot give way comes out as fast as it got in, or a script could press it through.
/// And one that has come through a mesh is not to be gone for long.
float SimContactManager::getMaxPartingSpeed(const SimStepSettings& step) const {
    const float depth = isBehind ? -callback->getDeepest().separation : 0;
    return SimMaxPartingSpeed(step, std::max(settings.contactDistance, depth)) + entry * step.inverseDt;
}

/// Whether the two meet no faster than they would by falling as deep as they lie in each other at rest.
inline bool SimContactManager::isSettling(const SimGravity& gravity) const {
    const auto velocityOf = [](const SimBodyAtom* atom) { return atom ? atom->velocity.linear : PhVec3(); };
    return (velocityOf(getAtom0()) - velocityOf(getAtom1())).lengthSquared() <
           2 * gravity.strength * settings.contactDistance;
}

/// Nothing where the way that the first shape has come is not to hold it back.
inline std::optional<LowMotion> SimContactManager::findMotion(const SimBodyShape& first,
                                                              const SimBodyShape& second) const {
    if (settings.noResponse || callback->letsPass()) return std::nullopt;
    const SimBodyShape::Motion motion0 = first.getLastMotion();
    const SimBodyShape::Motion motion1 = second.getLastMotion();
    const PhVec3 way = motion0.way - motion1.way;
    if (wasPut() && hasJumped(way)) return std::nullopt;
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

void SimContactManager::notePartedLoad() const {
    const SimBodyAtom* load = getLoad();
    if (load && load->awake) load->island.solverBody->isParted = true;
}

void SimContactManager::buildRows(const SimRowContext& context) {
    if (!responds()) return;
    if (partsAtOnce()) notePartedLoad();
    callback->buildRows(context);
}

}  // namespace ph
