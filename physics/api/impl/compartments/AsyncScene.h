#pragma once

#include "physics/api/compartments/PhCompartment.h"
#include "physics/api/impl/compartments/CompartmentThread.h"
#include "physics/api/impl/scene/StepClock.h"
#include "physics/api/impl/threads/PhysicsThread.h"
#include "physics/scene/SceneDesc.h"
#include "physics/scene/compartments/BufferedManager.h"
#include "physics/scene/compartments/RigidSceneZoner.h"

namespace ph {

class PhysicsSDK;

/// A compartment's core scene with the thread that steps it.
class AsyncScene {
public:
    AsyncScene(MirrorManager& mirrorManager, bool appliesDirectly);
    ~AsyncScene();

    /// Makes the core scene and launches the thread. After a failure it can only be destroyed.
    bool start(PhysicsSDK& sdk, SceneDesc desc, float cellSize);

    Scene& getCoreScene() const { return *core; }

    // One step, in the order of the calls.

    /// Hands the regions that have come and gone to the mirror manager.
    void applyMirrorCommands() { mirror.applyCommands(); }
    void startStep(const StepClock::Substeps& substeps);
    /// Returns at once when none is running.
    void waitForStep() { done.wait(); }

private:
    void runStep();

    BufferedManager mirror;
    std::unique_ptr<Scene> core;
    std::optional<RigidSceneZoner> zoner;
    StepClock::Substeps dueSubsteps;
    PhSyncEvent done;
    CompartmentThread threadState;
    PhysicsThread thread{[this] { runStep(); }};
};

}  // namespace ph
