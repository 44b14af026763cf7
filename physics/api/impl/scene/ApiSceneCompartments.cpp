// A scene's compartments.

#include "physics/api/impl/compartments/ApiCompartment.h"
#include "physics/api/impl/compartments/HardwareAbstraction.h"
#include "physics/api/impl/scene/ApiScene.h"

namespace ph {

SceneManager& ApiScene::getSceneManager() const {
    return hardware->getSceneManager();
}

// The span refers to the scene manager's list, so a new compartment may invalidate it.
std::span<Scene* const> ApiScene::getCoreScenes() const {
    return getSceneManager().getCoreScenes();
}

uint32_t ApiScene::sumOverCoreScenes(FunctionRef<uint32_t(Scene&)> count) const {
    uint32_t sum = 0;
    for (Scene* coreScene : getCoreScenes()) sum += count(*coreScene);
    return sum;
}

PhCompartment* ApiScene::createCompartment(const CompartmentDescriptor& desc) {
    const WriteLockGuard guard(writeMutex, "createCompartment");
    // A new compartment adds a core scene, so it cannot be created from within a running step.
    if (!guard || refusesDuringStep()) return nullptr;
    if (const char* fault = desc.findFault()) {
        reportInvalidDesc("Scene", "createCompartment()", "desc.isValid() fails!", fault);
        return nullptr;
    }
    ApiCompartment* compartment = hardware->createCompartment(desc, describeCoreScene());
    // The force fields learn of each core scene separately, as `start` does for the main one.
    // Without this they would not know the new compartment.
    if (compartment) forceFields.addCoreScene(compartment->getCoreScene());
    return compartment;
}

uint32_t ApiScene::getNbCompartments() const {
    return static_cast<uint32_t>(getSceneManager().getCompartments().size());
}

uint32_t ApiScene::getCompartmentArray(std::span<PhCompartment*> buffer, uint32_t& iterator) const {
    if (buffer.empty()) reportRefusal("Scene", "getCompartmentArray()", "dest buffer not valid!");
    // Copying resumes at `iterator` and stops at the end of the buffer or of the list. With five
    // compartments and a buffer of two, successive calls return 2, 2, 1 and 0 and leave `iterator`
    // at 2, 4, 5 and 5. An empty buffer gets nothing and leaves it unmoved.
    const std::span<PhCompartment* const> all = getSceneManager().getCompartments();
    uint32_t written = 0;
    while (iterator < all.size() && written < buffer.size()) buffer[written++] = all[iterator++];
    return written;
}

const PhProfileReport* ApiScene::getProfileZone(uint32_t index) const {
    return hardware->getProfileZone(index);
}

void ApiScene::setProfileZoneIds(std::span<const uint32_t> ids) {
    hardware->setProfileZoneIds(ids);
}

}  // namespace ph
