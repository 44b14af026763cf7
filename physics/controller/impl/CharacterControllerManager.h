/*
 * Keeps the controllers of a scene's user in one list and the retired ones in a second, both fed
 * from the user's allocator. A controller's move opens a `MoveScope` here, so an object that a hit
 * report releases can outlast the code that still runs in it. Controllers also come back to the
 * manager for their neighbours, for list memory and for the debug buffer.
 */
#pragma once

#include <optional>
#include <vector>

#include "physics/controller/PhControllerManager.h"
#include "physics/controller/impl/ControllerMemory.h"

namespace ph {

class Controller;

class CharacterControllerManager final : public PhControllerManager {
public:
    explicit CharacterControllerManager(PhUserAllocator& userMemory) : allocator(userMemory), memory(userMemory) {}

    void release() override;
    uint32_t getControllerCount() const override { return static_cast<uint32_t>(controllers.size()); }
    PhController* getController(uint32_t index) const override;
    PhController* createController(PhScene& scene, const PhControllerDesc& desc) override;
    void releaseController(PhController& controller) override;
    void releaseAllControllers() override;
    void updateControllers() override;
    PhDebugRenderable getDebugData() override;
    void clearDebugData() override;

    // For the controllers.

    std::span<Controller* const> getControllers() const { return controllers; }
    std::pmr::memory_resource& getMemory() { return memory; }
    DebugGeometryBuffer* getDebugBuffer() { return debugBuffer ? &*debugBuffer : nullptr; }

    /// Spans a move, and raises `isMoving` meanwhile. Objects that its reports release stay in memory until the
    /// outermost move ends.
    class MoveScope {
    public:
        MoveScope(CharacterControllerManager& owner, bool& flag);
        ~MoveScope();

    private:
        CharacterControllerManager& manager;
        bool& isMoving;
    };

private:
    Controller* construct(PhScene& scene, const PhControllerDesc& desc);
    void retire(size_t index);
    /// May be the last thing that the manager does.
    void freeReleased();

    PhUserAllocator& allocator;
    // Must stay above the two lists: they take their storage from it, and members are destroyed in
    // reverse order.
    ControllerMemory memory;
    std::pmr::vector<Controller*> controllers{&memory};
    std::pmr::vector<Controller*> retired{&memory};
    // A count, not a flag, since a hit report may move another controller while the first move
    // still runs.
    uint32_t movesUnderWay = 0;
    bool isReleased = false;
    std::optional<DebugGeometryBuffer> debugBuffer;
};

}  // namespace ph
