#pragma once

#include <functional>

#include "physics/api/impl/ApiMemoryTags.h"
#include "physics/foundation/threads/SyncEvent.h"
#include "physics/foundation/threads/Thread.h"

namespace ph {

/// The thread on which a compartment, or a scene with `PhSceneFlag::kSimulationThread`, steps.
class PhysicsThread final : public PhThread, public PhAllocateable<memoryTag::kThread> {
public:
    explicit PhysicsThread(std::function<void()> step) : runStep(std::move(step)) {}

    /// Waits for a step that is running; one that has not begun is dropped.
    ~PhysicsThread() override;

    void startStep() { wakeUp.set(); }

private:
    void execute() override;

    std::function<void()> runStep;
    PhSyncEvent wakeUp;
};

}  // namespace ph
