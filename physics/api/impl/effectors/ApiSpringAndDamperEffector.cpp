/*
 * Puts the scene's write lock and an actor check in front of a core spring and damper. Both
 * `loadFromDesc` and `setBodies` end in `attach`, which turns public actors into core ones and
 * refuses those of another scene. The setters change nothing if the lock is refused.
 */
#include "physics/api/impl/effectors/ApiSpringAndDamperEffector.h"

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

ApiSpringAndDamperEffector::ApiSpringAndDamperEffector(ApiScene& owner)
    : scene(owner), core(std::make_unique<SpringAndDamperEffector>(owner.getCoreScene())) {}

// Takes no lock itself, so the caller must hold it. The descriptor derives from PhLinearSpring and
// PhLinearDamper, and each assignment takes just its own base part.
bool ApiSpringAndDamperEffector::loadFromDesc(const PhSpringAndDamperEffectorDesc& desc) {
    name = desc.name;
    core->spring = desc;
    core->damper = desc;
    return attach(desc.body1, desc.pos1, desc.body2, desc.pos2);
}

PhScene& ApiSpringAndDamperEffector::getScene() const {
    return scene;
}

// Only the pointer is kept, so the string must outlive its use here.
void ApiSpringAndDamperEffector::setName(const char* newName) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), "setName"}) name = newName;
}

void ApiSpringAndDamperEffector::saveToDesc(PhSpringAndDamperEffectorDesc& desc) const {
    // An end without an actor is saved as a null actor. The point is given in the world, at the
    // published pose.
    const auto save = [](const EffectorEnd& end, PhActor*& actor, PhVec3& point) {
        actor = end.getActor() ? end.getActor()->getOwner() : nullptr;
        point = end.getWorldPoint(PoseView::kPublished);
    };
    save(core->ends[0], desc.body1, desc.pos1);
    save(core->ends[1], desc.body2, desc.pos2);
    static_cast<PhLinearSpring&>(desc) = core->spring;
    static_cast<PhLinearDamper&>(desc) = core->damper;
}

void ApiSpringAndDamperEffector::setBodies(PhActor* body1, const PhVec3& pos1, PhActor* body2, const PhVec3& pos2) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), "setBodies"}) attach(body1, pos1, body2, pos2);
}

bool ApiSpringAndDamperEffector::attach(PhActor* body1, const PhVec3& pos1, PhActor* body2, const PhVec3& pos2) {
    const auto coreActorOf = [](PhActor* actor) { return actor ? &ApiActor::coreOf(*actor).getCoreActor() : nullptr; };
    const std::array actors{coreActorOf(body1), coreActorOf(body2)};
    // Both actors are checked before either end is touched, so a refusal leaves the old attachment
    // whole. A null actor passes, and its end is attached to none.
    if (std::ranges::any_of(actors,
                            [this](RbActor* actor) { return actor && &actor->getScene() != &core->getScene(); })) {
        reportRefusal("SpringAndDamperEffector", "setBodies", "the actors must be in the effector's scene!");
        return false;
    }
    core->ends[0].attach(actors[0], pos1);
    core->ends[1].attach(actors[1], pos2);
    return true;
}

void ApiSpringAndDamperEffector::setLinearSpring(const PhLinearSpring& spring) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), "setLinearSpring"}) core->spring = spring;
}

void ApiSpringAndDamperEffector::setLinearDamper(const PhLinearDamper& damper) {
    if (const WriteLockGuard guard{scene.getWriteMutex(), "setLinearDamper"}) core->damper = damper;
}

}  // namespace ph
