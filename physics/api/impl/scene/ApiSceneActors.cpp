// A scene's actors and their islands.

#include "physics/api/impl/actors/ApiActor.h"
#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/compartments/HardwareAbstraction.h"
#include "physics/api/impl/scene/ApiScene.h"
#include "physics/foundation/Report.h"

namespace ph {

PhActor* ApiScene::createActor(const PhActorDesc& desc) {
    const WriteLockGuard guard(writeMutex, "createActor");
    // The guard is tested first because the second check needs the write lock.
    if (!guard || refusesReentry()) return nullptr;
    if (const char* fault = desc.findFault()) {
        PhFoundationReport(PhErrorCode::kInvalidParameter,
                           "Supplied PhActorDesc is not valid. createActor returns NULL. %s", fault);
        return nullptr;
    }
    // The descriptor's compartment decides which core scene takes the actor. Null means there is
    // none for it, and then nothing is created.
    Scene* coreScene = hardware->coreSceneForActor(desc.compartment);
    return coreScene ? actors.create(desc, *coreScene) : nullptr;
}

void ApiScene::releaseActor(PhActor& actor) {
    const WriteLockGuard guard(writeMutex, "releaseActor");
    if (!guard || refusesDuringStep()) return;
    // Searches the scene's own list, so an actor that is not in it never reaches the release
    // below.
    ApiActor* found = actors.find(actor);
    if (!found)
        return PhFoundationReport(PhErrorCode::kInvalidOperation, "Scene::releaseActor: double deletion detected!");
    // The force fields are told while the actor still exists; after the next line the reference
    // must not be used.
    forceFields.onActorReleased(actor);
    actors.release(*found);
}

std::span<PhActor* const> ApiScene::getActors() const {
    return actors.all();
}

uint32_t ApiScene::getNbStaticShapes() const {
    return sumOverCoreScenes([](Scene& coreScene) { return coreScene.getNbStaticShapes(); });
}

uint32_t ApiScene::getNbDynamicShapes() const {
    return sumOverCoreScenes([](Scene& coreScene) { return coreScene.getNbDynamicShapes(); });
}

uint32_t ApiScene::getIslandActorCount(PhActor& actor) {
    Body* body = ApiActor::coreOf(actor).getBody();
    // Without a body the actor has no island to look up and is counted alone.
    if (!body) return 1;
    // The island belongs to the core scene of the body, which may be a compartment's, so that
    // scene is the one to check.
    if (CompartmentThread::refuses(body->getScene(), "getIslandActorCount")) return 0;
    return body->getScene().getNbIslandActors(*body);
}

uint32_t ApiScene::getIslandActors(PhActor& actor, std::span<PhActor*> buffer, uint32_t& iterator) {
    if (Body* body = ApiActor::coreOf(actor).getBody()) {
        if (CompartmentThread::refuses(body->getScene(), "getIslandActors")) return 0;
        return body->getScene().getIslandActorArray(*body, buffer, iterator);
    }
    // Mirrors the count of one: with room in the buffer, the first call writes the actor, moves
    // `iterator` from 0 to 1 and returns 1. The next call finds 1 and returns 0, which ends the
    // caller's loop.
    if (buffer.empty() || iterator != 0) return 0;
    buffer[iterator++] = &actor;
    return 1;
}

}  // namespace ph
