#pragma once

#include <atomic>

#include "physics/api/compartments/PhCompartment.h"
#include "physics/api/impl/ObjectList.h"
#include "physics/api/impl/scene/StepClock.h"
#include "physics/dynamics/DynHandle.h"
#include "physics/scene/SceneDesc.h"

namespace ph {

class ApiCompartment;
class ApiScene;
class MirrorManager;
class Scene;

/// The compartments of a public scene. A thread that changes them holds the write lock.
class SceneManager {
public:
    explicit SceneManager(ApiScene& owner);
    ~SceneManager();

    /// Null, after a report, when no further core scene or thread can be had.
    ApiCompartment* createCompartment(const CompartmentDescriptor& desc, SceneDesc mainDesc,
                                      MirrorManager& mirrorManager);
    std::span<PhCompartment* const> getCompartments() const { return compartments.allPublic(); }

    /// The main core scene, then those of the compartments. Queries on any thread may hold on to the list, so it only
    /// grows, and never moves.
    std::span<Scene* const> getCoreScenes() const { return std::span(coreScenes).first(coreSceneCount); }

    // These hand the main core scene's new settings on. A callback of its step may call them, so they wait for the
    // substep that a compartment is in.

    void copyCallbacks();
    void copyMaterial(uint16_t index);
    /// Compartments have room for the first 256 materials. Further ones are reported, and feel like the default there.
    void onCreateMaterial(uint16_t index);

    /// A callback of the main scene's step has the write lock while the compartments are still stepping. So this is
    /// called before the contents of a core scene change.
    void waitForStepOf(const Scene& coreScene) const;

    // One step, in the order of the calls.

    void expectResults();
    void applyMirrorCommands();
    void startSteps(float elapsed, const StepClock::Substeps& mainSubsteps);
    void waitForSteps();
    /// Fetches the results of the compartments that are not standing still.
    void swapBuffers();

private:
    /// A compartment reports only what its own shapes do in a trigger. The main scene reports the rest.
    struct TriggerCallback final : PhUserTriggerReport {
        void reportTrigger(PhShape& trigger, PhShape& other, PhTriggerStatus status) override;

        PhUserTriggerReport* user = nullptr;
    };

    std::span<Scene* const> getCompartmentScenes() const { return getCoreScenes().subspan(1); }
    void copySceneSettings(Scene& compartmentScene);

    ApiScene& scene;
    TriggerCallback triggerCallback;
    std::array<Scene*, kDynMaxContexts> coreScenes{};
    std::atomic<uint32_t> coreSceneCount = 1;
    ObjectList<ApiCompartment, PhCompartment> compartments;
};

}  // namespace ph
