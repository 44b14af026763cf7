#pragma once

#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/foundation/SyncEvent.h"
#include "physics/foundation/Thread.h"

namespace ph {

class ApiScene;

/// The thread on which a scene with `PhSceneFlag::kSimulationThread` steps.
class PhysicsThread final : public PhThread, public PhAllocateable<memoryTag::kThread> {
public:
    explicit PhysicsThread(ApiScene& scene) : scene(scene) {}

    /// Waits for a step that is running; one that has not begun is dropped.
    ~PhysicsThread() override;

    void startStep() { wakeUp.set(); }

private:
    void execute() override;

    ApiScene& scene;
    PhSyncEvent wakeUp;
};

}  // namespace ph
