/*
 * Keeps live controllers in one list and released ones in a second until they can be freed. A
 * release only moves a controller across; freeReleased then destroys what it can, provided that no
 * move is under way. Otherwise the end of the outermost move, or a later release or update, comes
 * back to it. The manager destroys itself by the same route, so it can be released from within a
 * move.
 */
#include "physics/controller/impl/CharacterControllerManager.h"

#include "physics/api/impl/Refusals.h"
#include "physics/controller/impl/ControllerKinds.h"
#include "physics/foundation/containers/SwapRemove.h"

namespace ph {

PhControllerManager* createControllerManager(PhUserAllocator* allocator) {
    return allocator ? createWith<CharacterControllerManager>(*allocator, *allocator) : nullptr;
}

void CharacterControllerManager::release() {
    // Set first, because the freeReleased at the end of the next call reads it.
    isReleased = true;
    releaseAllControllers();
}

PhController* CharacterControllerManager::getController(uint32_t index) const {
    return index < controllers.size() ? controllers[index] : nullptr;
}

PhController* CharacterControllerManager::createController(PhScene& scene, const PhControllerDesc& desc) {
    if (const char* fault = desc.findFault()) {
        reportRefusal("ControllerManager", "createController", fault);
        return nullptr;
    }
    try {
        // The room first: neither the new controller nor a later release may fail for want of a place in a list.
        const size_t count = controllers.size() + 1;
        if (controllers.capacity() < count) controllers.reserve(2 * count);
        // Keeps room in the second list for all its entries plus every live controller. With 3
        // live and 2 retired, a fourth needs 6 places; if there are fewer, 12 are reserved.
        if (retired.capacity() < retired.size() + count) retired.reserve(2 * (retired.size() + count));
        Controller* controller = construct(scene, desc);
        if (controller) controllers.push_back(controller);
        return controller;
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

Controller* CharacterControllerManager::construct(PhScene& scene, const PhControllerDesc& desc) {
    // The dynamic type decides, not getType(); a description of neither kind yields null, which is
    // not listed.
    if (const auto* box = dynamic_cast<const PhBoxControllerDesc*>(&desc))
        return createWith<BoxController>(allocator, *this, scene, *box);
    const auto* capsule = dynamic_cast<const PhCapsuleControllerDesc*>(&desc);
    return capsule ? createWith<CapsuleController>(allocator, *this, scene, *capsule) : nullptr;
}

void CharacterControllerManager::releaseController(PhController& controller) {
    const auto found =
        std::ranges::find_if(controllers, [&](const PhController* listed) { return listed == &controller; });
    if (found == controllers.end())
        return reportRefusal("ControllerManager", "releaseController", "The controller is not one of this manager!");
    retire(static_cast<size_t>(found - controllers.begin()));
    freeReleased();
}

void CharacterControllerManager::releaseAllControllers() {
    while (!controllers.empty()) retire(0);
    freeReleased();
}

void CharacterControllerManager::retire(size_t index) {
    retired.push_back(controllers[index]);
    swapRemoveAt(controllers, index);
    retired.back()->retire();
}

void CharacterControllerManager::freeReleased() {
    if (movesUnderWay != 0) return;
    std::erase_if(retired, [this](Controller* controller) {
        // Asks again on each pass, and a controller that answers false stays listed for the next
        // one. Once the manager is released, the answer no longer matters.
        const bool isFree = controller->retire() || isReleased;
        if (isFree) destroyWith(allocator, *controller);
        return isFree;
    });
    // Must stay last, and callers must not touch a member after it.
    if (isReleased) destroyWith(allocator, *this);
}

void CharacterControllerManager::updateControllers() {
    freeReleased();
    for (Controller* controller : controllers) controller->publishPosition();
}

PhDebugRenderable CharacterControllerManager::getDebugData() {
    if (!debugBuffer) debugBuffer.emplace();
    return debugBuffer->getRenderable();
}

void CharacterControllerManager::clearDebugData() {
    if (debugBuffer) debugBuffer->clear();
}

CharacterControllerManager::MoveScope::MoveScope(CharacterControllerManager& owner, bool& flag)
    : manager(owner), isMoving(flag) {
    isMoving = true;
    ++manager.movesUnderWay;
}

CharacterControllerManager::MoveScope::~MoveScope() {
    // Flag and count are written first, since freeReleased may destroy controllers and the
    // manager. In nested moves the inner end takes the count from 2 to 1 and frees nothing; the
    // outer one reaches 0.
    isMoving = false;
    --manager.movesUnderWay;
    manager.freeReleased();
}

}  // namespace ph
