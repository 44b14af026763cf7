/*
 * Owns the actors of a scene and keeps two counters in step with them, one for the total and one
 * for dynamic actors. An actor enters the list and the counters after its descriptor has loaded,
 * so a failed creation leaves both untouched.
 */
#include "physics/api/impl/actors/SceneActors.h"

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/foundation/Report.h"

namespace ph {

SceneActors::SceneActors(ApiScene& owner) : scene(owner) {}

SceneActors::~SceneActors() = default;

void SceneActors::reserve(uint32_t expected) {
    constexpr uint32_t kMostReserved = 10000;
    // A larger estimate is capped: 50000 expected actors reserve room for 10000.
    actors.reserve(std::min(expected, kMostReserved));
}

ApiActor* SceneActors::create(const PhActorDesc& desc, Scene& coreScene) {
    auto actor = std::make_unique<ApiActor>(scene, coreScene);
    if (!actor->loadFromDesc(desc)) {
        PhFoundationReport(PhErrorCode::kInvalidParameter, "Actor Initialisation failed: returned NULL.");
        return nullptr;
    }
    count.add(1);
    if (actor->isDynamic()) dynamicCount.add(1);
    return &actors.add(std::move(actor));
}

ApiActor* SceneActors::find(const PhActor& actor) const {
    return actors.find(&actor);
}

void SceneActors::release(ApiActor& actor) {
    count.add(-1);
    // Asked before the removal, since the list owns the actor.
    if (actor.isDynamic()) dynamicCount.add(-1);
    actors.remove(actor);
}

void SceneActors::visualize(DebugGeometryBuffer& buffer) const {
    for (const PhActor* actor : all()) ApiActor::coreOf(*actor).visualize(buffer);
}

}  // namespace ph
